#pragma once
#include "EnumSet.h"
#include "IndexedArray.h"
#include "PonArrivalUnit.h"
#include "PonDirections.h"
#include <array>
#include <cstdint>

// One queue as two lines over the cycle: its back, where vehicles join, and its front, how far the
// discharge has reached.
//
//   distance |      ____,        Distances count vehicles x 3600 from the stop bar.
//            |  back   /|        Neither line ever falls, and the front never passes the back:
//            |    /   / front    where they meet the queue has cleared.
//            |___/___/_________ time
struct TQueueTrace {
    static constexpr int kMaxFront = 20, kMaxBack = 60;

    int32_t frontDist, backDist; // of the latest points
    int32_t nBack, nFront;       // points in use
    int32_t frontRate, backRate; // recorded with the latest points, -1 when there is none
    std::array<int32_t, kMaxFront> frontT, frontD;
    std::array<int32_t, kMaxBack> backT, backD;
    // share of the arrivals that join up to this point; 32767 = all
    std::array<int32_t, kMaxBack> backFlow;
};

// The caller sets the check levels and the profile, the counter answers.
struct TQueueInfo {
    int32_t tCheckPt1 = 0; // how long the queues reach beyond the check levels, tenths
    int32_t tCheckPt2 = 0;
    int32_t numberOfVehiclesInQueue1 = 0; // the check levels, distances
    int32_t numberOfVehiclesInQueue2 = 0;
    int32_t maxQueue = 0; // the longest queue that persists for six seconds, a distance
    TFlowPattern* blockTime = nullptr; // receives the share of arrivals that join beyond level 1
};

// Traces the queues of one lane group through one cycle. A pass is Clear, then AddInterval for each
// stretch of constant rates in the order of time, then the questions.
class TQueueCounter {
public:
    static constexpr int kMaxQueues = 8; // later ones of the same cycle are not traced
    enum class Light { Red, Green };

    int32_t cycle10 = 0;
    int32_t counterQueues = 0;
    IndexedArray<TQueueTrace, 0, kMaxQueues - 1> Queues;

    void Clear(int32_t cyc10);
    // Rates in vehicles an hour; `waiting` is the caller's queue at the end of the stretch, a
    // profile volume.
    void AddInterval(int32_t t, int32_t dT, int32_t ArrRate, int32_t DepRate, int32_t moveUpRate,
                     int32_t waiting, Light light = Light::Green);
    void EvalQueues(TQueueInfo& queueInfo) const;
    int32_t GetStops() const; // 3600 = one stop; short waits count in part

    int32_t GetFrontTime(int32_t dist, int qT) const;
    int32_t GetBackTime(int32_t dist, int qT) const;
    int32_t GetTimeDiff(int32_t dist, int q) const; // how long this place in the queue is held
    void AddFrontPoint(int q, int32_t t1, int32_t dist, int32_t newRate);
    void AddBackPoint(int q, int32_t t1, int32_t dist, int32_t newRate, int32_t FlowRate);
    int NewQueue(); // -1 when there are kMaxQueues

private:
    bool ContinueQueue(int q, int32_t t, int32_t dT, int32_t ArrRate, int32_t DepRate,
                       int32_t moveUpRate);
    int32_t PersistingLength(int q) const;
    void AddBlockedTime(int q, int32_t level, TFlowPattern& blockTime) const;
    int32_t QueueStops(int q) const;
};

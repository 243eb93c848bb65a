#include "PonQueueCounterUnit.h"
#include "ActivityLog.h"
#include "Arithmetic.h"
#include "Wrapping.h"
#include <algorithm>
#include <limits>

namespace {

int32_t Travelled(int32_t rate, int32_t duration10) {
    return MulChk(rate, duration10) / 10;
}

// The share of the arrivals that finds no room to leave. Where nobody arrives nobody joins.
int32_t SurplusShare(int32_t arrivals, int32_t departures) {
    return arrivals > 0 ? MulDiv(arrivals - departures, TFlowPattern::kWholeShare, arrivals) : 0;
}

// The point that takes the latest one's place when the line goes on at the same rate, or when the
// list is full.
int32_t PlaceForPoint(int32_t count, int32_t capacity, bool sameRate) {
    return sameRate || count == capacity ? count - 1 : count;
}

// When a line passes a distance; `beyond` where it never gets there.
template <size_t N>
int32_t TimeAtDistance(const std::array<int32_t, N>& times, const std::array<int32_t, N>& distances,
                       int32_t count, int32_t dist, int32_t cycle10, int32_t beyond) {
    for (size_t i = 0; i < static_cast<size_t>(count); ++i) {
        if (distances[i] == dist) return times[i];
        if (distances[i] < dist) continue;
        if (i == 0) {
            AddToActivityLog("Err", "Distance Problem, calc stops");
            ThrowRangeError("distance in a queue");
        }
        return times[i - 1] + MulDiv(ModCycleNonZero(times[i] - times[i - 1], cycle10),
                                     dist - distances[i - 1], distances[i] - distances[i - 1]);
    }
    return beyond;
}

// A wait of ten seconds is a full stop; below that drivers slow down more than they stop.
constexpr int32_t kFullStopWait = 100;
// by the second of the wait
constexpr std::array<int32_t, 10> kStopPercent{10, 24, 56, 71, 81, 88, 92, 95, 96, 98};

// Stops of n vehicles (x 3600) whose waits run evenly from one to the other.
int32_t StopsInSlice(int32_t n, int32_t wait1, int32_t wait2) {
    auto [low, high] = std::minmax({wait1, wait2});
    if (low > kFullStopWait) return n;
    if (low == high)
        return low > 0 ? MulDiv(n, kStopPercent[static_cast<size_t>((low - 1) / 10)], 100) : 0;
    int32_t stops = 0;
    if (high > kFullStopWait) {
        stops = MulDiv(n, high - kFullStopWait, high - low);
        n -= stops;
        high = kFullStopWait;
    }
    for (int32_t second = 9; second >= 0 && low < high; --second) {
        if (10 * second >= high) continue;
        const int32_t from = std::max(10 * second, low);
        stops += MulDiv(n, (high - from) * kStopPercent[static_cast<size_t>(second)],
                        (high - low) * 100);
        n -= MulDiv(n, high - from, high - low);
        high = from;
    }
    return stops;
}

} // namespace

void TQueueCounter::Clear(int32_t cyc10) {
    cycle10 = cyc10;
    counterQueues = 0;
}

int TQueueCounter::NewQueue() {
    if (counterQueues >= kMaxQueues) return -1;
    TQueueTrace& queue = Queues[counterQueues];
    queue.frontDist = queue.backDist = queue.nBack = queue.nFront = 0;
    queue.frontRate = queue.backRate = -1;
    return counterQueues++;
}

void TQueueCounter::AddFrontPoint(int q, int32_t t1, int32_t dist, int32_t newRate) {
    TQueueTrace& queue = Queues[q];
    const int32_t at =
        PlaceForPoint(queue.nFront, TQueueTrace::kMaxFront, newRate == queue.frontRate);
    queue.frontDist = dist;
    queue.frontRate = newRate;
    queue.frontT[static_cast<size_t>(at)] = t1;
    queue.frontD[static_cast<size_t>(at)] = dist;
    queue.nFront = at + 1;
}

void TQueueCounter::AddBackPoint(int q, int32_t t1, int32_t dist, int32_t newRate,
                                 int32_t FlowRate) {
    TQueueTrace& queue = Queues[q];
    const int32_t at = PlaceForPoint(queue.nBack, TQueueTrace::kMaxBack, newRate == queue.backRate);
    queue.backDist = dist;
    queue.backRate = newRate;
    queue.backT[static_cast<size_t>(at)] = t1;
    queue.backD[static_cast<size_t>(at)] = dist;
    queue.backFlow[static_cast<size_t>(at)] = FlowRate;
    queue.nBack = at + 1;
}

void TQueueCounter::AddInterval(int32_t t, int32_t dT, int32_t ArrRate, int32_t DepRate,
                                int32_t moveUpRate, int32_t waiting, Light light) {
    bool absorbed = false;
    for (int q = 0; q < counterQueues; ++q)
        absorbed |= ContinueQueue(q, t, dT, ArrRate, DepRate, moveUpRate);

    // At red those who arrive stop, though a few turn, and though the queue ahead still moves up.
    const bool stops = DepRate == 0 || light == Light::Red;
    const bool queueForms = ArrRate > DepRate && (stops || !absorbed);
    const bool joinsLast = counterQueues > 0 && Queues[counterQueues - 1].frontDist <= 0;
    const int32_t length = waiting / 10;
    // a trace without length would count as cleared, and take all others
    if (!queueForms || joinsLast || length <= 0) return;
    const int q = NewQueue();
    if (q < 0) return;
    AddBackPoint(q, t, 0, 0, 0);
    AddBackPoint(q, t + dT, length, ArrRate - DepRate,
                 ArrRate > 0 ? SurplusShare(ArrRate, DepRate) : TFlowPattern::kWholeShare);
}

// Answers whether the arrivals of the whole stretch joined this queue while it moved.
bool TQueueCounter::ContinueQueue(int q, int32_t t, int32_t dT, int32_t ArrRate, int32_t DepRate,
                                  int32_t moveUpRate) {
    constexpr int32_t kMovesAnyQueue = 900;
    const int32_t front = Queues[q].frontDist, back = Queues[q].backDist;
    if (front >= back) return false;

    const bool isFullGreen = DepRate > 0 && DepRate == moveUpRate; // however many arrive meanwhile
    const bool discharges =
        front > 0 || isFullGreen || DepRate > kMovesAnyQueue || DepRate > ArrRate;
    if (!discharges) {
        const int32_t surplus = ArrRate - DepRate;
        AddBackPoint(q, t + dT, AddChk(back, Travelled(surplus, dT)), surplus,
                     SurplusShare(ArrRate, DepRate));
        return false;
    }
    int32_t newFront = AddChk(front, Travelled(moveUpRate, dT)),
            newBack = AddChk(back, Travelled(ArrRate, dT));
    int32_t end = t + dT;
    const bool clears = newFront > newBack;
    if (clears) {
        const int32_t toMeeting = MulChk(back - front, 10) / (moveUpRate - ArrRate);
        newFront = newBack = back + Travelled(ArrRate, toMeeting);
        end = t + toMeeting;
    }
    AddBackPoint(q, end, newBack, ArrRate, TFlowPattern::kWholeShare);
    if (Queues[q].nFront == 0) AddFrontPoint(q, t, 0, 0);
    AddFrontPoint(q, end, newFront, DepRate);
    return !clears;
}

int32_t TQueueCounter::GetFrontTime(int32_t dist, int qT) const {
    constexpr int32_t kLeavesAfterLast = 20;
    const TQueueTrace& queue = Queues[qT];
    const int32_t lastBack =
        queue.nBack > 0 ? queue.backT[static_cast<size_t>(queue.nBack - 1)] : 0;
    return TimeAtDistance(queue.frontT, queue.frontD, queue.nFront, dist, cycle10,
                          lastBack + kLeavesAfterLast);
}

int32_t TQueueCounter::GetBackTime(int32_t dist, int qT) const {
    const TQueueTrace& queue = Queues[qT];
    const int32_t lastBack =
        queue.nBack > 0 ? queue.backT[static_cast<size_t>(queue.nBack - 1)] : 0;
    return TimeAtDistance(queue.backT, queue.backD, queue.nBack, dist, cycle10, lastBack);
}

int32_t TQueueCounter::GetTimeDiff(int32_t dist, int q) const {
    return ModCycle(GetFrontTime(dist, q) - GetBackTime(dist, q), cycle10);
}

void TQueueCounter::EvalQueues(TQueueInfo& queueInfo) const {
    queueInfo.maxQueue = queueInfo.tCheckPt1 = queueInfo.tCheckPt2 = 0;
    if (queueInfo.blockTime) queueInfo.blockTime->ClearFlowPattern(cycle10);
    for (int q = 0; q < counterQueues; ++q) {
        const int32_t length = Queues[q].backDist;
        if (length > queueInfo.maxQueue)
            queueInfo.maxQueue = std::max(queueInfo.maxQueue, PersistingLength(q));
        if (length > queueInfo.numberOfVehiclesInQueue1) {
            queueInfo.tCheckPt1 += GetTimeDiff(queueInfo.numberOfVehiclesInQueue1, q);
            if (queueInfo.blockTime)
                AddBlockedTime(q, queueInfo.numberOfVehiclesInQueue1, *queueInfo.blockTime);
        }
        if (length > queueInfo.numberOfVehiclesInQueue2)
            queueInfo.tCheckPt2 += GetTimeDiff(queueInfo.numberOfVehiclesInQueue2, q);
    }
}

// The queue without the tail whose places are held for less than six seconds.
int32_t TQueueCounter::PersistingLength(int q) const {
    constexpr int32_t kPersists = 60;
    int32_t length = Queues[q].backDist;
    for (const int32_t step : {200, 50, 10})
        while (length > step && GetTimeDiff(length - step, q) < kPersists) length -= step;
    return length;
}

// Over the time that the queue reaches beyond the level, the share of the arrivals that joins it.
void TQueueCounter::AddBlockedTime(int q, int32_t level, TFlowPattern& blockTime) const {
    const TQueueTrace& queue = Queues[q];
    int32_t t = GetBackTime(level, q);
    for (int32_t left = GetTimeDiff(level, q); left > 0;) {
        auto next = static_cast<size_t>(queue.nBack - 1);
        int32_t duration = left;
        for (size_t j = 1; j < static_cast<size_t>(queue.nBack); ++j) {
            const int32_t toPoint = ModCycle(queue.backT[j] - t, cycle10);
            if (toPoint > 0 && toPoint <= duration) {
                duration = toPoint;
                next = j;
            }
        }
        blockTime.AddFlowToTimeSegment(t, duration, queue.backFlow[next]);
        left -= duration;
        t = ModCycle(t + duration, cycle10);
    }
}

int32_t TQueueCounter::GetStops() const {
    int32_t total = 0;
    for (int q = 0; q < counterQueues; ++q) total = AddChk(total, QueueStops(q));
    return total;
}

int32_t TQueueCounter::QueueStops(int q) const {
    const TQueueTrace& queue = Queues[q];
    if (queue.nFront == 0) return queue.backDist;
    int32_t stops = 0, wait = ModCycle(queue.frontT[0] - queue.backT[0], cycle10);
    for (int32_t from = 0; from < queue.backDist;) {
        int32_t to = std::numeric_limits<int32_t>::max(); // the next bend of either line
        for (size_t j = 1; j < static_cast<size_t>(queue.nBack); ++j)
            if (queue.backD[j] > from) to = std::min(to, queue.backD[j]);
        for (size_t j = 1; j < static_cast<size_t>(queue.nFront); ++j)
            if (queue.frontD[j] > from) to = std::min(to, queue.frontD[j]);
        const int32_t waitThere = GetTimeDiff(to, q);
        stops += StopsInSlice(to - from, wait, waitThere);
        from = to;
        wait = waitThere;
    }
    return stops;
}

#pragma once
#include "ApproachSlots.h"
#include "SignalKeys.h"
#include <optional>

class TSSignal;

// The inputs and results of a signal's last successful analysis, with the indexes and units of
// HcmSignalRecord.h: always feet and mph, always row 1. What only the 6th edition has stays 0 in
// the other.
class SignalValues : public INodeResults {
public:
    HCM_SIGNAL_KEYS(HCM_KEY_DECLARED, HCM_KEY_DECLARED, HCM_KEY_IGNORED, HCM_KEY_IGNORED)
    float PhaseIntergreenN[2][19]{};
    float FollowUpLeftTurnGap_shrd = 0;
    int32_t IsIntersectionGeometryInClockwiseOrientation = 0;
    int32_t MultiPeriod = 0, PrintOutput = 0, NbrIntersection = 0; // never filled

    SlotIds mColumnApproach{};
    IndexedArray<int, 1, kLastMovement> mCountedWith{}; // see ApproachSlots
    ApproachSlots Slots(const TCSignal& node) const { return {node, mColumnApproach}; }

    // Delays are seconds a vehicle. What the analysis does not know is 0.
    float NodeDelay() const;
    static std::string LOSByDelay(float delay);
    // outside 0 to 8 and 0 to 3 a RangeError
    float TimerVolumeToCapacity(int timer, int slot) const;
    float TimerControlDelay(int timer, int slot) const;
    float GetControlDelay(int movement) const; // of the lane group that it travels in
    float GetVolumeToCapacity(int movement) const;
    std::string LevelOfMovement(int movement) const;    // "F" beyond capacity
    double GetMovementPlatoonRatio(int movement) const; // 1 for a number that is no movement

    // These take the node's own approaches and movements. What was not analysed gives 0.
    int LocalApproachOf(int approachId) const;
    int ApproachMovementToNema(int approachId, DirectionEnum direction) const;
    float MovementVolumeToCapacity(int approachId, DirectionEnum direction) const;
    float MovementControlDelay(int approachId, DirectionEnum direction) const;
    std::string MovementLOS(int approachId, DirectionEnum direction) const; // none without a delay

    // These ask the network alone.
    static float UpstreamFilteringFactor(const TCNode& node, int approach); // 0.09 to 1
    static float PlatoonRate(const TCNode& node, int approach, DirectionEnum direction);

    struct TimerSlot {
        int timer, slot;
    };
    std::optional<TimerSlot> FindTimerSlot(int movement) const; // the first that serves it
    // Where the movement has no lanes of its own, the slower of the lane groups that it shares, or
    // that of the turn that has taken its lane.
    std::optional<TimerSlot> FindLaneGroup(int movement) const;
};

// A successful analysis replaces the node's object, so keep no reference across one. A refused or
// failed analysis leaves the former figures: show none unless the last analysis ended without a
// message.
template <class E> class SignalResults : public SignalValues {
public:
    static const SignalResults& Of(const TSSignal& node); // all zeros before the first analysis
    static bool Exist(const TSSignal& node);
    static void Install(TSSignal& node, std::unique_ptr<SignalResults> results); // null: none
};

// A right turn round an island does not wait for the signal. The 6th edition gives it the delay
// that its user has entered, where he lets it count, else none.
struct IslandTurn {
    // none for other movements, and in the other edition
    template <class E> static std::optional<IslandTurn> Of(const TCLaneGroup& group);
    std::optional<float> delay; // seconds a vehicle
    std::string Level() const { return delay ? SignalValues::LOSByDelay(*delay) : ""; }
};

using SIM_HCM2010 = SignalResults<Hcm2010>;
using SIM_HCM6th = SignalResults<Hcm6th>;

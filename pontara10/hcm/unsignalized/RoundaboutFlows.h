#pragma once
#include "IndexedArray.h"
#include <array>
#include <cstdint>
#include <string>

class SIM_NetworkTerrain;
class TCApproach;
class TCircle;

// Flows are by the hour, in vehicles ("Veh") or passenger cars ("PasCar"); delays in seconds,
// queues in vehicles.

// a single entry lane is the left one
enum HCM2010_SIM_RoundaboutLaneType { RB_LEFT_LANE, RB_RIGHT_LANE, RB_BYPASS_LANE };
constexpr std::array kRoundaboutLaneNames = {"Left", "Right", "Bypass"};

// What a lane serves, as bits. U-turns count as left turns.
enum RoundaboutMoves : uint8_t {
    rmNone = 0,
    rmL = 1,
    rmT = 2,
    rmLT = 3,
    rmR = 4,
    rmLR = 5,
    rmTR = 6,
    rmLTR = 7,
    rmBypass = 8
};

struct HCM2010_SIM_RoundaboutLane {
    RoundaboutMoves mDesignatedMoves = rmNone;
    RoundaboutMoves mAssumedMoves = rmNone; // as the traffic comes to use it
    float mLaneUtilization = 0; // its share of the entry's passenger cars, without the bypass
    float mLaneFlowRate = 0;    // of the demand volumes
    int32_t mPasCarFlowRate = 0;
    float mVehFlowRate = 0; // of the passenger cars
    float mPasCarCapacity = 0, mVehCapacity = 0, mVolumeToCapacity = 0, mControlDelay = 0;
    std::string mLegLaneLOS = "-";
    float mLane95PercentileQueue = 0;
    float mLaneHeavyVehAdjustFactor = 1; // vehicles a passenger car
};

struct HCM2010_SIM_RoundaboutLeg {
    IndexedArray<HCM2010_SIM_RoundaboutLane, RB_LEFT_LANE, RB_BYPASS_LANE> mRoundaboutLanes{};
    int32_t mRoundaboutEntryLanes = 0;                       // without the bypass
    int32_t mLegAdjVehFlowRate = 0, mLegPassCarFlowRate = 0; // with the bypass
    float mApproachVehFlowRate = 0;
    int32_t mCirculatingFlowRate = 0, mExitingFlowRate = 0; // passenger cars
    int32_t mPedFlowRate = 0;
    float mPedCapacityAdjustment = 1;
    float mApproachDelay = 0;
    std::string mApproachLOS = "-";
    float mMaxVolumeToCapacity = 0;
};

using HCM6th_SIM_RoundaboutLaneType = HCM2010_SIM_RoundaboutLaneType;
using HCM6th_SIM_RoundaboutLane = HCM2010_SIM_RoundaboutLane;
using HCM6th_SIM_RoundaboutLeg = HCM2010_SIM_RoundaboutLeg;

// The first half of a roundabout's analysis, the same in both editions: which lanes its traffic
// takes and what it meets. It refers to the drawn node, so it is bound again after every edit of
// the network.
class RoundaboutFlows {
public:
    explicit RoundaboutFlows(const SIM_NetworkTerrain& drawn) : terrain(drawn) {}

    bool SetRoundaboutNode(int node); // false, and unbound, for what is no roundabout
    void ClearLegResults() { mRoundaboutLegs = {}; }

    // why the method doesn't fit the leg; empty when it does
    std::string CalculateLegFlows(int leg);
    void CalculateCirculatingFlow(int leg);
    void CalculateExitingAndPedFlow(int leg);
    bool CalculatePedCapacityAdjustment(int leg); // false unless the leg has one or two entry lanes

    const TCircle* mRoundaboutCircle = nullptr;
    IndexedArray<HCM2010_SIM_RoundaboutLeg, 1, 9> mRoundaboutLegs{};

protected:
    const TCApproach* ApproachOf(int leg) const; // null without a link

private:
    const SIM_NetworkTerrain& terrain;
};

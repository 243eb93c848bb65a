#pragma once
#include <optional>
#include <string>

class TCLaneGroup;

// The settings and results of one lane group of a signal in the 6th edition, as its user reads
// them: seconds, factors, feet or metres.
//
// A getter answers none where the movement has no such value; results are those of the signal's
// last analysis. A setter is one step to undo. Given none it stores the default. It limits the
// value silently, or answers why it refuses.
namespace hcm6th {

using Whole = std::optional<int>;
using Real = std::optional<double>;
using Flag = std::optional<bool>;
using Text = std::optional<std::string>;
using Refusal = std::string; // empty: done

constexpr int kUsualStartUpLoss = 20; // tenths of a second

// Lanes and traffic
Whole GetLanesAndSharing(const TCLaneGroup& group); // the place in the list of LanesAndSharing.h
Refusal SetLanesAndSharing(TCLaneGroup& group, int index);
Whole GetVolume(const TCLaneGroup& group);
Refusal SetVolume(TCLaneGroup& group, Whole value);
Whole GetFutureVolume(const TCLaneGroup& group);
Real GetPeakHourFactor(const TCLaneGroup& group);
Refusal SetPeakHourFactor(TCLaneGroup& group, Real value);
Real GetGrowthFactor(const TCLaneGroup& group);
Whole GetPedestrianVolume(const TCLaneGroup& group);
Refusal SetPedestrianVolume(TCLaneGroup& group, Whole value);
Whole GetBicycleVolume(const TCLaneGroup& group);
Refusal SetBicycleVolume(TCLaneGroup& group, Whole value);
Whole GetRTORVolume(const TCLaneGroup& group);
Refusal SetRTORVolume(TCLaneGroup& group, Whole value);
Whole GetInitialQueue(const TCLaneGroup& group);
Refusal SetInitialQueue(TCLaneGroup& group, Whole value);
Real GetHCMPlatoonRatio(const TCLaneGroup& group);
Refusal SetHCMPlatoonRatio(TCLaneGroup& group, Real value);
Real GetHCMUpstreamFilteringFactor(const TCLaneGroup& group);

// Phasing
Text GetTurnType(const TCLaneGroup& group);
Refusal SetTurnType(TCLaneGroup& group, std::string name);
Text GetProtectedPhase(const TCLaneGroup& group);
Refusal SetProtectedPhase(TCLaneGroup& group, Text phases);
Text GetPermittedPhase(const TCLaneGroup& group);
Refusal SetPermittedPhase(TCLaneGroup& group, Text phases);
Flag GetLaggingPhase(const TCLaneGroup& group);
Refusal SetLaggingPhase(TCLaneGroup& group, bool lagging);
Text GetOpposingRightTurnLaneInfluence(const TCLaneGroup& group); // "Yes" or "No"
Refusal SetOpposingRightTurnLaneInfluence(TCLaneGroup& group, std::string answer);

// The timing of its one phase; with none or several the setters do nothing
Real GetPassageTime(const TCLaneGroup& group);
Refusal SetPassageTime(TCLaneGroup& group, Real value);
Real GetMinimumGreen(const TCLaneGroup& group);
Refusal SetMinimumGreen(TCLaneGroup& group, Real value);
Real GetMaximumSplit(const TCLaneGroup& group);
Refusal SetMaximumSplit(TCLaneGroup& group, Real value);
Real GetMaximumGreen(const TCLaneGroup& group);
Real GetYellowTime(const TCLaneGroup& group);
Refusal SetYellowTime(TCLaneGroup& group, Real value);
Real GetAllRedTime(const TCLaneGroup& group);
Refusal SetAllRedTime(TCLaneGroup& group, Real value);
Real GetWalkTime(const TCLaneGroup& group);
Refusal SetWalkTime(TCLaneGroup& group, Real value);
Real GetFlashDontWalk(const TCLaneGroup& group);
Refusal SetFlashDontWalk(TCLaneGroup& group, Real value);
Real GetWalkPedClear(const TCLaneGroup& group);
Real GetPhasePedGreen(const TCLaneGroup& group); // what the analysis made of that
Text GetRecallMode(const TCLaneGroup& group);
Refusal SetRecallMode(TCLaneGroup& group, std::string name);
Real GetLostTimeAdjust(const TCLaneGroup& group);
Refusal SetLostTimeAdjust(TCLaneGroup& group, Real value);
Real GetStartupLostTime(const TCLaneGroup& group);
Real GetExtensionOfEffectiveGreenTime(const TCLaneGroup& group);

// Saturation flow
Whole GetIdealSatdFlow(const TCLaneGroup& group);
Refusal SetIdealSatdFlow(TCLaneGroup& group, Whole value);
Whole GetPercHeavyVeh(const TCLaneGroup& group);
Refusal SetPercHeavyVeh(TCLaneGroup& group, Whole value);
Real GetLaneUtilAdjFactor(const TCLaneGroup& group);
Real GetLaneWidth(const TCLaneGroup& group);
Refusal SetLaneWidth(TCLaneGroup& group, Real value);
Flag GetParkingPresent(const TCLaneGroup& group);
Refusal SetParkingPresent(TCLaneGroup& group, bool present);
Whole GetParkingManeuvers(const TCLaneGroup& group);
Refusal SetParkingManeuvers(TCLaneGroup& group, Whole value);
Whole GetBusStoppingRate(const TCLaneGroup& group);
Refusal SetBusStoppingRate(TCLaneGroup& group, Whole value);

// Work zones
Flag GetWorkZoneOnApproach(const TCLaneGroup& group);
Refusal SetWorkZoneOnApproach(TCLaneGroup& group, bool present);
Real GetTotalApproachLaneWidth(const TCLaneGroup& group);
Refusal SetTotalApproachLaneWidth(TCLaneGroup& group, Real value);
Whole GetLanesOpenDuringWorkZone(const TCLaneGroup& group);
Refusal SetLanesOpenDuringWorkZone(TCLaneGroup& group, Whole value);

// Right turns round an island
Flag GetUnsigDelayChooseToInclude(const TCLaneGroup& group);
Refusal SetUnsigDelayChooseToInclude(TCLaneGroup& group, Flag include);
Real GetUnsignalizedMovementDelay(const TCLaneGroup& group);
Refusal SetUnsignalizedMovementDelay(TCLaneGroup& group, Real value);
Text GetRightTurnChannelized(const TCLaneGroup& group);

// Results
Whole GetAdjFlowRate(const TCLaneGroup& group);
Whole GetAdjNumberOfLanes(const TCLaneGroup& group);
Whole GetHCM6thCapacity(const TCLaneGroup& group);
Real GetHCMVolumeByCapacity(const TCLaneGroup& group);
Real GetHCMLaneGroupDelay(const TCLaneGroup& group);
Text GetHCMLaneGroupLOS(const TCLaneGroup& group);
Real GetHCMApproachDelay(const TCLaneGroup& group);
Text GetHCMApproachLOS(const TCLaneGroup& group);

} // namespace hcm6th

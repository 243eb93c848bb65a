#include "CodingRules.h"
#include "PonErrorCheck.h"
#include "PonNodeUnit.h"

bool BayExceedsLink(const TCApproach& leg, int side) {
    return leg.InputApproachLinkDistance() < leg.mStorageLength[side];
}

bool HasVolumeWithoutCapacity(const TCLaneGroup& group) {
    return group.mLGTotalVolume > 0 && group.GetSatFlowRateProt() == 0;
}

bool LeadingDetectorTrails(const TCLaneGroup& group) {
    return group.mLeadingDetectorPositionPlusSize < group.mTrailingDetectorPosition;
}

bool LeadingDetectorExceedsLink(const TCLaneGroup& group) {
    return group.LaneGroupApproach().InputApproachLinkDistance() <
           group.mLeadingDetectorPositionPlusSize;
}

bool ReducesGapOverLongZone(const TCLaneGroup& group, const TCPhase& phase, int longZone) {
    return group.mTrailingDetectorPosition + longZone < group.mLeadingDetectorPositionPlusSize &&
           (phase.mTimeBeforeReduce > 0 || phase.mTimeToReduce > 0) &&
           phase.mMinimumGap10 < phase.mVehicleExtension10;
}

bool HasFault(const TCPhase& phase, PhaseFault fault) {
    const int clearance = phase.PhaseYelPlusRedTime(); // tenths of a second, as all times
    const int pedestrians =
        phase.mIsPedestrianPhase ? phase.mWalkTime + phase.mFlashDontWalkTime : 0;
    switch (fault) {
    case PhaseFault::BelowMinimumSplit: return phase.maxSplit < phase.minSplit;
    case PhaseFault::BelowMinimumInitial: return phase.GetGreen() < phase.mPhaseMinGreen;
    case PhaseFault::HardlyAnyGreen: return phase.GetGreen() < 30;
    case PhaseFault::ShortClearance: return clearance < 30;
    case PhaseFault::ShortAllRed: return phase.mPhaseAllRedtime < 5;
    case PhaseFault::PedestriansExceedSplit:
        return pedestrians > 0 && phase.GetGreen() < pedestrians;
    case PhaseFault::PedestriansExceedMinimumSplit:
        return pedestrians > 0 && phase.minSplit < pedestrians + phase.PhaseYelPlusRedTime();
    case PhaseFault::GapAboveExtension: return phase.mVehicleExtension10 < phase.mMinimumGap10;
    }
    return false;
}

bool ReportReferencePhases(const TCTimePlan& plan, int node, TErrorCheckBase& log) {
    // Defaults name phases 2 and 6, and a T-intersection has one of them.
    const bool anyInUse = std::ranges::any_of(plan.mRingsRefPhaseIds, [&plan](int phase) {
        return phase > 0 && plan.GetCPhaseObject(phase);
    });
    int barrier = 0;
    for (const int phase : plan.mRingsRefPhaseIds) {
        if (phase == 0 || (anyInUse && !plan.GetCPhaseObject(phase))) continue;
        const auto report = [&](int code, const char* text) {
            int served = node;
            log.AddLogPh("Error", code, plan.PhaseStr(phase, served), phase, node, text);
        };
        if (!plan.GetCPhaseObject(phase))
            report(251, "Reference phase not in use.");
        else if (barrier == 0)
            barrier = plan.mTimePlanBarriers[phase];
        else if (barrier != plan.mTimePlanBarriers[phase])
            report(252, "Reference phases assigned to conflicting phases.");
    }
    return barrier != 0;
}

#include "PonTIAVolumes.h"
#include "PonApproachIds.h"
#include "PonNodeUnit.h"
#include <algorithm>
#include <cmath>

int GetTIADevelopmentVolume(const TCLaneGroup& group) {
    return group.iTIADevelopmentVolume;
}

int GetVolumeWithTIA(const TCLaneGroup& group) {
    return std::max(0, AddChk(group.iTIADevelopmentVolume, group.mLaneGroupVolume));
}

bool CarriesTraffic(const TCLaneGroup& group) {
    return GetVolumeWithTIA(group) > 0;
}

bool OnlyLeadsAway(const TCApproach& approach) {
    return approach.ApproachLanesNumber() == 0 &&
           std::ranges::none_of(approach.lngrps,
                                [](const auto& group) { return group && CarriesTraffic(*group); });
}

int GetTIAFutureVolume(const TCLaneGroup* group) {
    if (!group || group->mLaneGroupNodeId <= 0 || !IsApproachId(group->mLaneGroupApproachId))
        return 0;
    if (group->mLaneGroupDirection < LN_U_TURN || group->mLaneGroupDirection > LN_RIGHT_TURN_2)
        return 0;
    const TCNetwork& net = group->LaneGroupNet();
    const int years = std::max(0, Round(net.FTIAFutureYears));
    return Round(GetVolumeWithTIA(*group) * std::pow(1 + net.FTIAGrowthRate * 0.01, years));
}

double GetTIAGrownVolume(const TCLaneGroup& group) {
    return GetTIAFutureVolume(&group) * group.growthFactor / 100.0;
}

int GetTIAAdjustedFlow(const TCLaneGroup& group) {
    return MulDiv(GetTIAFutureVolume(&group), group.growthFactor, group.GetPeakHourFactor());
}

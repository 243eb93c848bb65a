#include "WorkZone.h"
#include "InUsUnits.h"
#include "PonApproachsUnit.h"

double PresentApproachWidth(const TCApproach& approach) {
    int width = 0;
    ForEachLaneGroup(approach, [&](const TCLaneGroup& group) {
        width += group.mLaneGroupLanesNumber * group.mLaneWidth;
    });
    return LengthInFeet(approach.ApproachNet(), width);
}

double WorkZoneWidth(const TCApproach& approach) {
    const double entered = approach.mHCM6thWorkZoneTotalApproachWidthInFeet;
    return entered >= 0 ? entered : PresentApproachWidth(approach);
}

void SetWorkZoneWidth(TCApproach& approach, std::optional<double> feet) {
    constexpr double kUnset = std::numeric_limits<int32_t>::min();
    const NodeEdit edit(approach.Node(), dirVol);
    approach.mHCM6thWorkZoneTotalApproachWidthInFeet = feet.value_or(kUnset);
    approach.mHCM6thWorkZoneTotalApproachWidthChangedByUser = feet.has_value();
}

int LanesOpenDuringWorkZone(const TCLaneGroup& group) {
    const SIM_Overridable open = group.mHCM6thNumberOfLanesOpenDuringWorkZone;
    const int lanes = group.mLaneGroupLanesNumber;
    return IsOverridden(open) ? std::min(OverridableValue(open), lanes) : lanes;
}

int OpenLanes(const TCLaneGroup& group) {
    return group.LaneGroupApproach().mHCM6thWorkZonePresentOnIntersectionApproach
               ? LanesOpenDuringWorkZone(group)
               : group.mLaneGroupLanesNumber;
}

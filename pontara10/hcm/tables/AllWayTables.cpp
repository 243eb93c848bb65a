#include "AllWayTables.h"
#include "GeneralNumber.h"
#include "NumberTexts.h"

namespace {

using Leg = const AwscApproach&;
using Lane = const AwscLane&;

std::string Text(const CompassName& name) {
    return std::string(name.view());
}

std::string Share(double proportion) {
    return IntToAnsiStr(Scaled(proportion, 2)) + "%";
}

int VolumeOf(Lane c, double proportion) {
    return Scaled(c.lane.laneVolume * proportion, 0);
}

std::string Ratio(Lane c) {
    return c.lane.laneCapacity > 0
               ? General(RoundToDecimals(Scaled(c.lane.laneFlowRate, 0) / c.lane.laneCapacity, 3))
               : "0";
}

} // namespace

const AwscApproach* AwscApproachUnder(const HCM6th_AWSC_IN& record, int approach, int movement) {
    const AwscApproach* leg = AllWaySupport::GetCurrentApproach(approach, record);
    if (!leg || leg->numberOfLanes < 1) return nullptr;
    const CompassName& first = leg->movementsAtIntersection[0].recordName;
    return first == MovementName(approach, movement) ? leg : nullptr;
}

ResultRows<AwscApproach> AwscApproachRows() {
    return {
        {{"Approach Data", "Approach"}, [](Leg c) { return Text(c.recordName); }},
        {{"Opposing Approach"}, [](Leg c) { return Text(c.ApproachRecordName_Opposing); }},
        {{"Opposing Lanes", "", "Number of Opposing Lanes"},
         [](Leg c) { return c.numberOfLanes_Opposing; }},
        {{"Conflicting Approach Left"},
         [](Leg c) { return Text(c.ApproachRecordName_conflictingLeft); }},
        {{"Conflicting Lanes Left"}, [](Leg c) { return c.numberOfLanes_ConflictingLeft; }},
        {{"Conflicting Approach Right"},
         [](Leg c) { return Text(c.ApproachRecordName_conflictingRight); }},
        {{"Conflicting Lanes Right"}, [](Leg c) { return c.numberOfLanes_ConflictingRight; }},
        {{"HCM Approach Control Delay (s)", "HCM Control Delay"},
         [](Leg c) { return FloatToStrFixed(1, c.controlDelay_approach); }},
        {{"HCM Approach LOS", "HCM LOS", "HCM Approach Level of Service (LOS)"},
         [](Leg c) { return c.levelOfService_approach; }},
    };
}

std::vector<AwscLane> AwscLaneColumns(const HCM6th_AWSC_IN& record) {
    std::vector<AwscLane> lanes;
    for (const AwscApproach& leg : record.IntersectionInformation.approachesAtIntersection)
        for (int lane = 0;
             lane < std::min<int>(leg.numberOfLanes, std::size(leg.lanesAtIntersection)); ++lane)
            lanes.push_back({leg, leg.lanesAtIntersection[lane],
                             Text(leg.recordName) + "Ln" + IntToAnsiStr(lane + 1)});
    return lanes;
}

ResultRows<AwscLane> AwscLaneCells() {
    // clang-format off
    return {
        {{"Volume Left (%)", "Vol Left, %", "Volume Left (0% to 100%)"}, [](Lane c) { return Share(c.lane.proportionLeft); }},
        {{"Volume Thru (%)", "Vol Thru, %", "Volume Thru (0% to 100%)"}, [](Lane c) { return Share(c.lane.proportionThrough); }},
        {{"Volume Right (%)", "Vol Right, %", "Volume Right (0% to 100%)"}, [](Lane c) { return Share(c.lane.proportionRight); }},
        {{"Sign Control", "", "Sign Control for unsignalized intersection approach."}, [](Lane) { return "Stop"; }},
        {{"Traffic Volume by Lane (vph)", "Traffic Vol by Lane", "Traffic Volume by Lane"}, [](Lane c) { return c.lane.laneVolume; }},
        {{"Left Turning Volume (vph)", "LT Vol"}, [](Lane c) { return VolumeOf(c, c.lane.proportionLeft); }},
        {{"Through Volume (vph)", "Through Vol"}, [](Lane c) { return VolumeOf(c, c.lane.proportionThrough); }},
        {{"Right Turning Volume (vph)", "RT Vol"}, [](Lane c) { return VolumeOf(c, c.lane.proportionRight); }},
        {{"Lane Flow Rate (vph)", "Lane Flow Rate"}, [](Lane c) { return Scaled(c.lane.laneFlowRate, 0); }},
        {{"Geometry Group", "Geometry Grp"}, [](Lane c) { return c.approach.GeometryGroupCode; }},
        {{"Degree of Utilization, X", "Degree of Util (X)"}, [](Lane c) { return General(RoundToDecimals(c.lane.degreeOfUtilization, 3)); }},
        {{"Departure Headway, Hd", "Departure Headway (Hd)"}, [](Lane c) { return General(c.lane.departureHeadway); }},
        {{"Convergence (Y/N)", "Convergence, Y/N"}, [](Lane c) { return c.lane.headwayConverged ? "Yes" : "No"; }},
        {{"Capacity (vph)", "Cap"}, [](Lane c) { return General(c.lane.laneCapacity); }},
        {{"Service Time (s)", "Service Time"}, [](Lane c) { return General(c.lane.serviceTime); }},
        {{"HCM Lane V/C Ratio"}, Ratio},
        {{"HCM Control Delay (s)", "HCM Control Delay"}, [](Lane c) { return FloatToStrFixed(1, c.lane.laneControlDelay); }},
        {{"HCM Lane LOS", "", "HCM Lane Level of Service (LOS)"}, [](Lane c) { return c.lane.laneLevelOfService; }},
        {{"HCM 95th Percentile Queue (veh)", "HCM 95th-tile Q"}, [](Lane c) { return General(c.lane.queueLength95th); }},
    };
    // clang-format on
}

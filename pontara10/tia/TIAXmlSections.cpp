#include "TIAXmlSections.h"

namespace tia_xml {

std::span<const Section> Sections() {
    using enum Form;
    constexpr Field tia{"TIA_ID", TIA}, dev{"DevID", Development}, route{"RouteID", Route},
        node{"NodeID", Node};
    constexpr Field origin{"OriginID", Origin}, driveway{"DrivewayID", Driveway},
        approach{"ApprID", Approach};
    // Pass-by rows may outlive their driveway.
    constexpr Field formerDriveway{"DrivewayID", Integer}, direction{"ApprID", PassByApproach};
    static const std::vector<Field> movements = {tia,
                                                 dev,
                                                 node,
                                                 approach,
                                                 {"UTurnTIA", Trips},
                                                 {"L2TIA", Trips},
                                                 {"LeftTIA", Trips},
                                                 {"ThruTIA", Trips},
                                                 {"RightTIA", Trips},
                                                 {"R2TIA", Trips}};
    // clang-format off
    static const Section sections[] = {
        {nullptr, "Developments", "NumberDevelopments", "Development", "TIADev", "Developments",
         {{"DevID", OwnKey}, {"Name", Text}, {"Desc", Text}, {"Owner", Text}, {"Designer", Text}, {"Engineer", Text},
          {"Builder", Text}, {"Analyst", Text}, {"OpenDate", Date, "ODate"}, {"AnalysisDate", Date, "ADate"},
          {"P1_X", Integer}, {"P1_Y", Integer}, {"P2_X", Integer}, {"P2_Y", Integer}, {"Include", Boolean},
          {"RouteTime", Boolean}, {"TGFilename", Text, "TGFileName"}, {"TIAData_PassBy", Boolean},
          {"TGAlternative", Text}, {"TGPhase", Text}, {"TGTimeFrame", Text}},
         Development},
        {nullptr, "ManualHarbekeration", "TotalManualRecords", "ManualTG", "TIAHarbek", "Manual Trip Gen",
         {dev, {"InputEnter", Trips, "InputEnterVol"}, {"InputExit", Trips, "InputExitVol"},
          {"InputTotal", Trips, "InputTotalVol"}, {"PassByEnter", Trips}, {"PassByExit", Trips}, {"PassByVol", Trips},
          {"TotalEnterVol", Trips}, {"TotalExitVol", Trips}, {"TotalVol", Trips}}},
        {"Origins-Driveways", "Origins", "NumberOrigins", "Origin", "TIAOrigin", "Origins",
         {{"OriginID", OwnNumber}, dev, node, {"OriginDesc", Text}, {"OriginVol", Integer}},
         Origin},
        {"Origins-Driveways", "Driveways", "NumberDriveways", "Driveway", "TIADriveway", "Driveways",
         {{"DrivewayID", OwnNumber}, dev, node, {"DrivewayDesc", Text}, {"Approach", Text}},
         Driveway},
        {nullptr, "Routing", "NumberRoutes", "Route", "TIARouting", "Routing",
         {{"RouteID", OwnKey}, origin, driveway, dev, {"Route", Text}, {"Hide", Boolean}, {"Define", Boolean},
          {"Inbound", Boolean}, {"VolNodeID", NodeOrNone}, {"Vol", Trips}, {"PBNodeID", NodeOrNone},
          {"TypedPerc", PercentOrNone}},
         Route},
        {nullptr, "RoutePaths", "NumberRouteStops", "RoutePath", "TIARoutePaths", "Route Paths",
         {dev, route, node, {"RtOrder", Integer}}},
        {nullptr, "TripDistribution", "NumberTripDistRecords", "TripDist", "TIATripDist", "TripDist",
         {route, origin, driveway, dev, {"Route", Text}, {"TripPerc", Percent}}},
        {nullptr, "PassByDistribution", "NumberPBDistRecords", "PassByDist", "TIAPassByDist", "PB Dist",
         {formerDriveway, dev, node, direction, {"DrivewayDesc", Text}, {"Direction", Text}, {"PercInOut", Percent},
          {"Omit", Boolean}, {"Typed", ExactlyTrue}, {"FromNodeID", NodeOrNone}}},
        {nullptr, "TripAssignment", "NumberTripAssnRecords", "TripAssn", "TIATripAssn", "Trip Assign",
         {route, origin, driveway, dev, {"Route", Text}, {"Volume", Trips}}},
        {nullptr, "PassByAssignment", "NumberPBAssnRecords", "PassByAssn", "TIAPassByAssn", "PB Assign",
         {formerDriveway, dev, node, direction, {"DrivewayDesc", Text}, {"Direction", Text}, {"Volume", Trips}}},
        {nullptr, "FutureScenarios", "FutureScenarioRecords", "FutureScenario", "TIAFutureScenario", "Future Scenarios",
         {tia, {"Year", Years}, {"GrowthRate", Percent}, {"Selected", ExactlyTrue}}},
        {nullptr, "RouteVolume", "RouteVolumeRecords", "RouteVolume", "TIAVols", "Route Volume", movements},
        {nullptr, "InitialVolume", "InitialVolumeRecords", "InitialVolume", "TIAVolume", "Initial Volume",
         {tia, dev, route, node, approach, {"UTurnInitial", Trips}, {"L2Initial", Trips}, {"LeftInitial", Trips},
          {"ThruInitial", Trips}, {"RightInitial", Trips}, {"R2Initial", Trips}}},
        {nullptr, "PassByVolume", "PassByVolumeRecords", "PassByVolume", "TIAPassByVolumes", "Pass By Volume", movements}};
    // clang-format on
    return sections;
}

} // namespace tia_xml

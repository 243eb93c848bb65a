// Stop signs and roundabouts by the Highway Capacity Manual 2000.
#include "CommonNameTables.h"
#include "PonGrapHelpUnit.h"
#include "PonReportUnit.h"
#include "PonTIAVolumes.h"
#include "UnsigAnalysis.h"

namespace {

using Column = MovementColumn;
using Rows = std::vector<TableRow<Column>>;
constexpr auto kGroup = &Column::HasGroup, kPrime = &Column::IsPrime;
constexpr int kMostLanes = 4;
constexpr double kMostCrossingFlow = 1200;

std::string TrafficVolume(Column& c) {
    return Whole(c.group->mLaneGroupVolume);
}
std::string FutureVolume(Column& c) {
    return Whole(GetTIAFutureVolume(c.group));
}
std::string SignControl(Column& c) {
    return kSignControlNames.at(c.approach->mApproachUnsigType);
}
std::string PeakHourFactor(Column& c) {
    return FixedToStr(c.group->GetPeakHourFactor(), 2);
}
std::string HourlyFlow(Column& c) {
    return Rounded(c.group->UNSHourlyFlowRate, 0);
}
std::string LevelOf(double seconds) {
    return std::string(1, UnsigLOSByDelay(seconds));
}

// ---- the table of lanes ----

struct Lane {
    const TSApproach& approach;
    int number; // from 1, the leftmost

    std::string Name() const {
        return kApproachNames[approach.mApproachId] + (" " + IntToAnsiStr(number));
    }
    bool IsFirst() const { return number == 1; }
    bool IsFree() const { return approach.mApproachUnsigType == UNSIGNAL_FREE; }
};

auto OfLane(UnsignalisedLanes TSApproach::*figures, int decimals) {
    return
        [=](Lane& lane) { return FloatToStrErr(decimals, (lane.approach.*figures)[lane.number]); };
}

auto RoundedOfLane(UnsignalisedLanes TSApproach::*figures) {
    return [=](Lane& lane) { return Rounded((lane.approach.*figures)[lane.number], 0); };
}

std::string ApproachDelay(Lane& lane) {
    return FloatToStrErr(1, lane.approach.mUnsigApproachDelay);
}

std::string ApproachLevel(Lane& lane) {
    return lane.IsFree() ? "" : LevelOf(lane.approach.mUnsigApproachDelay);
}

void AddLanes(TSReportImage& image, const TCNode& node, const std::vector<TableRow<Lane>>& rows,
              const std::function<int(const TSApproach&)>& count) {
    std::vector<Lane> lanes;
    ForEachApproachInColumnOrder(node, [&](const TSApproach& approach) {
        if (approach.ApproachLanesNumber() == 0) return;
        for (int number = 1; number <= std::min(count(approach), kMostLanes); ++number)
            lanes.push_back({approach, number});
    });
    image.StartNewSection();
    AddTable(image, rows, lanes);
}

void AddClosingLines(TReportImage& image, TCNode& node) {
    image.AddLine(IcuLine(node, "Intersection Capacity Utilization \t" + ColumnEnds(3),
                          "ICU Level of Service " + ColumnEnds(5)));
    image.AddLine(AnalysisPeriodLine(node.GetNodeNet()));
}

// ---- two-way stop ----

// How many vehicles can wait between the two directions of a free street.
int RaisedMedianStorage(const Column& c) {
    const int vehicle = c.node.GetNodeNet().mVehLength;
    return vehicle > 0 ? OverridableValue(c.approach->FMedianWidth) / vehicle : 0;
}

const char* MedianType(const Column& c) {
    if (c.approach->TWLTL > 0) return "TWLTL";
    return RaisedMedianStorage(c) > 0 ? "Raised" : "None";
}

Rows TwoWayRows(const TCNetwork& net) {
    const std::string length = net.mIsMetric ? "m" : "ft";
    const auto crossed = [](const Column& c) { return c.IsPrime() && c.approach->UNSPedRate > 0; };
    const auto free = [](const Column& c) {
        return c.IsPrime() && c.approach->mApproachUnsigType == UNSIGNAL_FREE;
    };
    const auto yields = [](const Column& c) { // all but the major street's throughs and rights
        const int number = c.group ? c.group->UNSMovementNumber : 0;
        return c.group && number != 2 && number != 3 && number != 5 && number != 6;
    };
    const auto inTwoStages = [yields](const Column& c) {
        return yields(c) && c.group->UNSTwoStage;
    };
    // clang-format off
    return {
        {"Movement", &Column::Name},
        {.label = "Lanes", .cell = &Column::Lanes, .filledWhen = kGroup, .lanePictures = true},
        {"Traffic Volume (veh/h)", TrafficVolume, kGroup},
        {"Future Volume (Veh/h)", FutureVolume, kGroup},
        {"Sign Control", SignControl, kPrime},
        {"Grade", [](Column& c) { return Percent(c.approach->mGrade); }, kPrime},
        {"Peak Hour Factor", PeakHourFactor, kGroup},
        {"Hourly flow rate (vph)", HourlyFlow, kGroup},
        {"Pedestrians", [](Column& c) { return Whole(c.approach->UNSPedRate); }, crossed},
        {"Lane Width (" + length + ")", [](Column& c) { return Rounded(c.approach->UNSPedWidth, 1); }, crossed},
        {"Walking Speed (" + length + "/s)", [&net](Column&) { return Rounded(net.mPedSpeed, 1); }, crossed},
        {"Percent Blockage", [](Column& c) { return Rounded(c.approach->UNSPedBlockage * 100, 0); }, crossed},
        {"Right turn flare (veh)", [](Column& c) { return c.IsRightTurn() ? Positive(c.approach->UNSFlaredRight) : ""; }, kGroup},
        {"Median type", MedianType, free},
        {"Median storage (veh)", [](Column& c) { return c.approach->TWLTL > 0 ? "2" : Positive(RaisedMedianStorage(c)); }, free},
        {"Upstream signal (" + length + ")", [](Column& c) { return c.approach->UNS_Dist > 0 ? Rounded(c.approach->UNS_Dist, 0) : ""; }, free},
        {"pX, platoon unblocked", [](Column& c) { return c.group->UNS_px[0] < 1 ? FloatToStrErr(2, c.group->UNS_px[0]) : ""; }, kGroup},
        {"vC, conflicting volume", [](Column& c) { return Rounded(c.group->UNS_Vc[0], 0); }, yields},
        {"vC1, stage 1 conf vol", [](Column& c) { return Rounded(c.group->UNS_Vc[1], 0); }, inTwoStages},
        {"vC2, stage 2 conf vol", [](Column& c) { return Rounded(c.group->UNS_Vc[2], 0); }, inTwoStages},
        {"vCu, unblocked vol", [](Column& c) { return Rounded(c.group->UNS_Vcu[0], 0); }, yields},
        {"tC, single (s)", [](Column& c) { return OverridableFixedToStr(c.group->FTC, 1); }, yields},
        {"tC, 2 stage (s)", [](Column& c) { return Rounded(c.group->UNS_tC[1], 1); }, inTwoStages},
        {"tF (s)", [](Column& c) { return OverridableFixedToStr(c.group->FTF, 1); }, yields},
        {"p0 queue free %", [](Column& c) { return FloatToStrErr(0, c.group->UNS_p0 * 100); }, yields},
        {"cM capacity (veh/h)", [](Column& c) { return FloatToStrErr(0, c.group->UNS_cM); }, yields},
    };
    // clang-format on
}

std::string QueueLength(Lane& lane) {
    const TCNetwork& net = lane.approach.ApproachNet();
    const double length = net.mVehLength * lane.approach.UNS_Queue[lane.number];
    if (lane.approach.UNS_Vc[lane.number] > 3) return "Err";
    return net.mIsMetric ? FloatToStrErr(1, length / 10) : FloatToStrErr(0, length);
}

std::string LaneLevel(Lane& lane) {
    const bool waits = !lane.IsFree() || lane.approach.UNSLaneVolumeLeft[lane.number] > 0;
    return waits ? LevelOf(lane.approach.mUnsigLaneDelay[lane.number]) : "";
}

void AddTwoWay(TSReportImage& image, TCUnsig& node, std::vector<Column> columns) {
    const TCNetwork& net = node.GetNodeNet();
    AddTable(image, TwoWayRows(net), columns);
    AddLanes(image, node,
             {{"Direction, Lane #", &Lane::Name},
              {"Volume Total", RoundedOfLane(&TSApproach::mUnsigLaneVolume)},
              {"Volume Left", RoundedOfLane(&TSApproach::UNSLaneVolumeLeft)},
              {"Volume Right", RoundedOfLane(&TSApproach::UNSLaneVolumeRight)},
              {"cSH", RoundedOfLane(&TSApproach::UNS_cSH)},
              {"Volume to Capacity", OfLane(&TSApproach::UNS_Vc, 2)},
              {net.mIsMetric ? "Queue Length 95th (m)" : "Queue Length 95th (ft)", QueueLength},
              {"Control Delay (s)", OfLane(&TSApproach::mUnsigLaneDelay, 1)},
              {"Lane LOS", LaneLevel},
              {"Approach Delay (s)", ApproachDelay, &Lane::IsFirst},
              {"Approach LOS", ApproachLevel, &Lane::IsFirst}},
             &TSApproach::UNS_totLanes);
    image.AddLine("Intersection Summary", lfNewSection);
    image.AddLine("Average Delay \t" + ColumnEnds(3) + FloatToStrErr(1, node.mNodeDelay));
    AddClosingLines(image, node);
}

// ---- all-way stop ----

void AddAllWay(TSReportImage& image, TCUnsig& node, std::vector<Column> columns) {
    AddTable(
        image,
        Rows{{"Movement", &Column::Name},
             {.label = "Lanes", .cell = &Column::Lanes, .filledWhen = kGroup, .lanePictures = true},
             {"Sign Control", SignControl, kPrime},
             {"Traffic Volume (vph)", TrafficVolume, kGroup},
             {"Future Volume (vph)", FutureVolume, kGroup},
             {"Peak Hour Factor", PeakHourFactor, kGroup},
             {"Hourly flow rate (vph)", HourlyFlow, kGroup}},
        columns);
    AddLanes(image, node,
             {{"Direction, Lane #", &Lane::Name},
              {"Volume Total (vph)", OfLane(&TSApproach::mUnsigLaneVolume, 0)},
              {"Volume Left (vph)", OfLane(&TSApproach::UNSLaneVolumeLeft, 0)},
              {"Volume Right (vph)", OfLane(&TSApproach::UNSLaneVolumeRight, 0)},
              {"Hadj (s)", OfLane(&TSApproach::UNS_hAdj, 2)},
              {"Departure Headway (s)", OfLane(&TSApproach::UNS_hDFinal, 1)},
              {"Degree Utilization, x", OfLane(&TSApproach::UNS_Vc, 2)},
              {"Capacity (veh/h)", OfLane(&TSApproach::UNS_Capacity, 0)},
              {"Control Delay (s)", OfLane(&TSApproach::mUnsigLaneDelay, 1)},
              {"Approach Delay (s)", ApproachDelay, &Lane::IsFirst},
              {"Approach LOS", ApproachLevel, &Lane::IsFirst}},
             &TSApproach::ApproachLanesNumber);
    image.AddLine("Intersection Summary", lfNewSection);
    image.AddLine("Delay \t" + ColumnEnds(3) + FloatToStrErr(1, node.mNodeDelay));
    image.AddLine("Level of Service\t" + ColumnEnds(3) + LevelOf(node.mNodeDelay));
    AddClosingLines(image, node);
}

// ---- roundabout ----

void AddRoundabout(TSReportImage& image, TCUnsig& node, std::vector<Column> columns) {
    constexpr int kHigh = 1, kLow = 2; // the two estimates stand where other methods have lanes
    const auto figure = [](UnsignalisedLanes TSApproach::*figures, int estimate, int decimals) {
        return [=](Column& c) { return FloatToStrErr(decimals, (c.approach->*figures)[estimate]); };
    };
    const auto crossing = [](Column& c) {
        return FloatToStrErr(0, c.approach->UNS_VolCrossing) +
               (c.approach->UNS_VolCrossing > kMostCrossingFlow ? "#" : "");
    };
    AddTable(image,
             Rows{{"Movement", &Column::Name},
                  {"Right Turn Channelized",
                   [](Column& c) {
                       return c.approach->LaneGroupIsRightChannel(c.movement) ? "Yes" : "";
                   },
                   kGroup},
                  {"Traffic Volume (veh/h)", TrafficVolume, kGroup},
                  {"Future Volume (veh/h)", FutureVolume, kGroup},
                  {"Peak Hour Factor", PeakHourFactor, kGroup},
                  {"Hourly flow rate (vph)", HourlyFlow, kGroup},
                  {"Approach Volume (veh/h)",
                   [](Column& c) { return FloatToStrErr(0, c.approach->UNS_VolTotal); }, kPrime},
                  {"Crossing Volume (veh/h)", crossing, kPrime},
                  {"High Capacity (veh/h)", figure(&TSApproach::UNS_cSH, kHigh, 0), kPrime},
                  {"High v/c (veh/h)", figure(&TSApproach::UNS_Vc, kHigh, 2), kPrime},
                  {"Low Capacity (veh/h)", figure(&TSApproach::UNS_cSH, kLow, 0), kPrime},
                  {"Low v/c (veh/h)", figure(&TSApproach::UNS_Vc, kLow, 2), kPrime}},
             columns);

    double high = 0, low = 0, crossingFlow = 0;
    for (const Column& c : columns) {
        if (!c.IsPrime()) continue;
        high = std::max(high, c.approach->UNS_Vc[kHigh]);
        low = std::max(low, c.approach->UNS_Vc[kLow]);
        crossingFlow = std::max(crossingFlow, c.approach->UNS_VolCrossing);
    }
    image.AddLine("Intersection Summary", lfNewSection);
    image.AddLine("Maximum v/c High\t" + ColumnEnds(3) + FloatToStrErr(2, high));
    image.AddLine("Maximum v/c Low\t" + ColumnEnds(3) + FloatToStrErr(2, low));
    image.AddLine(IcuLine(node, "Intersection Capacity Utilization\t" + ColumnEnds(3),
                          "ICU Level of Service" + ColumnEnds(5)));
    if (crossingFlow > kMostCrossingFlow)
        image.AddLine("#   Crossing flow exceeds 1200, method is not applicable");
}

void AddRefusal(TSReportImage& image, std::initializer_list<const char*> lines) {
    image.bDoColumnPic = false;
    image.columns.clear();
    image.NoColumnHeader();
    for (const char* line : lines) image.AddLine(line);
}

} // namespace

void TReportWriter::DoCreateReportHCM2000Unsignalized(TCNode& intersection) {
    auto& node = static_cast<TCUnsig&>(intersection);
    PerformUnsigCalc(node);
    BeginSection(node, "HCM Unsignalized Intersection Capacity Analysis");
    FReportImage.bDoColumnPic = true;
    DoSetupColumns(rptHCMUnsig, irVolumeInputs, node);
    switch (node.UNS_IntType) {
    case u2WayNS:
    case u2WayEW: AddTwoWay(FReportImage, node, Columns()); break;
    case uAllWay: AddAllWay(FReportImage, node, Columns()); break;
    case uCircle: AddRoundabout(FReportImage, node, Columns()); break;
    case uTooMany:
        AddRefusal(FReportImage, {"Intersection has too many legs for HCM analysis."});
        break;
    case uInvalidSign:
        AddRefusal(FReportImage, {"Intersection Sign configuration not allowed in HCM analysis."});
        break;
    case uTooManyLanes:
        AddRefusal(FReportImage, {"Intersection has too many lanes per leg.",
                                  "HCM All-Way analysis is limited to two lanes per leg.",
                                  "Channelized right turn lanes are not counted."});
        break;
    }
    DoNodeDescription(node);
    FReportImage.AddLine("");
    AddLegend(FReportImage, {});
    RenderSection(node);
}

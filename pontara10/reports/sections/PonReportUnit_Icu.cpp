// The worksheets of intersection capacity utilisation.
#include "PonReportUnit.h"

namespace {

using Column = MovementColumn;
using Row = TableRow<Column>;
using Rows = std::vector<Row>;

auto OfGroup(double LaneGroupICU::*term, int decimals) {
    return [=](Column& c) { return FloatToStrErr(decimals, c.group->*term); };
}

auto OfApproach(double TSApproach::*term, int decimals) {
    return [=](Column& c) { return FloatToStrErr(decimals, c.approach->*term); };
}

bool HasPedestrians(const Column& c) {
    return c.IsPrime() && c.approach->ICUPedFreq > 0;
}

bool IsNoRightTurn(const Column& c) {
    return c.group && !c.IsRightTurn();
}

std::string PedestrianTiming(Column& c) {
    constexpr int kUsual = 160;
    return Tenths(c.phase && c.phase->mIsPedestrianPhase
                      ? c.phase->mWalkTime + c.phase->mFlashDontWalkTime
                      : kUsual);
}

std::string MinimumGreen(Column& c) {
    constexpr int kLeast = 40;
    return Tenths(c.phase ? std::max<int>(c.phase->mPhaseMinGreen, kLeast) : kLeast);
}

void Append(Rows& rows, const Rows& more) {
    rows.insert(rows.end(), more.begin(), more.end());
}

// ---- rows of both worksheets ----

Rows TrafficRows() {
    return {
        {.label = "Lanes",
         .cell = &Column::Lanes,
         .filledWhen = &Column::HasGroup,
         .lanePictures = true},
        {"Volume (vph)", OfGroup(&LaneGroupICU::ICUVolAdjusted, 0), &Column::HasGroup},
        {"Pedestrians", &Column::ConflictingPeds, &Column::HasGroup},
        {"Ped Button", [](Column& c) { return YesNo(c.approach->ICUPedButton); }, HasPedestrians},
        {"Pedestrian Timing (s)", PedestrianTiming, HasPedestrians},
        {"Free Right", [](Column& c) { return c.IsRightTurn() ? YesNo(c.group->IsFree()) : ""; },
         &Column::HasGroup},
        {"Ideal Flow", [](Column& c) { return Whole(c.group->mIdealFlow); }, &Column::HasGroup}};
}

Rows TimeRows() {
    return {{"Lost Time (s)", [](Column& c) { return Tenths(c.group->GetLostTime10()); },
             &Column::HasGroup},
            {"Minimum Green (s)", MinimumGreen, &Column::HasGroup},
            {"Refr Cycle Length (s)", [](Column& c) { return Whole(c.node.GetNodeNet().refCycle); },
             &Column::HasGroup}};
}

Rows FlowRows() {
    return {
        {"Volume Combined (vph)", OfGroup(&LaneGroupICU::ICUVolCombined, 0), &Column::HasGroup,
         lfLine},
        {"Lane Utilization Factor", OfGroup(&LaneGroupICU::ICULaneUtFact, 2), &Column::HasGroup},
        {"Turning Factor (vph)", OfGroup(&LaneGroupICU::ICUTurnFactor, 2), &Column::HasGroup},
        {"Saturated Flow (vph)", OfGroup(&LaneGroupICU::ICUSatFlow, 0), &Column::HasGroup},
        {"Ped Intf Time (s)", OfGroup(&LaneGroupICU::ICUPedIntf, 1), &Column::HasGroup},
        {"Pedestrian Frequency (%)", OfApproach(&TSApproach::ICUPedFreq, 2), &Column::IsPrime}};
}

void AddTotal(TReportImage& image, const char* heading, TCNode& node) {
    image.AddLine(heading, lfNewSection);
    image.AddLine(IcuLine(node, "Intersection Capacity Utilization \t" + ColumnEnds(3),
                          "ICU Level of Service " + ColumnEnds(5)));
    image.AddLine("Reference Times and Phasing Options do not represent an optimized timing plan.",
                  lfNoShade);
}

// ---- one intersection ----

Rows OptionRows() {
    const auto mayBeProtected = [](const Column& c) {
        return c.group && (c.approach->ICUProtAllowed || c.IsRightTurn());
    };
    const auto isThrough = [](const Column& c) { return c.group && c.movement == LN_THRU; };
    const auto ofOptionB = [](double LaneGroupICU::*term, int decimals) {
        return [=](Column& c) {
            return c.approach->ICUPermAllowedB ? FloatToStrErr(decimals, c.group->*term) : "NA";
        };
    };
    return {
        {"Protected Option Allowed", [](Column& c) { return YesNo(c.approach->ICUProtAllowed); },
         &Column::IsPrime, lfLine},
        {"Reference Time (s)", OfGroup(&LaneGroupICU::ICUProtRefTime, 1), mayBeProtected},
        {"Adj Reference Time (s)", OfGroup(&LaneGroupICU::ICUProtAdjRef, 1), mayBeProtected},
        {.label = "Permitted Option", .format = lfLine},
        {"Adj Saturation A (vph)", OfGroup(&LaneGroupICU::ICUAdjSatA, 0), IsNoRightTurn},
        {"Reference Time A (s)", OfGroup(&LaneGroupICU::ICUPermRefTimeA, 1), IsNoRightTurn},
        {"Adj Saturation B (vph)", ofOptionB(&LaneGroupICU::ICUAdjSatB, 0), IsNoRightTurn},
        {"Reference Time B (s)", ofOptionB(&LaneGroupICU::ICUPermRefTimeB, 1), IsNoRightTurn},
        {"Reference Time (s)", OfGroup(&LaneGroupICU::ICUPermRefTime, 1), isThrough},
        {"Adj Reference Time (s)", OfGroup(&LaneGroupICU::ICUPermAdjRef, 1), isThrough},
        {.label = "Split Option", .format = lfLine},
        {"Ref Time Combined (s)", OfGroup(&LaneGroupICU::ICUSplitRefCombined, 1), IsNoRightTurn},
        {"Ref Time Separate (s)", OfGroup(&LaneGroupICU::ICUSplitRefSeperate, 1), IsNoRightTurn},
        {"Reference Time (s)", OfApproach(&TSApproach::ICUSplitRefTime, 1), IsNoRightTurn},
        {"Adj Reference Time (s)", OfApproach(&TSApproach::ICUSplitAdjRef, 1), IsNoRightTurn}};
}

// A further block whose columns are ready texts, the labels first.
using Cells = std::array<std::string, 5>;
void AddBlock(TSReportImage& image, const Cells& labels, std::vector<Cells> columns) {
    std::vector<TableRow<Cells>> rows;
    for (std::size_t i = 0; i < labels.size(); ++i)
        rows.push_back({labels[i], [i](Cells& column) { return column[i]; }});
    image.StartNewSection();
    AddTable(image, rows, columns);
}

void AddStreetsBlock(TSReportImage& image, const TCNode& node, const IntersectionICU& icu) {
    std::vector<Cells> columns;
    ForEachApproachInColumnOrder(node, [&](const TSApproach& approach) {
        const int d = approach.mApproachId, opposite = OppositeApproach(d);
        const bool paired = node.GetApproach(opposite);
        if (paired && d > kPedApproach) return;
        const bool permitted = node.GetLG(d, LN_THRU) && node.GetLG(opposite, LN_THRU);
        columns.push_back(
            {kApproachNames[d] + (paired ? std::string(" ") + kApproachNames[opposite] : ""),
             approach.ICUProtAllowed ? FloatToStrErr(1, icu.ICUProtTime[d]) : "NA",
             permitted ? FloatToStrErr(1, icu.ICUPermTime[d]) : "NA",
             FloatToStrErr(1, icu.ICUSplitTime[d]), FloatToStrErr(1, icu.ICUDirTime[d])});
        columns.emplace_back(); // room for the next heading
    });
    columns.push_back({"Combined", "", "", "", FloatToStrErr(1, icu.ICUCombined)});
    AddBlock(image,
             {"Summary", "Protected Option (s)", "Permitted Option (s)", "Split Option (s)",
              "Minimum (s)"},
             columns);
}

void AddRightTurnsBlock(TSReportImage& image, const TCNode& node, const IntersectionICU& icu) {
    std::vector<Cells> columns;
    ForEachApproachInColumnOrder(node, [&](const TSApproach& approach) {
        const int d = approach.mApproachId;
        for (const DirectionEnum turn : {LN_RIGHT_TURN, LN_RIGHT_TURN_2})
            if (const TSLaneGroup* group = approach.GetLG(turn); group && group->ICUProtAdjRef != 0)
                columns.push_back({MovementName(d, turn), FloatToStrErr(1, group->ICUProtAdjRef),
                                   FloatToStrErr(1, icu.ICUCrossThruRef[d][turn]),
                                   FloatToStrErr(1, icu.ICUOnLeftRef[d][turn]),
                                   FloatToStrErr(1, icu.ICURightTimeSum[d][turn])});
    });
    AddBlock(image,
             {"Right Turns", "Adj Reference Time (s)", "Cross Thru Ref Time (s)",
              "Oncoming Left Ref Time (s)", "Combined (s)"},
             columns);
}

// ---- a diamond interchange ----

bool IsInnerMovement(const Column& c) {
    return c.approachId == ICUOf(c.node)->ICUDiamondD[0] &&
           (c.movement == LN_LEFT_TURN || c.movement == LN_THRU);
}

bool HasStorage(const Column& c) {
    const auto& legs = ICUOf(c.node)->ICUDiamondD;
    return IsInnerMovement(c) ||
           (c.approachId == legs[3] && c.group->mDestinationApproachId == legs[0]);
}

std::string StorageSpace(Column& c) {
    const IntersectionICU& icu = *ICUOf(c.node);
    return FloatToStrErr(1, c.movement == LN_THRU ? icu.icuStoreTh : icu.icuStoreLt);
}

std::string VolumeToStorage(Column& c) {
    const IntersectionICU& icu = *ICUOf(c.node);
    if (!IsInnerMovement(c)) return FloatToStrErr(1, icu.icuVStoreOff);
    return FloatToStrErr(1, c.movement == LN_THRU ? icu.icuVStoreTh : icu.icuVStoreLt);
}

Rows DiamondRows(const IntersectionICU& icu, const std::vector<Column>& columns) {
    const auto firstOfItsNode = [&columns](const Column& c) {
        return &c == columns.data() || &(&c - 1)->node != &c.node;
    };
    Rows rows = {{"Movement", &Column::Name},
                 {"Node", [](Column& c) { return Whole(c.node.mNodeId); }}};
    Append(rows, TrafficRows());
    rows.push_back({"Storage Space", StorageSpace, IsInnerMovement});
    Append(rows, TimeRows());
    rows.push_back({"Travel Time (s)\t" + ColumnEnds(1) + FloatToStrErr(1, icu.icuTravelTime)});
    Append(rows, FlowRows());
    Append(rows,
           {{"Reference Time (s)", OfGroup(&LaneGroupICU::ICUProtRefTime, 1), {}, lfLine},
            {"Adj Reference Time (s)", OfGroup(&LaneGroupICU::ICUProtAdjRef, 1)},
            {"Volume per cycle, 90th", OfGroup(&LaneGroupICU::ICUV90, 1), HasStorage},
            {"Volume to Storage", VolumeToStorage, HasStorage},
            {"Isolated Timings (s)",
             [](Column& c) { return FloatToStrErr(1, ICUOf(c.node)->ICUDIso); }, firstOfItsNode}});
    return rows;
}

void AddTimingOptions(TReportImage& image, const IntersectionICU& icu) {
    const auto ifAllowed = [&icu](bool allowed) {
        return ColumnEnds(2) +
               (allowed ? "OK" + ColumnEnds(1) + FloatToStrErr(1, icu.ICUDLagging) : "NA");
    };
    image.AddLine("Timing Options", lfNewSection);
    image.AddLine("Leading Option (s)" + ColumnEnds(3) + FloatToStrErr(1, icu.ICUDLeading));
    image.AddLine("Lagging Option (s)" + ifAllowed(icu.ICUDLaggingAllowed));
    image.AddLine("Lead-Lag Option (s)" + ifAllowed(icu.ICUDLeadLagAllowed));
}

} // namespace

void TReportWriter::DoICUReport(TCNode& node) {
    const IntersectionICU* icu = ICUOf(node);
    if (!icu) return;
    CalcIntersectionICU(node);
    if (icu->ICUDiamondI > 0) return DoDiamondICUReport(node);

    BeginSection(node, ReportTitle(rptICU));
    FReportImage.bDoColumnPic = true;
    DoSetupColumns(rptICU, irVolumeInputs, node);
    auto columns = Columns();
    Rows rows = {{"Movement", &Column::Name}};
    for (const auto part : {TrafficRows, TimeRows, FlowRows, OptionRows}) Append(rows, part());
    AddTable(FReportImage, rows, columns);
    AddStreetsBlock(FReportImage, node, *icu);
    AddRightTurnsBlock(FReportImage, node, *icu);
    AddTotal(FReportImage, "Intersection Summary", node);
    RenderSection(node);
}

void TReportWriter::DoDiamondICUReport(TCNode& node) {
    const int partner = ICUOf(node)->ICUDiamondI;
    if (partner < node.mNodeId && InScope(partner)) return; // it was printed under the other node

    BeginSection(node, "Diamond Interchange Capacity Utilization");
    FReportImage.bDoColumnPic = true;
    DoSetupColumns(rptICU, irICUD, node);
    auto columns = Columns();
    for (Column& column : columns) {
        const int phase = column.group->ProtPhases()[0] > 0 ? column.group->ProtPhases()[0]
                                                            : column.group->PermPhases()[0];
        if (column.plan && phase > 0) column.phase = column.plan->GetPhaseObject(phase);
    }
    AddTable(FReportImage, DiamondRows(*ICUOf(node), columns), columns);
    TCNode& last = columns.empty() ? node : columns.back().node;
    AddTimingOptions(FReportImage, *ICUOf(last));
    AddTotal(FReportImage, "Interchange Summary", last);
    RenderSection(last);
}

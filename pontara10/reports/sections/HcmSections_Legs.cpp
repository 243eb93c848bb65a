#include "CommonExceptionsUnit.h"
#include "DrawnNetwork.h"
#include "HcmSections.h"
#include "HcmSectionTables.h"
#include "PonNetworkSUnit.h"
#include "RoundaboutTable.h"
#include "SidewalkTables.h"

// The analyses whose columns stand for legs: pedestrians and bicycles at a signal, and roundabouts.

namespace {

using Column = MovementColumn;

template <class E>
void RenderLegs(TReportWriter& writer, TCNode& node, const char* what,
                const TableRows<Column>& rows, std::vector<Column>& columns) {
    try {
        AddTable(writer.FReportImage, rows, columns);
    } catch (std::exception& e) {
        RaisePreparedException(e,
                               std::string("TReportWriter.DoCreateReport") + E::fields.key + what);
    }
    writer.RenderSection(node);
}

std::vector<Column> ColumnsFor(TReportWriter& writer, TReportType type, const TCNode& node) {
    writer.DoSetupColumns(type, {}, node);
    return writer.Columns();
}

TableRows<Column> UnderApproachNames(const TableRows<Column>& results) {
    TableRows<Column> rows = {{"Approach", [](Column& c) { return kApproachNames[c.approachId]; }}};
    Append(rows, results);
    return WithWideLabels(rows);
}

// Which of a roundabout's lanes stands in a movement's column.
HCM2010_SIM_RoundaboutLaneType LaneUnder(int movement) {
    switch (movement) {
    case LN_LEFT_TURN: return RB_LEFT_LANE;
    case LN_THRU: return RB_RIGHT_LANE;
    default: return RB_BYPASS_LANE;
    }
}

} // namespace

template <class E> void DoCreateReportPed(TReportWriter& writer, TCNode& node) {
    const TSignalized* signal = DrawnSignal(writer.FReportWriterNet, node.mNodeId);
    PedCalc<E> calculator;
    if (!signal || !calculator.Calculate(signal)) return;
    BeginHcmSection(writer, node, std::string(E::shortName) + " Signals-Pedestrians");
    auto columns = ColumnsFor(
        writer, E::is6th ? rptHCM6thSignalizedPedestrians : rptHCM2010SignalizedPedestrians, node);
    const auto crosswalk = [&](Column& c) {
        return CrosswalkColumn{calculator, *signal, c.approachId};
    };
    const auto rows =
        PrintedRows<Column>(CrosswalkRows(E::fields, writer.Net().mIsMetric), crosswalk);
    RenderLegs<E>(writer, node, "Ped", UnderApproachNames(rows), columns);
}

template <class E> void DoCreateReportBicycle(TReportWriter& writer, TCNode& node) {
    const TSignalized* signal = DrawnSignal(writer.FReportWriterNet, node.mNodeId);
    BicycleCalc<E> calculator;
    if (!signal || !calculator.ReadBikeParameters(signal) || !calculator.Calculate(signal)) return;
    BeginHcmSection(writer, node, std::string(E::shortName) + " Signals-Bicycles");
    auto columns = ColumnsFor(
        writer, E::is6th ? rptHCM6thSignalizedBicycles : rptHCM2010SignalizedBicycles, node);
    const auto lane = [&](Column& c) {
        return BicycleColumn<E>{calculator, *signal, c.approachId};
    };
    const auto rows = PrintedRows<Column>(BicycleRows<E>(writer.Net().mIsMetric), lane);
    RenderLegs<E>(writer, node, "Bicycle", UnderApproachNames(rows), columns);
}

template <class E> void DoCreateReportRoundabout(TReportWriter& writer, TCNode& node) {
    RoundaboutCalc<E> calculator(writer.FReportWriterNet.Drawn().Terrain());
    const std::string refusal = calculator.Analyse(node.mNodeId);
    BeginHcmSection(writer, node, std::string(E::shortName) + " Roundabout");
    if (!refusal.empty()) return RenderRefusal(writer, refusal);
    auto columns =
        ColumnsFor(writer, E::is6th ? rptHCM6thRoundaboutDetail : rptHCM2010RoundaboutDetail, node);
    const auto lane = [&](Column& c) {
        return RoundaboutColumn<E>{calculator, *c.approach, LaneUnder(c.movement)};
    };
    TableRows<Column> rows = {
        {"Intersection"},
        TotalRow("Intersection Delay, s/veh", Rounded(calculator.mRoundaboutDelay, 1), columns),
        TotalRow("Intersection LOS", calculator.mRoundaboutLOS, columns),
        {"Approach", [](Column& c) { return kApproachNames[c.approachId]; },
         [](const Column& c) { return c.movement == LN_THRU; }, lfNewSection}};
    Append(rows, PrintedRows<Column>(RoundaboutLegRows<E>(), lane));
    Append(rows, PrintedRows<Column>(RoundaboutLaneRows<E>(Medium::Report), lane, lfNewSection));
    RenderLegs<E>(writer, node, "Roundabout", rows, columns);
}

template void DoCreateReportPed<Hcm2010>(TReportWriter&, TCNode&);
template void DoCreateReportPed<Hcm6th>(TReportWriter&, TCNode&);
template void DoCreateReportBicycle<Hcm2010>(TReportWriter&, TCNode&);
template void DoCreateReportBicycle<Hcm6th>(TReportWriter&, TCNode&);
template void DoCreateReportRoundabout<Hcm2010>(TReportWriter&, TCNode&);
template void DoCreateReportRoundabout<Hcm6th>(TReportWriter&, TCNode&);

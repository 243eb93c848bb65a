#include "AppendedRun.h"
#include "LaneGroupRecord.h"
#include "PonApproachIds.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"
#include "PonOptDM.h"
#include "PonTimingFileUnit.h"
#include "Prompts.h"
#include "SpreadsheetCells.h"

namespace {

template <typename Action> void ForLoadedLaneGroups(const TCNetwork& net, Action action) {
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (const TSSignal* signal = AsSignal(net.NetNode(id)); signal && signal->SPlan())
            ForEachLaneGroup(*signal, [&](TSLaneGroup& group) {
                if (group.mLGTotalVolume != 0 &&
                    signal->GetAdjacentNodeId(group.mLaneGroupApproachId) > 0)
                    action(group);
            });
}

TMOEReportInfo MeasuresOf(TSLaneGroup& group) {
    TMOEReportInfo measures;
    group.UpdateMoeReportInfo(measures, false, true);
    return measures;
}

double Share(double part, double whole) {
    return whole > 0 ? part / whole : 0;
}

std::string RawRow(TSLaneGroup& group, const TMOEReportInfo& network, const OptRunState& run) {
    constexpr double kHour = 3600;
    const TMOEReportInfo moe = MeasuresOf(group);
    const TNonMOEData more = DataBesideMeasures(group, run);
    const double delay = moe.Blockdelays + moe.delayPerc, volume = moe.unVolume;
    const double mileOrKilometre = group.GetLaneGroupNet().mIsMetric ? 10000 : 5280;
    // here its two sentences stand without blanks behind them
    std::string note95 = more.Queue95Note;
    if (const size_t blanks = note95.find("  "); blanks != std::string::npos)
        note95.erase(blanks, 2);

    const auto whole = [](int value) { return std::to_string(value); };
    const auto fixed = [](double value, int decimals) { return FloatToStrFixed(decimals, value); };
    const auto summand = [&](double value) { return fixed(value, 6); }; // rounded where it is shown
    std::string line;
    // clang-format off
    for (const std::string& item : std::initializer_list<std::string>{
             whole(group.SPlan()->mTimePlanCycle / 10), whole(group.mLaneGroupNodeId),
             kApproachNames[group.mLaneGroupApproachId], TCalcNetwork::BuildLaneMovementStr(group),
             summand(moe.MOEDelayScore() / kHour), summand(moe.Blockdelays / kHour), summand(delay / kHour),
             fixed(Share(delay, volume), 2), whole(moe.mMOEStops), fixed(Share(moe.mMOEStops, volume), 4),
             summand(moe.fuel), summand(moe.unservedVehs),
             summand(moe.yellowCutoff), summand(100 * Share(moe.yellowCutoff, network.unVolume)),
             fixed(Share(moe.dist, moe.travelTime) / mileOrKilometre * kHour, 2),
             summand(moe.CO), summand(moe.NOX), summand(moe.VOC), whole(more.LGTotalVolume), more.ZoneName,
             more.Queue50, more.Queue50Note, more.Queue95, note95,
             fixed(more.ActEffGr, 1), fixed(more.TotalSplit, 1), fixed(more.TotalDelayVPS, 1),
             "NA", more.ProtPhase, more.PermPhase, "NA", whole(more.nLanes), run.RunDate, run.RunTime})
        line += QuotedIfItHolds(item, ",\" \t") + ",";
    // clang-format on
    line.pop_back();
    return line;
}

} // namespace

bool AppendMeasures(TCalcNetwork& net, TdmOpt& dmOpt, const RunScope& scope,
                    const std::filesystem::path& file) {
    dmOpt.SetTimeStamp();
    dmOpt.ResetRawSummary();
    net.CalcNatCycs(0);
    net.CalcNetMOEs(0);
    TMOEReportInfo network;
    ForLoadedLaneGroups(net,
                        [&](TSLaneGroup& group) { network.AddMOEReportInfo(MeasuresOf(group)); });
    ForLoadedLaneGroups(net, [&](TSLaneGroup& group) {
        const int node = group.mLaneGroupNodeId;
        if (scope.node > 0 ? node == scope.node : net.NodeInZone(node, scope.zone))
            dmOpt.RawMOENetInfo(RawRow(group, network, dmOpt.Run()));
    });
    return dmOpt.WriteRawSummary(file);
}

bool AppendTimings(TCalcNetwork& net, TdmOpt& dmOpt, const RunScope& scope, const std::string& plan,
                   const std::filesystem::path& file) {
    if (const std::string trouble = TTimingFile::PlanNameTrouble(file, plan); !trouble.empty()) {
        Prompts().Message({trouble, mtError});
        return false;
    }
    dmOpt.SetTimeStamp();
    TTextFilter filter;
    const TCNode* node = net.NetNode(scope.node);
    // a shared plan stands under that one
    filter.curI = node && node->Plan() ? node->Plan()->mTimePlanNodesIds[1] : scope.node;
    filter.curZone = scope.zone;
    filter.planID = UpperCase(plan);
    OptRunState run = dmOpt.Run();
    run.WriteTiming = true;
    TTimingFile timings(net, run);
    timings.SetFilter(filter);
    if (timings.WriteData(file)) return true;
    Prompts().Message({"Could not write to " + FromDisplay(file.string()) + ".", mtError});
    return false;
}

#include "ComparedFiles.h"
#include "ActivityLog.h"
#include "AnalysingHost.h"
#include "PonGrapHelpUnit.h"
#include "PonNetworkSUnit.h"
#include "ReportHost.h"
#include "ReportTable.h"
#include "UnsigAnalysis.h"
#include "WindowPrintout.h"

void TStatTracker::setInfo(const TCNetwork& net, const std::string& curZone, int onlyNode) {
    *this = {HeaderVariablesOf(net)};
    std::vector<int> cycles;
    for (TCNode* node : net.Nodes()) {
        if (!node->IsIntersection() || !net.IsIntInScope(node->mNodeId, curZone, onlyNode))
            continue;
        ++numInts;
        if (node->IsSignal()) cycles.push_back(node->Plan()->mTimePlanCycle);
    }
    sigInts = static_cast<int>(cycles.size());
    std::map<int, int> signalsAt;
    for (const int cycle : cycles) ++signalsAt[cycle];
    if (!cycles.empty())
        popCycle =
            *std::ranges::max_element(cycles, {}, [&](int cycle) { return signalsAt[cycle]; });
}

std::vector<ApproachMeasures> MeasuresOf(TCNode& intersection) {
    if (intersection.IsUnsig()) PerformUnsigCalc(static_cast<TCUnsig&>(intersection));
    std::vector<ApproachMeasures> approaches;
    ForEachApproachInColumnOrder(intersection, [&](const TSApproach& approach) {
        if (approach.mAppSourceNodeId <= 0) return;
        ApproachMeasures& measures = approaches.emplace_back(approach);
        ForEachLaneGroup(approach, [&](TSLaneGroup& group) {
            if (group.mLGTotalVolume <= 0) return;
            TMOEReportInfo moe;
            group.UpdateMoeReportInfo(moe, false, true);
            measures.total.AddMOEReportInfo(moe);
            if (moe.unVolume > 0) measures.byMovement.emplace_back(group.mLaneGroupDirection, moe);
        });
    });
    return approaches;
}

TMOEReportInfo TotalOf(const std::vector<ApproachMeasures>& approaches) {
    TMOEReportInfo total;
    for (const ApproachMeasures& measures : approaches) total.AddMOEReportInfo(measures.total);
    return total;
}

void MoeSum::Add(int node, const TMOEReportInfo& moe) {
    (moe.lacksDelay ? leftOut[node] : *this).AddMOEReportInfo(moe);
}

void MoeSum::Add(const MoeSum& sum) {
    AddMOEReportInfo(sum);
    for (const auto& [node, moe] : sum.leftOut) leftOut[node].AddMOEReportInfo(moe);
}

void MoeSum::TakeBackAllBut(const std::set<int>& nodes) {
    std::erase_if(leftOut, [&](const auto& one) {
        if (nodes.contains(one.first)) return false;
        AddMOEReportInfo(one.second);
        return true;
    });
}

namespace {

ComparedFile Evaluate(TSNetwork& net, const TReportInfo& selection) {
    ComparedFile file;
    file.stats.setInfo(net, selection.FCurZone, selection.FReportNodeId);
    net.CalcNetMOEs(0);
    for (const TReportType type : {rptFile1, rptFile2})
        file.arterials[type].resize(selection.FArterials[type].size());
    for (TCNode* node : net.Nodes()) {
        if (!node->IsIntersection() ||
            !net.IsIntInScope(node->mNodeId, selection.FCurZone, selection.FReportNodeId))
            continue;
        const std::vector<ApproachMeasures> approaches = MeasuresOf(*node);
        file.total.Add(node->mNodeId, TotalOf(approaches));
        for (const ApproachMeasures& measures : approaches)
            for (const TReportType type : {rptFile1, rptFile2})
                for (std::size_t k = 0; k < file.arterials[type].size(); ++k)
                    if (StreetNameMatches(measures.approach.mApproachName,
                                          selection.FArterials[type][k]))
                        file.arterials[type][k].Add(node->mNodeId, measures.total);
    }
    return file;
}

// Measures without an intersection that another file counts would look like a saving: only those
// are left out that all files lack.
void KeepComparable(ComparedFiles& files, const std::function<MoeSum&(ComparedFile&)>& sum) {
    std::map<int, std::size_t> lacking; // files, by node
    for (ComparedFile& file : files)
        for (const auto& [node, moe] : sum(file).leftOut) ++lacking[node];
    std::set<int> ofAll;
    for (const auto& [node, count] : lacking)
        if (count == files.size()) ofAll.insert(node);
    for (ComparedFile& file : files) sum(file).TakeBackAllBut(ofAll);
}

} // namespace

ComparedFiles LoadComparisonFiles(const TReportInfo& selection, TSNetwork& open,
                                  IReportHost& host) {
    ComparedFiles files;
    if (!selection.FReportTypeSet.HasAny({rptFile1, rptFile2})) return files;
    for (const std::filesystem::path& name : selection.FReportFileNames) {
        host.ShowProgress("Analyzing File #" + std::to_string(files.size() + 1));
        std::error_code ignored;
        if (std::filesystem::equivalent(name, open.NetworkFileName, ignored)) {
            files.push_back(Evaluate(open, selection));
            continue;
        }
        AnalysingHost silent;
        const auto net = std::make_unique<TSNetwork>(silent);
        if (net->OpenFile(name, true) == TSNetwork::OpenResult::Refused) {
            AddToActivityLog("Report", "\"" + FromDisplay(name.string()) +
                                           "\" can't be read and is left out of the comparison.");
            continue;
        }
        // a table has one unit for all its columns
        if (net->mIsMetric != open.mIsMetric) net->convertUnits(open.mIsMetric);
        files.push_back(Evaluate(*net, selection));
    }
    host.ShowProgress("");
    KeepComparable(files, &ComparedFile::total);
    for (const TReportType type : {rptFile1, rptFile2})
        for (std::size_t k = 0; k < selection.FArterials[type].size(); ++k)
            KeepComparable(files, [&](ComparedFile& f) -> MoeSum& { return f.arterials[type][k]; });
    return files;
}

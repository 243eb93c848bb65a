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
    hasNodes = true;
    (moe.lacksDelay ? leftOut[node] : *this).AddMOEReportInfo(moe);
}

void MoeSum::Add(const MoeSum& sum) {
    AddMOEReportInfo(sum);
    hasNodes |= sum.hasNodes;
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

// The number that an intersection of the open network has in another one. Who still has his own and
// stands in his place is meant; then whoever stands there.
int NumberIn(const TSNetwork& other, const TSNetwork& open, int number) {
    const TCNode* node = open.NetNode(number);
    if (!node) return number;
    const auto isThere = [&](const TCNode* one) {
        return one && one->IsIntersection() && IsSamePlace(one->mCNodePoint, node->mCNodePoint);
    };
    if (isThere(other.NetNode(number))) return number;
    for (const TCNode* one : other.Nodes())
        if (isThere(one)) return one->mNodeId;
    return number;
}

ComparedFile Evaluate(TSNetwork& net, const TReportInfo& selection, const TSNetwork& open) {
    ComparedFile file;
    const int onlyNode = NumberIn(net, open, selection.FReportNodeId);
    file.stats.setInfo(net, selection.FCurZone, onlyNode);
    net.CalcNetMOEs(0);
    for (const TReportType type : {rptFile1, rptFile2})
        file.arterials[type].resize(selection.FArterials[type].size());
    for (TCNode* node : net.Nodes()) {
        if (!node->IsIntersection() ||
            !net.IsIntInScope(node->mNodeId, selection.FCurZone, onlyNode))
            continue;
        const std::vector<ApproachMeasures> approaches = MeasuresOf(*node);
        // a single one is the same in all files
        const int number = onlyNode > 0 ? selection.FReportNodeId : node->mNodeId;
        file.total.Add(number, TotalOf(approaches));
        for (const ApproachMeasures& measures : approaches)
            for (const TReportType type : {rptFile1, rptFile2})
                for (std::size_t k = 0; k < file.arterials[type].size(); ++k)
                    if (StreetNameMatches(measures.approach.mApproachName,
                                          selection.FArterials[type][k]))
                        file.arterials[type][k].Add(number, measures.total);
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
            files.push_back(Evaluate(open, selection, open));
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
        files.push_back(Evaluate(*net, selection, open));
    }
    host.ShowProgress("");
    KeepComparable(files, &ComparedFile::total);
    for (const TReportType type : {rptFile1, rptFile2})
        for (std::size_t k = 0; k < selection.FArterials[type].size(); ++k)
            KeepComparable(files, [&](ComparedFile& f) -> MoeSum& { return f.arterials[type][k]; });
    return files;
}

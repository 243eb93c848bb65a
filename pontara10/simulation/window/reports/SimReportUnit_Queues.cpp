// The queues of every lane, and what they blocked.
#include "NumberTexts.h"
#include "SimNodestUnit.h"
#include "SimReportUnit.h"
#include "SimSchedulerUnit.h"

namespace quillon {

namespace {

constexpr int kMostBends = 1000; // a ring would never end

class QueueTables {
public:
    explicit QueueTables(TReportWriter& report) : writer(report) {}

    void WriteNode(const TNode& node) {
        const TCNode& stored = node.Stored();
        if (!writer.InScope(stored) ||
            !(stored.IsIntersection() || (stored.IsBend() && HasOwnQueue(node))))
            return;
        for (const int interval : writer.Intervals()) {
            AddQueueHeadings("Intersection: " + stored.GetIntNameEx(true) +
                             writer.IntervalSuffix(interval));
            for (int column = 1; column <= 9; ++column)
                if (const TLink* link = node.GetLink(ApproachIdAtColumn(column));
                    link && (stored.IsIntersection() || LeadsNowhere(*link)))
                    AddApproach(*link, interval);
            writer.Render();
        }
    }

    void WriteSummary() {
        const std::string& zone = writer.reportInfo.curZone;
        const std::string scope = zone == TReportInfo::kAnyZone ? "Network" : "Zone";
        writer.BeginTable(scope + " Summary" +
                          (zone == TReportInfo::kAnyZone ? "" : " (" + zone + ")"));
        writer.sa.NoColumnHeader();
        for (const int interval : writer.Intervals())
            writer.sa.AddLine(scope + " wide Queuing Penalty" + writer.IntervalSuffix(interval) +
                              ": " + FloatToStrErr(0, penalties[interval]));
        writer.Render();
    }

private:
    // A bend's queue is listed with the intersection that it leads to, if there is one.
    bool LeadsNowhere(const TLink& link) const {
        int entry = link.mLinkApproachId;
        const TCNode* next = writer.net.FindBendFirstIntersection(link.mLinkNodeId, entry);
        return !next || !next->IsIntersection();
    }

    bool HasOwnQueue(const TNode& bend) const {
        return std::ranges::any_of(bend.Links(), [this](const TLink* link) {
            const auto queued = [](const auto& lane) {
                return lane && lane->mStatInfoSum.maxQueue > 0;
            };
            return LeadsNowhere(*link) && std::ranges::any_of(link->mLanesStatInfo, queued);
        });
    }

    // The link that feeds this one through a bend
    const TLink* BehindBend(const TLink& link) const {
        const TCNode& node = link.node.Stored();
        const TCNode* bend = writer.net.NetNode(node.GetAdjacentNodeId(link.mLinkApproachId));
        if (!bend || !bend->IsBend()) return nullptr;
        return writer.scheduler.Link(
            bend->mNodeId,
            bend->FindClassicThruApproachId(node.GetReverseApproachId(link.mLinkApproachId)));
    }

    void AddQueueHeadings(const std::string& title) {
        const bool metric = writer.net.mIsMetric;
        writer.BeginTable(title);
        writer.AddLabels(
            {"Movement", "Directions Served", metric ? "Maximum Queue (m)" : "Maximum Queue (ft)",
             metric ? "Average Queue (m)" : "Average Queue (ft)",
             metric ? "95th Queue (m)" : "95th Queue (ft)",
             metric ? "Link Distance (m)" : "Link Distance (ft)", "Upstream Blk Time (%)",
             "Queuing Penalty (veh)", metric ? "Storage Bay Dist (m)" : "Storage Bay Dist (ft)",
             "Storage Blk Time (%)", "Queuing Penalty (veh)"});
    }

    void AddApproach(const TLink& approach, int interval) {
        const TLink* link = &approach;
        for (int bends = 0; link && bends <= kMostBends; ++bends, link = BehindBend(*link))
            for (int lane = 0; lane < link->mLinkLanesNumberAtExit; ++lane) {
                const TIntvlStatInfo& record = link->mLanesStatInfo[lane]->GetInterval(interval);
                if (record.maxQueue <= 0) continue;
                AddQueueColumn(bends == 0 ? kApproachNames[link->mLinkApproachId]
                                          : "B" + std::to_string(link->mLinkNodeId),
                               link->Lane(lane), record);
                penalties[interval] += record.upPenalty + record.storePenalty;
            }
    }

    void AddQueueColumn(const std::string& heading, const TLane& lane, const TIntvlStatInfo& r) {
        const auto length = [this](double tenths) {
            return Fixed(tenths / 10, writer.net.mIsMetric ? 1 : 0);
        };
        const auto percent = [&r](int blocked) {
            return blocked > 0 ? Fixed(MulDiv(blocked, 100, r.mIntvlStatInfoTimeCounted)) : "";
        };
        const auto penalty = [](int blocked, double vehicles) {
            return blocked > 0 ? FloatToStrFixed(0, vehicles) : "";
        };
        const bool sampled = r.numQueue120 > 0;
        const double samples = std::max(r.numQueue120, 1), mean = r.sumQueue120 / samples;
        const double deviation = std::sqrt(std::max(r.sumQueueSq120 / samples - mean * mean, 0.0));
        writer.AddColumn({heading, MovementCodes(lane.mLaneDirectionsSet), length(r.maxQueue),
                          sampled ? length(mean) : "NA",
                          sampled ? length(mean + 1.65 * deviation) : "NA",
                          r.upstreamVol > 0 ? length(r.linkDist) : "", percent(r.upBlock),
                          penalty(r.upBlock, r.upPenalty),
                          lane.mLaneStorageLength > 0 ? length(lane.mLaneStorageLength) : "",
                          percent(r.storeBlock), penalty(r.storeBlock, r.storePenalty)});
    }

    TReportWriter& writer;
    std::map<int, double> penalties; // by interval
};

} // namespace

void DoQueueReport(TReportWriter& writer) {
    writer.BeginSection("Queuing and Blocking Report");
    QueueTables tables(writer);
    for (const TNode* node : writer.scheduler.Nodes()) {
        if (writer.pc->IsPastPreviewPage()) return;
        tables.WriteNode(*node);
    }
    if (writer.reportInfo.IntSel == 0) tables.WriteSummary();
}

} // namespace quillon

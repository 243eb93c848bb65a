#include "SimNodestUnit.h"
#include "SimCircleUnit.h"
#include "SimNetManagerUnit.h"
#include "SimSignalUnit.h"

namespace quillon {

std::unique_ptr<TNode> MakeNodeTraffic(SimContext& context, ::TNode& road) {
    switch (road.kind) {
    case DrawnKind::Bend: return std::make_unique<TBend>(context, road);
    case DrawnKind::Unsignalised:
        return std::make_unique<TUnsig>(context, static_cast<::TUnsig&>(road));
    case DrawnKind::Circle:
        return std::make_unique<TCircle>(context, static_cast<::TCircle&>(road));
    case DrawnKind::Signalised:
        return std::make_unique<TSignalized>(context, static_cast<::TSignalized&>(road));
    case DrawnKind::Plain: break;
    }
    return std::make_unique<TNode>(context, road);
}

TNode::TNode(SimContext& context, ::TNode& drawn)
    : kind(drawn.kind), mNodeId(drawn.mNodeId), road(drawn), sim(context) {
    for (int d = 1; d <= 9; ++d)
        if (::TLink* link = drawn.GetLink(d)) {
            mNodeLinks[d] = std::make_unique<TLink>(context, *this, *link);
            mLinksInOrder.push_back(mNodeLinks[d].get());
        }
}

TNode::~TNode() = default;

void TNode::UpdateNode() {
    for (TLink* link : Links()) link->SetVol();
}

void TNode::JoinCrossing() {
    mCrossing = {this};
    for (std::size_t next = 0; next < mCrossing.size(); ++next)
        for (const TLink* link : mCrossing[next]->Links())
            for (const TLink* street : {link, static_cast<const TLink*>(link->GetReverseLink())}) {
                if (!street || !street->mIsInsideCrossing) continue;
                for (TNode* end : {&street->node, street->UpstreamNode()})
                    if (std::ranges::find(mCrossing, end) == mCrossing.end())
                        mCrossing.push_back(end);
            }
}

// ---- the tick ----

void TNode::ClearGapTimes() {
    for (TLink* link : Links()) link->ClearNodeLists();
}

void TNode::SetupTrackingTable() {
    if (kind == DrawnKind::Circle) static_cast<TCircle*>(this)->SetupTrackingTable();
}

void TNode::AddNodeTraffic(int interval) {
    for (TLink* link : Links()) link->AddLinkTraffic(interval);
}

void TBend::ClearGapTimes() {
    for (TLink* link : Links()) link->mPedestrians.SetPedestrianReadiness();
    TNode::ClearGapTimes();
}

void TBend::IncrementNodeTime() {
    for (TLink* link : Links())
        for (int index = 0, count = link->mPendingVehList.Count(); index < count; ++index) {
            const TVehInfo& entry = link->mPendingVehList.GetListVehInfo(index);
            sim.gSimTerrain.GetNetworkVehicle(entry.vehID)->ApproveVeh(entry.mVehRouteStep);
        }
}

void TNode::ClearNodeLinksVehLists() {
    pedWaiting5 = false;
    for (TLink* link : Links()) link->ClearLinkVehLists();
}

void TNode::ClearPeds() {
    pedWaiting5 = false;
    for (TLink* link : Links()) link->mPedestrians.ClearPeds();
}

void TNode::NodePaintDynamic(SIM_Scene& img, int interplt, bool prn, int z) const {
    if (z != road.mNodeElevation) return;
    for (const TLink* link : Links())
        if (!link->app().GetApproachFlag(AF_HIDE_LINK))
            link->mPedestrians.LinkPaintDynamic(img, interplt, prn);
}

// ---- files ----

void TNode::WriteNodeHistoryRecord(TTrafHistoryManager& hist, bool b3d) {
    for (TLink* link : Links()) link->mPedestrians.WriteLinkHistoryRecord(hist, b3d);
}

void TNode::ReadNodeHistoryRecord(SIM_HistoryRecordType tag, std::span<const uint8_t> ptr) {
    SIM_PedestrianRecord record;
    if (tag != SIM_PED_LINK_RECORD || !TakeRecord(ptr, record)) return;
    if (record.link == kPedApproach)
        pedWaiting5 = record.pedPosns[SIM_READY_PED][SIM_LEFT_TO_RIGHT] != 0;
    else if (TLink* link = GetLink(record.link))
        link->mPedestrians.ReadLinkHistoryRecord(record);
}

void TNode::WriteStats(std::ostream& bf) const {
    for (const TLink* link : Links()) link->WriteStats(bf);
}

void TNode::ReadStats(std::istream& bf, int run) {
    for (TLink* link : Links()) link->ReadStats(bf, run);
}

void TNode::averageRuns(int run) {
    for (TLink* link : Links()) link->AverageRuns(run);
}

void TNode::WriteLinkInfos(std::ostream& bf) const {
    for (const TLink* link : Links()) link->WriteLinkInfos(bf);
}

} // namespace quillon

#pragma once
#include "ISimWindow.h"
#include "PonApproachIds.h"
#include "PonNodestUnit.h"
#include "SimLinkUnit.h"

namespace quillon {

// The traffic of a drawn node, and of the links that end there. It stands beside the drawn node and
// ends before it. This class itself serves a node at the edge of the network, which has no rules.
//
// A tick goes over all nodes for each of its steps: ClearGapTimes; the vehicles line up;
// SetupTrackingTable; IncrementNodeTime, where the node approves vehicles; AddNodeTraffic; the
// vehicles move.
class TNode {
public:
    TNode(SimContext& context, ::TNode& drawn);
    virtual ~TNode();
    TNode(const TNode&) = delete;
    TNode& operator=(const TNode&) = delete;

    bool IsIntersection() const { return kind >= DrawnKind::Unsignalised; }
    TCNode& Stored() const { return *road.mTCNode; }
    TLink* GetLink(int d) const noexcept {
        return d >= 1 && d <= 9 ? mNodeLinks.items[d - 1].get() : nullptr;
    }
    TLink* GetReverseLink(int d) const {
        return GetLink(d) ? GetLink(d)->GetReverseLink() : nullptr;
    }                                                               // that leaves by the leg
    std::span<TLink* const> Links() const { return mLinksInOrder; } // by approach
    // It and those that are so near that all are one crossing, see TLink::mIsInsideCrossing
    std::span<TNode* const> Crossing() const { return mCrossing; }
    void JoinCrossing(); // once the links know their length

    // After the drawn node's own UpdateNode, once every node has its traffic: volumes, and what the
    // kinds add.
    virtual void UpdateNode();
    virtual void SetNodeTime(int32_t /*t*/) {} // the network's time has jumped
    virtual void BeginInterval(bool /*bClear*/) {}
    virtual void EndInterval() {}

    // The tick
    virtual void ClearGapTimes();
    void SetupTrackingTable(); // only a roundabout has one
    virtual void IncrementNodeTime() {}
    void AddNodeTraffic(int interval);
    virtual bool LinkPedestrianWalkSignal(int /*link_id*/) const { return true; }

    void ClearNodeLinksVehLists();
    void ClearPeds();

    // pedestrians, at the node's own height
    void NodePaintDynamic(SIM_Scene& img, int interplt, bool prn, int z) const;
    virtual bool PtOnSomething(const PointInfo&, eObType& /*obType*/, int& /*id*/) const {
        return false;
    }

    // A moment of the run: the 3D graphics file gets figures and lamps, the history what it takes
    // to play on. A record with a value that can't be is dropped.
    virtual void WriteNodeHistoryRecord(TTrafHistoryManager& hist, bool b3d);
    virtual void ReadNodeHistoryRecord(SIM_HistoryRecordType tag, std::span<const uint8_t> ptr);

    // A run's statistics in its history file; the tail stands behind the link information.
    virtual void WriteStats(std::ostream& bf) const;
    virtual void ReadStats(std::istream& bf, int run);
    virtual void WriteStatsTail(std::ostream& /*bf*/) const {}
    virtual void ReadStatsTail(std::istream& /*bf*/, int /*run*/) {}
    virtual void averageRuns(int run);
    void WriteLinkInfos(std::ostream& bf) const;

    const DrawnKind kind;
    const int32_t mNodeId;
    ::TNode& road;
    SimContext& sim;
    IndexedArray<std::unique_ptr<TLink>, 1, 9> mNodeLinks;
    bool pedWaiting5 = false; // at the pedestrians' own place at the node

private:
    std::vector<TLink*> mLinksInOrder;
    std::vector<TNode*> mCrossing;
};

// Joins two streets and approves everybody.
class TBend : public TNode {
public:
    using TNode::TNode;
    void ClearGapTimes() override;
    void IncrementNodeTime() override;
};

// of the drawn node's kind
std::unique_ptr<TNode> MakeNodeTraffic(SimContext& context, ::TNode& road);

} // namespace quillon

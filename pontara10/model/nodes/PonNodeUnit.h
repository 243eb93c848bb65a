#pragma once
#include "HcmEdition.h"
#include "PonNetworkUnit.h"
#include "PonNodeBlocks.h"
#include "PonTimePlanUnit.h"

class TCApproach;
class TCLaneGroup;

// What an analysis left at a node, kept for reports and labels. Its classes belong to the analyses.
class INodeResults {
public:
    virtual ~INodeResults() = default;
};

// A point of the street network with up to eight legs; itself the end of a street at the edge of
// the network. Its other kinds are intersections and bends.
class TCNode : public TBaseClass, public NodeBlock {
public:
    explicit TCNode(eObjType type = OT_NODE) : mObjType(type) {}
    ~TCNode() override;

    eObjType objectType() const override { return mObjType == OT_INT ? OT_NODE : mObjType; }
    std::span<std::byte> Block() override { return BytesOf<NodeBlock>(*this); }
    void CreateB(TBaseClass* owner, int id, TCNetwork& net) override;
    void CreateFromFile(RecordReader& reader, int size) override;
    void Install(std::unique_ptr<TBaseClass> self, RecordReader& reader) override;
    int StringSizeOf() const override { return static_cast<int>(description.size()) + 2; }
    void clear() override;
    void writeChildren(DBufferedFile& file) override;

    std::unique_ptr<TCNode> Duplicate(TCNetwork& owner) const; // a signal comes without a plan
    virtual void Assign(TCNetwork& owner, const TCNode& source);
    // takes over approaches, leaves the source empty
    virtual void Convert(TCNetwork& owner, TCNode& source);

    TCNetwork& GetNodeNet() const { return *mNodeNet; }
    bool IsSignal() const { return mObjType == OT_SIGNAL; }
    bool IsUnsig() const { return mObjType == OT_UNSIG; }
    bool IsBend() const { return mObjType == OT_BEND; }
    bool IsIntersection() const {
        return mObjType == OT_INT || mObjType == OT_SIGNAL || mObjType == OT_UNSIG;
    }
    bool IsIntersectionOrBend() const { return IsIntersection() || IsBend(); }

    // Legs 1..9 by compass; a slot outside or without a leg answers null or 0.
    TCApproach* GetApproach(int d) const noexcept {
        return d >= 1 && d <= 9 ? mApproachs.items[d - 1].get() : nullptr;
    }
    void SetApprch(int d, std::unique_ptr<TCApproach> approach);
    inline int GetAdjacentNodeId(int d) const noexcept;
    inline int GetReverseApproachId(int d) const noexcept;
    inline TCLaneGroup* GetLG(int d, int movement) const noexcept;
    int FindApproachIdFromNode(int node) const;
    int NumberOfNotNilApproaches() const;
    int GetLanes(int d, int movement) const;
    std::string GetApproachName(int d) const;
    TCLaneGroup* ReverseLaneGroup(int d, int movement) const;
    virtual int FindClassicThruApproachId(int d) const;
    SIM_ControlTypeEnum GetControlType() const;
    virtual std::shared_ptr<TCTimePlan> GetTimePlan() const { return nullptr; }
    virtual TCTimePlan* Plan() const { return nullptr; } // the same without sharing, for hot paths

    // Names
    virtual std::string GetIntName(bool display) const;
    virtual std::string GetIntNameEx(bool withNumber) const;
    virtual std::string NodeZoneName() const { return mNodeZone; }
    static int GetIntType(const TCNode& node); // 0 signal, 1 external, 2 bend, 3 other intersection
    static std::string GetIntersectionName(const TCNode& node);
    static std::string GetTIAIntersection(const TCNode& node, const std::string& objectKind,
                                          int id);

    // Changes
    void AddToNodeCurrentChanges(ChangeEnumsSet changes) { mNodeCurChanges += changes; }
    void SaveForUndo();
    virtual void SetNodeData(int value, SIM_DataTypeEnum item);
    virtual void ChangeNodeId(int newId, int oldId);
    void SetNodeId(int newId); // with its approaches' references to it
    void ConvertUnits(bool toMetric);
    void UpdatetoVer7();
    virtual void RecalcStage1(int stage);
    virtual void RecalcStage2(int /*stage*/) {}
    void RecalcUnsig();

    // Pedestrians who cross the major street of a two-way stop, in each edition of the HCM; a
    // change computes them anew
    // seconds
    double GetHCM2010TWSCPedClearanceTime() const { return TWSCPedClearanceTime(kHcm2010); }
    double GetHCM2010TWSCPedWalkSpeed() const { return TWSCPedWalkSpeed(kHcm2010); }
    double GetHCM6thTWSCPedWalkSpeed() const { return TWSCPedWalkSpeed(kHcm6th); }
    void SetHCM6thTWSCPedWalkSpeed(bool byUser, double value) {
        SetTWSCPedWalkSpeed(kHcm6th, byUser, value);
    }
    double TWSCPedClearanceTime(const HcmEdition& edition) const;
    double TWSCPedWalkSpeed(const HcmEdition& edition) const;
    void SetTWSCPedClearanceTime(const HcmEdition& edition, bool byUser, double value);
    void SetTWSCPedWalkSpeed(const HcmEdition& edition, bool byUser, double value);
    void PerformTWSCPedestrianAnalysis(const HcmEdition& edition);

    // Legs are drawn, split, joined and moved
    virtual void ExchangeApproachesByAzimuth();
    void AddApproachFromNode(int fromNode, int toNode, bool setLanes);
    void ChangeAdjacentNode(int oldNode, int newNode);
    void RemoveApproachFromNode(int oldNode) { ChangeAdjacentNode(oldNode, 0); }
    void RemoveApproach(int slot); // this end of its link alone
    void SetReverseApproachId(int node, int value);
    TCApproach& CreateApproach(int slot);
    int FindNeighborApproachId(int slot, bool forward) const; // forward is counter-clockwise
    void RebuildApproachLaneGroups(int slot);
    void MapDataDirs(std::span<int> dirs) const;
    bool IsMergeable(const TCNode& other, sMergeOptions options) const;
    void mergeInt(const TCNode& other, sMergeOptions options);
    void MoveBy(const PointInfo& to, const PointInfo& from);

    // Whether traffic on the street of that leg goes on without having to stop or yield
    bool IsPassedFreely(int slot) const;
    // Along a link to the next intersection
    int FindNextIntersection(int slot, int& entrySlot, bool unsigOK) const;
    int GetTimeDistEx(int slot, int& distance, bool unsigOK) const;
    int GetSpeedEx(int slot, bool unsigOK) const;
    int GetLinkMainLanesNumber(int slot, bool raw) const;
    struct EntryLanes {
        int total; // with the lanes that a channelised right turn adds
        int added;
    };
    EntryLanes GetFarIntersectionEntryLanes(int slot) const;
    int GetArterialThruNodeAppId(int slot, const std::string& arterial) const;
    int GetArterialDirectionWithVolume(int slot, const std::string& arterial) const;
    int GetMovementPhaseId(int orientation, int slot, int movement) const;
    int GetTemplateMovementPhaseId(int orientation, int slot, int movement) const;

    // Comparison of two copies
    void CheckLinks();
    virtual DataSum CheckSum() const;
    virtual bool AllowQuick(const TCNode& other) const;

    IndexedArray<std::unique_ptr<TCApproach>, 1, 9> mApproachs;
    std::string description;
    ChangeEnumsSet mNodeCurChanges; // of the open transaction
    // since the outermost one began; views read it while they refresh
    ChangeEnumsSet mNodeChangedFlags;
    NodesRead mNodesRead; // by RecalcUnsig

protected:
    bool ValidCircle(int lanes, int outside, int inside) const;
    void CheckReverse(TCApproach& approach, const TCNode& upstream);

    const eObjType mObjType;
    TCNetwork* mNodeNet = nullptr;
};

class TCIntersection : public TCNode {
public:
    explicit TCIntersection(eObjType type = OT_INT) : TCNode(type) {}
    ~TCIntersection() override;

    std::string GetIntName(bool display) const override;
    std::string GetIntNameEx(bool withNumber) const override;
    void Get3Names(std::string& name1, std::string& name2, std::string& name3) const;
    void RecalcStage1(int stage) override;
};

class TCUnsig : public TCIntersection {
public:
    TCUnsig() : TCIntersection(OT_UNSIG) {}

    void CreateFromFile(RecordReader& reader, int size) override;
    void clear() override;
    void Convert(TCNetwork& owner, TCNode& source) override;
    void SetNodeData(int value, SIM_DataTypeEnum item) override;
    void RecalcStage1(int stage) override;
    bool AllowQuick(const TCNode& other) const override;

    // Whether a method fits, or nobody has to wait. Without a method all results are 0.
    bool KnowsDelays() const;

    eUnsigType UNS_IntType = u2WayNS;
    double mNodeDelay = 0;
};

// A signal always has a plan, alone or shared with up to seven others.
class TCSignal : public TCIntersection {
public:
    TCSignal() : TCIntersection(OT_SIGNAL) {}
    ~TCSignal() override;

    void CreateB(TBaseClass* owner, int id, TCNetwork& net) override;
    void writeChildren(DBufferedFile& file) override;
    void Convert(TCNetwork& owner, TCNode& source) override;
    std::shared_ptr<TCTimePlan> GetTimePlan() const override { return mSignalTimePlan; }
    TCTimePlan* Plan() const override { return mSignalTimePlan.get(); }
    void SetTimePlan(std::shared_ptr<TCTimePlan> plan) { mSignalTimePlan = std::move(plan); }
    void MakeOwnPlan(); // a new one for this node alone
    bool AllowQuick(const TCNode& other) const override;
    void RemoveInactivePhases();

    // Users think in turn types, the file in phases.
    int GetLaneGroupTurnType(int slot, int movement) const;
    void SetLaneGroupTurnType(int slot, int movement, const std::string& text);
    static const char* TurnTypeName(int code);
    int DefaultProtectedLeftPhase(int slot) const;

protected:
    std::shared_ptr<TCTimePlan> mSignalTimePlan;
};

// A shape point of a street.
class TCBend : public TCNode {
public:
    TCBend() : TCNode(OT_BEND) {}

    std::string GetIntName(bool display) const override;
    std::string GetIntNameEx(bool withNumber) const override;
    int FindClassicThruApproachId(int entry) const override;
    void MarkApproachsAsNew();
};

#include "PonApproachUnit.h"

inline int TCNode::GetAdjacentNodeId(int d) const noexcept {
    const TCApproach* approach = GetApproach(d);
    return approach ? approach->mAppSourceNodeId : 0;
}

inline int TCNode::GetReverseApproachId(int d) const noexcept {
    const TCApproach* approach = GetApproach(d);
    return approach ? approach->mReverseApproachId : 0;
}

inline TCLaneGroup* TCNode::GetLG(int d, int movement) const noexcept {
    const TCApproach* approach = GetApproach(d);
    return approach ? approach->GetLaneGroup(movement) : nullptr;
}

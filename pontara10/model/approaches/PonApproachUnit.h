#pragma once
#include "HcmEdition.h"
#include "PonLaneGroupUnit.h"
#include "PonNetworkUnit.h"
#include "PonNodeBlocks.h"
#include "PonTWSCPedestrians.h"

class TCNode;

// New numbers of nodes after a merge, by old id.
struct TMergeRenumInfo {
    TMergeRenumInfo();
    IndexedArray<bool, 1, kMaxNodeId> bReplace;
    IndexedArray<int16_t, 1, kMaxNodeId> newNde;
};

// One leg of a node: the link that arrives here from the node upstream, with a lane group for each
// movement.
class TCApproach : public TBaseClass, public ApproachBlock {
public:
    ~TCApproach() override;

    eObjType objectType() const override { return OT_APP; }
    std::span<std::byte> Block() override { return BytesOf<ApproachBlock>(*this); }
    void CreateB(TBaseClass* ownerNode, int id, TCNetwork& net) override;
    void CreateFromFile(RecordReader& reader, int size) override;
    void Install(std::unique_ptr<TBaseClass> self, RecordReader& reader) override;
    int StringSizeOf() const override { return static_cast<int>(mApproachName.size()) + 2; }
    void clear() override;
    void writeChildren(DBufferedFile& file) override;
    void WriteToFile(DBufferedFile& file) override;

    std::unique_ptr<TCApproach> Duplicate(TCNode& owner) const;
    virtual void Assign(TCNode& owner, const TCApproach& source);
    void CopyApproachInfo(const TCApproach& other);
    void MoveTo(TCNode& owner); // when a node changes its kind

    virtual int DiagramSpace(bool /*reverse*/) { return 0; }
    // -9999 puts back the computed value where there is one. The calculation side does the work.
    virtual void SetData(int /*value*/, eAprItem /*item*/) {}

    TCNetwork& ApproachNet() const { return *mApproachNet; }
    TCNode& Node() const { return *mApproachNode; }
    TCApproach* ReverseApp() const;
    void SetApproachNodeId(int newId);
    void UpdateApproachNodes(int node1, int node2, int node3);
    void UpdateLGsNodes(int node1, int node2, int node3 = 0);
    void updateAdjs(const TMergeRenumInfo& renumber);
    void ChangeLaneGroupsAppId(const IndexedArray<int, 1, 9>& newIds);

    // Lane groups by movement 1..6
    TCLaneGroup* GetLaneGroup(int movement) const noexcept {
        return movement >= 1 && movement <= 6 ? lngrps.items[movement - 1].get() : nullptr;
    }
    void SetLaneGroup(int movement, std::unique_ptr<TCLaneGroup> group);
    int ApproachLanesNumber() const;
    int ApproachLanesNumberWithoutStorage() const;
    int FindPrimeDirection() const;
    int FindMainDirection() const;
    int FindRightestDirection() const;
    int FindDirectionToApproach(int approach) const;
    int CrossLink() const;
    bool HasRightChannel() const { return mRightChannelType != 0; }
    bool LaneGroupIsRightChannel(int movement) const;
    SIM_StorageType StorageType(int movement) const;
    bool LaneGroupIsSharedWithMain(int movement) const;
    bool ThroughLanesAreForTurns() const; // left and right turns share them, nobody goes through
    bool IsLaned(int movement) const;
    bool IsPhaseable(int movement) const;
    void GetShareDirections(int movement, int& right, int& left) const;

    bool GetApproachFlag(SIM_ApproachFlagEnum flag) const {
        return (mApproachFlags >> flag & 1) != 0;
    }
    void SetApproachFlag(SIM_ApproachFlagEnum flag, int on);
    void UpdateToVer7();
    void RepairValues(); // what a damaged file may hold where others index or multiply with it
    DataSum CheckSum() const;
    bool AllowQuick(const TCApproach& other) const;

    // Geometry and travel
    int FindLinkDistanceBetweenNodes() const;
    int LineAngle() const; // whole degrees clockwise from north, towards the upstream node
    int InputApproachLinkDistance() const;
    int DistanceAdjusted80(int distance) const;
    int ApproachLengthAdj80() const { return DistanceAdjusted80(InputApproachLinkDistance()); }
    int CalcTravelTime() const; // tenths of a second
    int SpeedInTenthsPerSecond() const;
    int CalcLaneChangeDist(SIM_ChangeLaneDistanceType type) const;
    int GetLaneChangeDist(SIM_ChangeLaneDistanceType type) const;
    int StorageLanesWidth(int side) const; // 0 left, 1 right
    int CalcMedianWidth() const;
    void FitBaysIntoLanes(); // as they are stored, without a calculation
    void UpdateStorageLanes();
    void UpdateAppMembers(); // its median goes by the storage lanes of all legs around
    void UpdateSourceNodeAppReceivingLanes();
    void SetCurvePoint(const PointInfo& point, bool second);
    void AddRemoveCurve();
    void ConvertUnits(double speedFactor, double lengthFactor);

    // Volumes, vehicles per hour
    int ApproachExitVolume(bool adjusted) const;  // leaves the link at this node
    int ApproachEntryVolume(bool adjusted) const; // enters it upstream
    int LinkVol() const;

    // Bay lengths of the analyses; see HcmEdition.h for the two editions
    int DefaultBayLength(SIM_StorageType type) const;
    bool ChangeBayLength(const HcmEdition& edition, SIM_StorageType type, int length);

    IndexedArray<std::unique_ptr<TCLaneGroup>, 1, 6> lngrps;
    std::string mApproachName; // the street's name
    // lanes that the next rebuilding of the lane groups gives the through movement
    int32_t mNewApproachLanesNumber = -1;
    std::array<TWSCPedResults, 2> mTWSCPedResults; // by HcmEdition::index, until the next analysis

protected:
    TCNetwork* mApproachNet = nullptr;
    TCNode* mApproachNode = nullptr;
};

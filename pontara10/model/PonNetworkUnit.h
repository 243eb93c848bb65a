#pragma once
#include "HcmEdition.h"
#include "NodesRead.h"
#include "PonBackObj.h"
#include "PonBaseUnit.h"
#include "PonNetworkBlock.h"
#include "PonNetworkHost.h"
#include <filesystem>
#include <optional>
#include <vector>

class IniFile;
class TCApproach;
class TCDetectTemplate;
class TCLaneGroup;
class TCNode;

struct NodeNameItem {
    std::string text;
    int nodeId;
};

// The network as it is stored: up to 9,999 nodes by id, up to 100 detector templates, the settings
// on which every node falls back. Lengths are feet, or decimetres when metric; times tenths of a
// second; speeds mph or km/h.
//
// Several networks live at once, so nothing here is process-wide: objects come from the network's
// own class table.
class TCNetwork : public TBaseClass, public NetworkBlock {
public:
    explicit TCNetwork(const ObjClasses& classes = StoredClasses(),
                       INetworkHost& host = SilentHost());
    ~TCNetwork() override;

    eObjType objectType() const override { return OT_NET; }
    std::span<std::byte> Block() override { return BytesOf<NetworkBlock>(*this); }
    int StringSizeOf() const override;
    void clear() override;
    void writeChildren(DBufferedFile& file) override;
    void WriteToFile(DBufferedFile& file) override;

    const ObjClasses& Classes() const { return *mClasses; }
    INetworkHost& Host() const { return *mHost; }
    std::unique_ptr<TBaseClass> Make(eObjType type) const { return mClasses->make[type](); }
    std::unique_ptr<TCNode> MakeNode(eObjType type) const;

    // Nodes. This is the one way to them: while a calculation is under way, it takes down for which
    // ones it asks (see NodesRead).
    TCNode* NetNode(int id) const noexcept {
        if (id < 1 || id > kMaxNodeId) return nullptr;
        LookupRecord::Note(id);
        return nodes.items[id - 1].get();
    }
    std::vector<TCNode*> Nodes() const; // all, in the order of their ids
    const NodeChanges& ChangesOfNodes() const { return mNodeChanges; }
    // an id outside its range throws RangeError
    TCApproach* GetApprch(int node, int approach) const;
    void setNode(int id, std::unique_ptr<TCNode> node);
    std::unique_ptr<TCNode> TakeNode(int id); // leaves the place empty
    TCNode& Build(eObjType type, int id);
    // Replaces a node by one of another kind under the same id; approaches and, between signals,
    // the plan move over.
    TCNode& Rebuild(eObjType type, int id);
    int GetFirstUnusedNodeID() const;
    void ChangeNetNodeId(int newId, int oldId);
    int CountIntersections() const;
    void RebuildTimePlansList();
    TCNode* FindBendFirstIntersection(int node, int& approach) const;
    int FindMaster(int cycle);

    // Zones; "%any%" is every zone, a list is separated by ","
    std::vector<std::string> ListZones() const;
    std::optional<std::string> MissingZone(const std::string& zones) const; // that nobody is in
    void RememberZones(const std::string& zones); // as those that were chosen last
    bool NodeInZone(int node, const std::string& zones) const;
    static bool ZoneInList(const std::string& zone, const std::string& zones);
    bool IsIntInScope(int node, const std::string& zones, int current) const;
    std::vector<NodeNameItem> NodeNamesList(bool controllerNames, SIM_StatTypeEnumSet kinds,
                                            const std::string& zones) const;
    std::vector<std::string> ListArterials() const;

    // Detector templates
    int FindTemplate(const std::string& name) const;
    TCDetectTemplate* AddTemplate(const std::string& name, TCLaneGroup* from = nullptr);
    bool SetTemplate(std::unique_ptr<TCDetectTemplate> added);
    void AddDefaultTemplates();

    // Copies
    // settings, texts, backgrounds and templates, no nodes
    virtual void copyData(const TCNetwork& source);
    void CopyNodes(const TCNetwork& source); // and their plans, into a network without nodes
    void Assign(const TCNetwork& source);

    // Units and settings
    int MetricCoeff() const { return mIsMetric ? 3 : 1; }
    int MetDec() const { return mIsMetric ? 1 : 0; }
    std::string FormatDist(int distance) const;
    int GetDist(const std::string& text) const;
    bool AreMOEsValid() const;
    double HeavyVehAdjustmentFactor(double percent) const;
    int GetStoredHeavyVehicleLength() const;
    void UpdateStoredHeavyVehicleLength(int length);
    float GetCriticalGap() const;
    void UpdateCriticalGap(float value);
    float GetFollowUpTime() const;
    void UpdateFollowUpTime(float value);
    float GetFollowUpTime_Shared() const;
    void UpdateFollowUpTime_Shared(float value);
    float GetStopThresholdSpeed() const;
    void UpdateStopThresholdSpeed(float value);
    float GetCriticalMergeGap() const;
    void UpdateCriticalMergeGap(float value);
    int GetQueueLengthPercentile() const;
    void UpdateQueueLengthPercentile(int value);
    float GetLeftTurnEquivalencyFactor() const;
    void UpdateLeftTurnEquivalencyFactor(float value);
    float GetRightTurnEquivalencyFactor() const;
    void UpdateRightTurnEquivalencyFactor(float value);
    float GetHeavyVehEquivalencyFactor() const;
    void UpdateHeavyVehEquivalencyFactor(float value);

    // Signals in either edition. Rates and distances are read in the network's units and written in
    // feet.
    int GetIterationNumber(const HcmEdition& edition) const;
    void UpdateIterationNumber(const HcmEdition& edition, int value);
    float GetDecelerationRate(const HcmEdition& edition) const;
    void UpdateDecelerationRate(const HcmEdition& edition, float value);
    float GetAccelerationRate(const HcmEdition& edition) const;
    void UpdateAccelerationRate(const HcmEdition& edition, float value);
    float GetDistBetweenStoredVeh(const HcmEdition& edition) const;
    void UpdateDistBetweenStoredVeh(const HcmEdition& edition, float value);
    int GetHCM2010IterationNumber() const { return GetIterationNumber(kHcm2010); }
    float GetHCM2010DecelerationRate() const { return GetDecelerationRate(kHcm2010); }
    float GetHCM2010AccelerationRate() const { return GetAccelerationRate(kHcm2010); }
    float GetHCM2010DistBetweenStoredVeh() const { return GetDistBetweenStoredVeh(kHcm2010); }
    int GetHCM6thIterationNumber() const { return GetIterationNumber(kHcm6th); }
    float GetHCM6thDecelerationRate() const { return GetDecelerationRate(kHcm6th); }
    float GetHCM6thAccelerationRate() const { return GetAccelerationRate(kHcm6th); }
    float GetHCM6thDistBetweenStoredVeh() const { return GetDistBetweenStoredVeh(kHcm6th); }

    // Backgrounds, extents, time tracker
    virtual void clearBackground();
    void UpdateBackgroundUnits(double factor);
    bool HasTileAnchor() const; // the place on the globe that map tiles go by
    std::string BitmapFilename() const;
    void FindExts();
    RectInfo Range() const;
    void DisableTimeTracker(bool disable);

    // The side settings file (".sim") beside a network's file. The running program has one of its
    // own for a network without a name.
    static std::filesystem::path SideSettingsPath(const std::filesystem::path& network);
    static constexpr const char* kViewSection = "QL Zoom"; // the simulation's own view
    // False when both have the same ones, or there are none to copy.
    static bool CopySideSettings(const std::filesystem::path& from,
                                 const std::filesystem::path& to);
    void SaveSideSettings(const std::filesystem::path& network);
    void TakeOverBackgrounds(const std::filesystem::path& replaced);
    IniFile CreateNetIniFileObject() const; // on this network's
    static IniFile NetDefaultsIniFile();    // "defaults.sim", what new networks begin with

    // The network's file. What went wrong has been shown or logged through the host.
    //
    // A failed save leaves the old file and everything here as it was. A copy leaves the network's
    // name, its "changed" and its backup alone, and has no side settings. A refused file leaves the
    // network as it was, its name included.
    enum class FileFormat { Current = 1, V91 = 2, V90 = 3, V72 = 4, V62 = 5 };
    // the last one disturbs nobody: what goes wrong is only logged
    enum class SaveMode { Network, Copy, Recovery };
    // Damaged: what was whole is there, and saving over it must ask
    enum class LoadResult { Failed, Loaded, Damaged };
    bool SaveFile(const std::filesystem::path& name, SaveMode mode = SaveMode::Network,
                  FileFormat format = FileFormat::Current);
    LoadResult LoadFile(const std::filesystem::path& name);

    // Transactions, undo and changes: nothing here, the calculation network's business (see
    // NetTrans)
    virtual void BeginTrans(bool /*undo*/) {}
    virtual void EndTrans(EFlags /*how*/) {}
    // closes one level without recalculation, for an exception on its way
    virtual void AbandonTrans() {}
    // changes when every level was closed by force
    virtual unsigned TransEpoch() const { return 0; }
    virtual void AddToNetworkCurChanges(NetworkChangeEnumsSet) {}
    virtual void SaveForUndo(int /*node*/) {}
    virtual void UndoAddInt(int /*node*/, bool /*added*/) {}
    virtual void SaveCommonSettings() {}
    virtual void CalcNetMOEs(int /*scenario*/) {}
    virtual bool IsQuillon() const { return false; }
    // Where the network is drawn. The length is that from the last intersection, in world units.
    virtual int DrawnLinkLength(int /*node*/, int /*approach*/) { return -1; }
    virtual std::optional<DrawnCrossing> MeasureCrossing(int /*node*/, int /*approach*/) {
        return {};
    }
    virtual void NodeReplaced(int /*node*/) {}                 // by another object under its id
    virtual void NodesExchanged(int /*one*/, int /*other*/) {} // their ids; one may be new
    // What follows the records in the file
    virtual void ReadTail(DBufferedFile& file);

    std::vector<std::unique_ptr<TCDetectTemplate>> detectTemplates; // at most 100
    std::vector<TCTimePlan*> mTimePlansList; // each plan once, see RebuildTimePlansList
    SIM_BackObjList mNetBackObjList;
    std::string FileDesc, altern, analyst;
    std::filesystem::path NetworkFileName; // empty for a new network
    PointInfo mSceneCenter{};
    // Texts that the file carries behind the records; none where it has no such section
    std::optional<std::vector<std::string>> mTIALines; // the traffic-impact study
    std::optional<std::vector<std::string>> mReservedLines;
    bool mNetworkIsChanged = false;
    bool bToBackup = false; // the next save keeps the old file under its backup name
    bool mTimeTrackerAvailable = false;

protected:
    NodeChanges mNodeChanges;

private:
    void ResetDisplaySizes();
    void ResetEmissionFactors();
    void CopyTemplates(const TCNetwork& source);

    bool ConfirmSave(const std::filesystem::path& name, FileFormat format);
    bool ConfirmCompatibilitySave();
    void WriteTail(DBufferedFile& file, const std::filesystem::path& name) const;
    void ReadNetworkRecord(RecordReader& reader, int size);
    void ReadObjects(RecordReader& reader);
    void ReadLegacyRecords(DBufferedFile& file);
    void RepairSettings();
    void RepairNodes(RecordReader& reader);
    void RepairLinks(RecordReader& reader);
    void UpgradeSettings();
    void AttachOldBitmap();
    void DetachOldDrawing(DBufferedFile& file, int recordsEnd);

    IndexedArray<std::unique_ptr<TCNode>, 1, kMaxNodeId> nodes;
    const ObjClasses* mClasses;
    INetworkHost* mHost;
};

// One level of a transaction. It ends with end() or the block; an exception closes the level
// without recalculating.
class NetTrans {
public:
    explicit NetTrans(TCNetwork& net, bool undo = true);
    ~NetTrans() noexcept(false); // the recalculation may fail
    NetTrans(NetTrans&& other) noexcept;
    NetTrans& operator=(NetTrans&&) = delete;

    bool isOpen() const;
    void end(EFlags how = {});
    void cancel(); // closes the level without recalculation or refresh

private:
    TCNetwork* net;
    unsigned epoch;
    int exceptions; // under way when it began
};

// A change of one node's fields in one step: transaction, undo record and change flags around it.
class NodeEdit {
public:
    NodeEdit(TCNode& node, ChangeEnumsSet changes);
    ~NodeEdit() noexcept(false); // the recalculation may fail
    NodeEdit(const NodeEdit&) = delete;
    NodeEdit& operator=(const NodeEdit&) = delete;

private:
    TCNode& node;
    ChangeEnumsSet changes;
    NetTrans trans;
};

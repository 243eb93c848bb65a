#pragma once
#include "FileLock.h"
#include "FileStamp.h"
#include "IntegerValuesList.h"
#include "PonCalcNetworkUnit.h"
#include "PonDXFUnit.h"
#include "PonModelBase.h"
#include "PonNodeUnit.h"
#include "PonUndoUnit.h"

struct LineInfo;
class DrawnNetwork;
class IMapFigures;
class TCUnsig;
class TSApproach;
class TSNetwork;
class TVolDiagram;
class SIM_ReportRows;

enum SIM_DefaultsCategoryEnum { SIM_NET_DEFAULTS, SIM_DETECTOR_TEMPLATES };
using SIM_DefaultsCategorySet = EnumSet<SIM_DefaultsCategoryEnum>;

enum eSetAllOpt { soEven, soOdd, soLeft, soRight };
using sSetAllOpts = EnumSet<eSetAllOpt>;

// The end of a link whose signal is taken at its natural cycle instead of its present timing.
enum eHereOrThere { SIM_USE_THIS_NODE, SIM_USE_NEXT_NODE };
using sHereOrThere = EnumSet<eHereOrThere>;

// The traffic-impact study, whose text the network's file carries.
class ITrafficImpact {
public:
    virtual ~ITrafficImpact() = default;
    // whether there is one
    virtual bool ReadStudy(const std::optional<std::vector<std::string>>& lines) = 0;
    virtual double GetFutureYears() const = 0; // of the chosen scenario
    virtual double GetGrowthRate() const = 0;  // percent a year
    virtual bool HasVolumes(int node) const = 0;
    virtual int GetDevelopmentVolumeFromDatabase(const TCLaneGroup& group) const = 0;
    // in the network's text and in what has been read of it
    virtual void ExchangeNodes(TCNetwork& /*net*/, int /*one*/, int /*other*/) {}
};

// What the editor's network asks of the main program beyond what every network may ask.
class IEditorHost : public INetworkHost {
public:
    virtual void UpdateUI() {} // while the change flags still stand
    virtual bool Confirm(const std::string& /*text*/) { return true; } // "Yes" and "No"
    virtual void FileOpened(const std::filesystem::path& /*file*/, bool /*readOnly*/) {}
    // null: the volumes that the file brought stay
    virtual ITrafficImpact* TrafficImpact() { return nullptr; }
    virtual void RequestTiaCheck() {} // whether the study still fits; requests may be merged
    virtual int CurrentNode() const { return 0; }
    // Combined data files (CSV): a whole network, or what there is for the nodes of this one. False
    // changes nothing.
    virtual bool ReadDataFile(TSNetwork& /*net*/, const std::filesystem::path& /*file*/,
                              bool /*merge*/) {
        return false;
    }
    virtual bool WriteDataFile(TSNetwork& /*net*/, const std::filesystem::path& /*file*/) {
        return false;
    }
    // Brings the stop-control results of an unsignalised intersection up to date; false where there
    // is no such analysis.
    virtual bool PerformUnsigCalc(TCUnsig& /*intersection*/) { return false; }
    // null: the map writes nothing of the analyses
    virtual IMapFigures* Figures() { return nullptr; }
};

// The network that is edited: transactions with undo, files with lock and recovery, edits from
// points of the map.
class TSNetwork : public TCalcNetwork, public TModelBase {
public:
    explicit TSNetwork(IEditorHost& host,
                       std::shared_ptr<TransDepth> depth = std::make_shared<TransDepth>());
    // A copy for trials: it is calculated like the source, and has no file. It may be made on any
    // thread while nobody changes the source.
    TSNetwork(IEditorHost& host, const TSNetwork& source);
    ~TSNetwork() override;

    bool IsLoaded() const { return Host().IsLoaded(*this); }
    void clear() override;
    void ClearUpdate(); // a new network with the user's defaults

    DrawnNetwork& Drawn(); // made when it is first asked for
    int DrawnLinkLength(int node, int approach) override;
    std::optional<DrawnCrossing> MeasureCrossing(int node, int approach) override;
    void NodeReplaced(int node) override;
    void NodesExchanged(int one, int other) override;

    // Undo
    void SaveForUndo(int node) override;
    void UndoAddInt(int node, bool added) override;
    TUndoManager undoMang{*this};

    // Files; those named ".csv" are combined data files. A refused or failed one leaves the loaded
    // network with its name, lock and recovery copy. A data file holds less than the network: a
    // save as one is false, and the network stays unsaved.
    enum class OpenResult { Refused, Opened, OpenedDamaged };
    OpenResult OpenFile(const std::filesystem::path& file, bool readOnly = false);
    bool SaveFileEx(const std::filesystem::path& file, bool askWhenNotWritable,
                    FileFormat format = FileFormat::Current);
    bool SavePartFile(const std::filesystem::path& file, const TIntegerValuesList& selected,
                      FileFormat format = FileFormat::Current);
    // Somebody else has saved it since, so it isn't the network that is open here.
    bool FileIsReplaced() const { return mFileStamp.IsReplaced(NetworkFileName); }
    // After a file was written aside: is it the network's own, which then counts as known and held?
    bool FollowIfOwn(const std::filesystem::path& written);
    bool MergeFile(const std::filesystem::path& file, sMergeOptions options);
    bool MergeDataFile(const std::filesystem::path& file);

    void WriteTIAVolumeStructure(bool studied); // the study's volumes into the lane groups

    // The file's lock, and the copy from which a broken run is recovered
    bool SDWIsLocked() const { return mLock.IsHeld(); }
    enum class LockAnswer { DontOpen, ReadOnly, Open };
    LockAnswer SDWTry(const std::filesystem::path& file);
    void SDWOpen();
    bool SDWAskSave();
    void SDWClose() { mLock.Release(); }
    bool Autosave(); // not in a transaction: a dialog that keeps one open calls it first
    void ClearAutoSave();
    bool CheckRecovery(); // true when a recovery copy was opened

    // Edits from points of the map, in network units; each is one step
    int NodeInPoint(const PointInfo& point, int exceptEndsOf = 0) const; // of its streets
    int CreateNodeInPoint(const PointInfo& point, bool noBreak);
    bool IsPointOnLink(const PointInfo& point, int& node, PointInfo& on, int& approach) const;
    void AddLine(const LineInfo& line, bool noBreak);
    void DeleteNode(int node, bool ask);
    void DeleteMany(const TIntegerValuesList& nodes);
    void DeleteLink(int node, int approach);
    void MoveNetworkNode(int node, const PointInfo& to);
    void MoveAlone(const NodeMove& move); // whatever stands there, and in no step of its own
    void CheckLinks(bool messages);

    // Kinds of nodes
    SIM_ControlTypeEnum GetNodeControlType(int node) const;
    void ChangeNodeControlType(int node, SIM_ControlTypeEnum type);

    // One value for a whole zone; they answer how many intersections it has changed. Coordinated
    // signals stay in their cycle: the user is told of those that no longer can.
    int SetAllInts(int value, SIM_DataTypeEnum item, const std::string& zones);
    int SetAllCBD(bool value, const std::string& zones);
    int SetAllAdjParking(bool value, const std::string& zones);
    int SetAllApps(int value, eAprItem item, const std::string& zones);
    int SetAllLnGrps(int value, eLGItem item, const std::string& zones, sSetAllOpts which);
    int SetAllPhases(int value, ePhItem item, const std::string& zones, sSetAllOpts which);

    // Defaults and units
    // empty: the program's own
    void DefaultNetSets(const std::filesystem::path& file, SIM_DefaultsCategorySet categories);
    void convertUnits(bool toMetric);

    // What the map writes beside nodes and links (PonNetworkSUnit_Diagrams.cpp)
    // network units
    bool IsPointOnDiagram(const PointInfo& point, TVolDiagram*& diagram,
                          DirectionEnum& movement) const;
    void MakeDiagramScene(Colour text);
    // What the map writes at a node (approach 0) or at one of its links; in network units and
    // degrees.
    struct InfoLabel {
        int node, approach;
        PointInfo middle;
        int angle, height, width = 0;
    };
    const InfoLabel* LabelAt(const PointInfo& point) const; // the topmost; null beside all of them
    // null for other nodes, and where there is no such analysis
    const TCUnsig* UnsignalisedResults(TCNode& node) const;
    IMapFigures* Figures() const { return Editor().Figures(); }
    void MakeNodeInfoLabels(SIM_Scene& scene, SceneRef layer, SceneRef style);
    // of the information labels; none until it is asked for
    std::unique_ptr<SIM_Scene> mDiagramScene;

    // How much signals at the two ends of a link gain from a common timing
    // (PonNetworkSUnit_CoordFactors.cpp). It is kept in both approaches of the link.
    void UpdateApproachCoordFactor(int node, int approach, sHereOrThere natural,
                                   SIM_ReportRows* report = nullptr);
    void UpdateNodeApproachesCoordFactors(const std::string& zones);

    void SaveCommonSettings() override;
    void LoadCommonSettings();

    void AdjustOffsets2(int cycle, int master, bool inRecalculation) override;
    void AdjustAllCycleOffsets(bool inRecalculation) override;

    bool mOpenedDamaged = false; // saving over the file asks first
    int mKTDFVersion = 0;        // of the data file that was opened; 0 for a network file

protected:
    void BeginUndoRecord() override;
    void EndUndoRecord() override;
    void Settled(bool anywhere) override;
    void UpdateViews() override;
    void LGCleanUp(int node) override;

private:
    IEditorHost& Editor() const { return static_cast<IEditorHost&>(Host()); }
    LoadResult LoadDataFile(const std::filesystem::path& file);
    void SaveDataFile(const std::filesystem::path& file);
    bool HoldRecoverySlot();
    std::vector<std::filesystem::path> RecoveryPaths() const;
    bool SaveRecoveryCopy(const std::filesystem::path& copy);
    void AnnounceSave(const std::filesystem::path& file); // empty: it came to nothing
    void ReadTrafficImpact();
    void AddInfoLabel(SIM_Scene& scene, SceneRef layer, SceneRef style, InfoLabel label,
                      const std::string& text, Colour background);
    void AddNodeInfoLabel(SIM_Scene& scene, SceneRef layer, SceneRef style, const TCNode& node,
                          const std::string& text);
    void AddLinkInfoLabel(SIM_Scene& scene, SceneRef layer, SceneRef style,
                          const TSApproach& approach, const std::string& text, bool alongLink);
    void AddCoordFactorLabels(SIM_Scene& scene, SceneRef layer, SceneRef style, bool natural);
    std::string NodeInfoText(TCNode& node);
    void InsertIfOnLink(int newNode, int a, const PointInfo& point, int b);
    void SplitCrossedLinks(const LineInfo& line);
    void ConnectNodes(int start, int end, bool noBreak);
    template <typename Edit> int ForZone(const std::string& zones, Edit edit);

    std::unique_ptr<DrawnNetwork> mDrawn;
    std::vector<InfoLabel> mInfoLabels; // of mDiagramScene, in the order of painting
    FileLock mLock;
    FileStamp mFileStamp;   // of the network's own file
    FileLock mRecoveryLock; // of this program's entry among the recovery copies
    int mRecoverySlot = 0;
};

// Whether nodes of two networks stand in one place: somebody may have nudged one of them.
bool IsSamePlace(const PointInfo& a, const PointInfo& b);

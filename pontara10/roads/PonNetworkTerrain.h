#pragma once
#include "IniFile.h"
#include "IntegerValuesList.h"
#include "PartedScene.h"
#include "PonMapSettings.h"
#include "PonNodeUnit.h"
#include "PonVirtualControllerDataUnit.h"
#include "UnitDependentSizes.h"
#include <map>
#include <memory>
#include <set>

class TNode;
class TLink;
class TSignalController;
class TSignalized;

constexpr int kNoElevation = -600000; // of what is not raised above anything

// A build broke off, since the values of these nodes give no drawing. The drawn network is of no
// use until it is built again, with them mended or left out.
class UndrawableNodes : public ArithmeticError {
public:
    UndrawableNodes(const std::string& why, std::vector<int> ids)
        : ArithmeticError(why), nodes(std::move(ids)) {}
    std::vector<int> nodes;
};

// What the drawn network asks of those who build on it. The editor's map and the simulation install
// their own.
class ITerrainHooks {
public:
    virtual ~ITerrainHooks() = default;
    // none: the editor's
    virtual std::shared_ptr<TSignalController> MakeController(TCNode&) { return nullptr; }
    virtual void PrepareDiagrams(TCNetwork&) {} // of the nodes that are about to be drawn
    // in a PartedScene as an inset with the number of the link's approach
    virtual void DrawVolumeDiagram(TLink&, SIM_Scene&) {}
};

// The drawn network: a drawn node for every stored one, with its streets, lanes and paths. World
// units are ten times the network's. It needs no window, and several live side by side, each with
// its own network and units.
class SIM_NetworkTerrain {
public:
    explicit SIM_NetworkTerrain(TCNetwork& network);
    virtual ~SIM_NetworkTerrain();
    SIM_NetworkTerrain(const SIM_NetworkTerrain&) = delete;
    SIM_NetworkTerrain& operator=(const SIM_NetworkTerrain&) = delete;

    TCNetwork& GetNet() const { return *mNetwork; }
    bool NetIsMetric() const { return mNetwork->mIsMetric; }
    const UnitDependentSizes& Sizes() const { return SizesFor(NetIsMetric()); }
    TNode* DrawnNode(int id) const {
        return id >= 1 && id <= kMaxNodeId ? mNodes[id].get() : nullptr;
    }

    // Building: each step finishes for all nodes before the next begins. Throws UndrawableNodes.
    void MakeTerrainFromNetwork(bool checkErrors);
    void MakePartialNetwork(); // what the open transaction's changes touch, and those noted since
                               // the last build
    void NoteNodeChanges();    // keeps the change flags that stand now for a later partial build
    void UpdateReferences(int node);
    std::set<int> leftOut; // of a whole build, with their streets; the scenes mark where they are
    // in the log, once for each node
    void ReportUndrawable(int node, const std::exception& problem);
    void ForgetReports() { mReported.clear(); }

    // How the map looks and what it keeps beside the network's file
    void LoadMapSettingsFromINI();
    void UpdateToMapDefaults(); // takes over the look of new networks
    // Writes the settings that were changed here; a file without any gets all of them.
    void SaveMapSettings(const std::filesystem::path& network);
    void WriteVirtualControllers(const std::filesystem::path& network) const;

    // Scenes
    void SetupLayers(SIM_Scene& scene, bool print);
    void ClearLayers();
    void MakeNetworkScene(SIM_Scene& scene, bool print);
    void MakeNetworkSceneAtElevation(SIM_Scene& scene, int elevation, bool print);
    // For the screen: a scene that already shows the network gets only those nodes anew that have
    // changed since.
    void UpdateNetworkScene(PartedScene& scene);
    void SetFarLayers(SIM_Scene& scene, bool far) const;

    // Queries
    bool checkBoundingRect(const RectInfo& rect, int node1, int node2, int elevation) const;
    struct DetectorHit {
        int node, approach, movement, lane, detector;
    };
    bool PointOnDetector(const PointInfo& point, DetectorHit& hit) const; // world units
    bool PointOnSignal(const PointInfo& point, int& node, int& approach) const;
    std::optional<DrawnCrossing> MeasureCrossing(int node, int approach) const;

    // Street names and diagrams, inside the caller's transaction
    void SwitchStreetNameOverLink(int node, int approach);
    void HideStreetName(int node, int approach);
    void SetLinkNameRelStation(int node, int approach, double station);
    void SwitchVolDiagramOverLink(int node, int approach);
    void SetVolDiagramRelStation(int node, int approach, double station);

    int32_t NetworkTime() const { return mNetworkTime; }
    bool IsFlashTime() const { return mNetworkTime % 10 == 5; } // of flashing arrows
    void SetNetworkTime(int32_t time) { mNetworkTime = time; }
    void UpdateNodesToNetworkTime();

    MapSettings settings;
    ITerrainHooks* hooks = nullptr;
    IndexedArray<std::unique_ptr<TNode>, 1, kMaxNodeId> mNodes;
    TIntegerValuesSortedList mElevationsList; // the heights at which something is drawn
    int adjust = 1;                           // 1 in feet, 3 metric
    int influenceCircle = 2000;
    bool errorCheck = false; // the build reports faults of the geometry

    // Only while a scene is being built
    IndexedArray<SceneRef, 0, miCount - 1> mLayers;
    SceneRef mStreetNameTextStyle, mDiagramTextStyle;

    // Only while the drawn network is being built: what the user entered for controllers outside
    // the program, by node
    std::map<int, SIM_VirtualControllerData> formerHeadData;

private:
    void KeepHeadData(bool samePlans);
    std::unique_ptr<TNode> MakeDrawnNode(const TCNode& node);
    void FindLowest();
    void UpdateElevations();
    std::vector<int> SpreadOverStreets(); // answers the nodes that are touched in the end
    void Redraw(int node);
    void MarkForRedrawing();
    void FindLayers(const SIM_Scene& scene);
    bool HasSurfaces(bool print) const;
    void NoteSceneCentre(const SIM_Scene& scene);
    template <typename Step> void ForEachDrawn(Step step) const;
    template <typename Step> void ForDrawn(const std::vector<int>& ids, Step step) const;
    template <typename Step> void ForEachStored(Step step) const;
    void DrawNode(TNode& node, SIM_Scene& scene, bool back, int elevation);
    void RedrawDiagrams(PartedScene& scene);
    void MarkLeftOut(SIM_Scene& scene) const;

    TCNetwork* mNetwork;
    IniFile mStoredSettings; // in memory: the map settings as they were last read or saved
    std::set<int> mReported;
    std::vector<ChangeEnumsSet> mNotedChanges; // by node
    int32_t mNetworkTime = 0;
    int32_t mLowest = kNoElevation; // of all drawn nodes and links
};

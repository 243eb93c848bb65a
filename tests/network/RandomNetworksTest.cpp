// Networks that nobody would think of: streets at any angle, lanes, bays, islands, curves, very
// short links, bridges. RANDOM_NETWORKS=3000 draws that many.
#include "PonCircleUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "RecordingPaintDevice.h"
#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>
#include <random>

namespace {

std::vector<RecordingPaintDevice::Figure> Painted(const SIM_Scene& scene) {
    RecordingPaintDevice device;
    scene.PaintScene({-100000, 100000, 100000, -100000, 1, 1, &device, 0}, device, RasterOp::Copy,
                     NoColour);
    return device.figures;
}

// Keeps a map as the program's window does: after every edit only what it touches is drawn anew.
struct Map : IEditorHost {
    SIM_NetworkTerrain* terrain = nullptr;
    std::unique_ptr<PartedScene> scene = std::make_unique<PartedScene>();
    std::string failure;

    bool IsLoaded(const TCNetwork&) const override { return terrain; }
    void UpdateUI() override {
        try {
            terrain->MakePartialNetwork();
            if (scene->IsMostlyReplaced()) scene = std::make_unique<PartedScene>();
            terrain->UpdateNetworkScene(*scene);
        } catch (const std::exception& e) { failure = e.what(); }
    }
};

class RandomNetwork {
public:
    explicit RandomNetwork(unsigned seed) : random(seed), net(map), terrain(net) {
        for (bool& item : terrain.settings.visible) item = true;
        terrain.MakeTerrainFromNetwork(false);
        map.terrain = &terrain;
        for (int streets = Number(3, 7); streets > 0; --streets) net.AddLine(Street(), false);
        LayLanes();
    }
    ~RandomNetwork() { map.terrain = nullptr; }

    void Edit();
    void ExpectTheWholeDrawing() const {
        EXPECT_EQ(map.failure, "");
        SIM_NetworkTerrain whole(terrain.GetNet());
        whole.settings = terrain.settings;
        whole.MakeTerrainFromNetwork(false);
        SIM_Scene scene;
        whole.MakeNetworkScene(scene, false);
        EXPECT_TRUE(Painted(scene) == Painted(*map.scene))
            << "after an edit the map shows something else";
        for (const auto& node : whole.mNodes)
            for (int d = 1; node && d <= 9; ++d)
                if (const TLink* exit = node->GetLink(d) ? node->GetReverseLink(d) : nullptr)
                    ExpectPathsInLanes(*node, *exit);
    }

private:
    int Number(int least, int most) {
        return least + static_cast<int>(random() % static_cast<unsigned>(most - least + 1));
    }
    bool Sometimes() { return Number(0, 3) == 0; }
    PointInfo Place() { return {Number(-1500, 1500), Number(-1500, 1500), 0}; }
    LineInfo Street() {
        const PointInfo from = Place();
        const PointInfo near{from.x + Number(-150, 150), from.y + Number(-150, 150), 0};
        return LineBetween(from, Sometimes() ? near : Place());
    }
    void LayLanes();
    static void ExpectPathsInLanes(const TNode& node, const TLink& exit);

    std::mt19937 random;
    Map map;
    TSNetwork net;
    SIM_NetworkTerrain terrain;
};

void RandomNetwork::LayLanes() {
    NetTrans trans(net);
    for (TCNode* node : net.Nodes()) {
        for (const auto& leg : node->mApproachs) {
            if (!leg) continue;
            for (int movement = LN_LEFT_TURN_2; movement <= LN_RIGHT_TURN_2; ++movement)
                if (TCLaneGroup* group = leg->GetLaneGroup(movement)) {
                    const bool main = movement == leg->FindPrimeDirection();
                    group->mLaneGroupLanesNumber =
                        static_cast<int16_t>(main ? Number(1, 3) : Number(0, 1));
                    group->mLaneGroupVolume = static_cast<int16_t>(Number(20, 600));
                    group->mIsSharedBySettings = group->mLaneGroupLanesNumber == 0;
                }
            for (int16_t& bay : leg->mStorageLength)
                bay = static_cast<int16_t>(Sometimes() ? Number(50, 300) : 0);
            leg->mRightChannelType = static_cast<uint8_t>(Sometimes() ? Number(1, 4) : 0);
            leg->RightRadius = static_cast<int16_t>(Number(20, 120));
        }
        node->AddToNodeCurrentChanges({dirLane, dirVol, dirSetLGs});
    }
    trans.end();
}

void RandomNetwork::Edit() {
    if (net.Nodes().empty()) return net.AddLine(Street(), false);
    int id = Number(1, net.mMaxNodeId);
    while (!net.NetNode(id)) id = id % net.mMaxNodeId + 1;
    TCNode& node = *net.NetNode(id);
    const auto first = std::ranges::find_if(
        node.mApproachs, [](const auto& approach) { return approach != nullptr; });
    if (first == node.mApproachs.end()) return net.MoveNetworkNode(id, Place());
    TCApproach* leg = node.GetApproach(Number(1, 9));
    if (!leg) leg = first->get();
    switch (Number(0, 8)) {
    case 0: return net.MoveNetworkNode(id, Place());
    case 1: return net.AddLine(Street(), false);
    case 2: return net.DeleteLink(id, leg->mApproachId);
    case 3: return SApproach(node, leg->mApproachId)->SetData(Number(50, 2000), itDistance);
    default: break;
    }
    NetTrans trans(net);
    node.SaveForUndo();
    switch (Number(0, 5)) {
    case 0:
        net.ChangeNodeControlType(id, Sometimes() ? UNSIGNALLED_CONTROLLER_TYPE
                                                  : CIRCLE_CONTROLLER_TYPE);
        break;
    case 1: leg->SetCurvePoint(Place(), Sometimes()); break;
    case 2: leg->mInputApproachLanesNumberPlus1 = static_cast<int16_t>(Number(0, 5)); break;
    case 3: leg->FMedianWidth = MakeOverridden(Number(0, 50)); break;
    case 4: node.mCNodePoint.z = Number(0, 25); break;
    case 5:
        if (TCLaneGroup* main = leg->GetLaneGroup(leg->FindPrimeDirection()))
            main->SetData(Number(0, 4), IT_LANE_GROUP_LANES);
        break;
    }
    net.NetNode(id)->AddToNodeCurrentChanges(dirLane);
    trans.end();
}

void RandomNetwork::ExpectPathsInLanes(const TNode& node, const TLink& exit) {
    constexpr int rounding = 3, networkWidth = 30000;
    for (int lane = 0; lane < exit.mLinkLanesNumberAtExit; ++lane)
        for (int i = 0; i < exit.mLanes[lane]->mLaneEntryCurvesNumber; ++i) {
            const TNodePathCurve& path = *exit.mLanes[lane]->mLaneEntryNodePaths[i];
            LineInfo from, to;
            node.GetLink(path.mSourceApproachId)->GetLaneExitLine(path.mSourceLaneId, from);
            exit.GetLaneEntryLine(lane, to);
            const bool throughCircle =
                path.kind == PathKind::Circle &&
                static_cast<const TCircleNodePathCurve&>(path).mCircleEntryCurveDistance > 0;
            const Bez& entry = throughCircle
                                   ? static_cast<const TCircleNodePathCurve&>(path).mEntryBezPts
                                   : path.mLaneCurveBezPts;
            EXPECT_NEAR(PointToStation(from, entry[0]).offset, 0, rounding);
            EXPECT_NEAR(PointToStation(to, path.mLaneCurveBezPts[3]).offset, 0, rounding);
            EXPECT_GE(path.mCurveLength, 0);
            EXPECT_LT(path.mCurveLength, networkWidth)
                << "a stop bar beside the lane, or once around a circle too often";
        }
}

TEST(RandomNetworks, AreDrawnAndKeptUpToDate) {
    const char* const wanted = std::getenv("RANDOM_NETWORKS");
    const unsigned count = wanted ? static_cast<unsigned>(std::atoi(wanted)) : 12;
    for (unsigned seed = 1; seed <= count && !HasFailure(); ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        RandomNetwork network(seed);
        for (int edit = 0; edit < 12; ++edit) network.Edit();
        for (int edit = 0; edit < 4; ++edit) {
            network.Edit();
            network.ExpectTheWholeDrawing();
        }
    }
}

} // namespace

#include "EditorNetwork.h"
#include "MainStreet.h"
#include "MapDiagrams.h"
#include "PonReportRows.h"
#include "PonVolDiagramUnit.h"
#include "RecordingPaintDevice.h"
#include <gmock/gmock.h>
#include <map>
#include <sstream>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

// What a scene writes; world units are device units, up is up.
struct Written {
    std::string text;
    int x, y;
    bool operator==(const Written&) const = default;
};
constexpr int far = 100000;
std::vector<RecordingPaintDevice::Figure> Figures(const SIM_Scene& scene) {
    RecordingPaintDevice device;
    scene.PaintScene({-far, far, far, -far, 1, 1, nullptr, 0}, device, RasterOp::Copy, NoColour);
    return device.figures;
}
std::vector<Written> Texts(const SIM_Scene& scene) {
    std::vector<Written> texts;
    for (const auto& figure : Figures(scene))
        if (figure.kind == RecordingPaintDevice::Kind::Text)
            texts.push_back({figure.text, figure.points[0].x - far, far - figure.points[0].y});
    return texts;
}
std::vector<std::string> Words(const SIM_Scene& scene) {
    std::vector<std::string> words;
    for (const Written& written : Texts(scene)) words.push_back(written.text);
    return words;
}

struct Crossing {
    Crossing() {
        NetworkBuilder town(editor.net);
        LayMainStreet(town);
        town.Leg(1, "EB", {1, 120}, {2, 760}, {0, 80, true});
        town.Leg(1, "WB", {1, 40}, {2, 700}, {0, 60, true});
        for (const char* leg : {"NB", "SB"})
            town.Leg(1, leg, {0, 60, true}, {1, 210}, {0, 90, true});
        town.Leg(2, "EB", {0, 0}, {2, 900}, {0, 25, true});
        town.Leg(2, "WB", {0, 30, true}, {2, 770}, {0, 0});
        town.Leg(2, "NB", {1, 40}, {0, 0}, {0, 35, true});
        town.Timing(1, PRETIMED_CONTROLLER_TYPE, 0, {{2, 45}, {4, 35}, {6, 45}, {8, 35}});
        editor.net.RecalculateNetwork(true);
    }
    TSApproach& Leg(int node, const char* name) {
        return *SApproach(*editor.net.NetNode(node), NetworkBuilder::Slot(name));
    }

    // The diagram of an approach that runs along the x axis to a stop bar at 0.
    void Draw(SIM_Scene& scene, TSApproach& approach, eTextType type) {
        editor.net.mMapDiagramType = type;
        TVolDiagram diagram(approach, {});
        diagram.SetVolDiagramPosition(LineBetween({0, 0, 0}, {9000, 0, 0}), false);
        const SceneRef layer = scene.CreateAddLayer("14", 0),
                       style = scene.CreateAddStyle("Names", 0, "Arial Narrow", false, false);
        diagram.DrawVolDiagram(scene, layer, true, layer, style);
    }
    std::vector<Written> Diagram(TSApproach& approach, eTextType type) {
        SIM_Scene scene;
        Draw(scene, approach, type);
        return Texts(scene);
    }
    std::vector<std::string> Rows(TSApproach& approach, eTextType type) {
        std::vector<std::string> rows;
        for (const Written& row : Diagram(approach, type)) rows.push_back(row.text);
        return rows;
    }
    std::vector<std::string> Labels(eGridInfo kind) {
        editor.net.mMapNodeInfoType = kind;
        editor.net.MakeDiagramScene(0);
        return Words(*editor.net.mDiagramScene);
    }

    EditorNetwork editor;
};

} // namespace

TEST(Diagrams, EveryRowSaysWhatTheMapAsksFor) {
    Crossing crossing;
    TSApproach &east = crossing.Leg(1, "EB"), &minor = crossing.Leg(2, "NB");
    EXPECT_THAT(crossing.Rows(east, ttVolumes), ElementsAre("120", "760", "80"));
    // The left turn waits for gaps in the phase of the through traffic.
    EXPECT_THAT(crossing.Rows(east, ttPhase), ElementsAre("4"));
    EXPECT_THAT(crossing.Rows(minor, ttPhase), ElementsAre("Stop"));
    // 35 s with 3.5 s of yellow and 0.5 s of red, after the 45 s of the other street
    EXPECT_THAT(crossing.Rows(east, ttSplit), ElementsAre("31"));
    EXPECT_THAT(crossing.Rows(east, ttGreen), ElementsAre("45"));
    EXPECT_THAT(crossing.Rows(east, ttYellow), ElementsAre("76"));
    // 900 ft at 35 mph, 51.3 ft/s
    EXPECT_THAT(crossing.Rows(east, ttSpeed), ElementsAre("900'", "35", "17.5 s"));
    // leaves the network
    EXPECT_THAT(crossing.Rows(crossing.Leg(11, "WB"), ttVolumes), ElementsAre());
    EXPECT_THAT(crossing.Rows(east, ttNone), ElementsAre());
}

// Not even the field behind the rows.
TEST(Diagrams, ALegOfWhichThereIsNothingToSayHasNone) {
    Crossing crossing;
    const auto isDrawn = [&](int node, const char* leg, eTextType type) {
        SIM_Scene scene;
        crossing.Draw(scene, crossing.Leg(node, leg), type);
        return !Figures(scene).empty();
    };
    NetworkBuilder(crossing.editor.net).Leg(2, "EB", {0, 0}, {0, 0}, {0, 0}); // one way westwards
    for (const eTextType type : {ttVolumes, ttLanes, ttSpeed}) {
        EXPECT_TRUE(isDrawn(2, "WB", type)) << type;
        EXPECT_FALSE(isDrawn(2, "EB", type)) << type;
    }
    for (const eTextType type : {ttLOS, ttSplit}) { // of signals
        EXPECT_TRUE(isDrawn(1, "WB", type)) << type;
        EXPECT_FALSE(isDrawn(2, "WB", type)) << type;
    }
}

TEST(Diagrams, RowsLieBesideTheStopBarAndAnswerTheMouse) {
    Crossing crossing;
    TSApproach& east = crossing.Leg(1, "EB");
    crossing.editor.net.mMapDiagramType = ttVolumes;
    auto owned = std::make_unique<TVolDiagram>(east, TVolDiagram::Map{});
    TVolDiagram& diagram = *owned;
    east.mApproachVolDiagram = std::move(owned);
    const LineInfo line = LineBetween({0, 0, 0}, {9000, 0, 0});

    // Three rows of 400; an arrow of 300 and three digits of 240
    diagram.SetVolDiagramPosition(line, false);
    EXPECT_EQ(diagram.mMapDiagramHeight, 1200);
    EXPECT_EQ(diagram.mMapDiagramLength, 1020);
    struct Click {
        int x, y; // network units
        DirectionEnum movement;
    };
    const auto check = [&](std::initializer_list<Click> clicks) {
        for (const Click& click : clicks) {
            TVolDiagram* hit = nullptr;
            DirectionEnum movement = LN_NONE;
            EXPECT_EQ(crossing.editor.net.IsPointOnDiagram({click.x, click.y, 0}, hit, movement),
                      click.movement != LN_NONE);
            EXPECT_EQ(movement, click.movement) << click.x << ", " << click.y;
            EXPECT_EQ(hit, click.movement != LN_NONE ? &diagram : nullptr);
        }
    };
    check({{-50, -20, LN_LEFT_TURN},
           {-50, -60, LN_THRU},
           {-50, -100, LN_RIGHT_TURN},
           {-50, 20, LN_NONE},
           {-103, -60, LN_NONE}});
    diagram.SetVolDiagramPosition(line, true); // on the other side the left turn is the farthest
    check({{-50, 100, LN_LEFT_TURN}, {-50, 20, LN_RIGHT_TURN}, {-50, -20, LN_NONE}});

    // One lane of 320 turns left; the through lanes take 780, with the arrow to the right.
    crossing.editor.net.mMapDiagramType = ttLanes;
    diagram.SetVolDiagramPosition(line, false);
    check({{-30, -30, LN_LEFT_TURN},
           {-30, -34, LN_THRU},
           {-30, -108, LN_THRU},
           {-30, -112, LN_NONE},
           {-65, -34, LN_NONE}});
    crossing.editor.net.mMapDiagramType = ttNone;
    check({{-50, 100, LN_NONE}});
}

TEST(Diagrams, EveryStreetShowsItsNameOnce) {
    Crossing crossing;
    crossing.editor.net.mMapDiagramType = ttVolumes;
    SIM_NetworkTerrain terrain(crossing.editor.net);
    const MapDiagrams diagrams(terrain);
    terrain.MakeTerrainFromNetwork(false);
    const auto timesWritten = [&](const std::string& name) {
        SIM_Scene scene;
        terrain.MakeNetworkScene(scene, false);
        return std::ranges::count(Words(scene), name);
    };
    EXPECT_EQ(timesWritten("Main Street"), 3);
    // 770 ft of text between two intersections 900 ft apart
    TSApproach& between = crossing.Leg(2, "EB");
    between.mApproachName = "Main Street by the Old Docks";
    EXPECT_EQ(timesWritten(between.mApproachName), 1);
}

TEST(Diagrams, NodesAndLinksAreLabelled) {
    Crossing crossing;
    EXPECT_THAT(crossing.Labels(giNodeNumber), ElementsAre("1", "2", "11", "12", "13", "14", "15"));
    TCTimePlan& plan = *crossing.editor.net.NetNode(1)->Plan();
    plan.mFirstNodeIsMaster = 1;
    EXPECT_THAT(crossing.Labels(giCycles), ElementsAre("80*", "U"));
    plan.mTimePlanControlType = ACTUATED_CONTROLLER_TYPE;
    EXPECT_THAT(crossing.Labels(giCycles), ElementsAre("80A", "U"));
    EXPECT_THAT(crossing.Labels(giLocks), ElementsAre("Un"));
    // 760 + 60 + 90 leave node 1 for node 2, where 925 arrive; 770 + 40 against 800 the other way
    EXPECT_THAT(crossing.Labels(giVolBal), UnorderedElementsAre("+15", "-10"));
    EXPECT_THAT(crossing.Labels(giLinkLength), ElementsAre("900", "900", "900", "900"));
    crossing.editor.net.mIsMetric = 1;
    EXPECT_THAT(crossing.Labels(giLinkLength), ElementsAre("90", "90", "90", "90"));
    EXPECT_THAT(crossing.Labels(giLinkSpeed), UnorderedElementsAre("35", "35", "30", "30"));
    EXPECT_THAT(crossing.Labels(giNone), ElementsAre());
}

namespace {

void BuildTwoSignals(NetworkBuilder& town, int mainVolume, int crossVolume) {
    town.Signal(1, 0, 0);
    town.Signal(2, 900, 0);
    for (const auto& [id, x, y] : std::vector<std::array<int, 3>>{{11, -900, 0},
                                                                  {12, 0, 900},
                                                                  {13, 0, -900},
                                                                  {14, 1800, 0},
                                                                  {15, 900, 900},
                                                                  {16, 900, -900}})
        town.External(id, x, y);
    town.Street("Main Street", 35, {11, 1, 2, 14});
    town.Street("Oak Avenue", 30, {12, 1, 13});
    town.Street("Elm Lane", 30, {15, 2, 16});
    town.Connect();
    for (const int id : {1, 2}) {
        for (const char* leg : {"EB", "WB"}) town.Leg(id, leg, {0, 0}, {2, mainVolume}, {0, 0});
        for (const char* leg : {"NB", "SB"}) town.Leg(id, leg, {0, 0}, {1, crossVolume}, {0, 0});
    }
}

std::map<std::string, std::string> CoordFactorReport(TSNetwork& net) {
    SIM_ReportRows rows;
    net.UpdateApproachCoordFactor(1, NetworkBuilder::Slot("WB"), {}, &rows);
    std::map<std::string, std::string> values; // the second column by the first
    for (int i = 0; i < rows.UsedRows(); ++i) {
        std::istringstream row(rows.Row(i));
        std::string name, value;
        std::getline(row, name, '\t');
        std::getline(row, value, '\t');
        values[name] = value;
    }
    return values;
}

} // namespace

TEST(CoordFactors, SeeThePlatoonsOfSignalsThatRunFree) {
    EditorNetwork editor;
    NetworkBuilder town(editor.net);
    BuildTwoSignals(town, 300, 1700);
    for (const int id : {1, 2})
        town.Timing(id, ACTUATED_CONTROLLER_TYPE, 0, {{2, 60}, {4, 60}, {6, 60}, {8, 60}});
    editor.net.AddToNetworkCurChanges(NET_CHANGED_NET_SETTINGS);
    editor.net.RecalculateNetwork(true);

    // The cross street runs to its maximum and Main Street gaps out: all its traffic leaves within
    // 30% of a shortened cycle.
    auto values = CoordFactorReport(editor.net);
    EXPECT_EQ(values["Proportion of Traffic In Platoon"], "1.00");
    EXPECT_EQ(values["Ap, platoon adjustment"], "10");
}

TEST(CoordFactors, AddUpWhatACommonTimingBrings) {
    EditorNetwork editor;
    NetworkBuilder town(editor.net);
    BuildTwoSignals(town, 1200, 100);
    town.Timing(1, PRETIMED_CONTROLLER_TYPE, 0, {{2, 30}, {4, 50}, {6, 30}, {8, 50}});
    town.Timing(2, PRETIMED_CONTROLLER_TYPE, 0, {{2, 20}, {4, 40}, {6, 20}, {8, 40}});
    editor.net.AddToNetworkCurChanges(NET_CHANGED_NET_SETTINGS);
    editor.net.RecalculateNetwork(true);

    const int west = NetworkBuilder::Slot("WB"), east = NetworkBuilder::Slot("EB");
    auto values = CoordFactorReport(editor.net);
    EXPECT_EQ(values["CF1"], "82"); // 17.5 s from signal to signal: 100 - 135 / 7.6
    EXPECT_EQ(values["Av, volume adjustment"], "20"); // more than 2200 vehicles an hour
    EXPECT_EQ(values["Cycle Length Increase"], "20"); // from 60 s to the 80 s of the other signal
    EXPECT_EQ(values["Ac, Cycle Adjustment"], "-10");
    const int factor = SApproach(*editor.net.NetNode(1), west)->mApproachCoordFactor;
    EXPECT_EQ(factor, 82 + 20 - 10 + std::stoi(values["Ap, platoon adjustment"]));
    EXPECT_EQ(SApproach(*editor.net.NetNode(2), east)->mApproachCoordFactor, factor);

    // Trying the natural cycles leaves the timings, and what follows from them, as they were.
    editor.net.CalcNatCycs(0);
    editor.net.UpdateApproachCoordFactor(1, west, {SIM_USE_THIS_NODE, SIM_USE_NEXT_NODE});
    EXPECT_EQ(editor.net.NetNode(1)->Plan()->mTimePlanCycle, 800);
    editor.net.UpdateApproachCoordFactor(1, west, {});
    EXPECT_EQ(SApproach(*editor.net.NetNode(1), west)->mApproachCoordFactor, factor);

    // Nor does a locked one get the phase that a new street lacks.
    const TSTimePlan& locked = *AsSignal(editor.net.NetNode(1))->SPlan();
    editor.net.NetNode(1)->SetNodeData(true, itFixed);
    editor.Line(0, 0, -700, -700);
    ForEachLaneGroup(*editor.net.NetNode(1), [](TSLaneGroup& group) {
        if (group.mLaneGroupLanesNumber == 0) group.SetData(1, IT_LANE_GROUP_LANES);
    });
    const auto phases = [&locked] {
        int count = 0;
        for (int id = 1; id <= kMaxPhaseId; ++id) count += locked.GetPhaseObject(id) != nullptr;
        return count;
    };
    ASSERT_EQ(phases(), 4);
    editor.net.UpdateApproachCoordFactor(1, west, {SIM_USE_THIS_NODE, SIM_USE_NEXT_NODE});
    EXPECT_EQ(phases(), 4);
}

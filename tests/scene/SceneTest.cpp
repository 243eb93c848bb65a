#include "PartedScene.h"
#include "PonCanvasUnit.h"
#include "PonDXFColors.h"
#include "ScenePainting.h"
#include <cstring>
#include <gtest/gtest.h>
#include <random>

namespace {

constexpr PointInfo P(int x, int y) {
    return {x, y, 0};
}

using Kind = RecordingPaintDevice::Kind;

std::vector<DevicePoint> PaintedPoints(const SIM_Scene& scene) {
    const auto figures = Painted(scene);
    return figures.size() == 1 ? figures[0].points : std::vector<DevicePoint>();
}

TEST(DisposalHeap, HandsOutAlignedMemoryOfAnySize) {
    TDisposalHeap heap;
    std::vector<char*> pieces;
    for (std::size_t size : {1, 3, 65000, 8, 70000, 5})
        pieces.push_back(static_cast<char*>(
            std::memset(heap.Alloc(size), static_cast<int>(pieces.size()), size)));
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(pieces[i]) % 8, 0u);
        EXPECT_EQ(*pieces[i], static_cast<char>(i));
    }
}

TEST(Colours, Table) {
    const std::tuple<int, int, int, int> entries[] = {
        {0, 255, 255, 255},  {20, 255, 128, 64},   {23, 255, 255, 255}, {24, 255, 170, 170},
        {36, 242, 242, 242}, {128, 255, 0, 0},     {270, 0, 0, 0},      {271, 80, 48, 48},
        {282, 80, 48, 72},   {283, 192, 192, 192}, {-1, 192, 192, 192}};
    for (auto [index, r, g, b] : entries)
        EXPECT_EQ(DXFColorToRGB(index), r | g << 8 | b << 16) << index;
    const std::pair<Colour, int> indexes[] = {{0x0000FF, 1}, {0xFFFFFF, 0}, {0, 7}, {250, 1}};
    for (auto [colour, index] : indexes) EXPECT_EQ(RGBToDXFColor(colour), index) << colour;
    EXPECT_THROW(RGBToDXFColor(NoColour), RangeError);
}

TEST(Scene, FindsByNameAndNumber) {
    SIM_Scene scene;
    const SceneRef first = scene.CreateAddLayer("Kerb", 0xFF);
    scene.CreateAddLayer("Kerb", 0xFF00);
    EXPECT_EQ(scene.GetLayer("Kerb"), first.item);
    DLayer* const made = scene.GetLayer("kerb");
    EXPECT_EQ(scene.GetNumbForLayer(made), 2);
    EXPECT_EQ(scene.GetLayerByNumb(2), made);
    EXPECT_EQ(scene.GetLayerByNumb(3), nullptr);
    EXPECT_EQ(scene.GetNumbForLayer(nullptr), -1);
    EXPECT_EQ(scene.GetTextStyle("Notes")->GetHeight(), 150);
    EXPECT_EQ(scene.GetBlock("Tree"), scene.GetBlock("Tree"));
}

TEST(Scene, DrawsBackgroundFirstAndHiddenLayersNever) {
    SIM_Scene scene;
    const SceneRef red = scene.CreateAddLayer("red", 0xFF),
                   hidden = scene.CreateAddLayer("hidden", NoColour);
    scene.AddLine(red, LayerColour, 3, P(10, 10), P(20, 20));
    scene.AddLine(hidden, 0xFF00, 3, P(10, 10), P(90, 90));
    scene.AddPolygon(SceneRef(), 0xFF00, std::array{P(1, 1), P(5, 1), P(5, 5), P(9, 9)}, 3);
    scene.AddBackgroundPolygon(red, LayerColour, std::array{P(0, 0), P(500, 0), P(500, 500)}, 3);
    scene.AddText(red, SceneRef(), 0xFF0000, P(100, 100), 0, "", 10, 0, NoColour);
    scene.SetLayer(static_cast<DLayer*>(hidden.item));
    scene.AddBezier(SceneRef(), 0, 1, Bez{P(1, 1), P(2, 2), P(3, 3), P(4, 4)});
    EXPECT_THROW(scene.AddPolyline(red, 0, std::array{P(0, 0)}, 2, 0, false), RangeError);

    const auto figures = Painted(scene);
    ASSERT_EQ(figures.size(), 3u);
    EXPECT_EQ(figures[0].points.size(), 3u);
    EXPECT_EQ(figures[0].brush, 0xFF);
    EXPECT_EQ(figures[1].kind, Kind::Polyline);
    EXPECT_EQ(figures[1].pen.colour, 0xFF);
    EXPECT_EQ(figures[2].points.size(), 3u);

    RectInfo extent;
    EXPECT_TRUE(scene.FindSceneExtent(extent));
    EXPECT_EQ(extent.p1, P(1, 100)); // the empty text is a point
    EXPECT_EQ(extent.p2, P(100, 1));
    EXPECT_FALSE(SIM_Scene().FindSceneExtent(extent));
    EXPECT_EQ(extent.p2, P(0, 0));
}

// Their memory is released with the scene, or when all are drawn anew.
TEST(PartedScene, IsToBeRebuiltBeforeReplacedInsetsPileUp) {
    PartedScene scene;
    const PartedScene::PartKey part{0, true, 1};
    const auto figure = [&] {
        scene.DrawInset(1, [&] { scene.AddLine(SceneRef(), 0, 1, P(0, 0), P(10, 10)); });
    };
    const auto redraw = [&](int times) {
        while (times-- > 0) scene.RedrawInset(part, figure);
        return scene.IsMostlyReplaced();
    };
    scene.DrawPart(part, figure);
    EXPECT_FALSE(redraw(7));
    scene.ClearInsets();
    EXPECT_FALSE(redraw(8));
    EXPECT_TRUE(redraw(100));
}

// Whatever the scene passes over must be what its items would not draw.
TEST(Scene, PassesOverOnlyWhatMissesTheWindow) {
    SIM_Scene scene;
    std::mt19937 random(7);
    const auto near = [&](PointInfo p) {
        return P(p.x + static_cast<int>(random() % 900), p.y - static_cast<int>(random() % 900));
    };
    DBlock* const block = scene.GetBlock("post");
    scene.Make<DLine>(nullptr, 1, P(0, 0), P(3000, 0))->AddSelfToList(block->entList);
    const auto addAt = [&](PointInfo p) {
        scene.AddLine(SceneRef(), 0, 5, p, near(p));
        scene.AddBezier(SceneRef(), 0, 5, {p, near(p), near(p), near(p)});
        scene.AddCircle(SceneRef(), p, 700, 0, 0);
        scene.AddPolygon(SceneRef(), 0, std::array{p, near(p), near(p)}, 3);
        scene.AddText(SceneRef(), SceneRef(), 0, p, 0, "a name", 0, 0, NoColour);
    };
    const WorldInfo window{20000, 50000, 50000, 20000, 1, 10, nullptr, 0};
    for (int round = 0; round < 3; ++round) { // items come after the first painting too
        for (int i = 0; i < 300; ++i) addAt(P(i * 300, 30000 + round * 9000));
        scene.Make<DInsert>(nullptr, P(18000, 30000), block)->AddSelfToList(scene.mSceneItemsList);
        RecordingPaintDevice whole, oneByOne;
        scene.PaintScene(window, whole, RasterOp::Copy, NoColour);
        SIM_Canvas canvas(window, oneByOne);
        for (const auto& item : Each<SIM_SceneListItem>(scene.mSceneItemsList)) item.Paint(canvas);
        EXPECT_GT(whole.figures.size(), 50u);
        EXPECT_EQ(whole.figures, oneByOne.figures);
    }
}

struct Insertion {
    int scale, angle;
    std::vector<DevicePoint> drawn;
};

TEST(Inserts, ScaleThenTurnThenMove) {
    const Insertion cases[] = {{100, 0, {{1000, 2000}, {1010, 2000}}},
                               {200, 0, {{1000, 2000}, {1020, 2000}}},
                               {100, 90, {{1000, 2000}, {1000, 2010}}},
                               {100, 450, {{1000, 2000}, {1000, 2010}}},
                               {100, -30, {{1000, 2000}, {1009, 1995}}}};
    for (const Insertion& each : cases) {
        SIM_Scene scene;
        DBlock* const block = scene.GetBlock("post");
        scene.Make<DLine>(nullptr, 1, P(0, 0), P(10, 0))->AddSelfToList(block->entList);
        auto* insert = scene.Make<DInsert>(nullptr, P(1000, 2000), block);
        insert->nScale100 = each.scale;
        insert->nAngle = each.angle;
        insert->AddSelfToList(scene.mSceneItemsList);
        EXPECT_EQ(PaintedPoints(scene), each.drawn) << each.scale << " " << each.angle;
    }
}

TEST(Inserts, NestFromWithinAndStopAtThemselves) {
    SIM_Scene scene;
    DBlock *const inner = scene.GetBlock("inner"), *const outer = scene.GetBlock("outer");
    scene.Make<DLine>(nullptr, 1, P(0, 0), P(10, 0))->AddSelfToList(inner->entList);
    auto* nested = scene.Make<DInsert>(nullptr, P(100, 0), inner);
    nested->nScale100 = 300;
    nested->AddSelfToList(outer->entList);
    scene.Make<DInsert>(nullptr, P(0, 0), outer)->AddSelfToList(outer->entList);
    auto* insert = scene.Make<DInsert>(nullptr, P(1000, 2000), outer);
    insert->nScale100 = 200;
    insert->AddSelfToList(scene.mSceneItemsList);
    scene.LimitInserts();
    EXPECT_EQ(PaintedPoints(scene), (std::vector<DevicePoint>{{1200, 2000}, {1260, 2000}}));
}

// Vertices as {x, y, width, bulge}
DPolyline* AddComplex(SIM_Scene& scene, std::initializer_list<std::array<int, 4>> vertices,
                      bool closed) {
    auto* line = static_cast<DPolyline*>(scene.AddPolyline(SceneRef(), 0, {}, 0, 0, closed));
    const DisposalHeapUse use(scene.GetHeap());
    for (auto [x, y, width, bulge] : vertices) {
        DVertex* vertex = line->AddVertex(P(x, y));
        vertex->nWidth = width;
        vertex->nBulge10000 = bulge;
    }
    line->bComplex = true;
    return line;
}

TEST(Polylines, ClosedLinesReturnToTheirStart) {
    SIM_Scene scene;
    const std::array corners{P(0, 0), P(100, 0), P(100, 100)};
    scene.AddPolyline(SceneRef(), 0, corners, 3, 1, true);
    scene.AddPolyline(SceneRef(), 0, corners, 1, 1, false);
    EXPECT_EQ(PaintedPoints(scene),
              (std::vector<DevicePoint>{{0, 0}, {100, 0}, {100, 100}, {0, 0}}));
}

TEST(Polylines, WidthsOfTheirVertices) {
    SIM_Scene scene;
    AddComplex(scene, {{0, 0, 5, 0}, {100, 0, 3, 0}, {200, 0, 0, 0}}, false);
    const auto figures = Painted(scene);
    ASSERT_EQ(figures.size(), 2u);
    EXPECT_EQ(figures[0].pen.width, 5);
    EXPECT_EQ(figures[1].pen.width, 0);
    EXPECT_EQ(figures[1].points, (std::vector<DevicePoint>{{100, 0}, {200, 0}}));
}

TEST(Polylines, BulgesAreArcs) {
    for (const int bulge : {10000, -10000}) {
        SIM_Scene scene;
        AddComplex(scene, {{1000, 1000, 0, bulge}, {1100, 1000, 0, 0}, {1200, 1000, 0, 0}}, false);
        const auto figures = Painted(scene);
        ASSERT_EQ(figures.size(), 5u); // an eighth of a circle each, then the line
        EXPECT_EQ(figures[0].points.front(), (DevicePoint{1000, 1000}));
        EXPECT_EQ(figures[3].points.back(), (DevicePoint{1100, 1000}));
        const DevicePoint middle = figures[2].points.front();
        EXPECT_NEAR(middle.x, 1050, 1);
        EXPECT_NEAR(middle.y, bulge > 0 ? 950 : 1050, 1); // counter-clockwise runs below
        EXPECT_EQ(figures[4].points.size(), 2u);
    }
    SIM_Scene open;
    AddComplex(open, {{1000, 1000, 0, 0}, {1100, 1000, 0, 10000}}, false);
    EXPECT_EQ(Painted(open).size(), 1u);
}

} // namespace

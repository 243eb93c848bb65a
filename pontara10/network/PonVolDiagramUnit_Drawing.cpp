#include "LaneMovements.h"
#include "PonVolDiagramUnit.h"
#include "Wrapping.h"
#include <algorithm>

namespace {

struct Percent {
    int u, v; // of the arrow's length, of the row's height
};

// Arrows as outlines about the middle of their row; right turns are mirrored left turns.
constexpr Percent kUTurn[] = {{100, 35}, {28, 35},   {10, 8},  {28, -20}, {59, -20},
                              {50, -35}, {100, -15}, {50, 5},  {59, -10}, {33, -10},
                              {22, 8},   {33, 25},   {100, 25}};
constexpr Percent kSecondLeft[] = {{100, 30}, {45, 30}, {25, 20}, {25, 0},  {30, -10}, {12, -12},
                                   {60, -25}, {47, 6},  {38, -4}, {36, 14}, {50, 20},  {100, 20}};
constexpr Percent kLeft[] = {{100, 15}, {65, 15}, {42, 0}, {32, 17}, {0, -35},
                             {72, -17}, {52, -7}, {70, 5}, {100, 5}};
constexpr Percent kThrough[] = {{100, 5},  {50, 5},  {70, 25}, {0, 0},
                                {70, -25}, {50, -5}, {100, -5}};

std::span<const Percent> Outline(int movement) {
    switch (movement) {
    case LN_U_TURN: return kUTurn;
    case LN_LEFT_TURN_2:
    case LN_RIGHT_TURN_2: return kSecondLeft;
    case LN_THRU: return kThrough;
    default: return kLeft;
    }
}

// The arrow of a lane as strokes, shaft first. A lane that serves several movements shows all of
// theirs.
struct LaneArrow {
    Percent strokes[5][2];
    int count;
    int left, right; // widths in percent of a row
};
constexpr LaneArrow kLaneArrows[] = {
    {{{{100, -60}, {70, -60}},
      {{70, -60}, {70, 0}},
      {{70, 0}, {100, 0}},
      {{100, -60}, {75, -35}},
      {{100, -60}, {75, -85}}},
     5,
     95,
     10},
    {{{{50, -60}, {50, 0}}, {{50, 0}, {100, 0}}, {{50, -60}, {35, -20}}, {{50, -60}, {65, -20}}},
     4,
     70,
     10},
    {{{{0, -60}, {50, 0}}, {{50, 0}, {100, 0}}, {{0, -60}, {30, -55}}, {{0, -60}, {13, -18}}},
     4,
     70,
     10},
    {{{{0, 0}, {100, 0}}, {{0, 0}, {25, 25}}, {{0, 0}, {25, -25}}}, 3, 35, 55},
    {{{{0, 60}, {50, 0}}, {{50, 0}, {100, 0}}, {{0, 60}, {30, 55}}, {{0, 60}, {13, 18}}},
     4,
     10,
     70},
    {{{{50, 60}, {50, 0}}, {{50, 0}, {100, 0}}, {{50, 60}, {35, 20}}, {{50, 60}, {65, 20}}},
     4,
     10,
     70},
};

const LaneArrow& ArrowOf(int movement) {
    return kLaneArrows[movement - 1];
}

} // namespace

// ---- lanes ----

std::vector<TVolDiagram::DrawnLane> TVolDiagram::Lanes() const {
    const TCNode& node = mVolDiagramApproach.Node();
    std::vector<DrawnLane> lanes;
    const auto add = [&](int group, std::vector<int> movements) {
        int left = 0, right = 0;
        for (const int movement : movements) {
            left = std::max(left, MulDiv(rowHeight, ArrowOf(movement).left, 100));
            right = std::max(right, MulDiv(rowHeight, ArrowOf(movement).right, 100));
        }
        lanes.push_back({group, std::move(movements), left, right});
    };
    if (!node.IsIntersection()) {
        for (int lane = node.GetLinkMainLanesNumber(mVolDiagramApproach.mApproachId, false);
             lane > 0; --lane)
            add(LN_THRU, {LN_THRU});
        return lanes;
    }
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
        if (const TSLaneGroup* group = mVolDiagramApproach.GetLG(movement))
            for (int lane = 0; lane < group->mLaneGroupLanesNumber; ++lane)
                add(movement, ServedMovements(mVolDiagramApproach, movement, lane));
    return lanes;
}

void TVolDiagram::DrawLanes(SIM_Scene& scene, SceneRef layer) const {
    const int width = MulDiv(rowHeight, std::abs(mVolDiagramScaleDr), 15000);
    int across = 0;
    for (const DrawnLane& lane : Lanes()) {
        across += lane.left;
        const auto place = [&](Percent p) {
            return At(MulDiv(2 * ArrowLength(), p.u, 100), across + MulDiv(rowHeight, p.v, 100));
        };
        for (const int movement : lane.movements)
            for (const auto& stroke : std::span(ArrowOf(movement).strokes)
                                          .first(static_cast<std::size_t>(ArrowOf(movement).count)))
                scene.AddLine(layer, LayerColour, width, place(stroke[0]), place(stroke[1]));
        across += lane.right;
    }
}

// ---- rows ----

void TVolDiagram::DrawRow(SIM_Scene& scene, SceneRef layer, SceneRef style, int movement) const {
    constexpr int toTheRight = 32, toTheLeft = 34; // of the anchor, on the text's middle line
    const int middle = mDirVolDiagramHeight[movement] + rowHeight / 2;
    int angle = ModCycle(90 - LineAngleDeg(mVolDiagramLineInfo), 360);
    const bool turned = angle >= 91 && angle <= 269; // would stand on its head
    if (turned) angle -= 180;
    if (const std::string text = RowText(movement); !text.empty())
        scene.AddText(layer, style, LayerColour, At(ArrowLength() + rowHeight / 10, middle), angle,
                      text, MulDiv(rowHeight, std::abs(mVolDiagramScaleDr) * 11, 10000),
                      turned ? toTheRight : toTheLeft, NoColour);
    if (Type() == ttSpeed) return;
    std::array<PointInfo, 13> points;
    const std::span<const Percent> outline = Outline(movement);
    const int side = movement > LN_THRU ? -1 : 1;
    std::ranges::transform(outline, points.begin(), [&](Percent p) {
        return At(MulDiv(ArrowLength(), p.u, 100), middle + MulDiv(rowHeight, side * p.v, 100));
    });
    scene.AddPolygon(layer, LayerColour, points, static_cast<int>(outline.size()));
}

bool TVolDiagram::IsEmpty() const {
    return std::ranges::all_of(mDirVolDiagramHeight, [](int height) { return height == kNoRow; });
}

void TVolDiagram::DrawVolDiagram(SIM_Scene& scene, SceneRef layer, bool background,
                                 SceneRef backgroundLayer, SceneRef style) const {
    if (!IsShown() || IsEmpty()) return;
    if (background)
        scene.AddBackgroundPolygon(backgroundLayer, LayerColour,
                                   GetVolDiagramPolygon(mVolDiagramLineInfo, mVolDiagramOffsetDr),
                                   4);
    if (Type() == ttLanes) {
        DrawLanes(scene, layer);
    } else {
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
            if (mDirVolDiagramHeight[movement] != kNoRow) DrawRow(scene, layer, style, movement);
    }
    if (mVolDiagramApproach.bvolDiagMoved)
        scene.AddLine(
            layer, LayerColour, MulDiv(rowHeight, std::abs(mVolDiagramScaleDr), 15000),
            StationToPoint(mVolDiagramLineInfo, {0, 0}),
            StationToPoint(mVolDiagramLineInfo, {mVolDiagramSetBackDr, mVolDiagramOffsetDr}));
}

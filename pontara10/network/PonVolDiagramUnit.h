#pragma once
#include "MapLabels.h"
#include "PonApproachsUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNetworkTerrain.h"
#include <array>

// The small diagram beside an approach: for each movement a row with its arrow and a value chosen
// by the network's `mMapDiagramType`, or the arrows of its lanes.
//
//       base line ------------------------------> stop bar
//                      12  <-\   row 0
//                     480  <--   row 1
//                      35  <-/   row 2
//
// u runs along the line, v across it to the right; a negative scale lets u run against the traffic.
// Lengths are world units.
class TVolDiagram : public IVolDiagram {
public:
    // The drawn network may end before the approach does.
    using Map = std::weak_ptr<SIM_NetworkTerrain* const>;
    TVolDiagram(TSApproach& approach, Map map)
        : mVolDiagramApproach(approach), map(std::move(map)) {}

    void Assign(const IVolDiagram& source) override;
    void FindSpaceAndScale() override;

    TSApproach& GetApp() const { return mVolDiagramApproach; }
    bool IsShown() const; // whether the approach gets a diagram of the present type
    void SetVolDiagramPosition(const LineInfo& line, bool is_switched);
    int GetVolDiagramOffsetDr(bool is_switched) const {
        return is_switched ? -mMapDiagramHeight : 0;
    }
    void DrawVolDiagram(SIM_Scene& scene, SceneRef layer, bool background, SceneRef backgroundLayer,
                        SceneRef style) const;

    bool HitTest(const PointInfo& point, DirectionEnum& movement) const;
    std::array<PointInfo, 4> GetVolDiagramPolygon(const LineInfo& line, int offset) const;
    void ShowHotSpot(DirectionEnum movement, WorldInfo world) const; // twice restores the picture
    std::string RowText(int movement) const; // the value of a row (PonVolDiagramUnit_Values.cpp)

    LineInfo mVolDiagramLineInfo;
    int32_t mVolDiagramOffsetDr = 0;    // of the first edge from the base line
    int32_t mVolDiagramScaleDr = -1000; // thousandths
    int32_t mVolDiagramSetBackDr = 0;   // where the diagram starts along the base line
    static constexpr int kNoRow = -9999;
    IndexedArray<int32_t, 1, 6> mDirVolDiagramHeight{kNoRow, kNoRow, kNoRow, kNoRow,
                                                     kNoRow, kNoRow}; // the rows' first edges

private:
    struct DrawnLane {
        int group; // the movement that the lane belongs to
        std::vector<int> movements;
        int left, right; // the widths that its arrows need
    };

    TSNetwork& Net() const { return static_cast<TSNetwork&>(mVolDiagramApproach.GetApproachNet()); }
    eTextType Type() const { return static_cast<eTextType>(Net().mMapDiagramType); }
    int ArrowLength() const { return rowHeight * 3 / 4; }
    int TextWidth(std::size_t characters) const {
        return MulDiv(static_cast<int>(characters) * rowHeight, 6, 10);
    }
    bool IsEmpty() const;
    bool HasRow(int movement) const;
    bool HasOwnPhases(int movement) const;
    std::vector<DrawnLane> Lanes() const;
    void LayOut(int sizeOfRows);
    int RowEnd(int movement) const; // where the next row begins
    bool SaysAnything() const;
    int LongestText() const; // characters

    PointInfo At(const LineInfo& line, int offset, int u, int v) const;
    PointInfo At(int u, int v) const { return At(mVolDiagramLineInfo, mVolDiagramOffsetDr, u, v); }
    void DrawLanes(SIM_Scene& scene, SceneRef layer) const;
    void DrawRow(SIM_Scene& scene, SceneRef layer, SceneRef style, int movement) const;

    // Values
    std::string AnalysedText(const TSLaneGroup& group) const;
    std::string SpeedText(int row) const;
    std::string GreenText(const TSLaneGroup& group) const;
    std::string PhaseText(const TSLaneGroup& group) const;
    std::string RatioText(TSLaneGroup& group) const;
    std::string DelayText(TSLaneGroup& group) const;

    TSApproach& mVolDiagramApproach;
    Map map;
    int rowHeight = 400;
};

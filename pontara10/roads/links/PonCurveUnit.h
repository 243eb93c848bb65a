#pragma once
#include "PonLinkUnit.h"

// A link along third-degree Bezier curves instead of lines.
//
// The draft curve runs from node to node along the left edge, the link curve from where the other
// direction stops to this one's stop bar. Three bases of stations meet here: along the curve
// itself, along the draft from the upstream end, and the distances of lanes from the link entry.
class TCurvedLink : public TLink {
public:
    TCurvedLink(TNode& node, int approach) : TLink(node, approach, true) {}

    void SetMedian3() override;
    void SetCrosswalk() override;
    void CalcInternalDist() override;
    void MakeLinkPath() override;

    LineInfo GetLinkDraftEntryLine() const override {
        return LineBetween(mLeftCurbAtUpNode, mDraftBaseBezier[1]);
    }
    LineInfo GetLinkDraftExitLine() const override {
        return LineBetween(mDraftBaseBezier[2], mLeftCurbAtDownNode);
    }
    LineInfo GetLinkEntryLine() const override { return LineBetween(mLinkEntryPoint, mBezPts[1]); }
    LineInfo GetLinkExitLine() const override { return LineBetween(mBezPts[2], mLinkExitPoint); }
    LineInfo GetChordLine() const { return LineBetween(mLinkEntryPoint, mLinkExitPoint); }
    void GetLaneEntryLine(int lane, LineInfo& line) const override;
    void GetLaneExitLine(int lane, LineInfo& line) const override;
    LineInfo GetPointLineInfo(double t) const override;
    LineInfo GetDiagramVector(bool upstream) const override;
    StationInfo maxCurveOffset() const override;

    void GetLinkLanePoint(int lane, double position, double distance,
                          PointInfo& point) const override;
    void FindPoint(double distance, int lane, double offset, int upCurve, PointInfoF& point,
                   PointInfoF& direction) const override;

    void AddLinkToScene(SIM_Scene& scene, bool back, int z) const override;
    void MakeLaneShape(SIM_Scene& scene, int lane, Colour colour) const override;

    Bez mBezPts{};          // 0 and 1 are written by the other direction
    Bez mDraftBaseBezier{}; // of the left edge, node to node

private:
    int CurveStation(int draftStation) const { return draftStation - mUpNodeToRTIDist; }
    // a station on the draft exit line as one along the draft
    int FromExitTangent(int station) const;
    void AppendStretch(std::vector<PointInfo>& row, StationInfo from, StationInfo to) const;
    void AddStretch(SIM_Scene& scene, int item, StationInfo from, StationInfo to) const;
    void AddCurvedDoubleLine(SIM_Scene& scene, StationInfo from, StationInfo to) const;
    void AddSurface(SIM_Scene& scene) const;
    void AddCurvedLaneLines(SIM_Scene& scene) const;
};

#include "PonCurveUnit.h"
#include "PonUnsignalUnit.h"

// ---- the curves ----

void TCurvedLink::SetMedian3() {
    TLink::SetMedian3();
    const PointInfo down = mOwnerTObject->mNodePoint, up = UpstreamNode()->mNodePoint;
    const auto handle = [](const PointInfo& point, const PointInfo& near, const PointInfo& far) {
        return PointInfo{MulChk(point.x, 10), MulChk(point.y, 10),
                         AddChk(MulChk(2, near.z), far.z) / 3};
    };
    const LineInfo in = LineBetween(handle(mLinkApproach->mBezierPoint1, down, up), down);
    const LineInfo out = LineBetween(up, handle(mLinkApproach->mBezierPoint2, up, down));
    mDraftBaseBezier = {StationToPoint(out, {0, LeftCurbOffset(true)}),
                        StationToPoint(out, {out.length, LeftCurbOffset(true)}),
                        StationToPoint(in, {0, LeftCurbOffset(false)}),
                        StationToPoint(in, {in.length, LeftCurbOffset(false)})};
    mLeftCurbAtUpNode = mDraftBaseBezier[0];
    mLeftCurbAtDownNode = mDraftBaseBezier[3];
}

void TCurvedLink::SetCrosswalk() {
    TLink::SetCrosswalk();
    const int setback = mDownRTIToNodeDist; // the handles stay the user's
    const LineInfo back = LineBetween(mDraftBaseBezier[3], mDraftBaseBezier[2]);
    mBezPts[3] = StationToPoint(back, {setback, 0});
    mBezPts[2] = StationToPoint(back, {back.length, 0});

    const auto log = [this](const std::string& text) {
        Terrain().GetNet().Host().Log("Set Geometry", text);
    };
    TLink* reverse = GetReverseLink();
    if (!reverse)
        return log("Approach " + std::to_string(mLinkApproachId) + " of node " +
                   std::to_string(mLinkNodeId) + " has no reverse link");
    if (!reverse->isCurved)
        return log("Approach " + std::to_string(reverse->mLinkApproachId) + " of node " +
                   std::to_string(reverse->mLinkNodeId) + " is not a curved link");
    auto& other = static_cast<TCurvedLink&>(*reverse);
    const LineInfo out = LineBetween(other.mDraftBaseBezier[0], other.mDraftBaseBezier[1]);
    other.mBezPts[0] = StationToPoint(out, {setback, 0});
    other.mBezPts[0].z = out.z1;
    other.mBezPts[1] = StationToPoint(out, {out.length, 0});
}

void TCurvedLink::CalcInternalDist() {
    mLinkLength = AddChk(AddChk(BezierLength(mBezPts), mUpNodeToRTIDist - mNodeToLinkEntry),
                         mDownRTIToNodeDist - mLinkExitToNode);
    mInputLinkLength =
        MulChk(mLinkApproach->InputApproachLinkDistance(), 10) - mLinkExitToNode - mNodeToLinkEntry;
}

void TCurvedLink::MakeLinkPath() {
    const LineInfo in = GetLinkDraftEntryLine(), out = GetLinkDraftExitLine();
    mLinkEntryPoint = StationToPoint(in, {mNodeToLinkEntry, 0});
    mLinkEntryPoint.z = in.z1;
    mLinkExitPoint = StationToPoint(out, {out.length - mLinkExitToNode, 0});
    mLinkExitPoint.z = out.z2;
    const LineInfo chord = GetChordLine();
    for (PointInfo& point : mBezPts) point = StationToPoint(chord, PointToStation(chord, point));
}

int TCurvedLink::FromExitTangent(int station) const {
    return station + mLinkLength + mNodeToLinkEntry + mLinkExitToNode -
           GetLinkDraftExitLine().length;
}

// ---- lines and points ----

void TCurvedLink::GetLaneEntryLine(int lane, LineInfo& line) const {
    if (!HasLane(lane)) return;
    line = GetLinkEntryLine();
    OffsetLine(line, mLanes[lane]->mOffset);
    line = LineBetween(mLanes[lane]->mLaneEntryPoint, line.p2);
}

void TCurvedLink::GetLaneExitLine(int lane, LineInfo& line) const {
    if (!HasLane(lane)) return;
    line = LineBetween(mBezPts[2], mLeftCurbAtDownNode);
    OffsetLine(line, mLanes[lane]->mOffset);
    line = LineBetween(line.p1, mLanes[lane]->mLaneExitPoint);
}

LineInfo TCurvedLink::GetPointLineInfo(double t) const {
    const int at = Round(BezierLength(mBezPts) * std::clamp(t, 0.0, 1.0));
    const PointInfo point = BezierPointAtDistance(at, mBezPts),
                    direction = BezierDirectionAtDistance(at, mBezPts);
    return LineBetween(point,
                       {point.x + direction.x, point.y + direction.y, point.z + direction.z});
}

StationInfo TCurvedLink::maxCurveOffset() const {
    const LineInfo chord = LineBetween(mLeftCurbAtDownNode, mLeftCurbAtUpNode);
    const int length = BezierLength(mBezPts);
    StationInfo least, most;
    for (int i = 1; i <= 20; ++i) {
        const StationInfo at =
            PointToStation(chord, BezierPointAtDistance(Round(length * i / 20.0), mBezPts));
        if (at.offset < least.offset) least = at;
        if (at.offset > most.offset) most = at;
    }
    return -least.offset < most.offset ? most : least;
}

LineInfo TCurvedLink::GetDiagramVector(bool upstream) const {
    const StationInfo& at = mOutlineSIs[upstream ? 2 : 5];
    const int station = CurveStation(at.station);
    return LineBetween(
        BezierStationToPoint(mBezPts, {station, at.offset}),
        BezierStationToPoint(mBezPts, {station + (upstream ? 100 : -100), at.offset}));
}

void TCurvedLink::GetLinkLanePoint(int lane, double position, double distance,
                                   PointInfo& point) const {
    if (!HasLane(lane)) return;
    const TLane& on = *mLanes[lane];
    const int station = CurveStation(StretchedStation(distance) + mNodeToLinkEntry);
    point =
        BezierStationToPoint(mBezPts, {station, Round(on.mWidth * (position - 0.5)) + on.mOffset});
    if (station < 0) point.z = on.mLaneEntryPoint.z;
    if (distance > mInputLinkLength) point.z = on.mLaneExitPoint.z;
}

void TCurvedLink::FindPoint(double distance, int lane, double offset, int upCurve,
                            PointInfoF& point, PointInfoF& direction) const {
    if (!HasLane(lane)) return;
    const TLane& on = *mLanes[lane];
    if (upCurve >= 0 && on.mLaneEntryNodePaths[upCurve] &&
        distance < -on.mLaneEntryNodePaths[upCurve]->mNodePathExitToLaneEntry)
        return on.mLaneEntryNodePaths[upCurve]->GetCurveUpPoint(distance, point, direction);
    double station = distance;
    if (mLinkLength != mInputLinkLength && mInputLinkLength > 0)
        station = distance * mLinkLength / mInputLinkLength;
    station += mNodeToLinkEntry - mUpNodeToRTIDist;
    BezierStationToPointF(mBezPts, {station, on.mWidth * offset + on.mOffset}, point);
    direction = BezierDirectionAtDistanceF(mBezPts, station);
}

// ---- scene ----

void TCurvedLink::AppendStretch(std::vector<PointInfo>& row, StationInfo from,
                                StationInfo to) const {
    from.station = CurveStation(from.station);
    to.station = CurveStation(to.station);
    std::array<PointInfo, 64> points{};
    int count = 0;
    AddBezierStretchPoints(points, count, mBezPts, from, to);
    row.insert(row.end(), points.begin(), points.begin() + count);
}

void TCurvedLink::AddStretch(SIM_Scene& scene, int item, StationInfo from, StationInfo to) const {
    std::vector<PointInfo> line;
    AppendStretch(line, from, to);
    if (line.size() >= 2)
        scene.AddPolyline(Terrain().mLayers[item], LayerColour, line, static_cast<int>(line.size()),
                          Terrain().settings.sizes[item], false);
}

void TCurvedLink::AddLinkToScene(SIM_Scene& scene, bool back, int z) const {
    if (z != mLinkElevation) return;
    const SIM_NetworkTerrain& terrain = Terrain();
    if (mLinkLanesNumberAtExit == 0) {
        const TLink* reverse = GetReverseLink();
        if (!reverse || reverse->mLinkLanesNumberAtExit > 0 || mLinkNodeId > reverse->mLinkNodeId)
            return;
        scene.AddBezier(terrain.mLayers[back ? miTraveledWay : miCenterLine], LayerColour,
                        back ? terrain.GetNet().DefWidth * 7 : terrain.settings.sizes[miCenterLine],
                        mBezPts);
        return;
    }
    if (back) {
        AddSurface(scene);
        JoinSurfaces(scene);
        return;
    }
    if (!HasRoomForMarkings()) return;
    const auto& outline = mOutlineSIs;
    const auto& left = mLeftSideSIs;
    if (mRightStorageLanesNum > 0) {
        AddStretch(scene, miCurbLine, outline[2], outline[3]);
        AddStretch(scene, miCurbLine, outline[3], outline[4]);
        AddStretch(scene, miCurbLine, outline[4], outline[5]);
    } else {
        AddStretch(scene, miCurbLine, outline[2], outline[5]);
    }
    const bool bay = mLeftStorageLanesNum > 0;
    if (mLinkApproach->TWLTL > 0) {
        if (bay) AddCurvedDoubleLine(scene, left[1], left[0]);
        AddCurvedDoubleLine(scene, left[3], left[bay ? 2 : 0]);
    } else if (bay) {
        AddStretch(scene, miCenterLine, left[3], left[2]);
        AddStretch(scene, miCenterLine, left[2], left[1]);
        AddStretch(scene, miCenterLine, left[1], left[0]);
    } else {
        AddStretch(scene, miCenterLine, left[3], left[0]);
    }
    AddCurvedLaneLines(scene);
}

// The surface between the outline and the left edge, as a strip of triangles.
void TCurvedLink::AddSurface(SIM_Scene& scene) const {
    std::vector<PointInfo> outline, inner;
    const int edge = mLeftSideSIs[3].offset;
    for (int i = 0; i < 12; ++i) {
        const StationInfo from = mOutlineSIs[i], to = mOutlineSIs[(i + 1) % 12];
        AppendStretch(outline, from, to);
        AppendStretch(inner, {from.station, edge}, {to.station, edge});
    }
    const SceneRef layer = Terrain().mLayers[miTraveledWay];
    const auto add = [&](const PointInfo& a, const PointInfo& b, const PointInfo& c) {
        if (a == b || b == c || a == c) return;
        const std::array<PointInfo, 3> triangle{a, b, c};
        scene.AddPolygon(layer, LayerColour, triangle, 3);
    };
    for (std::size_t k = 0; k + 1 < std::min(outline.size(), inner.size()); ++k) {
        add(outline[k], outline[k + 1], inner[k]);
        add(outline[k + 1], inner[k + 1], inner[k]);
    }
    if (mLeftStorageLanesNum == 0) return;
    std::vector<PointInfo> seam; // the bay's triangles do not meet the others corner to corner
    AppendStretch(seam, {mLeftSideSIs[2].station, edge}, {mLeftSideSIs[0].station, edge});
    scene.AddPolyline(layer, LayerColour, seam, static_cast<int>(seam.size()), SeamWidth(), false);
}

void TCurvedLink::AddCurvedDoubleLine(SIM_Scene& scene, StationInfo from, StationInfo to) const {
    const UnitDependentSizes& dash = Terrain().Sizes();
    const int apart = 5 * Terrain().adjust;
    AddStretch(scene, miCenterLine, {from.station, from.offset + apart},
               {to.station, to.offset + apart});
    const double length = to.station - from.station;
    const auto at = [&](int station) {
        const double part = length == 0 ? 0 : (station - from.station) / length;
        return StationInfo{station, from.offset + Round((to.offset - from.offset) * part) - apart};
    };
    for (int p = from.station; p < to.station - dash.LaneDashLength / 2; p += dash.LaneDashPeriod)
        AddStretch(scene, miCenterLine, at(p), at(std::min(p + dash.LaneDashLength, to.station)));
}

void TCurvedLink::AddCurvedLaneLines(SIM_Scene& scene) const {
    const UnitDependentSizes& dash = Terrain().Sizes();
    const int end = mNodeToLinkEntry + mLinkLength; // of the link, along the draft
    const auto bayStart = [&](int storage, int taper) {
        if (storage + taper < mLinkLength) return end - storage;
        return mNodeToLinkEntry + (taper < mLinkLength ? taper : mLinkLength / 2);
    };
    const bool solidBehindBar = mOwnerTObject->mTCNode->IsIntersection();
    const int lastMain = mLeftStorageLanesNum + mLinkMainLanesNumber - 1;
    const int underBar = Terrain().settings.sizes[miStopBars] / 2;
    int offset = 0, upstream = 0;
    for (int lane = 0; lane < mLinkLanesNumberAtExit - 1; ++lane) {
        offset += mLanes[lane]->mWidth;
        const auto along = [&](int from, int to) {
            AddStretch(scene, miLaneDividers, {from, offset}, {to, offset});
        };
        const int stop = FromExitTangent(GetLaneStopStations(lane, upstream)) - underBar;
        if (lane < mLeftStorageLanesNum) {
            along(bayStart(mLanes[lane]->mLaneStorageLength, mLanes[lane]->mTaper), stop);
        } else if (lane >= lastMain) {
            along(bayStart(mLanes[lane + 1]->mLaneStorageLength, mLinkApproach->mTaper[1] * 10),
                  stop);
        } else {
            int dashes = stop;
            if (solidBehindBar) {
                dashes = dash.SolidLaneLineLength < mLinkLength ? end - dash.SolidLaneLineLength
                                                                : upstream;
                along(dashes, stop);
            }
            for (int at = dashes - dash.LaneDashPeriod; at >= upstream; at -= dash.LaneDashPeriod)
                along(at, at + dash.LaneDashLength);
        }
    }
}

void TCurvedLink::MakeLaneShape(SIM_Scene& scene, int lane, Colour colour) const {
    const TLane& on = *mLanes[lane];
    const LineInfo stop = LineBetween(mOutlinePnts[8], mOutlinePnts[7]),
                   entry = LineBetween(mOutlinePnts[11], mOutlinePnts[0]);
    const LineInfo draftExit = GetLinkDraftExitLine(), draftEntry = GetLinkDraftEntryLine();
    StationInfo atStop[2], atEntry[2];
    for (const int side : {0, 1}) {
        const int offset = on.mOffset + (side == 0 ? -(on.mWidth / 2) : on.mWidth / 2);
        LineInfo out = LineBetween(mBezPts[2], mLeftCurbAtDownNode),
                 in = LineBetween(mLeftCurbAtUpNode, mBezPts[1]);
        OffsetLine(out, offset);
        OffsetLine(in, offset);
        PointInfo corner = out.p2;
        LineIntersection(out, stop, corner);
        atStop[side] = PointToStation(draftExit, corner);
        atStop[side].station = FromExitTangent(atStop[side].station);
        if (on.mLaneStorageLength > 0) {
            corner = StationToPoint(
                out,
                {out.length - mLinkExitToNode - std::min(on.mLaneStorageLength, mLinkLength), 0});
            atEntry[side] = PointToStation(draftExit, corner);
            atEntry[side].station = FromExitTangent(atEntry[side].station);
        } else {
            corner = in.p1;
            LineIntersection(in, entry, corner);
            atEntry[side] = PointToStation(draftEntry, corner);
        }
    }
    std::vector<PointInfo> ring;
    AppendStretch(ring, atStop[0], atEntry[0]);
    AppendStretch(ring, atEntry[0], atEntry[1]);
    AppendStretch(ring, atEntry[1], atStop[1]);
    AppendStretch(ring, atStop[1], atStop[0]);
    AddPolygonAsTriangles(scene, ring, {}, colour);
}

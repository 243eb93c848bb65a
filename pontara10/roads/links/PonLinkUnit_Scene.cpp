// What a link adds to a scene: surface, curbs, lane lines, markings, stop bars, names, signs.
#include "PonGrapHelpUnit.h"
#include "PonUnsignalUnit.h"
#include <numbers>
#include <tuple>

namespace {

// Arrows on the pavement in percent of the lane's width: x across from the left edge, y along
// towards the stop bar.
using Glyph = std::span<const PointInfo2D>;
constexpr PointInfo2D kThrough[] = {{50, 100}, {66, 67}, {55, 69}, {55, 0},
                                    {45, 0},   {45, 69}, {34, 67}};
constexpr PointInfo2D kLeft[] = {{45, 0},  {45, 30}, {39, 40}, {27, 44}, {26, 34}, {4, 58},
                                 {38, 62}, {31, 53}, {50, 46}, {55, 36}, {55, 0}};
constexpr PointInfo2D kSecondLeft[] = {{45, 0},  {45, 17}, {40, 19}, {29, 14}, {35, 6}, {3, 7},
                                       {23, 35}, {25, 23}, {42, 31}, {55, 25}, {55, 0}};
constexpr PointInfo2D kUTurn[] = {{45, 0},  {45, 23}, {35, 26}, {28, 25}, {27, 22},
                                  {35, 22}, {17, 2},  {11, 29}, {19, 25}, {21, 31},
                                  {34, 34}, {51, 31}, {55, 24}, {55, 0}};

constexpr Colour kSignRed = 0x0014B2, kWhite = 0xFFFFFF;

PointInfo Raised(PointInfo point, int by) {
    point.z += by;
    return point;
}

LineInfo Moved(LineInfo line, int offset) {
    OffsetLine(line, offset);
    return line;
}

} // namespace

void TLink::AddLinkToScene(SIM_Scene& scene, bool back, int z) const {
    if (z != mLinkElevation) return;
    const SIM_NetworkTerrain& terrain = Terrain();
    const auto& layers = terrain.mLayers;
    const auto& sizes = terrain.settings.sizes;
    if (mLinkLanesNumberAtExit == 0) {
        // A street without lanes in either direction is a line, drawn once.
        const TLink* reverse = GetReverseLink();
        if (!reverse || reverse->mLinkLanesNumberAtExit > 0 || mLinkNodeId > reverse->mLinkNodeId)
            return;
        const LineInfo draft = GetLinkDraftExitLine();
        const eMapItem item = back ? miTraveledWay : miCenterLine;
        scene.AddLine(layers[item], LayerColour,
                      back ? terrain.GetNet().DefWidth * 15 : sizes[miCenterLine], draft.p1,
                      draft.p2);
        return;
    }
    const auto& p = mOutlinePnts;
    if (back) {
        AddPolygonAsTriangles(scene, std::span(p.items), layers[miTraveledWay]);
        JoinSurfaces(scene);
        return;
    }
    if (!HasRoomForMarkings()) return;
    const auto line = [&](eMapItem item, const PointInfo& from, const PointInfo& to) {
        scene.AddLine(layers[item], LayerColour, sizes[item], from, to);
    };
    if (mRightStorageLanesNum == 0) {
        line(miCurbLine, p[5], p[2]);
    } else {
        line(miCurbLine, p[3], p[2]);
        line(miCurbLine, p[4], p[3]);
        line(miCurbLine, p[5], p[4]);
    }
    const auto& left = mLeftSidePnts;
    if (mLinkApproach->TWLTL > 0) {
        if (mLeftStorageLanesNum > 0) AddDoubleLineToScene(scene, left[1], left[0]);
        AddDoubleLineToScene(scene, left[3], left[mLeftStorageLanesNum > 0 ? 2 : 0]);
    } else if (mLeftStorageLanesNum == 0) {
        line(miCenterLine, left[3], left[0]);
    } else {
        line(miCenterLine, left[1], left[0]);
        line(miCenterLine, left[2], left[1]);
        line(miCenterLine, left[3], left[2]);
    }
    AddLaneLines(scene);
}

int TLink::SeamWidth() const {
    return 20 * Terrain().adjust;
}

// Rounding may leave a gap to the surfaces of the nodes and of channelised turns.
void TLink::JoinSurfaces(SIM_Scene& scene) const {
    // The seams of channelised turns run close along a curb, which hides no more than half their
    // width.
    for (const auto& [a, b, width] : {std::tuple{8, 7, SeamWidth()},
                                      {11, 0, SeamWidth()},
                                      {6, 5, SeamWidth() / 2},
                                      {1, 2, SeamWidth() / 2}}) {
        const LineInfo seam = LineBetween(mOutlinePnts[a], mOutlinePnts[b]);
        if (seam.length > width) // its round ends stay between the curbs
            scene.AddLine(Terrain().mLayers[miTraveledWay], LayerColour, width,
                          StationToPoint(seam, {width / 2, 0}),
                          StationToPoint(seam, {seam.length - width / 2, 0}));
    }
}

// A broken line of some fifteen miles is drawn solid: a node that has strayed would cost millions
// of dashes.
static bool IsTooLongForDashes(int length, const UnitDependentSizes& dash) {
    constexpr int kMostDashes = 2000;
    return length / dash.LaneDashPeriod > kMostDashes;
}

void TLink::AddLaneLines(SIM_Scene& scene) const {
    const UnitDependentSizes& dash = Terrain().Sizes();
    const int length = GetLinkDraftExitLine().length;
    // the right edge of a lane between two stations of the draft line
    const auto along = [&](int lane, int from, int to) {
        PointInfo a{}, b{};
        GetLinkLanePoint(lane, 1, from - mNodeToLinkEntry, a);
        GetLinkLanePoint(lane, 1, to - mNodeToLinkEntry, b);
        scene.AddLine(Terrain().mLayers[miLaneDividers], LayerColour,
                      Terrain().settings.sizes[miLaneDividers], a, b);
    };
    const auto bayStart = [&](int side, int storage) {
        const int taper = mLinkApproach->mTaper[side] * 10;
        if (storage + taper < mLinkLength) return length - mLinkExitToNode - storage;
        return mNodeToLinkEntry + (taper < mLinkLength ? taper : mLinkLength / 2);
    };
    int upstream = 0;
    // lines end there, so that nothing looks out before it
    const int underBar = Terrain().settings.sizes[miStopBars] / 2;
    const auto stopOf = [&](int lane) { return GetLaneStopStations(lane, upstream) - underBar; };
    for (int lane = 0; lane < mLeftStorageLanesNum; ++lane)
        along(lane, stopOf(lane), bayStart(0, mLanes[lane]->mLaneStorageLength));

    const int lastMain = mLeftStorageLanesNum + mLinkMainLanesNumber - 1;
    const bool solidBehindBar = mOwnerTObject->mTCNode->IsIntersection();
    for (int lane = mLeftStorageLanesNum; lane < lastMain; ++lane) {
        const int stop = stopOf(lane);
        if (IsTooLongForDashes(length, dash)) {
            along(lane, stop, upstream);
            continue;
        }
        int dashes = stop;
        if (solidBehindBar) {
            dashes = stop - upstream > dash.SolidLaneLineLength
                         ? length - mLinkExitToNode - dash.SolidLaneLineLength
                         : upstream;
            along(lane, stop, dashes);
        }
        for (int at = dashes - dash.LaneDashPeriod; at >= upstream; at -= dash.LaneDashPeriod)
            along(lane, at, at + dash.LaneDashLength);
    }
    for (int lane = std::max(lastMain, 0); lane < mLinkLanesNumberAtExit - 1; ++lane)
        along(lane, stopOf(lane), bayStart(1, mLanes[lane + 1]->mLaneStorageLength));
}

void TLink::AddDoubleLineToScene(SIM_Scene& scene, const PointInfo& from,
                                 const PointInfo& to) const {
    const SceneRef layer = Terrain().mLayers[miCenterLine];
    const int width = Terrain().settings.sizes[miCenterLine], apart = 5 * Terrain().adjust;
    const UnitDependentSizes& dash = Terrain().Sizes();
    const LineInfo solid = Moved(LineBetween(from, to), apart),
                   broken = Moved(LineBetween(from, to), -apart);
    scene.AddLine(layer, LayerColour, width, solid.p1, solid.p2);
    if (IsTooLongForDashes(broken.length, dash)) {
        scene.AddLine(layer, LayerColour, width, broken.p1, broken.p2);
        return;
    }
    for (int at = 0; at < broken.length - dash.LaneDashLength / 2; at += dash.LaneDashPeriod)
        scene.AddLine(
            layer, LayerColour, width, StationToPoint(broken, {at, 0}),
            StationToPoint(broken, {std::min(at + dash.LaneDashLength, broken.length), 0}));
}

void TLink::AddLinkDetailsToScene(SIM_Scene& scene, bool back, int z) {
    const TLink* reverse = GetReverseLink();
    if (!reverse) return;
    SIM_NetworkTerrain& terrain = Terrain();
    const auto& visible = terrain.settings.visible;
    const TNode &node = *mOwnerTObject, &upstream = *reverse->mOwnerTObject;
    if (z == mLinkElevation) {
        AddRTIslandToScene(scene, back);
        // The island before this street's entry shows even when the street that turns there is
        // hidden.
        const TLink* turning =
            reverse->mReverseLinkHasIncomingRTI
                ? upstream.GetLink(upstream.FindNeighborLinkId(reverse->mLinkApproachId, SIM_LEFT))
                : nullptr;
        if (turning && turning->mLinkApproach->GetApproachFlag(AF_HIDE_LINK))
            turning->AddRTIslandToScene(scene, back);
    }
    if (back) return;
    if (z == node.mNodeElevation && mLinkLanesNumberAtExit > 0 && node.kind != DrawnKind::Circle)
        AddFreeLeftCurb(scene);
    if (z == mLinkElevation) {
        if (ShowsName(z)) AddStreetNameToScene(scene);
        if (terrain.hooks) terrain.hooks->DrawVolumeDiagram(*this, scene);
    }
    if (z == mLinkElevation && HasRoomForMarkings()) {
        const TCNode& stored = *node.mTCNode;
        if (visible[miDetectors])
            for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane)
                for (int i = 0; i < mLanes[lane]->mLDI.mDetectorsNumber; ++i) {
                    const DetectorRecord& detector = mLanes[lane]->mLDI.mDetectors[i];
                    LineInfo line;
                    if (GetDetectorLine(lane, detector.mDetectorPosition, detector.mDetectorSize,
                                        line))
                        AddDetectorToScene(scene, mLanes[lane]->mWidth, line);
                }
        if (mLinkApproach->TWLTL == 0 && stored.IsIntersectionOrBend() &&
            mLinkLanesNumberAtExit > 0 && reverse->mLinkLanesNumberAtExit > 0)
            scene.AddLine(terrain.mLayers[miCenterLine], LayerColour,
                          terrain.settings.sizes[miCenterLine], reverse->mOutlinePnts[11],
                          mOutlinePnts[8]);
        const bool stops = node.kind == DrawnKind::Signalised ||
                           mLinkApproach->mApproachUnsigType != UNSIGNAL_FREE;
        if (stored.IsIntersection() && visible[miStopBars] && stops && mLinkLanesNumberAtExit > 0)
            AddStopBars(scene);
        if (visible[miLaneMarkings] && stored.IsIntersectionOrBend())
            for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane)
                AddLaneArrowsToScene(scene, lane);
    }
    if (!visible[miIntersectionPaths]) return;
    if (z == upstream.mNodeElevation)
        for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane)
            for (int i = 0; i < mLanes[lane]->mLaneEntryCurvesNumber; ++i)
                mLanes[lane]->mLaneEntryNodePaths[i]->AddLaneCurveToScene(terrain, scene, z);
    if (z == node.mNodeElevation)
        scene.AddLine(terrain.mLayers[miIntersectionPaths], LayerColour, 0, mPedestrianPnts[0],
                      mPedestrianPnts[1]);
}

// Where nobody crosses a left turn, a curb joins the two streets.
void TLink::AddFreeLeftCurb(SIM_Scene& scene) const {
    const int to = FreeLeftDestination();
    const TLink* departing = to > 0 ? mOwnerTObject->GetReverseLink(to) : nullptr;
    if (!departing) return;
    const LineInfo draft = GetLinkDraftExitLine();
    const LineInfo other = departing->GetLinkDraftEntryLine();
    const LineInfo in = Moved(draft, PointToStation(draft, mOutlinePnts[8]).offset);
    const LineInfo back = LineBetween(other.p2, other.p1);
    const LineInfo out = Moved(back, PointToStation(back, departing->mOutlinePnts[11]).offset);
    Bez curve{mOutlinePnts[8], {}, {}, departing->mOutlinePnts[11]};
    MakeJoiningBezier(curve, in, out, Terrain().Sizes().TurnCurveSize / 3);
    scene.AddBezier(Terrain().mLayers[miCenterLine], LayerColour,
                    Terrain().settings.sizes[miCenterLine], curve);
}

void TLink::AddStopBars(SIM_Scene& scene) const {
    const SceneRef layer = Terrain().mLayers[miStopBars];
    const int size = Terrain().settings.sizes[miStopBars];
    const auto add = [&](std::array<PointInfo, 4> bar) {
        if (std::any_of(bar.begin(), bar.end(), [](const PointInfo& p) { return p.z != 0; }))
            for (PointInfo& point : bar) point.z += 2;
        AddPolygonAsTriangles(scene, bar, layer);
    };
    if (IsLevelLink()) {
        const LineInfo draft = GetLinkDraftExitLine();
        const auto upstreamOf = [&](const PointInfo& point) {
            const StationInfo at = PointToStation(draft, point);
            return StationToPoint(draft, {at.station - size, at.offset});
        };
        const PointInfo &right = mOutlinePnts[7], &left = mLeftSidePnts[0];
        add({right, upstreamOf(right), upstreamOf(left), left});
        return;
    }
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane) {
        if (mBuiltOutgoingRTIsland && LaneIsPorkchop(lane) &&
            (mLinkApproach->mRightChannelType != 4 ||
             mLanes[lane]->mLaneExitToRTICurveEntryDist > 0))
            continue;
        std::array<PointInfo, 4> bar{};
        GetLanePointFromExit(lane, 0, 1, bar[0]);
        GetLanePointFromExit(lane, size, 1, bar[1]);
        GetLanePointFromExit(lane, size, 0, bar[2]);
        GetLanePointFromExit(lane, 0, 0, bar[3]);
        add(bar);
    }
}

void TLink::AddLaneArrowsToScene(SIM_Scene& scene, int lane) const {
    const int width = mLanes[lane]->mWidth;
    LineInfo line;
    PointInfo crossing{};
    int toCurve = 0, entryToCurve = 0;
    GetLaneStopCrossing(lane, true, mBuiltOutgoingRTIsland && LaneIsPorkchop(lane), line, crossing,
                        toCurve, entryToCurve);
    StationInfo base = PointToStation(line, crossing);
    base.station -= width * 4 / 3;
    const auto add = [&](Glyph glyph, bool mirrored) {
        std::vector<PointInfo> points;
        for (const PointInfo2D& p : glyph)
            points.push_back(
                Raised(StationToPoint(
                           line, {base.station + MulDiv(p.y, width, 100),
                                  base.offset + MulDiv(mirrored ? 100 - p.x : p.x, width, 100)}),
                       1));
        if (mirrored) std::reverse(points.begin(), points.end());
        scene.AddPolygon(Terrain().mLayers[miLaneMarkings], LayerColour, points,
                         static_cast<int>(points.size()));
    };
    const TLane& on = *mLanes[lane];
    if (on.Serves(LN_THRU)) add(kThrough, false);
    if (on.Serves(LN_LEFT_TURN)) add(kLeft, false);
    if (on.Serves(LN_LEFT_TURN_2))
        add(kSecondLeft, false);
    else if (on.Serves(LN_U_TURN))
        add(kUTurn, false);
    if (on.Serves(LN_RIGHT_TURN)) add(kLeft, true);
    if (on.Serves(LN_RIGHT_TURN_2)) add(kSecondLeft, true);
}

void TLink::AddDetectorToScene(SIM_Scene& scene, int width, const LineInfo& line) const {
    const int half = Round(width * 0.17);
    const std::array<PointInfo, 4> box{
        StationToPoint(line, {0, half}), StationToPoint(line, {0, -half}),
        StationToPoint(line, {line.length, -half}), StationToPoint(line, {line.length, half})};
    scene.AddPolyline(Terrain().mLayers[miDetectors], LayerColour, box, 4, 0, true);
}

// ---- names and diagrams ----

bool TLink::ShowsName(int z) const {
    return z == mLinkElevation && Terrain().settings.visible[miStreetNames] && GetReverseLink() &&
           !mLinkApproach->GetApproachFlag(AF_HIDE_LINK) &&
           !mLinkApproach->GetApproachFlag(AF_HIDE_STREET_NAME);
}

bool TLink::FindNameCoords(double relStation, NamePlace& place) const {
    place.name = mLinkApproach->mApproachName;
    if (place.name.empty()) return false;
    // One direction of a street shows its name.
    const TLink* reverse = GetReverseLink();
    if (reverse) {
        const TCNode &up = *reverse->mOwnerTObject->mTCNode, &down = *mOwnerTObject->mTCNode;
        if (up.IsIntersectionOrBend() != down.IsIntersectionOrBend()) {
            if (up.IsIntersectionOrBend()) return false;
        } else if (up.mNodeId >= down.mNodeId) {
            return false;
        }
    }
    const bool given = relStation >= -0.5 && relStation <= 0.5;
    const double station = given ? relStation : mLinkApproach->mStreetNameRelStation;
    const bool over = mLinkApproach->mStreetNameOverLink != 0;
    const LineInfo line = GetPointLineInfo(station + 0.5);
    place.angle = ModCycle(-LineAngleDeg(line) - 90, 360);
    place.reversed = place.angle >= 91 && place.angle <= 269;
    if (place.reversed) place.angle -= 180;

    const int height = Terrain().settings.sizes[miStreetNames];
    const int own = mLinkExitRightCurbeOffset,
              others = reverse ? reverse->mLinkExitRightCurbeOffset : 0;
    const int curb = over == place.reversed ? others : own;
    int offset = over ? height + curb : -height - curb;
    if (place.reversed) offset = -offset;
    place.point = StationToPoint(line, {0, offset});
    const int boxHeight = Round(1.2 * height),
              halfWidth = Round(0.55 * height * static_cast<double>(place.name.size())) / 2;
    const int near = offset - boxHeight / 2;
    place.box = {StationToPoint(line, {halfWidth, near}),
                 StationToPoint(line, {halfWidth, near + boxHeight}),
                 StationToPoint(line, {-halfWidth, near + boxHeight}),
                 StationToPoint(line, {-halfWidth, near})};
    return true;
}

void TLink::AddStreetNameToScene(SIM_Scene& scene) {
    const SIM_NetworkTerrain& terrain = Terrain();
    NamePlace place;
    if (!FindNameCoords(-1, place)) return;
    if (terrain.settings.visible[miBackground])
        scene.AddBackgroundPolygon(terrain.mLayers[miBackground], LayerColour, place.box, 4);
    scene.AddText(terrain.mLayers[miStreetNames], terrain.mStreetNameTextStyle, LayerColour,
                  place.point, place.angle, place.name, terrain.settings.sizes[miStreetNames], 33,
                  NoColour);
}

LineInfo TLink::FindVolDiagramLineInfo(double relStation, bool& reversed) const {
    const TLink* reverse = GetReverseLink();
    const double t =
        1 -
        (relStation >= 0 && relStation <= 1 ? relStation : mLinkApproach->mVolDiagramRelStation);
    LineInfo line = GetPointLineInfo(t);
    const int angle = ModCycle(90 - LineAngleDeg(line), 360);
    reversed = angle >= 91 && angle <= 269;
    const int gap = Terrain().settings.sizes[miArrowDiagrams] / 4;
    const int far = reverse ? reverse->mLinkExitRightCurbeOffset : 0;
    OffsetLine(line, mLinkApproach->mVolDiagramSwitchPosition ? -far - gap
                                                              : gap + mLinkExitRightCurbeOffset);
    return line;
}

// ---- signs ----

namespace {

// Flat on the map; in a three-dimensional drawing upright on a pole.
class Sign {
public:
    Sign(SIM_Scene& drawing, const SIM_NetworkTerrain& map)
        : scene(drawing), terrain(map), upright(drawing.AsSceneFile() != nullptr) {}

    void Add(const PointInfo& at, const LineInfo& along, double scale, bool stop) const {
        PointInfo centre = at;
        if (upright) {
            centre = Raised(at, 100 * terrain.adjust);
            scene.AddLine(terrain.mLayers[miSignalPoles], LayerColour,
                          terrain.settings.sizes[miSignalPoles] / 2, at, centre);
        }
        const int size = terrain.Sizes().TurnCurveSize,
                  head = terrain.settings.sizes[miSignalHeads];
        if (stop) {
            Plate<8>(centre, along, upright ? head : Round(scale * 0.7 * size), 22, kSignRed);
        } else {
            Plate<3>(centre, along, upright ? head : Round(scale * 0.8 * size), 60, kSignRed);
            Plate<3>(centre, along, upright ? Round(0.75 * head) : Round(scale * 0.6 * size), 60,
                     kWhite);
        }
    }

private:
    template <int Corners>
    void Plate(const PointInfo& centre, const LineInfo& along, int radius, int firstAngle,
               Colour colour) const {
        std::array<PointInfo, Corners> points;
        const double length = std::max(along.length, 1), dx = along.delX / length,
                     dy = along.delY / length;
        for (int k = 0; k < Corners; ++k) {
            const double angle = (firstAngle + k * (360 / Corners)) * std::numbers::pi / 180;
            const double c = std::cos(angle) * radius, s = std::sin(angle) * radius;
            // Upright plates face the traffic: across the street and up.
            points[k] = upright ? PointInfo{centre.x + Round(s * dy), centre.y - Round(s * dx),
                                            centre.z + Round(c)}
                                : PointInfo{centre.x + Round(c * dx + s * dy),
                                            centre.y + Round(-s * dx + c * dy), centre.z};
        }
        scene.AddPolygon(terrain.mLayers[miBackground], colour, points, Corners);
    }

    SIM_Scene& scene;
    const SIM_NetworkTerrain& terrain;
    bool upright;
};

} // namespace

void TLink::DrawLinkSigns(SIM_Scene& scene) const {
    const SIM_NetworkTerrain& terrain = Terrain();
    const Sign sign(scene, terrain);
    const bool upright = scene.AsSceneFile() != nullptr;
    const int size = terrain.Sizes().TurnCurveSize,
              apart = upright ? terrain.settings.sizes[miSignalHeads] : size;
    const LineInfo draft = GetLinkDraftExitLine();
    const DrawnKind at = mOwnerTObject->kind;
    if (at == DrawnKind::Unsignalised || at == DrawnKind::Circle) {
        const StationInfo corner = PointToStation(draft, mRightJuncturePoint);
        StationInfo place{std::min(PointToStation(draft, mStopR).station, corner.station) - apart,
                          mLinkExitRightCurbeOffset + apart};
        if (mBuiltOutgoingRTIsland) {
            const int beside = upright ? apart : size / 2;
            place = {corner.station - beside, corner.offset + beside};
        }
        if (mLinkLanesNumberAtExit == 0) return;
        PointInfo point = StationToPoint(draft, place);
        point.z = mLinkExitPoint.z;
        if (mLinkApproach->mApproachUnsigType != UNSIGNAL_FREE)
            sign.Add(point, draft, mBuiltOutgoingRTIsland ? 0.6 : 1.0,
                     mLinkApproach->mApproachUnsigType == UNSIGNAL_STOP);
    }
    const int channel = mLinkApproach->mRightChannelType;
    if (!mBuiltOutgoingRTIsland || (channel != 1 && channel != 3)) return;
    const LineInfo radius = LineBetween(mRTRadiusCenterPoint, mRTOutFinishLeftPoint);
    PointInfo point = StationToPoint(radius, {mRTOutRightCurbRadius - apart, 0});
    point.z = mRTOutFinishLeftPoint.z;
    const PointInfo beside = StationToPoint(radius, {mRTOutRightCurbRadius - apart, 100});
    sign.Add(point, LineBetween(point, beside), 0.8, channel == 3);
}

// ---- shapes of lanes, for displays of the traffic ----

void TLink::MakeLaneShape(SIM_Scene& scene, int lane, Colour colour) const {
    const TLane& on = *mLanes[lane];
    const LineInfo axis = on.GetVector(), entry = LineBetween(mOutlinePnts[11], mOutlinePnts[0]);
    LineInfo stop = LineBetween(mOutlinePnts[8], mOutlinePnts[7]);
    if (stop.length == 0)
        stop = LineBetween(stop.p1, {stop.x1 + on.mWidth, stop.y1 + on.mWidth, stop.z1});
    std::array<PointInfo, 4> shape{};
    for (const int side : {0, 1}) {
        const LineInfo edge = Moved(axis, side == 0 ? -(on.mWidth / 2) : on.mWidth / 2);
        PointInfo &atStop = shape[side == 0 ? 0 : 3], &atEntry = shape[side == 0 ? 1 : 2];
        LineIntersection(edge, stop, atStop);
        if (on.mLaneStorageLength >= 1)
            atEntry = StationToPoint(edge, {mLinkLength - on.mLaneStorageLength, 0});
        else
            LineIntersection(edge, entry, atEntry);
    }
    scene.AddPolygon({}, colour, shape, 4);
}

void TLink::AddLaneSpanToScene(SIM_Scene& scene, int from, int to, Colour colour, int length,
                               int position) const {
    std::array<PointInfo, 4> shape{};
    const double down = mInputLinkLength - position, up = down - length;
    GetLinkLanePoint(from, 0, down, shape[0]);
    GetLinkLanePoint(from, 0, up, shape[1]);
    GetLinkLanePoint(to, 1, up, shape[2]);
    GetLinkLanePoint(to, 1, down, shape[3]);
    scene.AddPolygon({}, colour, shape, 4);
}

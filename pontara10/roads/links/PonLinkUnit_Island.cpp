// The roadway of a channelised right turn and the island between it and the street.
#include "PonUnsignalUnit.h"
#include <numbers>

namespace {

constexpr double kArcStep = std::numbers::pi / 18;

PointInfo OnArc(const PointInfo& centre, double angle, int radius, int z) {
    return {centre.x + Round(std::sin(angle) * radius), centre.y + Round(std::cos(angle) * radius),
            z};
}

} // namespace

LineInfo TLink::FindPorkchopCrossLine() const {
    PointInfo outer = StationToPoint(LineBetween(mRTRadiusCenterPoint, mRTOutFinishLeftPoint),
                                     {mRTOutRightCurbRadius, 0});
    outer.z = mRTOutFinishLeftPoint.z;
    return LineBetween(outer, mRTOutFinishLeftPoint);
}

LineInfo TLink::GetPorkchopLaneExitLine(int lane) const {
    const LineInfo across = FindPorkchopCrossLine();
    const int width = mLanes[lane]->mWidth;
    const int station = width / 2 + width * (mLinkLanesNumberAtExit - 1 - lane);
    return LineBetween(StationToPoint(across, {station, 0}),
                       StationToPoint(across, {station, 100}));
}

void TLink::AddRTIslandToScene(SIM_Scene& scene, bool back) const {
    if (!mBuiltOutgoingRTIsland) return;
    if (back) return AddRTIslandSurfaceToScene(scene);
    const SIM_NetworkTerrain& terrain = Terrain();
    const SceneRef curb = terrain.mLayers[miCurbLine];
    const int width = terrain.settings.sizes[miCurbLine];
    const PointInfo& centre = mRTRadiusCenterPoint;
    // Arcs of a scene run counter-clockwise, the roadway clockwise.
    scene.AddArc(curb, LayerColour, width, mRTOutRightCurbRadius, centre, mRTOutFinishRightPoint,
                 mRTOutStartRightPoint);
    scene.AddLine(curb, LayerColour, width, mRTOutRoadJuncturePoint, mRTOutStartLeftPoint);
    scene.AddLine(curb, LayerColour, width, mRTOutFinishLeftPoint, mRTOutRoadJuncturePoint);
    scene.AddArc(curb, LayerColour, width, mRTOutLeftCurbRadius, centre, mRTOutFinishLeftPoint,
                 mRTOutStartLeftPoint);

    const TCLaneGroup* group = mLinkApproach->GetLaneGroup(mLinkApproach->FindRightestDirection());
    for (int k = 1; k < mRTIslandLanesNumber && group; ++k) {
        const int radius = mRTOutRightCurbRadius + k * group->mLaneWidth * 10;
        const auto scaled = [&](const PointInfo& point) {
            return PointInfo{centre.x + MulDiv(point.x - centre.x, radius, mRTOutRightCurbRadius),
                             centre.y + MulDiv(point.y - centre.y, radius, mRTOutRightCurbRadius),
                             point.z};
        };
        scene.AddArc(terrain.mLayers[miLaneDividers], LayerColour,
                     terrain.settings.sizes[miLaneDividers], radius, centre,
                     scaled(mRTOutFinishRightPoint), scaled(mRTOutStartRightPoint));
    }
}

void TLink::AddRTIslandSurfaceToScene(SIM_Scene& scene) const {
    if (mPorkchopEndAngle == mPorkchopStartAngle) return;
    const SIM_NetworkTerrain& terrain = Terrain();
    const PointInfo& centre = mRTRadiusCenterPoint;
    const double middleEnd = mPorkchopMiddleStartAngle + mPorkchopAngleStretch;
    const auto triangle = [&](eMapItem item, const PointInfo& a, const PointInfo& b,
                              const PointInfo& c) {
        const std::array<PointInfo, 3> points{a, b, c};
        scene.AddPolygon(terrain.mLayers[item], LayerColour, points, 3);
    };

    // Two rows of points along the middle part: the island's edge and the outer curb
    std::vector<PointInfo> island{mRTOutStartLeftPoint}, outer;
    for (int k = 0; k < 36 && k * kArcStep < mPorkchopAngleStretch; ++k) {
        const double angle = mPorkchopMiddleStartAngle + k * kArcStep;
        const int z = Round(k * kArcStep * mPorkchopZcoef) + mPorkchopStartZ;
        island.push_back(OnArc(centre, angle, mRTOutLeftCurbRadius, z));
        outer.push_back(OnArc(centre, angle, mRTOutRightCurbRadius, z));
    }
    const int endZ = Round(mPorkchopAngleStretch * mPorkchopZcoef) + mPorkchopStartZ;
    outer.push_back(OnArc(centre, middleEnd, mRTOutRightCurbRadius, endZ));
    island.push_back(mRTOutFinishLeftPoint);

    // The outer curb before and after it, heights running evenly
    const auto row = [&](const PointInfo& from, double fromAngle, const PointInfo& to,
                         double toAngle) {
        std::vector<PointInfo> points{from};
        const double sweep = toAngle - fromAngle,
                     slope = sweep < 1e-5 ? 0 : (to.z - from.z) / sweep;
        for (int k = 1; k <= 18 && k * kArcStep < sweep; ++k)
            points.push_back(OnArc(centre, fromAngle + k * kArcStep, mRTOutRightCurbRadius,
                                   from.z + Round(k * kArcStep * slope)));
        points.push_back(to);
        return points;
    };
    const auto entry =
        row(mRTOutStartRightPoint, mPorkchopStartAngle, outer.front(), mPorkchopMiddleStartAngle);
    const auto exit = row(outer.back(), middleEnd, mRTOutFinishRightPoint, mPorkchopEndAngle);

    for (std::size_t i = 0; i + 1 < entry.size(); ++i)
        triangle(miTraveledWay, island.front(), entry[i], entry[i + 1]);
    for (std::size_t i = 0; i + 1 < island.size(); ++i) {
        const PointInfo &a = outer[std::min(i, outer.size() - 1)],
                        &b = outer[std::min(i + 1, outer.size() - 1)];
        triangle(miTraveledWay, island[i], a, b);
        triangle(miTraveledWay, island[i], b, island[i + 1]);
        triangle(miRightTurnIslands, mRTOutRoadJuncturePoint, island[i + 1], island[i]);
    }
    for (std::size_t i = 0; i + 1 < exit.size(); ++i)
        triangle(miTraveledWay, island.back(), exit[i], exit[i + 1]);

    const int channel = mLinkApproach->mRightChannelType;
    if (!terrain.settings.visible[miStopBars] || (channel != 1 && channel != 3 && channel != 4))
        return;
    const PointInfo &last = outer.back(),
                    &before = outer.size() > 1 ? outer[outer.size() - 2] : mRTOutStartRightPoint;
    const LineInfo line = LineBetween(last, before);
    const int size = terrain.settings.sizes[miStopBars];
    std::array<PointInfo, 4> bar{
        mRTOutFinishLeftPoint, last, StationToPoint(line, {size, 0}),
        StationToPoint(line, {size, PointToStation(line, mRTOutFinishLeftPoint).offset})};
    for (PointInfo& point : bar) ++point.z;
    AddPolygonAsTriangles(scene, bar, terrain.mLayers[miStopBars]);
}

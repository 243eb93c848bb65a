#include "PonUnsignalUnit.h"

void TIntersection::UpdateNode() {
    TNode::UpdateNode();
    mAllWaysStop = false;
}

void TUnsig::UpdateNode() {
    TIntersection::UpdateNode();
    mAllWaysStop = true;
    mUnsigApproachType.fill(UNSIGNAL_STOP);
    for (int d = 1; d <= 9; ++d) {
        const TCApproach* approach = mTCNode->GetApproach(d);
        if (!approach || approach->mAppSourceNodeId <= 0) continue;
        mUnsigApproachType[d] = approach->mApproachUnsigType;
        if (approach->mApproachUnsigType == UNSIGNAL_FREE) mAllWaysStop = false;
    }
}

// ---- polygons by ear clipping ----

namespace {

double MidValue(int a, int b) {
    return (int64_t{a} + b) / 2.0;
}

// Twice counted heights under the edges: the sign tells the sense of travel.
double SignedArea(std::span<const PointInfo> ring) {
    double area = 0;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const PointInfo &a = ring[i], &b = ring[(i + 1) % ring.size()];
        area += MidValue(a.x, b.x) * (double(b.y) - a.y);
    }
    return area;
}

void CountEdgeCrossings(const PointInfo& point, const PointInfo& a, const PointInfo& b, int& above,
                        int& below) {
    if (a.x == b.x || point.x < std::min(a.x, b.x) || point.x > std::max(a.x, b.x)) return;
    const double y = (double(point.x) - a.x) / (double(b.x) - a.x) * (double(b.y) - a.y) + a.y;
    if (point.y > y) ++below;
    if (y > point.y) ++above;
}

bool Inside(const PointInfo& point, const std::array<PointInfo, 3>& triangle) {
    const auto [left, right] = std::minmax({triangle[0].x, triangle[1].x, triangle[2].x});
    const auto [low, high] = std::minmax({triangle[0].y, triangle[1].y, triangle[2].y});
    if (point.x < left || point.x > right || point.y < low || point.y > high) return false;
    int above = 0, below = 0;
    for (int i = 0; i < 3; ++i)
        CountEdgeCrossings(point, triangle[i], triangle[(i + 1) % 3], above, below);
    return above > 0 && below > 0;
}

} // namespace

void AddPolygonAsTriangles(SIM_Scene& scene, std::span<const PointInfo> polygon, SceneRef layer,
                           Colour colour) {
    if (polygon.size() < 3) return;
    std::vector<PointInfo> ring(polygon.begin(), polygon.end());
    const auto sameXY = [](const PointInfo& a, const PointInfo& b) {
        return a.x == b.x && a.y == b.y;
    };
    // The later of two equal points stays.
    for (std::size_t i = ring.size() - 1; i-- > 0;)
        if (sameXY(ring[i], ring[i + 1])) ring.erase(ring.begin() + static_cast<std::ptrdiff_t>(i));
    if (ring.size() < 3) return;
    const double area = SignedArea(ring);
    if (area == 0) return;

    const auto add = [&](const std::array<PointInfo, 3>& triangle) {
        scene.AddPolygon(layer, colour, triangle, 3);
    };
    for (bool clipped = true; clipped && ring.size() > 3;) {
        clipped = false;
        for (std::size_t p = ring.size() - 2; p >= 1 && ring.size() > 3; --p) {
            if (p + 1 >= ring.size()) continue;
            const std::array<PointInfo, 3> triangle{ring[p - 1], ring[p], ring[p + 1]};
            if ((SignedArea(triangle) < 0) != (area < 0)) continue;
            bool ear = true;
            for (std::size_t w = 0; w < ring.size() && ear; ++w)
                ear = (w + 1 >= p && w <= p + 1) || !Inside(ring[w], triangle);
            if (!ear) continue;
            add(triangle);
            ring.erase(ring.begin() + static_cast<std::ptrdiff_t>(p));
            clipped = true;
        }
    }
    if (ring.size() == 3) add({ring[0], ring[1], ring[2]});
}

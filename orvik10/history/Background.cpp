#include "Background.h"
#include <algorithm>
#include <limits>
#include <map>

namespace orvik {

namespace {

constexpr int kSlabThickness = 25, kWallTolerance = 3;
constexpr int32_t kConcrete = int32_t(0xFFB4C8C8);
constexpr int32_t kLeast = std::numeric_limits<int32_t>::min(),
                  kMost = std::numeric_limits<int32_t>::max();

Background::List ListFor(const SimObjectBase& object) {
    using enum Background::List;
    const bool flat = std::ranges::all_of(
        object.Outline(), [](const PointInfo& point) { return point.z == 0 || point.z == 1; });
    switch (object.type) {
    case 'P':
        switch (static_cast<const PolyBase&>(object).info.layer) {
        case kRoadLayer: return flat ? FlatRoads : RaisedRoads;
        case kIslandLayer: return flat ? FlatIslands : RaisedIslands;
        case kSignalLayer: return SignalBoxes;
        case kGroundLayer: return GroundAreas;
        default: return flat ? FlatMarkings : Other;
        }
    case 'l':
        if (flat) return FlatMarkings;
        return static_cast<const Line&>(object).info.layer == kPoleLayer ? Poles : Other;
    case 'C':
        return static_cast<const Circle&>(object).info.centre.z == 0 ? GroundCircles
                                                                     : RaisedCircles;
    default: return Other;
    }
}

PointInfo Lowered(PointInfo point) {
    point.z = std::max(point.z, kSlabThickness) - kSlabThickness;
    return point;
}

std::unique_ptr<Polygon_> SlabFace(const PolyBase& road, int layer, std::vector<PointInfo> points) {
    auto face = std::make_unique<Polygon_>();
    face->info = {layer, kConcrete, road.info.width, int32_t(points.size()), road.info.closed};
    face->points = std::move(points);
    return face;
}

// The same wall, run the other way
bool Opposite(const PolyBase& a, const PolyBase& b) {
    const auto near = [](int64_t p, int64_t q) { return std::abs(p - q) <= kWallTolerance; };
    for (int corner = 0; corner < 4; ++corner) {
        const PointInfo &p = a.points[corner], &q = b.points[corner ^ 1];
        if (!near(p.x, q.x) || !near(p.y, q.y) || !near(p.z, q.z)) return false;
    }
    return true;
}

} // namespace

Background::Background(IRendererSource* renderers) {
    for (int list = 0; list < ListCount; ++list) lists.emplace_back(renderers);
}

void Background::Read(RecordStream& stream) {
    while (auto object = ReadNextObject(stream, RecordPlace::Streets)) {
        TimeSlice& list = lists[ListFor(*object)];
        list.Add(std::move(object));
    }
    BuildSlabs();
}

// Two raised areas need no wall where they meet.
void Background::BuildSlabs() {
    std::multimap<int64_t, std::unique_ptr<Polygon_>> walls; // by the x of their first point
    for (const auto& object : lists[RaisedRoads]) {
        const auto& road = static_cast<const PolyBase&>(*object);
        if (road.points.size() <= 2) continue;
        std::vector<PointInfo> underside(road.points.size());
        std::transform(road.points.rbegin(), road.points.rend(), underside.begin(), Lowered);
        lists[SlabFaces].Add(SlabFace(road, kSlabBottomLayer, std::move(underside)));

        for (std::size_t corner = 0; corner < road.points.size(); ++corner) {
            const PointInfo from = road.points[corner],
                            to = road.points[(corner + 1) % road.points.size()];
            auto wall = SlabFace(road, kSlabWallLayer, {to, from, Lowered(from), Lowered(to)});
            const auto last = walls.upper_bound(int64_t{from.x} + kWallTolerance);
            const auto twin =
                std::find_if(walls.lower_bound(int64_t{from.x} - kWallTolerance), last,
                             [&](const auto& other) { return Opposite(*other.second, *wall); });
            if (twin != last)
                walls.erase(twin);
            else
                walls.emplace(to.x, std::move(wall));
        }
    }
    for (auto& [x, wall] : walls) lists[SlabFaces].Add(std::move(wall));
}

std::optional<Extents> Background::Measure(bool withLines) const {
    Extents bounds{kMost, kMost, kLeast, kLeast};
    for (const List list :
         {FlatRoads, RaisedRoads, FlatIslands, RaisedIslands, FlatMarkings, Other, GroundAreas})
        for (const auto& object : lists[list]) {
            if (object->type == 'l' && !withLines) continue;
            for (const PointInfo& point : object->Outline())
                bounds = {std::min(bounds.left, point.x), std::min(bounds.top, point.y),
                          std::max(bounds.right, point.x), std::max(bounds.bottom, point.y)};
        }
    return bounds.left <= bounds.right ? std::optional(bounds) : std::nullopt;
}

Extents Background::GetTerrainBounds() const {
    Extents bounds{kMost, kLeast, kLeast, kMost};
    for (const auto& object : lists[Ground]) {
        const Extents& piece = static_cast<const Terrain&>(*object).info.rectangle;
        bounds = {std::min(bounds.left, piece.left), std::max(bounds.top, piece.top),
                  std::max(bounds.right, piece.right), std::min(bounds.bottom, piece.bottom)};
    }
    return bounds;
}

} // namespace orvik

#include "IntegerGeometry.h"
#include <algorithm>
#include <cstdlib>

namespace {

constexpr int deviceLimit = 20000; // device units that one figure may span

DevicePoint ToDevice(const WorldInfo& world, const PointInfo& point) {
    return {WorldToDeviceX(world, point.x), WorldToDeviceY(world, point.y)};
}

bool BoxMeetsWindow(const WorldInfo& world, int64_t left, int64_t right, int64_t bottom,
                    int64_t top) {
    return right >= world.mWorldLeft && left <= world.mWorldRight && top >= world.mWorldBottom &&
           bottom <= world.mWorldTop;
}

bool BoxMeetsWindow(const WorldInfo& world, std::span<const PointInfo> points) {
    const auto [left, right] = std::ranges::minmax(points, {}, &PointInfo::x);
    const auto [bottom, top] = std::ranges::minmax(points, {}, &PointInfo::y);
    return BoxMeetsWindow(world, left.x, right.x, bottom.y, top.y);
}

bool SpansTooMuch(const WorldInfo& world, int64_t across, int64_t up) {
    const int limit = MulDiv(deviceLimit, world.mWorldToOutputDiv, world.mWorldToOutputMul);
    return std::abs(across) > limit || std::abs(up) > limit;
}

} // namespace

bool DrawWorldLine(const WorldInfo& world, const LineInfo& line) {
    if (!BoxMeetsWindow(world, std::array{line.p1, line.p2})) return false;
    if (SpansTooMuch(world, int64_t{line.x1} - line.x2, int64_t{line.y1} - line.y2)) return false;
    world.mWorldOutputHandle->Polyline(
        std::array{ToDevice(world, line.p1), ToDevice(world, line.p2)});
    return true;
}

bool DrawWorldBezier(const WorldInfo& world, const Bez& curve) {
    if (!BoxMeetsWindow(world, curve)) return false;
    std::array<DevicePoint, 4> points;
    std::ranges::transform(curve, points.begin(),
                           [&](const PointInfo& p) { return ToDevice(world, p); });
    if (std::abs(int64_t{points[0].x} - points[3].x) > deviceLimit ||
        std::abs(int64_t{points[0].y} - points[3].y) > deviceLimit)
        return false;
    world.mWorldOutputHandle->Bezier(points);
    return true;
}

bool DrawWorldEllipse(const WorldInfo& world, const RectInfo& box) {
    if (!BoxMeetsWindow(world, box.L, box.r, box.b, box.t)) return false;
    if (SpansTooMuch(world, int64_t{box.r} - box.L, int64_t{box.b} - box.t)) return false;
    const DevicePoint corner = ToDevice(world, box.p1), opposite = ToDevice(world, box.p2);
    world.mWorldOutputHandle->Ellipse({corner.x, corner.y, opposite.x, opposite.y});
    return true;
}

bool DrawWorldText(const WorldInfo& world, const PointInfo& centre, std::string_view text,
                   int height, Colour background) {
    PaintDevice& device = *world.mWorldOutputHandle;
    const int deviceHeight = MulDiv(height, world.mWorldToOutputMul, world.mWorldToOutputDiv);
    const DevicePoint at = ToDevice(world, centre);
    const PaintFont fontBefore = device.Font();
    device.SetFont({.face = "ARIAL", .height = deviceHeight, .heightIsLine = true, .weight = 600});
    device.SetTextLook(
        {ContrastTextColor(background), background, TextAcross::Centre, TextUp::Top});
    const bool drawn = device.Text({at.x, at.y - deviceHeight / 2}, text);
    device.SetFont(fontBefore);
    return drawn;
}

bool DrawWorldPolygon(const WorldInfo& world, std::span<const PointInfo> points) {
    std::array<DevicePoint, 20> devicePoints;
    if (points.size() > devicePoints.size()) ThrowRangeError("polygon points");
    if (points.empty() || !BoxMeetsWindow(world, points)) return false;
    std::ranges::transform(points, devicePoints.begin(),
                           [&](const PointInfo& p) { return ToDevice(world, p); });
    world.mWorldOutputHandle->Polygon(std::span(devicePoints).first(points.size()));
    return true;
}

#include "EditTool.h"
#include "OverlayColours.h"
#include "PonMapFrm.h"

EditTool::EditTool(TMapWnd& map) : MapTool(*map.MapPanel1), map(map), net(map.Net()) {}

PointInfo EditTool::Snapped(const PointInfo& point) const {
    int node = net.NodeInPoint(point), approach = 0;
    if (node != 0) return net.NetNode(node)->mCNodePoint;
    PointInfo on;
    if (!net.IsPointOnLink(point, node, on, approach)) return point;
    return {Round(point.x / 10.0) * 10, Round(point.y / 10.0) * 10, point.z};
}

int EditTool::StreetPixels(const WorldInfo& world) const {
    return world.mWorldToOutputMul * 7 * net.widLink / (world.mWorldToOutputDiv * 8);
}

void EditTool::DrawStreet(const WorldInfo& world, const LineInfo& street) const {
    PaintDevice& device = *world.mWorldOutputHandle;
    const PaintPen former = device.Pen();
    device.SetPen({kOverlay, StreetPixels(world), PenStyle::Solid, RasterOp::Xor});
    DrawWorldLine(world, street);
    device.SetPen(former);
}

#include "NodeTools.h"
#include "PonMapFrm.h"
#include "PonTransFrm.h"
#include <QApplication>

void AddNode::Click(const PointInfo& point, Shift) {
    const PointInfo at = Snapped(point);
    panel.SetLineStat(lsReady, at);
    if (net.NodeInPoint(at) != 0) return;
    NetTrans trans(net);
    net.CreateNodeInPoint(at, true);
    trans.end();
}

void PickNodeToMove::Click(const PointInfo& point, Shift) {
    if (const int node = net.NodeInPoint(point))
        map.StartMove(node);
    else
        QApplication::beep();
}

void MoveNode::Start(int moved) {
    node = moved;
    panel.SetLineStat(lsMove2, net.NetNode(node)->mCNodePoint);
}

void MoveNode::Draw(const WorldInfo& world) const {
    const TCNode* moved = net.NetNode(node);
    if (!moved) return;
    const PointInfo& mouse = line.p2;
    for (int d = 1; d <= 9; ++d) {
        const TCNode* neighbour = net.NetNode(moved->GetAdjacentNodeId(d));
        if (!neighbour) continue;
        LineInfo street;
        street.p1 = mouse;
        street.p2 = neighbour->mCNodePoint;
        // the ends of its streets move along
        if (!neighbour->IsIntersectionOrBend() && moved->IsIntersection()) {
            street.x2 += mouse.x - moved->mCNodePoint.x;
            street.y2 += mouse.y - moved->mCNodePoint.y;
        }
        DrawStreet(world, street);
    }
}

void MoveNode::Click(const PointInfo& point, Shift) {
    panel.SetLineStat(lsReady, point);
    map.Main.DoOpenPropertyForm(cwMap, 0, 0, true, fvSidePanel);
    if (const TCNode* moved = net.NetNode(node))
        net.MoveNetworkNode(node, {point.x, point.y, moved->mCNodePoint.z});
}

void TransformMap::Click(const PointInfo& point, Shift) {
    const PointInfo base = Snapped(point);
    panel.SetLineStat(lsReady, base);
    Ttransfrm(net, base, &map).Show();
}

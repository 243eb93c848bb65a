// Nodes and links from points of the map. An edit removes and adds approaches; what their nodes
// become is settled when its transaction ends.
#include "BezierSampling.h"
#include "PonNetworkSUnit.h"
#include "StreetEntries.h"
#include <array>
#include <optional>

namespace {

bool Near(int a, int b, int distance) {
    return std::abs(int64_t{a} - b) <= distance;
}

// Where the line through a and b has the given x.
int YAt(const PointInfo& a, const PointInfo& b, int x) {
    return a.y + static_cast<int>((double(x) - a.x) * (double(b.y) - a.y) / (double(b.x) - a.x));
}
int XAt(const PointInfo& a, const PointInfo& b, int y) {
    return a.x + static_cast<int>((double(y) - a.y) * (double(b.x) - a.x) / (double(b.y) - a.y));
}

bool LiesOn(const PointInfo& a, const PointInfo& b, const PointInfo& point, int radius) {
    if (point.x < std::min(a.x, b.x) - radius || point.x > std::max(a.x, b.x) + radius ||
        point.y < std::min(a.y, b.y) - radius || point.y > std::max(a.y, b.y) + radius)
        return false;
    const int64_t dx = int64_t{b.x} - a.x, dy = int64_t{b.y} - a.y;
    if (std::abs(dy) < std::abs(dx)) return Near(point.y, YAt(a, b, point.x), radius);
    return dy != 0 && Near(point.x, XAt(a, b, point.y), radius);
}

struct Street {
    int from, to; // from is the lower id
};

std::vector<Street> Streets(const TCNetwork& net, int apartFrom) {
    std::vector<Street> streets;
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (const TCNode* node = net.NetNode(id); node && id != apartFrom)
            for (const auto& approach : node->mApproachs)
                if (approach && approach->mAppSourceNodeId > id &&
                    approach->mAppSourceNodeId != apartFrom)
                    streets.push_back({id, approach->mAppSourceNodeId});
    return streets;
}

TCApproach& LegFrom(const TCNode& node, int from) {
    return *node.GetApproach(node.FindApproachIdFromNode(from));
}

// A street from node to node as pieces that are straight, a single one or those of its curve.
struct Course {
    Course(const TCNode& from, const TCNode& to) {
        const TCApproach& leg = LegFrom(from, to.mNodeId);
        isCurved = leg.mApproachIsCurved;
        curve = {from.mCNodePoint, leg.mBezierPoint1, leg.mBezierPoint2, to.mCNodePoint};
    }
    int Pieces() const { return isCurved ? 50 : 1; }
    LineInfo Piece(int i) const {
        if (!isCurved) return LineBetween(curve[0], curve[3]);
        const auto at = [this](int end) {
            return BezierPoint(curve, PointWeights(double(end) / Pieces()));
        };
        return LineBetween(at(i), at(i + 1));
    }
    bool isCurved;
    Bez curve;
};

// How far along the street a point lies on it, from 0 to 1; on a straight one that makes no
// difference.
std::optional<double> PlaceOn(const Course& course, const PointInfo& point, int radius) {
    std::optional<double> place;
    if (!course.isCurved) {
        if (LiesOn(course.curve[0], course.curve[3], point, radius)) place = 0.5;
        return place;
    }
    for (int i = 0; i < course.Pieces(); ++i) {
        const LineInfo piece = course.Piece(i);
        const StationInfo at = PointToStation(piece, point);
        if (at.station < 0 || at.station > piece.length || std::abs(at.offset) > radius) continue;
        place = (i + double(at.station) / std::max(piece.length, 1)) / course.Pieces();
        radius = std::abs(at.offset);
    }
    return place;
}

void GiveCurve(const TCNode& from, const TCNode& to, const PointInfo& near, const PointInfo& far) {
    const auto give = [](const TCNode& node, const TCNode& next, const PointInfo& first,
                         const PointInfo& second) {
        TCApproach& leg = LegFrom(node, next.mNodeId);
        leg.mApproachIsCurved = true;
        leg.mBezierPoint1 = first;
        leg.mBezierPoint2 = second;
    };
    give(from, to, near, far);
    give(to, from, far, near);
}

// The halves of a street keep its curve.
void GiveHalvesOf(const Bez& curve, double place, const TCNode& from, const TCNode& middle,
                  const TCNode& to) {
    const auto between = [place](const PointInfo& a, const PointInfo& b) {
        const auto at = [place](int one, int other) {
            return static_cast<int>(std::lround(one + place * (double(other) - one)));
        };
        return PointInfo{at(a.x, b.x), at(a.y, b.y), at(a.z, b.z)};
    };
    const PointInfo first = between(curve[0], curve[1]), top = between(curve[1], curve[2]),
                    last = between(curve[2], curve[3]);
    GiveCurve(from, middle, first, between(first, top));
    GiveCurve(middle, to, between(top, last), last);
}

bool HasFreeLeg(const TCNode& node) {
    return node.NumberOfNotNilApproaches() < 8;
}

} // namespace

int TSNetwork::NodeInPoint(const PointInfo& point, int exceptEndsOf) const {
    const auto isExcepted = [exceptEndsOf](const TCNode& node) {
        return exceptEndsOf != 0 && !node.IsIntersectionOrBend() &&
               node.FindApproachIdFromNode(exceptEndsOf) != 0;
    };
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (const TCNode* node = NetNode(id); node && !isExcepted(*node))
            if (Near(node->mCNodePoint.x, point.x, mInrtersectionRadius) &&
                Near(node->mCNodePoint.y, point.y, mInrtersectionRadius))
                return id;
    return 0;
}

int TSNetwork::CreateNodeInPoint(const PointInfo& point, bool noBreak) {
    const int id = GetFirstUnusedNodeID();
    if (id > kMaxNodeId) {
        Host().Log("Node Error", "No node number is left for a new node.");
        return 0;
    }
    UndoAddInt(id, true);
    TCNode& node = Build(OT_NODE, id);
    node.mCNodePoint = point;
    node.OldPnt = {point.x, point.y};
    node.AddToNodeCurrentChanges(dirNewInt);
    if (noBreak) return id;
    for (const Street& street : Streets(*this, id))
        if (NetNode(street.from)->FindApproachIdFromNode(street.to) != 0)
            InsertIfOnLink(id, street.from, point, street.to);
    return id;
}

void TSNetwork::InsertIfOnLink(int newNode, int a, const PointInfo& point, int b) {
    TCNode &node = *NetNode(newNode), &from = *NetNode(a), &to = *NetNode(b);
    const Course course(from, to);
    const std::optional<double> place = PlaceOn(course, point, mInrtersectionRadius);
    if (!place) return;
    if (node.NumberOfNotNilApproaches() > 6) {
        Host().Log("Node Error",
                   "Node #" + std::to_string(newNode) + " has no room for another street.");
        return;
    }
    node.AddApproachFromNode(a, b, true);
    node.AddApproachFromNode(b, a, true);
    from.ChangeAdjacentNode(b, newNode);
    to.ChangeAdjacentNode(a, newNode);
    if (course.isCurved) GiveHalvesOf(course.curve, *place, from, node, to);
    DivideEntries(std::array{&LegFrom(node, a), &LegFrom(to, newNode)});
    DivideEntries(std::array{&LegFrom(node, b), &LegFrom(from, newNode)});
}

bool TSNetwork::IsPointOnLink(const PointInfo& point, int& nodeId, PointInfo& on,
                              int& approachId) const {
    on = {point.x, point.y, on.z};
    const int radius = mInrtersectionRadius;
    for (int id = 1; id <= mMaxNodeId; ++id) {
        const TCNode* node = NetNode(id);
        if (!node) continue;
        for (const auto& approach : node->mApproachs) {
            const TCNode* other = approach ? NetNode(approach->mAppSourceNodeId) : nullptr;
            if (!other) continue;
            // Each end owns the half of the street that is nearer to it. Both are measured in whole
            // units, which leaves no gap between them.
            bool hit = false;
            if (!approach->mApproachIsCurved) {
                const LineInfo line = LineBetween(node->mCNodePoint, other->mCNodePoint);
                const StationInfo at = PointToStation(line, point);
                hit = std::abs(at.offset) < radius && at.station > radius &&
                      at.station <= line.length / 2 + 1;
            } else {
                const Bez curve{node->mCNodePoint, approach->mBezierPoint1, approach->mBezierPoint2,
                                other->mCNodePoint};
                std::array<PointInfo, 16> points{};
                int count = 0;
                AddBezierPoints(points, count, curve);
                for (int i = 0; i < 5 && !hit; ++i) {
                    const LineInfo piece = LineBetween(points[i], points[i + 1]);
                    const StationInfo at = PointToStation(piece, point);
                    hit = at.station >= -radius && at.station <= piece.length + radius &&
                          std::abs(at.offset) <= radius;
                }
            }
            if (!hit) continue;
            nodeId = id;
            approachId = approach->mApproachId;
            return true;
        }
    }
    nodeId = approachId = 0;
    return false;
}

void TSNetwork::AddLine(const LineInfo& line, bool noBreak) {
    NetTrans trans(*this);
    if (!noBreak) SplitCrossedLinks(LineBetween(line.p1, line.p2));
    const auto nodeAt = [&](const PointInfo& point) {
        const int there = NodeInPoint(point);
        return there != 0 ? there : CreateNodeInPoint(point, noBreak);
    };
    const int start = nodeAt(line.p1), end = nodeAt(line.p2);
    if (start != end && start != 0 && end != 0) ConnectNodes(start, end, noBreak);
    for (const int id : {start, end}) // one that got no street goes again
        if (TCNode* node = NetNode(id); node && node->NumberOfNotNilApproaches() == 0)
            node->AddToNodeCurrentChanges(dirSetLGs);
    trans.end();
}

void TSNetwork::SplitCrossedLinks(const LineInfo& line) {
    for (const Street& street : Streets(*this, 0)) {
        const TCNode *from = NetNode(street.from), *to = NetNode(street.to);
        if (from->FindApproachIdFromNode(street.to) == 0) continue;
        const Course course(*from, *to); // a curve may be crossed more than once
        for (int i = 0; i < course.Pieces(); ++i)
            if (PointInfo meeting{};
                SegmentIntersection(line, course.Piece(i), meeting) && NodeInPoint(meeting) == 0)
                CreateNodeInPoint(meeting, false);
    }
}

// A bend that becomes an intersection keeps the lanes of its street.
static void AddStreet(TCNode& node, int from, int like = 0) {
    if (node.IsBend() && node.NumberOfNotNilApproaches() == 2)
        static_cast<TCBend&>(node).MarkApproachsAsNew();
    node.AddApproachFromNode(from, like, false);
    node.AddToNodeCurrentChanges(dirNewInt);
}

// A chain of links through the nodes that lie on the way.
void TSNetwork::ConnectNodes(int start, int end, bool noBreak) {
    constexpr int kMostLinks = 50;
    const auto at = [this](int id) { return NetNode(id)->mCNodePoint; };
    const auto flat = [&] {
        return std::abs(int64_t{at(end).y} - at(start).y) <
               std::abs(int64_t{at(end).x} - at(start).x);
    };
    const bool horizontal = flat();
    if (horizontal ? at(end).x < at(start).x : at(end).y < at(start).y) std::swap(start, end);
    const PointInfo first = at(start), last = at(end);
    const int radius = mInrtersectionRadius;

    int current = start;
    for (int links = 0; links < kMostLinks && current != end; ++links) {
        int candidate = end;
        for (int id = 1; id <= mMaxNodeId && !noBreak; ++id) {
            const TCNode* node = NetNode(id);
            if (!node || id == current) continue;
            const PointInfo point = node->mCNodePoint, from = at(current), to = at(candidate);
            const bool between = horizontal
                                     ? from.x + radius < point.x && point.x < to.x - radius &&
                                           Near(point.y, YAt(first, last, point.x), radius - 1)
                                     : from.y + radius < point.y && point.y < to.y - radius &&
                                           Near(point.x, XAt(first, last, point.y), radius - 1);
            if (between) candidate = id;
        }
        TCNode &from = *NetNode(current), &to = *NetNode(candidate);
        if (from.FindApproachIdFromNode(candidate) == 0) {
            if (!HasFreeLeg(from) || !HasFreeLeg(to)) {
                Host().Log("Node Error",
                           "Node #" + std::to_string(HasFreeLeg(from) ? candidate : current) +
                               " has no room for another street.");
                return;
            }
            AddStreet(from, candidate);
            AddStreet(to, current);
        }
        current = candidate;
    }
}

void TSNetwork::DeleteNode(int id, bool ask) {
    if (!NetNode(id) || (ask && !Editor().Confirm("Delete Intersection.\nAre you sure?"))) return;
    NetTrans trans(*this);
    UndoAddInt(id, false);
    TCNode& node = *NetNode(id);
    const bool joined = node.IsIntersectionOrBend();

    // Streets that run straight through stay as one link.
    for (int d = 1; d <= 9; ++d) {
        TCNode *a = NetNode(node.GetAdjacentNodeId(d)),
               *b = NetNode(node.GetAdjacentNodeId(node.FindClassicThruApproachId(d)));
        if (!a || !b || a == b || !a->IsIntersectionOrBend() || !b->IsIntersectionOrBend())
            continue;
        SaveForUndo(a->mNodeId);
        SaveForUndo(b->mNodeId);
        JoinEntries({LegFrom(node, a->mNodeId), LegFrom(*a, id)},
                    {LegFrom(node, b->mNodeId), LegFrom(*b, id)});
        node.RemoveApproachFromNode(a->mNodeId);
        node.RemoveApproachFromNode(b->mNodeId);
        a->ChangeAdjacentNode(id, b->mNodeId);
        b->ChangeAdjacentNode(id, a->mNodeId);
    }
    // An intersection that loses its neighbour keeps a short street to the outside.
    for (int d = 1; d <= 9 && joined; ++d) {
        TCNode* neighbour = NetNode(node.GetAdjacentNodeId(d));
        if (!neighbour || !neighbour->IsIntersection()) continue;
        SaveForUndo(neighbour->mNodeId);
        if (const TCApproach* outer = node.GetApproach(node.FindClassicThruApproachId(d)))
            KeepEntriesOfBoth(*outer, LegFrom(*neighbour, id));
        const PointInfo a = node.mCNodePoint, b = neighbour->mCNodePoint;
        const auto middle = [](int from, int to) {
            return static_cast<int>((int64_t{from} + to) / 2);
        };
        const int stub = CreateNodeInPoint({middle(a.x, b.x), middle(a.y, b.y), a.z}, true);
        if (stub == 0) continue;
        NetNode(stub)->AddApproachFromNode(neighbour->mNodeId, id, false);
        node.RemoveApproachFromNode(neighbour->mNodeId);
        neighbour->ChangeAdjacentNode(id, stub);
    }
    for (int d = 1; d <= 9; ++d)
        if (TCNode* neighbour = NetNode(node.GetAdjacentNodeId(d))) {
            node.RemoveApproachFromNode(neighbour->mNodeId);
            neighbour->RemoveApproachFromNode(id);
        }
    node.AddToNodeCurrentChanges(dirSetLGs); // a node that never had a street goes as well
    trans.end();
}

void TSNetwork::DeleteMany(const TIntegerValuesList& ids) {
    if (!Editor().Confirm("Delete Multiple Intersections.\nAre you sure?")) return;
    NetTrans trans(*this);
    for (const int id : ids) DeleteNode(id, false);
    trans.end();
}

void TSNetwork::DeleteLink(int id, int approach) {
    TCNode* node = NetNode(id);
    TCNode* other = node ? NetNode(node->GetAdjacentNodeId(approach)) : nullptr;
    if (!other) return;
    NetTrans trans(*this);
    node->RemoveApproachFromNode(other->mNodeId);
    other->RemoveApproachFromNode(id);
    trans.end();
}

void TSNetwork::MoveAlone(const NodeMove& move) {
    TCNode& node = *NetNode(move.node);
    const PointInfo from = node.mCNodePoint;
    node.SetNodeData(move.to.z, itElevation);
    if (move.to.x == from.x && move.to.y == from.y) return;
    for (int d = 1; d <= 9; ++d) {
        TCNode* neighbour = NetNode(node.GetAdjacentNodeId(d));
        if (!neighbour) continue;
        SaveForUndo(neighbour->mNodeId);
        if (node.IsIntersection() && !neighbour->IsIntersectionOrBend())
            neighbour->MoveBy(move.to, from);
        neighbour->AddToNodeCurrentChanges({dirSetLGs, dirNewInt});
    }
    SaveForUndo(move.node);
    node.MoveBy(move.to, from);
    node.AddToNodeCurrentChanges({dirSetLGs, dirNewInt});
}

void TSNetwork::MoveNetworkNode(int id, const PointInfo& to) {
    TCNode& node = *NetNode(id);
    const int targetId = NodeInPoint(to, node.IsIntersection() ? id : 0); // its ends move along
    const bool keepsPlace = to.x == node.mCNodePoint.x && to.y == node.mCNodePoint.y;
    if (targetId == 0 || targetId == id || keepsPlace) {
        NetTrans trans(*this);
        undoMang.MoveInARow({id, to});
        trans.end();
        return;
    }
    // The end of a street dropped onto another node joins that node.
    const auto refuse = [this](const char* text) { Host().Log("Move Node", text); };
    if (node.IsIntersectionOrBend())
        return refuse("Can't move an Intersection onto another intersection or external node!");
    TCNode& target = *NetNode(targetId);
    if (node.FindApproachIdFromNode(targetId) != 0)
        return refuse("Can't combine an external node with its intersection!");
    int neighbourId = 0;
    for (int d = 1; d <= 9; ++d)
        if (node.GetAdjacentNodeId(d) != 0) neighbourId = node.GetAdjacentNodeId(d);
    TCNode* neighbour = NetNode(neighbourId);
    if (!neighbour || !HasFreeLeg(target) || target.FindApproachIdFromNode(neighbourId) != 0)
        return refuse("This link can't be combined with selected intersection!");
    NetTrans trans(*this);
    AddStreet(target, neighbourId, id);
    node.RemoveApproachFromNode(neighbourId);
    neighbour->ChangeAdjacentNode(id, targetId);
    neighbour->AddToNodeCurrentChanges(dirNewInt);
    trans.end();
}

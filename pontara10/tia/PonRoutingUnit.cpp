#include "PonRoutingUnit.h"
#include "PonNodeUnit.h"
#include <algorithm>
#include <cmath>
#include <queue>

double NodeDistance(const TCNetwork& net, int a, int b) {
    const TCNode *one = net.NetNode(a), *other = net.NetNode(b);
    if (!one || !other) return 0;
    const double dx = double(one->mCNodePoint.x) - other->mCNodePoint.x,
                 dy = double(one->mCNodePoint.y) - other->mCNodePoint.y;
    const double square = dx * dx + dy * dy;
    return square > std::numeric_limits<int32_t>::max() ? 0 : 10 * std::sqrt(square);
}

double NodeAngle(const TCNetwork& net, int at, int one, int other) {
    const double a = NodeDistance(net, one, other), b = NodeDistance(net, at, other),
                 c = NodeDistance(net, at, one);
    if (b == 0 || c == 0) return 90;
    const double cosine = (b * b + c * c - a * a) / (2 * b * c);
    return std::abs(cosine) > 1 ? 90 : std::acos(cosine) * 57.29577951308232;
}

namespace {

// Backwards from the end first, for what is still to come on each link; then depth first, but only
// where that leads to the cheapest way, so that of equal ways the order of the candidates decides.
// A movement costs the link on which it enters, so the link into the end node never counts.
class RouteSearch {
public:
    RouteSearch(const MovementTable& movements, const TCNetwork& network, int from, int to,
                bool quickest)
        : table(movements), net(network), start(from), end(to), byTime(quickest),
          stillToCome(table.All().size(), kUnknown), bestCost(stillToCome) {}

    RouteList SearchRoute();

private:
    static constexpr double kUnknown = std::numeric_limits<double>::infinity();
    struct Step {
        const PossibleMovements* movement;
        bool Used = false; // its end is on the current path
    };
    double CostOf(const PossibleMovements& movement) const {
        return byTime ? movement.Time : movement.Dist;
    }
    // A link is known by the first movement that leaves it; -1 where none does.
    int LinkBetween(int from, int to) const {
        const std::span<const int> leaving = table.After(from, to);
        return leaving.empty() ? -1 : leaving.front();
    }
    void MeasureBackwards();
    bool MayBeOnCheapestWay(const PossibleMovements& movement) const;
    void PushMovements(std::span<const int> candidates);
    void Backtrack();
    bool IsCheapestArrival(const PossibleMovements& movement, double cost);
    RouteList CurrentPath() const;

    const MovementTable& table;
    const TCNetwork& net;
    const int start, end;
    const bool byTime;
    std::vector<double> stillToCome; // from the beginning of each link
    std::vector<double> bestCost;    // up to there
    double most = kUnknown;          // that the cheapest way may cost
    std::vector<Step> stack;
    std::vector<double> Wt{0}; // so far, after each movement of the current path
};

RouteList RouteSearch::SearchRoute() {
    MeasureBackwards();
    std::vector<int> first;
    for (int place = 0; const PossibleMovements& movement : table.All()) {
        if (movement.FromNode == start) first.push_back(place);
        ++place;
    }
    PushMovements(first);

    RouteList best;
    double bound = kUnknown;
    while (!stack.empty()) {
        stack.back().Used = true;
        const PossibleMovements& movement = *stack.back().movement;
        const double cost = Wt.emplace_back(Wt.back() + CostOf(movement));
        if (movement.ToNode == end && cost < bound) {
            best = CurrentPath();
            bound = cost;
        } else if (movement.ToNode != end && IsCheapestArrival(movement, cost)) {
            PushMovements(table.After(movement.ThruNode, movement.ToNode));
        }
        Backtrack(); // nothing while a new movement lies on top
    }
    return best;
}

// Until the first link out of the start is reached.
void RouteSearch::MeasureBackwards() {
    constexpr double kRounding = 1 + 1e-9;  // the same links summed up from either end
    using Reached = std::pair<double, int>; // at this cost, a link
    std::priority_queue<Reached, std::vector<Reached>, std::greater<>> reached;
    const auto reach = [&](const PossibleMovements& movement, double beyond) {
        const int link = LinkBetween(movement.FromNode, movement.ThruNode);
        const double cost = beyond + CostOf(movement);
        if (stillToCome[link] <= cost) return;
        reached.emplace(stillToCome[link] = cost, link);
    };
    for (const PossibleMovements& movement : table.All())
        if (movement.ToNode == end) reach(movement, 0);
    while (!reached.empty() && reached.top().first <= most) {
        const auto [cost, link] = reached.top();
        reached.pop();
        if (stillToCome[link] < cost) continue;
        const PossibleMovements& leaving = table.All()[link];
        if (leaving.FromNode == start) most = std::min(most, cost * kRounding);
        for (const PossibleMovements* before : table.Through(leaving.FromNode))
            if (before->ToNode == leaving.ThruNode) reach(*before, cost);
    }
}

bool RouteSearch::MayBeOnCheapestWay(const PossibleMovements& movement) const {
    const double cost = Wt.back() + CostOf(movement);
    if (movement.ToNode == end) return cost <= most;
    const int link = LinkBetween(movement.ThruNode, movement.ToNode);
    return link >= 0 && cost + stillToCome[link] <= most;
}

// The one that heads most directly for the end comes to lie on top; of equal ones the first of the
// table.
void RouteSearch::PushMovements(std::span<const int> candidates) {
    constexpr double kSameAngle = 0.0001;
    std::vector<std::pair<double, const PossibleMovements*>> left;
    for (const int place : candidates) {
        const PossibleMovements& movement = table.All()[place];
        left.emplace_back(NodeAngle(net, movement.ThruNode, end, movement.ToNode), &movement);
    }
    while (!left.empty()) {
        const double widest = std::ranges::max_element(left)->first;
        const auto last = std::find_if(left.rbegin(), left.rend(), [&](const auto& c) {
            return widest - c.first <= kSameAngle;
        });
        if (MayBeOnCheapestWay(*last->second)) stack.push_back({last->second});
        left.erase(std::prev(last.base()));
    }
}

void RouteSearch::Backtrack() {
    while (!stack.empty() && stack.back().Used) {
        stack.pop_back();
        Wt.pop_back();
    }
}

// All that lies beyond a link has been tried by whoever reached it first at no higher cost.
bool RouteSearch::IsCheapestArrival(const PossibleMovements& movement, double cost) {
    double& known = bestCost[LinkBetween(movement.ThruNode, movement.ToNode)];
    return cost < std::exchange(known, std::min(known, cost));
}

RouteList RouteSearch::CurrentPath() const {
    RouteList path{start};
    for (const Step& step : stack)
        if (step.Used) path.push_back(step.movement->ThruNode);
    path.push_back(end);
    return path;
}

} // namespace

RouteList FindRoutePath(const MovementTable& table, const TCNetwork& net, int origin, int driveway,
                        bool inbound, bool byTime) {
    const int start = inbound ? origin : driveway, end = inbound ? driveway : origin;
    return RouteSearch(table, net, start, end, byTime).SearchRoute();
}

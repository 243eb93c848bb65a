#include "PonRoutingUnit.h"
#include "PonNodeUnit.h"
#include <algorithm>
#include <cmath>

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

// Depth first, with a bound that every path found draws tighter. A movement costs the link on which
// it enters, so the link into the end node never counts.
class RouteSearch {
public:
    RouteSearch(const MovementTable& movements, const TCNetwork& network, int from, int to,
                bool quickest)
        : table(movements), net(network), start(from), end(to), byTime(quickest) {}

    RouteList SearchRoute(double bound);

private:
    struct Step {
        const PossibleMovements* movement;
        bool Used = false; // its end is on the current path
    };
    void PushMovements(std::span<const int> candidates);
    void Backtrack();
    bool IsCheapestArrival(const PossibleMovements& movement, double cost);
    RouteList CurrentPath() const;

    const MovementTable& table;
    const TCNetwork& net;
    const int start, end;
    const bool byTime;
    std::vector<Step> stack;
    std::vector<double> Wt{0}; // so far, after each movement of the current path
    std::unordered_map<uint64_t, double> bestCost;
};

RouteList RouteSearch::SearchRoute(double bound) {
    constexpr int kMostSteps = 20'000'000;
    std::vector<int> first;
    for (int place = 0; const PossibleMovements& movement : table.All()) {
        if (movement.FromNode == start) first.push_back(place);
        ++place;
    }
    PushMovements(first);

    RouteList best;
    for (int steps = 0; !stack.empty() && steps < kMostSteps; ++steps) {
        stack.back().Used = true;
        const PossibleMovements& movement = *stack.back().movement;
        const double cost = Wt.emplace_back(Wt.back() + (byTime ? movement.Time : movement.Dist));
        if (movement.ToNode == end && cost < bound) {
            best = CurrentPath();
            bound = cost;
        } else if (cost <= bound && IsCheapestArrival(movement, cost)) {
            PushMovements(table.After(movement.ThruNode, movement.ToNode));
        }
        Backtrack(); // nothing while a new movement lies on top
    }
    return best;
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
        stack.push_back({last->second});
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
    const auto [known, isNew] =
        bestCost.try_emplace(LinkKey(movement.ThruNode, movement.ToNode), cost);
    if (!isNew && known->second <= cost) return false;
    known->second = cost;
    return true;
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
    if (std::ranges::find(table.All(), end, &PossibleMovements::ToNode) == table.All().end())
        return {};
    for (const double bound : {3 * NodeDistance(net, start, end), std::pow(1.7, 308)})
        if (RouteList path = RouteSearch(table, net, start, end, byTime).SearchRoute(bound);
            !path.empty())
            return path;
    return {};
}

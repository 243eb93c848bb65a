#include "ArterialDirections.h"
#include "PonGrapHelpUnit.h"

namespace {

using Stop = TArtList::Stop;

// The last intersection in scope that the street comes to, with the first of its approaches of that
// name.
std::optional<Stop> FindStart(const TCNetwork& net, const std::string& name,
                              const std::string& zones, int onlyNode) {
    std::optional<Stop> start;
    for (TCNode* node : net.Nodes()) {
        if (!node->IsIntersection() || !net.IsIntInScope(node->mNodeId, zones, onlyNode)) continue;
        for (int d = 9; d >= 1; --d)
            if (node->GetAdjacentNodeId(d) > 0 && StreetNameMatches(node->GetApproachName(d), name))
                start = {node, d};
    }
    return start;
}

ArterialDirection Measure(std::vector<Stop> stops) {
    ArterialDirection direction{std::move(stops)};
    std::array<int, 10> distanceBy{};
    for (const auto& [node, approach] : direction.stops) {
        int length = 0;
        direction.time += node->GetTimeDistEx(approach, length, false);
        direction.distance += length;
        distanceBy.at(approach) += length;
    }
    direction.mainApproach =
        static_cast<int>(std::ranges::max_element(distanceBy) - distanceBy.begin());
    return direction;
}

bool CarriesNoTraffic(const ArterialDirection& direction) {
    return std::ranges::none_of(direction.stops, [](const Stop& stop) {
        return stop.node->GetApproach(stop.approach)->ApproachExitVolume(true) > 0;
    });
}

} // namespace

std::vector<ArterialDirection> DirectionsOfArterial(TCNetwork& net, const std::string& name,
                                                    const std::string& zones, int node) {
    const std::optional<Stop> start = FindStart(net, name, zones, node);
    if (!start) return {};
    TArtList list(net);
    list.BuildArterialList(start->node->mNodeId, start->approach, name, zones);

    std::vector<ArterialDirection> directions;
    for (std::vector<Stop>& stops : list.Directions()) {
        std::erase_if(stops, [](const Stop& stop) {
            const auto& [at, approach] = stop;
            return !at || !at->GetApproach(approach) || !at->IsIntersection() ||
                   at->IsPassedFreely(approach);
        });
        directions.push_back(Measure(std::move(stops)));
    }
    if (directions.front().mainApproach > 4) std::ranges::reverse(directions);
    std::erase_if(directions, CarriesNoTraffic);
    return directions;
}

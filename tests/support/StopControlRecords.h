#pragma once
#include "AllWayStopRecord.h"
#include "TwoWayStopRecord.h"
#include <algorithm>
#include <array>
#include <initializer_list>
#include <memory>
#include <string>

// Records of stop-controlled intersections as the main program would fill them, written short.

struct TurnInput {
    std::string suffix; // "L", "T", "R" ...
    int lanes;
    int volume;
    int sharedCode = 0;
};

using TwoWayStopRecord = std::unique_ptr<HCM6th_TWSC_IN>;
using AllWayStopRecord = std::unique_ptr<HCM6th_AWSC_IN>;

// Flows at their peak, a quarter of an hour, no heavy vehicles, level, lanes of 12 feet.
inline TwoWayStopRecord makeTwoWayStop() {
    auto record = std::make_unique<HCM6th_TWSC_IN>();
    HCM6thIntersectionInformationT& node = record->IntersectionInformation;
    node.nodeType = 3;
    node.lenghtOfAnalysisPeriod = 0.25;
    node.vehicleLength = 25;
    node.pedSpeed = 3.5;
    return record;
}

inline HCM6thApproachInformationT& addApproach(HCM6th_TWSC_IN& record, const std::string& name,
                                               int signControl,
                                               std::initializer_list<TurnInput> turns,
                                               double heavyVehicles = 0) {
    HCM6thIntersectionInformationT& node = record.IntersectionInformation;
    HCM6thApproachInformationT& approach = node.approachesAtIntersection[node.numberOfApproaches++];
    approach.recordName = name;
    approach.signControl = signControl;
    for (const TurnInput& turn : turns) {
        HCM6thMovementInformationT& movement =
            approach.movementsAtIntersection[approach.numberOfMovements++];
        movement.recordName = name + turn.suffix;
        movement.numberOfLanes = turn.lanes;
        movement.volume = turn.volume;
        movement.sharedCode = turn.sharedCode;
        movement.peakHourFactor = movement.growthFactor = 100;
        movement.proportionOfHeavyVehicles = heavyVehicles;
        movement.width = 12;
        movement.proportionTimeBlockedByPlatoon = -1;
        // A free approach counts its through lanes only.
        if (signControl != 0 || turn.suffix == "T")
            approach.numberOfLanes = approach.numberOfLanes + turn.lanes;
    }
    return approach;
}

inline AllWayStopRecord makeAllWayStop() {
    auto record = std::make_unique<HCM6th_AWSC_IN>();
    HCM6thIntersectionInformation& node = record->IntersectionInformation;
    node.nodeType = 3;
    node.threshold = 0.1;
    node.alpha = 0.01;
    node.lenghtOfAnalysisPeriod = 15;
    return record;
}

// Where a movement leaves, in eighths of a circle from the leg that it enters by
inline int legsFurther(std::string_view suffix) {
    if (suffix == "L") return 2;
    if (suffix == "T") return 4;
    return suffix == "R" ? 6 : 0;
}

inline HCM6thApproachInformation& addApproach(HCM6th_AWSC_IN& record, const std::string& name,
                                              std::initializer_list<TurnInput> turns,
                                              double peakHourFactor = 1, double heavyVehicles = 0) {
    constexpr std::array ring = {"NB", "NE", "EB", "SE", "SB", "SW", "WB", "NW"};
    const auto leg = [&](int steps) {
        return ring[static_cast<std::size_t>(std::find(ring.begin(), ring.end(), name) -
                                             ring.begin() + steps) %
                    ring.size()];
    };
    HCM6thIntersectionInformation& node = record.IntersectionInformation;
    HCM6thApproachInformation& approach = node.approachesAtIntersection[node.numberOfApproaches++];
    approach.recordName = name;
    approach.signControl = 1;
    for (const TurnInput& turn : turns) {
        AWSCMovementRecord& movement =
            approach.movementsAtIntersection[approach.numberOfMovements++];
        movement.recordName = name + turn.suffix;
        movement.numberOfLanes = turn.lanes;
        movement.volume = turn.volume;
        movement.sharedCode = turn.sharedCode;
        movement.peakHourFactor = peakHourFactor;
        movement.growthFactor = 100;
        movement.destinationApproachRecordName = leg(legsFurther(turn.suffix));
        approach.numberOfLanes = approach.numberOfLanes + turn.lanes;
    }
    for (AWSCLaneRecord& lane : approach.lanesAtIntersection)
        lane.proportionHeavyVehicles = heavyVehicles;
    return approach;
}

// Drives a network for hours and prints what its roads carried, who met whom and who stood longest:
//     traffic_study NETWORK.pon [HOURS [SEED]]
//     traffic_study roundabout LANES VEHICLES-AN-HOUR PEDESTRIANS-AN-HOUR [HOURS [SEED]]
//     traffic_study boulevard FEET VEHICLES-ALONG VEHICLES-ACROSS [HOURS [SEED [TRUCK-PERCENT]]]
//     traffic_study divided FEET VEHICLES-A-LEG CONTROL [HOURS [SEED [CROSSINGS-A-SIDE]]]
//     traffic_study downtown SIDE FEET LANES VEHICLES-A-LEG LEFT-PERCENT BAYS ISLANDS
//         [HOURS [SEED [CONTROL]]]
//     traffic_study drawn NUMBER [HOURS [SEED]]      any town, drawn at random
// CONTROL is one of DividedTown.h. It takes the programs' data files, so build these first.
#include "Downtown.h"
#include "Folders.h"
#include "RandomTown.h"
#include "SimulationRig.h"
#include "TrafficWatch.h"
#include <cstdio>

namespace quillon {
namespace {

void BuildRoundabout(SimulationRig& run, int lanes, int vehiclesAnHour, int pedestrians) {
    run.Build([&](NetworkBuilder& builder, TCNetwork& net) {
        junctions::Roundabout(builder, net, lanes);
        junctions::Pedestrians(builder, pedestrians);
        const int sum = 4 * 330 * lanes;
        for (const char* leg : junctions::kLegs)
            for (const auto& group : builder.Approach(junctions::kNode, leg).lngrps)
                if (group)
                    group->mLaneGroupVolume =
                        int16_t(group->mLaneGroupVolume * vehiclesAnHour / sum);
    });
}

// Four signals along a busy street
void BuildRow(SimulationRig& run, int apart, int vehicles) {
    run.Build([=](NetworkBuilder& builder, TCNetwork&) {
        std::vector<int> street{11};
        for (int node = 1; node <= 4; ++node) {
            builder.Signal(node, node * apart, 0);
            builder.External(10 * node + 3, node * apart, -900);
            builder.External(10 * node + 4, node * apart, 900);
            street.push_back(node);
        }
        builder.External(11, apart - 1500, 0);
        builder.External(12, 4 * apart + 1500, 0);
        street.push_back(12);
        builder.Street("Main Street", 35, street);
        for (int node = 1; node <= 4; ++node)
            builder.Street("Cross Street", 30, {10 * node + 3, node, 10 * node + 4});
        builder.Connect();
        for (int node = 1; node <= 4; ++node) {
            for (const char* leg : {"EB", "WB"})
                builder.Leg(node, leg, {0, vehicles / 12, true}, {2, vehicles},
                            {0, vehicles / 12, true});
            for (const char* leg : {"NB", "SB"})
                builder.Leg(node, leg, {0, vehicles / 12, true}, {1, vehicles / 4},
                            {0, vehicles / 12, true});
            builder.Timing(node, PRETIMED_CONTROLLER_TYPE, 17 * node,
                           {{2, 40}, {4, 30}, {6, 40}, {8, 30}});
        }
    });
}

// Any of the three kinds of town
void BuildDrawn(SimulationRig& run, unsigned number) {
    std::mt19937 dice(number);
    const auto between = [&dice](int least, int most) {
        return least + int(dice() % unsigned(most - least + 1));
    };
    const auto control = DividedTown::Control(between(0, 3));
    const int lanes = between(1, 2);
    if (number % 4 == 0)
        run.Build([number](NetworkBuilder& builder, TCNetwork& net) {
            const RandomTown town(builder, net, number);
        });
    else if (number % 4 == 1)
        run.Build(DividedTown{between(40, 150), lanes * between(150, 350), control, between(1, 2),
                              between(1, 2), lanes});
    else
        run.Build(Downtown{.side = between(2, 5),
                           .apart = between(200, 600),
                           .lanes = lanes,
                           .volume = lanes * between(200, 400),
                           .left = between(10, 30),
                           .bays = between(1, 3) == 1,
                           .islands = between(1, 3) == 1,
                           .control = between(1, 3) == 1 ? control : DividedTown::FourSignals});
}

void Print(const SimulationRig& run, const TrafficWatch& watch) {
    double served = 0, delay = 0, stops = 0;
    for (const TLink* link : run.scheduler.Links())
        for (const auto& movement : link->mDirectionsStatInfo)
            if (movement) {
                const TIntvlStatInfo& counted = movement->GetInterval(-1);
                served += counted.mExitedVehsNumber;
                delay += counted.mIntvlMaxSpeedDelay;
                stops += counted.stops;
            }
    std::printf("left links %.0f, delay %.1f h, stops %.0f, longest stand %.0f s: %s\n", served,
                delay / kTicksPerHour, stops, watch.longestStand / 10.0,
                watch.longestStanding.c_str());
    std::printf("%zu collisions\n", watch.collisions.size());
    for (const std::string& collision : watch.collisions) std::printf("  %s\n", collision.c_str());
    std::printf("%zu red lights run\n", watch.redLights.size());
    for (const std::string& one : watch.redLights) std::printf("  %s\n", one.c_str());
    for (const std::string& line : run.log) std::printf("%s\n", line.c_str());
}

} // namespace
} // namespace quillon

int main(int count, char** arguments) {
    using namespace quillon;
    const auto number = [&](int index, double otherwise) {
        return index < count ? std::atof(arguments[index]) : otherwise;
    };
    if (count < 2) return 1;
    SetProgramFolder(std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../../bin");
    SimulationRig run;
    const std::string_view what = arguments[1];
    const auto whole = [&](int index, int otherwise) { return int(number(index, otherwise)); };
    int first = 5;
    if (what == "roundabout") {
        BuildRoundabout(run, whole(2, 2), whole(3, 2700), whole(4, 0));
    } else if (what == "row") {
        BuildRow(run, whole(2, 250), whole(3, 900));
        first = 4;
    } else if (what == "boulevard") {
        run.Build(Boulevard{whole(2, 60), whole(3, 800), whole(4, 200), whole(7, 2)});
    } else if (what == "divided") {
        run.Build(DividedTown{whole(2, 40), whole(3, 300), DividedTown::Control(whole(4, 0)),
                              whole(7, 2), whole(7, 2)});
    } else if (what == "downtown") {
        run.Build(Downtown{whole(2, 5), whole(3, 250), whole(4, 2), whole(5, 720), whole(6, 17),
                           whole(7, 0) != 0, whole(8, 0) != 0, DividedTown::Control(whole(11, 1))});
        first = 9;
    } else if (what == "drawn") {
        BuildDrawn(run, unsigned(whole(2, 1)));
        first = 3;
    } else {
        run.OpenCopyOf(arguments[1]);
        first = 2;
    }
    run.Schedule(600, int(3600 * number(first, 1)), int(number(first + 1, 1)));
    TrafficWatch watch(run.scheduler);
    constexpr int slices = 1200;
    std::string outflow;
    int left = 0, sinceReset = 0;
    run.Record([&] {
        watch();
        run.scheduler.ForEachVehicle(
            [&](const TVehicle& vehicle) { left += vehicle.mNodeId == 0; });
        if (++sinceReset < slices) return;
        outflow += " " + std::to_string(std::exchange(left, 0));
        sinceReset = 0;
    });
    std::printf("left the network in each ten minutes:%s\n", outflow.c_str());
    Print(run, watch);
}

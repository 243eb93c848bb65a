// Drives a network for hours and prints what its roads carried, who met whom and who stood longest:
//     traffic_study NETWORK.pon [HOURS [SEED]]
//     traffic_study roundabout LANES VEHICLES-AN-HOUR PEDESTRIANS-AN-HOUR [HOURS [SEED]]
//     traffic_study divided FEET VEHICLES-A-LEG CONTROL [HOURS [SEED [CROSSINGS-A-SIDE]]]
//     traffic_study blocks FEET VEHICLES-A-LEG CONTROL [HOURS [SEED [CROSSINGS-A-SIDE]]]
// CONTROL is one of DividedTown.h. It takes the programs' data files, so build these first.
#include "DividedTown.h"
#include "Folders.h"
#include "Junctions.h"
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

// Ordinary blocks of two-way streets
struct Blocks {
    int apart, through;
    DividedTown::Control control;
    int side;

    void operator()(NetworkBuilder& builder, TCNetwork&) const {
        const auto node = [](int column, int row) { return 1 + 10 * row + column; };
        int edge = 1000;
        for (int row = 0; row < side; ++row)
            for (int column = 0; column < side; ++column)
                builder.Node(control <= DividedTown::FourSignals ? OT_SIGNAL : OT_UNSIG,
                             node(column, row), column * apart, row * apart);
        const int last = (side - 1) * apart;
        for (int at = 0; at < side; ++at)
            for (const bool across : {true, false}) {
                std::vector<int> nodes{edge++};
                for (int i = 0; i < side; ++i) nodes.push_back(across ? node(i, at) : node(at, i));
                nodes.push_back(edge++);
                builder.External(nodes.front(), across ? -800 : at * apart,
                                 across ? at * apart : -800);
                builder.External(nodes.back(), across ? last + 800 : at * apart,
                                 across ? at * apart : last + 800);
                builder.Street(across ? "Street" : "Avenue", 30, nodes);
            }
        builder.Connect();
        for (int row = 0; row < side; ++row)
            for (int column = 0; column < side; ++column) {
                const int id = node(column, row);
                for (const char* leg : {"NB", "SB", "EB", "WB"}) {
                    builder.Leg(id, leg, {0, through / 3, true}, {1, through},
                                {0, through / 3, true});
                    if (control == DividedTown::StopOnSideStreets &&
                        (leg[0] == 'E' || leg[0] == 'W'))
                        builder.Control(id, leg, UNSIGNAL_FREE);
                }
                if (control <= DividedTown::FourSignals)
                    builder.Timing(id, PRETIMED_CONTROLLER_TYPE, 0,
                                   {{2, 35}, {4, 35}, {6, 35}, {8, 35}});
            }
    }
};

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
    } else if (what == "divided") {
        run.Build(DividedTown{whole(2, 40), whole(3, 300), DividedTown::Control(whole(4, 0)),
                              whole(7, 2), whole(7, 2)});
    } else if (what == "blocks") {
        run.Build(
            Blocks{whole(2, 300), whole(3, 400), DividedTown::Control(whole(4, 0)), whole(7, 3)});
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
            [&](const TVehicle& vehicle) { left += vehicle.mCurNodeId == 0; });
        if (++sinceReset < slices) return;
        outflow += " " + std::to_string(std::exchange(left, 0));
        sinceReset = 0;
    });
    std::printf("left the network in each ten minutes:%s\n", outflow.c_str());
    Print(run, watch);
}

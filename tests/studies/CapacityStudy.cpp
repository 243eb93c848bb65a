// What saturated approaches carry: capacity_study [SEEDS [FILTER]]
#include "Folders.h"
#include "Junctions.h"
#include "PonSignalUnit.h"
#include "SimNetManagerUnit.h"
#include "SimulationRig.h"
#include <cstdio>
#include <map>

namespace quillon {
namespace {

using Legs = std::vector<std::string>;

void Scale(NetworkBuilder& builder, const Legs& legs, double factor) {
    for (const std::string& leg : legs)
        for (const auto& group : builder.Approach(junctions::kNode, leg).lngrps)
            if (group) group->mLaneGroupVolume = int16_t(group->mLaneGroupVolume * factor);
}

void Served(const char* name, const std::function<void(NetworkBuilder&, TCNetwork&)>& build,
            int seeds) {
    std::map<std::string, std::vector<double>> figures;
    for (int seed = 1; seed <= seeds; ++seed) {
        SimulationRig run;
        run.Build(build);
        run.Schedule(300, 1800, seed);
        run.Record();
        for (const char* leg : junctions::kLegs)
            for (const DirectionEnum movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN})
                figures[std::string(leg) + "-ULLTRR"[int(movement)]].push_back(
                    2.0 * run.Counted(junctions::kNode, leg, movement).mExitedVehsNumber);
    }
    double all = 0;
    std::printf("%-28s", name);
    for (const auto& [key, values] : figures) {
        double sum = 0;
        for (const double value : values) sum += value;
        all += sum / seeds;
        std::printf(" %s %4.0f", key.c_str(), sum / seeds);
    }
    std::printf("  all %5.0f\n", all);
    std::fflush(stdout);
}

// By place in the queue, as in a field study: stop bar to stop bar
void Headways(int seeds) {
    std::vector<double> sum(16), count(16);
    for (int seed = 1; seed <= seeds; ++seed) {
        SimulationRig run;
        run.Build([](NetworkBuilder& builder, TCNetwork& net) {
            junctions::Signal(builder, net);
            for (const char* leg : junctions::kLegs)
                builder.Leg(junctions::kNode, leg, {0, 0}, {1, *leg == 'N' ? 1500 : 0}, {0, 0});
            junctions::TwoPhases(builder);
        });
        run.Schedule(300, 3600, seed);
        int place = 99, last = 0;
        bool wasGreen = false;
        run.Record([&] {
            const auto& signal =
                static_cast<const ::TSignalized&>(run.scheduler.Node(junctions::kNode)->road);
            const int slot = NetworkBuilder::Slot("NB");
            const bool green =
                signal.mNodeTrafficSignals[slot][LN_THRU] == PROT_GREEN_TRAFFIC_SIGNAL;
            const int now = run.scheduler.NetworkTime();
            if (green && !wasGreen) {
                place = 0;
                last = now - signal.mNodeSignalsDuration[slot][LN_THRU];
            }
            wasGreen = green;
            run.scheduler.ForEachVehicle([&](const TVehicle& vehicle) {
                if (vehicle.mPrev.mNodeId != junctions::kNode ||
                    vehicle.mNodeId == junctions::kNode || place >= 15)
                    return;
                sum[place] += now - last;
                ++count[place++];
                last = now;
            });
        });
    }
    std::printf("headways, s:");
    double saturated = 0, greens = 0, startUp = 0;
    for (int place = 0; place < 15; ++place) {
        if (count[place] == 0) break;
        std::printf(" %.2f", sum[place] / count[place] / 10);
        if (place >= 4) saturated += sum[place], greens += count[place];
    }
    saturated /= 10 * greens;
    for (int place = 0; place < 4; ++place) startUp += sum[place] / count[place] / 10 - saturated;
    std::printf("\nsaturation flow %.0f, start-up lost time %.2f s\n", 3600 / saturated, startUp);
    std::fflush(stdout);
}

} // namespace
} // namespace quillon

int main(int count, char** arguments) {
    using namespace quillon;
    SetProgramFolder(std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../../bin");
    const int seeds = count > 1 ? std::atoi(arguments[1]) : 4;
    const std::string filter = count > 2 ? arguments[2] : "";
    if (filter.empty() || filter == "headways") Headways(seeds);
    for (const junctions::Junction& junction : junctions::All()) {
        const std::string name = junction.name;
        if (!filter.empty() && name != filter) continue;
        Served(
            junction.name,
            [&](NetworkBuilder& builder, TCNetwork& net) {
                junction.build(builder, net);
                Scale(builder, {"NB", "SB", "EB", "WB"}, 2.5);
            },
            seeds);
        if (name == "TwoWayStop")
            Served(
                "minor of TwoWayStop",
                [&](NetworkBuilder& builder, TCNetwork& net) {
                    junction.build(builder, net);
                    Scale(builder, {"NB", "SB"}, 5);
                },
                seeds);
        if (name.find("oundabout") != name.npos)
            Served(
                "  two legs of it",
                [&](NetworkBuilder& builder, TCNetwork& net) {
                    junction.build(builder, net);
                    Scale(builder, {"NB", "SB"}, 3);
                },
                seeds);
    }
}

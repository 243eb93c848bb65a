// Drives a network for hours and prints what its roads carried, who met whom and who stood longest:
// traffic_study NETWORK.pon [HOURS [SEED]], or traffic_study roundabout LANES VEHICLES-AN-HOUR
// [HOURS [SEED]]. It takes the programs' data files, so build these first.
#include "Folders.h"
#include "Junctions.h"
#include "SimulationRig.h"
#include "TrafficWatch.h"
#include <cstdio>
#include <cstring>

namespace quillon {
namespace {

void BuildRoundabout(SimulationRig& run, int lanes, int vehiclesAnHour) {
    run.Build([&](NetworkBuilder& builder, TCNetwork& net) {
        junctions::Roundabout(builder, net, lanes);
        const int sum = 4 * 330 * lanes;
        for (const char* leg : junctions::kLegs)
            for (const auto& group : builder.Approach(junctions::kNode, leg).lngrps)
                if (group)
                    group->mLaneGroupVolume =
                        int16_t(group->mLaneGroupVolume * vehiclesAnHour / sum);
    });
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
    const bool roundabout = std::strcmp(arguments[1], "roundabout") == 0;
    if (roundabout)
        BuildRoundabout(run, int(number(2, 2)), int(number(3, 2700)));
    else
        run.OpenCopyOf(arguments[1]);
    const int first = roundabout ? 4 : 2;
    run.Schedule(600, int(3600 * number(first, 1)), int(number(first + 1, 1)));
    TrafficWatch watch(run.scheduler);
    run.Record(std::ref(watch));
    Print(run, watch);
}

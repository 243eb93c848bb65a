// Two-way stops: for how much of the time the platoons of nearby signals leave no gaps in the major
// street's traffic.
#include "PonNodeSUnit.h"
#include "UnsigAnalysis.h"
#include "UsUnits.h"
#include <cmath>

namespace {

// What one lane group of the signal sends into the link. Seconds and vehicles an hour.
struct PlatoonSource {
    double green = 0;
    double volume = 0, saturationFlow = 1;
    double passing = 0; // of its volume, what goes straight through the stop-controlled node
};

// How platoons spread on their way down one link.
struct Dispersion {
    double cycle;
    double smoothing;    // of the flow, a second
    double blockingFlow; // from which on nobody finds a gap

    double BlockedSeconds(const PlatoonSource& source) const;
};

double Dispersion::BlockedSeconds(const PlatoonSource& source) const {
    const auto& [green, volume, saturationFlow, passing] = source;
    if (volume == 0 || green == 0 || saturationFlow == 0) return 0;
    const double onGreen = std::min(1.0, green / cycle);
    double clearing = volume * cycle * (1 - onGreen) / saturationFlow;
    if (const double spare = saturationFlow * green - onGreen * cycle * volume; spare != 0)
        clearing += onGreen * cycle * volume * clearing / spare;

    const double discharge = saturationFlow * passing / volume;
    const double peak = (1 - std::pow(1 - smoothing, clearing)) * discharge;
    clearing = std::min(clearing, green);
    const double atEndOfGreen =
        passing + (peak - passing) * std::pow(1 - smoothing, green - clearing);
    if (std::max(peak, atEndOfGreen) < blockingFlow) return 0;

    const auto lag = [&](double ratio) {
        return std::log((1 - blockingFlow / discharge) * ratio) / std::log(1 - smoothing);
    };
    const double peakRatio = (peak - passing) / (blockingFlow - passing);
    double blocked = green - lag(atEndOfGreen / blockingFlow);
    if (peak < blockingFlow)
        blocked = lag(peakRatio) + (green - clearing);
    else if (atEndOfGreen < blockingFlow)
        blocked = clearing - lag(peakRatio);
    return std::isfinite(blocked) ? blocked : 0;
}

double ShareOfInput(const TInpFlow& inputs, const TSLaneGroup& source) {
    for (int i = 1; i < inputs.nUsed; ++i)
        if (inputs.mNodeIds[i] == source.mLaneGroupNodeId &&
            inputs.Dirs[i] == source.mLaneGroupApproachId &&
            inputs.LGs[i] == source.mLaneGroupDirection)
            return inputs.perc10000[i] / 10000.0;
    return 0;
}

double BlockedShareOfTime(const NearSignal& near, TSLaneGroup& through, double dispersionFactor,
                          double blockingFlow) {
    constexpr int kAllPhases = 2;
    TSTimePlan& plan = *near.signal->SPlan();
    plan.CalcAvgActGreens();
    const double travelFactor = 1 / (1 + dispersionFactor);
    const Dispersion dispersion{
        .cycle = plan.actCycles[kAveraged] / 10.0,
        .smoothing = 1 / (1 + dispersionFactor * travelFactor * near.travelTime / 10),
        .blockingFlow = blockingFlow};
    if (dispersion.cycle <= 0) return 0;

    TInpFlow inputs;
    inputs.FindInputs(through.LaneGroupNet(), 0, through.LaneGroupApproach(),
                      through.mLaneGroupDirection);
    const auto blockedBy = [&](const TSLaneGroup& group, int phases) {
        TGreenFlowPattern greens;
        group.MakePhaseArrayHCM(greens, phases, true, false);
        PlatoonSource source{.green = greens.TotalTimeFlowRateOverBase(0) / 10.0};
        source.saturationFlow = group.GetSatFlowRateProt();
        source.volume = std::min<double>(group.mLGTotalVolume,
                                         source.saturationFlow * source.green / dispersion.cycle);
        source.passing =
            std::min(ShareOfInput(inputs, group) * through.mLGTotalVolume, source.volume);
        return dispersion.BlockedSeconds(source);
    };
    const TSLaneGroup* straight = near.GroupFrom(near.StraightApproach());
    const std::vector<TSLaneGroup*> turning = near.TurningGroups(near.StraightApproach());
    return ((straight ? blockedBy(*straight, kAllPhases) : 0) +
            (turning.empty() ? 0 : blockedBy(*turning.back(), SIM_PERMITTED))) /
           dispersion.cycle;
}

} // namespace

void THCMUnsigAnalysis::CalcUpstreamSignals() {
    constexpr double kBlockingFlowPerLane = 1000;
    dirs.ForEachLeg([&](Slot slot, TSApproach& approach) {
        const std::optional<NearSignal> near =
            IsMinor(slot) ? std::nullopt : NearSignal::Of(approach);
        if (!near) return;
        approach.UNS_Dist =
            node->GetNodeNet().mIsMetric ? Round(near->feet / us_units::kFeetPerMetre) : near->feet;
        TSLaneGroup* through = dirs.Group(slot, SIM_THRU_MOVEMENT);
        if (!through) return;
        const double blockingFlow =
            kBlockingFlowPerLane * std::max<int>(through->mLaneGroupLanesNumber, 1);
        plat[through->UNSMovementNumber] =
            BlockedShareOfTime(*near, *through, b4Lane ? 0.35 : 0.40, blockingFlow);
        sat_main[through->UNSMovementNumber] = 1.5 * blockingFlow;
    });

    // unblocked, by the direction of the major street
    const double first = 1 - plat[2], second = 1 - plat[5];
    const double both =
        std::max(0.0, 1 - std::max(plat[2], plat[5]) + std::min(plat[2], plat[5]) / 2);
    for (TSLaneGroup* group : movementLGs) {
        if (!group) continue;
        switch (group->UNSMovementNumber) {
        case 1:
        case 12: group->UNS_px[0] = second; break;
        case 4:
        case 9: group->UNS_px[0] = first; break;
        case 7:
        case 8: group->UNS_px = {{both, first, second}}; break;
        case 10:
        case 11: group->UNS_px = {{both, second, first}}; break;
        default: group->UNS_px[0] = 1;
        }
    }
}

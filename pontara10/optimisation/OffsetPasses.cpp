#include "OffsetPasses.h"
#include "ClusterOptimiser.h"
#include "CommonExceptionsUnit.h"
#include "OffsetOptimiser.h"
#include "PhaseOrderTips.h"

namespace {

constexpr OffsetPass Offsets(int step) {
    return {step};
}
constexpr OffsetPass OffsetsAndOrder(int step) {
    return {step, true};
}
constexpr OffsetPass Clusters(int step, int minCF) {
    return {step, false, minCF, true};
}

const std::vector<OffsetPass> kLevels[kOffsetLevels] = {
    {OffsetsAndOrder(4)},
    {OffsetsAndOrder(1)},
    {OffsetsAndOrder(4), Clusters(4, 90), Offsets(1)},
    {OffsetsAndOrder(2), Clusters(2, 90), OffsetsAndOrder(1)},
    {OffsetsAndOrder(4), Clusters(4, 90), Offsets(2), Clusters(2, 70), OffsetsAndOrder(1)},
};
const std::vector<OffsetPass> kDetails[] = {
    {OffsetsAndOrder(4)},
    // Its clusters go by the factors from before the first pass.
    {{.step = 8, .leadLag = true, .renewsFactors = true}, {.step = 2, .minCF = 90}, Offsets(2)},
    {OffsetsAndOrder(2), Clusters(1, 90), Offsets(1)},
};

const char* TitleOf(const OffsetPass& pass, const OffsetOptions& options) {
    if (pass.ShiftsClusters()) return "Optimize Cluster Offsets";
    return pass.leadLag && options.leadLag ? "Optimize Offsets and Phase Order, Incremental"
                                           : "Optimize Offsets, Incremental";
}

void OptimizeZoneSplits(TSNetwork& net, const std::string& zone) {
    try {
        for (TSSignal* signal : SignalsOf(net))
            if (net.NodeInZone(signal->mNodeId, zone) && !signal->SPlan()->mTimePlanIsLocked)
                signal->SetNodeData(0, itCycle);
    } catch (std::exception& error) {
        RaisePreparedException(error, "TOptOffsetWnd.OptSpiltsClick");
    }
}

// The calculation weights delays only while this lives.
class OffsetWeighting {
public:
    OffsetWeighting(OptRunState& state, bool weighted) : run(state) {
        run.InOffsetOpt = true;
        run.UseOffsetWeight = weighted;
    }
    ~OffsetWeighting() { run.InOffsetOpt = false; }

private:
    OptRunState& run;
};

} // namespace

std::string OffsetPass::Description(int number) const {
    const std::string name = "Pass " + std::to_string(number),
                      seconds = ", step " + std::to_string(step);
    if (ShiftsClusters())
        return name + ", clustering offset optimization" + seconds + ", CF " +
               std::to_string(minCF);
    return name + ", offset" + (leadLag ? " and l/l optimization" : "") + seconds;
}

std::span<const OffsetPass> PassesOfLevel(int level) {
    return kLevels[std::clamp(level, 0, kOffsetLevels - 1)];
}

std::span<const OffsetPass> PassesOfDetail(int detail) {
    return kDetails[std::clamp<int>(detail, 0, std::size(kDetails) - 1)];
}

bool RunOffsetPass(TSNetwork& net, const OffsetPass& pass, const OffsetOptions& options,
                   IProgress& progress) {
    if (pass.renewsFactors) net.UpdateNodeApproachesCoordFactors("%any%");
    OffsetOptimiser optimiser(net, progress);
    if (pass.ShiftsClusters())
        ClusterOptimize(optimiser, pass.minCF, options.zone, 10 * pass.step);
    else
        optimiser.OptAllOffsets(pass.leadLag && options.leadLag ? PhaseOrder::Swappable
                                                                : PhaseOrder::Keep,
                                options.zone, 10 * pass.step);
    return !progress.CheckForCancel();
}

bool OptimizeNetworkOffsets(TSNetwork& net, const OffsetOptions& options, IProgress& progress,
                            TErrorCheckBase& log) {
    bool told = false;
    OptimiseInOneStep(net, [&] {
        const OffsetWeighting weighting(net.mOptRun, options.weightRefPhase);
        if (options.optimiseSplits) OptimizeZoneSplits(net, options.zone);
        for (const OffsetPass& pass : PassesOfLevel(options.level)) {
            progress.SetTitle(TitleOf(pass, options));
            if (!RunOffsetPass(net, pass, options, progress)) return;
        }
        progress.SetTitle("Optimize Offsets, Check Phase Orders");
        told =
            ImprovementOpt(net, progress, options.zone,
                           options.leadLag ? PhaseOrderWas::Optimised : PhaseOrderWas::Kept, log);
    });
    return told;
}

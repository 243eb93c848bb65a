#include "CycleRun.h"
#include "ActivityLog.h"
#include "NumberTexts.h"
#include "OffsetPasses.h"
#include "PhaseOrderTips.h"
#include "PonOptDM.h"
#include "SavedTimings.h"
#include "ZoneCycles.h"

namespace {

// The calculation weights delays, and timings go to their file, only while this lives.
class RecordedRun {
public:
    RecordedRun(TdmOpt& records, const CycleOptions& options) : dmOpt(records) {
        dmOpt.Clear();
        dmOpt.Run().InOpt = true;
        dmOpt.Run().PhaseChoice = options.phaseChoice;
        dmOpt.Run().Weight = options.weight;
        dmOpt.Run().WriteTiming = options.writeTiming;
        dmOpt.CreateTimingFile(options.zone);
    }
    ~RecordedRun() {
        dmOpt.FreeTimingFile();
        dmOpt.Run().InOpt = dmOpt.Run().WriteTiming = false;
    }

private:
    TdmOpt& dmOpt;
};

class CycleRun {
public:
    CycleRun(TSNetwork& network, TdmOpt& records, const CycleOptions& choices, IProgress& window)
        : net(network), dmOpt(records), options(choices), progress(window),
          cycles(CyclesToTry(options)) {}

    CycleCandidates Run() {
        const bool wasChanged = net.mNetworkIsChanged;
        NetTrans trials(net, false);
        net.CalcNatCycs(0);
        const auto starting = SaveNetNodesTimePlans(net);
        try {
            const RecordedRun recorded(dmOpt, options);
            for (const CycleToTry& cycle : cycles) {
                if (progress.CheckForCancel()) break;
                RestoreNetNodesTimePlans(net, *starting);
                RecalculateNow(net);
                if (!Optimise(cycle.evaluated) || !Preserve(cycle.nominal)) break;
                Record(cycle.evaluated);
            }
        } catch (const std::exception& error) { LogCycleFailure(error); }
        RestoreNetNodesTimePlans(net, *starting);
        RecalculateNow(net);
        net.mNetworkIsChanged = wasChanged || ownFileReplaced;
        trials.end();
        return std::move(candidates);
    }

private:
    // false after a cancel
    bool Step(const std::string& first, const std::string& second, int tenthsDone) {
        progress.SetLabel(1, first);
        progress.SetLabel(2, second);
        progress.SetPercent(
            static_cast<int>((10 * candidates.size() + tenthsDone) * 100 / (10 * cycles.size())),
            -1);
        return !progress.CheckForCancel();
    }

    bool Optimise(int seconds) {
        progress.SetTitle("Optimizing cycle lengths");
        progress.SetLabel(3, "");
        progress.SetLabel(4, "Cycle Length = " + std::to_string(seconds));
        if (!Step("Setting Splits", "", 0)) return false;
        ZoneCycles zone(net, options.zone, seconds);
        zone.UpdateZoneNodesControlTypes();
        zone.SetZoneNodesMoeTypes();

        if (!Step("Finding Independents", "and Halfs.", 1)) return false;
        zone.OptimizeZoneNodesCycles(options.allowUnCoordFactor, options.halfCycles);

        if (!Step("", "", 2)) return false;
        for (const OffsetPass& pass : PassesOfDetail(options.offsetDetail))
            if (!RunOffsetPass(net, pass, {.zone = options.zone, .leadLag = options.phaseSequence},
                               progress))
                return false;
        return Step("Calculating MOEs", "", 8);
    }

    bool Preserve(int seconds) {
        if (!options.preserveFiles) return true;
        const std::filesystem::path file = PreservedFileName(net.NetworkFileName, seconds);
        if (!net.SaveFile(file, TCNetwork::SaveMode::Copy)) {
            AddToActivityLog("Save", "Could not save to " + FromDisplay(file.string()) +
                                         " temporary file.");
            return false;
        }
        ownFileReplaced |= file == net.NetworkFileName;
        return true;
    }

    void Record(int seconds) {
        CycleCandidate candidate{std::make_unique<TCicleOptimizationMOEInfo>(),
                                 SaveNetNodesTimePlans(net)};
        dmOpt.Cycle = 10 * seconds;
        int shown = -1;
        net.CalculateMOENetInfo(
            *candidate.moe, dmOpt.Cycle, options.zone, dmOpt, [&](const TProgressInfo& done) {
                const int percent =
                    std::clamp(MulDiv(done.CurrentPosition, 100, done.MaxPosition), 0, 100);
                if (std::exchange(shown, percent) != percent)
                    progress.SetTopProgressBar({"", percent});
            });
        candidates.push_back(std::move(candidate));
    }

    TSNetwork& net;
    TdmOpt& dmOpt;
    const CycleOptions& options;
    IProgress& progress;
    const std::vector<CycleToTry> cycles;
    CycleCandidates candidates;
    // by a preserved one: what the user had saved is now only in memory
    bool ownFileReplaced = false;
};

} // namespace

std::vector<CycleToTry> CyclesToTry(const CycleOptions& options) {
    std::vector<CycleToTry> cycles;
    int cycle = options.minCycle;
    do {
        const int evaluated = options.halfCycles ? cycle + cycle % 2 : cycle;
        if (options.increment == 1) cycle = evaluated;
        cycles.push_back({cycle, evaluated});
        cycle += std::max(options.increment, 1);
    } while (cycle <= options.maxCycle);
    return cycles;
}

std::filesystem::path PreservedFileName(const std::filesystem::path& network, int cycle) {
    constexpr size_t kSuffix = 4; // "-060"
    std::string name = network.empty() ? "noname" : network.stem().string();
    if (name.size() >= kSuffix) {
        const std::string end = name.substr(name.size() - kSuffix);
        const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
        if (end[0] == '-' && isDigit(end[1]) && isDigit(end[3])) name.resize(name.size() - kSuffix);
    }
    return network.parent_path() / (name + "-" + IntToStrZeroPad(cycle, 3) + ".pon");
}

CycleCandidates TryCycles(TSNetwork& net, TdmOpt& dmOpt, const CycleOptions& options,
                          IProgress& progress) {
    return CycleRun(net, dmOpt, options, progress).Run();
}

bool ChooseCyclesAutomatically(TSNetwork& net, const CycleCandidates& candidates,
                               const std::string& zone, IProgress& progress, TErrorCheckBase& log) {
    bool told = false;
    OptimiseInOneStep(net, [&] {
        UpdatePlans(net, findCycle2(net, candidates, zone), candidates, zone);
        progress.SetTitle("Checking Phase Order Improvements");
        told = ImprovementOpt(net, progress, zone, PhaseOrderWas::Optimised, log);
    });
    return told;
}

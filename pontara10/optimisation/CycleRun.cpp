#include "CycleRun.h"
#include "ActivityLog.h"
#include "InParallel.h"
#include "NumberTexts.h"
#include "OffsetPasses.h"
#include "PhaseOrderTips.h"
#include "PonOptDM.h"
#include "SavedTimings.h"
#include "ZoneCycles.h"
#include <atomic>
#include <deque>
#include <mutex>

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

template <typename Action> void ForEachSignalApproach(const TSNetwork& net, Action action) {
    for (const TSSignal* signal : SignalsOf(net)) ForEachApproach(*signal, action);
}

// What a cycle reports that is tried on another thread. The thread of the window shows it and tells
// it to stop.
class DistantProgress : public IProgress {
public:
    void SetTitle(const std::string& text) override {
        const std::lock_guard lock(guard);
        title = text;
    }
    void SetLabel(int line, const std::string& text) override {
        const std::lock_guard lock(guard);
        labels[line] = text;
    }
    void SetPercent(int top, int /*bottom*/) override { percent = top; }
    bool CheckForCancel() override { return cancelled; }

    void ShowOn(IProgress& window) {
        {
            const std::lock_guard lock(guard);
            window.SetTitle(title);
            for (int line = 1; line <= 4; ++line) window.SetLabel(line, labels[line]);
        }
        window.SetPercent(percent, -1);
    }

    std::atomic<bool> cancelled = false;

private:
    std::mutex guard;
    std::string title;
    IndexedArray<std::string, 1, 4> labels;
    std::atomic<int> percent = 0;
};

// Finds the best timing of one cycle on a copy of the network, and keeps no more of that than it
// found: in a large town many cycles may wait for a slow one before them.
class CycleTrial {
public:
    CycleTrial(const CycleOptions& choices, int cycle, int index, int count)
        : options(choices), seconds(cycle), place(index), cycles(count) {}

    void Run(const TSNetwork& source, const TNetNodesTimePlans& starting) {
        if (progress.cancelled) return;
        TSNetwork net(unwatched, source);
        isComplete = FindTiming(net, starting);
    }

    std::unique_ptr<TNetNodesTimePlans> timings;
    std::vector<int32_t> coordFactors; // of all approaches, by which zones are joined afterwards
    DistantProgress progress;
    std::atomic<bool> isComplete = false; // nothing changes any more

private:
    bool FindTiming(TSNetwork& net, const TNetNodesTimePlans& starting) {
        NetTrans trials(net, false);
        RestoreNetNodesTimePlans(net, starting);
        RecalculateNow(net);
        const bool found = Optimise(net);
        if (found) {
            timings = SaveNetNodesTimePlans(net);
            ForEachSignalApproach(net, [this](const TSApproach& approach) {
                coordFactors.push_back(approach.mApproachCoordFactor);
            });
        }
        trials.cancel(); // nobody looks at the copy any more
        return found;
    }

    // false after a cancel
    bool Step(const std::string& first, const std::string& second, int tenthsDone) {
        progress.SetLabel(1, first);
        progress.SetLabel(2, second);
        progress.SetPercent((10 * place + tenthsDone) * 100 / (10 * cycles), -1);
        return !progress.CheckForCancel();
    }

    bool Optimise(TSNetwork& net) {
        progress.SetTitle("Optimizing cycle lengths");
        progress.SetLabel(3, "");
        progress.SetLabel(4, "Cycle Length = " + std::to_string(seconds));
        if (!Step("Setting Splits", "", 0)) return false;
        ZoneCycles zone(net, options.zone, seconds);
        zone.UpdateZoneNodesControlTypes();
        zone.SetZoneNodesMoeTypes();

        if (!Step("Finding Independents", "and Halves.", 1)) return false;
        zone.OptimizeZoneNodesCycles(options.allowUnCoordFactor, options.halfCycles);

        if (!Step("", "", 2)) return false;
        for (const OffsetPass& pass : PassesOfDetail(options.offsetDetail))
            if (!RunOffsetPass(net, pass, {.zone = options.zone, .leadLag = options.phaseSequence},
                               progress))
                return false;
        return Step("Calculating MOEs", "", 8);
    }

    IEditorHost unwatched;
    const CycleOptions& options;
    const int seconds, place, cycles;
};

// The cycles are tried side by side. Their timings are then recorded on the network itself, one
// after the other.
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
            TryAll(*starting);
        } catch (const std::exception& error) { LogCycleFailure(error); }
        RestoreNetNodesTimePlans(net, *starting);
        RecalculateNow(net);
        net.mNetworkIsChanged = wasChanged || ownFileReplaced;
        trials.end();
        return std::move(candidates);
    }

private:
    void TryAll(const TNetNodesTimePlans& starting) {
        IEditorHost unwatched;
        const TSNetwork untouched(unwatched, net); // the network changes while cycles are recorded
        for (const CycleToTry& cycle : cycles)
            tried.emplace_back(options, cycle.evaluated, static_cast<int>(tried.size()),
                               static_cast<int>(cycles.size()));
        const auto run = [&](int index) {
            try {
                tried[static_cast<size_t>(index)].Run(untouched, starting);
            } catch (...) {
                CancelFrom(static_cast<size_t>(index)); // those before it are still wanted
                throw;
            }
        };
        const auto watch = [this] {
            try {
                RecordFinished();
            } catch (...) {
                CancelFrom(0);
                throw;
            }
        };
        InParallelWatched(static_cast<int>(tried.size()), run, watch);
    }

    void CancelFrom(size_t index) {
        for (; index < tried.size(); ++index) tried[index].progress.cancelled = true;
    }

    void RecordFinished() {
        while (!stopped && candidates.size() < cycles.size()) {
            CycleTrial& next = tried[candidates.size()];
            next.progress.ShowOn(progress);
            stopped = progress.CheckForCancel();
            if (!stopped && !next.isComplete) return;
            if (!stopped) {
                TakeOver(next);
                stopped = !Preserve(cycles[candidates.size()].nominal);
            }
            if (stopped) return CancelFrom(0);
            Record(cycles[candidates.size()].evaluated);
        }
    }

    void TakeOver(CycleTrial& trial) {
        RestoreNetNodesTimePlans(net, *std::exchange(trial.timings, nullptr));
        RecalculateNow(net);
        auto factor = trial.coordFactors.cbegin();
        ForEachSignalApproach(
            net, [&](TSApproach& approach) { approach.mApproachCoordFactor = *factor++; });
    }

    bool Preserve(int seconds) {
        if (!options.preserveFiles) return true;
        const std::filesystem::path file = PreservedFileName(net.NetworkFileName, seconds);
        if (!net.SaveFile(file, TCNetwork::SaveMode::Copy)) {
            AddToActivityLog("Save", "Could not save to " + FromDisplay(file.string()) +
                                         " temporary file.");
            return false;
        }
        if (net.FollowIfOwn(file)) {
            ownFileReplaced = true;
            net.bToBackup = false; // the next save would replace what has just been kept
        }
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
    std::deque<CycleTrial> tried;
    CycleCandidates candidates;
    bool stopped = false; // by the user, or because a file could not be written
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

std::vector<std::filesystem::path> FilesToReplace(const TSNetwork& net,
                                                  const CycleOptions& options) {
    std::vector<std::filesystem::path> files;
    if (!options.preserveFiles) return files;
    for (const CycleToTry& cycle : CyclesToTry(options)) {
        std::error_code unknown;
        std::filesystem::path file = PreservedFileName(net.NetworkFileName, cycle.nominal);
        if (std::filesystem::exists(file, unknown)) files.push_back(std::move(file));
    }
    return files;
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

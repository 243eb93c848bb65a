#pragma once
#include "NetworkBuilder.h"
#include "RegionalFormats.h"
#include "SimNodestUnit.h"
#include "SimSchedulerUnit.h"
#include "SimVehicleUnit.h"
#include "TemporaryFolder.h"
#include <functional>

namespace quillon {

// A simulation in a folder of its own, as its window would hold it. Its clock moves only when it is
// told to.
class SimulationRig : public ISimWindow, public ISimHost {
public:
    // The network is made with the stored classes, saved and opened.
    void Build(const std::function<void(NetworkBuilder&, TCNetwork&)>& make, bool metric = false) {
        const RegionalFormats region = Regional();
        SetRegional({.metric = metric}); // a new network takes its units and defaults from there
        TCNetwork made;
        SetRegional(region);
        NetworkBuilder builder(made);
        make(builder, made);
        for (int id = 1; id <= made.mMaxNodeId; ++id)
            if (TCNode* node = made.NetNode(id)) node->RecalcStage1(3);
        made.SaveFile(File(".pon"));
        Open();
    }
    void OpenCopyOf(const std::filesystem::path& network) {
        std::filesystem::copy_file(network, File(".pon"));
        Open();
    }
    void Open() {
        net.LoadSNetworkFile(File(".pon"));
        scheduler.MakeNetwork();
        scheduler.mFileIsReady = true;
    }

    // One interval that seeds and one that is recorded, from 7:00 on.
    void Schedule(int seedSeconds, int recordSeconds, int seed = 1) {
        auto& intervals = scheduler.mScheduledIntervals;
        intervals[0].mIntervalStartTime = kSeven - 10 * seedSeconds;
        intervals[0].mIntvlDuration = 10 * seedSeconds;
        intervals[0].randomSeed = seed;
        intervals[1].mIntvlDuration = 10 * recordSeconds;
        scheduler.SaveIntervals();
        scheduler.DirtySeedAndRun(false);
    }

    // To the end, where the traffic stays. `afterSlice` sees every half second, those of the
    // seeding too.
    void Record(const std::function<void()>& afterSlice = {}) {
        scheduler.mSchedState += SHED_STATE_REPORT_WHEN_DONE;
        scheduler.StartRecordMode();
        Finish(afterSlice);
    }
    void Finish(const std::function<void()>& afterSlice = {}) {
        while (scheduler.IsSeedingOrRecording()) {
            const int32_t before = scheduler.NetworkTime();
            scheduler.DoWork();
            if (afterSlice && scheduler.NetworkTime() != before) afterSlice();
        }
    }
    void LetPass(uint32_t milliseconds) {
        clock += milliseconds;
        scheduler.DoWork();
    }

    TLink& Link(int node, const std::string& leg) const {
        return *scheduler.Link(node, NetworkBuilder::Slot(leg));
    }
    const TIntvlStatInfo& Counted(int node, const std::string& leg,
                                  DirectionEnum movement = LN_THRU) const {
        return Link(node, leg).mDirectionsStatInfo[movement]->GetInterval(-1);
    }
    std::filesystem::path File(const std::string& ending) const {
        return folder / ("net" + ending);
    }

    void Log(const std::string& kind, const std::string& text) override {
        log.push_back(kind + ": " + text);
    }
    uint32_t TickCount() const override { return clock += clockStep; }
    void Sleep(int) override {}

    static constexpr int32_t kSeven = 252000;
    mutable uint32_t clock = 0xFFFFF000; // about to wrap round
    uint32_t clockStep = 0;              // with every look at it
    std::vector<std::string> log;
    TemporaryFolder folder{ShortPlace()};
    TSNetwork net{*this};
    TScheduler scheduler{net, *this};
};

} // namespace quillon

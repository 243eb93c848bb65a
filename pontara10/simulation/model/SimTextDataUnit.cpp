#include "SimTextDataUnit.h"
#include "ActivityLog.h"
#include "ClockTimes.h"
#include "CommonExceptionsUnit.h"
#include "PonTimingFileUnit.h"
#include "PonVolumeFileUnit.h"
#include "SimErrchkUnit.h"
#include "SimHelpers.h"
#include "SimNetworkUnit.h"
#include "Wrapping.h"

namespace quillon {

TDataAcc::TDataAcc(TSNetwork& network) : net(network) {}

// ---- the start of an interval ----

void TDataAcc::TimeRead(const TInterval& interval, const SimDataSettings& settings) {
    std::vector<TQuillonSTimePlan*> plans;
    for (TCNode* node : net.Nodes())
        if (node->IsSignal() && node->Plan()->NodeIds().front() == node->mNodeId)
            plans.push_back(SignalPlan(*node));
    for (TQuillonSTimePlan* plan : plans) plan->SetNoNextTimePlan();

    TTimingFile file(net);
    file.SetFilter({.planID = UpperCase(settings.PlanOf(interval))});
    file.ReadData(DataFilePath(net, settings.dataTimeFile));

    const int all = static_cast<int>(plans.size());
    const int read =
        static_cast<int>(std::ranges::count_if(plans, &TQuillonSTimePlan::mNextTimePlanIsSet));
    Report(kReadTimings, interval, read, all,
           "Read Timings, " + std::to_string(read) + " of " + std::to_string(all) +
               " Intersections Read. " + std::to_string(file.recsDone) + " Records.");
}

void TDataAcc::VolRead(const TInterval& interval, const SimDataSettings& settings, int32_t date) {
    TQuillonErrorCheck messages(net.SimHost(), "Quillon Volume: Errors and Warnings",
                                Sorting::Enabled);
    try {
        const int start = interval.dataTime >= 0 ? interval.dataTime : interval.mIntervalStartTime;
        const int from = ModCycle(start / 600, kMinutesPerDay);
        TVolumeFile file(net);
        file.SetFilter({.date1 = date,
                        .date2 = date,
                        .time1 = from,
                        .time2 = from + interval.mIntvlDuration / 600});
        file.takesRunningCounts = interval.mIsRecordIntvl; // seeding may come before all counts
        const int records = file.ReadFiles(DataFilePath(net, settings.dataFile), settings.volStyle);
        for (auto& [node, counts] : file.IntCounts) {
            const std::string lost = counts.SetIntData(*net.NetNode(node), {vmAllTimes}, messages);
            if (!lost.empty()) AddToSimActivityLog(net, kReadVolumes, "Left out, " + lost);
        }
        messages.Abort();
        Report(kReadVolumes, interval, static_cast<int>(file.IntCounts.size()),
               net.CountIntersections(),
               "Read Volumes, All Intersections Read. " + std::to_string(records) + " Records.");
    } catch (std::exception& problem) {
        messages.Abort();
        RaisePreparedException(problem, "TDataAcc.VolRead");
    }
}

void TDataAcc::Report(const char* what, const TInterval& interval, int read, int all,
                      const std::string& complete) {
    std::string& text = missed[{what, interval.mIntervalStartTime}] = "";
    if (read == all) return net.Host().Status(complete);
    const std::string outcome = read == 0 ? ", No Intersections Read."
                                          : ", Only " + std::to_string(read) + " of " +
                                                std::to_string(all) + " Intersections Read.";
    text = what + (" for time = " + TenthsToClockStr(interval.mIntervalStartTime)) + outcome;
    AddToSimActivityLog(net, what, text);
}

std::string TDataAcc::Missed(const char* what, const TInterval& interval, const Reading& read) {
    const std::pair<std::string, int32_t> reading(what, interval.mIntervalStartTime);
    if (!missed.contains(reading)) {
        const HeldActivityLog quiet; // it has told this when the recording was made
        TSNetwork copy;
        copy.CopyFrom(net);
        TDataAcc again(copy);
        read(again);
        missed.merge(again.missed);
    }
    return missed[reading];
}

// ---- the scan ----

void TDataAcc::StartScan(IDataScanWindow& window) {
    StopScan();
    scanWindow = &window;
    scanStat = scTimeReady;
    const SimDataSettings chosen = window.ChosenData();
    if (!chosen.bTimeData || !BeginTimings(net, DataFilePath(net, chosen.dataTimeFile)))
        return StartVolumeScan();
    scanStat = scTiming;
    ContinueScan();
}

void TDataAcc::StartVolumeScan() {
    scanStat = scVolReady;
    const SimDataSettings chosen = scanWindow->ChosenData();
    if (!chosen.bVolData || !BeginVolumes(DataFilePath(net, chosen.dataFile), chosen.volStyle))
        return StopScan();
    scanStat = chosen.volStyle == vsCSV ? scVolScan : scVolMulti;
    ContinueScan();
}

void TDataAcc::ContinueScan() {
    if (scanStat == scDone) return;
    ScanStep();
    UpdateCombosIfDirty();
    if (scanStat == scDone || InScan()) return; // the window may have stopped it
    if (scanStat == scTiming)
        StartVolumeScan();
    else
        StopScan();
}

void TDataAcc::StopScan() {
    EndScan();
    scanStat = scDone;
    scanWindow = nullptr;
}

void TDataAcc::UpdateCombosIfDirty() {
    if (std::exchange(bCombosDirty, false)) scanWindow->UpdateCombos(scanStat == scTiming);
}

} // namespace quillon

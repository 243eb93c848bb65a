#include "SideRun.h"
#include "ActivityLog.h"
#include "CommonExceptionsUnit.h"
#include "Prompts.h"

namespace quillon {

SideRun::SideRun(const TScheduler& recorder) {
    scheduler.CopyFrom(recorder);
}

SideRun::~SideRun() {
    thread = {};
    for (THistoryManager* history : std::initializer_list<THistoryManager*>{
             &scheduler.mHistoryManager, &scheduler.m3DHistoryManager})
        if (!scheduler.DataAvailable()) history->ClearHistoryManager();
}

void SideRun::Begin(int number) {
    run = number;
    said.clear();
    counts = {.curTime = scheduler.ScheduleStartTime()};
    idle = false;
    try {
        thread = std::jthread([this](const std::stop_token& stop) { Work(stop); });
    } catch (const std::exception&) { // none for the thread or its stack
        scheduler.mLacksMemory = idle = true;
    }
}

void SideRun::Work(const std::stop_token& stop) {
    try {
        const UnattendedThread nobodyAnswers;
        // its questions: the scheduler tells the user what went wrong
        const HeldActivityLog unanswered;
        try {
            Record(stop);
        } catch (const std::bad_alloc&) { throw; } catch (const std::exception& error) {
            Log("Warning", UnpackException(error.what()).Message);
        }
    } catch (const std::bad_alloc&) { scheduler.mLacksMemory = true; }
    idle = true;
}

void SideRun::Record(const std::stop_token& stop) {
    if (!scheduler.mFileIsReady) {
        scheduler.MakeTerrainFromNetwork(true);
        net.SetCheckSum();
        scheduler.mFileIsReady = true;
    }
    scheduler.RecordMultiple(1, run);
    while (!stop.stop_requested() && scheduler.IsSeedingOrRecording() && !scheduler.DataAvailable())
        scheduler.DoWork();
    if (scheduler.DataAvailable()) scheduler.StopScheduler(); // which finishes the file
}

std::optional<std::string> SideRun::End(const SimContext& log) {
    std::optional<std::string> problem;
    if (!scheduler.DataAvailable()) {
        problem = said.empty() ? "" : said.back().second;
        if (!said.empty()) said.pop_back();
    }
    for (const auto& [kind, text] : said) log.Log(kind, text);
    return problem;
}

TCountInfo SideRun::Counts() const {
    const std::lock_guard lock(guard);
    return counts;
}

void SideRun::UpdateStatus() {
    const TCountInfo now = scheduler.GetCountInfo();
    const std::lock_guard lock(guard);
    counts = now;
}

void SideRun::Log(const std::string& kind, const std::string& text) {
    said.emplace_back(kind, text);
}

} // namespace quillon

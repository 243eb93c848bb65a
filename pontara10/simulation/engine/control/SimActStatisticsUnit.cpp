#include "SimActStatisticsUnit.h"
#include <istream>
#include <ostream>

namespace quillon {

namespace {

using PhaseStatistics = SIM_ActPhaseStatistics;
using Interval = SIM_ActStatisticsIntvl;

// What adds up over intervals and runs
constexpr int32_t PhaseStatistics::*kPhaseSums[] = {
    &PhaseStatistics::terminations,    &PhaseStatistics::maxOuts, &PhaseStatistics::atMinimum,
    &PhaseStatistics::withPedestrians, &PhaseStatistics::skipped, &PhaseStatistics::totalGreen};
constexpr int32_t Interval::*kCycleSums[] = {&Interval::numCycles, &Interval::totCycles,
                                             &Interval::numRedDwell, &Interval::totRedDwell};

constexpr std::size_t kHalf = sizeof(Interval) / 2;
constexpr std::string_view kTailMark = "ACT2";

int32_t Average(int32_t total, int32_t count) {
    return count > 0 ? MulDiv(total, 1, count) : 0;
}

void AddUp(int32_t& sum, int32_t more) { // a damaged file may hold anything
    sum = static_cast<int32_t>(int64_t{sum} + more);
}

SIM_RecallTypeEnum CommonRecall(SIM_RecallTypeEnum a, SIM_RecallTypeEnum b) {
    const auto holdsToItsMaximum = [](SIM_RecallTypeEnum recall) {
        return recall == MAX_RECALL || recall == COORD_RECALL;
    };
    if (a == b) return a;
    return holdsToItsMaximum(a) && holdsToItsMaximum(b) ? MAX_RECALL : VERIED_RECALL;
}

} // namespace

// ---- one record ----

void Interval::SetPhaseSettings(int phase, int maxGreen, SIM_RecallTypeEnum recall, int minGreen) {
    PhaseStatistics& counted = phaseStats[phase];
    counted.present = 1;
    counted.maxGreen = maxGreen;
    counted.minGreen = minGreen;
    counted.recall = recall;
}

void Interval::AddTermination(int phase, int green, sActTermCode code) {
    PhaseStatistics& counted = phaseStats[phase];
    counted.totalGreen += green;
    ++counted.terminations;
    counted.maxOuts += code.Has(tcMax);
    counted.atMinimum += code.Has(tcMin);
    counted.withPedestrians += code.Has(tcPed);
}

void Interval::AddCycle(int length, int dwell) {
    for (PhaseStatistics& phase : phaseStats)
        if (!std::exchange(phase.served, 0) && length > 0) ++phase.skipped;
    if (length <= 0) return;
    ++numCycles;
    totCycles += length;
    numRedDwell += dwell > 0;
    totRedDwell += dwell;
}

void Interval::ComputeAverages() {
    avgCycles = Average(totCycles, numCycles);
    avgRedDwell = Average(totRedDwell, numRedDwell);
    for (PhaseStatistics& phase : phaseStats)
        phase.averageGreen = Average(phase.totalGreen, phase.terminations);
}

void Interval::Merge(const Interval& source, bool first) {
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        PhaseStatistics& sum = phaseStats[id];
        const PhaseStatistics& more = source.phaseStats[id];
        sum.present = more.present;
        sum.recall = first ? more.recall : CommonRecall(sum.recall, more.recall);
        sum.maxGreen = first || sum.maxGreen == more.maxGreen ? more.maxGreen : -1;
        sum.minGreen = first || sum.minGreen == more.minGreen ? more.minGreen : -1;
        for (const auto figure : kPhaseSums) AddUp(sum.*figure, more.*figure);
    }
    for (const auto figure : kCycleSums) AddUp(this->*figure, source.*figure);
    ComputeAverages();
}

// ---- a run ----

const Interval& TActStatistics::GetInterval(int interval) const {
    static const Interval none;
    if (interval < 0) return mActStatTot;
    if (interval >= kMaxIntervals) ThrowRangeError("interval");
    const auto found = stats.find(interval);
    return found == stats.end() ? none : found->second;
}

Interval& TActStatistics::Record(int interval) {
    return stats[interval];
}

void TActStatistics::BeginIntervalStats(int interval) {
    nIntervals = std::max(nIntervals, interval);
    Record(interval).Clear();
}

void TActStatistics::EndIntervalStats(int interval, bool firstRecorded) {
    if (firstRecorded) mActStatTot.Clear(); // a recording may be made again on the same seeding
    Record(interval).ComputeAverages();
    mActStatTot.Merge(Record(interval), firstRecorded);
}

// ---- history files ----

void TActStatistics::WriteHalves(std::ostream& file, std::size_t from) const {
    const auto write = [&](const Interval& record) {
        file.write(reinterpret_cast<const char*>(&record) + from, kHalf);
    };
    for (int interval = 0; interval <= nIntervals; ++interval) write(GetInterval(interval));
    write(mActStatTot);
}

void TActStatistics::ReadHalves(std::istream& file, std::size_t from) {
    const auto read = [&](Interval& record) {
        file.read(reinterpret_cast<char*>(&record) + from, kHalf);
        for (PhaseStatistics& phase : record.phaseStats)
            phase.recall = std::min(phase.recall, VERIED_RECALL);
    };
    for (int interval = 0; interval <= nIntervals; ++interval) read(Record(interval));
    read(mActStatTot);
}

void TActStatistics::WriteToStream(std::ostream& file) const {
    file.write(reinterpret_cast<const char*>(&nIntervals), sizeof nIntervals);
    WriteHalves(file, 0);
}

void TActStatistics::WriteTail(std::ostream& file) const {
    file << kTailMark;
    WriteHalves(file, kHalf);
}

TActStatistics& TActStatistics::OfRun(int run) {
    if (run > kMaxRuns) ThrowRangeError("run");
    if (run <= 0) return *this;
    auto& kept = runStats[run];
    if (!kept) kept = std::make_unique<TActStatistics>();
    return *kept;
}

void TActStatistics::ReadRunStats(std::istream& file, int run) {
    TActStatistics& read = OfRun(run);
    read.stats.clear();
    read.mActStatTot.Clear();
    int32_t last = 0;
    file.read(reinterpret_cast<char*>(&last), sizeof last);
    if (last < 0 || last >= kMaxIntervals) file.setstate(std::ios::failbit);
    read.nIntervals = file ? last : 0;
    read.countedRuns = 1;
    read.ReadHalves(file, 0);
}

void TActStatistics::ReadRunTail(std::istream& file, int run) {
    if (!file) return;
    const auto start = file.tellg();
    std::string mark(kTailMark.size(), ' ');
    if (file.read(mark.data(), std::ssize(mark)) && mark == kTailMark)
        return OfRun(run).ReadHalves(file, kHalf);
    file.clear();
    file.seekg(start);
}

void TActStatistics::AverageRunStats(int runs) {
    stats.clear();
    mActStatTot.Clear();
    for (int run = 1; run <= runs; ++run) {
        const TActStatistics& one = OfRun(run);
        nIntervals = std::max(nIntervals, one.nIntervals);
        for (const auto& [interval, record] : one.stats) Record(interval).Merge(record, run == 1);
        mActStatTot.Merge(one.mActStatTot, run == 1);
    }
    countedRuns = std::max(runs, 1);
}

} // namespace quillon

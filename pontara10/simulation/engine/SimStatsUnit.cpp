#include "SimStatsUnit.h"
#include <algorithm>
#include <istream>
#include <ostream>

namespace quillon {

namespace {

using Record = TIntvlStatInfo;

constexpr int kQueuePeriod = 1200;

// Sums of damaged files may pass any bound: they wrap round.
int32_t Sum(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}

// The fields of a packed record are handed over by value: `own = combine(own, other's)`.
#define COMBINE(field) own.field = combine(own.field, other.field)

template <typename Combine>
void CombineMeasures(Record& own, const Record& other, Combine combine) {
    COMBINE(mIntvlDist);
    COMBINE(mIntvlTime);
    COMBINE(mIntvlOnLinkTime);
    COMBINE(mIntvlMaxSpeedDelay);
    COMBINE(mIntvlWaitToEnterDelay);
    COMBINE(mIntvlStopDelay);
    COMBINE(stops);
    COMBINE(fuel);
    COMBINE(HC);
    COMBINE(CO);
    COMBINE(NOx);
}

template <typename Combine>
void CombinePassages(Record& own, const Record& other, Combine combine) {
    COMBINE(mEnteredVehsNumber);
    COMBINE(mExitedVehsNumber);
    COMBINE(mEnteredNetVehNumber);
    COMBINE(mExitedNetVehNumber);
}

template <typename Combine> void CombinePresent(Record& own, const Record& other, Combine combine) {
    COMBINE(mInitVehsNumber);
    COMBINE(mCurVehsNumber);
    COMBINE(mInitWaitingToEnterVehsNumber);
    COMBINE(mWaitingToEnterVehsNumber);
}

template <typename Combine>
void CombineQueueCounts(Record& own, const Record& other, Combine combine) {
    COMBINE(numQueue120);
    COMBINE(sumQueue120);
    COMBINE(sumQueueSq120);
    COMBINE(storeBlock);
    COMBINE(upBlock);
    COMBINE(timeOccupied);
    COMBINE(mIntvlStatInfoTimeCounted);
}

template <typename Combine> void CombineRates(Record& own, const Record& other, Combine combine) {
    COMBINE(inputVol);
    COMBINE(storeVol);
    COMBINE(upstreamVol);
    COMBINE(storePenalty);
    COMBINE(upPenalty);
}

template <typename Combine>
void CombineAveraged(Record& own, const Record& other, Combine combine) {
    CombinePresent(own, other, combine);
    CombinePassages(own, other, combine);
    CombineMeasures(own, other, combine);
    CombineQueueCounts(own, other, combine);
    CombineRates(own, other, combine);
    COMBINE(mServedVehsNumber);
    COMBINE(maxQueue);
}

#undef COMBINE

struct Add {
    int32_t operator()(int32_t a, int32_t b) const { return Sum(a, b); }
    double operator()(double a, double b) const { return a + b; }
};

struct Divide {
    int32_t operator()(int32_t a, int32_t) const { return Round(a / divisor); }
    double operator()(double a, double) const { return a / divisor; }
    double divisor;
};

const TStatInfo kNothing;

} // namespace

// ---- one interval ----

void TIntvlStatInfo::ClearIntvlStatInfo() {
    *this = {.upBlockNow = upBlockNow,
             .stBlockNow = stBlockNow,
             .upExternal = upExternal,
             .occupiedNow = occupiedNow};
}

void TIntvlStatInfo::ReadIntvlStatInfo(std::istream& file) {
    if (!file.read(reinterpret_cast<char*>(this), sizeof *this))
        throw EInOutError("The statistics end too early");
}

void TIntvlStatInfo::WriteIntvlStatInfo(std::ostream& file) const {
    file.write(reinterpret_cast<const char*>(this), sizeof *this);
}

int TIntvlStatInfo::ServedVehs() const {
    return Sum(mExitedVehsNumber, mCurVehsNumber);
}

void TIntvlStatInfo::CarryVehicleCounts(const TIntvlStatInfo* prev) {
    if (!prev) return;
    mInitVehsNumber = mCurVehsNumber = prev->mCurVehsNumber;
    mInitWaitingToEnterVehsNumber = mWaitingToEnterVehsNumber = prev->mWaitingToEnterVehsNumber;
    mServedVehsNumber = ServedVehs();
}

void TIntvlStatInfo::CountVehicle(bool bEnterWaiting) {
    if (bEnterWaiting) {
        ++mWaitingToEnterVehsNumber;
        return;
    }
    ++mEnteredVehsNumber;
    ++mCurVehsNumber;
    mServedVehsNumber = ServedVehs();
}

void TIntvlStatInfo::CountPassage(const TVehStatInfo& sti) {
    if (sti.tickExitNet) ++mExitedNetVehNumber;
    if (sti.tickJustEntered) {
        --mWaitingToEnterVehsNumber;
        ++mEnteredNetVehNumber;
        CountVehicle(false);
    }
    if (sti.tickExitLink) {
        ++mExitedVehsNumber;
        --mCurVehsNumber;
    }
}

void TIntvlStatInfo::AddQueue(QueueSample sample, const MotionConstants& motion) {
    const double extent = sample.frontToLinkEnd + sample.vehicleLength;
    if (extent > maxQueue) maxQueue = Round(extent);
    if (extent > maxQueue120) maxQueue120 = Round(extent);
    const auto blocks = [&](int place) {
        return extent >= place - motion.QUEUE_GAP_DIST && sample.frontToLinkEnd <= place;
    };
    if (blocks(linkDist)) upBlockNow = true;
    if (storeDist >= 1 && blocks(storeDist)) stBlockNow = true;
}

void TIntvlStatInfo::EndTickCounts() {
    if (upBlockNow) ++upBlock;
    if (stBlockNow) ++storeBlock;
    if (occupiedNow) ++timeOccupied;
    if (++mIntvlStatInfoTimeCounted % kQueuePeriod != 0) return;
    ++numQueue120;
    sumQueue120 = Sum(sumQueue120, maxQueue120);
    sumQueueSq120 += double(maxQueue120) * maxQueue120;
    maxQueue120 = 0;
}

void TIntvlStatInfo::CountTicksWithoutQueue(int ticks) {
    mIntvlStatInfoTimeCounted = Sum(mIntvlStatInfoTimeCounted, ticks);
    numQueue120 = mIntvlStatInfoTimeCounted / kQueuePeriod;
}

void TIntvlStatInfo::CloseInterval(VehicleCounts counts) {
    mCurVehsNumber = counts.onLink;
    mWaitingToEnterVehsNumber = counts.waiting;
    mServedVehsNumber = ServedVehs();
    upPenalty = upBlock > 0 && !upExternal ? upBlock * upstreamVol / mIntvlStatInfoTimeCounted : 0;
    storePenalty = storeBlock > 0 ? storeBlock * storeVol / mIntvlStatInfoTimeCounted : 0;
}

void TIntvlStatInfo::AccumulateInterval(const TIntvlStatInfo& iv, bool bFirst) {
    if (bFirst) {
        mInitVehsNumber = iv.mInitVehsNumber;
        mInitWaitingToEnterVehsNumber = iv.mInitWaitingToEnterVehsNumber;
        storeDist = iv.storeDist;
        mIntvlStatInfoTimeCounted = 0;
    }
    mCurVehsNumber = iv.mCurVehsNumber;
    mWaitingToEnterVehsNumber = iv.mWaitingToEnterVehsNumber;
    CombinePassages(*this, iv, Add{});
    mServedVehsNumber = ServedVehs();
    CombineMeasures(*this, iv, Add{});
    linkDist = iv.linkDist;
    linkDistPlus = iv.linkDistPlus;
    maxQueue = std::max(maxQueue, iv.maxQueue);
    const double before = mIntvlStatInfoTimeCounted, added = iv.mIntvlStatInfoTimeCounted;
    if (before + added > 0)
        CombineRates(*this, iv, [=](double own, double other) {
            return (before * own + added * other) / (before + added);
        });
    CombineQueueCounts(*this, iv, Add{});
}

void TIntvlStatInfo::AddIntvlStatInfo(const TIntvlStatInfo& other, bool bAddExit) {
    const int32_t exited =
        Sum(mExitedVehsNumber, bAddExit ? other.mExitedVehsNumber : other.mExitedNetVehNumber);
    CombinePresent(*this, other, Add{});
    CombinePassages(*this, other, Add{});
    mExitedVehsNumber = exited;
    mServedVehsNumber = ServedVehs();
    CombineMeasures(*this, other, Add{});
    storePenalty += other.storePenalty;
    upPenalty += other.upPenalty;
    inputVol += other.inputVol;
    mIntvlStatInfoTimeCounted = other.mIntvlStatInfoTimeCounted;
    linkDistPlus = Sum(linkDistPlus, other.linkDistPlus);
}

void TIntvlStatInfo::AddToArea(const TIntvlStatInfo& link, AreaLink place) {
    const int32_t crossed = link.mEnteredVehsNumber - link.mEnteredNetVehNumber;
    if (place == AreaLink::LeadsOut) {
        mExitedNetVehNumber = Sum(mExitedNetVehNumber, crossed);
        return;
    }
    const double inputBefore = inputVol;
    AddIntvlStatInfo(link, false);
    if (place == AreaLink::Inside)
        inputVol = inputBefore;
    else
        mEnteredNetVehNumber = Sum(mEnteredNetVehNumber, crossed);
}

void TIntvlStatInfo::AddForAverage(const TIntvlStatInfo& other) {
    CombineAveraged(*this, other, Add{});
    linkDist = other.linkDist;
    linkDistPlus = other.linkDistPlus;
    storeDist = other.storeDist;
}

void TIntvlStatInfo::DivideIntvlStatInfo(int n) {
    CombineAveraged(*this, *this, Divide{double(n)});
    sumQueueSq120 = std::nearbyint(sumQueueSq120);
}

void TIntvlStatInfo::MakeNetCounts() {
    mExitedVehsNumber = mExitedNetVehNumber;
    mEnteredVehsNumber = mEnteredNetVehNumber;
    mServedVehsNumber = ServedVehs();
}

// ---- a run ----

void TStatInfo::Clear() {
    mStatInfoMaxIntvl = 0;
    ClearRecords();
    for (const auto& run : runStats)
        if (run) run->Clear();
}

void TStatInfo::ClearRecords() {
    for (const auto& record : mIntvlStatInfoArray)
        if (record) record->ClearIntvlStatInfo();
    mStatInfoSum.ClearIntvlStatInfo();
}

void TStatInfo::BeginStatInfoInterval(int interval) {
    TIntvlStatInfo& record = Record(interval);
    mStatInfoMaxIntvl = std::max(mStatInfoMaxIntvl, interval);
    record.ClearIntvlStatInfo();
    if (interval > 0) record.CarryVehicleCounts(mIntvlStatInfoArray[interval - 1].get());
}

void TStatInfo::AddCurIntervalStatInfo(int interval, bool bFirst, VehicleCounts counts) {
    Record(interval).CloseInterval(counts);
    if (bFirst) mStatInfoSum.ClearIntvlStatInfo();
    mStatInfoSum.AccumulateInterval(Record(interval), bFirst);
}

void TStatInfo::SetLinkDistPlus(double ldp) {
    mStatInfoSum.linkDistPlus = Round(ldp);
    for (int interval = 0; interval <= mStatInfoMaxIntvl; ++interval)
        if (const auto& record = mIntvlStatInfoArray[interval])
            record->linkDistPlus = mStatInfoSum.linkDistPlus;
    for (const auto& run : runStats)
        if (run) run->SetLinkDistPlus(ldp);
}

void TStatInfo::MakeNet() {
    for (const auto& record : mIntvlStatInfoArray)
        if (record) record->MakeNetCounts();
    for (const auto& run : runStats)
        if (run) run->MakeNet();
    mStatInfoSum.MakeNetCounts();
}

void TStatInfo::AddStatInfo(const TStatInfo& si2, bool bAddExit, int runs) {
    if (mStatInfoMaxIntvl == 0) mStatInfoMaxIntvl = si2.mStatInfoMaxIntvl;
    for (int interval = 0; interval < kMaxIntervals; ++interval)
        if (const auto& record = si2.mIntvlStatInfoArray[interval])
            Record(interval).AddIntvlStatInfo(*record, bAddExit);
    mStatInfoSum.AddIntvlStatInfo(si2.mStatInfoSum, bAddExit);
    for (int run = 1; run <= runs; ++run) Run(run).AddStatInfo(si2.GetRun(run), bAddExit, 0);
}

void TStatInfo::AddToArea(const TStatInfo& link, AreaLink place, int runs) {
    if (mStatInfoMaxIntvl == 0) mStatInfoMaxIntvl = link.mStatInfoMaxIntvl;
    for (int interval = 0; interval < kMaxIntervals; ++interval)
        if (const auto& record = link.mIntvlStatInfoArray[interval])
            Record(interval).AddToArea(*record, place);
    mStatInfoSum.AddToArea(link.mStatInfoSum, place);
    for (int run = 1; run <= runs; ++run) Run(run).AddToArea(link.GetRun(run), place, 0);
}

void TStatInfo::AverageRuns(int nRuns) {
    if (nRuns < 1) return;
    ClearRecords();
    for (int run = 1; run <= nRuns; ++run) {
        const TStatInfo& one = GetRun(run);
        // the run that is shown may not have ended
        mStatInfoMaxIntvl = std::max(mStatInfoMaxIntvl, one.mStatInfoMaxIntvl);
        for (int interval = 0; interval <= mStatInfoMaxIntvl; ++interval)
            if (const auto& record = one.mIntvlStatInfoArray[interval])
                Record(interval).AddForAverage(*record);
        mStatInfoSum.AddForAverage(one.mStatInfoSum);
    }
    for (const auto& record : mIntvlStatInfoArray)
        if (record) record->DivideIntvlStatInfo(nRuns);
    mStatInfoSum.DivideIntvlStatInfo(nRuns);
}

const TIntvlStatInfo& TStatInfo::GetInterval(int iv) const {
    if (iv < 0 || iv > mStatInfoMaxIntvl) return mStatInfoSum;
    return mIntvlStatInfoArray[iv] ? *mIntvlStatInfoArray[iv] : kNothing.mStatInfoSum;
}

const TStatInfo& TStatInfo::GetRun(int run) const {
    if (run < 1 || run > kMaxRuns) ThrowRangeError("run");
    const auto index = static_cast<std::size_t>(run - 1);
    return index < runStats.size() && runStats[index] ? *runStats[index] : kNothing;
}

TStatInfo& TStatInfo::Run(int run) {
    if (run < 1 || run > kMaxRuns) ThrowRangeError("run");
    runStats.resize(std::max(runStats.size(), static_cast<std::size_t>(run)));
    auto& one = runStats[static_cast<std::size_t>(run - 1)];
    if (!one) {
        one = std::make_unique<TStatInfo>();
        one->mStatInfoMaxIntvl = mStatInfoMaxIntvl;
    }
    return *one;
}

void TStatInfo::WriteStatInfo(std::ostream& file) const {
    file.write(reinterpret_cast<const char*>(&mStatInfoMaxIntvl), sizeof mStatInfoMaxIntvl);
    for (int interval = 0; interval <= mStatInfoMaxIntvl; ++interval)
        GetInterval(interval).WriteIntvlStatInfo(file);
    mStatInfoSum.WriteIntvlStatInfo(file);
}

void TStatInfo::ReadStatInfo(std::istream& file, int run) {
    if (run != 0) return Run(run).ReadStatInfo(file, 0);
    ClearRecords();
    int32_t last = -1;
    if (!file.read(reinterpret_cast<char*>(&last), sizeof last) || last < 0 ||
        last >= kMaxIntervals)
        throw EInOutError("The statistics are damaged");
    mStatInfoMaxIntvl = last;
    for (int interval = 0; interval <= last; ++interval) Record(interval).ReadIntvlStatInfo(file);
    mStatInfoSum.ReadIntvlStatInfo(file);
}

} // namespace quillon

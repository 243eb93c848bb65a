#include "SimStatsUnit.h"
#include <algorithm>
#include <istream>
#include <ostream>

namespace quillon {

namespace {

using Record = TIntvlStatInfo;

constexpr int kQueuePeriod = 1200;

#pragma pack(push, 4)

// A record as it lies in a history file. Its doubles are not aligned: take them by value.
struct StoredRecord {
    int32_t mInitVehsNumber, mCurVehsNumber;
    int32_t mInitWaitingToEnterVehsNumber, mWaitingToEnterVehsNumber;
    int32_t mEnteredVehsNumber, mExitedVehsNumber, mEnteredNetVehNumber, mExitedNetVehNumber;
    int32_t mServedVehsNumber;
    double mIntvlDist, mIntvlTime, mIntvlOnLinkTime;
    double mIntvlMaxSpeedDelay, mIntvlWaitToEnterDelay, mIntvlStopDelay;
    int32_t stops;
    double fuel;
    double HC, CO, NOx;
    int32_t mIntvlStatInfoTimeCounted;
    int32_t linkDist, linkDistPlus;
    int32_t maxQueue120, numQueue120, sumQueue120;
    double sumQueueSq120;
    int32_t maxQueue;
    int32_t upBlock, storeDist, storeBlock;
    uint8_t upBlockNow, stBlockNow, reserved1[2];
    double upstreamVol;
    uint8_t upExternal, reserved2[3];
    double inputVol, storeVol, storePenalty, upPenalty;
    int32_t timeOccupied;
    uint8_t occupiedNow, reserved3[3];
};

#pragma pack(pop)

static_assert(sizeof(StoredRecord) == 224 && offsetof(StoredRecord, fuel) == 88);
static_assert(offsetof(StoredRecord, sumQueueSq120) == 144 &&
              offsetof(StoredRecord, upstreamVol) == 172);
static_assert(offsetof(StoredRecord, inputVol) == 184 &&
              offsetof(StoredRecord, occupiedNow) == 220);

// Sums of damaged files may pass any bound: they wrap round.
int32_t Sum(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}

// The fields of a packed record are handed over by value: `own = combine(own, other's)`.
#define COMBINE(field) own.field = combine(own.field, other.field)

template <typename Own, typename Other, typename Combine>
void CombineMeasures(Own& own, const Other& other, Combine combine) {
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

template <typename Own, typename Other, typename Combine>
void CombinePassages(Own& own, const Other& other, Combine combine) {
    COMBINE(mEnteredVehsNumber);
    COMBINE(mExitedVehsNumber);
    COMBINE(mEnteredNetVehNumber);
    COMBINE(mExitedNetVehNumber);
}

template <typename Own, typename Other, typename Combine>
void CombinePresent(Own& own, const Other& other, Combine combine) {
    COMBINE(mInitVehsNumber);
    COMBINE(mCurVehsNumber);
    COMBINE(mInitWaitingToEnterVehsNumber);
    COMBINE(mWaitingToEnterVehsNumber);
}

template <typename Own, typename Other, typename Combine>
void CombineQueueCounts(Own& own, const Other& other, Combine combine) {
    COMBINE(numQueue120);
    COMBINE(sumQueue120);
    COMBINE(sumQueueSq120);
    COMBINE(storeBlock);
    COMBINE(upBlock);
    COMBINE(timeOccupied);
    COMBINE(mIntvlStatInfoTimeCounted);
}

template <typename Own, typename Other, typename Combine>
void CombineRates(Own& own, const Other& other, Combine combine) {
    COMBINE(inputVol);
    COMBINE(storeVol);
    COMBINE(upstreamVol);
    COMBINE(storePenalty);
    COMBINE(upPenalty);
}

template <typename Own, typename Other, typename Combine>
void CombineAveraged(Own& own, const Other& other, Combine combine) {
    CombinePresent(own, other, combine);
    CombinePassages(own, other, combine);
    CombineMeasures(own, other, combine);
    CombineQueueCounts(own, other, combine);
    CombineRates(own, other, combine);
    COMBINE(mServedVehsNumber);
    COMBINE(maxQueue);
}

template <typename Own, typename Other, typename Combine>
void CombineAll(Own& own, const Other& other, Combine combine) {
    CombineAveraged(own, other, combine);
    COMBINE(linkDist);
    COMBINE(linkDistPlus);
    COMBINE(maxQueue120);
    COMBINE(storeDist);
    COMBINE(upBlockNow);
    COMBINE(stBlockNow);
    COMBINE(upExternal);
    COMBINE(occupiedNow);
}

#undef COMBINE

struct Take {
    template <typename T> T operator()(T, auto other) const { return static_cast<T>(other); }
};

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
    StoredRecord stored;
    if (!file.read(reinterpret_cast<char*>(&stored), sizeof stored))
        throw EInOutError("The statistics end too early");
    CombineAll(*this, stored, Take{});
}

void TIntvlStatInfo::WriteIntvlStatInfo(std::ostream& file) const {
    StoredRecord stored{};
    CombineAll(stored, *this, Take{});
    file.write(reinterpret_cast<const char*>(&stored), sizeof stored);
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
    const double exited =
        mExitedVehsNumber + (bAddExit ? other.mExitedVehsNumber : other.mExitedNetVehNumber);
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
    const double crossed = link.mEnteredVehsNumber - link.mEnteredNetVehNumber;
    if (place == AreaLink::LeadsOut) {
        mExitedNetVehNumber += crossed;
        return;
    }
    const double inputBefore = inputVol;
    AddIntvlStatInfo(link, false);
    if (place == AreaLink::Inside)
        inputVol = inputBefore;
    else
        mEnteredNetVehNumber += crossed;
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

#include "PonArrivalUnit.h"
#include "ActivityLog.h"
#include "Arithmetic.h"
#include "Wrapping.h"
#include <algorithm>

namespace {

constexpr int kFullProfile = TFlowPattern::kMaxIntervals - 1; // no further split from here on

int32_t RoundedQuotient(int64_t volume, int32_t duration) {
    return MulDiv(Narrow<int32_t>(volume), 1, duration);
}

} // namespace

void TFlowPattern::ClearFlowPattern(int32_t a_cycle10) {
    mFlowCycle = a_cycle10;
    mFlowIntervalsNumber = 1;
    mFlowIntervals[0] = {0, 0};
}

// The list moves once, to a place for all that a profile can hold.
void TFlowPattern::Reserve(int count) {
    if (count <= kFewIntervals || many) return;
    many = std::make_unique<FlowInterval[]>(kMaxIntervals);
    std::copy_n(few, kFewIntervals, many.get());
    mFlowIntervals = many.get();
}

void TFlowPattern::Append(FlowInterval interval) {
    Reserve(mFlowIntervalsNumber + 1);
    mFlowIntervals[mFlowIntervalsNumber++] = interval;
}

void TFlowPattern::CopyFlowPattern(const TFlowPattern& srcFlow) {
    if (this == &srcFlow) return;
    Reserve(srcFlow.mFlowIntervalsNumber);
    mFlowCycle = srcFlow.mFlowCycle;
    mFlowIntervalsNumber = srcFlow.mFlowIntervalsNumber;
    std::copy_n(srcFlow.mFlowIntervals, mFlowIntervalsNumber, mFlowIntervals);
}

bool TFlowPattern::IsExact(const TFlowPattern& srcFlow) const {
    return mFlowCycle == srcFlow.mFlowCycle &&
           mFlowIntervalsNumber == srcFlow.mFlowIntervalsNumber &&
           std::equal(mFlowIntervals, mFlowIntervals + mFlowIntervalsNumber, srcFlow.mFlowIntervals,
                      [](FlowInterval a, FlowInterval b) {
                          return a.start == b.start && a.rate == b.rate;
                      });
}

// The scan begins at `hint`: a walk through rising times that starts where it last was finds its
// interval at once.
int TFlowPattern::FindInterval(int32_t time, int hint) const {
    if (mFlowCycle <= 0 || mFlowIntervalsNumber == 1) return 0;
    const int32_t t = ModCycle(time, mFlowCycle);
    int best = -1, top = -1;
    int i = hint < mFlowIntervalsNumber ? hint : 0;
    for (int scanned = 0; scanned < mFlowIntervalsNumber; ++scanned, i = NextInterval(i)) {
        const int32_t start = At(i).start;
        if (start <= t) {
            if (best < 0 || start > At(best).start) best = i;
        } else if (best >= 0) {
            return best;
        } else if (top < 0 || start > At(top).start) {
            top = i;
        } else {
            return top;
        }
    }
    return best >= 0 ? best : top;
}

int32_t TFlowPattern::TimeToIntervalEnd(int i, int32_t t) const {
    return ModCycleNonZero(At(NextInterval(i)).start - t, mFlowCycle);
}

int32_t TFlowPattern::IntervalVolume(int i) const {
    return MulChk(At(i).rate, IntervalDuration(i));
}

int TFlowPattern::SplitAtTime(int32_t time) {
    const int32_t t = ModCycle(time, mFlowCycle);
    const int i = FindInterval(t, 0);
    if (At(i).start == t) return i;
    if (mFlowIntervalsNumber >= kFullProfile) throw TPonError("Too many flow intervals");
    Reserve(mFlowIntervalsNumber + 1);
    std::copy_backward(mFlowIntervals + i, mFlowIntervals + mFlowIntervalsNumber,
                       mFlowIntervals + mFlowIntervalsNumber + 1);
    At(i + 1).start = t;
    ++mFlowIntervalsNumber;
    return i + 1;
}

void TFlowPattern::DeleteInterval(int i) {
    std::copy(mFlowIntervals + i + 1, mFlowIntervals + mFlowIntervalsNumber, mFlowIntervals + i);
    --mFlowIntervalsNumber;
}

void TFlowPattern::MergeEqualRates() {
    FlowInterval* const begin = mFlowIntervals;
    FlowInterval* const end =
        std::unique(begin, begin + mFlowIntervalsNumber,
                    [](FlowInterval a, FlowInterval b) { return a.rate == b.rate; });
    mFlowIntervalsNumber = static_cast<int32_t>(end - begin);
    if (mFlowIntervalsNumber > 1 && At(mFlowIntervalsNumber - 1).rate == At(0).rate)
        DeleteInterval(0);
}

// ---- measures ----

int32_t TFlowPattern::MaxFlowRate() const {
    int32_t result = 0;
    for (int i = 0; i < mFlowIntervalsNumber; ++i) result = std::max(result, At(i).rate);
    return result;
}

int32_t TFlowPattern::FindFlowPatternTotalVolume() const {
    int32_t sum = 0;
    for (int i = 0; i < mFlowIntervalsNumber; ++i) sum = AddChk(sum, IntervalVolume(i));
    return sum;
}

int32_t TFlowPattern::FindAvarageFlowRate() const {
    return mFlowCycle <= 0 ? 0 : FindFlowPatternTotalVolume() / mFlowCycle;
}

int32_t TFlowPattern::TotalTimeFlowRateOverBase(int32_t base_flow_rate) const {
    int32_t sum = 0;
    for (int i = 0; i < mFlowIntervalsNumber; ++i)
        if (At(i).rate > base_flow_rate) sum += IntervalDuration(i);
    return sum;
}

int32_t TFlowPattern::NextIntervalHigherStartTime(int32_t cur_time) const {
    return cur_time + TimeToIntervalEnd(FindInterval(cur_time, 0), cur_time);
}

int32_t TFlowPattern::FlowVolumeBetweenTimes(int32_t start_time, int32_t end_time) const {
    return VolumeInWindow(start_time, ModCycleNonZero(end_time - start_time, mFlowCycle));
}

int32_t TFlowPattern::VolumeInWindow(int32_t start, int32_t duration) const {
    if (mFlowIntervalsNumber == 1 && mFlowCycle > 0)
        return Narrow<int32_t>(int64_t{At(0).rate} * std::max(duration, 0));
    int64_t sum = 0;
    for (int i = FindInterval(start, 0); duration > 0; i = NextInterval(i)) {
        const int32_t held = TimeToIntervalEnd(i, start);
        if (held == 0) break;
        sum += int64_t{At(i).rate} * std::min(duration, held);
        duration -= held;
        start = At(NextInterval(i)).start;
    }
    return Narrow<int32_t>(sum);
}

int32_t TFlowPattern::TimeToNotZeroInterval(int32_t cur_time) const {
    if (mFlowIntervalsNumber < 2) return 0;
    int32_t after = mFlowCycle, before = mFlowCycle;
    for (int i = 0; i < mFlowIntervalsNumber; ++i) {
        if (At(i).rate == 0) continue;
        int32_t& nearest = At(i).start >= cur_time ? after : before;
        nearest = std::min(nearest, At(i).start);
    }
    const int32_t next = after < mFlowCycle ? after : before;
    return next < mFlowCycle ? ModCycle(next - cur_time, mFlowCycle) : 0;
}

int32_t TFlowPattern::GetDelT(int32_t t, const TFlowPattern& arrivals, int& N, int& ArrN) const {
    N = FindInterval(t, N);
    const int32_t change = TimeToIntervalEnd(N, t);
    if (arrivals.mFlowIntervalsNumber == 1) return change;
    ArrN = arrivals.FindInterval(t, ArrN);
    return std::min(change, arrivals.TimeToIntervalEnd(ArrN, t));
}

// Does the flow after the longest pause come before a stronger one?
bool TFlowPattern::IsLag() const {
    int32_t longest = 0, afterPause = 0;
    for (int i = 0; i < mFlowIntervalsNumber; ++i) {
        const FlowInterval previous = At(PrevInterval(i));
        if (previous.rate != 0) continue;
        const int32_t pause = ModCycle(At(i).start - previous.start, mFlowCycle);
        if (pause > longest) {
            longest = pause;
            afterPause = At(i).rate;
        }
    }
    for (int i = 0; i < mFlowIntervalsNumber; ++i)
        if (At(i).rate > 0 && At(i).rate != afterPause) return At(i).rate > afterPause;
    return false;
}

// How much of the flow passes in the heaviest 30 % and 60 % of the cycle.
int32_t TFlowPattern::GetFlowPulseVariance() const {
    constexpr int32_t kEven = 45;
    if (mFlowIntervalsNumber == 1) return kEven;
    const int32_t narrow = MulDiv(mFlowCycle, 30, 100), wide = MulDiv(mFlowCycle, 60, 100);
    int32_t heaviestNarrow = 0, heaviestWide = 0;
    for (int i = 0; i < mFlowIntervalsNumber; ++i) {
        heaviestNarrow = std::max(heaviestNarrow, VolumeInWindow(At(i).start, narrow));
        heaviestWide = std::max(heaviestWide, VolumeInWindow(At(i).start, wide));
    }
    const int32_t both = AddChk(heaviestNarrow, heaviestWide);
    return std::clamp(MulDiv(both, 100, MulChk(2, FindFlowPatternTotalVolume())), kEven, 100);
}

// ---- building ----

void TFlowPattern::SetUniform(int32_t a_cycle10, int32_t rate) {
    ClearFlowPattern(a_cycle10);
    AddFlowToTimeSegment(0, a_cycle10, rate);
}

void TFlowPattern::AddFlowToTimeSegment(int32_t start10, int32_t duration10, int32_t flow_rate) {
    if (duration10 <= 0) return;
    if (duration10 >= mFlowCycle) {
        for (int i = 0; i < mFlowIntervalsNumber; ++i) At(i).rate = AddChk(At(i).rate, flow_rate);
        return;
    }
    const int32_t start = ModCycle(start10, mFlowCycle),
                  end = ModCycle(start10 + duration10, mFlowCycle);
    if (mFlowIntervalsNumber == 1) {
        const int32_t base = At(0).rate;
        mFlowIntervals[0] = {start, AddChk(base, flow_rate)};
        mFlowIntervals[1] = {end, base};
        mFlowIntervalsNumber = 2;
        return;
    }
    SplitAtTime(end);
    for (int i = SplitAtTime(start); At(i).start != end; i = NextInterval(i))
        At(i).rate = AddChk(At(i).rate, flow_rate);
    MergeEqualRates();
}

template <typename Rule>
void TFlowPattern::ChangeSegment(int32_t start, int32_t duration, Rule rule) {
    if (duration <= 0) return;
    const int32_t first = ModCycle(start, mFlowCycle), end = ModCycle(first + duration, mFlowCycle);
    SplitAtTime(first);
    SplitAtTime(end);
    for (int i = 0; i < mFlowIntervalsNumber; ++i) {
        const int32_t x = At(i).start;
        const bool inside = first < end ? first <= x && x < end : x >= first || x < end;
        if (inside) At(i).rate = rule(At(i).rate);
    }
    MergeEqualRates();
}

void TFlowPattern::SetTimeSegmentFlowRate(int32_t st10, int32_t duration10, int32_t rate) {
    ChangeSegment(st10, duration10, [rate](int32_t) { return rate; });
}

void TFlowPattern::RaiseToMinimumFlowRate(int32_t start, int32_t duration10, int32_t flow_rate) {
    ChangeSegment(start, duration10,
                  [flow_rate](int32_t rate) { return std::max(rate, flow_rate); });
}

void TFlowPattern::OffsetFlowPattern(int32_t offsetTime10) {
    for (int i = 0; i < mFlowIntervalsNumber; ++i)
        At(i).start = ModCycle(At(i).start + offsetTime10, mFlowCycle);
}

void TFlowPattern::MulDivFlowPattern(int32_t mul, int32_t divd) {
    if (mul == divd) return;
    for (int i = 0; i < mFlowIntervalsNumber; ++i)
        At(i).rate = MulDiv(At(i).rate, mul, divd == 0 ? 1 : divd);
}

void TFlowPattern::RemoveBase(int32_t base) {
    for (int i = 0; i < mFlowIntervalsNumber; ++i)
        if (At(i).rate <= base) At(i).rate = 0;
    MergeEqualRates();
}

void TFlowPattern::DoubleCyc() {
    const int n = mFlowIntervalsNumber;
    const int32_t cycle = mFlowCycle;
    mFlowCycle = MulChk(2, cycle);
    if (n >= kMaxIntervals / 2) {
        AddToActivityLog("Double", "Too many flows.");
        return;
    }
    Reserve(2 * n);
    std::copy_n(mFlowIntervals, n, mFlowIntervals + n);
    int wrap = 0;
    while (At(wrap).start < At(NextInterval(wrap)).start) ++wrap;
    // from here on everything is a cycle later, until the copy wraps too
    const int second = NextInterval(wrap);
    for (int i = second; i < second + n; ++i) At(i).start += cycle;
    mFlowIntervalsNumber = 2 * n;
    MergeEqualRates();
}

void TFlowPattern::ExtendFlowPatternCycle(int32_t newCyc) {
    if (mFlowCycle <= 0) return;
    while (mFlowCycle < newCyc) DoubleCyc();
    SplitAtTime(0);
    FlowInterval* const begin = mFlowIntervals;
    FlowInterval* const end =
        std::remove_if(begin, begin + mFlowIntervalsNumber,
                       [newCyc](FlowInterval v) { return v.start >= newCyc; });
    mFlowIntervalsNumber = std::max(static_cast<int32_t>(end - begin), 1);
    mFlowCycle = newCyc;
    MergeEqualRates();
}

void TFlowPattern::RemoveBeginings(double t, int32_t base) {
    constexpr size_t kMaxPulses = 7;
    struct Beginning {
        int32_t start, duration;
    };
    std::array<Beginning, kMaxPulses> beginnings;
    size_t found = 0;
    for (int i = 0; i < mFlowIntervalsNumber && found < kMaxPulses; ++i)
        if (const int next = NextInterval(i); At(i).rate <= base && At(next).rate > base)
            beginnings[found++] = {At(next).start, TimeToPass(t * kVehicle, next, base)};
    for (size_t i = 0; i < found; ++i)
        SetTimeSegmentFlowRate(beginnings[i].start, beginnings[i].duration, 0);
}

// How long the pulse that begins with interval i needs for a volume, a cycle at most. One that is
// too short is thought to go on as it ends.
int32_t TFlowPattern::TimeToPass(double volume, int i, int32_t base) const {
    double time = 0;
    while (time < mFlowCycle) {
        const double needed = DivChk(volume, At(i).rate);
        const int next = NextInterval(i);
        if (needed <= IntervalDuration(i) || At(next).rate <= base)
            return Round(std::min<double>(time + needed, mFlowCycle));
        time += IntervalDuration(i);
        volume -= IntervalVolume(i);
        i = next;
    }
    return mFlowCycle;
}

// ---- simplifying ----

void TFlowPattern::SuperCleanup(bool bDouble) {
    for (int i = 0; i < mFlowIntervalsNumber && mFlowIntervalsNumber > 2;)
        if (!ShareOutShortInterval(i) && !JoinSimilarIntervals(i)) ++i;
    if (bDouble && RepeatsAtHalfCyc()) HalveCyc();
}

// An interval of two seconds or less that is no peak goes to its neighbours, which meet at its
// middle.
bool TFlowPattern::ShareOutShortInterval(int i) {
    const int before = PrevInterval(i), after = NextInterval(i);
    const int32_t duration = IntervalDuration(i);
    if (duration > 20 || At(i).rate > At(before).rate + 100 || At(i).rate > At(after).rate + 100)
        return false;
    const int32_t middle = ModCycle(At(i).start + duration / 2, mFlowCycle);
    const int64_t half = IntervalVolume(i) / 2, volumeBefore = IntervalVolume(before),
                  volumeAfter = IntervalVolume(after);
    At(before).rate =
        RoundedQuotient(volumeBefore + half, ModCycle(middle - At(before).start, mFlowCycle));
    At(after).rate = RoundedQuotient(volumeAfter + half,
                                     ModCycle(At(NextInterval(after)).start - middle, mFlowCycle));
    At(after).start = middle;
    DeleteInterval(i);
    return true;
}

namespace {

// Whether two rates differ so little that one will do: the higher one, and the step to the other.
bool Similar(int32_t high, int32_t step) {
    if (high > 800) return step < 200;
    return high > 400 ? 4 * step < high : step < 100;
}

} // namespace

bool TFlowPattern::JoinSimilarIntervals(int i) {
    const int before = PrevInterval(i);
    const auto [low, high] = std::minmax({At(before).rate, At(i).rate});
    const int32_t step = high - low;
    if (!Similar(high, step)) return false;
    const int64_t volume = int64_t{IntervalVolume(before)} + IntervalVolume(i);
    At(before).rate = RoundedQuotient(volume, TimeToIntervalEnd(i, At(before).start));
    DeleteInterval(i);
    return true;
}

bool TFlowPattern::RepeatsAtHalfCyc() const {
    if (mFlowCycle <= 0 || mFlowCycle % 2 != 0) return false;
    const int32_t half = mFlowCycle / 2;
    int64_t sum = 0, difference = 0;
    for (int32_t t = 0; t < half;) {
        int32_t next = half;
        for (int i = 0; i < mFlowIntervalsNumber; ++i) {
            const int32_t start = At(i).start;
            if (t < start && start < next)
                next = start;
            else if (t + half < start && start < next + half)
                next = start - half;
        }
        const int64_t first = GetFlowRateAtTime(t), second = GetFlowRateAtTime(t + half);
        sum += (first + second) * (next - t);
        difference += std::abs(first - second) * (next - t);
        t = next;
    }
    const int64_t average = sum / mFlowCycle;
    if (average >= 1500) return 20 * difference <= sum;
    if (average < 300) return 4 * difference <= sum;
    return difference <= int64_t{75} * mFlowCycle;
}

// Both halves of the cycle laid over one another, at their mean rate.
void TFlowPattern::HalveCyc() {
    const TFlowPattern whole = *this;
    const int32_t half = whole.mFlowCycle / 2;
    mFlowCycle = half;
    if (whole.mFlowIntervalsNumber == 1) {
        At(0).start = 0;
        return;
    }
    int first = whole.FindInterval(0, 0), second = whole.FindInterval(half, 0);
    mFlowIntervalsNumber = 0;
    for (int32_t t = 0; t < half;) {
        Append({t, (whole.At(first).rate + whole.At(second).rate) / 2});
        if (mFlowIntervalsNumber == kMaxIntervals) {
            AddToActivityLog("Halve", "Too many flows");
            return;
        }
        const int32_t toFirst = whole.TimeToIntervalEnd(first, t),
                      toSecond = whole.TimeToIntervalEnd(second, t + half);
        if (toFirst <= toSecond) first = whole.NextInterval(first);
        if (toSecond <= toFirst) second = whole.NextInterval(second);
        t += std::min(toFirst, toSecond);
    }
    MergeEqualRates();
}

// ---- combining ----

// Makes this profile anew in one walk through two others, from the beginning of the first. The rule
// gives the rate of each stretch on which neither changes; it is told how long that lasts. False
// when there are more than `most` of them: the rest is missing.
template <typename Rule>
bool TFlowPattern::Merge(const TFlowPattern& first, const TFlowPattern& second, int most,
                         Rule rule) {
    int32_t t = first.At(0).start, left = mFlowCycle;
    int a = 0, b = second.FindInterval(t, 0);
    mFlowIntervalsNumber = 0;
    do {
        if (mFlowIntervalsNumber == most) return false;
        const int32_t toNextOfFirst = first.TimeToIntervalEnd(a, t),
                      toNextOfSecond = second.TimeToIntervalEnd(b, t),
                      lasting = std::min(toNextOfFirst, toNextOfSecond);
        Append({t, 0});
        At(mFlowIntervalsNumber - 1).rate = rule(lasting, first.At(a).rate, second.At(b).rate);
        if (toNextOfFirst == lasting) a = first.NextInterval(a);
        if (toNextOfSecond == lasting) b = second.NextInterval(b);
        t = ModCycle(t + lasting, mFlowCycle);
        left -= lasting;
    } while (left > 0);
    return true;
}

// False, after a line in the activity log, when the profile stays as it is.
template <typename Rule> bool TFlowPattern::Combine(const TFlowPattern& source, Rule rule) {
    if (mFlowCycle != source.mFlowCycle) {
        AddToActivityLog("Adjust", "Different Cycles");
        return false;
    }
    const TFlowPattern former = *this;
    const bool fits = Merge(former, source, kFullProfile, rule);
    if (!fits) {
        CopyFlowPattern(former);
        AddToActivityLog("Adjust", "Too many flow intervals");
    }
    MergeEqualRates();
    return fits;
}

void TFlowPattern::AddFlowPattern(const TFlowPattern& srcFlow) {
    Combine(srcFlow, [](int32_t, int32_t rate, int32_t other) { return AddChk(rate, other); });
}

void TFlowPattern::BinaryAndWithSourceFlow(const TFlowPattern& srcFlow) {
    Combine(srcFlow,
            [](int32_t, int32_t rate, int32_t other) { return rate > 0 && other > 0 ? 1 : 0; });
}

void TFlowPattern::LimitFlow(const TFlowPattern& srcFlow) {
    Combine(srcFlow, [](int32_t, int32_t rate, int32_t other) {
        return rate > 0 ? std::min(rate, other) : rate;
    });
}

void TFlowPattern::BlockIfLessThanSource(const TFlowPattern& srcFlow, int32_t maxSat) {
    Combine(srcFlow, [maxSat](int32_t, int32_t rate, int32_t other) {
        return other >= rate || other >= maxSat ? 0 : rate;
    });
}

int32_t TFlowPattern::LimitFlowBlocking(const TFlowPattern& srcFlow, double lanediv) {
    const double lanes = lanediv == 0 ? 1 : lanediv;
    int32_t mostlyTaken = 0;
    const bool combined = Combine(srcFlow, [&](int32_t lasting, int32_t rate, int32_t other) {
        if (rate <= 0) return rate;
        const int32_t share = std::min(other, kWholeShare);
        if (share > kTwoThirds && lanes > 1) mostlyTaken += lasting;
        return Round(share / lanes * rate / kWholeShare);
    });
    return combined ? mostlyTaken : 0;
}

void TFlowPattern::RemoveIfNonZeroSourceFlow(const TFlowPattern& srcFlow) {
    if (mFlowCycle != srcFlow.mFlowCycle) {
        AddToActivityLog("Err", "Different Cycles");
        return;
    }
    Merge(TFlowPattern(*this), srcFlow, kMaxIntervals,
          [](int32_t, int32_t rate, int32_t other) { return other <= 0 ? rate : 0; });
    MergeEqualRates();
}

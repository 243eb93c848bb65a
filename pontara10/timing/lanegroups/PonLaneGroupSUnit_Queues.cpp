// Lane groups: the queue that one cycle leaves, how long it gets, and whom it stands in the way of.
#include "CommonExceptionsUnit.h"
#include "PonNodeSUnit.h"
#include "PonProbabilityUnit.h"
#include "Wrapping.h"
#include <algorithm>
#include <cmath>

namespace {

// Vehicles over time between what arrives and what can leave. The walk begins where the heaviest
// green ends; a queue that is left then shows that it began too early, and it begins again where
// the queue builds up.
class QueueWalk {
public:
    QueueWalk(const TFlowPattern& a_arrivals, const TGreenFlowPattern& a_green,
              TFlowPattern* a_departures, bool traceQueues, int a_onRed)
        : arrivals(a_arrivals), green(a_green), departures(a_departures), traces(traceQueues),
          onRed(a_onRed), moveUpRate(a_green.MaxFlowRate()) {}

    // Walks one cycle from `begin`; answers from where to begin instead.
    int Pass(int begin, int queue) {
        const int cycle = green.mFlowCycle;
        counter.Clear(cycle);
        if (departures) departures->ClearFlowPattern(cycle);
        waiting = queue;
        sum = 0;
        int restart = begin, lastLeaving = 0, lastArriving = 0, greenAt = 0, arrivalsAt = 0;
        for (int elapsed = 0, time = begin, duration = 0; elapsed < cycle; elapsed += duration) {
            time = ModCycle(begin + elapsed, cycle);
            duration =
                std::clamp(green.GetDelT(time, arrivals, greenAt, arrivalsAt), 1, cycle - elapsed);
            const int leaving = green.mFlowIntervals[greenAt].rate,
                      arriving = arrivals.mFlowIntervals[arrivalsAt].rate;
            Stretch(time, duration, arriving, leaving);
            if (traces) Trace(time, duration, arriving, leaving);
            if (elapsed > 0 && restart == begin && arriving > leaving &&
                (leaving < lastLeaving || lastArriving <= lastLeaving))
                restart = time;
            lastLeaving = leaving;
            lastArriving = arriving;
        }
        return restart;
    }

    int Delay() const { return Round(DivChk(sum, 10.0 * green.mFlowCycle)); }

    TQueueCounter counter;
    int waiting = 0; // a profile volume

private:
    void Leave(int time, int duration, int rate) {
        if (departures && rate > 0 && duration > 0)
            departures->AddFlowToTimeSegment(time, duration, rate);
    }

    // Single turns on red do not set the queue in motion: those behind would stop a second time.
    void Trace(int time, int duration, int arriving, int leaving) {
        using Light = TQueueCounter::Light;
        const bool isGreen = leaving > onRed || leaving == moveUpRate;
        counter.AddInterval(time, duration, arriving,
                            isGreen ? leaving : std::min(leaving, arriving), moveUpRate, waiting,
                            isGreen ? Light::Green : Light::Red);
    }

    void Stretch(int time, int duration, int arriving, int leaving) {
        const int left = Narrow<int32_t>(waiting + int64_t{duration} * (arriving - leaving));
        if (left >= 0) {
            sum += (static_cast<double>(left) + waiting) / 2 * duration;
            Leave(time, duration, leaving);
            waiting = left;
            return;
        }
        const int clearing = waiting > 0 ? waiting / (leaving - arriving) : 0;
        sum += waiting / 2.0 * clearing;
        Leave(time, clearing, leaving);
        Leave(ModCycle(time + clearing, green.mFlowCycle), duration - clearing, arriving);
        waiting = 0;
    }

    const TFlowPattern& arrivals;
    const TGreenFlowPattern& green;
    TFlowPattern* departures;
    const bool traces;
    const int onRed, moveUpRate;
    double sum = 0;
};

} // namespace

void TSLaneGroup::RouteThrough(const TFlowPattern& arr, const TGreenFlowPattern& grn,
                               TFlowPattern* dep, bool countStops, bool evalQueues, int& delay,
                               int& stops, int& waiting, TQueueInfo& qi) const {
    try {
        const int initial = evalQueues ? waiting : 0;
        if (dep && !evalQueues &&
            grn.FindFlowPatternTotalVolume() < arr.FindFlowPatternTotalVolume()) {
            dep->CopyFlowPattern(grn); // saturated: every green is used to its end
            dep = nullptr;
        }
        QueueWalk walk(arr, grn, dep, countStops || evalQueues, GetSatFlowRateRTOR());
        const int pulseEnd = grn.FindEndPulse(arr);
        const auto fromPulseEnd = [&](int time) {
            return ModCycle(time - pulseEnd, grn.mFlowCycle);
        };
        waiting = std::numeric_limits<int32_t>::max();
        for (int begin = pulseEnd;;) {
            const int restart = walk.Pass(begin, initial);
            if (begin == pulseEnd || walk.waiting < waiting) {
                waiting = walk.waiting;
                delay = walk.Delay();
                if (evalQueues) walk.counter.EvalQueues(qi);
                stops = countStops ? walk.counter.GetStops() : 0;
            }
            if (walk.waiting <= 0 || fromPulseEnd(restart) <= fromPulseEnd(begin)) return;
            begin = restart;
        }
    } catch (std::exception& error) { RaisePreparedException(error, "TSLaneGroup.RouteThrough"); }
}

// ---- lengths ----

TSLaneGroup::QueueLengths TSLaneGroup::CalcQueueInfo(bool bDisconnect, bool bNotCalced) {
    QueueLengths lengths;
    if (mLGTotalVolume > 0 && mLaneGroupLanesNumber > 0)
        Calculate([&] { FindQueueLengths(lengths, bDisconnect, bNotCalced); });
    return lengths;
}

void TSLaneGroup::FindQueueLengths(QueueLengths& lengths, bool bDisconnect, bool bNotCalced) const {
    for (const int pass : {0, 1}) {
        const int s = pass == 0 ? SIM_50_TH_PERCENTILE : SIM_90_TH_PERCENTILE;
        TGreenFlowPattern green;
        if (bNotCalced)
            MakeGreenArray(green);
        else
            MakeGreenArrayAct(green, s, MIN_RECALL);
        int cycle = green.mFlowCycle;
        if (!bDisconnect && inpFlow.IsDouble(cycle, s, kFlowPasses)) {
            cycle *= 2;
            green.DoubleCyc();
        }
        int volume = mLGTotalVolume;
        if (pass == 1) {
            constexpr int kLongPeriod = 30, kBusiestShare = 90;
            const bool evensOut = GetLaneGroupNet().mAnalysisPeriodMins >= kLongPeriod;
            volume =
                meteredVolume(95, evensOut ? 100 : std::min<int>(mPeakHourFactor, kBusiestShare),
                              cycle, lengths.metered);
        }
        TFlowPattern arrivals;
        if (bDisconnect)
            arrivals.SetUniform(cycle, volume);
        else
            inpFlow.GetArrivalFlow(volume, s, cycle, arrivals, false, false, kFlowPasses);
        TQueueInfo queue;
        int delay = 0, stops = 0, waiting = 0;
        RouteThrough(arrivals, green, nullptr, false, true, delay, stops, waiting, queue);
        const bool grows = waiting > 0; // then that of the next cycle is told
        if (grows)
            RouteThrough(arrivals, green, nullptr, false, true, delay, stops, waiting, queue);
        int length =
            Round(static_cast<double>(GetLaneGroupNet().mVehLength) * queue.maxQueue / 3600);
        if (const int use = OverridableValue(mLaneUtilFactorOv); use != 0)
            length = MulChk(length, 100) / (use * mLaneGroupLanesNumber);
        lengths.maxQueues[pass] = grows ? -length : length;
    }
    // Metered traffic may queue less at its busiest than the same traffic on the average. One of
    // the two may still grow.
    auto& [median, busiest] = lengths.maxQueues.items;
    if (std::abs(busiest) < std::abs(median)) busiest = busiest < 0 ? -std::abs(median) : median;
}

// ---- scenarios ----

void TSLaneGroup::PercentileVolumes(int cycle) {
    for (int s = 1; s <= kScenarios; ++s)
        adjVols[s] = PercentileVolume(mLGTotalVolume, PercentileOf(s), cycle);
}

// What a busy cycle cannot serve waits for the calmer ones.
void TSLaneGroup::CalcOverQueues() {
    overFlowQueue = {};
    Calculate([this] { FindOverflow(); });
}

void TSLaneGroup::FindOverflow() {
    if (mLGTotalVolume <= 0 || GetSatFlowRateProt() <= 0) return;
    TGreenFlowPattern green;
    MakeGreenArray(green);
    const int capacity = green.FindAvarageFlowRate(), cycle = green.mFlowCycle;
    int64_t carried = 0;
    for (int s = kScenarios; s >= 1; --s) {
        const int volume = PercentileVolume(mLGTotalVolume, PercentileOf(s), cycle);
        if (s == kScenarios && capacity >= volume) return;
        const int64_t share = carried / s;
        if (carried > 0) {
            overFlowQueue[s] = Narrow<int32_t>(share);
            carried -= share;
        }
        carried += std::max<int64_t>(int64_t{volume - capacity} * cycle + share, 0);
    }
}

// ---- blocking ----

namespace {

// Those in a lane who wait when some of them can't turn: these, and in each cycle all behind the
// first of them.
double ShareHeldUp(double turning, double inLane, int cycle10) {
    const double turns = std::min(turning, inLane) / std::max(inLane, 1.0);
    if (turns <= 0 || turns >= 1) return turns;
    const double inCycle = std::max(inLane * cycle10 / TFlowPattern::kVehicle, 1.0);
    const double before = (1 - turns) * (1 - std::pow(1 - turns, inCycle)) / turns;
    return 1 - before / inCycle;
}

} // namespace

// Adds to each record what the queue takes from its movement upstream, when the two cycles stand
// `offset` apart.
void TSLaneGroup::CalcCongBlock(int s, int /*pass*/, const TFlowPattern& arrFlows,
                                const TGreenFlowPattern& green, const TInpFlow& inputs,
                                TQueueInfo& qi, int offset) {
    constexpr int kHardlyBlocked = 20;
    TFlowPattern arrivals = arrFlows, departures;
    arrivals.OffsetFlowPattern(offset);
    arrivals.ExtendFlowPatternCycle(green.mFlowCycle);
    int delay = 0, stops = 0, waiting = 0;
    RouteThrough(arrivals, green, &departures, false, true, delay, stops, waiting, qi);
    if (!qi.blockTime || qi.blockTime->FindAvarageFlowRate() <= kHardlyBlocked) return;

    const int linkLanes = LaneGroupApproach().ApproachLanesNumberWithoutStorage();
    for (int j = 1; j <= nUpBlockData; ++j) {
        const TSLaneGroup* source = inputs.GetLGInp(j);
        if (!source) continue;
        double lanes = inputs.movements[j] == source->mLaneGroupDirection
                           ? 1
                           : std::max<int>(source->mLaneGroupLanesNumber, 1);
        if (mLaneGroupLanesNumber < linkLanes)
            lanes = std::max(lanes, DivChk(linkLanes, mLaneGroupLanesNumber));
        TGreenFlowPattern upstream;
        source->MakeGreenArrayAct(upstream, s, MAX_RECALL);
        if (2 * upstream.mFlowCycle == arrFlows.mFlowCycle) upstream.DoubleCyc();

        UpBlockRecord& record = UpBlockData[j];
        record.mCapacity = upstream.FindAvarageFlowRate();
        record.mGreen = upstream.TotalTimeFlowRateOverBase(source->GetSatFlowRateRTOR());
        record.mCycle = upstream.mFlowCycle;
        upstream.OffsetFlowPattern(offset + congTravelTime);
        upstream.ExtendFlowPatternCycle(green.mFlowCycle);
        record.mGreenLoss[s] += upstream.LimitFlowBlocking(*qi.blockTime, lanes);
        const double held = ShareHeldUp(source->mAssignedSharedVolumes[inputs.movements[j]],
                                        source->mLGTotalVolume / lanes, record.mCycle);
        record.mCapacityLoss[s] += Round(held * upstream.FindAvarageFlowRate());
    }
}

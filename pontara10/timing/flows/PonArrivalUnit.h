#pragma once
#include <cstdint>
#include <memory>

struct FlowInterval {
    int32_t start; // tenths of a second into the cycle
    int32_t rate;  // vehicles an hour for flows; a profile of greens, bands or blocking gives it a
                   // meaning of its own
};

// What varies over a signal cycle, as steps that repeat every cycle:
//
//     rate |      ______
//          |_____|      |___        starts 0, 50, 80 of a cycle of 100
//          0    50     80  100
//
// Interval i lasts until the start of the next one, the last until the start of the first. The
// starts rise, but may pass the cycle's end once (50, 80, 10), and no two are equal. A single
// interval holds for the whole cycle wherever it starts. Volumes are rate x tenths: 36000 make a
// vehicle. Times and durations are tenths of a second.
class TFlowPattern {
public:
    static constexpr int kMaxIntervals = 200;
    static constexpr int32_t kVehicle = 36000;
    static constexpr int32_t kSomeoneLikely =
        24840; // 0.69 vehicles expected: as likely to come as not
    static constexpr int32_t kWholeShare = 32767,
                             kTwoThirds = 21845; // of everybody, where a profile tells shares

    int32_t mFlowCycle = 100; // 0: no cycle
    int32_t mFlowIntervalsNumber = 1;
    FlowInterval* mFlowIntervals = few; // those in use

    TFlowPattern() { few[0] = {0, 0}; }
    TFlowPattern(const TFlowPattern& srcFlow) { CopyFlowPattern(srcFlow); }
    TFlowPattern& operator=(const TFlowPattern& srcFlow) {
        CopyFlowPattern(srcFlow);
        return *this;
    }

    void ClearFlowPattern(int32_t a_cycle10);
    void CopyFlowPattern(const TFlowPattern& srcFlow);
    bool IsExact(const TFlowPattern& srcFlow) const;

    // Measures
    int32_t GetFlowRateAtTime(int32_t time10) const {
        return mFlowIntervals[FindInterval(time10, 0)].rate;
    }
    int32_t MaxFlowRate() const;
    bool OneIntervalWithNoFlowRate() const {
        return mFlowIntervalsNumber == 1 && mFlowIntervals[0].rate == 0;
    }
    int32_t FindFlowPatternTotalVolume() const;
    int32_t FindAvarageFlowRate() const;
    int32_t TotalTimeFlowRateOverBase(int32_t base_flow_rate) const;
    int32_t
    NextIntervalHigherStartTime(int32_t cur_time) const; // cur_time < result <= cur_time + cycle
    int32_t FlowVolumeBetweenTimes(int32_t start_time,
                                   int32_t end_time) const; // equal times: a whole cycle
    int32_t TimeToNotZeroInterval(int32_t cur_time) const;
    // Time from t to the next change here or in `arrivals`. N and ArrN remember the caller's places
    // in the two.
    int32_t GetDelT(int32_t t, const TFlowPattern& arrivals, int& N, int& ArrN) const;
    bool IsLag() const;
    int32_t GetFlowPulseVariance() const; // 45 for an even flow to 100 for one dense platoon

    // Building
    void SetUniform(int32_t a_cycle10, int32_t rate); // the same throughout
    void AddFlowToTimeSegment(int32_t start10, int32_t duration10, int32_t flow_rate);
    void SetTimeSegmentFlowRate(int32_t st10, int32_t duration10, int32_t rate);
    void RaiseToMinimumFlowRate(int32_t start, int32_t duration10, int32_t flow_rate);
    void OffsetFlowPattern(int32_t offsetTime10);
    void MulDivFlowPattern(int32_t mul, int32_t divd);
    void LongMulDivFlowPattern(int32_t mul, int32_t divd) { MulDivFlowPattern(mul, divd); }
    void RemoveBase(int32_t base);
    void DoubleCyc();
    void ExtendFlowPatternCycle(int32_t newCyc);
    void SuperCleanup(bool bDouble); // fewer steps, the same volume
    // the first t vehicles of every pulse above the base
    void RemoveBeginings(double t, int32_t base);

    // Combining with another profile of the same cycle
    void AddFlowPattern(const TFlowPattern& srcFlow);
    void BinaryAndWithSourceFlow(const TFlowPattern& srcFlow);
    void LimitFlow(const TFlowPattern& srcFlow);
    void BlockIfLessThanSource(const TFlowPattern& srcFlow, int32_t maxSat);
    // Scales by the source's shares (32767 = all) over `lanediv`; answers how long more than two
    // thirds were taken.
    int32_t LimitFlowBlocking(const TFlowPattern& srcFlow, double lanediv);
    void RemoveIfNonZeroSourceFlow(const TFlowPattern& srcFlow);

    // Queues and actuation
    int32_t ExpectedArrivalsEx(int32_t start10, int32_t duration10,
                               const TFlowPattern& depAlt) const; // queue left, a volume
    int32_t QueueClearTime(int32_t start10, int32_t initialQueue,
                           int32_t clear_rate) const; // at most 80 s
    // When an actuated phase that serves these arrivals gaps out, after start10. Gaps in tenths,
    // nTimeBefore and nTimeTo (the gap's reduction) in whole seconds.
    int32_t TimeToGap10(int32_t start10, int32_t nMaxGap10, int32_t nTimeBefore, int32_t nTimeTo,
                        int32_t nMinGap10, int32_t nMaxTime10) const;
    // Arrivals an hour that the ends of these greens cut off, within `dur` from `bef` before each
    // end.
    int32_t FindYellowCutoff(int32_t bef, int32_t dur, const TFlowPattern& arrives) const;

protected:
    FlowInterval& At(int i) { return mFlowIntervals[i]; }
    const FlowInterval& At(int i) const { return mFlowIntervals[i]; }
    int NextInterval(int i) const { return i + 1 < mFlowIntervalsNumber ? i + 1 : 0; }
    int PrevInterval(int i) const { return i > 0 ? i - 1 : mFlowIntervalsNumber - 1; }
    int FindInterval(int32_t time, int hint) const;
    int32_t IntervalDuration(int i) const { return TimeToIntervalEnd(i, At(i).start); }
    int32_t IntervalVolume(int i) const;
    int32_t TimeToIntervalEnd(int i, int32_t t) const;
    int32_t VolumeInWindow(int32_t start, int32_t duration) const;
    int32_t TimeToPass(double volume, int i, int32_t base) const;
    int SplitAtTime(int32_t time);
    void DeleteInterval(int i);
    void MergeEqualRates();
    void Append(FlowInterval interval);

private:
    // A network holds dozens of profiles for every movement. Nearly all have a few steps, and those
    // lie inside.
    static constexpr int kFewIntervals = 16;
    void Reserve(int count);
    FlowInterval few[kFewIntervals];
    std::unique_ptr<FlowInterval[]> many;

    template <typename Rule>
    bool Merge(const TFlowPattern& first, const TFlowPattern& second, int most, Rule rule);
    template <typename Rule> bool Combine(const TFlowPattern& source, Rule rule);
    template <typename Rule> void ChangeSegment(int32_t start, int32_t duration, Rule rule);
    bool ShareOutShortInterval(int i);
    bool JoinSimilarIntervals(int i);
    bool RepeatsAtHalfCyc() const;
    void HalveCyc();
};

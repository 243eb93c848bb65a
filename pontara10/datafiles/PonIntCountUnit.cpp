#include "PonIntCountUnit.h"
#include "PonErrorCheck.h"
#include "PonNodeUnit.h"

namespace {

// To the nearest integer, as MulDiv does, for sums that may pass 32 bits.
int64_t Quotient(double dividend, double divisor) {
    return std::llround(dividend / divisor);
}

TMovementCounts Scaled(const TMovementCounts& figures, double factor, double divisor) {
    TMovementCounts scaled;
    ForEachMovement([&](int a, int m) {
        scaled.Set(a, m, Quotient(double(figures.counts[a][m]) * factor, divisor),
                   figures.quality[a][m]);
    });
    return scaled;
}

// Of a sum over several intervals: for each movement over those that count it.
TMovementCounts Average(const TMovementCounts& sum, int times = 1) {
    TMovementCounts average;
    ForEachMovement([&](int a, int m) {
        const int intervals = sum.intervals[a][m];
        average.Set(
            a, m, intervals > 0 ? Quotient(double(times) * double(sum.counts[a][m]), intervals) : 0,
            intervals > 0 ? cqGood : cqNone);
    });
    return average;
}

} // namespace

// ---- collecting ----

void TIntCount::Add(const CountedTimes::Interval& interval) {
    if (interval.day != curDate)
        for (Hours& ofQuality : hours) ofQuality.CloseDay();
    if (interval.day != curDate || interval.time != curTime + kQuarterHour) nCounts = 0;
    curDate = interval.day;
    curTime = interval.time;
    newest = (newest + 1) % 4;
    const TMovementCounts& current = curCounts[newest] = interval.counts;

    if (interval.duration == kQuarterHour && ++nCounts >= 4) ConsiderLastFourQuarters();
    if (interval.duration == 4 * kQuarterHour && current.worst != cqBad &&
        hours[current.worst].cntDayPeak.total < current.total) {
        Hours& day = hours[current.worst];
        day.cntDayPeak = current;
        day.bDayPeak = true;
        day.bHavePHF = false;
    }
    AddToSums(interval.duration / kQuarterHour);
}

void TIntCount::ConsiderLastFourQuarters() {
    CountQuality quality = cqGood;
    int64_t total = 0;
    for (const TMovementCounts& quarter : curCounts) {
        quality = std::max(quality, quarter.worst);
        total += quarter.total;
    }
    if (quality == cqBad || hours[quality].cntDayPeak.total >= total) return;

    Hours& day = hours[quality];
    TMovementCounts sum;
    for (const TMovementCounts& quarter : curCounts) sum.Add(quarter);
    day.cntDayPeak = Average(sum, 4);
    day.cntDayPHF = {};
    ForEachMovement([&](int a, int m) {
        int64_t busiest = 0;
        for (const TMovementCounts& quarter : curCounts)
            busiest = std::max(busiest, quarter.counts[a][m]);
        day.cntDayPHF.Set(a, m,
                          busiest > 0 ? Quotient(100.0 * double(day.cntDayPeak.counts[a][m]),
                                                 4.0 * double(busiest))
                                      : 100,
                          day.cntDayPeak.quality[a][m]);
    });
    day.bDayPeak = day.bHavePHF = true;
}

void TIntCount::AddToSums(int quarters) {
    const TMovementCounts& current = curCounts[newest];
    ForEachMovement([&](int a, int m) {
        if (current.quality[a][m] >= cqBad) return;
        TMovementCounts& sum = hours[current.quality[a][m]].sumAll;
        sum.counts[a][m] += current.counts[a][m];
        sum.intervals[a][m] += quarters;
    });
}

void TIntCount::Hours::CloseDay() {
    if (!bDayPeak) return;
    if (cntDayPeak.total > cntMaxPeak.total) {
        cntMaxPeak = cntDayPeak;
        bMaxPeak = true;
    }
    cntPeak.Add(cntDayPeak);
    sumPeakSquare += double(cntDayPeak.total) * double(cntDayPeak.total);
    ++numPeak;
    if (bHavePHF) {
        cntPHF.Add(cntDayPHF);
        ++numPHF;
    }
    cntDayPeak = {};
    bDayPeak = bHavePHF = false;
}

// ---- reducing ----

TMovementCounts TIntCount::Hours::Peak(VolumeMethod method) const {
    if (method == vmMaximumPeak) return cntMaxPeak;
    const TMovementCounts average = Average(cntPeak);
    if (method == vmAveragePeak || average.total == 0) return average;
    // The days' spread around their true mean: that of the rounded movements may lie beside it.
    const double mean = double(cntPeak.total) / numPeak;
    const double deviation =
        std::nearbyint(std::sqrt(std::max(0.0, sumPeakSquare / numPeak - mean * mean)));
    const auto volume = static_cast<double>(average.total);
    return Scaled(
        average, std::nearbyint(volume + deviation * (method == vm95thPeak ? 1.64 : 0.67)), volume);
}

// The lane groups of a node's legs, and the messages about it.
class TIntCount::NodeSetter {
public:
    NodeSetter(TCNode& target, TErrorCheckBase& log) : node(target), messages(log) {}

    template <typename Action> void ForEachGroup(Action action) const {
        ForEachMovement([&](int a, int m) {
            if (node.GetAdjacentNodeId(a) > 0 && node.GetLG(a, m)) action(a, m);
        });
    }
    void SetVolume(int approach, int movement, int64_t volume) {
        node.GetLG(approach, movement)
            ->SetData(static_cast<int>(std::clamp<int64_t>(volume, 0, 32000)), itVolume);
    }
    void SetFactor(int approach, int movement, int64_t percent) {
        node.GetLG(approach, movement)
            ->SetData(static_cast<int>(std::clamp<int64_t>(percent, 25, 100)), itPhf);
    }
    void Say(const std::string& text) { messages.AddLogI("Volumes", 0, node.mNodeId, text); }

private:
    TCNode& node;
    TErrorCheckBase& messages;
};

void TIntCount::SetIntData(TCNode& node, CountReduction how, TErrorCheckBase& messages) {
    for (Hours& ofQuality : hours) ofQuality.CloseDay();
    NodeSetter setter(node, messages);
    if (how.method == vmAllTimes)
        SetAverageOfAllTimes(setter);
    else
        SetPeakHour(setter, how.method);
    if (how.setPHF) SetPeakHourFactors(setter);
}

void TIntCount::SetAverageOfAllTimes(NodeSetter& node) const {
    int64_t shortest = -1, longest = 0; // minutes
    int questionable = 0;
    node.ForEachGroup([&](int a, int m) {
        const bool good = hours[cqGood].sumAll.intervals[a][m] > 0;
        const TMovementCounts& sum = hours[good ? cqGood : cqQuestionable].sumAll;
        const int64_t minutes = int64_t{sum.intervals[a][m]} * kQuarterHour;
        shortest = shortest < 0 ? minutes : std::min(shortest, minutes);
        longest = std::max(longest, minutes);
        if (minutes == 0) return;
        node.SetVolume(a, m, Quotient(4.0 * double(sum.counts[a][m]), sum.intervals[a][m]));
        questionable += !good;
    });
    const std::string from =
        shortest >= 0 && shortest < longest ? std::to_string(shortest) + " to " : "";
    node.Say(from + std::to_string(longest) + " minutes of count data");
    if (questionable > 0)
        node.Say("Only questionable data available for " + std::to_string(questionable) +
                 " movements");
    if (longest == 0) node.Say("No valid data");
}

void TIntCount::SetPeakHour(NodeSetter& node, VolumeMethod method) const {
    const auto hasPeak = [method](const Hours& known) {
        return method == vmMaximumPeak ? known.bMaxPeak : known.numPeak > 0;
    };
    const bool good = hasPeak(hours[cqGood]);
    const Hours& used = hours[good ? cqGood : cqQuestionable];
    if (!hasPeak(used)) return node.Say("No peak hours");
    const TMovementCounts volumes = used.Peak(method);
    node.ForEachGroup([&](int a, int m) {
        if (volumes.quality[a][m] != cqNone) node.SetVolume(a, m, volumes.counts[a][m]);
    });
    if (method == vmMaximumPeak)
        node.Say(good ? "Peak hour read" : "Questionable peak hour read");
    else
        node.Say(std::to_string(used.numPeak) +
                 (good ? " peak hours analyzed" : " questionable peak hours analyzed"));
}

void TIntCount::SetPeakHourFactors(NodeSetter& node) const {
    const bool good = hours[cqGood].numPHF > 0;
    const Hours& used = hours[good ? cqGood : cqQuestionable];
    if (used.numPHF == 0) return node.Say("No PHF data");
    const TMovementCounts factors = Average(used.cntPHF);
    node.ForEachGroup([&](int a, int m) {
        if (factors.quality[a][m] != cqNone) node.SetFactor(a, m, factors.counts[a][m]);
    });
    node.Say(good ? "PHF set" : "Questionable PHF set");
}

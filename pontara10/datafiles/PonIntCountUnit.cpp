#include "PonIntCountUnit.h"
#include "PonErrorCheck.h"
#include "PonNodeUnit.h"

namespace {

template <typename Action> void ForEachMovement(Action action) {
    for (int approach = 1; approach <= 9; ++approach)
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
            action(approach, movement);
}

// To the nearest integer, as MulDiv does, for sums that may pass 32 bits.
int64_t Quotient(double dividend, double divisor) {
    return std::llround(dividend / divisor);
}

TMovementCounts Scaled(const TMovementCounts& figures, double factor, double divisor) {
    TMovementCounts scaled;
    ForEachMovement([&](int a, int m) {
        scaled.Set(a, m, Quotient(double(figures.counts[a][m]) * factor, divisor));
    });
    return scaled;
}

} // namespace

void TMovementCounts::Set(int approach, int movement, int64_t count, CountQuality given) {
    counts[approach][movement] = count;
    quality[approach][movement] = given;
    total += count;
    worst = std::max(worst, given);
}

void TMovementCounts::Add(const TMovementCounts& other) {
    ForEachMovement([&](int a, int m) { counts[a][m] += other.counts[a][m]; });
    total += other.total;
    worst = std::max(worst, other.worst);
}

// ---- collecting ----

TMovementCounts& TIntCount::NewInterval(int date, int time, int duration) {
    if (date != curDate)
        for (Hours& ofQuality : hours) ofQuality.CloseDay();
    if (date == curDate && time == int64_t{curTime} + kQuarterHour)
        std::shift_right(curCounts.begin(), curCounts.end(), 1);
    else
        nCounts = 0;
    curDate = date;
    curTime = time;
    curDuration = duration;
    return curCounts[0] = {};
}

void TIntCount::EndInterval() {
    if (curDuration <= 0 || curDuration % kQuarterHour != 0) return;
    const TMovementCounts& current = curCounts[0];
    if (curDuration == kQuarterHour && ++nCounts >= 4) ConsiderLastFourQuarters();
    if (curDuration == 4 * kQuarterHour && current.worst != cqBad &&
        hours[current.worst].cntDayPeak.total < current.total) {
        Hours& day = hours[current.worst];
        day.cntDayPeak = current;
        day.bDayPeak = true;
        day.bHavePHF = false;
    }
    AddToSums(curDuration / kQuarterHour);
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
    day.cntDayPeak = day.cntDayPHF = {};
    for (const TMovementCounts& quarter : curCounts) day.cntDayPeak.Add(quarter);
    ForEachMovement([&](int a, int m) {
        int64_t busiest = 0;
        for (const TMovementCounts& quarter : curCounts)
            busiest = std::max(busiest, quarter.counts[a][m]);
        day.cntDayPHF.Set(a, m,
                          busiest > 0 ? Quotient(100.0 * double(day.cntDayPeak.counts[a][m]),
                                                 4.0 * double(busiest))
                                      : 100);
    });
    day.bDayPeak = day.bHavePHF = true;
}

void TIntCount::AddToSums(int quarters) {
    const TMovementCounts& current = curCounts[0];
    ForEachMovement([&](int a, int m) {
        if (current.quality[a][m] == cqBad) return;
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
    const TMovementCounts average = Scaled(cntPeak, 1, numPeak);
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
    node.ForEachGroup([&](int a, int m) { node.SetVolume(a, m, volumes.counts[a][m]); });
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
    const TMovementCounts factors = Scaled(used.cntPHF, 1, used.numPHF);
    node.ForEachGroup([&](int a, int m) { node.SetFactor(a, m, factors.counts[a][m]); });
    node.Say(good ? "PHF set" : "Questionable PHF set");
}

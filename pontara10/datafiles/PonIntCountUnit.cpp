#include "PonIntCountUnit.h"
#include "PonApproachIds.h"
#include "PonErrorCheck.h"
#include "PonNodeUnit.h"
#include <numeric>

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
        for (Hours& ofQuality : hours) ofQuality.earlierPeaks = ofQuality.peaks.size();
    if (interval.day != curDate || interval.time != curTime + kQuarterHour) nCounts = 0;
    curDate = interval.day;
    curTime = interval.time;
    newest = (newest + 1) % 4;
    curCounts[newest] = {interval.counts, interval.uncountedLegs};

    if (interval.duration == kQuarterHour && ++nCounts >= 4) ConsiderLastFourQuarters();
    if (interval.duration == 4 * kQuarterHour && interval.counts.worst != cqBad) {
        Hours& ofQuality = hours[interval.counts.worst];
        const Legs legs = ofQuality.BusiestFor(interval.counts.total, ~interval.uncountedLegs);
        ofQuality.TakePeak({legs, interval.counts, {}});
    }
    AddToSums(interval);
}

void TIntCount::ConsiderLastFourQuarters() {
    CountQuality quality = cqGood;
    int64_t total = 0;
    Legs uncounted;
    for (const auto& [quarter, uncountedLegs] : curCounts) {
        quality = std::max(quality, quarter.worst);
        total += quarter.total;
        uncounted |= uncountedLegs;
    }
    if (quality == cqBad) return;
    const Legs legs = hours[quality].BusiestFor(total, ~uncounted);
    if (legs.none()) return;

    TMovementCounts sum, factors;
    for (const Interval& quarter : curCounts) sum.Add(quarter.counts);
    const TMovementCounts hour = Average(sum, 4);
    ForEachMovement([&](int a, int m) {
        int64_t busiest = 0;
        for (const Interval& quarter : curCounts)
            busiest = std::max(busiest, quarter.counts.counts[a][m]);
        factors.Set(a, m,
                    busiest > 0 ? Quotient(100.0 * double(hour.counts[a][m]), 4.0 * double(busiest))
                                : 100,
                    hour.quality[a][m]);
    });
    hours[quality].TakePeak({legs, hour, factors});
}

void TIntCount::AddToSums(const CountedTimes::Interval& interval) {
    const TMovementCounts& current = interval.counts;
    ForEachMovement([&](int a, int m) {
        if (current.quality[a][m] >= cqBad) return;
        const auto add = [&](TMovementCounts& sum) {
            sum.counts[a][m] += current.counts[a][m];
            sum.intervals[a][m] += interval.duration / kQuarterHour;
        };
        const auto leg = static_cast<std::size_t>(a);
        Hours& ofQuality = hours[current.quality[a][m]];
        const bool isUncounted = interval.uncountedLegs.test(leg);
        add(isUncounted ? sumUncounted : ofQuality.sumAll);
        if (interval.unevenLegs.test(leg))
            add((isUncounted ? missing : ofQuality.sumsOfUneven)[interval.time]);
    });
}

// Those that have had no hour as busy on the current day.
TIntCount::Legs TIntCount::Hours::BusiestFor(int64_t total, Legs counted) const {
    if (total == 0) return {};
    for (std::size_t i = earlierPeaks; i < peaks.size(); ++i)
        if (peaks[i].volumes.total >= total) counted &= ~peaks[i].legs;
    return counted;
}

void TIntCount::Hours::TakePeak(PeakHour hour) {
    if (hour.legs.none()) return;
    const auto ofDay = peaks.begin() + static_cast<std::ptrdiff_t>(earlierPeaks);
    for (auto peak = ofDay; peak != peaks.end(); ++peak) peak->Leave(hour.legs);
    const auto isLeft = [](const PeakHour& peak) { return peak.legs.none(); };
    peaks.erase(std::remove_if(ofDay, peaks.end(), isLeft), peaks.end());
    hour.Leave(~hour.legs);
    peaks.push_back(std::move(hour));
}

void TIntCount::PeakHour::Leave(Legs others) {
    legs &= ~others;
    if (legs.none() || others.none()) return;
    ForEachMovement([&](int a, int m) {
        if (!others.test(static_cast<std::size_t>(a))) return;
        volumes.quality[a][m] = cqNone;
        if (factors) factors->quality[a][m] = cqNone;
    });
}

// A leg that the busiest hours of some days have needs no other: one vehicle in such an hour would
// bring it another day's rush hour.
void TIntCount::Hours::LeaveLesserPeaks() {
    Legs found;
    for (const PeakHour& each : peaks)
        if (each.IsBusiestOfDay()) found |= each.legs;
    for (PeakHour& each : peaks)
        if (!each.IsBusiestOfDay()) each.Leave(found);
    std::erase_if(peaks, [](const PeakHour& each) { return each.legs.none(); });
}

// ---- reducing ----

// What each hour would have if the legs that were not counted in it had their average
std::vector<double> TIntCount::Hours::WholeVolumes(const TMovementCounts& average) const {
    std::vector<double> wholes;
    for (const PeakHour& each : peaks) {
        auto whole = double(average.total);
        ForEachMovement([&](int a, int m) {
            if (each.volumes.quality[a][m] != cqNone)
                whole += double(each.volumes.counts[a][m] - average.counts[a][m]);
        });
        wholes.push_back(whole);
    }
    return wholes;
}

TMovementCounts TIntCount::Hours::Peak(VolumeMethod method) const {
    TMovementCounts sum;
    for (const PeakHour& each : peaks) sum.Add(each.volumes);
    const TMovementCounts average = Average(sum);
    if (method == vmAveragePeak) return average;
    const std::vector<double> wholes = WholeVolumes(average);
    if (method == vmMaximumPeak) return Busiest(wholes);
    if (average.total == 0) return average;

    // The days' spread around their true mean: that of the rounded movements may lie beside it.
    const auto days = double(peaks.size());
    const double mean = std::accumulate(wholes.begin(), wholes.end(), 0.0) / days;
    const double squares = std::inner_product(wholes.begin(), wholes.end(), wholes.begin(), 0.0);
    const double deviation = std::nearbyint(std::sqrt(std::max(0.0, squares / days - mean * mean)));
    const auto volume = static_cast<double>(average.total);
    return Scaled(
        average, std::nearbyint(volume + deviation * (method == vm95thPeak ? 1.64 : 0.67)), volume);
}

TMovementCounts TIntCount::Hours::Busiest(const std::vector<double>& wholes) const {
    TMovementCounts busiest;
    ForEachMovement([&](int a, int m) {
        double most = 0;
        busiest.quality[a][m] = cqNone;
        for (std::size_t i = 0; i < peaks.size(); ++i) {
            const TMovementCounts& hour = peaks[i].volumes;
            if (wholes[i] <= most || hour.quality[a][m] == cqNone) continue;
            most = wholes[i];
            busiest.counts[a][m] = hour.counts[a][m];
            busiest.quality[a][m] = hour.quality[a][m];
        }
    });
    return busiest;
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
    void SetVolume(int approach, int movement, int64_t volume) const {
        node.GetLG(approach, movement)
            ->SetData(static_cast<int>(std::clamp<int64_t>(volume, 0, 32000)), itVolume);
    }
    void SetFactor(int approach, int movement, int64_t percent) const {
        node.GetLG(approach, movement)
            ->SetData(static_cast<int>(std::clamp<int64_t>(percent, 25, 100)), itPhf);
    }
    Legs LegsWithVolume() const {
        Legs legs;
        ForEachGroup([&](int a, int m) {
            if (node.GetLG(a, m)->mLaneGroupVolume > 0) legs.set(static_cast<std::size_t>(a));
        });
        return legs;
    }
    void Say(const std::string& text) const { messages.AddLogI("Volumes", 0, node.mNodeId, text); }

private:
    TCNode& node;
    TErrorCheckBase& messages;
};

// "NB, EBL": a leg, or a turn of one that is there
std::string TIntCount::CountedWithoutPlace(const TCNode& node) const {
    std::string names;
    ForEachMovement([&](int a, int m) {
        const bool hasLeg = node.GetAdjacentNodeId(a) > 0;
        const auto isCounted = [&](const Hours& each) { return each.sumAll.counts[a][m] > 0; };
        if (std::ranges::none_of(hours, isCounted) || (hasLeg && node.GetLG(a, m))) return;
        const std::string name = MovementName(a, hasLeg ? m : 0);
        if (!names.ends_with(name)) names += (names.empty() ? "" : ", ") + name;
    });
    return names;
}

std::string TIntCount::SetIntData(TCNode& node, CountReduction how, TErrorCheckBase& messages) {
    for (Hours& ofQuality : hours) ofQuality.LeaveLesserPeaks();
    const NodeSetter setter(node, messages);
    const Legs before = setter.LegsWithVolume();
    if (how.method == vmAllTimes)
        SetAverageOfAllTimes(setter);
    else
        SetPeakHour(setter, how.method);
    if (how.setPHF) SetPeakHourFactors(setter);

    std::string lost = CountedWithoutPlace(node);
    if (lost.empty()) return lost;
    const Legs emptied = before & ~setter.LegsWithVolume();
    const char* separator = "; set to 0: ";
    for (int leg = 1; leg <= 9; ++leg)
        if (emptied.test(static_cast<std::size_t>(leg)))
            lost += std::exchange(separator, ", ") + MovementName(leg, 0);
    return "intersection " + std::to_string(node.mNodeId) + ": the network has no " + lost;
}

// Where a day has the leg at other times alone, the average of other days stands in: a school's
// drive would seem busier without the evenings that it has no traffic in.
double TIntCount::HourlyVolume(const Hours& ofQuality, int approach, int movement) const {
    const auto quarters = [&](const TMovementCounts& sum) {
        return double(sum.intervals[approach][movement]);
    };
    const auto vehicles = [&](const TMovementCounts& sum) {
        return double(sum.counts[approach][movement]);
    };
    double allVehicles = vehicles(ofQuality.sumAll), allQuarters = quarters(ofQuality.sumAll);
    for (const auto& [time, ofTime] : missing) {
        const auto others = ofQuality.sumsOfUneven.find(time);
        if (others == ofQuality.sumsOfUneven.end() || quarters(others->second) == 0) continue;
        allVehicles += quarters(ofTime) * vehicles(others->second) / quarters(others->second);
        allQuarters += quarters(ofTime);
    }
    return 4 * allVehicles / allQuarters;
}

void TIntCount::SetAverageOfAllTimes(const NodeSetter& node) const {
    int64_t shortest = -1, longest = 0; // minutes
    int questionable = 0;
    node.ForEachGroup([&](int a, int m) {
        const bool good = hours[cqGood].sumAll.intervals[a][m] > 0;
        const Hours& used = hours[good ? cqGood : cqQuestionable];
        const int64_t minutes = int64_t{used.sumAll.intervals[a][m]} * kQuarterHour;
        shortest = shortest < 0 ? minutes : std::min(shortest, minutes);
        longest = std::max(longest, minutes);
        if (minutes > 0)
            node.SetVolume(a, m, std::llround(HourlyVolume(used, a, m)));
        else if (sumUncounted.intervals[a][m] > 0)
            node.SetVolume(a, m, 0);
        questionable += minutes > 0 && !good;
    });
    const std::string from =
        shortest >= 0 && shortest < longest ? std::to_string(shortest) + " to " : "";
    node.Say(from + std::to_string(longest) + " minutes of count data");
    if (questionable > 0)
        node.Say("Only questionable data available for " + std::to_string(questionable) +
                 " movements");
    if (longest == 0) node.Say("No valid data");
}

void TIntCount::SetPeakHour(const NodeSetter& node, VolumeMethod method) const {
    const bool good = !hours[cqGood].peaks.empty();
    const auto& peaks = hours[good ? cqGood : cqQuestionable].peaks;
    if (peaks.empty()) return node.Say("No peak hours");
    const TMovementCounts ofGood = hours[cqGood].Peak(method),
                          ofOthers = hours[cqQuestionable].Peak(method);
    node.ForEachGroup([&](int a, int m) {
        if (ofGood.quality[a][m] != cqNone)
            node.SetVolume(a, m, ofGood.counts[a][m]);
        else if (ofOthers.quality[a][m] != cqNone)
            node.SetVolume(a, m, ofOthers.counts[a][m]);
        else if (sumUncounted.intervals[a][m] > 0)
            node.SetVolume(a, m, 0);
    });
    if (method == vmMaximumPeak)
        node.Say(good ? "Peak hour read" : "Questionable peak hour read");
    else
        node.Say(std::to_string(peaks.size()) +
                 (good ? " peak hours analyzed" : " questionable peak hours analyzed"));
}

void TIntCount::SetPeakHourFactors(const NodeSetter& node) const {
    for (const bool good : {true, false}) {
        TMovementCounts sum;
        bool hasFactors = false;
        for (const PeakHour& each : hours[good ? cqGood : cqQuestionable].peaks) {
            if (each.factors) sum.Add(*each.factors);
            hasFactors = hasFactors || each.factors;
        }
        if (!hasFactors) continue;
        const TMovementCounts factors = Average(sum);
        node.ForEachGroup([&](int a, int m) {
            if (factors.quality[a][m] != cqNone) node.SetFactor(a, m, factors.counts[a][m]);
        });
        return node.Say(good ? "PHF set" : "Questionable PHF set");
    }
    node.Say("No PHF data");
}

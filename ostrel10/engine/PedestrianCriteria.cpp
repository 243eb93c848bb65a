#include "PedestrianCriteria.h"
#include "TextFields.h"
#include <bitset>

namespace ostrel {
namespace {

struct PedestrianCurve {
    Quadratic shape;
    double xMin, xMax, yMax;
    const char* title;
};
// At 100 % and at 70 %.
constexpr PedestrianCurve kFourHourCurves[] = {
    {{0.000375, 1.0025, 756.0, 400, 1100, 107},
     300,
     1400,
     500,
     "Warrant 4, Pedestrian Four-Hour Volume"},
    {{0.000539, 1.0, 526.53, 270, 775, 75},
     200,
     1000,
     400,
     "Warrant 4, Pedestrian Four-Hour Volume (70% Factor)"}};
constexpr PedestrianCurve kPeakHourCurves[] = {
    {{0.00031, 1.059, 1024.0, 400, 1500, 133}, 300, 1800, 700, "Warrant 4, Pedestrian Peak Hour"},
    {{0.000382222, 0.944, 662.8, 250, 1050, 93},
     200,
     1200,
     500,
     "Warrant 4, Pedestrian Peak Hour (70% Factor)"}};

void Build(QuadraticWarrantCurve& curve, const PedestrianCurve& chosen) {
    curve.SetShape(chosen.shape);
    curve.xMin = chosen.xMin;
    curve.xMax = chosen.xMax;
    curve.yMax = chosen.yMax;
    curve.title = chosen.title;
    curve.curveName = "Warrant 4 Curve";
    curve.xAxisTitle = "Major Street - Vehicles Per Hour - Total of Both Approaches (VPH)";
    curve.yAxisTitle = "Total of All Pedestrians Crossing Major Street (PPH)";
}

using QuarterHours = std::bitset<kDay / kQuarterHour>;

size_t IndexOf(Time quarter) {
    constexpr Time kQuarters = kDay / kQuarterHour;
    return static_cast<size_t>((quarter % kQuarters + kQuarters) % kQuarters);
}

// One count may stand for all until the next, though not for more than its hour.
template <typename Record> QuarterHours CountedIn(const CollectionOf<Record>& records) {
    QuarterHours recorded;
    for (const Record& record : records) {
        const Time begin = record.beginTime.value,
                   end = std::min(record.endTime.value, begin + kHour);
        for (Time time = begin; time < end; time += kQuarterHour)
            recorded.set(IndexOf(time / kQuarterHour));
    }
    QuarterHours counted = recorded;
    for (Time quarter = 0; quarter < kDay / kQuarterHour; ++quarter) {
        if (!recorded[IndexOf(quarter)]) continue;
        for (Time step = 1; step < kHour / kQuarterHour; ++step) {
            if (recorded[IndexOf(quarter + step)] || recorded[IndexOf(quarter - step)]) break;
            counted.set(IndexOf(quarter + step));
        }
    }
    return counted;
}

// Whether a part of the hour belongs to a pause: an hour or more in which nobody counted gaps,
// though pedestrians, or nobody counted at all. What is shorter had no gap, since a typed 0 may
// leave no record.
bool ReachesIntoPause(const CollectionOf<Gap>& gaps, const CollectionOf<UnitVolume>& pedestrians,
                      Time start) {
    constexpr Time kQuartersOfHour = kHour / kQuarterHour;
    const QuarterHours withGaps = CountedIn(gaps), withPedestrians = CountedIn(pedestrians);
    const Time first = start / kQuarterHour;
    bool wasThere = false;
    int pause = 0;
    for (Time quarter = first - kQuartersOfHour + 1; quarter < first + 2 * kQuartersOfHour - 1;
         ++quarter) {
        const bool isThere = withPedestrians[IndexOf(quarter)];
        if (std::exchange(wasThere, isThere) != isThere || withGaps[IndexOf(quarter)]) pause = 0;
        if (!withGaps[IndexOf(quarter)] && ++pause == kQuartersOfHour) return true;
    }
    return false;
}

} // namespace

bool PedestrianVolume2003Criterion::HasTooFewGaps(const Approach& approach, Time start) {
    const auto tooFew = [&](bool secondList) {
        const int32_t gaps = approach.GetGapCountInHour(start, secondList);
        return gaps >= 0 && gaps < 60 &&
               !ReachesIntoPause(secondList ? approach.gaps2 : approach.gaps1, approach.pedVolumes,
                                 start);
    };
    return tooFew(false) || (ReadFlag(approach.medianRefuge, false) && tooFew(true));
}

bool PedestrianVolume2003Criterion::Evaluate() {
    const bool slowWalkers = intersection->siteInfo.pedSpeed.value < 4;
    fourHourThreshold = slowWalkers ? 50 : 100;
    peakHourThreshold = slowWalkers ? 95 : 190;
    const Times starts = intersection->GetMinorPedVolumeTimes();
    Times fourHourStarts, peakHourStarts;
    for (const Approach* approach : intersection->ApproachesOf(Street::Minor))
        for (const Time start : starts) {
            const double pedestrians = approach->GetPedVolumeInHour(start);
            if (pedestrians < fourHourThreshold || !HasTooFewGaps(*approach, start)) continue;
            fourHourStarts.push_back(start);
            if (pedestrians >= peakHourThreshold) peakHourStarts.push_back(start);
        }
    fourHourCount = HourCounter::Of(fourHourStarts);
    peakHourCount = HourCounter::Of(peakHourStarts);
    return met = fourHourCount >= 4 || peakHourCount >= 1;
}

bool PedestrianCurveCriterion::TestHours(Time step, HourPoints& above, HourPoints& below) {
    above.clear();
    below.clear();
    BuildCurve();
    for (Time start = 0; start < kDay; start += step) {
        const double major = intersection->GetMajorVolumeInHour(start),
                     pedestrians = intersection->GetMajorPedVolumeInHour(start);
        if (major <= 0) continue;
        const HourPoint hour{start, Truncated(major), Truncated(pedestrians)};
        if (CurveValue(major) <= pedestrians)
            above.push_back(hour);
        else if (pedestrians > 0)
            below.push_back(hour);
    }
    return met = HasEnoughHours(static_cast<int32_t>(above.size()));
}

// The clock hours, where they are enough, or else any that don't overlap: counts may begin at 7:30.
bool PedestrianFourHourCriterion::Evaluate() {
    if (TestHours(kHour, metHours, unmetHours)) return true;
    HourPoints above, below;
    TestHours(kQuarterHour, above, below);
    HourCounter hours;
    std::erase_if(above, [&](const HourPoint& hour) { return !hours.Count(hour.time); });
    if (above.size() <= metHours.size()) return met = false;
    metHours = std::move(above);
    std::erase_if(unmetHours, [this](const HourPoint& hour) {
        return std::ranges::any_of(metHours, [&](const HourPoint& other) {
            return std::abs(hour.time - other.time) < kHour;
        });
    });
    return met = HasEnoughHours(hours.count);
}

void PedestrianFourHourCriterion::BuildCurve() {
    Build(curve, kFourHourCurves[IsReducedVolumeCase()]);
}

void PedestrianPeakHourCriterion::BuildCurve() {
    Build(curve, kPeakHourCurves[IsReducedVolumeCase()]);
}

bool PedestrianPeakHourCriterion::Evaluate() {
    TestHours(kQuarterHour, metHours2, unmetHours2);
    FindPeakHour();
    return met;
}

int32_t PedestrianPeakHourCriterion::GetHoursMet() const {
    HourCounter hours;
    for (const HourPoint& hour : metHours2) hours.Count(hour.time);
    return hours.count;
}

// Of the hours that meet the warrant, where there are any. A later one wins with no fewer
// pedestrians and more vehicles.
void PedestrianPeakHourCriterion::FindPeakHour() {
    peakHours.clear();
    HourPoint best;
    for (const HourPoint& hour : met ? metHours2 : unmetHours2)
        if (hour.minorVolume >= best.minorVolume && hour.majorVolume > best.majorVolume)
            peakHours = {best = hour};
}

void PedestrianWarrant::SetIntersection(const Intersection* evaluated) {
    intersection = evaluated;
    fourHourPart.SetIntersection(evaluated);
    peakHourPart.SetIntersection(evaluated);
}

bool PedestrianWarrant::Evaluate() {
    fourHourMet = fourHourPart.Evaluate();
    peakHourMet = peakHourPart.Evaluate();
    return met = fourHourMet || peakHourMet;
}

const PedestrianCurveCriterion& PedestrianWarrant::GetActivePart() const {
    if (peakHourPart.met) return peakHourPart;
    return fourHourPart;
}

} // namespace ostrel

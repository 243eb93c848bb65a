#include "VolumeCriteria.h"
#include "TextFields.h"
#include <cmath>

namespace ostrel {
namespace {

void BuildVehicleCurve(QuadraticCurveCriterion& criterion, const LaneCurves& table, double xMax,
                       double yMax) {
    const Intersection* intersection = criterion.intersection;
    const bool wideMajor = intersection && intersection->GetMajorLaneCategory() > 1;
    const bool wideMinor = intersection && intersection->GetMinorLaneCategory() > 1;
    QuadraticWarrantCurve& curve = criterion.curve;
    curve.SetShape(table[criterion.IsReducedVolumeCase()][wideMajor][wideMinor]);
    curve.xMin = 300;
    curve.xMax = xMax;
    curve.yMax = yMax;
    curve.xAxisTitle = "Major Street - Total of Both Approaches (VPH)";
    curve.yAxisTitle = "Minor Street Highest-Volume Approach (VPH)";
}

} // namespace

bool EightHourVolumeCriterion::Evaluate() {
    volumeFactor = GetVolumeFactor();
    majorLanes = intersection->GetMajorLaneCategory();
    minorLanes = intersection->GetMinorLaneCategory();
    majorThresholdA = std::ceil(volumeFactor * kMajorA.Of(majorLanes));
    majorThresholdB = std::ceil(volumeFactor * kMajorB.Of(majorLanes));
    minorThresholdA = std::ceil(volumeFactor * kMinorA.Of(minorLanes));
    minorThresholdB = std::ceil(volumeFactor * kMinorB.Of(minorLanes));
    useLeftTurnVolumes = intersection->includeLeftVolumeWarrant1.IsSet() || useLeftTurnVolumes7;

    HourCounter conditionA, conditionB;
    for (const Time start : intersection->GetMajorVehicleVolumeTimes()) {
        if (!conditionA.IsFree(start) && !conditionB.IsFree(start)) continue;
        const double major = MajorVolume(start);
        if (major < majorThresholdA) continue; // and so below condition B's
        const double minor = MinorVolume(start);
        if (minor >= minorThresholdA) conditionA.Count(start);
        if (major >= majorThresholdB && minor >= minorThresholdB) conditionB.Count(start);
    }
    hoursMetA = conditionA.count;
    hoursMetB = conditionB.count;
    return DecideConditions(hoursMetA, hoursMetB);
}

bool Warrant1Criterion::DecideConditions(int32_t hoursA, int32_t hoursB) {
    hoursMet = std::max(hoursA, hoursB);
    return met = HasEnoughHours(hoursMet);
}

bool Warrant1CombinationCriterion::DecideConditions(int32_t hoursA, int32_t hoursB) {
    hoursMet = std::min(hoursA, hoursB);
    return met = HasEnoughHours(hoursMet);
}

bool VolumeCurveCriterion::Evaluate() {
    met = false;
    metHours.clear();
    unmetHours.clear();
    BuildCurve();
    HourCounter above, below;
    for (const Time start : intersection->GetMajorVehicleVolumeTimes()) {
        if (!above.IsFree(start)) continue;
        const double major = MajorVolume(start), minor = MinorVolume(start);
        const HourPoint hour{start, Truncated(major), Truncated(minor)};
        if (minor >= CurveValue(major)) {
            above.Count(start);
            metHours.push_back(hour);
        } else if (below.Count(start)) {
            unmetHours.push_back(hour);
        }
    }
    return met = HasEnoughHours(above.count);
}

bool FourHourVolumeCriterion::Evaluate() {
    useLeftTurnVolumes = intersection->includeLeftVolumeWarrant2.IsSet();
    return VolumeCurveCriterion::Evaluate();
}

void FourHourVolumeCriterion::BuildCurve() {
    BuildVehicleCurve(*this, kFourHourLaneCurves, 1401, 500);
}

bool PeakHourVolumeCriterion::Evaluate() {
    useLeftTurnVolumes = intersection->includeLeftVolumeWarrant3.IsSet();
    return VolumeCurveCriterion::Evaluate();
}

void PeakHourVolumeCriterion::BuildCurve() {
    BuildVehicleCurve(*this, kPeakHourLaneCurves, 1400, 600);
}

bool PeakHourDelayCriterion::IsBusy(const Approach& approach, Time start) const {
    const double volume =
        useLeftTurnVolumes ? GetLeftTurnMinorVolume(start) : approach.GetVolumeInHour(start);
    return volume >= kApproachVolume.Of(approach.totalLanes.value);
}

bool PeakHourDelayCriterion::Waits(const Approach& approach, Time start) const {
    return approach.GetDelayInHour(start) >= kDelay.Of(approach.totalLanes.value);
}

bool PeakHourDelayCriterion::IsEntered(Time start) const {
    const auto entrances =
        std::ranges::count_if(intersection->ApproachesOf(Street::Both), &Approach::BringsTraffic);
    return intersection->GetTotalVolumeInHour(start) >=
           (entrances <= 3 ? kEnteringVolumeOfThreeLegs : kEnteringVolume);
}

bool PeakHourDelayCriterion::Evaluate() {
    useLeftTurnVolumes = intersection->includeLeftVolumeWarrant3.IsSet();
    Times starts;
    for (const Approach* approach : intersection->ApproachesOf(Street::Minor))
        for (const Time start : approach->GetVehicleVolumeTimes())
            if (IsBusy(*approach, start) && Waits(*approach, start) && IsEntered(start))
                starts.push_back(start);
    hoursMet = HourCounter::Of(starts);
    return met = HasEnoughHours(hoursMet);
}

PeakHourDelayCriterion::Tests PeakHourDelayCriterion::TestsOfBestHour() const {
    Tests best;
    for (const Time start : intersection->GetVehicleVolumeTimes())
        best.enteringVolumeMet = best.enteringVolumeMet || IsEntered(start);
    for (const Approach* approach : intersection->ApproachesOf(Street::Minor))
        for (const Time start : approach->GetVehicleVolumeTimes()) {
            const Tests tests{IsBusy(*approach, start), Waits(*approach, start), IsEntered(start)};
            if (tests.Met() > best.Met()) best = tests;
        }
    return best;
}

} // namespace ostrel

#include "SiteCriteria.h"

namespace ostrel {
namespace {

bool HasSignalWithin(const Intersection& intersection, Street street, double feet) {
    return std::ranges::any_of(intersection.ApproachesOf(street), [&](const Approach* approach) {
        return approach->adjCoordSignal.IsSet() && approach->adjIntDist.value < feet;
    });
}

} // namespace

bool SchoolCrossingCriterion::Evaluate() {
    const SiteInfo& site = intersection->siteInfo;
    const StudentInfo& students = intersection->studentInfo;
    const bool hindersNeighbour = site.newSignalRestrictTraffic.IsSet() &&
                                  HasSignalWithin(*intersection, Street::Major, kNearSignal);
    return met = site.remMeasConsidered.IsSet() && !hindersNeighbour &&
                 students.studentPeds.value >= kStudents &&
                 students.intervalGaps.value < students.studentXingInterval.value;
}

bool CoordinatedSystemCriterion::Evaluate() {
    const bool poorPlatoons = std::ranges::any_of(
        intersection->ApproachesOf(Street::Both), [this](const Approach* approach) {
            return !ReadFlag(approach->acceptablePlatooning, true);
        });
    return met = poorPlatoons && !HasSignalWithin(*intersection, Street::Both, kNearSignal);
}

bool CrashExperienceCriterion::DecideConditions(int32_t hoursA, int32_t hoursB) {
    hoursMet = std::max(hoursA, hoursB);
    return HasEnoughHours(hoursMet);
}

bool CrashExperienceCriterion::CountPedestrianHours() {
    Times starts;
    for (const Approach* approach : intersection->ApproachesOf(Street::Minor))
        for (const UnitVolume& count : approach->pedVolumes)
            if (approach->GetPedVolumeInHour(count.beginTime.value) >= 80)
                starts.push_back(count.beginTime.value);
    pedestrianHours = HourCounter::Of(starts);
    return HasEnoughHours(pedestrianHours);
}

bool CrashExperienceCriterion::Evaluate() {
    const SiteInfo& site = intersection->siteInfo;
    pedestrianMet = CountPedestrianHours();
    useLeftTurnVolumes7 = intersection->includeLeftVolumeWarrant7.IsSet();
    volumeMet = EightHourVolumeCriterion::Evaluate();
    return met = site.failReduceCrashes.IsSet() && site.accidents.value >= kCrashes &&
                 (pedestrianMet || volumeMet);
}

bool BicycleVolumeCriterion::Evaluate() {
    HourCounter hours;
    for (const Time start : intersection->GetVehicleVolumeTimes()) {
        if (!hours.IsFree(start)) continue;
        const double bicycles = intersection->GetBicycleVolumeInHour(start);
        if (bicycles >= 50 && bicycles * intersection->GetTotalVolumeInHour(start) >= 50000)
            hours.Count(start);
    }
    hoursMet = hours.count;
    const SiteInfo& site = intersection->siteInfo;
    return met = HasEnoughHours(hoursMet) &&
                 (site.bicycleCollusion.value >= 2 || site.bicyclePath.IsSet());
}

} // namespace ostrel

#include "MultiwayStopCriterion.h"
#include "RoadwayNetworkCriterion.h"

namespace ostrel {
namespace {
constexpr int32_t kMajorVolume = 300, kMinorVolume = 200;
constexpr double kLeastDelay = 0.5; // minutes per vehicle
constexpr double kHighSpeed = 40, kHighSpeedFactor = 0.7;
} // namespace

bool MultiwayStopCriterion::Evaluate() {
    highSpeed = intersection->GetMaxMajorPct85Speed() > kHighSpeed;
    volumeFactor = highSpeed ? kHighSpeedFactor : 1;
    signalWarrantMet = AnySignalWarrantMet();
    crashesMet = HasCrashes(kCrashes);
    volumesMet = CheckVolumeHours(kMajorVolume * volumeFactor, kMinorVolume * volumeFactor);
    combinationMet = false;
    if (signalWarrantMet || crashesMet || volumesMet) return met = true;

    volumeFactor = kCombinationFactor;
    const bool nearlyTheVolumes =
        CheckVolumeHours(kMajorVolume * volumeFactor, kMinorVolume * volumeFactor);
    return met = combinationMet = nearlyTheVolumes && HasCrashes(kCrashes * volumeFactor);
}

bool MultiwayStopCriterion::AnySignalWarrantMet() const {
    const Intersection& site = *intersection;
    return (site.includeWarrant1.IsSet() && (IsMet(factory.CreateWarrant1(), site) ||
                                             IsMet(factory.CreateWarrant1Combination(), site))) ||
           (site.includeWarrant2.IsSet() && IsMet(factory.CreateWarrant2(), site)) ||
           (site.includeWarrant3.IsSet() && (IsMet(factory.CreateWarrant3Delay(), site) ||
                                             IsMet(factory.CreateWarrant3Volume(), site))) ||
           (site.includeWarrant4.IsSet() && IsMet(factory.CreatePedestrianWarrant(), site)) ||
           (site.includeWarrant5.IsSet() && IsMet(factory.CreateWarrant5(), site)) ||
           (site.includeWarrant6.IsSet() && IsMet(factory.CreateWarrant6(), site)) ||
           (site.includeWarrant7.IsSet() && IsMet(factory.CreateWarrant7(), site)) ||
           (site.includeWarrant8.IsSet() && IsMet(factory.CreateWarrant8(), site));
}

bool MultiwayStopCriterion::CheckVolumeHours(double majorThreshold, double minorThreshold) {
    delayMet = false;
    qualifyingHours.clear();
    HourCounter hours;
    for (const Time start : intersection->GetMajorVehicleVolumeTimes()) {
        if (intersection->GetMajorVolumeInHour(start) < majorThreshold ||
            intersection->GetMinorVolumeInHour(start) + GetMinorPedVolumeInHour(start) +
                    GetMinorBicycleVolumeInHour(start) <
                minorThreshold)
            continue;
        delayMet = delayMet || GetMeasuredDelayInHour(start) >= kLeastDelay;
        if (hours.Count(start)) qualifyingHours.push_back(start);
    }
    hoursMet = hours.count;
    return volumeCheckMet = HasEnoughHours(hoursMet) && delayMet;
}

double MultiwayStopCriterion::GetMeasuredDelayInHour(Time start) const {
    double minutes = 0, vehicles = 0;
    for (const Approach* approach : intersection->ApproachesOf(Street::Minor)) {
        if (!approach->HasDelayInHour(start)) continue;
        minutes += approach->GetDelayInHour(start);
        vehicles += approach->GetVolumeInHour(start);
    }
    return vehicles > 0 ? minutes / vehicles : 0;
}

double MultiwayStopCriterion::GetMinorPedVolumeInHour(Time start) const {
    double sum = 0;
    for (const Approach* approach : intersection->ApproachesOf(Street::Minor))
        sum += approach->GetPedVolumeInHour(start);
    return sum;
}

double MultiwayStopCriterion::GetMinorBicycleVolumeInHour(Time start) const {
    double sum = 0;
    for (const Approach* approach : intersection->ApproachesOf(Street::Minor))
        sum += approach->GetBicycleVolumeInHour(start);
    return sum;
}

} // namespace ostrel

#include "HourStarts.h"
#include "Intersection.h"
#include "TextFields.h"

namespace ostrel {
namespace {

using Approaches = std::vector<const Approach*>;

template <typename Query, typename... Arguments>
double Sum(const Approaches& approaches, Query query, Arguments... arguments) {
    double sum = 0;
    for (const Approach* approach : approaches) sum += std::invoke(query, *approach, arguments...);
    return sum;
}

// Never below 0.
template <typename Query, typename... Arguments>
double Largest(const Approaches& approaches, Query query, Arguments... arguments) {
    double largest = 0;
    for (const Approach* approach : approaches)
        largest = std::max<double>(largest, std::invoke(query, *approach, arguments...));
    return largest;
}

Times Union(const Approaches& approaches, Times (Approach::*times)() const) {
    HourStarts starts;
    for (const Approach* approach : approaches)
        for (const Time time : (approach->*times)()) starts.Add(time);
    return starts.Sorted();
}

int32_t SpeedLimit(const Approaches& approaches) {
    return Truncated(
        Largest(approaches, [](const Approach& approach) { return approach.speedLimit.value; }));
}

int LaneCategory(const Approaches& approaches) {
    return std::ranges::any_of(
               approaches, [](const Approach* approach) { return approach->totalLanes.value > 1; })
               ? 2
               : 1;
}

} // namespace

double Intersection::GetMajorVolumeInHour(Time start) const {
    return Sum(ApproachesOf(Street::Major), &Approach::GetVolumeInHour, start);
}

double Intersection::GetMinorVolumeInHour(Time start) const {
    return Sum(ApproachesOf(Street::Minor), &Approach::GetVolumeInHour, start);
}

double Intersection::GetMaxMinorVolumeInHour(Time start) const {
    return Largest(ApproachesOf(Street::Minor), &Approach::GetVolumeInHour, start);
}

double Intersection::GetTotalVolumeInHour(Time start) const {
    return Sum(ApproachesOf(Street::Both), &Approach::GetVolumeInHour, start);
}

double Intersection::GetWeekendVolumeInHour(Time start) const {
    return Sum(ApproachesOf(Street::Both), &Approach::GetWeekendVolumeInHour, start);
}

double Intersection::GetMajorPedVolumeInHour(Time start) const {
    return Sum(ApproachesOf(Street::Major), &Approach::GetPedVolumeInHour, start);
}

double Intersection::GetBicycleVolumeInHour(Time start) const {
    return Sum(ApproachesOf(Street::Both), &Approach::GetBicycleVolumeInHour, start);
}

double Intersection::GetMinorDelayInHour(Time start) const {
    return Sum(ApproachesOf(Street::Minor), &Approach::GetDelayInHour, start);
}

double Intersection::GetMaxMajorLeftVolumeInHour(Time start) const {
    return Largest(ApproachesOf(Street::Major), &Approach::GetMovementVolumeInHour, start, kLeft);
}

double Intersection::GetLeastLeftMajorVolumeInHour(Time start) const {
    const Approaches major = ApproachesOf(Street::Major);
    const auto least = std::ranges::min_element(major, {}, [&](const Approach* each) {
        return each->GetMovementVolumeInHour(start, kLeft);
    });
    return least == major.end() ? 0 : (*least)->GetVolumeInHour(start);
}

double Intersection::GetMajorVolumeLessLeftInHour(Time start) const {
    return GetMajorVolumeInHour(start) - GetMaxMajorLeftVolumeInHour(start);
}

double Intersection::GetMinorVolumePlusLeftInHour(Time start) const {
    return ApproachesOf(Street::Major).empty()
               ? 0
               : GetMaxMinorVolumeInHour(start) + GetMaxMajorLeftVolumeInHour(start);
}

int32_t Intersection::GetMajorSpeedLimit() const {
    return SpeedLimit(ApproachesOf(Street::Major));
}

int32_t Intersection::GetMinorSpeedLimit() const {
    return SpeedLimit(ApproachesOf(Street::Minor));
}

double Intersection::GetMaxMajorPct85Speed() const {
    return Largest(ApproachesOf(Street::Major),
                   [](const Approach& approach) { return approach.pct85Speed.value; });
}

int Intersection::GetMajorLaneCategory() const {
    return LaneCategory(ApproachesOf(Street::Major));
}

int Intersection::GetMinorLaneCategory() const {
    return LaneCategory(ApproachesOf(Street::Minor));
}

int Intersection::GetIncludedApproachCount() const {
    return static_cast<int>(ApproachesOf(Street::Both).size());
}

Times Intersection::GetMajorVehicleVolumeTimes() const {
    return Union(ApproachesOf(Street::Major), &Approach::GetVehicleVolumeTimes);
}

Times Intersection::GetVehicleVolumeTimes() const {
    return Union(ApproachesOf(Street::Both), &Approach::GetVehicleVolumeTimes);
}

Times Intersection::GetWeekendVolumeTimes() const {
    return Union(ApproachesOf(Street::Both), &Approach::GetWeekendVolumeTimes);
}

Times Intersection::GetPedVolumeTimes() const {
    return Union(ApproachesOf(Street::Both), &Approach::GetPedVolumeTimes);
}

Times Intersection::GetBicycleVolumeTimes() const {
    return Union(ApproachesOf(Street::Both), &Approach::GetBicycleVolumeTimes);
}

Times Intersection::GetGapTimes() const {
    return Union(ApproachesOf(Street::Both), &Approach::GetGapTimes);
}

Times Intersection::GetDelayTimes() const {
    return Union(ApproachesOf(Street::Both), &Approach::GetDelayTimes);
}

Times Intersection::GetMinorPedVolumeTimes() const {
    return Union(ApproachesOf(Street::Minor), &Approach::GetPedVolumeTimes);
}

Times Intersection::GetMinorBicycleVolumeTimes() const {
    return Union(ApproachesOf(Street::Minor), &Approach::GetBicycleVolumeTimes);
}

} // namespace ostrel

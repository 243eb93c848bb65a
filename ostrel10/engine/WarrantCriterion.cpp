#include "WarrantCriterion.h"

namespace ostrel {

int32_t HourCounter::Of(Times starts) {
    std::ranges::sort(starts);
    HourCounter hours;
    for (const Time start : starts) hours.Count(start);
    return hours.count;
}

bool WarrantCriterion::IsReducedVolumeCase() const {
    return IsSmallOrFasterThan(40);
}

bool WarrantCriterion::IsSmallOrFasterThan(double mph) const {
    return intersection && (intersection->siteInfo.lowPopulation.IsSet() ||
                            intersection->GetMaxMajorSpeedLimit() > mph ||
                            intersection->GetMaxMajorPct85Speed() > mph);
}

double WarrantCriterion::MajorVolume(Time start) const {
    return useLeftTurnVolumes ? GetLeftTurnMajorVolume(start)
                              : intersection->GetMajorVolumeInHour(start);
}

double WarrantCriterion::MinorVolume(Time start) const {
    return useLeftTurnVolumes ? GetLeftTurnMinorVolume(start)
                              : intersection->GetMaxMinorVolumeInHour(start);
}

bool WarrantCriterion::ReadFlag(const BoolProperty& flag, bool whenUnset) {
    try {
        return flag.Get();
    } catch (const PropertyException& error) {
        errorText.value = error.Message;
        return whenUnset;
    }
}

} // namespace ostrel

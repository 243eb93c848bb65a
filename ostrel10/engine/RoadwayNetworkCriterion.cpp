#include "RoadwayNetworkCriterion.h"
#include "TextFields.h"
#include <cmath>

namespace ostrel {

std::unique_ptr<RoadwayNetworkCriterion> CriterionFactory::CreateWarrant8() const {
    return std::make_unique<RoadwayNetworkCriterion>(*this);
}

bool RoadwayNetworkCriterion::Evaluate() {
    conditionAMet = EvaluateConditionA();
    conditionBMet = EvaluateConditionB();
    return met = conditionAMet || conditionBMet;
}

double RoadwayNetworkCriterion::Growth() const {
    const SiteInfo& site = intersection->siteInfo;
    return std::pow(1 + site.yearlyTotalGrowthFactor.value * 0.01, site.projectedTimeInYears.value);
}

bool RoadwayNetworkCriterion::EvaluateConditionA() {
    double peak = 0;
    for (const Time start : intersection->GetVehicleVolumeTimes())
        peak = std::max(peak, intersection->GetTotalVolumeInHour(start));
    peakEnteringVolume = Truncated(peak);
    projectedPeakEnteringVolume = peak > 0 ? peak * Growth() : 0;

    Intersection projected;
    BuildProjectedIntersection(projected);
    warrant1Projected = IsMet(factory.CreateWarrant1(), projected) ||
                        IsMet(factory.CreateWarrant1Combination(), projected);
    warrant2Projected = IsMet(factory.CreateWarrant2(), projected);
    warrant3Projected = IsMet(factory.CreateWarrant3Delay(), projected) ||
                        IsMet(factory.CreateWarrant3Volume(), projected);
    return (peak >= kEnteringVolume || projectedPeakEnteringVolume >= kEnteringVolume) &&
           (warrant1Projected || warrant2Projected || warrant3Projected);
}

void RoadwayNetworkCriterion::BuildProjectedIntersection(Intersection& projected) const {
    projected.siteInfo.lowPopulation.AssignFrom(intersection->siteInfo.lowPopulation);
    for (BoolProperty* option :
         {&projected.includeLeftVolumeWarrant1, &projected.includeLeftVolumeWarrant2,
          &projected.includeLeftVolumeWarrant3, &projected.includeLeftVolumeWarrant8})
        option->AssignFrom(intersection->includeLeftVolumeWarrant8);

    for (const Approach& source : intersection->approaches) {
        Approach& copy = projected.approaches.Add(std::make_shared<Approach>(), false);
        for (int index = 0; const PropertyBase* property = source.GetPropertyAt(index); ++index)
            copy.GetPropertyAt(index)->AssignFrom(*property); // the lists of counts stay empty
        std::vector<const UnitVolume*> counts;
        for (const UnitVolume& count : source.vehicleVolumes) counts.push_back(&count);
        std::ranges::stable_sort(counts, {}, [](const UnitVolume* count) {
            return std::pair(count->beginTime.value, count->movement.value);
        });
        double cutOff = 0; // goes on to the next: a busy hour would lose a dozen vehicles
        for (const UnitVolume* count : counts) {
            const double exact = ProjectVolume(source, *count) + cutOff;
            const int32_t whole = Truncated(exact);
            cutOff = exact - whole;
            copy.vehicleVolumes.Add(std::make_shared<UnitVolume>(count->beginTime.value,
                                                                 count->endTime.value, whole,
                                                                 count->movement.value),
                                    false);
        }
        for (const Delay& delay : source.delays)
            copy.delays.Add(std::make_shared<Delay>(delay.beginTime.value, delay.endTime.value,
                                                    delay.delayTime.value),
                            false);
    }
}

double RoadwayNetworkCriterion::ProjectVolume(const Approach& approach, const UnitVolume& count) {
    constexpr int32_t kSecondLeft = 2, kSecondRight = 32;
    double percent = 0;
    switch (count.movement.value) {
    case kSecondLeft:
    case kLeft: percent = approach.lYearlyGrowthPct.value; break;
    case kThrough: percent = approach.tYearlyGrowthPct.value; break;
    case kRight:
    case kSecondRight: percent = approach.rYearlyGrowthPct.value; break;
    }
    return count.volume.value * std::pow(1 + percent * 0.01, 5);
}

bool RoadwayNetworkCriterion::EvaluateConditionB() {
    weekendHourVolumes.clear();
    projectedWeekendHourVolumes.clear();
    const double growth = Growth();
    HourCounter existing, projected;
    for (const Time start : intersection->GetWeekendVolumeTimes()) {
        if (!existing.IsFree(start) && !projected.IsFree(start)) continue;
        const double volume = intersection->GetWeekendVolumeInHour(start);
        if (volume >= kEnteringVolume && existing.Count(start))
            weekendHourVolumes.push_back(volume);
        if (volume * growth >= kEnteringVolume && projected.Count(start))
            projectedWeekendHourVolumes.push_back(volume * growth);
    }
    return existing.count >= 5 || projected.count >= 5;
}

} // namespace ostrel

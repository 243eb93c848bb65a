#pragma once
#include "CriterionFactory.h"

namespace ostrel {

// Warrant 8. Condition A: enough vehicles enter in some hour, now or with growth, and the volumes
// of five years on meet warrant 1, 2 or 3. Condition B: as many enter in five hours of a weekend
// day.
class RoadwayNetworkCriterion : public WarrantCriterion {
public:
    static constexpr int32_t kEnteringVolume = 1000;
    explicit RoadwayNetworkCriterion(CriterionFactory factory) : factory(factory) {}
    bool Evaluate() override;
    static double ProjectVolume(const Approach& approach, const UnitVolume& count); // five years on

    int32_t peakEnteringVolume = 0;
    double projectedPeakEnteringVolume = 0;
    bool warrant1Projected = false, warrant2Projected = false, warrant3Projected = false;
    bool conditionAMet = false, conditionBMet = false;
    // of the hours that count, in their order
    std::vector<double> weekendHourVolumes, projectedWeekendHourVolumes;

private:
    bool EvaluateConditionA();
    bool EvaluateConditionB();
    void BuildProjectedIntersection(Intersection& projected) const;
    double Growth() const;

    CriterionFactory factory;
};

} // namespace ostrel

#pragma once
#include "VolumeCriteria.h"

namespace ostrel {

double RailTrafficFactor(int32_t trainsPerDay);
double BusFactor(double percent);
double TruckFactor(double percent, int32_t trackDistance);

// Warrant 9. It tests one clock hour, the busiest with a train; statusText tells the result in
// words.
class GradeCrossingCriterion : public VolumeCurveCriterion {
public:
    GradeCrossingCriterion() : VolumeCurveCriterion(1) {}
    bool Evaluate() override;
    WarrantCurve& GetCurve(int = 0) override { return curve; }
    void BuildCurve() override;

    PiecewiseWarrantCurve curve;
    int32_t evaluatedHour = -1;

private:
    bool Stop(std::string reason);
    int32_t BusiestHour(const Approach& crossing) const;
};

} // namespace ostrel

#pragma once
#include "VolumeCriteria.h"

// The warrants that rest on what is known of the site: 5, 6, 7 and California's for bicycles.
namespace ostrel {

class SchoolCrossingCriterion : public WarrantCriterion {
public:
    static constexpr int32_t kStudents = 20;
    static constexpr double kNearSignal = 300; // feet
    bool Evaluate() override;
};

class CoordinatedSystemCriterion : public WarrantCriterion {
public:
    static constexpr double kNearSignal = 1000; // feet
    bool Evaluate() override;
};

// Crashes that other remedies failed to reduce, and 80 % of the vehicles of warrant 1 or of the
// pedestrians.
class CrashExperienceCriterion : public EightHourVolumeCriterion {
public:
    static constexpr int32_t kCrashes = 5;
    bool Evaluate() override;
    bool DecideConditions(int32_t hoursA, int32_t hoursB) override;
    double GetVolumeFactor() const override { return GetReducedFactor(0.8); }
    bool CountPedestrianHours();

    bool volumeMet = false, pedestrianMet = false;
    int32_t pedestrianHours = 0;
};

class BicycleVolumeCriterion : public WarrantCriterion {
public:
    BicycleVolumeCriterion() : WarrantCriterion(1) {}
    bool Evaluate() override;
};

} // namespace ostrel

#pragma once
#include "WarrantCriterion.h"
#include "WarrantCurve.h"

// Warrants 1 to 3, and the bases that they share with warrants 4, 7 and 9.
namespace ostrel {

// A threshold for streets of one lane each way, and one for wider streets.
struct LaneThreshold {
    int32_t oneLane, moreLanes;
    constexpr int32_t Of(int32_t lanes) const { return lanes > 1 ? moreLanes : oneLane; }
};

// Condition A (minimum volume) and condition B (interruption of continuous traffic) against fixed
// thresholds.
class EightHourVolumeCriterion : public WarrantCriterion {
public:
    // vehicles per hour
    static constexpr LaneThreshold kMajorA{500, 600}, kMinorA{150, 200}, kMajorB{750, 900},
        kMinorB{75, 100};

    bool Evaluate() override;
    virtual bool DecideConditions(int32_t hoursA, int32_t hoursB) = 0;
    virtual double GetVolumeFactor() const = 0;
    double GetReducedFactor(double factor) const {
        return IsReducedVolumeCase() ? 0.7 * factor : factor;
    }

    int32_t hoursMetA = 0, hoursMetB = 0;
    double volumeFactor = 1;
    int32_t majorLanes = 0, minorLanes = 0;
    // vehicles per hour
    double majorThresholdA = 0, majorThresholdB = 0, minorThresholdA = 0, minorThresholdB = 0;
    bool useLeftTurnVolumes7 = false;

protected:
    EightHourVolumeCriterion() : WarrantCriterion(8) {}
};

// Either condition at full volumes.
class Warrant1Criterion : public EightHourVolumeCriterion {
public:
    bool DecideConditions(int32_t hoursA, int32_t hoursB) override;
    double GetVolumeFactor() const override { return GetReducedFactor(1); }
};

// Both conditions at 80 %.
class Warrant1CombinationCriterion : public EightHourVolumeCriterion {
public:
    bool DecideConditions(int32_t hoursA, int32_t hoursB) override;
    double GetVolumeFactor() const override { return GetReducedFactor(0.8); }
};

// Met by enough hours on or above a curve.
class VolumeCurveCriterion : public WarrantCriterion {
public:
    bool Evaluate() override;
    int32_t GetHoursMet() const override { return static_cast<int32_t>(metHours.size()); }
    virtual WarrantCurve& GetCurve(int index = 0) = 0;
    double CurveValue(double x, int index = 0) { return GetCurve(index).Value(x); }
    virtual void BuildCurve() = 0; // for the intersection, or for one lane each without one

    HourPoints metHours, unmetHours;
    HourPoints metHours2, unmetHours2, peakHours; // only of the pedestrian peak hour

protected:
    using WarrantCriterion::WarrantCriterion;
};

class QuadraticCurveCriterion : public VolumeCurveCriterion {
public:
    WarrantCurve& GetCurve(int = 0) override { return curve; }
    QuadraticWarrantCurve curve;

protected:
    using VolumeCurveCriterion::VolumeCurveCriterion;
};

// The published curves of warrants 2 and 3B: [reduced][two or more lanes on the major street][on
// the minor street]
using LaneCurves = Quadratic[2][2][2];

inline constexpr LaneCurves kFourHourLaneCurves = {
    {{{0.00027, 0.73003, 557.978, 400, 1160, 80}, {0.00023, 0.73144, 643.445, 400, 1350, 115}},
     {{0.00023, 0.73144, 643.445, 400, 1350, 80}, {0.00031, 0.97877, 858.973, 470, 1320, 115}}},
    {{{0.00044, 0.7693, 396.803, 270, 800, 60}, {0.00037, 0.76954, 457.134, 280, 800, 80}},
     {{0.00037, 0.76954, 457.134, 280, 940, 60}, {0.00049, 1.03083, 614.734, 330, 900, 80}}}};

inline constexpr LaneCurves kPeakHourLaneCurves = {
    {{{0.00021, 0.74072, 734.125, 450, 1450, 100}, {0.00015, 0.67328, 809.779, 510, 1740, 150}},
     {{0.00015, 0.67328, 809.779, 510, 1740, 100}, {0.00023, 0.93419, 1081.658, 610, 1650, 150}}},
    {{{0.00035, 0.80083, 529.17, 320, 1010, 75}, {0.00025, 0.73111, 586.099, 360, 1200, 100}},
     {{0.00025, 0.73111, 586.099, 360, 1200, 75}, {0.00033, 0.95887, 762.05, 420, 1170, 100}}}};

class FourHourVolumeCriterion : public QuadraticCurveCriterion {
public:
    FourHourVolumeCriterion() : QuadraticCurveCriterion(4) {}
    bool Evaluate() override;
    void BuildCurve() override;
};

class CaliforniaFourHourVolumeCriterion : public California<FourHourVolumeCriterion> {
public:
    bool Evaluate() override {
        return intersection->id.value >= 0 && FourHourVolumeCriterion::Evaluate();
    }
};

// Warrant 3, condition A.
class PeakHourDelayCriterion : public WarrantCriterion {
public:
    // of the minor approach: vehicles in the hour, and the minutes that they wait together
    static constexpr LaneThreshold kApproachVolume{100, 150}, kDelay{240, 300};
    static constexpr int32_t kEnteringVolume = 800, kEnteringVolumeOfThreeLegs = 650;

    PeakHourDelayCriterion() : WarrantCriterion(1) {}
    bool Evaluate() override;

    struct Tests {
        bool approachVolumeMet = false, delayMet = false, enteringVolumeMet = false;
        int Met() const { return approachVolumeMet + delayMet + enteringVolumeMet; }
    };
    Tests TestsOfBestHour() const; // the hour that meets the most tests

private:
    bool IsBusy(const Approach& approach, Time start) const;
    bool Waits(const Approach& approach, Time start) const;
    bool IsEntered(Time start) const;
};

// Warrant 3, condition B.
class PeakHourVolumeCriterion : public QuadraticCurveCriterion {
public:
    PeakHourVolumeCriterion() : QuadraticCurveCriterion(1) {}
    bool Evaluate() override;
    void BuildCurve() override;
};

} // namespace ostrel

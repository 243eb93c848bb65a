#pragma once
#include "VolumeCriteria.h"

// Warrant 4 in its two forms.
namespace ostrel {

// Of 2003: pedestrians on a minor approach against fixed thresholds, in hours with too few gaps.
class PedestrianVolume2003Criterion : public WarrantCriterion {
public:
    bool Evaluate() override;

    int32_t fourHourThreshold = 100, peakHourThreshold = 190; // pedestrians an hour
    int32_t fourHourCount = 0, peakHourCount = 0;

private:
    bool HasTooFewGaps(const Approach& approach, Time start);
};

// Pedestrians crossing the major street against a curve over its vehicles.
class PedestrianCurveCriterion : public QuadraticCurveCriterion {
public:
    bool IsReducedVolumeCase() const override { return IsSmallOrFasterThan(35); }

protected:
    using QuadraticCurveCriterion::QuadraticCurveCriterion;
    bool TestHours(Time step, HourPoints& above, HourPoints& below);
};

class PedestrianFourHourCriterion : public PedestrianCurveCriterion {
public:
    PedestrianFourHourCriterion() : PedestrianCurveCriterion(4) {}
    bool Evaluate() override;
    void BuildCurve() override;
};

// Tests an hour every 15 minutes, and needs one. Its lists are metHours2 and unmetHours2.
class PedestrianPeakHourCriterion : public PedestrianCurveCriterion {
public:
    PedestrianPeakHourCriterion() : PedestrianCurveCriterion(1) {}
    int32_t GetHoursMet() const override; // those that overlap count once
    bool Evaluate() override;
    void BuildCurve() override;

private:
    void FindPeakHour();
};

// Since 2009: met by either part.
class PedestrianWarrant : public WarrantCriterion {
public:
    bool IsReducedVolumeCase() const override { return GetActivePart().IsReducedVolumeCase(); }
    bool HasEnoughHours(int32_t hours) const override {
        return GetActivePart().HasEnoughHours(hours);
    }
    int32_t GetHoursRequired() const override { return GetActivePart().GetHoursRequired(); }
    int32_t GetHoursMet() const override { return GetActivePart().GetHoursMet(); }
    void SetIntersection(const Intersection* evaluated) override;
    bool Evaluate() override;

    bool IsFourHourMet() const { return fourHourMet; }
    bool IsPeakHourMet() const { return peakHourMet; }
    WarrantCurve& GetActiveCurve() {
        return peakHourPart.met ? peakHourPart.curve : fourHourPart.curve;
    }
    PedestrianFourHourCriterion& GetFourHourPart() { return fourHourPart; }
    PedestrianPeakHourCriterion& GetPeakHourPart() { return peakHourPart; }
    const PedestrianCurveCriterion& GetActivePart() const; // the peak hour when it is met

    bool fourHourMet = false, peakHourMet = false;
    PedestrianFourHourCriterion fourHourPart;
    PedestrianPeakHourCriterion peakHourPart;
};

} // namespace ostrel

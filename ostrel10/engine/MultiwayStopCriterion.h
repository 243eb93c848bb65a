#pragma once
#include "CriterionFactory.h"

namespace ostrel {

// The all-way stop: A a signal is warranted, B crashes, C hours of volume with delay, D a share of
// both B and C.
class MultiwayStopCriterion : public WarrantCriterion {
public:
    static constexpr int32_t kCrashes = 5;
    static constexpr double kCombinationFactor = 0.8;
    explicit MultiwayStopCriterion(CriterionFactory factory)
        : WarrantCriterion(8), factory(factory) {}
    bool Evaluate() override;

    bool AnySignalWarrantMet() const; // of the included warrants 1 to 8
    bool HasCrashes(double threshold) const {
        return intersection->siteInfo.accidents.value >= threshold;
    }
    bool CheckVolumeHours(double majorThreshold, double minorThreshold);
    // Minutes a vehicle on the minor approaches where somebody has measured them
    double GetMeasuredDelayInHour(Time start) const;
    double GetMinorPedVolumeInHour(Time start) const;
    double GetMinorBicycleVolumeInHour(Time start) const;

    bool signalWarrantMet = false, crashesMet = false, volumesMet = false, combinationMet = false;
    // of the last check, like hoursMet: D's where it was needed
    bool volumeCheckMet = false, delayMet = false;
    Times qualifyingHours;
    bool highSpeed = false;
    double volumeFactor = 1; // 1, 0.7, or 0.8 once D was needed

private:
    CriterionFactory factory;
};

} // namespace ostrel

#pragma once
#include "PedestrianCriteria.h"
#include "SiteCriteria.h"

namespace ostrel {

class RoadwayNetworkCriterion;

// Makes the criteria of warrants 1 to 8 in the federal or the Californian form: for a rule set, and
// for the warrants that ask whether others are met.
class CriterionFactory {
    template <typename Federal, typename Californian = California<Federal>>
    std::unique_ptr<Federal> Create() const {
        if (forms == Forms::Californian) return std::make_unique<Californian>();
        return std::make_unique<Federal>();
    }

public:
    enum class Forms { Federal, Californian };
    explicit CriterionFactory(Forms forms) : forms(forms) {}

    auto CreateWarrant1() const { return Create<Warrant1Criterion>(); }
    auto CreateWarrant1Combination() const { return Create<Warrant1CombinationCriterion>(); }
    auto CreateWarrant2() const {
        return Create<FourHourVolumeCriterion, CaliforniaFourHourVolumeCriterion>();
    }
    auto CreateWarrant3Delay() const { return Create<PeakHourDelayCriterion>(); }
    auto CreateWarrant3Volume() const { return Create<PeakHourVolumeCriterion>(); }
    auto CreatePedestrianVolume2003() const { return Create<PedestrianVolume2003Criterion>(); }
    auto CreatePedestrianWarrant() const { return Create<PedestrianWarrant>(); }
    auto CreateWarrant5() const { return Create<SchoolCrossingCriterion>(); }
    auto CreateWarrant6() const { return Create<CoordinatedSystemCriterion>(); }
    auto CreateWarrant7() const { return Create<CrashExperienceCriterion>(); }
    std::unique_ptr<RoadwayNetworkCriterion> CreateWarrant8() const;

    Forms forms;
};

// Evaluates a fresh criterion once.
inline bool IsMet(std::unique_ptr<WarrantCriterion> criterion, const Intersection& intersection) {
    criterion->SetIntersection(&intersection);
    return criterion->Evaluate();
}

} // namespace ostrel

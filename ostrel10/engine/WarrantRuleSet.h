#pragma once
#include "GradeCrossingCriterion.h"
#include "MultiwayStopCriterion.h"
#include "RoadwayNetworkCriterion.h"
#include "Study.h"
#include <span>

namespace ostrel {

enum class Warrant { One, Two, Three, Four, Five, Six, Seven, Eight, Nine, Bicycle, AllWayStop };
class WarrantRuleSet;

// A warrant as its user knows it. Whatever lists warrants reads these rows: the rule sets, the
// tabs, the status page, the reports and their list.
struct WarrantRow {
    Warrant warrant;
    BoolProperty Intersection::*include;
    std::vector<WarrantCriterion*> (*criteria)(const WarrantRuleSet&); // null in other standards
    const char *label, *tooltip;        // of its tab, and the label among the reports too
    const char* stem;                   // names its report and its page, where it has them
    const char *check, *link, *heading; // on the status page
    const char* finding;                // in the summary report
};
constexpr const char* kNoMajorStreet = "No major street is marked";
std::span<const WarrantRow> WarrantRows(); // in the order of their evaluation and their tabs
constexpr int kNumberedWarrants = 9;       // they come first
const WarrantRow& RowOf(Warrant warrant);
bool Includes(const Intersection& intersection, Warrant warrant);

// A standard: its criteria, null where it has none, with the results of the intersection that was
// last evaluated.
class WarrantRuleSet {
public:
    virtual ~WarrantRuleSet() = default;
    virtual const char* GetName() const = 0; // ends in a blank

    void SetIntersection(const Intersection* intersection); // clears no result
    void EvaluateIncluded(const Intersection* intersection);
    void EvaluateAll(const Intersection* intersection);

    bool Has(Warrant warrant) const { return !CriteriaOf(warrant).empty(); }
    bool IsMet(Warrant warrant) const; // by any of its criteria
    // "Met", "Not Met", or "N/A": it is not included, or no street is marked as the major one.
    const char* VerdictOn(const Intersection& intersection, Warrant warrant) const;
    void Evaluate(Warrant warrant); // for the intersection that was set; fires `changed` if the
                                    // standard has it

    Event0 changed;
    std::unique_ptr<Warrant1Criterion> warrant1;
    std::unique_ptr<Warrant1CombinationCriterion> warrant1Combination;
    std::unique_ptr<FourHourVolumeCriterion> warrant2;
    std::unique_ptr<PeakHourDelayCriterion> warrant3Delay;
    std::unique_ptr<PeakHourVolumeCriterion> warrant3Volume;
    std::unique_ptr<PedestrianVolume2003Criterion> warrant4;
    std::unique_ptr<PedestrianWarrant> pedestrianWarrant;
    std::unique_ptr<SchoolCrossingCriterion> warrant5;
    std::unique_ptr<CoordinatedSystemCriterion> warrant6;
    std::unique_ptr<CrashExperienceCriterion> warrant7;
    std::unique_ptr<RoadwayNetworkCriterion> warrant8;
    std::unique_ptr<GradeCrossingCriterion> warrant9;
    std::unique_ptr<BicycleVolumeCriterion> bicycleWarrant;
    std::unique_ptr<MultiwayStopCriterion> awscWarrant;

protected:
    // with the criteria that all standards have
    explicit WarrantRuleSet(CriterionFactory::Forms forms);
    void AddWarrantsOf2009();

    CriterionFactory factory;

private:
    std::vector<WarrantCriterion*> CriteriaOf(Warrant warrant) const;
};

class Federal2003RuleSet : public WarrantRuleSet {
public:
    Federal2003RuleSet();
    const char* GetName() const override { return "Federal 2003 "; }
};

class California2012RuleSet : public WarrantRuleSet {
public:
    California2012RuleSet();
    const char* GetName() const override { return "California 2012 "; }
};

class Federal2009RuleSet : public WarrantRuleSet {
public:
    Federal2009RuleSet();
    const char* GetName() const override { return "Federal 2009 "; }
};

std::unique_ptr<WarrantRuleSet> MakeRuleSet(int32_t mode); // Federal 2003 for what is no standard

// The program's current standard. Another mode ends the rule set with its criteria and
// subscriptions: keep no pointer.
WarrantRuleSet& GetWarrantRuleSet();
WarrantRuleSet& SetWarrantRuleSetMode(int32_t mode);
int32_t GetWarrantRuleSetMode();

const char* StemOf(const WarrantRow& row); // under the current standard

} // namespace ostrel

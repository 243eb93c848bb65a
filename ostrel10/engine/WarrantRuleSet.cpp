#include "WarrantRuleSet.h"
#include "Session.h"

namespace ostrel {
namespace {

template <auto... members> std::vector<WarrantCriterion*> CriteriaAt(const WarrantRuleSet& rules) {
    return {(rules.*members).get()...};
}

constexpr WarrantRow kRows[] = {
    {Warrant::One, &Intersection::includeWarrant1,
     CriteriaAt<&WarrantRuleSet::warrant1, &WarrantRuleSet::warrant1Combination>, "Warrant 1",
     "Eight-Hour Vehicular Volume", "Warrant1", "warrant1Check", "warrant1",
     "Warrant 1 - Eight-hour Vehicular Volume", "Warrant 1, Eight-Hour Vehicular Volume"},
    {Warrant::Two, &Intersection::includeWarrant2, CriteriaAt<&WarrantRuleSet::warrant2>,
     "Warrant 2", "Four-Hour Vehicular Volume", "Warrant2", "warrant2Check", "warrant2",
     "Warrant 2 - Four-hour Vehicular Volume", "Warrant 2, Four-Hour Vehicular Volume"},
    {Warrant::Three, &Intersection::includeWarrant3,
     CriteriaAt<&WarrantRuleSet::warrant3Delay, &WarrantRuleSet::warrant3Volume>, "Warrant 3",
     "Peak Hour", "Warrant3", "warrant3Check", "warrant3", "Warrant 3 - Peak Hour Delay/Volumes",
     "Warrant 3, Peak  Hour"},
    {Warrant::Four, &Intersection::includeWarrant4,
     CriteriaAt<&WarrantRuleSet::warrant4, &WarrantRuleSet::pedestrianWarrant>, "Warrant 4",
     "Pedestrian Volume", "Warrant4", "warrant4Check", "warrant4", "Warrant 4 - Pedestrian Volume",
     "Warrant 4, Pedestrian Volume"},
    {Warrant::Five, &Intersection::includeWarrant5, CriteriaAt<&WarrantRuleSet::warrant5>,
     "Warrant 5", "School Crossing", "Warrant5", "warrant5Check", "warrant5",
     "Warrant 5 - School Crossing", "Warrant 5, School Crossing"},
    {Warrant::Six, &Intersection::includeWarrant6, CriteriaAt<&WarrantRuleSet::warrant6>,
     "Warrant 6", "Coordinated Signal System", "Warrant6", "warrant6Check", "warrant6",
     "Warrant 6 - Coordinated Signal System", "Warrant 6, Coordinated Signal System"},
    {Warrant::Seven, &Intersection::includeWarrant7, CriteriaAt<&WarrantRuleSet::warrant7>,
     "Warrant 7", "Crash Experience", "Warrant7", "warrant7Check", "warrant7",
     "Warrant 7 - Crash Experience", "Warrant 7, Crash Experience"},
    {Warrant::Eight, &Intersection::includeWarrant8, CriteriaAt<&WarrantRuleSet::warrant8>,
     "Warrant 8", "Roadway Network", "Warrant8", "warrant8Check", "warrant8",
     "Warrant 8 - Roadway Network", "Warrant 8, Roadway Network"},
    {Warrant::Nine, &Intersection::includeWarrant9, CriteriaAt<&WarrantRuleSet::warrant9>,
     "Warrant 9", "Grade Crossing", "Warrant9", "warrant9Check", "warrant9",
     "Warrant 9 - Grade Crossing", "Warrant 9, Intersection Near a Grade Crossing"},
    {Warrant::Bicycle, &Intersection::includebicycleWarrant,
     CriteriaAt<&WarrantRuleSet::bicycleWarrant>, "Bicycle Warrant", "Bicycle Volume",
     "BicycleWarrant", "warrantBicycleCheck", "bicycleWarrant", "Bicycle Warrant Volume",
     "BicycleWarrant"},
    {Warrant::AllWayStop, &Intersection::includeAWSCWarrant,
     CriteriaAt<&WarrantRuleSet::awscWarrant>, "AWSC Warrant", "Multiway Stop Application",
     "AWSCWarrant", "awscWarrantCheck", "awscWarrant", "AWSC Warrant - Multiway Stop Applications",
     "AWSC Warrant, Multiway Stop Application"}};

} // namespace

std::span<const WarrantRow> WarrantRows() {
    return kRows;
}

const WarrantRow& RowOf(Warrant warrant) {
    return *std::ranges::find(kRows, warrant, &WarrantRow::warrant);
}

bool Includes(const Intersection& intersection, Warrant warrant) {
    return (intersection.*RowOf(warrant).include).IsSet();
}

WarrantRuleSet::WarrantRuleSet(CriterionFactory::Forms forms) : factory(forms) {
    warrant1 = factory.CreateWarrant1();
    warrant1Combination = factory.CreateWarrant1Combination();
    warrant2 = factory.CreateWarrant2();
    warrant3Delay = factory.CreateWarrant3Delay();
    warrant3Volume = factory.CreateWarrant3Volume();
    warrant5 = factory.CreateWarrant5();
    warrant6 = factory.CreateWarrant6();
    warrant7 = factory.CreateWarrant7();
    warrant8 = factory.CreateWarrant8();
}

void WarrantRuleSet::AddWarrantsOf2009() {
    pedestrianWarrant = factory.CreatePedestrianWarrant();
    warrant9 = std::make_unique<GradeCrossingCriterion>();
    awscWarrant = std::make_unique<MultiwayStopCriterion>(factory);
}

Federal2003RuleSet::Federal2003RuleSet() : WarrantRuleSet(CriterionFactory::Forms::Federal) {
    warrant4 = factory.CreatePedestrianVolume2003();
}

Federal2009RuleSet::Federal2009RuleSet() : WarrantRuleSet(CriterionFactory::Forms::Federal) {
    AddWarrantsOf2009();
}

California2012RuleSet::California2012RuleSet()
    : WarrantRuleSet(CriterionFactory::Forms::Californian) {
    AddWarrantsOf2009();
    bicycleWarrant = std::make_unique<BicycleVolumeCriterion>();
}

std::vector<WarrantCriterion*> WarrantRuleSet::CriteriaOf(Warrant warrant) const {
    std::vector<WarrantCriterion*> criteria = RowOf(warrant).criteria(*this);
    std::erase(criteria, nullptr);
    return criteria;
}

bool WarrantRuleSet::IsMet(Warrant warrant) const {
    return std::ranges::any_of(CriteriaOf(warrant), &WarrantCriterion::met);
}

const char* WarrantRuleSet::VerdictOn(const Intersection& intersection, Warrant warrant) const {
    if (!Has(warrant) || !Includes(intersection, warrant) || !intersection.HasMajorStreet())
        return "N/A";
    return IsMet(warrant) ? "Met" : "Not Met";
}

void WarrantRuleSet::SetIntersection(const Intersection* intersection) {
    for (const WarrantRow& row : WarrantRows())
        for (WarrantCriterion* criterion : CriteriaOf(row.warrant))
            criterion->SetIntersection(intersection);
}

void WarrantRuleSet::Evaluate(Warrant warrant) {
    if (!Has(warrant)) return;
    for (WarrantCriterion* criterion : CriteriaOf(warrant)) {
        if (!criterion->intersection) return;
        // should its data fail, the last intersection's result must not stand
        criterion->met = false;
    }
    for (WarrantCriterion* criterion : CriteriaOf(warrant)) {
        criterion->Evaluate();
        criterion->met = criterion->met && criterion->intersection->HasMajorStreet();
    }
    changed.Fire();
}

void WarrantRuleSet::EvaluateIncluded(const Intersection* intersection) {
    if (!intersection) return;
    SetIntersection(intersection);
    for (const WarrantRow& row : WarrantRows())
        if (Includes(*intersection, row.warrant)) Evaluate(row.warrant);
}

void WarrantRuleSet::EvaluateAll(const Intersection* intersection) {
    if (!intersection) return;
    SetIntersection(intersection);
    for (const WarrantRow& row : WarrantRows()) Evaluate(row.warrant);
}

std::unique_ptr<WarrantRuleSet> MakeRuleSet(int32_t mode) {
    if (mode == kFederal2009) return std::make_unique<Federal2009RuleSet>();
    if (mode == kCalifornia2012) return std::make_unique<California2012RuleSet>();
    return std::make_unique<Federal2003RuleSet>();
}

WarrantRuleSet& GetWarrantRuleSet() {
    Session& session = CurrentSession();
    if (!session.ruleSet) session.ruleSet = MakeRuleSet(session.mode);
    return *session.ruleSet;
}

WarrantRuleSet& SetWarrantRuleSetMode(int32_t mode) {
    Session& session = CurrentSession();
    if (std::exchange(session.mode, mode) != mode) session.ruleSet.reset();
    return GetWarrantRuleSet();
}

int32_t GetWarrantRuleSetMode() {
    return CurrentSession().mode;
}

const char* StemOf(const WarrantRow& row) {
    const bool newerForm = row.warrant == Warrant::Four && GetWarrantRuleSet().pedestrianWarrant;
    return newerForm ? "Warrant4_2009" : row.stem;
}

} // namespace ostrel

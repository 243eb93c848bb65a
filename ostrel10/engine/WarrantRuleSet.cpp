#include "WarrantRuleSet.h"
#include "Session.h"

namespace ostrel {
namespace {

constexpr BoolProperty Intersection::*kIncludeFlags[] = {
    &Intersection::includeWarrant1,   &Intersection::includeWarrant2,
    &Intersection::includeWarrant3,   &Intersection::includeWarrant4,
    &Intersection::includeWarrant5,   &Intersection::includeWarrant6,
    &Intersection::includeWarrant7,   &Intersection::includeWarrant8,
    &Intersection::includeWarrant9,   &Intersection::includebicycleWarrant,
    &Intersection::includeAWSCWarrant};

} // namespace

BoolProperty& IncludeFlag(Intersection& intersection, Warrant warrant) {
    return intersection.*kIncludeFlags[static_cast<int>(warrant)];
}

bool Includes(const Intersection& intersection, Warrant warrant) {
    return (intersection.*kIncludeFlags[static_cast<int>(warrant)]).IsSet();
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
    const std::array<WarrantCriterion*, 2> ofEachWarrant[] = {
        {warrant1.get(), warrant1Combination.get()},
        {warrant2.get()},
        {warrant3Delay.get(), warrant3Volume.get()},
        {warrant4.get(), pedestrianWarrant.get()},
        {warrant5.get()},
        {warrant6.get()},
        {warrant7.get()},
        {warrant8.get()},
        {warrant9.get()},
        {bicycleWarrant.get()},
        {awscWarrant.get()}};
    std::vector<WarrantCriterion*> present;
    for (WarrantCriterion* criterion : ofEachWarrant[static_cast<int>(warrant)])
        if (criterion) present.push_back(criterion);
    return present;
}

bool WarrantRuleSet::IsMet(Warrant warrant) const {
    return std::ranges::any_of(CriteriaOf(warrant), &WarrantCriterion::met);
}

void WarrantRuleSet::SetIntersection(const Intersection* intersection) {
    for (const Warrant warrant : kWarrants)
        for (WarrantCriterion* criterion : CriteriaOf(warrant))
            criterion->SetIntersection(intersection);
}

void WarrantRuleSet::Evaluate(Warrant warrant) {
    if (!Has(warrant)) return;
    for (WarrantCriterion* criterion : CriteriaOf(warrant)) {
        if (!criterion->intersection) return;
        criterion->met =
            false; // should its data fail, the last intersection's result must not stand
    }
    for (WarrantCriterion* criterion : CriteriaOf(warrant)) criterion->Evaluate();
    changed.Fire();
}

void WarrantRuleSet::EvaluateIncluded(const Intersection* intersection) {
    if (!intersection) return;
    SetIntersection(intersection);
    for (const Warrant warrant : kWarrants)
        if (Includes(*intersection, warrant)) Evaluate(warrant);
}

void WarrantRuleSet::EvaluateAll(const Intersection* intersection) {
    if (!intersection) return;
    SetIntersection(intersection);
    for (const Warrant warrant : kWarrants) Evaluate(warrant);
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

} // namespace ostrel

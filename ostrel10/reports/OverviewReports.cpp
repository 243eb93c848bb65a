#include "OverviewReports.h"
#include "ReportColumns.h"

namespace ostrel {
namespace {

using Cells = DataFile::Cells;

std::string SpeedOrDash(int32_t speed) {
    return speed > 0 ? Text(speed) : "-";
}

Columns SummaryPrefix() {
    return {
        "IntersectionName",
        "MajorStreetName",
        "MajorStreetDir",
        "MajorStreetLanes",
        {"MajorStreetApproachSpeed", [](S s) { return SpeedOrDash(s.at.GetMajorSpeedLimit()); }},
        "MinorStreetName",
        "MinorStreetDir",
        "MinorStreetLanes",
        {"MinorStreetApproachSpeed", [](S s) { return SpeedOrDash(s.at.GetMinorSpeedLimit()); }},
        "Speed85th"};
}

Cells Finding(const std::string& name, bool met, std::string notes = "") {
    return {name, Text(met), std::move(notes)};
}

Cells Finding(const char* name, const WarrantCriterion& criterion) {
    return Finding(name, criterion.met,
                   HoursMet(criterion.GetHoursMet(), criterion.GetHoursRequired()));
}

std::string PedestriansBeyond(int32_t threshold) {
    return "Peds > " + std::to_string(threshold) + " Condition Met?";
}

Cells PedestrianConditions(const WarrantRuleSet& rules) {
    if (const PedestrianVolume2003Criterion* older = rules.warrant4.get())
        return Finding(PedestriansBeyond(older->fourHourThreshold), older->fourHourCount > 3,
                       HoursMet(older->fourHourCount, 4)) +
               Finding(PedestriansBeyond(older->peakHourThreshold), older->peakHourCount > 0,
                       HoursMet(older->peakHourCount, 1));
    const bool peakHour = rules.pedestrianWarrant->IsPeakHourMet();
    return Finding("Condition A Met?", rules.pedestrianWarrant->GetFourHourPart()) +
           Finding("Condition B Met?", peakHour, HoursMet(peakHour, 1));
}

// The warrant's own finding, then those of its conditions.
Cells Findings(const WarrantRow& row, const WarrantRuleSet& rules) {
    const Cells own = Finding(row.finding, rules.IsMet(row.warrant));
    switch (row.warrant) {
    case Warrant::One:
        return own + Finding("Condition A or B Met?", *rules.warrant1) +
               Finding("Condition A and B Met?", *rules.warrant1Combination);
    case Warrant::Two: return Finding(row.finding, *rules.warrant2);
    case Warrant::Three:
        return own + Finding("Condition A Met?", *rules.warrant3Delay) +
               Finding("Condition B Met?", *rules.warrant3Volume);
    case Warrant::Four: return own + PedestrianConditions(rules);
    case Warrant::Seven:
        return own +
               Finding(
                   "Traffic Volume Condition?", rules.warrant7->volumeMet,
                   HoursMet(rules.warrant7->GetHoursMet(), rules.warrant7->GetHoursRequired())) +
               Finding(
                   "Ped Condition?", rules.warrant7->pedestrianMet,
                   HoursMet(rules.warrant7->pedestrianHours, rules.warrant7->GetHoursRequired()));
    case Warrant::Bicycle: return Finding(row.finding, *rules.bicycleWarrant);
    case Warrant::AllWayStop:
        return own + Finding("Condition A Met?", rules.awscWarrant->signalWarrantMet) +
               Finding("Condition B Met?", rules.awscWarrant->crashesMet) +
               Finding("Condition C Met?", rules.awscWarrant->volumesMet);
    default: return own;
    }
}

const Cells kFindingTitles = {"WarrantName",  "WarrantMet",   "WarrantNotes", "ConditAName",
                              "ConditAMet",   "ConditANotes", "ConditBName",  "ConditBMet",
                              "ConditBNotes", "ConditCName",  "ConditCMet",   "ConditCNotes"};

Columns SiteColumns() {
    return {"IntersectionID",
            "IntersectionName",
            "LowPop",
            "PedSpeed",
            "Crashes",
            {"AltsFailed", [](S s) { return Text(s.site.failReduceCrashes); }},
            {"NewSignalRestrict", [](S s) { return Text(s.site.newSignalRestrictTraffic); }},
            {"StudentXingInterval", [](S s) { return Text(s.at.studentInfo.studentXingInterval); }},
            {"MeasReducePed", [](S s) { return Text(s.site.remMeasConsidered); }},
            {"GrowthPerc", [](S s) { return Text(s.site.yearlyTotalGrowthFactor); }},
            {"ProjTimePeriod", [](S s) { return Text(s.site.projectedTimeInYears); }}};
}

} // namespace

DataFiles MatrixReport::Begin(const Study&) {
    return {{"Matrix.txt",
             {"IntersectionID", "IntersectionName", "Warrant1Met", "Warrant2Met", "Warrant3Met",
              "Warrant4Met", "Warrant5Met", "Warrant6Met", "Warrant7Met", "Warrant8Met",
              "Warrant9Met"}}};
}

void MatrixReport::Write(Intersection& intersection, WarrantRuleSet& rules, DataFiles& files) {
    rules.EvaluateIncluded(&intersection);
    Cells row = {Text(intersection.id), intersection.GetName()};
    for (const WarrantRow& numbered : WarrantRows().first(kNumberedWarrants))
        row.push_back(rules.VerdictOn(intersection, numbered.warrant));
    files[0].AddRow(row);
}

DataFiles SummaryReport::Begin(const Study&) {
    return {{"SummaryIntersections.txt", TitlesOf(SummaryPrefix()) + kFindingTitles}};
}

void SummaryReport::Write(Intersection& intersection, WarrantRuleSet& rules, DataFiles& files) {
    rules.EvaluateAll(&intersection);
    const Cells prefix = CellsOf(SummaryPrefix(), {intersection, rules});
    const auto addRow = [&](const WarrantRow& row) {
        if (!rules.Has(row.warrant) || !Includes(intersection, row.warrant)) return;
        Cells findings = {row.finding, "N/A", kNoMajorStreet};
        if (intersection.HasMajorStreet()) findings = Findings(row, rules);
        findings.resize(kFindingTitles.size());
        files[0].AddRow(prefix + findings);
    };
    std::ranges::for_each(WarrantRows().first(kNumberedWarrants), addRow);
    const auto others = WarrantRows().subspan(kNumberedWarrants);
    std::for_each(others.rbegin(), others.rend(), addRow);
}

DataFiles SiteInfoReport::Begin(const Study&) {
    return {{"SiteInfoIntersections.txt", TitlesOf(SiteColumns())},
            {"SiteInfoApproaches.txt",
             {"IntersectionID", "Dir", "Include", "Name", "Major", "Platooning", "AdjCoordSig",
              "AdjIntDist", "Refuge", "SpeedLimit", "Speed85th"}}};
}

void SiteInfoReport::Write(Intersection& intersection, WarrantRuleSet& rules, DataFiles& files) {
    rules.changed.Fire();
    files[0].AddRow(CellsOf(SiteColumns(), {intersection, rules}));
    for (const int32_t bit : kDirectionBits)
        if (const Approach* approach = intersection.FindApproach(bit))
            files[1].AddRow({Text(intersection.id), approach->GetDirectionText(),
                             Text(approach->include), approach->GetName(), Text(approach->major),
                             Text(approach->acceptablePlatooning), Text(approach->adjCoordSignal),
                             Text(approach->adjIntDist), Text(approach->medianRefuge),
                             Text(approach->speedLimit), Text(approach->pct85Speed)});
}

} // namespace ostrel

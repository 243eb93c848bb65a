#include "WarrantPages.h"
#include "SmallControls.h"
#include "StoredText.h"
#include "WarrantCharts.h"

namespace ostrel {

namespace {

void Status(HTMLViewer& page, const char* name, const QString& text, const QColor& colour) {
    auto* literal = page.FindControl<CTransparentStatic>(name);
    if (!literal) return;
    literal->setText(text);
    literal->SetTextColor(colour);
}

void Status(HTMLViewer& page, const char* name, const QString& text, bool met) {
    Status(page, name, text, met ? kMetColour : kNotMetColour);
}

void YesOrNo(HTMLViewer& page, const char* name, bool yes) {
    Status(page, name, yes ? "Yes" : "No", yes);
}

QString HoursMet(int32_t hours, int required) {
    return QString::asprintf("%d hours met (%d required)", hours, required);
}

QString HoursMet(const WarrantCriterion& criterion) {
    return HoursMet(criterion.GetHoursMet(), criterion.GetHoursRequired());
}

int Percent(double factor) {
    return static_cast<int>(std::lround(factor * 100));
}

template <typename Draw> void OnChart(HTMLViewer& page, const char* name, Draw draw) {
    auto* chart = page.FindControl<Chart>(name);
    if (!chart) return;
    static_cast<ChartContent&>(*chart) = draw();
    chart->update();
}

void Warrant1(HTMLViewer& page, WarrantRuleSet& rules, const Intersection&) {
    const EightHourVolumeCriterion &single = *rules.warrant1, &both = *rules.warrant1Combination;
    for (const auto& [name, hours] :
         {std::pair{"warrant1AStatus", single.hoursMetA}, {"warrant1BStatus", single.hoursMetB}})
        Status(page, name,
               HoursMet(hours, single.GetHoursRequired()) +
                   QString::asprintf(" at %d%%", Percent(single.volumeFactor)),
               single.HasEnoughHours(hours));
    Status(page, "warrant1ABStatus",
           QString::asprintf("%d hrs of A and %d hrs of B at %d%%", both.hoursMetA, both.hoursMetB,
                             Percent(both.volumeFactor)),
           both.met);
}

void Warrant2(HTMLViewer& page, WarrantRuleSet& rules, const Intersection& intersection) {
    Status(page, "warrant2Status",
           QString::asprintf("%d Hours met (%d required)", rules.warrant2->GetHoursMet(),
                             rules.warrant2->GetHoursRequired()),
           rules.warrant2->met);
    OnChart(page, "volumesChart", [&] { return FourHourChart(*rules.warrant2, intersection); });
}

void Warrant3(HTMLViewer& page, WarrantRuleSet& rules, const Intersection& intersection) {
    Status(page, "warrant3AStatus", HoursMet(*rules.warrant3Delay), rules.warrant3Delay->met);
    Status(page, "warrant3BStatus", HoursMet(*rules.warrant3Volume), rules.warrant3Volume->met);
    OnChart(page, "volumesChart",
            [&] { return PeakHourChart(*rules.warrant3Volume, intersection); });
}

void Warrant4(HTMLViewer& page, WarrantRuleSet& rules, const Intersection&) {
    Status(page, "warrant4LoStatus", HoursMet(rules.warrant4->fourHourCount, 4),
           rules.warrant4->fourHourCount >= 4);
    Status(page, "warrant4HiStatus", HoursMet(rules.warrant4->peakHourCount, 1),
           rules.warrant4->peakHourCount >= 1);
}

void Warrant4_2009(HTMLViewer& page, WarrantRuleSet& rules, const Intersection&) {
    PedestrianWarrant& warrant = *rules.pedestrianWarrant;
    const PedestrianFourHourCriterion& fourHours = warrant.GetFourHourPart();
    Status(page, "warrant4_2009Status",
           QString::asprintf("%d Hours met (%d required)", fourHours.GetHoursMet(),
                             fourHours.GetHoursRequired()),
           warrant.met);
    const HourPoints& peaks = warrant.GetPeakHourPart().peakHours;
    QString peak = "N/A";
    if (!peaks.empty() && peaks.front().time >= 60)
        peak = QString("Time: %1  With Vehicle Volume: %2 and Pedestrian Volume of: %3")
                   .arg(ShownText(FormatTimeOfDay(peaks.front().time)).left(5))
                   .arg(peaks.front().majorVolume)
                   .arg(peaks.front().minorVolume);
    Status(page, "warrant4_2009Status_Peak_Hour", peak, QColor());
    OnChart(page, "volumesChart", [&] { return HoursAgainstCurve(warrant.GetFourHourPart()); });
    OnChart(page, "volumesChart2", [&] { return PedestrianPeakChart(warrant.GetPeakHourPart()); });
}

void Warrant5(HTMLViewer& page, WarrantRuleSet&, const Intersection& intersection) {
    const StudentInfo& school = intersection.studentInfo;
    YesOrNo(page, "studentPedsStatus",
            school.studentPeds.value >= SchoolCrossingCriterion::kStudents);
    YesOrNo(page, "gapsStatus", school.intervalGaps.value < school.studentXingInterval.value);
    const auto nearSignal = [](const Approach& a) {
        return a.include.IsSet() && a.major.IsSet() && a.adjCoordSignal.IsSet() &&
               a.adjIntDist.value < SchoolCrossingCriterion::kNearSignal;
    };
    if (intersection.approaches.FindIf(nearSignal)) return;
    page.SetCheck("newSignalRestrictTraffic", false);
    page.EnableControl("newSignalRestrictTraffic", false);
}

void Warrant6(HTMLViewer& page, WarrantRuleSet&, const Intersection& intersection) {
    bool anyIncluded = false, unacceptable = false;
    double distance = -1;
    for (const Approach& approach : intersection.approaches) {
        if (!approach.include.IsSet()) continue;
        anyIncluded = true;
        unacceptable |= !approach.acceptablePlatooning.IsSet();
        if (approach.adjCoordSignal.IsSet() &&
            (distance < 0 || approach.adjIntDist.value < distance))
            distance = approach.adjIntDist.value;
    }
    const QColor grey(170, 170, 170);
    anyIncluded ? YesOrNo(page, "platooning", unacceptable)
                : Status(page, "platooning", "N/A", grey);
    if (distance < 0) return Status(page, "distance", "N/A", grey);
    constexpr double kNear = CoordinatedSystemCriterion::kNearSignal;
    const bool isFar = distance >= kNear;
    Status(page, "distance",
           QString::asprintf("%.2f (%c %.0f)", distance, isFar ? '>' : '<', kNear), isFar);
}

void Warrant7(HTMLViewer& page, WarrantRuleSet& rules, const Intersection&) {
    Status(page, "vehHours", HoursMet(*rules.warrant7), rules.warrant7->volumeMet);
    Status(page, "pedHours",
           HoursMet(rules.warrant7->pedestrianHours, rules.warrant7->GetHoursRequired()),
           rules.warrant7->pedestrianMet);
}

void Warrant8(HTMLViewer& page, WarrantRuleSet& rules, const Intersection&) {
    for (const auto& [name, met] : {std::pair{"warrant8AStatus", rules.warrant8->conditionAMet},
                                    {"warrant8BStatus", rules.warrant8->conditionBMet}})
        Status(page, name, met ? "Met" : "Not Met", met);
}

void Warrant9(HTMLViewer& page, WarrantRuleSet& rules, const Intersection& intersection) {
    Status(page, "warrant9Status", ShownText(rules.warrant9->statusText), rules.warrant9->met);
    const Approach* crossing = intersection.FindGradeCrossingApproach();
    Status(page, "railApproachDirection",
           crossing ? ShownText(crossing->GetDirectionText()) : "N/A", QColor());
    OnChart(page, "volumesChart", [&] { return HoursAgainstCurve(*rules.warrant9); });
}

void Bicycle(HTMLViewer& page, WarrantRuleSet& rules, const Intersection&) {
    Status(page, "vehHours", HoursMet(*rules.bicycleWarrant),
           rules.bicycleWarrant->HasEnoughHours(rules.bicycleWarrant->GetHoursMet()));
}

void AllWayStop(HTMLViewer& page, WarrantRuleSet& rules, const Intersection&) {
    const MultiwayStopCriterion& stop = *rules.awscWarrant;
    const int hours = stop.GetHoursMet(), hoursRequired = stop.GetHoursRequired();
    Status(page, "conditionA",
           stop.signalWarrantMet ? "Traffic Signal Warrants - MET"
                                 : "Traffic Signal Warrants - NOT MET",
           stop.signalWarrantMet);
    Status(page, "conditionB",
           QString::asprintf(stop.crashesMet ? "%d crashes in 12 months - MET"
                                             : "%d crashes in 12 months - NOT MET",
                             stop.kCrashes),
           stop.crashesMet);

    const bool enoughHours = stop.HasEnoughHours(hours);
    const QString volumes = QString::asprintf(enoughHours ? "%d (actual %d) hours MET @ %d%%"
                                                          : "%d (actual %d) hours NOT MET @ %d%%",
                                              hoursRequired, hours, Percent(stop.volumeFactor));
    Status(page, "vehHours",
           enoughHours && !stop.delayMet ? "30 sec vehicle delay NOT MET" : volumes,
           enoughHours && stop.delayMet);

    const QString combination =
        QString::asprintf(stop.combinationMet ? "%d crashes AND %d(%d) hours MET @ %d%%"
                                              : "%d crashes AND %d(%d) hours NOT MET @ %d%%",
                          stop.kCrashes, hoursRequired, hours, Percent(stop.kCombinationFactor));
    Status(page, "conditionD",
           stop.met && !stop.combinationMet ? "Condition D was not used" : combination,
           stop.combinationMet);
}

std::vector<ApproachRow> With(std::vector<ApproachRow> rows, ApproachRow more) {
    rows.push_back(more);
    return rows;
}

} // namespace

void ShowNoResults(HTMLViewer& page) {
    for (QLabel* label : page.findChildren<QLabel*>())
        if (auto* status = dynamic_cast<CTransparentStatic*>(label)) {
            status->setText("N/A");
            status->SetTextColor(kNoVerdictColour);
        }
}

std::span<const WarrantPage> WarrantPages() {
    static const std::vector lanes{arInclude, arName,           arMajor,     arSpeedLimit,
                                   arSpeed85, arMovementTitles, arMovements, arLanes};
    static const std::vector neighbours{arInclude, arName, arMajor, arCoordSignal, arDistance};
    static const WarrantPage pages[] = {
        {Warrant::One, "Warrant1", "warrant1.htm", "Warrant 1: Eight-Hour Vehicular Volume", lanes,
         Warrant1},
        {Warrant::Two, "Warrant2", "warrant2.htm", "Warrant 2: Four-Hour Vehicular Volume", lanes,
         Warrant2},
        {Warrant::Three, "Warrant3", "warrant3.htm", "Warrant 3: Peak Hour", lanes, Warrant3},
        {Warrant::Four, "Warrant4", "warrant4.htm", "Warrant 4: Pedestrian Volume",
         With(neighbours, arRefuge), Warrant4,
         [](const WarrantRuleSet& rules) { return rules.warrant4 != nullptr; }},
        {Warrant::Four, "Warrant4_2009", "warrant4_2009.htm", "Warrant 4: Pedestrian Volume",
         With(neighbours, arRefuge), Warrant4_2009,
         [](const WarrantRuleSet& rules) { return rules.pedestrianWarrant != nullptr; }},
        {Warrant::Five, "Warrant5", "warrant5.htm", "Warrant 5: School Crossing", neighbours,
         Warrant5},
        {Warrant::Six, "Warrant6", "warrant6.htm", "Warrant 6: Coordinated Signal System",
         With(neighbours, arPlatooning), Warrant6},
        {Warrant::Seven, "Warrant7", "warrant7.htm", "Warrant 7: Crash Experience", lanes,
         Warrant7},
        {Warrant::Eight, "Warrant8", "warrant8.htm", "Warrant 8: Roadway Network",
         With(lanes, arGrowth), Warrant8},
        {Warrant::Nine, "Warrant9", "warrant9.htm", "Warrant 9: Intersection Near Grade Crossing",
         With(lanes, arRailCrossing), Warrant9},
        {Warrant::Bicycle, "BicycleWarrant", "bicycle.htm", "Bicycle Warrant", lanes, Bicycle},
        {Warrant::AllWayStop, "AWSCWarrant", "AWSCWarrant.htm",
         "All-Way Stop Control Warrant: Multiway Stop Applications", lanes, AllWayStop}};
    return pages;
}

} // namespace ostrel

#include "BoundPage.h"
#include "Chart.h"
#include "EntryNotice.h"
#include "NumberInput.h"
#include "TextFields.h"
#include "TypingPlace.h"
#include <QAbstractButton>
#include <QLineEdit>

static void LoadPages() {
    Q_INIT_RESOURCE(pages);
}

namespace ostrel {

namespace {

template <auto Member> PropertyBase* Own(Intersection& i) {
    return &(i.*Member);
}
template <auto Member> PropertyBase* Site(Intersection& i) {
    return &(i.siteInfo.*Member);
}
template <auto Member> PropertyBase* School(Intersection& i) {
    return &(i.studentInfo.*Member);
}
template <auto Member> PropertyBase* Crossing(Intersection& i) {
    Approach* crossing = i.FindGradeCrossingApproach();
    return crossing ? &(crossing->*Member) : nullptr;
}

struct Input {
    const char* name;
    PropertyBase* (*property)(Intersection&); // null: there is nothing to edit
    int decimals = 2;
    double least = -HUGE_VAL, instead = 0; // what a lesser number is replaced by
};
constexpr Input kInputs[] = {
    {"lowPopulation", Site<&SiteInfo::lowPopulation>},
    {"pedSpeed", Site<&SiteInfo::pedSpeed>, 1},
    {"failReduceCrashes", Site<&SiteInfo::failReduceCrashes>},
    {"accidents", Site<&SiteInfo::accidents>},
    {"newSignalRestrictTraffic", Site<&SiteInfo::newSignalRestrictTraffic>},
    {"remMeasConsidered", Site<&SiteInfo::remMeasConsidered>},
    {"yearlyTotalGrowthFactor", Site<&SiteInfo::yearlyTotalGrowthFactor>},
    {"projectedTimeInYears", Site<&SiteInfo::projectedTimeInYears>},
    {"collusion", Site<&SiteInfo::bicycleCollusion>},
    {"path", Site<&SiteInfo::bicyclePath>},
    {"studentXingInterval", School<&StudentInfo::studentXingInterval>},
    {"studentPeds", School<&StudentInfo::studentPeds>},
    {"intervalGaps", School<&StudentInfo::intervalGaps>},
    {"includeLeftVolumeWarrant1", Own<&Intersection::includeLeftVolumeWarrant1>},
    {"includeLeftVolumeWarrant2", Own<&Intersection::includeLeftVolumeWarrant2>},
    {"includeLeftVolumeWarrant3", Own<&Intersection::includeLeftVolumeWarrant3>},
    {"includeLeftVolumeWarrant7", Own<&Intersection::includeLeftVolumeWarrant7>},
    {"includeLeftVolumeWarrant8", Own<&Intersection::includeLeftVolumeWarrant8>},
    {.name = "trackDistance",
     .property = Crossing<&Approach::trackDistance>,
     .least = 1,
     .instead = 130},
    {.name = "busesPercentage",
     .property = Crossing<&Approach::busesPercentage>,
     .least = 0,
     .instead = 2},
    {.name = "trucksPercentage",
     .property = Crossing<&Approach::trucksPercentage>,
     .least = 0,
     .instead = 10},
    {"unknownTrainArrivalTimes", Crossing<&Approach::unknownTrainArrivalTimes>}};

struct CountsOnPage {
    const char *grid, *choice; // the radio buttons that choose between raw and hourly
    CountKind kind;
};
constexpr CountsOnPage kGrids[] = {
    {"vehVolumesGrid", "volChoice", CountKind::Vehicles},
    {"weekendVolumesGrid", "weekendChoice", CountKind::WeekendVehicles},
    {"pedVolumesGrid", "pedChoice", CountKind::Pedestrians},
    {"bicycleVolumesGrid", "bicycleChoice", CountKind::Bicycles},
    {"delaysGrid", "delayChoice", CountKind::Delays},
    {"gapsGrid", "", CountKind::Gaps},
    {"trainVolumesGrid", "", CountKind::Trains}};
constexpr const char* kApproachGrids[] = {"approachInfo", "approachInfoGrid"};

double NumberOf(const PropertyBase& property) {
    const auto* real = dynamic_cast<const DoubleProperty*>(&property);
    return real ? real->value : static_cast<const IntProperty&>(property).value;
}

void StoreNumber(const Input& input, PropertyBase& property, double number) {
    if (number < input.least) number = input.instead;
    if (number == NumberOf(property)) return;
    auto* real = dynamic_cast<DoubleProperty*>(&property);
    real ? real->Set(number) : static_cast<IntProperty&>(property).Set(Truncated(number));
}

QString TextOf(const Input& input, const PropertyBase* property) {
    return property ? ShownValue(*property, input.decimals) : QString();
}

} // namespace

BoundPage::BoundPage(COstrelDoc& document, const char* page, QWidget* parent)
    : HTMLViewer(parent, this), study(document) {
    LoadPages();
    Navigate(std::string("res://") + page);
    BindInputs();
    BindGrids();
}

QWidget* BoundPage::CreateGrid(QWidget* page) {
    auto* grid = new CGridCtrl(page);
    grid->SetWheelNeedsFocus(true);
    grid->OnScrollIntoView = [this, grid](const QRect& cell) {
        ScrollIntoView(cell.translated(grid->viewport()->mapTo(viewport(), QPoint())));
    };
    return grid;
}

QWidget* BoundPage::CreateChart(QWidget* page) {
    return new Chart(page);
}

void BoundPage::BindInputs() {
    for (const Input& input : kInputs) {
        if (auto* number = FindControl<QLineEdit>(input.name)) KeepOneValueIn(*number);
        Subscribe(input.name, [this, &input](QWidget* control) {
            Intersection* intersection = study.GetCurrentIntersection();
            PropertyBase* property = intersection ? input.property(*intersection) : nullptr;
            if (!property) return;
            if (auto* flag = dynamic_cast<BoolProperty*>(property))
                return flag->Set(control->property("checked").toBool());
            const QString typed = GetControlText(control);
            if (std::exchange(shownTexts[input.name], typed) == typed)
                return; // its rounded text must not replace the value
            const bool isReal = dynamic_cast<DoubleProperty*>(property) != nullptr;
            const int decimals = isReal ? input.decimals : 0;
            const auto number = TypedNumber(typed.isEmpty() ? "0" : typed, decimals);
            if (number) // what is shown is stored
                StoreNumber(input, *property, ToReal(Decimals(ToReal(*number), decimals)));
            else
                TellRefused(*control, typed);
            SetControlText(input.name, shownTexts[input.name] = TextOf(input, property));
        });
    }
}

void BoundPage::BindGrids() {
    for (const char* name : kApproachGrids)
        if (auto* control = FindControl<CGridCtrl>(name))
            approachGrid = std::make_unique<ApproachInfoGrid>(*control, study);
    for (const auto& [name, choice, kind] : kGrids) {
        auto* control = FindControl<CGridCtrl>(name);
        if (!control) continue;
        TimeGrid& grid = *timeGrids.emplace_back(
            std::make_unique<TimeGrid>(*control, study, kind, TimeGrid::Zero::IsACount));
        grid.SetShowIncludedOnly(true);
        if (!*choice) continue;
        Subscribe(choice, [this, &grid](QWidget* radio) {
            GetControlText(radio) == "raw" ? grid.SetQuarterHourMode() : grid.SetHourlyMode();
            grid.Update(study.GetCurrentIntersection());
        });
    }
}

void BoundPage::Refresh(int hint) {
    Intersection* intersection = study.GetCurrentIntersection();
    if (approachGrid) approachGrid->Update(intersection);
    for (const Input& input : kInputs) {
        QWidget* control = FindControlWindow(input.name);
        if (!control) continue;
        PropertyBase* property = intersection ? input.property(*intersection) : nullptr;
        control->setEnabled(property != nullptr);
        if (qobject_cast<QAbstractButton*>(control)) {
            SetCheck(input.name, property && static_cast<BoolProperty*>(property)->IsSet());
        } else if (hint == kNewIntersection || !control->hasFocus() ||
                   GetControlText(control) == shownTexts[input.name]) {
            if (property && hint == kNewIntersection)
                StoreNumber(input, *property, NumberOf(*property)); // a file may hold less
            SetControlText(input.name, shownTexts[input.name] = TextOf(input, property));
        }
    }
    for (const auto& grid : timeGrids) {
        grid->Update(intersection);
        if (hint == kNewIntersection) grid->ScrollToFirstValue();
    }
}

} // namespace ostrel

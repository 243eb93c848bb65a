#include "EditRate.h"
#include "Arithmetic.h"
#include "VerSource.h"
#include <QtWidgets>

namespace harbek {
namespace {

constexpr double kLeast = -99999.9, kMost = 99999999.9;

struct NumberField {
    TFloatEdit* TfrmEditRate::*box;
    const char* label;
    int decimals;
    double min, max;
    std::variant<double Rate::*, int Rate::*> value;
    const char* hint = "";
};

const NumberField kFields[] = {
    {&TfrmEditRate::edAvgRate, "Average Rate", 2, -9999.9, kMost, &Rate::AvgRate,
     "Rate used in trip generation calculations."},
    {&TfrmEditRate::edMinRate, "Minimum Rate", 2, kLeast, kMost, &Rate::RateMin},
    {&TfrmEditRate::edMaxRate, "Maximum Rate", 2, kLeast, kMost, &Rate::RateMax},
    {&TfrmEditRate::edStudies, "Number Of Studies", 0, -100000, kMost, &Rate::NoOfStudies},
    {&TfrmEditRate::edStdDev, "Std. Deviation", 2, kLeast, kMost, &Rate::StdDev},
    {&TfrmEditRate::edAvgSize, "Average Size", 0, -100000, kMost, &Rate::AvgSize},
    {&TfrmEditRate::edDistIn, "Distribution In", 0, 0, 100, &Rate::DistIn,
     "Percent of trips entering land use for this time period."},
    {&TfrmEditRate::edDistOut, "Distribution Out", 0, 0, 100, &Rate::DistOut,
     "Percent of trips exiting land use during this time period."},
    {&TfrmEditRate::edXmin, "Chart Domain (Min)", 2, kLeast, kMost, &Rate::XMin},
    {&TfrmEditRate::edXmax, "Chart Domain (Max)", 2, kLeast, kMost, &Rate::Xmax},
    {&TfrmEditRate::edTmin, "Chart Range (Min)", 1, kLeast, kMost, &Rate::TMin},
    {&TfrmEditRate::edTmax, "Chart Range (Max)", 1, kLeast, kMost, &Rate::TMax},
    {&TfrmEditRate::edCoeff, "Coefficient", 3, kLeast, 99999.9, &Rate::Coefficient},
    {&TfrmEditRate::edInter, "Y-Intercept", 3, kLeast, 99999.9, &Rate::Intercept},
    {&TfrmEditRate::edR2, "R2", 2, kLeast, kMost, &Rate::R2}};

} // namespace

// ---- what both editors share ----

CustomRateForm::CustomRateForm(QWidget* owner, TdmData& module, Id landUse, const std::string& name,
                               const QString& title)
    : TBaseForm(owner, module, name, title), FLandUseID(landUse) {
    cbDOW->Fill(dmData.DoCreateDowList());
    cbPeriod->Fill(Headed({kWholeDay, kDailyName}, dmData.DoCreatePeriodList()), kWholeDay);
    cbVersion->Fill(dmData.DoCreateVersionList(), kUserVersion);
    cbPeriod->setToolTip(
        "Selecting \"Average Daily Trips\" or leaving blank indicates average daily traffic.");
    cbVersion->setToolTip("Custom data source group.");
    for (NameBox* list : {cbDOW, cbPeriod, cbVersion}) {
        list->setMaxVisibleItems(12);
        On(list, &QComboBox::activated, [this] { Modified(); });
    }
    btnVerSource =
        Button("...", "Select to create or modify custom data version source groups.", [this] {
            TfrmVerSource sources(this, dmData);
            sources.exec();
            const Id before = cbVersion->Chosen();
            cbVersion->Fill(dmData.DoCreateVersionList(),
                            sources.FSelectedVersion != 0 ? sources.FSelectedVersion : before);
            if (cbVersion->Chosen() != before) Modified();
        });
    btnVerSource->setFixedWidth(36);
}

QFormLayout* CustomRateForm::FilingRows() {
    auto* rows = new QFormLayout;
    rows->addRow("Day of Week", cbDOW);
    rows->addRow("Period", cbPeriod);
    rows->addRow("Data Version Source", InRow({cbVersion, btnVerSource}));
    return rows;
}

QHBoxLayout* CustomRateForm::ClosingRow(const QString& saveCaption) {
    btnCreate = Button(saveCaption, "Select to save current rate settings.",
                       [this] { modified = !SaveRate(); });
    btnCreate->setEnabled(CanSave());
    QHBoxLayout* row = InRow({btnCreate, nullptr, OkCancelButtons("", "&Close")});
    cancelButton->setToolTip("Close this screen, does not save current rate.");
    return row;
}

TFloatEdit* CustomRateForm::NumberBox(int decimals, double min, double max, double value) {
    auto* box = new TFloatEdit(decimals, min, max);
    box->SetValue(value);
    On(box, &QLineEdit::textChanged, [this] { Modified(); });
    return box;
}

void CustomRateForm::Modified() {
    modified = true;
    if (btnCreate) btnCreate->setEnabled(CanSave());
}

bool CustomRateForm::MayChange(int64_t otherLandUses) {
    return otherLandUses == 0 ||
           ConfirmLoss("Other land uses with this rate: " + std::to_string(otherLandUses) +
                       ". Their trips change, too. Go on?\n\"No\" lets you choose another data "
                       "version source.");
}

void CustomRateForm::reject() {
    if (modified &&
        Confirm("Modifications have been made to this rate, do you want to save the rate as you "
                "leave?") &&
        !SaveRate())
        return;
    TBaseForm::reject();
}

// ---- the trip rate ----

TfrmEditRate::TfrmEditRate(QWidget* owner, TdmData& module, Id landUse, const Rate& start)
    : CustomRateForm(owner, module, landUse, "frmEditRate", "Create Custom Rate"),
      rgType(new QButtonGroup(this)), rate(start) {
    if (!cbDOW->Select(rate.DOWID)) cbDOW->setCurrentIndex(0);
    cbPeriod->Select(rate.PeriodID);
    cbVersion->Fill(dmData.DoCreateVersionList(), rate.VersionID);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(Heading(Shown(dmData.DoGetTitleName(rate.TitleID))));
    rows->addWidget(PlainLabel(Shown(dmData.DoGetUnitName(rate.UnitID))));
    rows->addLayout(FilingRows());
    rows->addLayout(FigureRows());
    rows->addWidget(EquationTypes());
    rows->addStretch();
    rows->addLayout(ClosingRow("Create / Update Rate"));
    for (const auto& [own, other] : {std::pair{edDistIn, edDistOut}, {edDistOut, edDistIn}})
        On(own->OnExit, [own, other] { other->SetValue(100 - Round(own->GetValue())); });
    On(edAvgRate, &QLineEdit::textChanged, [this] { averageTyped = true; });
    for (TFloatEdit* box : {edCoeff, edInter})
        On(box, &QLineEdit::textChanged, [this] { equationTyped = true; });
    On(rgType, &QButtonGroup::idToggled, [this] { equationTyped = true; });
}

QLayout* TfrmEditRate::FigureRows() {
    constexpr int kRows = 8;
    auto* grid = new QGridLayout;
    for (int i = 0; const NumberField& field : kFields) {
        const double value = std::visit(
            [this](auto member) { return static_cast<double>(rate.*member); }, field.value);
        TFloatEdit* box = this->*field.box = NumberBox(field.decimals, field.min, field.max, value);
        box->setToolTip(field.hint);
        grid->addWidget(new QLabel(field.label), i % kRows, i / kRows * 3);
        grid->addWidget(box, i % kRows, i / kRows * 3 + 1);
        ++i;
    }
    // in line with the lists above
    grid->setColumnMinimumWidth(0, fontMetrics().horizontalAdvance("Data Version Source"));
    grid->setColumnMinimumWidth(2, 8);
    return grid;
}

QWidget* TfrmEditRate::EquationTypes() {
    auto* group = new QGroupBox("Equation Type");
    auto* row = new QHBoxLayout(group);
    for (const auto& [id, name] : {Named{kLinear, "LIN"}, Named{kLogarithmic, "LOG"}}) {
        auto* choice = new QRadioButton(Shown(name));
        choice->setChecked(id == rate.EqTypeID);
        rgType->addButton(choice, static_cast<int>(id));
        row->addWidget(choice);
    }
    On(rgType, &QButtonGroup::idToggled, [this] { Modified(); });
    return group;
}

Rate TfrmEditRate::Entered() const {
    Rate entered = rate;
    entered.DOWID = cbDOW->Chosen();
    entered.PeriodID = cbPeriod->Chosen();
    entered.VersionID = cbVersion->Chosen();
    entered.EqTypeID = std::max(rgType->checkedId(), 0);
    for (const NumberField& field : kFields) {
        const double value = (this->*field.box)->GetValue();
        if (const auto* whole = std::get_if<int Rate::*>(&field.value))
            entered.** whole = Round(value);
        else
            entered.*std::get<double Rate::*>(field.value) = value;
    }
    return entered;
}

bool TfrmEditRate::SaveRate() {
    // closing by key or by the frame does not leave it
    for (TFloatEdit* share : {edDistIn, edDistOut})
        if (share == focusWidget()) share->OnExit.Fire();
    const Rate before = std::exchange(rate, Entered());
    // An equation that is typed alone counts. The average beside it came along from another rate,
    // unless this one is stored with it.
    if (!averageTyped && (equationTyped || before.AvgRate == 0) && rate.HasEquation() &&
        !dmData.Int("SELECT 1 FROM Rate WHERE RateID = ? AND abs(AvgRate - ?) < 0.01",
                    dmData.FindCustomRate(rate), rate.AvgRate))
        rate.AvgRate = 0;
    if (rate.DistIn + rate.DistOut != 100) {
        Inform("Enter the percentages of the trips that go in and out. Together they are 100.");
        return false;
    }
    if (equationTyped && rate.Coefficient != 0 && rate.EqTypeID == 0) {
        Inform("Choose the type of the equation, LIN or LOG, or enter 0 as its coefficient.");
        return false;
    }
    if (!MayChange(dmData.OthersChangedBy(rate, FLandUseID))) return false;
    const Id id = dmData.DoUpdateCustomRate(rate);
    if (id <= 0) return false;
    saved.push_back(id);
    averageLast = !equationTyped && (averageTyped || averageLast);
    onlyAverage[id] = averageLast;
    averageTyped = equationTyped = false;
    Inform("Custom rate has been created or updated to current settings.");
    return true;
}

} // namespace harbek

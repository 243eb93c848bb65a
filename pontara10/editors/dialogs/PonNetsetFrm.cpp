#include "PonNetsetFrm.h"
#include "NetworkDefaults.h"
#include "NumberInput.h"
#include "NumberTexts.h"
#include "PonLoadDefaultsFrm.h"
#include "PonNetworkSUnit.h"
#include "RangeEdit.h"
#include "SettingsEdit.h"
#include "StoredText.h"
#include "TypingPlace.h"
#include "WaitCursor.h"
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QMetaProperty>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>

namespace {

constexpr int kNumberWidth = 80;

// By value: the doubles lie unaligned.
struct EmissionFactor {
    const char *name, *caption;
    double (*get)(const TSNetwork&);
    void (*set)(TSNetwork&, double);
};
#define FACTOR(field)                                                                              \
    [](const TSNetwork& net) { return net.field; },                                                \
        [](TSNetwork& net, double value) { net.field = value; }
constexpr EmissionFactor kEmissionFactors[] = {
    {"edtImperialCO", "CO (g/gal)", FACTOR(mEmissionsImperialCO)},
    {"edtImperialNOX", "NOx (g/gal)", FACTOR(mEmissionsImperialNOX)},
    {"edtImperialVOC", "VOC (g/gal)", FACTOR(mEmissionsImperialVOC)},
    {"edtMetricCO", "CO (g/l)", FACTOR(mEmissionsMetricCO)},
    {"edtMetricNOX", "NOx (g/l)", FACTOR(mEmissionsMetricNOX)},
    {"edtMetricVOC", "VOC (g/l)", FACTOR(mEmissionsMetricVOC)},
};
#undef FACTOR
constexpr int kFactorsPerUnit = 3, kFactorDecimals = 9;
constexpr double kLargestFactor = 9999.99;

QString ShownFactor(double factor) {
    return QString::number(factor, 'g', 12);
}

const char* PageOf(eChildWindow sheet) {
    switch (sheet) {
    case cwLane: return "Lanes";
    case cwVolume: return "Volumes";
    case cwTiming: return "Timings";
    case cwPhase: return "Phases";
    default: return "Simulation";
    }
}

} // namespace

int TNetSettings::Control::Value() const {
    switch (setting.kind) {
    case DefaultKind::Number: return static_cast<TRangeEdit*>(widget)->OutputValue();
    case DefaultKind::Check: return static_cast<QCheckBox*>(widget)->isChecked();
    default: return static_cast<QComboBox*>(widget)->currentIndex();
    }
}

QVariant TNetSettings::Control::Entry() const {
    return widget->metaObject()->userProperty().read(widget);
}

void TNetSettings::Control::SetValue(int value) const {
    switch (setting.kind) {
    case DefaultKind::Number: return static_cast<TRangeEdit*>(widget)->SetValue(value);
    case DefaultKind::Check: return static_cast<QCheckBox*>(widget)->setChecked(value != 0);
    default: return static_cast<QComboBox*>(widget)->setCurrentIndex(value);
    }
}

// ---- layout ----

TNetSettings::TNetSettings(QWidget* owner, TSNetwork& network)
    : SuiteDialog(owner, "Network Settings"), Pages(new QTabWidget),
      ZoneRad(new QRadioButton("&Zone")), NetRad(new QRadioButton("Entire &Network")),
      ZoneList(new QComboBox), FNetwork(network) {
    for (const DefaultsPage& page : NetworkDefaultPages())
        Pages->addTab(BuildPage(page), page.caption);
    Pages->addTab(BuildEmissions(), "Emissions");
    Pages->setUsesScrollButtons(false);

    auto* buttons = new QHBoxLayout;
    buttons->addWidget(CommandButton("Defaults", "Load the defaults from a file", [this] {
        if (TLoadDefaultsDlg(this).Show(FNetwork)) LoadSettings();
    }));
    buttons->addWidget(OkCancelButtons("&OK", "&Close"), 1);
    auto* all = new QVBoxLayout(this);
    all->addWidget(Pages, 1);
    all->addWidget(BuildScope());
    all->addLayout(buttons);
    LoadSettings();
}

QWidget* TNetSettings::BuildControl(const NetworkDefault& setting) {
    if (setting.kind == DefaultKind::Check) return new QCheckBox(ShownText(setting.caption));
    if (setting.kind == DefaultKind::List) {
        auto* list = new QComboBox;
        list->setMinimumWidth(kNumberWidth);
        for (const std::string& choice : setting.choices) list->addItem(ShownText(choice));
        return list;
    }
    const TRowInfo number =
        SheetRow{.decimals = setting.decimals, .limits = setting.limits, .metric = setting.metric}
            .Info(FNetwork.mIsMetric);
    auto* edit = new TRangeEdit;
    edit->SetRange(number.lMin, number.lMax);
    edit->SetDecimal(number.nDecimals);
    edit->setAlignment(Qt::AlignRight);
    edit->setFixedWidth(kNumberWidth);
    edit->setMaxLength(12);
    edit->setToolTip(ShownText(setting.tip.empty()
                                   ? FixedToStr(number.lMin, number.nDecimals) + " to " +
                                         FixedToStr(number.lMax, number.nDecimals)
                                   : setting.tip));
    return edit;
}

QWidget* TNetSettings::BuildPage(const DefaultsPage& page) {
    auto* sheet = new QWidget;
    auto* grid = new QGridLayout(sheet);
    int row = 0;
    for (const NetworkDefault& setting : page.settings) {
        const Control control{setting, BuildControl(setting)};
        controls.push_back(control);
        control.widget->setObjectName(setting.name);
        auto* line = new QHBoxLayout;
        if (setting.kind != DefaultKind::Check) {
            const bool metric = FNetwork.mIsMetric && !setting.metric.label.empty();
            line->addWidget(
                new QLabel(ShownText(metric ? setting.metric.label : setting.caption).trimmed()),
                1);
        }
        line->addWidget(control.widget);
        grid->addLayout(line, row, 0);
        QPushButton* button =
            CommandButton("Set All", "Give this value to everything within the scope below",
                          [=, this] { SetAll(control); });
        button->setObjectName(QString(setting.name) + "SetAll");
        grid->setRowMinimumHeight(row, button->sizeHint().height());
        grid->setColumnMinimumWidth(1, button->sizeHint().width());
        if (setting.setAll)
            grid->addWidget(button, row, 1);
        else
            delete button;
        ++row;
    }
    grid->setColumnStretch(0, 1);
    grid->setRowStretch(row, 1);
    return sheet;
}

QWidget* TNetSettings::BuildEmissions() {
    auto* sheet = new QWidget;
    auto* groups = new QVBoxLayout(sheet);
    QFormLayout* form = nullptr;
    for (const EmissionFactor& factor : kEmissionFactors) {
        if (emissions.size() % kFactorsPerUnit == 0) {
            auto* group = new QGroupBox(emissions.empty() ? "Imperial Factors" : "Metric Factors");
            form = new QFormLayout(group);
            groups->addWidget(group);
        }
        auto* edit = emissions.emplace_back(new QLineEdit);
        edit->setObjectName(factor.name);
        edit->setAlignment(Qt::AlignRight);
        edit->setFixedWidth(kNumberWidth);
        KeepNumberIn(*edit, kFactorDecimals, 0, kLargestFactor);
        auto* label = new QLabel(factor.caption);
        label->setMinimumWidth(kNumberWidth + 20);
        form->addRow(label, edit);
    }
    groups->addStretch();
    return sheet;
}

QWidget* TNetSettings::BuildScope() {
    auto* group = new QGroupBox("Set All &Scope");
    auto* row = new QHBoxLayout(group);
    row->addWidget(ZoneRad);
    row->addWidget(ZoneList, 1);
    row->addSpacing(16);
    row->addWidget(NetRad, 1);
    for (const std::string& zone : FNetwork.ListZones()) ZoneList->addItem(ShownText(zone));
    ZoneList->model()->sort(0);
    LetTypeChoice(*ZoneList);
    ZoneList->setCurrentText(ShownText(FNetwork.mNetworkCurZone.str()));
    (ZoneList->currentText().isEmpty() ? NetRad : ZoneRad)->setChecked(true);
    connect(ZoneList, &QComboBox::currentTextChanged, this, [this] { ZoneRad->setChecked(true); });
    return group;
}

// ---- reading and writing ----

void TNetSettings::LoadSettings() {
    for (Control& control : controls) {
        control.SetValue(control.setting.field.get(FNetwork));
        control.shown = control.Entry();
    }
    for (std::size_t i = 0; i < emissions.size(); ++i)
        emissions[i]->setText(ShownFactor(kEmissionFactors[i].get(FNetwork)));
}

// What is shown may be rounded: only what the user has changed is stored.
void TNetSettings::StoreSettings() {
    for (const Control& control : controls)
        if (control.Entry() != control.shown) control.setting.field.set(FNetwork, control.Value());
    for (std::size_t i = 0; i < emissions.size(); ++i) {
        const EmissionFactor& factor = kEmissionFactors[i];
        if (emissions[i]->text() != ShownFactor(factor.get(FNetwork)))
            factor.set(FNetwork, emissions[i]->text().toDouble());
    }
    ApplyScope();
}

std::string TNetSettings::ApplyScope() {
    const std::string zone = ZoneRad->isChecked() ? StoredText(ZoneList->currentText()) : "";
    FNetwork.RememberZones(zone);
    return ZoneRad->isChecked() ? zone : "%any%";
}

void TNetSettings::SetAll(const Control& control) {
    if (!EntriesStand()) return;
    const WaitCursor wait;
    const int value = control.Value();
    control.setting.field.set(FNetwork, value);
    FNetwork.AddToNetworkCurChanges(NET_CHANGED_NET_SETTINGS);
    const int changed = control.setting.setAll(FNetwork, value, ApplyScope());
    told = "Set All: " + std::to_string(changed) +
           (changed == 1 ? " intersection changed." : " intersections changed.");
    FNetwork.Host().Status(told);
}

void TNetSettings::Show(eChildWindow inFront) {
    for (int page = 0; page < Pages->count(); ++page)
        if (Pages->tabText(page) == PageOf(inFront)) Pages->setCurrentIndex(page);
    told.clear();
    FNetwork.Autosave();
    {
        const SettingsEdit edit(FNetwork);
        if (exec() == Accepted) StoreSettings();
    }
    if (!told.empty()) FNetwork.Host().Status(told); // the recalculation has written over it
}

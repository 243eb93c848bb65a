#include "PonScenarioFrm.h"
#include "ClockTimes.h"
#include "DateEdit.h"
#include "Dates.h"
#include "SettingsEdit.h"
#include "StoredText.h"
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

constexpr int kNotSet = -1, kLongestPlanId = 15;

QLineEdit* Box(const char* hint, int width) {
    auto* box = new QLineEdit;
    box->setToolTip(hint);
    box->setMinimumWidth(width);
    return box;
}

} // namespace

TScenarioWnd::TScenarioWnd(QWidget* owner)
    : SuiteDialog(owner), description(Box("Name of city or area modeled. (%description%)", 380)),
      date(
          Box("Date volume data was collected, or date of future traffic projection. (%data_date%)",
              110)),
      time(
          Box("Time volume data was collected, or time of future traffic projection. (%data_time%)",
              110)),
      planId(Box("Name of timing plan, such as AMPEAK.  (%PlanID%)", 110)),
      analyst(Box("Name of person or organization performing analysis.  (%Analyzer%)", 380)),
      alternative(Box(
          "For multiple design alternatives such as \"Build\" and \"No Build\".  (%Alternative%)",
          380)) {
    setWindowTitle("Scenario Manager");
    planId->setMaxLength(kLongestPlanId);
    KeepDateIn(*date);
    KeepTimeIn(*time, MinutesToTimeStr);
    auto* when = new QHBoxLayout;
    when->addWidget(date);
    auto* timeLabel = new QLabel("Time:");
    timeLabel->setBuddy(time);
    when->addWidget(timeLabel);
    when->addWidget(time);
    when->addStretch(1);

    auto* rows = new QVBoxLayout(this);
    auto* form = new QFormLayout;
    form->setVerticalSpacing(8);
    form->addRow("&Description: ", description);
    form->addRow("Data Date:", when);
    form->addRow("Timing Plan ID:", planId);
    form->addRow("Analyst:", analyst);
    form->addRow("Alternative:", alternative);
    form->setFieldGrowthPolicy(QFormLayout::FieldsStayAtSizeHint);
    rows->addLayout(form);

    auto* buttons = OkCancelButtons();
    rows->addWidget(buttons);
}

void TScenarioWnd::Show(TCNetwork& network) {
    Fill(network);
    if (exec() == QDialog::Accepted) Store(network);
}

void TScenarioWnd::Fill(const TCNetwork& network) {
    description->setText(ShownText(network.FileDesc));
    date->setText(ShownText(
        DateToDisplayText(false, network.dataDateDisp == kNotSet ? Now() : network.dataDateDisp)));
    time->setText(
        network.dataTimeDisp == kNotSet ? "" : ShownText(MinutesToTimeStr(network.dataTimeDisp)));
    planId->setText(ShownText(network.dataTiming.str()));
    analyst->setText(ShownText(network.analyst));
    alternative->setText(ShownText(network.altern));
    for (const QLineEdit* box : {description, date, time, planId, analyst, alternative})
        shown[box] = box->text();
}

bool TScenarioWnd::IsEdited(const QLineEdit* box) const {
    return box->text() != shown.at(box);
}

void TScenarioWnd::Store(TCNetwork& network) const {
    const SettingsEdit edit(network);
    if (IsEdited(description)) network.FileDesc = StoredText(description->text());
    if (IsEdited(date) || network.dataDateDisp == kNotSet) // then today's is shown, and taken
        network.dataDate = network.dataDateDisp =
            static_cast<int32_t>(TextToDate(StoredText(date->text())));
    if (IsEdited(time)) {
        network.dataTimeDisp = StrToMinutes(StoredText(time->text()));
        if (network.dataTimeDisp >= 0) network.dataTime = network.dataTimeDisp;
    }
    if (IsEdited(planId)) network.dataTiming = StoredText(planId->text());
    if (IsEdited(analyst)) network.analyst = StoredText(analyst->text());
    if (IsEdited(alternative)) network.altern = StoredText(alternative->text());
}

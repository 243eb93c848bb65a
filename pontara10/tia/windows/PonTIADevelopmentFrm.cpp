#include "PonTIADevelopmentFrm.h"
#include "CommonExceptionsUnit.h"
#include "PictureStore.h"
#include "Prompts.h"
#include "TIAPane.h"
#include <QFormLayout>
#include <QKeyEvent>

namespace {

using Form = TfrmTIADeveloment;

constexpr struct {
    const char *label, *hint;
    QLineEdit* Form::*edit;
    std::string TDevelopment::*text;
    int length = 50;
} kTexts[] = {
    {"Development Name", "Enter development name  (Required)", &Form::edtDev, &TDevelopment::Name},
    {"Description", "Enter development description", &Form::edtDesc, &TDevelopment::Desc, 500},
    {"Owner", "Enter development owner", &Form::edtOwner, &TDevelopment::Owner},
    {"Designer", "Enter development designer", &Form::edtDesigner, &TDevelopment::Designer},
    {"Engineer", "Enter development engineer", &Form::edtEngineer, &TDevelopment::Engineer},
    {"Builder", "Enter development builder", &Form::edtBuilder, &TDevelopment::Builder},
    {"Analyst", "Enter development analyst", &Form::edtAnalyst, &TDevelopment::Analyst}};

constexpr struct {
    const char *label, *hint;
    DateEdit* Form::*picker;
    TDateTime TDevelopment::*date;
} kDates[] = {
    {"Analysis Date", "Enter development analysis date", &Form::dtpADate, &TDevelopment::ADate},
    {"Open Date", "Enter development open date", &Form::dtpODate, &TDevelopment::ODate}};

const QDate kDayZero(1899, 12, 30);

void Refuse(const char* why) {
    Prompts().Message({why, mtError});
}

} // namespace

TfrmTIADeveloment::TfrmTIADeveloment(QWidget* AOwner, TdmTIADevelopment& developments,
                                     int aDefaultDevID)
    : SuiteDialog(AOwner, "Manage Developments"), dmTIADevelopment(developments) {
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(BuildBar());
    rows->addWidget(inputs = BuildInputs());
    rows->addStretch();
    resize(600, 0);
    DoFillDevelopmentCombo(aDefaultDevID > 0 ? aDefaultDevID : -1);
    DoRefreshEditState();
}

QLayout* TfrmTIADeveloment::BuildBar() {
    auto* bar = new QHBoxLayout;
    bar->addWidget(cboDevelopment = new QComboBox, 1);
    cboDevelopment->setMinimumWidth(199);
    cboDevelopment->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    connect(cboDevelopment, &QComboBox::activated, this,
            [this] { Guarded([this] { cboDevelopmentChange(); }); });
    const auto add = [&](const char* caption, const char* picture, std::function<void()> click) {
        QPushButton* button = CommandButton(caption, caption, [this, click = std::move(click)] {
            Guarded(click);
            DoRefreshEditState();
        });
        button->setIcon(Picture(picture));
        bar->addWidget(button);
        return button;
    };
    btnNew = add("New", "new", [this] { btnNewClick(); });
    btnEdit = add("Edit", "edit", [this] { btnEditClick(); });
    btnCancel = add("Cancel", "close", [this] { btnCancelClick(); });
    btnSave = add("Save", "save", [this] { btnSaveClick(); });
    btnDelete = add("Delete", "delete", [this] { btnDeleteClick(); });
    btnDone = add("Done", "done", [this] { accept(); });
    return bar;
}

QWidget* TfrmTIADeveloment::BuildInputs() {
    auto* panel = new QWidget;
    KeepLegibleWhenDisabled(*panel);
    auto* form = new QFormLayout(panel);
    form->setContentsMargins(0, 0, 0, 0);
    form->setLabelAlignment(Qt::AlignRight);
    for (const auto& input : kTexts) {
        QLineEdit* edit = this->*input.edit = new QLineEdit;
        edit->setMaxLength(input.length);
        edit->setToolTip(input.hint);
        form->addRow(input.label, edit);
    }
    for (const auto& input : kDates) {
        DateEdit* picker = this->*input.picker = new DateEdit;
        picker->setCalendarPopup(true);
        picker->setDisplayFormat(QLocale().dateFormat(QLocale::LongFormat));
        picker->setToolTip(input.hint);
        form->addRow(input.label, picker);
    }
    return panel;
}

void TfrmTIADeveloment::ShowDevelopment(const TDevelopment& development) {
    for (const auto& input : kTexts) {
        (this->*input.edit)->setText(QString::fromStdString(development.*input.text));
        (this->*input.edit)->home(false);
    }
    for (const auto& input : kDates) {
        const TDateTime date = development.*input.date;
        (this->*input.picker)
            ->setDate(date == 0 ? QDate::currentDate()
                                : kDayZero.addDays(static_cast<qint64>(date)));
    }
}

void TfrmTIADeveloment::DoRefreshEditState() {
    const bool editing = FEditState != esReadOnly,
               any = dmTIADevelopment.DevelopmentRecordCount() > 0;
    for (QPushButton* button : {btnNew, btnEdit, btnCancel, btnSave, btnDelete, btnDone})
        button->hide(); // never all at once
    for (QPushButton* button : {btnNew, btnDone}) button->setVisible(!editing);
    for (QPushButton* button : {btnEdit, btnDelete}) button->setVisible(!editing && any);
    for (QPushButton* button : {btnSave, btnCancel}) button->setVisible(editing);
    inputs->setEnabled(editing);
    if (editing)
        edtDev->setFocus();
    else
        (any ? btnDone : btnNew)->setFocus();
}

void TfrmTIADeveloment::DoFillDevelopmentCombo(int aDevID) {
    cboDevelopment->clear();
    for (const TDevelopment& development : dmTIADevelopment.Developments())
        cboDevelopment->addItem(QString::fromStdString(development.Name), development.ID);
    if (aDevID != -1) cboDevelopment->setCurrentIndex(cboDevelopment->findData(aDevID));
    cboDevelopmentChange();
}

void TfrmTIADeveloment::cboDevelopmentChange() {
    dmTIADevelopment.DoDevelopmentsLoadFromDB(SelectedDevID());
    ShowDevelopment(dmTIADevelopment.FCurrentDevelopment);
}

void TfrmTIADeveloment::btnNewClick() {
    FEditState = esNew;
    ShowDevelopment({});
}

void TfrmTIADeveloment::btnEditClick() {
    FEditState = esEdit;
}

void TfrmTIADeveloment::btnCancelClick() {
    FEditState = esReadOnly;
    ShowDevelopment(dmTIADevelopment.FCurrentDevelopment);
}

void TfrmTIADeveloment::btnSaveClick() {
    const int namesake = cboDevelopment->findText(edtDev->text(), Qt::MatchFixedString);
    if (namesake >= 0 && (FEditState == esNew || namesake != cboDevelopment->currentIndex()))
        return Refuse("You already have a development with this name.");
    if (edtDev->text().trimmed().isEmpty()) return Refuse("Development Name cannot be blank.");

    TDevelopment development =
        FEditState == esNew ? TDevelopment() : dmTIADevelopment.FCurrentDevelopment;
    for (const auto& input : kTexts)
        development.*input.text = (this->*input.edit)->text().toStdString();
    for (const auto& input : kDates)
        development.*input.date =
            static_cast<TDateTime>(kDayZero.daysTo((this->*input.picker)->date()));
    if (FEditState == esNew)
        dmTIADevelopment.DoDevelopmentInsert(development);
    else
        dmTIADevelopment.DoDevelopmentUpdate(development);
    FEditState = esReadOnly;
    DoFillDevelopmentCombo(dmTIADevelopment.FCurrentDevelopment.ID);
}

void TfrmTIADeveloment::btnDeleteClick() {
    if (Prompts().Message({"Are you sure you want to delete this development?", mtWarning,
                           mbYes | mbCancel}) != mrYes)
        return;
    dmTIADevelopment.DoDevelopmentDelete(dmTIADevelopment.FCurrentDevelopment);
    DoFillDevelopmentCombo(-1);
}

// While a development is being typed, Enter saves it and Escape drops the typing, not the window.
void TfrmTIADeveloment::keyPressEvent(QKeyEvent* event) {
    const bool editing = FEditState != esReadOnly;
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        QPushButton* usual = editing ? btnSave : btnDone;
        auto* focused = qobject_cast<QPushButton*>(focusWidget());
        return (focused ? focused : usual)->click();
    }
    editing && event->key() == Qt::Key_Escape ? btnCancel->click()
                                              : SuiteDialog::keyPressEvent(event);
}

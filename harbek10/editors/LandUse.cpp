#include "LandUse.h"
#include "EditRate.h"
#include "EntryNotice.h"
#include "LuGridValues.h"
#include "Note.h"
#include "NumberInput.h"
#include "PictureStore.h"
#include "RateCharts.h"
#include "TypingPlace.h"
#include "ViewRate.h"
#include <QtWidgets>

namespace harbek {

TfrmLandUse::TfrmLandUse(QWidget* owner, TdmData& module, Id landUse)
    : TBaseForm(owner, module, "frmLandUse", "Land Use Properties"), FLandUseID(landUse) {
    MakeButtons();
    Arrange();
    LetTypeChoice(*cbITE);
    cbITE->Fill(dmData.DoGetIteList());
    cbCategory->Fill(dmData.DoGetCategoryList());
    edLUName->setToolTip("User defined name for land use. (50 character maximum)");

    On(cbITE, &QComboBox::activated, [this] { DoSetITE(); });
    On(cbITE->lineEdit(), &QLineEdit::editingFinished, [this] { DoSetITE(); });
    On(cbCategory, &QComboBox::activated, [this] { CategoryChosen(); });
    On(cbTitle, &QComboBox::activated, [this] { SetTitle(cbTitle->Chosen()); });
    On(cbUnits, &QComboBox::activated, [this] { SetUnit(cbUnits->Chosen()); });
    for (NameBox* list : {cbCategory, cbTitle, cbUnits}) list->installEventFilter(this);

    dbGrid->OnCellLook = RedWhenTicked;
    dbGrid->OnPost = [this](const SqlRow& row, const SqlColumn& column, const SqlValue& value) {
        PostCell(row, column.field, value);
    };
    dbGrid->SetColumns(RateGridColumns());
    dbGrid->SetQuery(
        [this] {
            return table
                       ? dmData.conSqlite.Query("SELECT * FROM " + table->name + " ORDER BY RecID")
                       : Rows();
        },
        "RateID");
    LoadLandUse();
    DoUpdateForm();
}

void TfrmLandUse::MakeButtons() {
    btnRates =
        Button("Get Rates", "List the rates of this title and unit.", [this] { DoGetRates(); });
    btnColumns = Button("Set Grid Columns", "Select columns to display in Rate grid.", [this] {
        if (TfrmLuGridValues(this, dmData).exec()) dbGrid->SetColumns(RateGridColumns());
    });
    btnStudy = Button("Studies Graph", "Compare the numbers of studies by unit.",
                      [this] { TfrmStudyChart(this, dmData, FTitleID).exec(); });
    btnChart = Button("Rate Graph", "Plot the selected rate and its equation.",
                      [this] { ShowRateGraph(); });
    btnCheck = Button("", "Select all rates listed.", [this] {
        dmData.DoSelectAllRates(*table);
        dbGrid->Reload();
    });
    btnUncheck = Button("", "Unselect all rates listed.", [this] {
        dmData.DoClearAllRates(*table);
        dbGrid->Reload();
    });
    btnCreate = Button("Create / Edit Rate", "Create a new custom rate.", [this] { EditRate(); });
    btnView = Button("View Rate", "View properties of selected rate.", [this] {
        if (const auto row = dbGrid->Current())
            TfrmViewRate(this, dmData, row->Int("RateID")).exec();
    });
    btnDelete =
        Button("Delete Rate", "Delete a custom rate from rate table.", [this] { DeleteRate(); });
    btnNote = Button("", "Edit Project Note", [this] {
        TfrmNote(this, dmData,
                 {dmData.FProject.CurrentAlt, dmData.FProject.CurrentPhase, FLandUseID})
            .exec();
    });
    btnCheck->setIcon(Picture("check-all"));
    btnUncheck->setIcon(Picture("check-none"));
    btnNote->setIcon(Picture("note"));
}

void TfrmLandUse::Arrange() {
    const std::pair<const char*, QWidget*> fields[] = {
        {"ITE", cbITE},     {"Category", cbCategory},    {"Title", cbTitle},
        {"Units", cbUnits}, {"Number of Units", edSize}, {"Specific Name", edLUName}};
    auto* top = new QGridLayout;
    for (int i = 0; const auto& [label, control] : fields) {
        top->addWidget(new QLabel(label), i / 3 * 2, i % 3);
        top->addWidget(control, i / 3 * 2 + 1, i % 3);
        top->setColumnStretch(i % 3, i % 3 == 2 ? 2 : 1);
        ++i;
    }
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(top);
    rows->addLayout(InRow({btnRates, nullptr, btnChart, btnStudy, btnColumns}));
    rows->addWidget(dbGrid, 1);
    rows->addWidget(new QLabel("Its pass-by trips: right-click it in the project's tree and choose "
                               "\"Edit Pass-By Values\"."));
    rows->addLayout(InRow({btnCheck, btnUncheck, btnCreate, btnView, btnDelete, btnNote, nullptr,
                           OkCancelButtons("Accept", "Cancel")}));
    setMinimumSize(std::max(600, rows->minimumSize().width()), 375);
    resize(1120, 520);
}

void TfrmLandUse::LoadLandUse() {
    btnNote->setEnabled(FLandUseID > 0);
    if (FLandUseID <= 0) return;
    if (const Rows stored = dmData.DoGetLandUseInformation(FLandUseID); !stored.empty()) {
        cbCategory->Select(stored.front().Int("CategoryID"));
        CategoryChosen();
        SetTitle(storedTitle = stored.front().Int("TitleID"));
        SetUnit(stored.front().Int("UnitID"));
        DoGetRates();
    }
    const double size = SqlRow::ToReal(
        dmData.Value("SELECT UnitSize FROM HarbekData_LandUse WHERE LandUseID = ?", FLandUseID));
    // Accept would round it unasked
    if (size != RoundTo(size, edSize->Digits())) edSize->SetDigits(2);
    edSize->SetValue(size);
    edLUName->setText(Shown(dmData.DoGetLandUseName(FLandUseID)));
}

// ---- category, title, unit ----

bool TfrmLandUse::eventFilter(QObject* watched, QEvent* event) {
    auto* list = qobject_cast<QComboBox*>(watched);
    const bool entered = event->type() == QEvent::FocusIn &&
                         static_cast<QFocusEvent*>(event)->reason() != Qt::ActiveWindowFocusReason;
    if (entered && list && list->currentIndex() < 0 && list->count() > 0) {
        list->setCurrentIndex(0);
        Q_EMIT list->activated(0);
    }
    return TBaseForm::eventFilter(watched, event);
}

void TfrmLandUse::DoSetITE() {
    const QString typed = cbITE->currentText();
    const NamedList titles = dmData.DoGetTitleFromIteCode(typed.toInt());
    if (titles.empty() && !typed.isEmpty()) TellRefused(*cbITE, typed);
    if (!titles.empty() && titles.front().id != FTitleID) {
        cbCategory->Select(
            dmData.DoGetCategoryFromTitle(titles.front().id, dmData.FProject.DataVersion));
        cbTitle->Fill(dmData.DoCreateTitleList(cbCategory->Chosen()));
        SetTitle(titles.front().id);
    }
    cbITE->Select(FTitleID);
}

void TfrmLandUse::CategoryChosen() {
    cbTitle->Fill(dmData.DoCreateTitleList(cbCategory->Chosen()));
    if (!cbTitle->Select(FTitleID)) SetTitle(0);
    DoUpdateForm();
}

void TfrmLandUse::SetTitle(Id title) {
    if (std::exchange(FTitleID, title) == title) return;
    cbITE->Select(title);
    cbTitle->Select(title);
    if (title > 0) edLUName->setText(Shown(dmData.DoFindTitleNickname(title)));
    cbUnits->Fill(dmData.DoCreateUnitsList(title));
    if (!cbUnits->Select(FUnitID)) FUnitID = 0;
    DoClearRates();
}

void TfrmLandUse::SetUnit(Id unit) {
    if (std::exchange(FUnitID, unit) == unit) return;
    cbUnits->Select(unit);
    // a unit with fewer decimals only hides them
    if (edSize->text() != ShownNumber(fullSize, edSize->Digits())) fullSize = edSize->GetValue();
    edSize->SetDigits(static_cast<int>(dmData.DoGetUnitPrecision(unit)));
    edSize->SetValue(fullSize);
    DoClearRates();
}

void TfrmLandUse::DoUpdateForm() {
    const bool chosen = FTitleID > 0 && FUnitID > 0, listed = chosen && !dbGrid->Rows().empty();
    cbTitle->setEnabled(cbCategory->currentIndex() >= 0);
    cbUnits->setEnabled(FTitleID > 0);
    btnStudy->setEnabled(FTitleID > 0);
    for (QWidget* control : QWidgetList{edSize, btnRates, btnCreate}) control->setEnabled(chosen);
    for (QPushButton* button : {btnChart, btnView, btnDelete, btnCheck, btnUncheck, okButton})
        button->setEnabled(listed);
    dbGrid->SetEmptyText(table ? "There are no rates for this title and unit yet. Enter your own "
                                 "with \"Create / Edit Rate\"."
                               : "");
}

// ---- the rate grid ----

void TfrmLandUse::DoClearRates() {
    dbGrid->PostEdit();
    table.reset();
    dbGrid->Reload();
    DoUpdateForm();
}

void TfrmLandUse::DoGetRates() {
    DoClearRates();
    table = dmData.DoMakeTmpTable(FTitleID, FUnitID);
    dmData.DoUpdateSelectedRates(FLandUseID, *table);
    dbGrid->Reload();
    DoUpdateForm();
}

void TfrmLandUse::RefetchRates() {
    const Rows before = dbGrid->Rows();
    const auto current = dbGrid->Current();
    DoGetRates();
    for (const SqlRow& row : before) // without an average the equation was no choice
        dmData.conSqlite.Run("UPDATE " + table->name +
                                 " SET Selected = ?, AdjFactor = ?, UseEquation = iif(?, ?, NOT "
                                 "AvgRate) AND HasEquation WHERE RateID = ?",
                             row["Selected"], row["AdjFactor"], row["AvgRate"], row["UseEquation"],
                             row["RateID"]);
    dbGrid->Reload();
    if (current) dbGrid->Locate((*current)["RateID"]);
}

void TfrmLandUse::PostCell(const SqlRow& row, const std::string& field, const SqlValue& value) {
    if (field == "UseEquation" && !row.Int("HasEquation") && SqlRow::ToInt(value)) return;
    dmData.conSqlite.Run("UPDATE " + table->name + " SET " + SqlName(field) +
                             " = ? WHERE RateID = ?",
                         value, row["RateID"]);
    if (field == "Selected" && SqlRow::ToInt(value))
        dmData.DoDeselectRatesWithSameTime(*table, row.Int("RateID"));
}

std::vector<RateChoice> TfrmLandUse::SelectedRates() const {
    std::vector<RateChoice> choices;
    for (const SqlRow& row : dbGrid->Rows())
        if (row.Int("Selected"))
            choices.push_back(
                {row.Int("RateID"), row.Real("AdjFactor"), row.Int("UseEquation") != 0});
    return choices;
}

void TfrmLandUse::EditRate() {
    const auto row = dbGrid->Current();
    const Rate blank{.TitleID = FTitleID,
                     .CategoryID = cbCategory->Chosen(),
                     .ICGroupID = dmData.CaptureGroupOfTitle(FTitleID),
                     .DOWID = kWeekday,
                     .UnitID = FUnitID,
                     .DistIn = 50,
                     .DistOut = 50};
    TfrmEditRate editor(this, dmData, FLandUseID, row ? RateOfRow(*row) : blank);
    editor.exec();
    RefetchRates();
    UseRates(editor);
}

static TimeSlot TimeOf(const Rate& rate) {
    return {rate.DOWID, rate.PeriodID};
}

void TfrmLandUse::UseRates(const TfrmEditRate& editor) {
    std::map<TimeSlot, SqlRow> chosen; // the former one, also where a new one behind it is ticked
    for (const SqlRow& row : dbGrid->Rows())
        if (row.Int("Selected")) chosen.emplace(TimeOf(RateOfRow(row)), row);
    for (const Id id : editor.saved) {
        dbGrid->Locate(id);
        const SqlRow row = dbGrid->Current().value();
        const auto former = chosen.find(TimeOf(RateOfRow(row)));
        if (former != chosen.end() && !dmData.DoIsITE(former->second.Int("VersionID"))) {
            PostCell(row, "AdjFactor", former->second["AdjFactor"]);
            if (!editor.onlyAverage.at(id) && row.Real("AvgRate") != 0 &&
                former->second.Real("AvgRate") != 0)
                PostCell(row, "UseEquation", former->second["UseEquation"]);
        }
        PostCell(row, "Selected", Id{1});
    }
    dbGrid->Reload();
}

void TfrmLandUse::DeleteRate() {
    const auto row = dbGrid->Current();
    if (!row) return Inform("No rate selected!");
    const Id rate = row->Int("RateID");
    if (dmData.DoGetRateVersionSTD(rate)) return Inform("ITE rates cannot be deleted.");
    if (dmData.DoIsRateUsed(rate)) {
        const SqlRow used = dmData.DoGetWhereRateUsed(rate);
        return Inform("This rate is currently used in " + used.Text("nProj") + " projects,\n\r" +
                      used.Text("nPhase") + " phases, and " + used.Text("nLU") +
                      (used.Int("nLU") < 2 ? " land use " : " land uses ") +
                      "and cannot be deleted.");
    }
    if (!Confirm("Deleting rate. Are you sure?")) return;
    dmData.DoDeleteRate(rate);
    RefetchRates();
    dbGrid->setFocus(); // the button is greyed out meanwhile, which leads on to "Cancel"
    if (!row->Int("Selected")) return;
    dmData.DoSelectAllRates(*table, TimeOf(RateOfRow(*row)));
    dbGrid->Reload();
}

void TfrmLandUse::ShowRateGraph() {
    const auto row = dbGrid->Current();
    if (!row)
        return Inform("A rate row must be selected in the rate grid and\n\rand a valid unit size "
                      "must be entered prior to\n\r"
                      "viewing the rate / equation graph.");
    TfrmChart(this, dmData, RateOfRow(*row), edSize->GetValue()).exec();
}

void TfrmLandUse::accept() {
    dbGrid->PostEdit();
    const std::vector<RateChoice> choices = SelectedRates();
    if (choices.empty())
        return Inform("At least one of the listed rates must be selected before\n\raccepting this "
                      "land use into the project. "
                      "If no rates are\n\rselected, you must hit Cancel to exit this screen.");
    for (const SqlRow& row : dbGrid->Rows())
        if (row.Int("Selected") && row.Int("DistIn") + row.Int("DistOut") == 0)
            return Inform("The rate for [" + row.Text("DOWName") + " " + row.Text("PeriodName") +
                          "] does not say how many of its trips go in and out, so they would be "
                          "missing in all totals. Enter its distribution with \"Create / Edit "
                          "Rate\", or take another rate.");
    const std::string name = edLUName->text().toStdString();
    Id id = FLandUseID;
    const bool stored = dmData.Attempt("", [&] {
        if (id > 0)
            dmData.DoUpdateLandUse(id, edSize->GetValue(), name);
        else if ((id = dmData.DoAddLandUse(dmData.FProject.CurrentPhase, name,
                                           edSize->GetValue())) < 0)
            return;
        if (FTitleID != storedTitle)
            dmData.DoCreateDefaultPassByValues(id, FTitleID, dmData.FProject.DataVersion);
        dmData.ChooseRates(id, choices);
    });
    if (!stored || id < 0) return;
    FLandUseID = id;
    TBaseForm::accept();
}

} // namespace harbek

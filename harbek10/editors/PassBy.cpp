#include "PassBy.h"
#include "Arithmetic.h"
#include <QtWidgets>

namespace harbek {

// More than any rate: what is out of range is refused with a word, and not changed without one.
static constexpr double kMostTyped = 99999999.9;

TfrmPassBy::TfrmPassBy(QWidget* owner, TdmData& module, Id landUse)
    : TBaseForm(owner, module, "frmPassBy", "Selected Pass-By Values"), FLandUseID(landUse),
      FTitleID(dmData.DoGetLUTitleID(landUse)) {
    btnCreate = Button("Edit/Create Custom Pass By Rate", "Enter a pass-by rate of your own.",
                       [this] { EditRate(); });
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(dbgPass);
    rows->addLayout(InRow({btnCreate, nullptr, OkCancelButtons("OK", "")}));
    setMinimumSize(500, 260);
    resize(900, 300);

    dbgPass->OnCellLook = RedWhenTicked;
    dbgPass->OnPost = [this](const SqlRow& row, const SqlColumn&, const SqlValue& ticked) {
        Use(row, SqlRow::ToInt(ticked) != 0);
    };
    dbgPass->SetEmptyText("There are no pass-by rates for this title yet.");
    dbgPass->SetColumns({Tick("Selected", "Use", 7), Words("VersionName", "Version", 17),
                         Words("DOWName", "Day of Week", 16), Words("PeriodName", "Period", 36),
                         Figure("Passby", "PassBy Value", 13), Figure("Studies", "Studies", 11)});
    dbgPass->SetQuery(
        [this] {
            return dmData.conSqlite.Query("SELECT * FROM " + table->name + " ORDER BY TmpID");
        },
        "PassByID");
    Fill(dmData.DoSelectLandUsePassBy(FLandUseID));
}

void TfrmPassBy::Fill(const Rows& ticked) {
    dmData.DoClearTempPassByTable(*table);
    dmData.DoPopulatePassByTable(FTitleID, dmData.FProject.DataVersion, *table);
    for (const SqlRow& row : ticked)
        dmData.conSqlite.Run("UPDATE " + table->name + " SET Selected = 1 WHERE PassByID = ?",
                             row[0]);
    dbgPass->Reload();
}

void TfrmPassBy::EditRate() {
    PassByRate start{FTitleID};
    if (const auto row = dbgPass->Current(); row && dbgPass->currentIndex().column() > 0)
        start = {FTitleID,
                 row->Int("VersionID"),
                 {row->Int("DOWID"), row->Int("PeriodID")},
                 row->Real("PassBy"),
                 Narrow<int>(row->Int("Studies"))};
    TfrmEditPassBy editor(this, dmData, FLandUseID, start);
    editor.exec();
    Fill(dmData.conSqlite.Query("SELECT PassByID FROM " + table->name + " WHERE Selected"));
    for (const Id rate : editor.saved) // for this land use
        if (dbgPass->Locate(rate)) Use(*dbgPass->Current(), true);
    dbgPass->Reload();
}

void TfrmPassBy::Use(const SqlRow& row, bool used) {
    dmData.conSqlite.Run("UPDATE " + table->name +
                             " SET Selected = (? AND PassByID = ?) WHERE DOWID = ? AND PeriodID IS "
                             "?",
                         used, row["PassByID"], row["DOWID"], row["PeriodID"]);
}

void TfrmPassBy::accept() {
    if (FLandUseID > 0)
        dmData.Transacted([this] {
            dmData.DoClearLandUsePassByValues(FLandUseID);
            dmData.DoSaveSelectedPassBy(FLandUseID, *table);
        });
    TBaseForm::accept();
}

TfrmEditPassBy::TfrmEditPassBy(QWidget* owner, TdmData& module, Id landUse, const PassByRate& start)
    : CustomRateForm(owner, module, landUse, "frmEditPassBy",
                     "Create / Modify Custom Pass By Rate"),
      edRate(NumberBox(2, 0, kMostTyped, start.PassBy)),
      edStudies(NumberBox(0, 0, kMostTyped, start.Studies)), FTitleID(start.TitleID) {
    cbDOW->Select(start.time.dow);
    cbPeriod->Select(start.time.period);
    cbVersion->Fill(dmData.DoCreateVersionList(), start.VersionID);
    QFormLayout* fields = FilingRows();
    fields->addRow("Pass By Rate (0.30 = 30 %)", edRate);
    fields->addRow("Studies", edStudies);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(Heading(Shown(dmData.DoGetTitleName(FTitleID))));
    rows->addLayout(fields);
    rows->addStretch();
    rows->addLayout(ClosingRow("Create Rate"));
    setMinimumSize(QSize(440, 260).expandedTo(rows->minimumSize()));
}

bool TfrmEditPassBy::CanSave() {
    return FTitleID > 0 && cbDOW->Chosen() != 0 && cbVersion->Chosen() != 0 &&
           edRate->Typed().value_or(0) >= 0.01;
}

bool TfrmEditPassBy::SaveRate() {
    if (!CanSave() || edRate->GetValue() > 1) {
        Inform("A pass by rate needs a day of week and a value from 0.01 to 1: 0.30 stands for 30 "
               "percent.");
        return false;
    }
    const PassByRate rate{FTitleID,
                          cbVersion->Chosen(),
                          {cbDOW->Chosen(), cbPeriod->Chosen()},
                          edRate->GetValue(),
                          Round(edStudies->GetValue())};
    if (!MayChange(dmData.OthersChangedBy(rate, FLandUseID))) return false;
    const Id existing = dmData.DoCheckForExistingPassByRate(rate);
    existing < 0 ? dmData.DoAddCustomPassByRate(rate)
                 : dmData.DoUpdateCustomPassByRate(existing, rate);
    saved.push_back(dmData.DoCheckForExistingPassByRate(rate));
    return true;
}

} // namespace harbek

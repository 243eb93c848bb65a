#include "DriveEdit.h"
#include <QtWidgets>

namespace harbek {
namespace {

constexpr int kWhole = 100, kEnterColumn = 1, kExitColumn = 2;

SqlColumn Percent(const char* field, const char* title) {
    SqlColumn column = Entry(field, title, 1, 0, 0, kWhole);
    column.summed = true;
    return column;
}

} // namespace

TfrmDriveEdit::TfrmDriveEdit(QWidget* owner, TdmData& module, Id alternative, Id phase,
                             TimeSlot time)
    : TBaseForm(owner, module, "frmDriveEdit", "Edit Enter/Exit Percentages"), FcurAlt(alternative),
      FcurPhs(phase) {
    btnRefresh =
        Button("Refresh Totals", "Refresh percentage totals.", [this] { dbgDrive->PostEdit(); });
    btnDefault =
        Button("Default", "Set driveways to default percentages.", [this] { ShareEqually(); });
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(new QLabel("Time Period"));
    rows->addWidget(cbTime);
    rows->addWidget(dbgDrive);
    rows->addLayout(InRow({btnRefresh, btnDefault, nullptr, OkCancelButtons("OK", "")}));
    setMinimumSize(400, 400);
    resize(460, 400);

    dbgDrive->OnPost = [this](const SqlRow& row, const SqlColumn& column, const SqlValue& typed) {
        const auto share = [&](const char* field) {
            return static_cast<int>(column.field == field ? SqlRow::ToInt(typed) : row.Int(field));
        };
        dmData.SetDrivewayShare(row.Int("DrivewayPctID"), share("PctIn"), share("PctOut"));
    };
    dbgDrive->OnFooterCell = [](const SqlColumn& column, double sum, QString& text,
                                SqlCellLook& look) {
        text = column.summed ? text + "%" : "Totals :";
        if (column.summed && sum != kWhole) look.ink = Qt::red;
    };
    dbgDrive->ShowFooter(true);
    dbgDrive->SetColumns({Words("DrivewayName", "Driveway Name", 3), Percent("PctIn", "% Enter"),
                          Percent("PctOut", "% Exit")});
    cbTime->Fill(dmData.DoSetupTimePeriodListAlt(FcurAlt), time);
    On(cbTime, &QComboBox::activated, [this] { BuildGrid(); });
    BuildGrid();
}

void TfrmDriveEdit::BuildGrid() {
    const TimeSlot time = cbTime->Chosen();
    if (cbTime->count() > 0) dmData.AddMissingDrivewayShares(FcurAlt, FcurPhs, time, kWhole);
    dbgDrive->SetQuery([this, time] { return dmData.qryDriveways(FcurAlt, FcurPhs, time, {}); },
                       "DrivewayID");
}

void TfrmDriveEdit::ShareEqually() {
    dbgDrive->PostEdit();
    for (std::size_t place = 0; const SqlRow& row : dbgDrive->Rows()) {
        const int share = TdmData::EqualShare(kWhole, place++, dbgDrive->Rows().size());
        dmData.SetDrivewayShare(row.Int("DrivewayPctID"), share, share);
    }
    dbgDrive->Reload();
}

void TfrmDriveEdit::accept() {
    dbgDrive->PostEdit();
    const bool whole =
        dbgDrive->Sum(kEnterColumn) == kWhole && dbgDrive->Sum(kExitColumn) == kWhole;
    if (whole || Confirm("The Enter/Exit percentages do not add up to 100%. Accept and exit?"))
        TBaseForm::accept();
}

} // namespace harbek

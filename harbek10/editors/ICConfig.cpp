#include "ICConfig.h"
#include "FloatEdit.h"
#include <QtWidgets>

namespace harbek {
namespace {

using Side = TdmData::CaptureSide;

constexpr double kGreatestRate = 0.99, kGreatestEntry = 9999999999;

QWidget* PageOf(const std::string& alternative, QWidget* content) {
    auto* page = new QWidget;
    auto* rows = new QVBoxLayout(page);
    rows->addWidget(PlainLabel(Shown("Current Alternative : " + alternative)));
    rows->addWidget(content);
    return page;
}

} // namespace

TfrmICConfig::TfrmICConfig(QWidget* owner, TdmData& module, Id alternative)
    : TBaseForm(owner, module, "frmICConfig", "Internal Capture Configuration"),
      pages(new QTabWidget), FCurrentAlt(alternative) {
    btnReset = Button("Reset Custom Rates", "Copy the NCHRP rates to the custom ones.", [this] {
        if (Confirm("Harbek will reset all custom internal capture rates to original values.   Are "
                    "you sure?"))
            dmData.DoResetInternalCaptureCustomRates();
        ShowRates();
    });
    btnClear = Button("Clear Custom Rates", "Set all custom rates to zero.", [this] {
        if (Confirm("Harbek will clear all custom internal capture rates.   Are you sure?"))
            dmData.DoClearInternalCaptureCustomRates();
        ShowRates();
    });
    cbICS->Fill(dmData.CaptureSources(), dmData.FProject.IcID);
    SetUpMatrix(*sgFrom, Side::Exiting);
    SetUpMatrix(*sgTo, Side::Entering);
    SetUpLists();
    pages->addTab(RatesPage(), "Internal Capture Rates");
    const std::string name = dmData.DoGetAlternativeName(FCurrentAlt);
    pages->addTab(PageOf(name, dbgProx), "Proximity");
    pages->addTab(PageOf(name, dbgOcc), "Vehicle Occupancy");
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(pages);
    rows->addWidget(OkCancelButtons("OK", ""));
    resize(700, 475);

    On(cbTime, &QComboBox::activated, [this] { ShowRates(); });
    On(cbICS, &QComboBox::activated, [this] {
        dmData.FProject.IcID = cbICS->Chosen();
        dmData.DoUpdateProjectInfo();
        ShowSource();
    });
    ShowSource();
    cbTime->setFocus();
}

QWidget* TfrmICConfig::RatesPage() {
    auto* matrices = new QGridLayout;
    for (int row = 0; const auto& [left, above, grid] :
                      {std::tuple{"FROM", "TO", sgFrom}, {"TO", "FROM", sgTo}}) {
        matrices->addWidget(Heading(above), row, 1, Qt::AlignHCenter);
        matrices->addWidget(Heading(left), row + 1, 0);
        matrices->addWidget(grid, row + 1, 1);
        row += 2;
    }
    auto* page = new QWidget;
    auto* rows = new QVBoxLayout(page);
    rows->addLayout(InRow(
        {new QLabel("Time"), cbTime, new QLabel("Source"), cbICS, nullptr, btnReset, btnClear}));
    rows->addLayout(matrices);
    rows->addStretch();
    cbTime->setMinimumWidth(120);
    return page;
}

void TfrmICConfig::SetUpMatrix(SqlGrid& grid, Side side) {
    std::vector columns{Words("Col0", "", 1)};
    std::map<std::string, Id> groupOfColumn;
    for (const Named& group : dmData.DoGetICGroupList()) {
        columns.push_back(Entry("Col" + std::to_string(columns.size()), Shown(group.name), 1, 2, 0,
                                kGreatestEntry));
        groupOfColumn[columns.back().field] = group.id;
    }
    grid.setSelectionBehavior(QAbstractItemView::SelectItems);
    grid.setSelectionMode(QAbstractItemView::NoSelection);
    grid.setEditTriggers(grid.editTriggers() | QAbstractItemView::CurrentChanged);
    grid.OnCellLook = [this](const SqlRow&, const SqlColumn&) {
        return SqlCellLook{.locked = dmData.FProject.IcID != kCustomSource};
    };
    grid.OnCellEditor = [](QWidget* parent, const SqlRow&, const SqlColumn&) {
        auto* edInPlace = new TFloatEdit(2, 0, kGreatestEntry, parent);
        edInPlace->setAlignment(Qt::AlignCenter);
        edInPlace->setStyleSheet("background:#cfe6f7");
        return edInPlace;
    };
    grid.OnPost = [this, side, groupOfColumn](const SqlRow& row, const SqlColumn& column,
                                              const SqlValue& value) {
        PostRate(side, row.Int("ICGroupID"), groupOfColumn.at(column.field), SqlRow::ToReal(value));
    };
    grid.SetColumns(columns);
    grid.SetQuery(
        [this, side] { return dmData.CaptureMatrix(dmData.FProject.IcID, cbTime->Chosen(), side); },
        "ICGroupID");
    grid.setFixedHeight(grid.HeightFor(static_cast<int>(groupOfColumn.size())));
}

void TfrmICConfig::PostRate(Side side, Id own, Id other, double value) {
    const GroupPair pair = side == Side::Exiting ? GroupPair{own, other} : GroupPair{other, own};
    CaptureRates rates = dmData.DoGetICRates(kCustomSource, cbTime->Chosen(), pair);
    (side == Side::Exiting ? rates.exit : rates.enter) = std::min(value, kGreatestRate);
    dmData.DoInsertCustomICRate(pair, cbTime->Chosen(), rates);
    if (value > kGreatestRate)
        Inform("The value entered was too large and has been reduced to 0.99. The acceptable range "
               "is from 0.00 to 0.99.");
}

void TfrmICConfig::SetUpLists() {
    dbgProx->OnPost = [this](const SqlRow& row, const SqlColumn&, const SqlValue& feet) {
        dmData.DoICConfigHandleProximityAfterPost(
            FCurrentAlt, {row.Int("SrcID"), row.Int("DestID")}, SqlRow::ToReal(feet));
    };
    dbgProx->SetColumns({Words("Name", "Group Connections", 45),
                         Entry("Distance", "Distance", 24, 0, 0, 9999999),
                         Figure("Factor", "Factor", 24)});
    dbgProx->SetQuery([this] { return dmData.qryProx(FCurrentAlt); }, "ID");

    SqlColumn persons = Entry("Occupancy", "Persons Per Vehicle", 1, 2, 0, 999);
    persons.text = [](const SqlRow& row) { return NumberText(row.Real("Occupancy")); };
    dbgOcc->OnPost = [this](const SqlRow& row, const SqlColumn&, const SqlValue& value) {
        dmData.DoICConfigHandleOccupancyAfterPost(FCurrentAlt, row.Int("ICGroupID"),
                                                  SqlRow::ToReal(value));
    };
    dbgOcc->SetColumns({Words("Name", "Description", 1), persons});
    dbgOcc->SetQuery([this] { return dmData.qryOcc(FCurrentAlt); }, "ICGroupID");
}

void TfrmICConfig::ShowSource() {
    cbTime->Fill(dmData.CaptureTimesOf(dmData.FProject.IcID), cbTime->Chosen());
    for (QPushButton* button : {btnReset, btnClear})
        button->setEnabled(dmData.FProject.IcID == kCustomSource);
    ShowRates();
}

void TfrmICConfig::ShowRates() {
    for (SqlGrid* grid : {sgFrom, sgTo, dbgProx}) grid->Reload();
}

void TfrmICConfig::done(int result) {
    for (SqlGrid* grid : {sgFrom, sgTo, dbgProx, dbgOcc}) grid->PostEdit();
    TBaseForm::done(result);
}

} // namespace harbek

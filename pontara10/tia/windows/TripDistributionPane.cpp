#include "TripDistributionPane.h"
#include "NumberInput.h"
#include "TIAStatements.h"
#include "WaitCursor.h"
#include <QBoxLayout>
#include <QLabel>

namespace {

SqlColumn PercentColumn(const char* field, const QString& title) {
    return {.field = field,
            .title = title,
            .share = 14,
            .alignment = Qt::AlignHCenter,
            .kind = SqlColumn::Kind::Real,
            .editable = true,
            .min = 0,
            .max = 100,
            .suffix = "%",
            .summed = true};
}

// The total under its column; in its place a warning from the first text column on, where it is not
// 100.00%.
void ShowTotal(SqlGrid& grid, const char* warningField, std::function<double()> total) {
    grid.ShowFooter(true);
    grid.OnFooterCell = [=](const SqlColumn& column, double, QString& text, SqlCellLook& look) {
        if (!column.summed && column.field != warningField) return;
        const bool whole = QString::number(total(), 'f', 2) == "100.00";
        if (column.summed) {
            text = whole ? ShownNumber(100, 2) + "%" : QString();
        } else if (!whole) {
            text = "  Percentage total needs to equal 100%.";
            look.ink = Qt::red;
        }
    };
}

} // namespace

TripDistributionPane::TripDistributionPane(QWidget* over, TIAWorkspace& workspace)
    : TIAPane(over, workspace, "Trip Distribution", {590, 500}), grdTripDist(NewGrid({})) {
    TitleButton("Recalculate Distribution", "Reset To Default Distribution Percentages",
                [this] { btnRecalcDistClick(); });
    ShowTotal(*grdTripDist, "Route",
              [this] { return grdTripDist->Sum(grdTripDist->model()->columnCount() - 1); });
    grdTripDist->OnPost = [this](const SqlRow& row, const SqlColumn&, const SqlValue& percent) {
        work.dmTIA.UpdateTripDistTripPerc(IntOf(row, "RecID"), SqlRow::ToReal(percent));
        work.dmTIA.CalcPassByVolume(work.FCurDev.ID);
    };
    directions = AddDirectionTabs("Inbound", "Outbound", grdTripDist,
                                  [this](bool inbound) { ShowDirection(inbound); });
    AddPassByPart();
    setFocusProxy(grdTripDist);
}

void TripDistributionPane::AddPassByPart() {
    auto* question = new QHBoxLayout;
    question->addWidget(new QLabel("Pass-By Distribution?"));
    question->addWidget(rdoPBN = new QRadioButton("No"));
    question->addWidget(rdoPBY = new QRadioButton("Yes"));
    question->addStretch();
    connect(rdoPBN, &QRadioButton::clicked, this,
            [this] { work.Command([this] { rdoPBNClick(); }); });
    connect(rdoPBY, &QRadioButton::clicked, this,
            [this] { work.Command([this] { rdoPBYClick(); }); });

    dbgPassBy = NewGrid(
        {IdColumn("DrivewayID", "Driveway #", 12),
         {.field = "DrivewayDesc", .title = "Driveway Name", .share = 50},
         {.field = "Direction", .title = "Direction", .share = 12, .alignment = Qt::AlignHCenter},
         PercentColumn("PercInOut", "Pass-By %"),
         {.field = "Omit",
          .title = "Omit",
          .share = 12,
          .kind = SqlColumn::Kind::Check,
          .editable = true}},
        "<No Pass-By Trips To Distribute>");
    dbgPassBy->setSelectionMode(QAbstractItemView::ExtendedSelection);
    dbgPassBy->SetQuery([this] { return work.dmTIA.Rows(qryGetPassByDist, work.FCurDev.ID); },
                        "RecID");
    ShowTotal(*dbgPassBy, "DrivewayDesc", [this] {
        double total = 0;
        for (const SqlRow& row : dbgPassBy->Rows())
            total += row.Int("Omit") ? 0 : row.Real("PercInOut");
        return total;
    });
    dbgPassBy->OnPost = [this](const SqlRow& row, const SqlColumn& column, const SqlValue& value) {
        const auto now = [&](const char* field) {
            return column.field == field ? value : row[field];
        };
        work.dmTIA.Run(qryUpdatePassByDist, now("PercInOut"), now("Omit"), row["RecID"]);
        work.dmTIA.CalcPassByVolume(work.FCurDev.ID);
    };
    body->addLayout(question);
    body->addWidget(dbgPassBy, 2);
}

void TripDistributionPane::Load() {
    const int DevID = work.FCurDev.ID;
    if (work.dmTIA
            .Rows({qryGetPassByDist, "TfrmTIA.dxVolDistBarButtonClick.GetTripDistRecCnt"}, DevID)
            .empty()) {
        work.dmTIA.InsTripDist(DevID);
        work.Trips().DoCalculatePassBy();
        work.dmTIA.CalcPassByVolume(DevID);
    }
    work.FCurDev.PassBy ? rdoPBYClick() : rdoPBNClick();
    directions->setCurrentIndex(0);
    ShowDirection(true);
}

void TripDistributionPane::ShowDirection(bool inbound) {
    grdTripDist->SetEmptyText(inbound ? "<No Inbound Trips To Distribute>"
                                      : "<No Outbound Trips To Distribute>");
    grdTripDist->SetQuery(
        [this, inbound] { return work.dmTIA.Rows(qryTripDist, work.FCurDev.ID, inbound); },
        "RecID");
    grdTripDist->SetColumns({IdColumn("OriginID", "Origin #", 11),
                             IdColumn("DrivewayID", "Driveway #", 14),
                             {.field = "Route", .title = "Route", .share = 61},
                             PercentColumn("TripPerc", inbound ? "In %" : "Out %")});
}

void TripDistributionPane::btnRecalcDistClick() {
    const WaitCursor waiting;
    for (SqlGrid* grid : {grdTripDist, dbgPassBy}) grid->PostEdit();
    work.dmTIA.Run(qryResetShares, work.FCurDev.ID);
    work.Trips().DoUpdateRouteVolumes();
    work.Trips().DoCalcDistribution();
    for (SqlGrid* grid : {grdTripDist, dbgPassBy}) grid->Reload();
}

// ---- pass-by trips ----

void TripDistributionPane::SetPassBy(bool used) {
    work.dmTIA.Run({qryUpdatePassByTIADev, used ? "TfrmTIA.rdoPBYClick" : "TfrmTIA.rdoPBNClick"},
                   used, work.FCurDev.ID);
    work.FCurDev.PassBy = used;
    (used ? rdoPBY : rdoPBN)->setChecked(true);
    dbgPassBy->Reload();
    dbgPassBy->setVisible(used);
}

void TripDistributionPane::rdoPBNClick() {
    SetPassBy(false);
}

void TripDistributionPane::rdoPBYClick() {
    if (work.Trips().HasPassByRoutes()) return SetPassBy(true);
    const TripGeneration trips = work.dmTIA.GetManualTG(work.FCurDev.ID);
    if (trips.PbIn > 0 && Confirmed("There are no valid routes available for pass-by calculation.  "
                                    "Do you wish to remove pass-by "
                                    "volume from Trip Generation?")) {
        work.dmTIA.InsManualTG(work.FCurDev.ID,
                               TripGeneration::Of(trips.TripsIn, trips.TripsOut, 0));
        work.dmTIA.CalcPassByVolume(work.FCurDev.ID);
    }
    SetPassBy(false);
}

#include "TripAssignmentPane.h"
#include "TIAStatements.h"
#include <QBoxLayout>

namespace {

SqlColumn TripsColumn(const QString& title) {
    SqlColumn column = IdColumn("Volume", title, 18);
    column.summed = true;
    return column;
}

QWidget* Titled(const QString& title, QWidget* content) {
    auto* panel = new QWidget;
    auto* label = new QLabel(title);
    label->setStyleSheet("font-weight:bold");
    auto* stack = new QVBoxLayout(panel);
    stack->setContentsMargins(0, 0, 0, 0);
    stack->setSpacing(4);
    stack->addWidget(label);
    stack->addWidget(content, 1);
    return panel;
}

} // namespace

TripAssignmentPane::TripAssignmentPane(QWidget* over, TIAWorkspace& workspace)
    : TIAPane(over, workspace, "Trip Assignment", {590, 680}), grdTripAssn(NewGrid({})),
      lblMiscounted(new QLabel), scenarios(new FutureScenariosPanel(workspace)) {
    grdTripAssn->ShowFooter(true);
    directions = AddDirectionTabs("Inbound", "Outbound", grdTripAssn,
                                  [this](bool inbound) { ShowDirection(inbound); });

    lblMiscounted->setStyleSheet("color:#c00000");
    lblMiscounted->setWordWrap(true);
    body->addWidget(lblMiscounted);

    dbgPassByAssn = NewGrid(
        {IdColumn("DrivewayID", "Driveway #", 10),
         {.field = "DrivewayDesc", .title = "Driveway Name", .share = 60},
         {.field = "Direction", .title = "Direction", .share = 10, .alignment = Qt::AlignHCenter},
         TripsColumn("Pass-By Volume")},
        "<No Pass-By Trips To Assign>");
    dbgPassByAssn->ShowFooter(true);
    dbgPassByAssn->SetQuery([this] { return work.dmTIA.Rows(qryGetPassByAssn, shownDevID); },
                            "RecID");
    body->addWidget(pnlPassBy = Titled("Pass By Volume", dbgPassByAssn), 2);

    dbgDev = NewGrid({{.field = "Name", .title = "Development", .share = 80},
                      {.field = "Include",
                       .title = "Include",
                       .share = 20,
                       .kind = SqlColumn::Kind::Check,
                       .editable = true}},
                     "<No Development Data To Display>");
    dbgDev->setSelectionMode(QAbstractItemView::ExtendedSelection);
    dbgDev->SetQuery([this] { return work.dmTIA.Rows(qrySelectDevelopments); }, "DevID");
    dbgDev->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    dbgDev->OnPost = [this](const SqlRow& row, const SqlColumn&, const SqlValue& include) {
        work.dmTIA.Run(qryUpdateInclude, include, row["DevID"]);
    };
    subscriptions.push_back(dbgDev->CurrentRowChanged.Subscribe([this] {
        if (const auto row = dbgDev->Current()) ShowDevelopment(IntOf(*row, "DevID"));
    }));

    auto* bottom = new QHBoxLayout;
    bottom->setSpacing(16);
    bottom->addWidget(Titled("Future Scenarios", scenarios), 4);
    bottom->addWidget(Titled("Developments for Analysis", dbgDev), 5);
    body->addLayout(bottom);
    setFocusProxy(grdTripAssn);
}

void TripAssignmentPane::Load() {
    work.dmTIA.DoCalcTIAVols();
    dbgDev->Reload();
    dbgDev->Locate(int64_t{work.FCurDev.ID});
    directions->setCurrentIndex(0);
    ShowDevelopment(work.FCurDev.ID);
    scenarios->DoShowScenarios();
}

void TripAssignmentPane::ShowDevelopment(int DevID) {
    shownDevID = DevID;
    ShowDirection(directions->currentIndex() == 0);
    lblMiscounted->setText(QString::fromStdString(work.dmTIA.MiscountedTrips(DevID)));
    lblMiscounted->setVisible(!lblMiscounted->text().isEmpty());
    dbgPassByAssn->Reload();
    pnlPassBy->setVisible(work.dmTIA.dmTIADevelopment.GetDev(DevID).PassBy);
}

void TripAssignmentPane::ShowDirection(bool inbound) {
    grdTripAssn->SetEmptyText(inbound ? "<No Inbound Trips To Assign>"
                                      : "<No Outbound Trips To Assign>");
    grdTripAssn->SetQuery(
        [this, inbound] { return work.dmTIA.Rows(qryTripAssn, shownDevID, inbound); }, "RecID");
    grdTripAssn->SetColumns({IdColumn("OriginID", "Origin #", 11),
                             IdColumn("DrivewayID", "Driveway #", 14),
                             {.field = "Route", .title = "Route", .share = 61},
                             TripsColumn(inbound ? "Trips In" : "Trips Out")});
}

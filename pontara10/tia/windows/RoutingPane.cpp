#include "RoutingPane.h"
#include "PonNetworkSUnit.h"
#include "PonNodeUnit.h"
#include "Prompts.h"
#include "StoredText.h"
#include "TIAMapPainter.h"
#include "TIAStatements.h"
#include <QBoxLayout>

ManualRoutePanel::ManualRoutePanel(QWidget* over, TIAWorkspace& workspace, Commands commands)
    : TIAFloatingPanel(over, workspace, "Manual Route", {1, 1, 390, 240}), lblManual(new QLabel),
      lbxManualRoutes(new QListWidget),
      spbBack(Button("Back", "Remove Last Selected Node", std::move(commands.back))),
      spbSaveRoute(Button("Save Route", "Save Manual Route", std::move(commands.save))),
      spdManualClose(TitleButton("Close", "Close", std::move(commands.close))) {
    lblManual->setWordWrap(true);
    lbxManualRoutes->setSelectionMode(QAbstractItemView::NoSelection);
    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(spbBack);
    buttons->addWidget(spbSaveRoute);
    body->addWidget(lblManual);
    body->addWidget(lbxManualRoutes, 1);
    body->addLayout(buttons);
}

void ManualRoutePanel::ShowRoute(const ManualRoute& route) {
    lblManual->setText(route.IsComplete()
                           ? "Destination reached. Route complete!"
                           : "Select highlighted intersections to establish the route.");
    spbSaveRoute->setEnabled(route.IsComplete());
    lbxManualRoutes->clear();
    for (const int id : route.Nodes()) {
        const TCNode* node = work.FNet.NetNode(id);
        lbxManualRoutes->addItem(QString::number(id) + " : " +
                                 (node ? ShownText(TCNode::GetIntersectionName(*node)) : "N/A"));
    }
    lbxManualRoutes->scrollToBottom();
}

RoutingPane::RoutingPane(QWidget* over, TIAWorkspace& workspace)
    : TIAPane(over, workspace, "Routing", {610, 360}),
      rdoQuickest(new QRadioButton("Quickest (time)")),
      rdoShortest(new QRadioButton("Shortest (distance)")),
      pnlManual(new ManualRoutePanel(over, workspace,
                                     {[this] { spbBackClick(); }, [this] { spbSaveRouteClick(); },
                                      [this] { spdManualCloseClick(); }})),
      lblChanged(new QLabel("The trips will be distributed anew with OK.")) {
    TitleButton("Recalculate Routes", "Recalculate All Routes Not Designated Manual",
                [this] { btnReCalcClick(); });
    auto* methods = new QHBoxLayout;
    for (QRadioButton* method : {rdoQuickest, rdoShortest}) {
        methods->addWidget(method);
        connect(method, &QRadioButton::clicked, this, [this] {
            work.Command([this] { DoUpdateRouteMethod(rdoQuickest->isChecked()); });
        });
    }
    methods->addStretch();
    body->addLayout(methods);

    using enum SqlColumn::Kind;
    dbgRouting =
        NewGrid({IdColumn("OriginID", "Origin #", 11),
                 IdColumn("DrivewayID", "Driveway #", 14),
                 {.field = "Route", .title = "Route", .share = 55},
                 {.field = "Hide", .title = "Omit", .share = 8, .kind = Check, .editable = true},
                 {.field = "Define",
                  .title = "Manual Define",
                  .share = 12,
                  .kind = Check,
                  .editable = true}});
    dbgRouting->setSelectionMode(QAbstractItemView::ExtendedSelection);
    dbgRouting->setToolTip(
        "Select Route to show route on map  (Double-click to redefine manual route).");
    dbgRouting->OnPost = [this](const SqlRow& row, const SqlColumn& column, const SqlValue& value) {
        work.Command(
            [&] { FlagChanged(IntOf(row, "RouteID"), column.field, SqlRow::ToInt(value) != 0); });
    };
    subscriptions.push_back(dbgRouting->CellDoubleClicked.Subscribe([this](const SqlRow& row, int) {
        if (row.Int("Define") && !manual)
            work.Command(
                [&] { BeginManualRoute(work.dmTIA.Route(IntOf(row, "RouteID")).value()); });
    }));
    pgcRoutes = AddDirectionTabs("Inbound Routes", "Outbound Routes", dbgRouting,
                                 [this](bool inbound) { tbcRoutesChange(inbound); });
    body->addWidget(lblChanged);
    setFocusProxy(dbgRouting);
}

void RoutingPane::Load() {
    SetRoutingChanged(false);
    (work.FCurDev.RouteTime ? rdoQuickest : rdoShortest)->setChecked(true);
    pgcRoutes->setCurrentIndex(0);
    tbcRoutesChange(true);
}

bool RoutingPane::Store() {
    if (manual && !spdManualCloseClick()) return false;
    if (bRoutingChanged) work.DoCalcDistribution();
    return true;
}

void RoutingPane::tbcRoutesChange(bool inbound) {
    dbgRouting->SetEmptyText(inbound ? "<No Inbound Routes Defined>"
                                     : "<No Outbound Routes Defined>");
    dbgRouting->SetQuery(
        [this, inbound] {
            return work.dmTIA.Rows(qryGetRoutesByDirection, work.FCurDev.ID, inbound);
        },
        "RouteID");
}

void RoutingPane::SetRoutingChanged(bool changed) {
    bRoutingChanged = changed;
    lblChanged->setVisible(changed);
}

void RoutingPane::DoUpdateRouteMethod(bool quickest) {
    if (quickest == work.FCurDev.RouteTime) return;
    work.dmTIA.Run(
        {qryUpdateRouteTime, quickest ? "TfrmTIA.rdoQuickestClick" : "TfrmTIA.rdoShortestClick"},
        quickest, work.FCurDev.ID);
    work.FCurDev.RouteTime = quickest;
    SetRoutingChanged(true);
    work.DoCalcRoutes();
    dbgRouting->Reload();
}

void RoutingPane::btnReCalcClick() {
    work.DoCalcRoutes();
    work.DoCalcDistribution();
    SetRoutingChanged(false);
    dbgRouting->Reload();
}

void RoutingPane::FlagChanged(int RouteID, const std::string& flag, bool set) {
    RouteDetails route = work.dmTIA.Route(RouteID).value();
    if (flag == "Define" && !set &&
        !Confirmed("This discards the route that was drawn, and resets it to be automatically "
                   "defined.  Do you wish to continue?"))
        return;
    (flag == "Hide" ? route.Hide : route.Define) = set;
    work.dmTIA.UpdateRoute(route);
    if (flag == "Define" && set) {
        work.dmTIA.DoClearRoutePath(RouteID);
        BeginManualRoute(route);
    } else if (flag == "Define") {
        work.Trips().DoCalcRoute(route);
    }
    SetRoutingChanged(true);
}

void RoutingPane::MakeAutomatic(RouteDetails route) {
    work.dmTIA.Run({qryUpdateDefineTIARouting, "TfrmTIA.spdManualCloseClick"}, route.RouteID);
    route.Define = false;
    work.Trips().DoCalcRoute(route);
}

// ---- a route by hand ----

void RoutingPane::BeginManualRoute(const RouteDetails& route) {
    changedBeforeManual = bRoutingChanged;
    manual.emplace(work.dmTIA, work.FNet, route);
    pnlManual->move(x(), geometry().bottom() + 10); // off the middle of the map
    pnlManual->ShowWithin();
    EnableControls(false);
    ShowManualRoute();
}

void RoutingPane::ShowManualRoute() {
    pnlManual->ShowRoute(*manual);
    RouteList choice = HighlightedNodes();
    choice.push_back(manual->Nodes().back());
    work.BringIntoView(choice, QRegion(geometry()) + pnlManual->geometry());
}

void RoutingPane::EndManualRoute() {
    manual.reset();
    pnlManual->hide();
    EnableControls(true);
    dbgRouting->Reload();
    dbgRouting->setFocus();
}

void RoutingPane::DrawOverMap(TIAMapPainter& painter) {
    if (!manual) return TIAPane::DrawOverMap(painter);
    painter.DrawManualRoute(manual->Nodes(), manual->Destination());
}

RouteList RoutingPane::HighlightedNodes() const {
    return manual ? manual->DoFindNextNodes() : RouteList();
}

void RoutingPane::NodeClicked(int node) {
    if (!manual) return;
    if (!manual->Append(node))
        Tell(manual->IsComplete() ? "You have already reached the destination node."
                                  : "Please select one of the highlighted intersections.");
    ShowManualRoute();
}

void RoutingPane::spbBackClick() {
    if (!manual->Back()) Tell("The route origin cannot be deleted.");
    ShowManualRoute();
}

void RoutingPane::spbSaveRouteClick() {
    manual->DoSaveManualRoute();
    EndManualRoute();
}

bool RoutingPane::spdManualCloseClick() {
    const bool complete = manual->IsComplete();
    if (!complete && !Confirmed("The current manual route is not fully defined. Exiting now will "
                                "reset this route to be "
                                "automatically defined.  Do you wish to exit now?"))
        return false;
    if (complete && !manual->IsSaved()) {
        const int answer = AskToSave("Do you wish to save your manual route?");
        if (answer == mrCancel) return false;
        if (answer == mrYes) manual->DoSaveManualRoute();
    }
    // without a path its trips would vanish
    if (!complete || work.dmTIA.RoutePath(manual->Route().RouteID).empty()) {
        MakeAutomatic(manual->Route());
        SetRoutingChanged(changedBeforeManual);
    }
    EndManualRoute();
    return true;
}

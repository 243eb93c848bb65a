#include "CommonExceptionsUnit.h"
#include "FakeMainWindow.h"
#include "PonTIADevelopmentFrm.h"
#include "PonTIAFrm.h"
#include "PonTIAReportFrm.h"
#include "ScriptedPrompts.h"
#include "StudyFixture.h"
#include <QTest>

namespace {

struct StudyWindow : StudyFixture {
    void Open() {
        window.emplace(main, study);
        window->show();
        window->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&*window));
    }
    void SaveAndClose() { // the volumes come into the network behind the window
        window->btnSaveClose->trigger();
        net.WriteTIAVolumeStructure(true);
    }
    void Click(std::initializer_list<int> nodes) {
        for (const int node : nodes) window->MapPanel1MouseDown(net.NetNode(node)->mCNodePoint);
    }
    bool IsInSight(int node) const { // not behind a pane
        const TMapPanel6& map = *window->MapPanel1;
        const PointInfo &at = net.NetNode(node)->mCNodePoint, &corner = map.GetPoint();
        const QPoint pixel(4 * (at.x - corner.x) / map.GetScle(),
                           4 * (corner.y - at.y) / map.GetScle());
        return map.parentWidget()->childAt(pixel) == &map;
    }
    static void Click(SqlGrid& grid, int row, int column) {
        QApplication::processEvents();
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {},
                          grid.visualRect(grid.model()->index(row, column)).center());
    }
    static void Type(QWidget& edit, const char* text) {
        edit.setFocus();
        QTest::keyClicks(&edit, text);
    }
    static void Enter(QWidget& edit, const char* text) {
        Type(edit, text);
        QTest::keyClick(&edit, Qt::Key_Tab);
        QApplication::processEvents();
    }
    std::string Buttons() const {
        std::string states;
        for (const QAction* tool : {window->dxDevelopments, window->dxTGBarBtn,
                                    window->dxODBarButton, window->dxRoutingBarButton,
                                    window->dxVolDistBarButton, window->dxTripAssignBarButton})
            states += tool->isEnabled() ? '+' : '-';
        return states;
    }

    FakeMainWindow main{net};
    std::optional<TfrmTIA> window;
    ScriptedPrompts prompts{};
};

TEST_F(StudyWindow, AWholeStudyIsPickedTypedAndSaved) {
    Develop("Mall", {}, {}, {});
    Open();
    EXPECT_EQ(window->windowTitle(), "Pontara 10 - Traffic Impact Analysis : Mall");
    EXPECT_EQ(Buttons(), "+++---");

    window->dxODBarButton->trigger();
    EXPECT_EQ(Buttons(), "------");
    prompts.answers = {{mrOk}, {mrYes}, {mrOk}};
    Click({11, 13, 2, 14, 14});
    SqlGrid& origins = *window->pnlOrigin->dbgOrigins;
    origins.setFocus();
    origins.setCurrentIndex(origins.model()->index(0, 1));
    QTest::keyClick(&origins, Qt::Key_F2);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    QApplication::processEvents();
    EXPECT_EQ(origins.currentIndex().row(), 1);
    window->pnlOrigin->rdoDriveways->click();
    Click({11, 20});
    EXPECT_THAT(prompts.asked, ElementsAre("Please select one of the highlighted nodes.",
                                           "Deleting Origin 3 (Node: 14).  Are you sure?",
                                           HasSubstr("currently defined as an origin")));
    window->pnlOrigin->btnOK->click();
    EXPECT_EQ(Buttons(), "++++++");

    window->dxVolDistBarButton->trigger();
    window->pnlTripDist->rdoPBY->click();
    EXPECT_EQ(window->pnlTripDist->dbgPassBy->CellText(0, 3), "64.00%");
    window->pnlTripDist->btnOK->click();

    window->dxTGBarBtn->trigger();
    Enter(*window->pnlHarbek->edtTripsIn, "130");
    Enter(*window->pnlHarbek->edtPbIn, "30");
    EXPECT_EQ(window->pnlHarbek->edtAdjOut->text(), "-30");
    Type(*window->pnlHarbek->edtTripsOut, "100");
    SaveAndClose(); // with the pane still open
    EXPECT_FALSE(window->isVisible());
    EXPECT_EQ(Volumes(), kMallVolumes);
}

TEST_F(StudyWindow, NoAtClosingBringsBackWhatWasSavedLast) {
    const int mall = Mall();
    Save();
    Open();
    dm.DeleteSitePoint(SiteKind::Origin, mall, 1);
    prompts.answers = {{mrCancel}, {mrNo}};
    window->close();
    EXPECT_TRUE(window->isVisible());
    window->close();
    EXPECT_FALSE(window->isVisible());
    EXPECT_EQ(dm.Routes(dm.dmTIADevelopment.Developments().at(0).ID).size(), 4u);
}

TEST_F(StudyWindow, AnOriginPickedAgainGetsRoutesAndOthersKeepThoseDrawnByHand) {
    const int mall = Mall();
    Open();
    window->dxRoutingBarButton->trigger();
    RoutingPane& routing = *window->pnlRouting;
    for (int i = 0; i < 3; ++i) window->MapPanel1->ZoomInClick();
    Click(*routing.dbgRouting, 0, 4);
    EXPECT_FALSE(routing.btnOK->isEnabled() || routing.dbgRouting->isEnabled());
    EXPECT_TRUE(IsInSight(11) && IsInSight(1)); // where it starts, and its first choice
    prompts.answers = {{mrOk}, {mrNo}, {mrOk}};
    Click({1, 4, 3});
    routing.pnlManual->spdManualClose->click();
    for (const int node : {4, 2, 5, 20}) {
        EXPECT_TRUE(IsInSight(node)) << node;
        Click({node});
    }
    Click({12});
    EXPECT_THAT(prompts.asked, ElementsAre("Please select one of the highlighted intersections.",
                                           HasSubstr("not fully defined"),
                                           "You have already reached the destination node."));
    routing.pnlManual->spbSaveRoute->click();
    routing.btnOK->click();

    window->dxODBarButton->trigger();
    Click(*window->pnlOrigin->dbgOrigins, 1, 0);
    prompts.answers = {{mrYes}};
    window->pnlOrigin->spdOriginDeleteClick();
    Click({13});
    SaveAndClose();
    EXPECT_EQ(dm.Routes(mall).size(), 4u);
    EXPECT_EQ(Volumes().at("1 EBL"), 75);
    EXPECT_EQ(Volumes().at("2 SBT"), 100);
}

TEST_F(StudyWindow, AClickInTheRingOfANodeMeansIt) {
    Develop("Mall", {}, {}, {});
    Open();
    window->dxODBarButton->trigger();
    const PointInfo& at = net.NetNode(12)->mCNodePoint; // the ring's radius is 60 ft or more
    window->MapPanel1MouseDown({at.x + 40, at.y - 43, 0});
    EXPECT_EQ(window->pnlOrigin->dbgOrigins->CellText(0, 1), "Origin 1 (Node 12)");
}

TEST_F(StudyWindow, ADrawnRouteIsDiscardedOnlyWithAYes) {
    const int mall = Mall();
    RouteDetails byHand = dm.Routes(mall).front();
    byHand.Define = true;
    dm.UpdateRoute(byHand);
    const RouteList drawn = {11, 1, 3, 4, 2, 5, 20};
    dm.StoreRoutePath(byHand, drawn);
    Open();
    window->dxRoutingBarButton->trigger();
    prompts.answers = {{mrNo}, {mrYes}};
    Click(*window->pnlRouting->dbgRouting, 0, 4);
    EXPECT_EQ(dm.RoutePath(byHand.RouteID), drawn);
    Click(*window->pnlRouting->dbgRouting, 0, 4);
    EXPECT_THAT(dm.RoutePath(byHand.RouteID), ElementsAre(11, 1, 2, 5, 20));
}

TEST_F(StudyWindow, NoChangeInTheRoutingPaneLosesTrips) {
    const int mall = Mall();
    Open();
    RoutingPane& routing = *window->pnlRouting;
    for (const auto& rows :
         // the second time, one is omitted and then the other taken back
         {std::vector{1}, {0, 1}}) {
        window->dxRoutingBarButton->trigger();
        for (const int row : rows) Click(*routing.dbgRouting, row, 3);
        routing.btnOK->click();
    }
    EXPECT_THAT(Column(qryTripAssn, "OriginID", mall, true), ElementsAre(2));

    window->dxRoutingBarButton->trigger(); // a route by hand that is complete but not saved
    routing.rdoQuickest->click();
    Click(*routing.dbgRouting, 1, 4);
    Click({3, 4, 2, 5, 20});
    prompts.answers = {{mrNo}};
    SaveAndClose();
    EXPECT_EQ(Volumes().at("3 EBR"), 100);
}

TEST_F(StudyWindow, AnErrorLeavesTheWindowOpenAndUsable) {
    Mall();
    Open();
    int errors = 0;
    SetExceptionWindow([&](const TPontaraException&, TExceptionLevel) { ++errors; });
    database.conSqlite.Execute(
        "CREATE TRIGGER full BEFORE INSERT ON TIAVols BEGIN SELECT RAISE(ROLLBACK, 'full'); END");
    window->dxTripAssignBarButton->trigger();
    SaveAndClose();
    SetExceptionWindow({});
    EXPECT_EQ(errors, 2);
    EXPECT_TRUE(window->isVisible());
    EXPECT_EQ(Buttons(), "++++++");
    EXPECT_FALSE(QApplication::overrideCursor());
    EXPECT_FALSE(net.mTIALines);
}

TEST_F(StudyWindow, LookingAtAnotherDevelopmentWritesNothing) {
    Mall();
    const int school = Develop("School", {12}, {15}, TripGeneration::Of(9, 9, 0));
    Open();
    window->dxTripAssignBarButton->trigger();
    const int writes = dm.Number("SELECT total_changes()");
    Click(*window->pnlTripAssn->dbgDev, 1, 0);
    EXPECT_EQ(window->pnlTripAssn->grdTripAssn->Sum(3), 9);
    window->pnlTripAssn->btnOK->click();
    EXPECT_EQ(window->FCurDev.Name, "Mall");
    QTest::keyClick(window->cboDevelopment, Qt::Key_Down);
    EXPECT_EQ(window->FCurDev.ID, school);
    EXPECT_EQ(dm.Number("SELECT total_changes()"), writes);
}

TEST_F(StudyWindow, ScenariosAreStoredSortedSelectedAndDeleted) {
    Mall();
    net.bScenarioInclude = true;
    Open();
    window->dxTripAssignBarButton->trigger();
    FutureScenariosPanel& panel = *window->pnlTripAssn->scenarios;
    const auto enter = [&](int row, const char* years, const char* rate) {
        Enter(*panel.rows[row].edtY, years);
        Enter(*panel.rows[row].edtG, rate);
    };
    prompts.answers = {{mrOk}};
    Enter(*panel.rows[0].edtY, "2036");
    EXPECT_THAT(prompts.asked, ElementsAre(HasSubstr("10 stands for ten years ahead")));
    EXPECT_EQ(panel.rows[0].edtY->text(), "0");
    prompts.asked.clear();
    enter(0, "10", "2");
    enter(1, "1", "2.5");
    EXPECT_EQ(panel.lblCurSel->text(), "None");
    panel.rows[1].rdoScen->click();
    panel.rows[0].rdoScen->click();
    EXPECT_EQ(panel.lblCurSel->text(), "1 year at 2.5%");
    EXPECT_THAT(Column(qryGetFutureInfo, "Selected"), ElementsAre(1, 0));
    prompts.answers = {{mrOk}};
    enter(2, "10", "2");
    EXPECT_THAT(prompts.asked, ElementsAre(HasSubstr("already been entered")));
    Enter(*panel.rows[0].edtG, "0");
    EXPECT_THAT(Column(qryGetFutureInfo, "Year"), ElementsAre(10));
    QTest::mouseClick(panel.rows[0].rdoScen, Qt::LeftButton);
    Type(*panel.rows[0].edtY, "7");
    SaveAndClose();
    EXPECT_EQ(float{net.FTIAFutureYears}, 7);
}

// Each change sorts the rows, while somebody types into them or clicks.
TEST_F(StudyWindow, WhoTypesOrClicksStaysWithHisScenario) {
    Mall();
    net.bScenarioInclude = true;
    for (const int years : {5, 10, 20}) dm.InsFutureScenario(1, years, false);
    Open();
    window->dxTripAssignBarButton->trigger();
    window->activateWindow();
    QApplication::processEvents();
    FutureScenariosPanel& panel = *window->pnlTripAssn->scenarios;
    panel.rows[0].edtY->setFocus();
    for (const char* typed : {"30", "4"}) { // of 5 years
        QTest::keyClicks(QApplication::focusWidget(), typed);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    }
    EXPECT_THAT(Column(qryGetFutureInfo, "Year"), ElementsAre(10, 20, 30));
    EXPECT_THAT(Column(qryGetFutureInfo, "GrowthRate"), ElementsAre(1, 1, 4));

    panel.rows[0].edtY->setFocus();
    QTest::keyClicks(panel.rows[0].edtY, "25");
    QTest::mouseClick(panel.rows[1].rdoScen, Qt::LeftButton);
    EXPECT_EQ(panel.lblCurSel->text(), "20 years at 1%");
}

TEST_F(StudyWindow, TripsWithoutARouteAreToldOf) {
    {
        const NodeEdit edit(*net.NetNode(2), {dirLane});
        NetworkBuilder(net).Leg(2, "NB", {0, 0}, {0, 0}, {0, 0}); // no way out of the driveway
    }
    dm.PossMove = DoBuildMovementTable(net);
    dm.Run(qryUpdatePassByTIADev, false, Mall());
    const std::string lost = "70 outbound trips are on no route, and in no volume. 30 pass-by "
                             "trips each way are in no volume: ";
    EXPECT_THAT(TfrmTIAReport(nullptr, dm, net, {}).DrivewayPages({}).PageText(1).toStdString(),
                HasSubstr("Mall: " + lost));
    Open();
    window->dxTripAssignBarButton->trigger();
    EXPECT_EQ(window->pnlTripAssn->lblMiscounted->text().toStdString(),
              lost + "Trip Distribution says \"No\" to \"Pass-By Distribution?\".");
}

TEST_F(StudyWindow, DevelopmentsNeedNamesOfTheirOwn) {
    const int mall = Mall();
    TfrmTIADeveloment dialog(nullptr, dm.dmTIADevelopment, mall);
    dialog.btnNew->click();
    prompts.answers = {{mrOk}, {mrOk}, {mrYes}};
    for (const char* name : {"MALL", "  ", " École"}) {
        dialog.edtDev->setText(name);
        dialog.btnSave->click();
    }
    EXPECT_THAT(prompts.asked, ElementsAre("You already have a development with this name.",
                                           "Development Name cannot be blank."));
    EXPECT_EQ(dm.dmTIADevelopment.GetDev(dialog.SelectedDevID()).Name, " École");
    dialog.btnDelete->click();
    EXPECT_EQ(dialog.SelectedDevID(), mall);
    dialog.btnEdit->click();
    dialog.edtDev->setText("MALL");
    dialog.btnSave->click();
    EXPECT_EQ(dm.dmTIADevelopment.GetDev(mall).Name, "MALL");
    EXPECT_TRUE(dm.dmTIADevelopment.GetDev(mall).PassBy);
}

TEST_F(StudyWindow, TheReportsTellOfIncludedDevelopments) {
    const int mall = Mall();
    dm.Run(qryUpdateInclude, false, Develop("School", {12}, {15}, TripGeneration::Of(9, 9, 0)));
    RouteDetails toNorth = dm.Routes(mall).back();
    toNorth.Hide = true;
    dm.UpdateRoute(toNorth);
    Trips(mall).DoCalcDistribution();
    HeaderVariables variables;
    variables.analyst = "O'Neil [x]";
    TfrmTIAReport report(nullptr, dm, net, variables);
    const PageTexts texts{"%REPORT_TITLE%", "%analyst%", "", "Sheet %Page%", "", "", "", "eighth"};

    const std::string driveways = report.DrivewayPages(texts).PageText(1).toStdString();
    for (const char* line :
         {"TIA Driveway Distribution Report\tO'Neil [x]\nSheet 1\n", "Development: Mall", "Page 1",
          "1\tOrigin 1 (Node 11) to Driveway 1 (Node 20)\t75.00\t75\t100.00\t70",
          "\t25.00\t25\t0.00\t---", "\nWithout pass-by trips"})
        EXPECT_THAT(driveways, HasSubstr(line));
    EXPECT_THAT(driveways, testing::Not(testing::ContainsRegex("School|eighth")));
    const std::string impacted = report.ImpactedPages(texts).PageText(1).toStdString();
    EXPECT_THAT(impacted, HasSubstr("\n1\tWest Avenue & Main Street\n2\t"));
    EXPECT_THAT(impacted, testing::Not(testing::ContainsRegex("\n(5|11|20|15)\t")));
    EXPECT_THAT(impacted, HasSubstr("\nTIA is out of sync.\n")); // its trips are on no road yet
    Save();
    EXPECT_THAT(report.ImpactedPages(texts).PageText(1).toStdString(),
                testing::Not(HasSubstr("out of sync")));
}

} // namespace

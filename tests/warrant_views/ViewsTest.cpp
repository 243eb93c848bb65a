#include "CountImports.h"
#include "DataViews.h"
#include "IntersectionView.h"
#include "ScriptedPrompts.h"
#include "SmallControls.h"
#include "StoredText.h"
#include "TemporaryFolder.h"
#include "TextBoxes.h"
#include "TextsInQuotes.h"
#include "TypedFields.h"
#include "WarrantCharts.h"
#include "WarrantPageView.h"
#include <fstream>
#include <gmock/gmock.h>
#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QRadioButton>
#include <QScrollBar>
#include <QTest>
#include <QTimer>
#include <QTreeWidget>

using namespace ostrel;

namespace {

constexpr int kSeven = 2 + 7 * 4; // the row of 7:00

// Intersection 12: the major street east and west, a minor approach northbound, one lane each.
struct Views : testing::Test {
    Views() {
        ImportLayoutFile(
            doc, File("Layout Data\r\nINTID,INTNAME,TYPE,NNAME\r\n12,Main & Elm,3,Elm\r\n"));
        for (const int32_t direction : {kEastbound, kWestbound, kNorthbound}) {
            Approach& approach = *Site().FindApproach(direction);
            approach.include.value = approach.thruLanes.value = 1;
            approach.major.value = direction != kNorthbound;
        }
        Site().UpdateLaneTotals();
        doc.FinishAnalysis();
        GetUndoManager().Clear();
    }

    std::filesystem::path File(const std::string& text) {
        std::ofstream(folder / "in.csv") << text;
        return folder / "in.csv";
    }
    Intersection& Site() { return *doc.GetCurrentIntersection(); }
    void Undo() {
        GetUndoManager().Undo();
        doc.OnModelChanged();
        doc.FinishAnalysis();
    }
    static void Paste(CGridCtrl& grid, int row, int col, const QString& text) {
        grid.FocusCellAt(col, row, true);
        QApplication::clipboard()->setText(text);
        grid.OnEditPaste();
    }
    static QString Text(WarrantPageView& view, const char* name) {
        return view.Viewer().GetControlText(view.Viewer().FindControlWindow(name));
    }
    // Uses every box of the page, and names those that leave nothing to undo and the grids that
    // were never set up.
    std::string DeafInputs(BoundPage& page) {
        std::string deaf;
        for (QWidget* control :
             page.viewport()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
            auto* check = qobject_cast<QCheckBox*>(control);
            auto* box = qobject_cast<QLineEdit*>(control);
            const auto* grid = dynamic_cast<CGridCtrl*>(control);
            GetUndoManager().Clear();
            if (check) check->click();
            if (box) box->setText("17");
            QFocusEvent leave(QEvent::FocusOut);
            QApplication::sendEvent(control, &leave);
            const bool unheard =
                (check || box) && control->isEnabled() && !GetUndoManager().CanUndo();
            if (unheard || (grid && !grid->OnEndEdit)) deaf += page.GetControlName(control) + ' ';
            Undo();
        }
        return deaf;
    }

    ScriptedPrompts user{};
    TemporaryFolder folder;
    COstrelDoc doc;
};

TEST_F(Views, PastedCountsDecideWarrantOneAndAreOneStep) {
    WarrantPageView view(doc, WarrantPages()[0]);
    view.resize(1200, 760);
    view.show();
    auto& grid = *view.Viewer().FindControl<CGridCtrl>("vehVolumesGrid");
    // 500 and 152 an hour, for eight hours
    Paste(grid, kSeven, 2, QString("\t70\t\t5\t50\t\t\t38\r\n").repeated(32));
    doc.FinishAnalysis();
    EXPECT_EQ(Text(view, "warrant1AStatus"), "8 hours met (8 required) at 100%");
    EXPECT_EQ(Text(view, "warrant1ABStatus"), "8 hrs of A and 0 hrs of B at 80%");
    EXPECT_EQ(view.heading->statusLine->text(), "Federal 2003 Warrant MET");

    grid.FocusCellAt(3, kSeven, true);
    QTest::keyClicks(&grid, "6");
    QTest::keyClicks(grid.findChild<QLineEdit*>(), "9\r");
    doc.FinishAnalysis();
    EXPECT_EQ(Text(view, "warrant1AStatus"), "7 hours met (8 required) at 100%")
        << "499 in the first hour";
    EXPECT_EQ(grid.Row(), kSeven + 1);

    view.Viewer().FindControl<QCheckBox>("lowPopulation")->click();
    doc.FinishAnalysis();
    EXPECT_EQ(Text(view, "warrant1AStatus"), "8 hours met (8 required) at 70%");
    view.Viewer().findChildren<QRadioButton*>().back()->click();
    EXPECT_EQ(grid.GetCells(3, kSeven), "279");
    EXPECT_FALSE(grid.Enter(kSeven, 3, "1"));

    for (int step = 0; step < 3; ++step) Undo();
    EXPECT_EQ(Site().FindApproach(kEastbound)->vehicleVolumes.GetCount(), 0);
    EXPECT_FALSE(view.Viewer().FindControl<QCheckBox>("lowPopulation")->isChecked());
}

TEST_F(Views, TabLeadsFromCountToCountAndOutBehindTheLast) {
    WarrantPageView view(doc, WarrantPages()[0]); // three approaches have nine columns
    view.resize(1200, 760);
    view.show();
    auto& grid = *view.Viewer().FindControl<CGridCtrl>("vehVolumesGrid");
    const auto type = [&](std::string_view keys) {
        for (const char key : keys) QTest::keyClick(view.focusWidget(), key);
    };
    grid.setFocus();
    grid.FocusCellAt(2, kSeven, true);
    type("12\t\t14\t4\t5\t6\t7\t8\t9\t10\t");
    QTest::keyClick(&grid, Qt::Key_Backtab);
    QTest::keyClick(&grid, Qt::Key_Backtab);
    type("99\t");
    for (const auto& [row, col, count] : {std::tuple{kSeven, 2, "12"},
                                          {kSeven, 3, ""},
                                          {kSeven, 4, "14"},
                                          {kSeven, 10, "99"},
                                          {kSeven + 1, 2, "10"}})
        EXPECT_EQ(grid.GetCells(col, row), count) << row << ' ' << col;

    grid.FocusCellAt(10, grid.RowCount() - 1, true);
    type("3\t");
    EXPECT_EQ(Site().FindApproach(kNorthbound)->GetVolumeInHour(23 * kHour), 3);
    EXPECT_NE(view.focusWidget(), &grid);
}

TEST_F(Views, APageFollowsTheKeysInItsTableAndNothingElse) {
    WarrantPageView view(doc, WarrantPages()[0]);
    view.resize(1200, 600);
    view.show();
    auto& grid = *view.Viewer().FindControl<CGridCtrl>("vehVolumesGrid");
    QScrollBar& page = *view.Viewer().verticalScrollBar();
    const auto isSeen = [&grid] {
        const QRect cell = grid.CellRect(grid.Col(), grid.Row());
        return !cell.isEmpty() && grid.viewport()->visibleRegion().contains(cell.center());
    };
    grid.setFocus();
    grid.FocusCellAt(10, kSeven, true);
    for (const int key : {Qt::Key_Down, Qt::Key_7, Qt::Key_Tab, Qt::Key_Return, Qt::Key_Return}) {
        page.setValue(0);
        EXPECT_FALSE(isSeen()) << "before " << key;
        QTest::keyClick(view.focusWidget(), static_cast<Qt::Key>(key));
        EXPECT_TRUE(isSeen()) << "after " << key;
    }
    page.setValue(0);
    doc.OnModelChanged();
    doc.FinishAnalysis();
    EXPECT_EQ(page.value(), 0) << "new results";
    const QRect shown = grid.viewport()->visibleRegion().boundingRect();
    const QPoint edge(grid.CellRect(3, grid.TopRow()).center().x(), shown.bottom());
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, edge);
    EXPECT_GT(grid.CellRect(grid.Col(), grid.Row()).bottom(), shown.bottom());
    EXPECT_EQ(page.value(), 0) << "a click on a row that the page's edge cuts";
}

TEST_F(Views, TheNumberOfStudentsTakesASpreadsheetsCell) {
    PedVolumesView view(doc);
    const auto boxes = view.findChildren<QLineEdit*>();
    QLineEdit& students = **std::ranges::find_if(boxes, [](auto* box) { return box->validator(); });
    QApplication::clipboard()->setText("1250\r\n");
    students.selectAll();
    students.paste();
    EXPECT_EQ(students.text().trimmed(), "1250");
}

TEST_F(Views, APastedCommaDividesCountsWhereItOpensNoDecimals) {
    for (const auto& [language, text, first, second] :
         {std::tuple{QLocale::English, "1,250", "1250", ""},
          {QLocale::English, "1,234.0", "1234", ""},
          {QLocale::German, "24,0", "24", ""},
          {QLocale::English, "25,30", "25", "30"},
          {QLocale::English, "95,110", "95", "110"},
          {QLocale::English, "4,125\n0,110", "4", "125"},
          {QLocale::English, "1,250\n12,98", "1", "250"},
          {QLocale::German, "26,31,2", "26", "31"}}) {
        const SpokenLanguage spoken(language, DecimalSign::OfTheRegion);
        VehVolumesView view(doc);
        Paste(view.Grid(), kSeven, 2, text);
        doc.FinishAnalysis();
        view.OnUpdate(nullptr, kNewIntersection);
        EXPECT_EQ(view.Grid().GetCells(2, kSeven), first) << text;
        EXPECT_EQ(view.Grid().GetCells(3, kSeven), second) << text;
    }
}

TEST_F(Views, WhatIsPastedComesIntoSight) {
    VehVolumesView view(doc);
    view.resize(900, 500);
    view.show();
    CGridCtrl& grid = view.Grid();
    for (const auto& [row, shownRow] : {std::pair{2, kSeven}, {kSeven, 2}}) {
        grid.FocusCellAt(2, row, true);
        grid.SetTopRow(shownRow);
        ASSERT_TRUE(grid.CellRect(2, row).isEmpty());
        QApplication::clipboard()->setText("31\n45\n");
        grid.OnEditPaste();
        EXPECT_FALSE(grid.CellRect(2, row).isEmpty());
    }
    grid.SetSelection({2, 2, 2, grid.RowCount() - 1});
    grid.SetTopRow(kSeven);
    grid.OnEditPaste();
    EXPECT_FALSE(grid.CellRect(2, kSeven).isEmpty()) << "a part is in sight";
}

TEST_F(Views, APastedColumnGoesOnBehindWhatIsNoNumber) {
    VehVolumesView view(doc);
    Paste(view.Grid(), kSeven, 2, "1,250\n-\nn/a\n980\n");
    doc.FinishAnalysis();
    view.OnUpdate(nullptr, kNewIntersection);
    for (const auto& [row, volume] : {std::pair{0, "1250"}, {1, ""}, {2, ""}, {3, "980"}})
        EXPECT_EQ(view.Grid().GetCells(2, kSeven + row), volume);
}

TEST_F(Views, InADataViewOnlyZeroRemovesAndABlockIsClearedInOneStep) {
    DelaysView view(doc);
    const auto& delays = Site().FindApproach(kEastbound)->delays;
    Paste(view.Grid(), kSeven, 2, "2.5\n\n1\n3\n");
    view.Grid().Enter(kSeven, 2, "0.5");
    view.Grid().Enter(kSeven + 2, 2, "0");
    ASSERT_EQ(delays.GetCount(), 2);
    EXPECT_EQ(delays.GetAt(0)->delayTime.value, 0.5);
    EXPECT_EQ(delays.GetAt(1)->beginTime.value, 7 * kHour + 45 * 60)
        << "an empty line keeps its row";
    view.Grid().SetSelection({2, kSeven, 4, kSeven + 9});
    view.Grid().OnEditCut();
    EXPECT_EQ(delays.GetCount(), 0);
    Undo();
    EXPECT_EQ(view.Grid().GetCells(2, kSeven + 3), "3.00");
}

TEST_F(Views, TurnsThatCountForNothingNeitherHideTheLeftTurnsNorTakeTheirEdits) {
    Approach& east = *Site().FindApproach(kEastbound);
    for (const auto& [volume, movement] : {std::pair{31, kLeft}, {4, 0}})
        east.vehicleVolumes.Add(
            std::make_shared<UnitVolume>(7 * kHour, 7 * kHour + kQuarterHour, volume, movement),
            false);
    VehVolumesView view(doc);
    view.OnUpdate(nullptr, kNewIntersection);
    EXPECT_EQ(view.Grid().GetCells(2, kSeven), "31");
    view.Grid().Enter(kSeven, 2, "47");
    EXPECT_EQ(east.GetVolumeInHour(7 * kHour), 47);
}

TEST_F(Views, ALayoutIsReadAsSpreadsheetsSaveIt) {
    const std::string titles = "Layout Data,,\r\nINTID,INTNAME,TYPE\r\n";
    ImportLayoutFile(doc, File(titles + "14,\"Elm, 5th\",3\r\n"));
    ImportLayoutFile(doc, File(WithTextsInQuotes(titles + "15,Oak,3\r\n")));
    ASSERT_EQ(doc.GetStudy()->intersections.GetCount(), 3);
    EXPECT_EQ(doc.GetStudy()->FindIntersection(14)->nameProperty.ToString(), "Elm, 5th");
    EXPECT_EQ(doc.GetStudy()->FindIntersection(15)->nameProperty.ToString(), "Oak");
}

TEST_F(Views, NodesAheadOfAMalformedLineAreShownAndCountAsAChange) {
    IntersectionView view(doc);
    doc.SetModifiedFlag(false);
    user.answers = {{mrOk}};
    ImportCombinedFile(doc, File("[Network]\nN\n\n[Nodes]\nN\nINTID,TYPE\n3,0\n4,0,0\n"));
    EXPECT_TRUE(doc.IsModified());
    EXPECT_EQ(view.findChild<QTreeWidget*>()->topLevelItemCount(), 2);
}

TEST_F(Views, TheDialogsRefuseATakenNumberAndAnEditIsOneStep) {
    const auto enter = [](const char* name, QStringList ids) {
        QTimer::singleShot(0, [=] {
            auto* dialog = static_cast<QDialog*>(QApplication::activeModalWidget());
            dialog->findChildren<QLineEdit*>()[0]->setText(name);
            dialog->findChild<QComboBox*>()->setCurrentText("Roundabout");
            for (const QString& id : ids) {
                auto* box = dialog->findChildren<QLineEdit*>()[1];
                box->selectAll();
                QTest::keyClicks(box, id);
                dialog->accept();
            }
        });
    };
    user.answers.assign(4, {mrOk});
    enter("Quay", {"0", "12", "12,5", "3000000000", "7"});
    OnAddIntersection(doc, nullptr);
    EXPECT_EQ(user.asked.size(), 4);
    EXPECT_TRUE(Site().id.Equals(7) && Site().type.Equals(kRoundabout));
    enter("Pier", {"8"});
    OnEditIntersection(doc, nullptr);
    EXPECT_TRUE(Site().id.Equals(8) && Site().GetName() == "Pier");
    Undo();
    EXPECT_TRUE(Site().id.Equals(7) && Site().GetName() == "Quay");
}

TEST_F(Views, TheSitePageStoresLanesOneRailCrossingAndOnlyWhatWasEdited) {
    Site().siteInfo.pedSpeed.value = 3.96;
    SiteInfoView view(doc);
    view.OnUpdate(nullptr, kNewIntersection);
    auto& grid = *view.Page().FindControl<CGridCtrl>("approachInfo");
    Approach &north = *Site().FindApproach(kNorthbound), &east = *Site().FindApproach(kEastbound);
    EXPECT_EQ(grid.GetCells(7, arName), "Elm");
    EXPECT_TRUE(grid.Enter(arLanes, 8, "22"));
    EXPECT_FALSE(grid.Enter(arLanes, 8, "6")) << "a picture of left turns";
    EXPECT_TRUE(north.thruLanes.value == 2 && north.thruShare.value == 1);
    for (const int col : {2, 8, 9}) grid.Enter(arRailCrossing, col, "1");
    EXPECT_TRUE(east.crossingRailMovements.value == 0 &&
                north.crossingRailMovements.value == (kThrough | kRight));
    Undo();
    Undo();
    EXPECT_EQ(grid.GetCells(2, arRailCrossing), "1");

    auto& speed = *view.Page().FindControl<QLineEdit>("pedSpeed");
    for (const auto& [typed, stored] : {std::pair{"4.0", 3.96}, {"4.36", 4.4}}) {
        speed.setText(typed);
        QFocusEvent leave(QEvent::FocusOut);
        QApplication::sendEvent(&speed, &leave);
        EXPECT_EQ(Site().siteInfo.pedSpeed.value, stored);
    }
    EXPECT_EQ(DeafInputs(view.Page()), "");
}

TEST_F(Views, ThePictureThatTheArrowKeysHaveReachedIsTakenByTabAndEnter) {
    SiteInfoView view(doc);
    view.OnUpdate(nullptr, kNewIntersection);
    auto& grid = *view.Page().FindControl<CGridCtrl>("approachInfo");
    constexpr int kNorthThrough = 8;
    grid.Enter(arLanes, kNorthThrough, "21");
    for (const auto& [key, picture] :
         {std::pair{Qt::Key_Tab, "22"}, {Qt::Key_Return, "23"}, {Qt::Key_Escape, "23"}}) {
        grid.FocusCellAt(kNorthThrough, arLanes, true);
        QTimer::singleShot(0, [key = key] {
            QWidget& menu = *QApplication::activePopupWidget();
            QTest::keyClick(menu.focusWidget(), Qt::Key_Down);
            QTest::keyClick(menu.focusWidget(), key);
            menu.close();
        });
        grid.KeyDown(Key::Enter, {}); // until the list is closed
        EXPECT_EQ(grid.GetCells(kNorthThrough, arLanes), picture) << key;
    }
}

TEST_F(Views, EveryPageFillsItsTextsAndChartsUnderEveryStandard) {
    Site().FindApproach(kNorthbound)->crossingRailMovements.Set(kThrough);
    for (const auto& [mode, name] : kStandardNames) {
        doc.GetStudy()->MUTCDMode.Set(mode);
        doc.FinishAnalysis();
        for (const WarrantPage& page : WarrantPages()) {
            if (!page.IsIn(GetWarrantRuleSet())) continue;
            WarrantPageView view(doc, page);
            view.resize(1200, 900);
            view.show();
            EXPECT_EQ(DeafInputs(view.Viewer()), "") << page.page;
            for (const QLabel* literal : view.Viewer().findChildren<QLabel*>())
                EXPECT_NE(literal->text(), "") << literal->objectName().toStdString();
            EXPECT_TRUE(view.heading->statusLine->text().startsWith(name)) << page.page;
        }
    }
}

TEST_F(Views, NumbersAreTakenAsTheyAreMeantInEveryLanguage) {
    struct : ScriptedPrompts {
        using ScriptedPrompts::ScriptedPrompts;
        int Message(const MessagePrompt&) override { return mrOk; }
    } patient{{}};
    std::set<std::pair<QLocale::Language, std::string>> tried; // several pages have the same grids
    Site().FindApproach(kNorthbound)->crossingRailMovements.Set(kThrough);
    for (const QLocale::Language language : kTypingLanguages) {
        const SpokenLanguage spoken(language, DecimalSign::OfTheRegion);
        for (const WarrantPage& page : WarrantPages()) {
            if (!page.IsIn(GetWarrantRuleSet())) continue;
            SCOPED_TRACE(page.page);
            WarrantPageView view(doc, page);
            view.resize(1200, 900);
            view.show();
            view.activateWindow();
            TypedFields(view).HoldToTheLaw({"12,5", {12.5}});
            for (auto* control : view.Viewer().findChildren<QWidget*>()) {
                auto* grid = dynamic_cast<CGridCtrl*>(control);
                if (!grid || grid->RowCount() <= kSeven || !grid->CanCut()) continue;
                if (!tried.insert({language, view.Viewer().GetControlName(control)}).second)
                    continue;
                for (const TypedText& text : TypedTexts()) {
                    const std::string before = grid->GetCells(2, kSeven);
                    grid->Enter(kSeven, 2, StoredText(QString::fromUtf8(text.typed)));
                    doc.FinishAnalysis();
                    const std::string after = grid->GetCells(2, kSeven);
                    EXPECT_TRUE(IsWhatWasTyped(text, before.c_str(), after.c_str()))
                        << text.typed << " became " << after << ", from " << before;
                }
            }
        }
    }
}

TEST_F(Views, TheChartShowsTheOwnLanesInFrontAndKeepsHoursInside) {
    FourHourVolumeCriterion criterion;
    criterion.SetIntersection(&Site());
    criterion.metHours = {{0, 1500, 400}, {kHour, 1400, 700}};
    const ChartContent chart = FourHourChart(criterion, Site());
    EXPECT_EQ(chart.series[1].points, (std::vector<QPointF>{{1396, 400}, {1400, 496}}));
    const ChartSeries& own = chart.series[3];
    EXPECT_TRUE(own.name == "1 Major, 1 Minor" && own.penWidth == 2 && own.points.size() == 500);
    EXPECT_NEAR(own.points[350].y(), 81.645, 1e-9); // at 1100
    EXPECT_EQ(own.points[400].y(), 80);
}

TEST_F(Views, WithoutAMajorStreetAPageGivesNoVerdict) {
    for (const int32_t direction : {kEastbound, kWestbound})
        Site().FindApproach(direction)->major.Set(0);
    doc.FinishAnalysis();
    WarrantPageView view(doc, WarrantPages()[0]);
    view.show();
    EXPECT_EQ(view.heading->statusLine->text(), "N/A: No major street is marked");
    EXPECT_EQ(Text(view, "warrant1AStatus"), "N/A");
    Site().FindApproach(kEastbound)->major.Set(1);
    doc.FinishAnalysis();
    EXPECT_TRUE(view.heading->statusLine->text().endsWith("Warrant NOT MET"));
    EXPECT_NE(Text(view, "warrant1AStatus"), "N/A");
}

TEST_F(Views, ACellKeepsItsCountWhenNoneIsTyped) {
    VehVolumesView view(doc);
    CGridCtrl& grid = view.Grid();
    Paste(grid, kSeven, 8, "31");
    for (const char* typed : {"-1200", "2147483647", "abc", "1e3"}) {
        user.answers.assign(1, {mrOk});
        Paste(grid, kSeven, 8, typed);
        EXPECT_EQ(grid.GetCells(8, kSeven), "31") << typed;
        EXPECT_THAT(user.answers, testing::IsEmpty()) << typed;
    }
    EXPECT_EQ(Site().FindApproach(kNorthbound)->GetVolumeInHour(7 * kHour), 31);

    SiteInfoView site(doc);
    CGridCtrl& approaches = *site.Page().FindControl<CGridCtrl>("approachInfo");
    for (const auto& [typed, kept] : {std::pair{"35", 35}, {"abc", 35}, {"-5", 35}}) {
        Paste(approaches, arSpeedLimit, 7, typed);
        EXPECT_EQ(Site().FindApproach(kNorthbound)->speedLimit.value, kept) << typed;
    }
}

TEST_F(Views, ABlockIsPastedByTheMenuOfAnOpenCellToo) {
    WatchTextBoxes(*qApp);
    VehVolumesView view(doc);
    CGridCtrl& grid = view.Grid();
    view.show();
    grid.FocusCellAt(8, kSeven, true);
    QTest::keyClick(&grid, Qt::Key_F2);
    auto* cell = grid.findChild<QLineEdit*>();
    QFocusEvent menu(QEvent::FocusOut, Qt::PopupFocusReason);
    QApplication::sendEvent(cell, &menu);
    EXPECT_TRUE(cell->isVisible());
    QApplication::clipboard()->setText("31\n45\n");
    PressPaste(*cell);
    EXPECT_EQ(Site().FindApproach(kNorthbound)->GetVolumeInHour(7 * kHour), 76);
    CopyInCalc("12", "<tr><td><br></td></tr><tr><td>12</td></tr>");
    QTest::keyClick(&grid, Qt::Key_F2);
    PressPaste(*cell);
    EXPECT_EQ(Site().FindApproach(kNorthbound)->GetVolumeInHour(7 * kHour), 12);
}

TEST_F(Views, TheDaysCountsTakeThePlaceOfAnHourWithoutATimeOfDay) {
    const Approach& north = *Site().FindApproach(kNorthbound);
    const auto handOver = [&] {
        user.answers = {{mrYes}, {mrOk}}; // the intersection exists, and has other legs
        ImportCombinedFile(doc, File("[Nodes]\nN\nINTID,TYPE\n12,0\n\n[Links]\nL\n\n[Lanes]\nL\n"
                                     "RECORDNAME,INTID,NBT\nVolume,12,402\n"));
        EXPECT_EQ(north.GetVolumeInHour(0), 402);
    };
    handOver();
    ImportVolumeFile(doc, File("Turning Movement Count\n15 Minute Counts\nDATE,TIME,INTID,EBT\n"
                               "1/2/26,0715,12,31\n"));
    EXPECT_EQ(north.vehicleVolumes.GetCount(), 0);
    Undo();
    EXPECT_EQ(north.GetVolumeInHour(0), 402);
    VehVolumesView view(doc);
    Paste(view.Grid(), kSeven, 2, "31");
    EXPECT_EQ(north.vehicleVolumes.GetCount(), 0);
}

TEST_F(Views, AnApproachThatSomebodyHasTakenOutStaysOutWhenCountsArrive) {
    user.answers = {{mrYes}, {mrOk}}; // the intersection exists, and has other legs
    ImportCombinedFile(doc, File("[Nodes]\nN\nINTID,TYPE\n12,0\n\n[Links]\nL\n\n[Lanes]\nL\n"
                                 "RECORDNAME,INTID,NBT,SBT\nVolume,12,402,0\n"));
    Approach& south = *Site().FindApproach(kSouthbound);
    south.include.Set(0);
    ImportVolumeFile(doc, File("DATE,TIME,INTID,NBT,SBT\n1/2/26,0715,12,31,28\n"));
    EXPECT_FALSE(south.include.IsSet());
    EXPECT_EQ(south.GetVolumeInHour(7 * kHour), 28);
    Undo();

    VehVolumesView view(doc);
    Paste(view.Grid(), kSeven, 2 + 2 * 3 + 1, "31\t\t\t28");
    EXPECT_FALSE(south.include.IsSet());
    EXPECT_EQ(south.GetVolumeInHour(7 * kHour), 28);
}

TEST_F(Views, TheAverageOfAnHourIsThatOfItsDays) {
    user.answers.assign(1, {mrOk}); // there are two days
    ImportVolumeFile(doc, File("DATE,TIME,INTID,NBL,NBT\n1/2/26,0700,12,10,3\n1/2/26,0715,12,10,3\n"
                               "1/2/26,0730,12,10,3\n1/2/26,0745,12,10,3\n"
                               "1/3/26,0700,12,11,4\n1/3/26,0715,12,11,4\n"
                               "1/3/26,0730,12,11,4\n1/3/26,0745,12,11,4\n"));
    EXPECT_EQ(Site().FindApproach(kNorthbound)->GetVolumeInHour(7 * kHour), 4 * 10.5 + 4 * 3.5);
}

TEST_F(Views, HoursAndThePeakHourAmongThemAreOneDay) {
    ImportVolumeFile(doc, File("DATE,TIME,INTID,NBT\n1/2/26,0700,12,200\n1/2/26,0715,12,240\n"
                               "1/2/26,0800,12,220\n1/2/26,0900,12,180\n"));
    EXPECT_TRUE(user.asked.empty());
    EXPECT_EQ(Site().FindApproach(kNorthbound)->GetVolumeInHour(7 * kHour), 50 + 3 * 55);
}

TEST_F(Views, CountFilesReplaceCountsAndTellOnceWhatTheySkip) {
    user.answers.assign(4, {mrOk});
    const auto counts = File(
        "Turning Movement Count\n\n15 Minute Counts\nDATE,TIME,INTID,NBL,NEBT\n1/2/26,715,12,31,6\n"
        "1/2/26,715,7,1,1\n1/2/26,730,7,1,1\n1/2/26,,12,1,1\n1/2/26,2500,12,1,1\n1/3/"
        "26,715,12,33,\n");
    ImportVolumeFile(doc, counts);
    ImportVolumeFile(doc, counts);
    EXPECT_EQ(user.asked.front(), "Counts of 2 days: each time of day has their average.\n"
                                  "Intersection ID 7 does not exist, skipping...\n"
                                  "Left out, line 8: no time of day\n"
                                  "Left out, line 9: \"2500\" is no time of day");
    const Approach& north = *Site().FindApproach(kNorthbound);
    ASSERT_EQ(north.vehicleVolumes.GetCount(), 1);
    EXPECT_EQ(north.FindVehicleVolume(7 * kHour + 900, kLeft)->volume.value, 32);
    EXPECT_EQ(Site().FindApproach(16)->GetVolumeInHour(7 * kHour), 6);

    ImportVolumeFile(
        doc, File("Turning Movement Count;\n15 Minute Counts;\nDATE;TIME;INTID;NBL;NET;NBU\n"
                  "1/5/26;0715;12;29?;8;1\n1/5/26;0730;12;35?;9*;\n"));
    EXPECT_EQ(north.GetVolumeInHour(7 * kHour), 32 + 35);
    EXPECT_EQ(Site().FindApproach(16)->GetVolumeInHour(7 * kHour), 8);
    Undo();

    user.answers.assign(1, {mrOk});
    ImportVolFiles(
        doc, {File("\n\n\n\nTIME  NBL NBR\n\n07:15 40 6 99\n0730 1,041\n0710 1 1\n0745 1 1\n")});
    EXPECT_EQ(user.asked.back(), "Non 15-minute volume, unable to import.");
    EXPECT_EQ(north.GetVolumeInHour(7 * kHour), 1087);
    Undo();
    EXPECT_EQ(north.GetVolumeInHour(7 * kHour), 32);
}

// A morning and an evening on the same form, and two people who have counted two legs each.
TEST_F(Views, EmptyCellsEraseNoCountsOfOthers) {
    const Approach &north = *Site().FindApproach(kNorthbound),
                   &east = *Site().FindApproach(kEastbound);
    const std::string names = "DATE,TIME,INTID,NBL,NBT,EBT\n";
    ImportVolumeFile(doc, File(names + "1/2/26,0700,12,1,41,\n1/2/26,0715,12,2,,\n"
                                       "1/2/26,0730,12,3,38,\n1/2/26,1600,12,,,\n"));
    ImportVolumeFile(doc, File(names + "1/2/26,0700,12,,,77\n1/2/26,0715,12,,,81\n"
                                       "1/2/26,0730,12,,,69\n1/2/26,1600,12,,,\n"));
    ImportVolumeFile(doc, File(names + "1/2/26,0700,12,,,\n1/2/26,0715,12,,,\n"
                                       "1/2/26,0730,12,,,\n1/2/26,1600,12,5,60,90\n"));
    EXPECT_EQ(north.GetVolumeInHour(7 * kHour), 1 + 41 + 2 + 3 + 38);
    EXPECT_EQ(east.GetVolumeInHour(7 * kHour), 77 + 81 + 69);
    EXPECT_EQ(north.GetVolumeInHour(16 * kHour), 65);
    // Without the left turns of 7:00 and 7:15
    ImportVolumeFile(doc, File(names + "1/2/26,0700,12,,41,\n1/2/26,0715,12,,,\n"
                                       "1/2/26,0730,12,3,38,\n"));
    EXPECT_EQ(north.GetVolumeInHour(7 * kHour), 41 + 3 + 38);
    // One of them counts the left turns, the other the rest; both change streets at eight.
    ImportVolumeFile(doc, File(names + "1/2/26,0745,12,7,,\n1/2/26,0800,12,,,55\n"));
    ImportVolumeFile(doc, File(names + "1/2/26,0745,12,,29,88\n1/2/26,0800,12,8,62,\n"));
    EXPECT_EQ(north.GetVolumeInHour(7 * kHour), 41 + 3 + 38 + 7 + 29);
    EXPECT_EQ(north.GetVolumeInHour(8 * kHour), 8 + 62);
    EXPECT_EQ(east.GetVolumeInHour(8 * kHour), 55);
    // Typed zeros are counts. A written hour has none: there the leg's other volumes tell.
    ImportVolumeFile(doc, File(names + "1/2/26,0800,12,0,60,\n"));
    EXPECT_EQ(north.GetVolumeInHour(8 * kHour), 60);
    ImportVolumeFile(
        doc, File("Turning Movement Count\n60 Minute Counts\n" + names + "1/2/26,0700,12,,120,\n"));
    EXPECT_EQ(north.GetVolumeInHour(7 * kHour), 120);
    EXPECT_EQ(east.GetVolumeInHour(7 * kHour), 77 + 81 + 69 + 88);
}

// Each has a board with keys for all legs, and a leg of his own; one has stopped at 7:20.
TEST_F(Views, TwoCountBoardsAtOneIntersectionKeepEachOthersLegs) {
    const Approach &north = *Site().FindApproach(kNorthbound),
                   &east = *Site().FindApproach(kEastbound);
    const std::string head = "\n\n\n\nTIME NBL NBT EBT\n\n";
    const auto first = File(head + "0700 0 41 0\n0715 2 0 0\n0720 1 1 1\n"),
               second = folder / "second.vol";
    std::ofstream(second) << head + "0700 0 0 77\n0715 0 0 81\n";
    for (const auto& files : {std::vector{first}, {second}, {first, second}}) {
        user.answers.assign(1, {mrOk});
        ImportVolFiles(doc, files);
    }
    EXPECT_EQ(north.GetVolumeInHour(7 * kHour), 41 + 2);
    EXPECT_EQ(east.GetVolumeInHour(7 * kHour), 77 + 81);
}

// The main street on Friday, the other on Saturday, who began earlier
TEST_F(Views, StreetsCountedOnDifferentDaysKeepTheirTraffic) {
    const Approach &north = *Site().FindApproach(kNorthbound),
                   &east = *Site().FindApproach(kEastbound);
    const std::string names = "60 Minute Counts\nDATE,TIME,INTID,NBT,EBT\n";
    ImportVolumeFile(doc, File(names + "1/1/26,0600,12,50,60\n1/1/26,0700,12,70,80\n"));
    ImportVolumeFile(doc, File(names + "1/2/26,0700,12,,522\n1/2/26,0800,12,,481\n"
                                       "1/3/26,0600,12,88,\n1/3/26,0700,12,161,\n"
                                       "1/3/26,0800,12,150,\n"));
    EXPECT_EQ(east.GetVolumeInHour(7 * kHour), 522);
    EXPECT_EQ(east.GetVolumeInHour(8 * kHour), 481);
    EXPECT_EQ(north.GetVolumeInHour(7 * kHour), 161);
    EXPECT_EQ(north.GetVolumeInHour(6 * kHour), 88);
    EXPECT_EQ(east.GetVolumeInHour(6 * kHour), 60) << "the other file has nothing of it";
}

// On Thursday a camera has failed, or somebody came at half past seven and a spreadsheet sums up.
TEST_F(Views, AGapInOneDayOfACountHalvesNoVolume) {
    for (const char* counts :
         {"1/1/26,0700,12,41\n1/1/26,0715,12,\n1/1/26,0730,12,\n1/1/26,0745,12,37\n"
          "1/2/26,0700,12,39\n1/2/26,0715,12,44\n1/2/26,0730,12,46\n1/2/26,0745,12,35\n",
          "1/1/26,0700,12,\n1/1/26,0715,12,\n1/1/26,0730,12,47\n1/1/26,0745,12,37\n"
          "1/1/26,07:00-08:00,12,84\n1/2/26,0700,12,40\n1/2/26,0715,12,44\n1/2/26,0730,12,45\n"
          "1/2/26,0745,12,35\n1/2/26,07:00-08:00,12,164\n"}) {
        user.answers = {{mrOk}};
        ImportVolumeFile(doc, File("DATE,TIME,INTID,NBT\n" + std::string(counts)));
        EXPECT_EQ(Site().FindApproach(kNorthbound)->GetVolumeInHour(7 * kHour), 40 + 44 + 46 + 36)
            << counts;
    }
}

TEST_F(Views, AWeekendsCountsGoWhereTheirUserSays) {
    const Approach& north = *Site().FindApproach(kNorthbound);
    const std::string names = "60 Minute Counts\nDATE,TIME,INTID,NBT\n";
    ImportVolumeFile(doc, File(names + "10/16/26,0700,12,41\n10/16/26,0800,12,43\n")); // Friday
    for (const auto& [answer, normal, ofWeekend] :
         {std::tuple{mrNone, 41 + 43, 0}, {mrYes, 41 + 43, 31 + 37}, {mrNo, 31 + 37, 0}}) {
        user.answers = {{answer}};
        ImportVolumeFile(doc, File(names + "10/17/26,0700,12,31\n10/18/26,0800,12,37\n"));
        EXPECT_EQ(north.GetVolumeInHour(7 * kHour) + north.GetVolumeInHour(8 * kHour), normal);
        EXPECT_EQ(north.GetWeekendVolumeInHour(7 * kHour) + north.GetWeekendVolumeInHour(8 * kHour),
                  ofWeekend);
        if (answer != mrNone) Undo();
    }
    user.answers = {{mrOk}};
    ImportVolumeFile(doc, File(names + "10/17/26,0700,7,31\n"));
    EXPECT_EQ(user.asked.back(), "Intersection ID 7 does not exist, skipping...");
}

TEST_F(Views, AnHoursCountsAndThoseOfAnApproachThatNobodyIncludedTakePart) {
    const Approach& south = *Site().FindApproach(kSouthbound);
    ImportVolumeFile(doc, File("DATE,TIME,INTID,SBT,WBR,WBR2\n1/2/26,07:00-08:00,12,202,31,14\n"));
    // Two turns to one side are one here.
    EXPECT_EQ(Site().FindApproach(kWestbound)->GetMovementVolumeInHour(7 * kHour, kRight), 45);
    EXPECT_TRUE(south.include.IsSet());
    EXPECT_EQ(south.GetVolumeInHour(7 * kHour), 202);
    EXPECT_EQ(south.FindVehicleVolume(7 * kHour, kThrough)->volume.value, 51);
    Undo();
    EXPECT_FALSE(south.include.IsSet());

    VehVolumesView view(doc);
    user.answers.assign(1, {mrOk});
    constexpr int kSouthThrough = 2 + 3 * 3 + 1;
    Paste(view.Grid(), kSeven, kSouthThrough, "12.3\nabc\nx\n14.6");
    EXPECT_EQ(south.GetVolumeInHour(7 * kHour), 27);
    EXPECT_TRUE(south.include.IsSet());
    EXPECT_THAT(user.asked.back(), testing::AllOf(testing::HasSubstr("\"abc\" is no count"),
                                                  testing::HasSubstr("(and 1 more)")));
}

TEST_F(Views, TimesAndCountsAreReadInEveryForm) {
    const Approach& north = *Site().FindApproach(kNorthbound);
    for (const auto& [time, begin] : {std::pair{"715", 435},
                                      {"7:15 AM", 435},
                                      {"07:15:00", 435},
                                      {"7:15 PM", 1155},
                                      {"0", 0}}) {
        ImportVolumeFile(doc,
                         File("Turning Movement Count,,\n15 Minute Counts,,\nTIME,INTID,NBT\n" +
                              std::string(time) + ",12,\"1,204\"\n"));
        ASSERT_EQ(north.vehicleVolumes.GetCount(), 1) << time;
        EXPECT_EQ(north.vehicleVolumes.GetAt(0)->beginTime.value, begin * 60) << time;
        EXPECT_EQ(north.vehicleVolumes.GetAt(0)->volume.value, 1204);
        Undo();
    }
    for (const char* count : {"1.250", "1 250?", "1'250", "1\u202F250"}) { // as in French
        ImportVolumeFile(
            doc, File("Turning Movement Count;\n15 Minute Counts;\nTIME;INTID;NBT\n7:00;12;" +
                      std::string(count) + "\n"));
        EXPECT_EQ(north.GetVolumeInHour(7 * kHour), 1250) << count;
        Undo();
    }
}

TEST_F(Views, TheListSortsByNumberAndAClickMakesAnIntersectionCurrent) {
    IntersectionView view(doc);
    user.answers = {{mrOk}, {mrOk}, {mrYes}};
    ImportLayoutFile(
        doc, File("Layout Data\nINTID,INTNAME\n12,Again\n100,Far\n9,Near\n9,Nearer\n9,a,b\n"));
    EXPECT_EQ(user.asked.back(),
              "Intersection ID 12 exists, skipping...\nIntersection ID 9 exists, skipping...");
    auto& list = *view.findChild<QTreeWidget*>();
    EXPECT_EQ(list.topLevelItem(0)->text(1), "Main & Elm");
    list.sortByColumn(0, Qt::AscendingOrder);
    list.setCurrentItem(list.topLevelItem(2));
    EXPECT_EQ(Site().GetName(), "Far");
    OnDeleteIntersection(doc, nullptr);
    EXPECT_EQ(list.currentItem(), list.topLevelItem(1));
    Undo();
    EXPECT_EQ(list.topLevelItemCount(), 3);
}

} // namespace

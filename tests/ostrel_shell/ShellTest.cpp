#include "BandedPreview.h"
#include "Brindle.h"
#include "CountedIntersection.h"
#include "DataViews.h"
#include "Dialogs.h"
#include "EditCommands.h"
#include "Folders.h"
#include "HTMLViewer.h"
#include "MainFrame.h"
#include "MenuLetters.h"
#include "MultipleReportDlg.h"
#include "ScriptedPrompts.h"
#include "SplashMain.h"
#include "StatusView.h"
#include "SummaryView.h"
#include "TabFrame.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include "TextBoxes.h"
#include <gmock/gmock.h>
#include <QTest>
#include <QtWidgets>

using namespace ostrel;
using namespace testing;
namespace fs = std::filesystem;

namespace {

constexpr const char* kNetwork = "[Network]\nN\nRECORDNAME,DATA\nScenarioTime,5:15 "
                                 "pm\n\n[Nodes]\nN\nINTID,TYPE\n3,0\n\n[Links]\nL\n\n[Lanes]"
                                 "\nL\nRECORDNAME,INTID,NBT\nVolume,3,400\n";

class Shell : public Test {
protected:
    Shell() {
        fs::copy(SourceFolder() / "resources/ostrel10/Reports", ProgramFolder() / "Reports",
                 fs::copy_options::recursive | fs::copy_options::overwrite_existing);
        auto made = std::make_shared<Study>();
        made->MUTCDMode.value = kFederal2009;
        for (const auto& [id, name, minor] :
             {std::tuple{2, "Busy Corner", 333}, {5, "Quiet Corner", 11}}) {
            const Intersection& site = made->intersections.Add(MakeCrossroads(id, name), false);
            CountHours(site.FindApproach(kEastbound)->vehicleVolumes, 7, 8, 900);
            CountHours(site.FindApproach(kEastbound)->pedVolumes, 7, 8, minor);
            CountHours(site.FindApproach(kNorthbound)->vehicleVolumes, 7, 8, minor);
        }
        SaveStudy(*made, study);
        frame.Files().Open(study);
        document.SetModifiedFlag(false);
    }
    ~Shell() override { CloseBrindle(); }

    void Do(const char* command) { frame.Command(command)->trigger(); }
    void Answer(std::initializer_list<ScriptedPrompts::Answer> answers) {
        prompts.answers = answers;
        prompts.asked.clear();
    }
    Intersection& Current() { return *document.GetCurrentIntersection(); }
    QStringList TabLabels() {
        const auto* strip = frame.Tabs().findChild<QTabBar*>("", Qt::FindDirectChildrenOnly);
        QStringList labels;
        for (int tab = 0; tab < strip->count(); ++tab)
            labels << (strip->isTabEnabled(tab) ? "" : "-") +
                          strip->tabText(tab).remove("Warrant").trimmed();
        return labels;
    }
    std::string ShownReport() {
        std::string text;
        for (QDialog* window : frame.findChildren<QDialog*>())
            if (const auto* viewer = dynamic_cast<BandedPreview*>(window);
                viewer && viewer->isVisible())
                for (int page = 1; page <= viewer->Run().PageCount(); ++page)
                    text += viewer->Run().PageText(page).toStdString();
        return text;
    }

    TemporaryFolder folder;
    fs::path study = folder / "a.swn", autosave = folder / "a.swn.sav";
    ScriptedPrompts prompts{};
    CMainFrame frame;
    COstrelDoc& document = frame.Document();
};

} // namespace

TEST_F(Shell, AnEditIsAnalysedInIdleTimeAndTheTabsFollowFlagsAndStandard) {
    EXPECT_EQ(TabLabels().join(' '), "Summary 1 2 3 4 5 6 7 8 9 AWSC");
    EXPECT_TRUE(GetWarrantRuleSet().warrant1->met);
    Current().FindApproach(kNorthbound)->include.Set(0);
    EXPECT_TRUE(GetWarrantRuleSet().warrant1->met); // the edit did not wait
    while (document.needsAnalysis || document.analysisRunning) QCoreApplication::processEvents();
    EXPECT_FALSE(GetWarrantRuleSet().warrant1->met);

    HTMLViewer& status = *frame.Tabs().GetSummaryView()->statusView->viewer;
    status.customLink.Fire("warrant5");
    EXPECT_EQ(frame.Tabs().CurrentTab(), 5);
    status.FindControl<QCheckBox>("warrant5Check")->click();
    EXPECT_EQ(frame.Tabs().CurrentTab(), 0);
    EXPECT_EQ(TabLabels().join(' '), "Summary 1 2 3 4 -5 6 7 8 9 AWSC");

    auto* standards = frame.findChild<QToolBar*>()->findChild<QComboBox*>();
    standards->setCurrentText("California 2012");
    Q_EMIT standards->activated(1);
    EXPECT_EQ(TabLabels().join(' '), "Summary 1 2 3 4 6 7 8 9 Bicycle AWSC");
    Do("OnEditUndo");
    Do("OnEditUndo");
    EXPECT_EQ(standards->currentText(), "Federal 2009");
    EXPECT_EQ(TabLabels().join(' '), "Summary 1 2 3 4 5 6 7 8 9 AWSC");
    EXPECT_EQ(frame.Tabs().ViewInFront(), frame.Tabs().GetSummaryView());
}

TEST_F(Shell, UndoingAnAdditionLeavesNoRemovedIntersectionCurrent) {
    EXPECT_EQ(document.NextFreeIntersectionId(), 1);
    document.SetCurrentIntersection(
        nullptr, &document.GetStudy()->intersections.Add(MakeCrossroads(1), true));
    Do("OnEditUndo");
    EXPECT_EQ(Current().id.value, 2);
}

TEST_F(Shell, NotesBeingTypedOutlastAnAnalysisAndAreSaved) {
    HTMLViewer& status = *frame.Tabs().GetSummaryView()->statusView->viewer;
    const auto box = [&] { return status.FindControl<QPlainTextEdit>("notes"); };
    const QString notes = "</textarea><img src=x>\né" + QString(200, 'x');
    box()->setFocus();
    box()->insertPlainText(notes);
    Current().includeWarrant2.Set(0);
    document.FinishAnalysis();
    box()->insertPlainText("!");
    EXPECT_EQ(box()->toPlainText(), notes + "!");
    Do("OnFileSave");
    EXPECT_THAT(LoadStudy(study)->intersections.GetAt(0)->notes.value,
                AllOf(HasSubstr("x>\n\xe9x"), EndsWith("x!")));
}

TEST_F(Shell, ACountThatIsBeingTypedIsSavedWithAnotherWindowInFront) {
    WatchTextBoxes(*qApp);
    auto* tabs = frame.Tabs().GetSummaryView()->findChild<QTabWidget*>();
    auto* volumes = static_cast<VehVolumesView*>(tabs->widget(2));
    tabs->setCurrentWidget(volumes);
    frame.show();
    frame.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    constexpr int kEight = 82, kNorthThrough = 8;
    volumes->Grid().setFocus();
    volumes->Grid().FocusCellAt(kNorthThrough, kEight, true);
    QTest::keyClicks(&volumes->Grid(), "7");
    QTest::keyClicks(QApplication::focusWidget(), "7");
    QWidget other;
    other.show();
    other.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
    EXPECT_FALSE(document.IsModified()) << "there may be more to type";
    Answer({{mrCancel}, {mrYes}});
    EXPECT_FALSE(frame.close());
    EXPECT_EQ(frame.focusWidget(), &volumes->Grid()) << "the next keys are meant for it, too";
    EXPECT_TRUE(frame.close());
    const auto saved = LoadStudy(study);
    EXPECT_EQ(saved->FindIntersection(2)->FindApproach(kNorthbound)->GetVolumeInHour(20 * kHour),
              77);
}

TEST_F(Shell, ATableHasTheKeysAgainAfterACommandAndWhenItsPageComesBack) {
    frame.show();
    frame.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    auto* pages = frame.Tabs().GetSummaryView()->findChild<QTabWidget*>();
    const auto type = [&](int page) -> CGridCtrl& {
        pages->setCurrentIndex(page);
        CGridCtrl& grid = static_cast<CountsView*>(pages->widget(page))->Grid();
        grid.setFocus();
        QTest::keyClicks(&grid, "7");
        return grid;
    };
    constexpr int kVehicles = 2, kPedestrians = 3;
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"a command", [&] { StoreWhatIsTyped(frame); }},
        {"another table",
         [&] {
             type(kPedestrians);
             pages->setCurrentIndex(kVehicles);
         }},
        {"a warrant's page",
         [&] {
             frame.ShowTabByLabel("Warrant 1");
             frame.ShowTabByLabel("Summary");
         }},
        {"the list of intersections", [&] {
             frame.findChild<QTreeWidget*>()->setFocus();
             type(kPedestrians);
             pages->setCurrentIndex(kVehicles);
         }}};
    for (const auto& [way, leaveAndComeBack] : ways) {
        const CGridCtrl& grid = type(kVehicles);
        leaveAndComeBack();
        EXPECT_EQ(QApplication::focusWidget(), &grid) << way;
    }

    type(kVehicles);
    frame.findChild<QTreeWidget*>()->setFocus();
    pages->setCurrentIndex(kPedestrians);
    frame.ShowTabByLabel("Warrant 1");
    frame.Tabs().ViewInFront()->findChild<QCheckBox*>()->setFocus();
    frame.ShowTabByLabel("Summary");
    EXPECT_TRUE(QApplication::focusWidget()->isVisible()) << "nothing is typed out of sight";
}

// As a remote desktop's viewer sends it whenever its user leaves.
TEST_F(Shell, ALoneAltLeavesTheKeysInTheirPlaceButForALetterThatOpensAMenu) {
    OpenMenusByLetters(*qApp);
    frame.show();
    frame.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    const auto press = [&](Qt::Key key) { QTest::keyClick(frame.windowHandle(), key); };
    auto* pages = frame.Tabs().GetSummaryView()->findChild<QTabWidget*>();
    pages->setCurrentIndex(2);
    CGridCtrl& counts = static_cast<CountsView*>(pages->currentWidget())->Grid();
    constexpr int kEight = 82, kNorthThrough = 8;
    counts.setFocus();
    counts.FocusCellAt(kNorthThrough, kEight, true);
    for (const Qt::Key key : {Qt::Key_1, Qt::Key_2, Qt::Key_Return, Qt::Key_3, Qt::Key_Return}) {
        press(Qt::Key_Alt);
        press(key);
    }
    EXPECT_EQ(counts.GetCells(kNorthThrough, kEight), "12");
    EXPECT_EQ(counts.GetCells(kNorthThrough, kEight + 1), "3");
    const auto opensMenu = [&] {
        press(Qt::Key_F);
        return QApplication::activePopupWidget() != nullptr;
    };
    for (const auto& [key, with] : {std::pair{Qt::Key_Backspace, Qt::AltModifier}, // "Undo"
                                    {Qt::Key_Alt, Qt::ControlModifier}}) {
        QTest::keyClick(frame.windowHandle(), key, with);
        EXPECT_FALSE(opensMenu()) << "Alt came with other keys: " << key;
        press(Qt::Key_Escape);
    }
    press(Qt::Key_Alt);
    QTest::mouseMove(frame.windowHandle(), {200, 200}); // by the hand that lies on it
    ASSERT_TRUE(opensMenu());
    press(Qt::Key_Alt);
    press(Qt::Key_9);
    EXPECT_EQ(counts.GetCells(kNorthThrough, kEight + 2), "");
}

TEST_F(Shell, TheStatusPageNamesTheInputsThatAVerdictLacks) {
    const auto told = [&] {
        document.FinishAnalysis();
        QString text;
        ForEachItem(frame.Tabs().GetSummaryView()->statusView->viewer->Document().Items(),
                    [&](const HTMLItem& item) { text += item.text; });
        return text.section("Warrant Status", 1).section("Warrant 1 -", 0, 0).toStdString();
    };
    EXPECT_THAT(told(), Not(AnyOf(HasSubstr("lanes"), HasSubstr("hours"))));
    for (const int32_t bit : {kEastbound, kWestbound, kNorthbound}) // nobody comes westbound
        Current().FindApproach(bit)->thruLanes.Set(0);
    Current().approaches.GetAt(7)->include.value = -1; // unset, as a study file may leave it
    auto& counts = Current().FindApproach(kEastbound)->vehicleVolumes;
    counts.Remove(*counts.GetAt(3), true);
    EXPECT_THAT(
        told(),
        AllOf(HasSubstr("No lanes are entered for EB, NB in Site Information: one is "
                        "assumed."),
              HasSubstr("Vehicles were counted in 7 of the 8 hours that warrant 1 needs.")));
    Approach& side = *Current().FindApproach(kNorthbound);
    side.rightLanes.Set(1);
    side.includedMovements.Set(kLeft | kThrough);
    EXPECT_THAT(told(), HasSubstr("for EB in Site")) << "the side street's lane is entered";
    while (counts.GetCount() > 0) counts.Remove(*counts.GetAt(0), true);
    Current().FindApproach(kEastbound)->thruLanes.Set(1);
    EXPECT_THAT(told(), AllOf(HasSubstr("counted on EB, SB."), Not(HasSubstr("hours"))));
    for (const int32_t bit : {kEastbound, kSouthbound})
        Current().FindApproach(bit)->thruLanes.Set(0);
    EXPECT_THAT(told(), HasSubstr("counted in 0 of the 8 hours"));
    for (const Warrant warrant :
         {Warrant::One, Warrant::Two, Warrant::Three, Warrant::Seven, Warrant::Eight})
        (Current().*RowOf(warrant).include).Set(0);
    EXPECT_THAT(told(), Not(AnyOf(HasSubstr("lanes"), HasSubstr("hours"))));
}

TEST_F(Shell, AClickOnAStandardLeavesTheKeysWhereTheyWere) {
    WatchTextBoxes(*qApp);
    frame.show();
    frame.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    auto* standards = frame.findChild<QToolBar*>()->findChild<QComboBox*>();
    const auto click = [&](const char* standard) {
        QTest::mouseClick(standards, Qt::LeftButton);
        QAbstractItemView& list = *standards->view();
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&list));
        const QModelIndex entry =
            standards->model()->index(standards->findText(standard), standards->modelColumn());
        QTest::qWait(QApplication::doubleClickInterval()); // else it is still the first click
        QTest::mouseMove(list.viewport(), list.visualRect(entry).center());
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.visualRect(entry).center());
        EXPECT_EQ(standards->currentText(), standard);
    };
    auto* tabs = frame.Tabs().GetSummaryView()->findChild<QTabWidget*>();
    auto* volumes = static_cast<VehVolumesView*>(tabs->widget(2));
    tabs->setCurrentWidget(volumes);
    constexpr int kEight = 82, kNorthThrough = 8;
    volumes->Grid().setFocus();
    volumes->Grid().FocusCellAt(kNorthThrough, kEight, true);
    QTest::keyClicks(&volumes->Grid(), "7");
    click("Federal 2003");
    EXPECT_EQ(Current().FindApproach(kNorthbound)->GetVolumeInHour(20 * kHour), 7);

    frame.Tabs().GetSummaryView()->statusView->viewer->customLink.Fire("warrant8");
    frame.Tabs().ViewInFront()->findChild<QLineEdit*>()->setFocus(); // its page closes
    click("Federal 2009");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Down);
    EXPECT_EQ(Current().id.value, 5);
    EXPECT_EQ(standards->currentText(), "Federal 2009");
    standards->setFocus(Qt::TabFocusReason);
    QTest::keyClick(standards, Qt::Key_Up);
    EXPECT_EQ(document.GetStudy()->MUTCDMode.value, kCalifornia2012);
    EXPECT_TRUE(standards->hasFocus());
}

TEST_F(Shell, WhetherThereIsSomethingToPasteIsKnownWithoutFetchingIt) {
    struct LargeTable : QMimeData {
        QStringList formats() const override { return {"text/plain"}; }
        QVariant retrieveData(const QString&, QMetaType) const override { return ++fetched, "12"; }
        mutable int fetched = 0;
    };
    auto* table = new LargeTable;
    QApplication::clipboard()->setMimeData(table);
    VehVolumesView volumes(document);
    QLineEdit box;
    for (QWidget* target : std::initializer_list<QWidget*>{&box, &volumes.Grid()})
        EXPECT_TRUE(CanEdit(target, EditCommand::Paste));
    EXPECT_EQ(table->fetched, 0);
    QApplication::clipboard()->setImage(QImage(2, 2, QImage::Format_RGB32));
    EXPECT_FALSE(CanEdit(&box, EditCommand::Paste));
}

TEST_F(Shell, AHandOverAsksFirstFailsHarmlesslyAndNeverOverwritesUnasked) {
    const fs::path network = folder / "a.csv";
    Current().notes.Set("mine");
    PutFile(network, "nonsense");
    Answer({{mrNo}, {mrNo}, {mrOk}, {mrOk}, {mrOk}});
    EXPECT_EQ(frame.OnOpenCombinedFile(network), 0);
    EXPECT_EQ(prompts.asked.front(), "Save changes to a.swn?");
    EXPECT_EQ(Current().notes.value, "mine");

    PutFile(network, kNetwork);
    Answer({{mrCancel}});
    EXPECT_EQ(frame.OnOpenCombinedFile(network), 1); // its user's wish is no failure
    EXPECT_THAT(prompts.asked, SizeIs(1));
    EXPECT_EQ(Current().notes.value, "mine");
    Answer({{mrYes}, {mrNo}});
    EXPECT_EQ(SendMessageTo(*FindWindowByTitlePrefix("Ostrel 10"), kImportNetworkMessage,
                            network.string()),
              1);
    EXPECT_THAT(prompts.asked.back(), HasSubstr(study.string())) << "another one may be open";
    EXPECT_EQ(Current().FindApproach(kNorthbound)->GetVolumeInHour(17 * kHour + 900), 400);
    EXPECT_EQ(document.GetStudy()->MUTCDMode.value, kFederal2009); // as before
    EXPECT_FALSE(GetUndoManager().CanUndo());
    EXPECT_EQ(frame.windowTitle().toStdString(), "Ostrel 10 - " + study.string());
    Answer({{.files = {folder / "b.swn"}}});
    Do("OnFileSave");
    Current().notes.Set("later");
    Do("OnFileSave");
    EXPECT_EQ(LoadStudy(study)->intersections.GetAt(0)->notes.value, "mine");
    EXPECT_EQ(LoadStudy(folder / "b.swn")->intersections.GetAt(0)->notes.value, "later");
    EXPECT_THAT(frame.Files().RecentFiles(),
                AllOf(Contains(study.string()), Not(Contains(network.string()))));
}

TEST_F(Shell, AFailedSaveOrOpenKeepsTheWork) {
    Current().notes.Set("unsaved");
    Answer({{.files = {folder / "missing/b.swn"}}, {mrOk}});
    EXPECT_FALSE(frame.Files().OnFileSaveAs());
    EXPECT_TRUE(document.IsModified());
    EXPECT_EQ(frame.Files().GetPathName(), study);

    PutFile(folder / "bad.swn", "<object");
    Answer({{mrNo}, {mrOk}, {mrOk}});
    EXPECT_FALSE(frame.Files().Open(folder / "bad.swn"));
    EXPECT_THAT(prompts.asked.back(),
                AllOf(StartsWith("Unable to load file "), EndsWith("(Parse Error)")));
    EXPECT_EQ(Current().notes.value, "unsaved");
    Answer({{mrCancel}, {mrOk}});
    EXPECT_FALSE(frame.close());
}

TEST_F(Shell, WhoeverWantsItGetsASoundAutosaveBack) {
    const auto reopened = [&](std::initializer_list<ScriptedPrompts::Answer> answers) {
        document.SetModifiedFlag(false);
        Answer(answers);
        EXPECT_TRUE(frame.Files().Open(study));
        EXPECT_THAT(prompts.answers, IsEmpty());
        return Current().notes.value;
    };
    Current().notes.Set("unsaved");
    frame.OnTimer();
    EXPECT_EQ(reopened({{mrYes}}), "unsaved");
    // A study that was copied back, or another computer's clock
    fs::last_write_time(autosave, fs::last_write_time(study) - std::chrono::hours(1));
    EXPECT_EQ(reopened({{mrYes}}), "unsaved");
    // It stays that old when it is kept again, and replaces the study only on request.
    Current().notes.Set("later");
    frame.OnTimer();
    EXPECT_EQ(reopened({{mrYes}}), "later");
    Answer({{mrNo}});
    EXPECT_FALSE(frame.Files().OnFileSave());
    EXPECT_EQ(LoadStudy(study)->FindIntersection(Current().id.value)->notes.value, "");
    EXPECT_EQ(reopened({{mrNo}}), "");
    EXPECT_FALSE(fs::exists(autosave));
    for (const char* kept : {"a (autosaved).swn", "a (autosaved 2).swn"}) {
        PutFile(autosave, "damaged");
        EXPECT_EQ(reopened({{mrYes}, {mrOk}, {mrOk}}), "");
        EXPECT_THAT(prompts.asked.back(), HasSubstr(kept));
        EXPECT_EQ(FileContent(folder / kept), "damaged");
    }

    Answer({{mrNo}});
    Do("OnFileNew");
    document.GetStudy()->intersections.Add(MakeCrossroads(77), true);
    frame.OnTimer();
    frame.Files().AwaitAutosave();
    document.Adopt(std::make_shared<Study>()); // as after a crash
    Answer({{mrYes}});
    ASSERT_TRUE(frame.Files().OfferRecovery());
    EXPECT_EQ(Current().id.value, 77);
    frame.Files().OnCloseDocument();
    EXPECT_FALSE(frame.Files().OfferRecovery());
}

TEST_F(Shell, ADamagedAutosaveStaysWhereItHasNoRoomForAnotherName) {
    const std::string longest(245, 'x');
    study = folder / (longest + ".swn");
    autosave = folder / (longest + ".swn.sav");
    SaveStudy(*document.GetStudy(), study);
    PutFile(autosave, "damaged");
    Answer({{mrYes}, {mrOk}, {mrOk}});
    EXPECT_TRUE(frame.Files().Open(study));
    Current().notes.Set("later");
    frame.OnTimer();
    EXPECT_TRUE(frame.Files().OnFileSave());
    EXPECT_EQ(FileContent(autosave), "damaged");
}

TEST_F(Shell, ASecondWindowNeitherTakesNorOverwritesTheAutosaveOfTheFirst) {
    Current().notes.Set("unsaved");
    frame.OnTimer();
    frame.Files().AwaitAutosave();
    COstrelDoc sameStudy;
    StudyFiles second(sameStudy);
    EXPECT_TRUE(second.Open(study)); // without a question
    sameStudy.GetStudy()->reportHeader.value = "of the second window";
    second.AutosaveStudy();
    second.OnCloseDocument();
    EXPECT_EQ(LoadStudy(autosave)->FindIntersection(Current().id.value)->notes.value, "unsaved");
}

TEST_F(Shell, TheAutosaveOfABrokenRunWaitsForItsOwner) {
    Current().notes.Set("unsaved");
    frame.OnTimer();
    frame.Files().AwaitAutosave();
    const std::string left = FileContent(autosave);
    Answer({{mrNo}});
    Do("OnFileNew");
    PutFile(autosave, left); // as after a crash

    IniFile& settings = Settings("ostrel10.ini");
    const std::string owner = settings.ReadString("Autosave", "User");
    settings.WriteString("Autosave", "User", "a colleague");
    {
        COstrelDoc sameStudy;
        StudyFiles colleague(sameStudy);
        EXPECT_TRUE(colleague.Open(study)); // without a question
        sameStudy.GetStudy()->reportHeader.value = "a colleague's";
        colleague.AutosaveStudy();
    } // his run breaks off, too
    {
        COstrelDoc sameStudy;
        StudyFiles colleague(sameStudy);
        Answer({{mrYes}});
        EXPECT_TRUE(colleague.Open(study));
        EXPECT_EQ(sameStudy.GetStudy()->reportHeader.value, "a colleague's");
        EXPECT_TRUE(colleague.OnFileSave());
        colleague.OnCloseDocument();
        EXPECT_TRUE(colleague.Open(study)); // without a question
        colleague.OnCloseDocument();
    }
    EXPECT_TRUE(FileContent(autosave) == left);
    settings.WriteString("Autosave", "User", owner);
    Answer({{mrYes}});
    EXPECT_TRUE(frame.Files().Open(study));
    EXPECT_EQ(Current().notes.value, "unsaved");
}

TEST_F(Shell, ARecoveredStudyNeverTakesTheFileOfOneThatWasHandedOverFirst) {
    const fs::path left = SuiteDataFolder() / "Ostrel Recovery/999999999.sav";
    fs::create_directories(left.parent_path());
    fs::copy(study, left);
    EXPECT_FALSE(frame.Files().OfferRecovery());
    EXPECT_TRUE(fs::remove(left)) << "it waits for the next start";
}

TEST_F(Shell, EveryReportShowsTheChosenIntersectionsAndNoOthers) {
    document.GetStudy()->MUTCDMode.Set(kCalifornia2012);
    for (int entry = 0; entry < 20; ++entry) {
        const bool both = entry % 2;
        QTimer::singleShot(0, [&] {
            auto* dialog = frame.findChild<QListWidget*>()->window();
            auto* list = dialog->findChild<QListWidget*>();
            both ? list->selectAll() : list->setCurrentRow(1);
            dialog->findChild<QComboBox*>()->setCurrentIndex(entry);
            dialog->findChild<QLineEdit*>()->setText("Town of Café");
            static_cast<MultipleReportDlg*>(dialog)->accept();
        });
        Do("OnMultipleReports");
        const std::string text = ShownReport();
        EXPECT_THAT(text, AllOf(HasSubstr("Town of Café\tCalifornia 2012"),
                                HasSubstr("Quiet Corner"), HasSubstr("Page 1 of")))
            << entry;
        EXPECT_EQ(text.find("Busy Corner") != text.npos, both) << entry;
        EXPECT_THAT(text.substr(text.find("Quiet Corner")), Not(HasSubstr("333"))) << entry;
        EXPECT_EQ(Current().id.value, 2);
        EXPECT_TRUE(GetWarrantRuleSet().warrant1->met);
    }
}

TEST_F(Shell, EachIntersectionGetsItsOwnChartEvenOfAWarrantThatItLeavesOut) {
    Intersection* const both[] = {&Current(), document.GetStudy()->FindIntersection(5)};
    const auto quietChart = [&] {
        ReportPrinter(document, frame.Tabs()).PrintReport(*MakeReport("Warrant4"), both);
        return FileContent(ChartFile("Warrant4_2009", *both[1], 1));
    };
    const std::string included = quietChart();
    EXPECT_TRUE(included.starts_with("BM") &&
                included != FileContent(ChartFile("Warrant4_2009", *both[0], 1)));
    both[1]->includeWarrant4.Set(0);
    EXPECT_TRUE(quietChart() == included);
}

TEST_F(Shell, AllReportsOfEachStandardAreOneDocument) {
    for (const auto& [mode, last] : {std::pair{kFederal2003, "Warrant 8 MET"},
                                     {kFederal2009, "All-way stop warrant MET"},
                                     {kCalifornia2012, "Bicycle warrant NOT MET"}}) {
        document.GetStudy()->MUTCDMode.Set(mode);
        Do("OnPrintAllReports");
        EXPECT_THAT(ShownReport(), AllOf(HasSubstr("Warrants Summary"), HasSubstr("Warrant 1 MET"),
                                         HasSubstr("Warrant 4: Pedestrian"), HasSubstr(last)));
    }
    Current().FindApproach(16)->include.Set(1);
    frame.PrintReport("RawVolumes4");
    EXPECT_THAT(ShownReport(), HasSubstr("WBR\tNEBL\tNEBT"));
    for (const fs::path& folder : {ProgramFolder() / "Reports", fs::path(GetReportsFolder())})
        fs::remove(folder / "Page.inc");
    frame.PrintReport("Summary");
    EXPECT_THAT(ShownReport(), HasSubstr("The report can't be shown."));
}

TEST_F(Shell, APdfFileIsOfferedBesideTheStudyUnderTheIntersectionsName) {
    Current().nameProperty.Set("1st/Main St. & 5th");
    frame.PrintReport("Summary");
    QString offered;
    InNextDialog<QFileDialog>([&](QFileDialog& dialog) {
        offered = dialog.selectedFiles().value(0);
        dialog.reject();
    });
    for (auto* button : frame.findChild<QDialog*>()->findChildren<QAbstractButton*>())
        if (button->text().remove('&').startsWith("PDF")) button->click();
    EXPECT_EQ(offered.toStdString(), (folder / "1st-Main St. & 5th Summary.pdf").string());
}

TEST_F(Shell, TheViewerFitsThePageToItsWindowAndLeavesTheMainProgramsPreviewAlone) {
    frame.PrintReport("Summary");
    auto* viewer = static_cast<BandedPreview*>(frame.findChild<QDialog*>());
    viewer->resize(780, 700);
    QCoreApplication::processEvents();
    EXPECT_EQ(viewer->PageGeometry().width(), 780);
    viewer->reject();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    frame.PrintReport("Summary");
    viewer = static_cast<BandedPreview*>(frame.findChild<QDialog*>());
    EXPECT_EQ(viewer->size(), QSize(780, 700)); // as its user left it
    delete viewer;
    EXPECT_EQ(Settings().ReadString("Preview60", "W", ""), "");
}

TEST_F(Shell, TheSampleStudyOpensAlsoUnderANameWithoutItsEnding) {
    const fs::path copy = folder / "Harbor.old";
    fs::copy_file(SourceFolder() / "resources/ostrel10/Harbor District.swn", copy);
    ASSERT_TRUE(frame.Files().Open(copy));
    EXPECT_TRUE(GetWarrantRuleSet().IsMet(Warrant::Seven));
    document.SetCurrentIntersection(nullptr, document.GetStudy()->FindIntersection(5));
    EXPECT_TRUE(GetWarrantRuleSet().IsMet(Warrant::Nine));
}

TEST(Splash, RefusesToCloseUntilItHasFadedOut) {
    TfrmSplashMain splash;
    bool ended = false;
    splash.onFadedOut = [&] { ended = true; };
    splash.show();
    while (splash.Alpha() < 20) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_FALSE(splash.close());
    ASSERT_TRUE(CloseWindow(*FindWindowByTitle("OstrelSplashMain")));
    while (!ended) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_EQ(splash.Alpha(), 0);
}

#include "ProgramWindows.h"
#include "ActivityLog.h"
#include "CommonExceptionsFrm.h"
#include "Folders.h"
#include "FormPosition.h"
#include "PonCustMessageUnit.h"
#include "PonErrorLogFrm.h"
#include "PonErrorMemoFrm.h"
#include "PonProgressWindow.h"
#include "SuiteDialog.h"
#include "TemporaryFolder.h"
#include <csignal>
#include <gtest/gtest.h>
#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>
#include <QTest>
#include <QTreeView>
#include <QVBoxLayout>
#include <QWheelEvent>

namespace {

QPushButton* Button(QWidget& window, const QString& caption) {
    for (QPushButton* button : window.findChildren<QPushButton*>())
        if (button->text() == caption) return button;
    ADD_FAILURE() << "no button " << caption.toStdString();
    return nullptr;
}

// Does something to the dialog that comes up next.
template <typename Form> void WhenShown(std::function<void(Form&)> action) {
    QTimer::singleShot(0, qApp, [action] {
        auto* form = qobject_cast<Form*>(QApplication::activeModalWidget());
        form ? action(*form) : WhenShown<Form>(action);
    });
}

} // namespace

TEST(ProgramWindows, AnExceptionInACommandIsShownAndTheProgramGoesOn) {
    QWidget main;
    QPushButton command("Split", &main);
    int runs = 0;
    QObject::connect(&command, &QPushButton::clicked, [&] {
        Guarded([&] {
            ++runs;
            throw RangeError("node 10000");
        });
    });
    ProgramWindows windows(&main);
    bool left = false;
    windows.onQuit = [&] { left = true; };
    QString details;
    WhenShown<TfrmExceptionForm>([&](TfrmExceptionForm& form) {
        Guarded([] { throw RangeError("another while the window is open"); });
        details = form.findChild<QPlainTextEdit*>()->toPlainText();
        Button(form, "Exit Pontara")->click();
    });
    command.click();
    EXPECT_EQ(runs, 1);
    EXPECT_TRUE(left);
    EXPECT_TRUE(details.contains("Exception : node 10000\n\nCall: Unhandled. Class: RangeError"))
        << details.toStdString();

    Guarded([] { throw TPonError("Error: no such street"); });
    ASSERT_EQ(windows.ActivityLog().Count(), 1);
    EXPECT_EQ(windows.ActivityLog().Line(0), "Main\tError: no such street");
    EXPECT_TRUE(windows.ActivityLog().isVisible());
}

TEST(ProgramWindowsDeathTest, WhatIsNotSavedIsKeptBeforeASignalEndsTheProgram) {
    const auto program = [](int signal) {
        ProgramWindows windows(nullptr);
        windows.KeepWorkBy([] {
            Prompts().Message({"Is this right?"}); // which waits for nobody
            std::fputs("kept", stderr);
        });
        QTimer::singleShot(0, [signal] { std::raise(signal); });
        Prompts().Message({"Save changes?"});
    };
    for (const int signal : {SIGTERM, SIGHUP})
        EXPECT_EXIT(program(signal), testing::KilledBySignal(SIGTERM), "kept");
}

TEST(ProgramWindows, AQuestionBelongsToTheWindowWhoseDialogHasJustClosed) {
    QWidget main, second;
    ProgramWindows windows(&main);
    for (QWidget* window : {&main, &second}) {
        window->show();
        window->activateWindow();
        QApplication::processEvents();
    }
    QDialog dialog(&second);
    WhenShown<QDialog>([](QDialog& form) { form.accept(); });
    dialog.exec();
    QWidget* owner = nullptr;
    WhenShown<TMessageForm>([&](TMessageForm& form) {
        owner = form.parentWidget();
        form.reject();
    });
    Prompts().Message({"Which runs?"});
    EXPECT_EQ(owner, &second);
}

TEST(FileDialog, ANameFollowsTheKindOfFileAndStaysWhereAnyIsMeant) {
    const ProgramWindows windows(nullptr);
    const TemporaryFolder folder;
    for (const char* name : {"trips.csv", "trips"}) {
        WhenShown<QFileDialog>([](QFileDialog& dialog) {
            for (int step = 0; step < 2; ++step)
                QTest::keyClick(dialog.findChild<QComboBox*>("fileTypeCombo"), Qt::Key_Down);
            Button(dialog, "&Save")->click();
        });
        FilePrompt prompt{
            .folder = folder.path,
            .name = name,
            .filters = {{"Table", {"*.csv"}}, {"Text", {"*.txt"}}, {"All Files", {"*"}}},
            .defaultExtension = "csv"};
        EXPECT_EQ(Prompts().SaveFile(prompt), folder / "trips.txt");
    }
}

TEST(FileDialog, WhatFollowsADotIsAnEndingOnlyWhereItIsKnownAsOne) {
    const ProgramWindows windows(nullptr);
    const TemporaryFolder folder;
    bool byEnter = false;
    for (const auto& [typed, expected] : {std::pair{"Main St. & 5th Ave", "Main St. & 5th Ave.swn"},
                                          {"Stage 1.2", "Stage 1.2.swn"},
                                          {"Oak.Elm", "Oak.Elm.swn"},
                                          {"Elm.PM", "Elm.PM.swn"},
                                          {"Elm St.", "Elm St.swn"},
                                          {"town.SWN", "town.SWN"},
                                          {"town.hbf", "town.hbf"},
                                          {"town.txt", "town.txt"}}) {
        byEnter = !byEnter;
        WhenShown<QFileDialog>([&](QFileDialog& dialog) {
            auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
            QTest::keyClicks(name, typed);
            byEnter ? QTest::keyClick(name, Qt::Key_Return) : Button(dialog, "&Save")->click();
        });
        FilePrompt prompt{.folder = folder.path,
                          .filters = {{"Study", {"*.swn"}}, {"Old", {"*.hbf"}}, {"All", {"*"}}},
                          .defaultExtension = "swn"};
        EXPECT_EQ(Prompts().SaveFile(prompt), folder / expected);
    }
}

TEST(FileDialog, ANameIsCompletedOnceAndAsItWasTyped) {
    const ProgramWindows windows(nullptr);
    const TemporaryFolder folder;
    for (const auto& [typed, continued, expected] :
         {std::tuple{"Elm St. 5", " AM", "Elm St. 5 AM.swn"},
          {"Harbor", ".old", "Harbor.old.swn"}, // where only studies can be opened again
          {"SR", ".123", "SR.123.swn"},
          {"\"Elm St", ".swn\"", "Elm St.swn"},
          {"Plan \"B\"", " final", "Plan 'B' final.swn"}}) {
        WhenShown<QFileDialog>([&](QFileDialog& dialog) {
            dialog.activateWindow();
            QApplication::processEvents();
            auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
            name->setFocus();
            QTest::keyClicks(name, typed);
            dialog.findChild<QComboBox*>("fileTypeCombo")->setFocus();
            name->setFocus();
            name->end(false);
            QTest::keyClicks(name, continued);
            Button(dialog, "&Save")->click();
        });
        FilePrompt prompt{
            .folder = folder.path, .filters = {{"Study", {"*.swn"}}}, .defaultExtension = "swn"};
        EXPECT_EQ(Prompts().SaveFile(prompt), folder / expected);
    }
}

TEST(FileDialog, ATableMayEndLikeAnyText) {
    const ProgramWindows windows(nullptr);
    const TemporaryFolder folder;
    for (const auto& [typed, expected] : {std::pair{"TIMING.TXT", "TIMING.TXT"},
                                          {"TIMING", "TIMING.dat"},
                                          {"Stage 1.2", "Stage 1.2.dat"}}) {
        WhenShown<QFileDialog>([&](QFileDialog& dialog) {
            QTest::keyClicks(dialog.findChild<QLineEdit*>("fileNameEdit"), typed);
            Button(dialog, "&Save")->click();
        });
        FilePrompt prompt{.folder = folder.path,
                          .filters = {{"Comma Separated (*.csv)", {"*.csv"}}},
                          .defaultExtension = "dat",
                          .isPlainText = true};
        EXPECT_EQ(Prompts().SaveFile(prompt), folder / expected);
    }
}

TEST(FileDialog, AProposedNameIsCompletedTooThoughThereIsAFileOfThatName) {
    const ProgramWindows windows(nullptr);
    const TemporaryFolder folder;
    PutFile(folder / "Harbor.old", "A study of a former version");
    WhenShown<QFileDialog>([&](QFileDialog& dialog) {
        dialog.activateWindow();
        Button(dialog, "&Save")->setFocus();
        QApplication::processEvents();
        Button(dialog, "&Save")->click();
    });
    FilePrompt prompt{.folder = folder.path,
                      .name = folder / "Harbor.old",
                      .filters = {{"Study", {"*.swn"}}},
                      .defaultExtension = "swn"};
    EXPECT_EQ(Prompts().SaveFile(prompt), folder / "Harbor.old.swn");
}

TEST(FileDialog, AFileThatTheChosenKindLeavesOutCanBeNamed) {
    using Files = std::vector<std::filesystem::path>;
    const ProgramWindows windows(nullptr);
    const TemporaryFolder folder;
    const std::filesystem::path future = folder / "Future.pon", today = folder / "Today.pon";
    for (const std::filesystem::path& file : {future, today}) PutFile(file, "");
    const struct {
        bool several;
        const char* typed;
        Files opened;
    } cases[] = {{false, "Today.pon", {today}},
                 {false, "Tomorrow.pon", {}},
                 {true, "Today.pon", {today}},
                 {true, "\"Future.pon\" \"Today.pon\"", {future, today}},
                 {true, "\"Future.pon\" \"Tomorrow.pon\"", {}}};
    for (const auto& [several, typed, opened] : cases) {
        WhenShown<QFileDialog>([&](QFileDialog& dialog) {
            auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
            const auto* list = dialog.findChild<QTreeView*>("treeView");
            EXPECT_TRUE(
                QTest::qWaitFor([&] { return list->model()->rowCount(list->rootIndex()) == 1; }));
            QTest::keyClicks(name, typed);
            EXPECT_EQ(Button(dialog, "&Open")->isEnabled(), !opened.empty()) << typed;
            opened.empty() ? dialog.reject() : QTest::keyClick(name, Qt::Key_Return);
        });
        FilePrompt prompt{.folder = folder.path,
                          .filters = {{"Future*.pon", {"Future*.pon"}}},
                          .several = several};
        EXPECT_EQ(Prompts().OpenFiles(prompt), opened) << typed;
    }
}

TEST(FileDialog, AFolderIsEnteredHoweverItIsTyped) {
    const ProgramWindows windows(nullptr);
    const TemporaryFolder folder;
    WhenShown<QFileDialog>([](QFileDialog& dialog) {
        auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
        QTest::keyClicks(name, "~");
        QTest::keyClick(name, Qt::Key_Return);
        EXPECT_EQ(dialog.directory(), QDir::home());
        dialog.reject();
    });
    FilePrompt prompt{.folder = folder.path, .defaultExtension = "swn"};
    EXPECT_EQ(Prompts().SaveFile(prompt), std::nullopt);
}

TEST(FileDialog, AnotherKindOfFileLeavesTheNameWhole) {
    const ProgramWindows windows(nullptr);
    const TemporaryFolder folder;
    WhenShown<QFileDialog>([](QFileDialog& dialog) {
        dialog.activateWindow();
        QApplication::processEvents();
        auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
        auto* kinds = dialog.findChild<QComboBox*>("fileTypeCombo");
        name->setFocus();
        QTest::keyClicks(name, "Main St. & 5th Ave");
        kinds->setFocus();
        QTest::keyClick(kinds, Qt::Key_Down);
        Button(dialog, "&Save")->click();
    });
    FilePrompt prompt{.folder = folder.path,
                      .filters = {{"Text", {"*.txt"}}, {"Table", {"*.csv"}}},
                      .defaultExtension = "txt"};
    EXPECT_EQ(Prompts().SaveFile(prompt), folder / "Main St. & 5th Ave.csv");
}

TEST(ExceptionWindow, UnfoldsToItsDetails) {
    TfrmExceptionForm form({Now(), "x", "TMain.Do"}, elCritical);
    form.show();
    EXPECT_FALSE(Button(form, "Exit Pontara")->isVisible());
    const int folded = form.height();
    for (const bool expanded : {true, false}) {
        form.ToggleDetails();
        EXPECT_TRUE(QTest::qWaitFor([&] { return form.IsExpanded() == expanded; }));
        EXPECT_EQ(form.height() > folded, expanded);
        EXPECT_EQ(form.findChild<QPlainTextEdit*>()->isVisible(), expanded);
        EXPECT_EQ(Button(form, "Copy Error")->isVisible(), expanded);
    }
    form.CopyError();
    EXPECT_TRUE(QApplication::clipboard()->text().endsWith("Call: TMain.Do"));
}

TEST(ActivityLogWindow, KeepsItsNewestLines) {
    ProgramWindows windows(nullptr);
    for (int i = 1; i <= 305; ++i) AddToActivityLog("Timing", std::to_string(i));
    TErrLogWnd& log = windows.ActivityLog();
    EXPECT_EQ(log.Count(), 301);
    EXPECT_EQ(log.Line(0), "Timing\t5");
    QTest::keyClick(&log, Qt::Key_Escape);
    EXPECT_FALSE(log.isVisible());
    AddToActivityLog("Timing", "306");
    EXPECT_TRUE(log.isVisible());
    EXPECT_EQ(log.Line(300), "Timing\t306");
}

TEST(ActivityLogWindow, ShowsALongReasonToItsEnd) {
    ProgramWindows windows(nullptr);
    AddToActivityLog("Save", "Done.");
    const std::string reason = "Can't write the settings of this network into its folder. ";
    AddToActivityLog("Save", reason + reason + reason);
    const auto* list = windows.ActivityLog().findChild<QTreeWidget*>();
    for (const int width : {485, 300}) {
        windows.ActivityLog().resize(width, 400);
        QApplication::processEvents();
        const QTreeWidgetItem* line = list->topLevelItem(1);
        const QRect column(0, 0, list->columnWidth(1), 1000);
        const QSize text =
            list->fontMetrics().boundingRect(column, Qt::TextWordWrap, line->text(1)).size();
        EXPECT_GE(list->visualItemRect(line).height(), text.height());
        EXPECT_LE(list->columnWidth(0) + text.width(), list->viewport()->width());
    }
}

TEST(MessageDialog, RemembersWhatItsUserTicked) {
    ProgramWindows windows(nullptr);
    const auto ask = [] { return DontAskMessageDlg("Save?", mtWarning, mbYes | mbNo, "SaveQL"); };
    WhenShown<TMessageForm>([](TMessageForm& form) {
        EXPECT_EQ(form.windowTitle(), "Warning");
        form.findChild<QCheckBox*>()->setChecked(true);
        QTest::keyClick(&form, Qt::Key_Escape);
    });
    EXPECT_EQ(ask(), mrNo) << "without Cancel, Esc means No";
    EXPECT_EQ(ask(), mrNo) << "and is not asked again";
    Settings().DeleteKey("Ask6", "SaveQL");
}

TEST(MessageDialog, EnterPressesTheHarmlessButtonWhereOneIsNamed) {
    ProgramWindows windows(nullptr);
    for (const auto& [named, pressed] : {std::pair{mrNone, mrYes}, {mrNo, mrNo}}) {
        WhenShown<TMessageForm>([](TMessageForm& form) { QTest::keyClick(&form, Qt::Key_Return); });
        EXPECT_EQ(Prompts().Message({.text = "Delete existing file?",
                                     .buttons = mbYes | mbNo | mbCancel,
                                     .defaultResult = named}),
                  pressed);
    }
}

TEST(MessageDialog, ButtonsMayHaveCaptionsOfTheirOwn) {
    ProgramWindows windows(nullptr);
    WhenShown<TMessageForm>([](TMessageForm& form) { Button(form, "Save File")->click(); });
    EXPECT_EQ(Prompts().Message({.text = "x",
                                 .buttons = mbYes | mbNo | mbCancel,
                                 .captions = {"Print Reports", "Save File"}}),
              mrNo);
}

TEST(ErrorWindow, SortsWhatAChecksFinds) {
    TWindowErrorCheck check("Errors", true, "12 nodes");
    check.AddLogI("Info", 1, 12, "first");
    check.AddLog("Tip", 2, "try");
    check.AddLogLG("Warning", 3, LN_LEFT_TURN, 2, 3, "no phase");
    check.AddLogI("Info", 1, 5, "second");
    check.AddLog("Fatal", 4, "broken");
    TErrorMemoWnd& window = *TErrorMemoWnd::Current();
    window.SortByType();
    EXPECT_EQ(window.Lines(),
              QStringList({"Fatal\t\t broken", "Warning\tNd. 3\t NBL : no phase",
                           "Info 1\tNd. 12\t first", "Info 2\tNd. 5\t second", "Tip 1\t\t try"}));
    window.SortByNode();
    EXPECT_EQ(window.Lines().first(), "Warning\tNd. 3\t NBL : no phase");
    EXPECT_EQ(window.Lines().last(), "Tip 1\t\t try");
    EXPECT_THROW(check.AddLogD("Error", 1, 0, 1, "x"), RangeError);
    EXPECT_EQ(check.LogLaneGroupInfo(12, 4, LN_THRU), "Nd. 12 EBT");

    window.close();
    check.AddLog("Info", 1, "later");
    EXPECT_EQ(TErrorMemoWnd::Current()->Lines(), QStringList("Info 1\t\t later"));
    TErrorMemoWnd::Current()->close();
}

TEST(ProgressWindow, TellsWhenItsUserCancels) {
    QWidget owner;
    owner.show();
    TProgressWindow progress(&owner);
    progress.show();
    progress.SetPercent(150, -1);
    EXPECT_EQ(progress.Gauge1->value(), 100);
    EXPECT_FALSE(progress.Gauge2->isVisible());
    progress.UpdateDelay(500);
    progress.UpdateDelay(700);
    EXPECT_EQ(progress.minDelay, 500);
    EXPECT_FALSE(progress.CheckForCancel());
    progress.btnCancel->click();
    EXPECT_TRUE(progress.CheckForCancel());
    progress.hide();
    progress.show();
    EXPECT_FALSE(progress.CheckForCancel());
    EXPECT_FALSE(owner.isEnabled());
    progress.close();
    EXPECT_TRUE(owner.isEnabled());
    EXPECT_TRUE(progress.CheckForCancel());
}

TEST(ProgressWindow, LeavesTheCursorWhereItWas) {
    QWidget owner;
    QLineEdit first(&owner), second(&owner);
    owner.show();
    owner.activateWindow();
    second.setFocus();
    TProgressWindow progress(&owner);
    progress.show();
    QApplication::processEvents();
    progress.close();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&owner));
    EXPECT_TRUE(second.hasFocus());
}

TEST(WindowPlacement, ComesBackInsideTheDesktop) {
    QWidget window;
    window.setGeometry(30, 40, 300, 200);
    SaveFormPosition(window, "Tool");
    window.setGeometry(0, 0, 100, 100);
    LoadFormPosition(window, "Tool");
    EXPECT_EQ(window.geometry(), QRect(30, 40, 300, 200));
    const int desktop = window.screen()->virtualGeometry().width();
    Settings().WriteInteger("Tool", "W", desktop + 500);
    LoadFormPosition(window, "Tool");
    EXPECT_EQ(window.x(), 0);
    EXPECT_EQ(window.width(), desktop);
    LoadFormPosition(window, "Position60", FirstSize::Maximized);
    EXPECT_TRUE(window.isMaximized());
}

TEST(WindowPlacement, NoWindowOpensMinimized) {
    constexpr int kAsEarlierVersionsStoredIt = 1;
    for (const Qt::WindowState former : {Qt::WindowNoState, Qt::WindowMaximized}) {
        QWidget window, next, later;
        window.setWindowState(Qt::WindowMinimized | former);
        SaveFormPosition(window, "Minimized");
        LoadFormPosition(next, "Minimized");
        EXPECT_EQ(next.windowState(), former);
        Settings().WriteInteger("Minimized", "State", kAsEarlierVersionsStoredIt);
        LoadFormPosition(later, "Minimized");
        EXPECT_EQ(later.windowState(), Qt::WindowNoState);
    }
}

TEST(WindowPlacement, LeavesRoomForTheFrame) {
    QWidget shown; // has a frame, also without a screen
    shown.setGeometry(60, 70, 300, 200);
    shown.show();
    SaveFormPosition(shown, "Framed");
    QWidget again;
    LoadFormPosition(again, "Framed");
    EXPECT_EQ(again.geometry(), shown.geometry()); // does not creep with every start

    const QRect desktop = again.screen()->availableGeometry();
    QWidget first, tall;
    first.resize(300, 200);
    LoadFormPosition(first, "Never stored");
    EXPECT_EQ(first.geometry().center(), desktop.center());
    tall.resize(300, desktop.height() + 50);
    LoadFormPosition(tall, "Never stored");
    EXPECT_GT(tall.geometry().top(), desktop.top() + 20);
    EXPECT_EQ(tall.geometry().bottom(), desktop.bottom());
    for (const QSize& size : {QSize(300, desktop.height() - 10), desktop.size() * 2}) {
        SuiteDialog dialog(nullptr, QString("Large"));
        dialog.resize(size);
        dialog.show();
        EXPECT_GT(dialog.geometry().top(), desktop.top() + 20);
        EXPECT_TRUE(desktop.contains(dialog.geometry()));
    }
    SuiteDialog maximized(nullptr, QString("Maximized"));
    maximized.resize(desktop.size());
    maximized.setWindowState(Qt::WindowMaximized);
    maximized.show();
    EXPECT_EQ(maximized.size(), desktop.size());

    SuiteDialog dialog(nullptr, QString("With large text"));
    auto* rows = new QVBoxLayout(&dialog);
    for (const char* name : {"First", "Last"}) {
        auto* box = new QCheckBox(name);
        box->setMinimumHeight(desktop.height());
        rows->addWidget(box);
    }
    QComboBox list;
    list.addItems({"1", "2"});
    rows->insertWidget(1, &list);
    list.setFocus();
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    EXPECT_TRUE(desktop.contains(dialog.geometry()));
    EXPECT_TRUE(list.hasFocus());
    QWheelEvent onwards({5, 5}, {5, 5}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&list, &onwards);
    EXPECT_EQ(list.currentIndex(), 0) << "the wheel scrolls";
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
    EXPECT_FALSE(dialog.focusWidget()->visibleRegion().isEmpty());
}

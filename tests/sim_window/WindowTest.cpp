#include "DecodedVideo.h"
#include "Dialogs.h"
#include "InfoBoxList.h"
#include "IniFile.h"
#include "PlaybackBar.h"
#include "PonPrintConUnit.h"
#include "Printer.h"
#include "ProtectedFolder.h"
#include "RangeEdit.h"
#include "ReelcastFrm.h"
#include "ReelcastSettingsFrm.h"
#include "RibbonItem.h"
#include "ScriptedPrompts.h"
#include "SimIntersectionFrm.h"
#include "SimMainFrm.h"
#include "SimMapsetFrm.h"
#include "SimRecordMultiFrm.h"
#include "SimReportwnFrm.h"
#include "SimSigInfoUnit.h"
#include "SimStaticFrm.h"
#include "SimstatusFrm.h"
#include "SimulationTest.h"
#include "SimVehInfoFrm.h"
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QSlider>
#include <QTest>
#include <QToolButton>

namespace quillon {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The rig only makes the network's files: a minute of seeding and one of recording at a signal.
class SimWindow : public SimulationTest {
protected:
    SimWindow() {
        std::filesystem::remove(Settings().FileName()); // those of the test before
        BuildCrossing();
        Schedule(60, 60);
        scheduler.SetForNoFile();
        std::filesystem::remove(File(".hst"));
        Reopen();
    }

    void Reopen() {
        window.reset();
        window = std::make_unique<TQL7FrameWnd>();
        window->resize(900, 600);
        window->Start(File(".pon"));
        window->activateWindow();
        QApplication::processEvents();
    }
    void FinishRecording() {
        while (Sim().IsSeedingOrRecording()) window->AppIdle();
    }
    void RecordAndStandAt(int seconds) {
        FinishRecording();
        window->SetPlaySpeed(PlaybackBar::kStop);
        window->MapPanel1->DoZoomScale(16);
        window->ZoomToInt(300);
        Bar().TimeCtl->setValue((kSeven + 10 * seconds) / kTicksPerSlice);
    }
    void Edit(const std::function<void(NetworkBuilder&, TCNetwork&)>& change) {
        TCNetwork edited;
        edited.LoadFile(File(".pon"));
        NetworkBuilder builder(edited);
        change(builder, edited);
        edited.SaveFile(File(".pon"));
    }
    void Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(window->focusWidget(), key, modifiers);
    }
    void ClickAt(double x, double y) {
        const TMapPanel6& panel = *window->MapPanel1;
        const QPointF pixel =
            QPointF(x - panel.GetPoint().x, panel.GetPoint().y - y) * 4 / panel.GetScle();
        QTest::mouseClick(window->MapPanel1, Qt::LeftButton, {}, pixel.toPoint());
    }
    void Trigger(const char* command) { window->Item(command)->trigger(); }
    TScheduler& Sim() { return window->Scheduler(); }
    PlaybackBar& Bar() { return *window->dxPlaybackTab; }
    QImage Picture() { return window->MapPanel1->mMapPanelImage.copy(); }
    std::string StatusLine() { return window->lblRecordingStatus->text().toStdString(); }
    std::string LastLogLine() {
        return window->ActivityLog()->Line(window->ActivityLog()->Count() - 1).toStdString();
    }

    ScriptedPrompts prompts{};
    std::unique_ptr<TQL7FrameWnd> window;
};

// Closes "Select Report(s)" whenever it comes up.
struct ReportReader {
    ReportReader() {
        timer.callOnTimeout([this] {
            auto* dialog = dynamic_cast<TfrmSimReportSetup*>(QApplication::activeModalWidget());
            if (!dialog) return;
            ++reports;
            dialog->reject();
        });
        timer.start(0);
    }
    int reports = 0;
    QTimer timer;
};

int CountPixels(const QImage& picture, Colour colour) {
    int count = 0;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            count += picture.pixel(x, y) == QPainterDevice::ToColor(colour).rgb();
    return count;
}

TEST_F(SimWindow, SeedsRecordsAndPlaysAndNextTimeOnlyPlaysWhereItLooked) {
    EXPECT_EQ(window->windowTitle().toStdString(), "Quillon 10 - " + File(".pon").string());
    EXPECT_TRUE(window->statusWindow->isVisible());
    Press(Qt::Key_4);
    EXPECT_EQ(Bar().cboSpeed->currentText(), "Stop") << "nothing is played while it records";
    FinishRecording();
    EXPECT_FALSE(window->statusWindow->isVisible());
    EXPECT_TRUE(Bar().IsPlaying());
    EXPECT_EQ(Bar().MinTime->text() + " " + Bar().MaxTime->text(), "7:00A 7:01A");

    window->MapPanel1->SetPos({48'123, 51'234}, 23);
    window->close();
    EXPECT_FALSE(exists(File(".s3d")));
    window = std::make_unique<TQL7FrameWnd>();
    window->Start({});
    EXPECT_EQ(Sim().mSchedMode, SCHEDULER_PLAY);
    EXPECT_EQ(window->MapPanel1->GetPoint(), (PointInfo{48'123, 51'234}));
    EXPECT_EQ(window->FrameScaleFactor(), 23);
}

TEST_F(SimWindow, EveryWayToATimeShowsTheSamePicture) {
    Sim().settings.turnSignals = false; // they blink by the user's clock
    RecordAndStandAt(20);
    const QImage first = Picture();
    EXPECT_EQ(Bar().TimeDisplay->text(), "7:00:20A");
    Press(Qt::Key_Period);
    EXPECT_EQ(Bar().TimeDisplay->text(), "7:01:00A");
    EXPECT_NE(Picture(), first);
    Bar().TimeCtl->setValue((kSeven + 205) / kTicksPerSlice);
    Press(Qt::Key_Minus);
    EXPECT_EQ(Picture(), first);
    Press(Qt::Key_Comma);
    for (int step = 0; step < 40; ++step) Bar().onFrameForward();
    EXPECT_EQ(Picture(), first);
}

TEST_F(SimWindow, KeysChooseTheSpeed) {
    RecordAndStandAt(30);
    const struct {
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        const char* shown;
        eSchedMode mode;
        int speed;
    } cases[] = {{Qt::Key_8, {}, "8", SCHEDULER_PLAY, 12},
                 {Qt::Key_4, Qt::ControlModifier, "8", SCHEDULER_PLAY, 12},
                 {Qt::Key_Dollar, Qt::ShiftModifier, "-4x", SCHEDULER_REV_PLAY, 25},
                 {Qt::Key_1, {}, "1", SCHEDULER_PLAY, 100},
                 {Qt::Key_F2, {}, "Stop", SCHEDULER_IDLE, 100}};
    for (const auto& [key, modifiers, shown, mode, speed] : cases) {
        Press(key, modifiers);
        EXPECT_EQ(Bar().cboSpeed->currentText(), shown);
        EXPECT_EQ(std::pair(Sim().mSchedMode, Sim().mTicksPerPlayDecaSecond),
                  std::pair(mode, speed));
    }
    const int32_t cut = Sim().NetworkTime();
    Press(Qt::Key_F6);
    EXPECT_EQ(Sim().GetEndHistTime(), cut);
    EXPECT_EQ(Sim().mSchedMode, SCHEDULER_PLAY_REC);
    EXPECT_FALSE(Sim().DataAvailable());
}

TEST_F(SimWindow, AChangedSplitGoesOnAndAChangedVolumeSeedsAnew) {
    RecordAndStandAt(30);
    const int vehicles = Sim().GetCountInfo().active;
    Edit([](NetworkBuilder& builder, TCNetwork& edited) {
        edited.NetNode(300)->Plan()->mNaturalCycle += 50; // a sheet has asked for it
        builder.Timing(300, PRETIMED_CONTROLLER_TYPE, 0, {{2, 36}, {4, 24}, {6, 36}, {8, 24}});
    });
    window->TakeOverFile(File(".pon"));
    EXPECT_EQ(Sim().mSchedMode, SCHEDULER_PLAY_REC);
    EXPECT_FALSE(Sim().IsSeeding());
    EXPECT_EQ(Sim().GetCountInfo().active, vehicles);
    EXPECT_GT(vehicles, 10);

    Edit([](NetworkBuilder& builder, TCNetwork&) {
        builder.Approach(300, "NB").GetLaneGroup(LN_THRU)->mLaneGroupVolume = 555;
    });
    prompts.answers = {{mrYes}};
    window->TakeOverFile(File(".pon"));
    EXPECT_THAT(prompts.asked, ElementsAre(HasSubstr("does not correspond")));
    EXPECT_TRUE(Sim().IsSeeding());
    FinishRecording();
    EXPECT_TRUE(Sim().DataAvailable());
}

TEST_F(SimWindow, ARecordingGoesOnWhenTheEditorHandsOverNothingNew) {
    while (Sim().GetEndHistTime() < kSeven + 300) Sim().DoWork(); // a slice, however fast
    const auto handOver = [&] {
        const int32_t recorded = Sim().GetEndHistTime();
        EXPECT_TRUE(window->TakeOverFile(File(".pon")));
        EXPECT_EQ(Sim().mSchedMode, SCHEDULER_RECORD);
        EXPECT_GE(Sim().GetEndHistTime(), recorded);
    };
    handOver();
    Edit([](NetworkBuilder&, TCNetwork& edited) { edited.FileDesc = "Evening"; });
    handOver();
    RecordAndStandAt(20);
    EXPECT_TRUE(Sim().DataAvailable());

    window->TakeOverFile(File(".pon")); // now it takes the name
    window->SetPlaySpeed(PlaybackBar::kStop);
    const int32_t shown = Sim().NetworkTime();
    EXPECT_TRUE(window->TakeOverFile(File(".pon")));
    EXPECT_EQ(std::pair(Sim().mSchedMode, Sim().NetworkTime()), std::pair(SCHEDULER_IDLE, shown));
}

TEST_F(SimWindow, WhoRecordsGetsTheNetworkAsItHasBeenSaved) {
    const auto save = [&](int volume) {
        Edit([=](NetworkBuilder& builder, TCNetwork&) {
            builder.Approach(300, "NB").GetLaneGroup(LN_THRU)->mLaneGroupVolume = volume;
        });
    };
    const auto simulated = [&] {
        return Sim().net.NetNode(300)->GetLG(NetworkBuilder::Slot("NB"), LN_THRU)->mLaneGroupVolume;
    };
    const auto recordTwo = [](TRecordMult& dialog) { dialog.numRUns->SetValue(2); };
    int volume = 500;
    Sim().mToRecord3d = true; // nobody is asked whether its former file may go
    Settings().WriteInteger("Ask6", "RecordSeed", mrOk); // when there was no recording
    for (const char* command : {"dxbRecord", "dxbSimPlay", "dxbRuns", "dxbCreateReports"}) {
        RecordAndStandAt(20);
        save(++volume);
        Sim().mWriteVehTrajectoryFile = true;
        if (command == std::string("dxbRuns")) InNextDialog<TRecordMult>(recordTwo);
        if (command == std::string("dxbCreateReports")) prompts.answers = {{mrOk}};
        Trigger(command);
        EXPECT_TRUE(Sim().IsSeedingOrRecording()) << command;
        EXPECT_EQ(simulated(), volume) << command;
        EXPECT_TRUE(Sim().mWriteVehTrajectoryFile) << command;
        EXPECT_THAT(prompts.answers, testing::IsEmpty()) << command;
    }
    FinishRecording();
    for (const char* unreadable : {"", "gone"}) {
        PutFile(File(".pon"), "");
        if (*unreadable) std::filesystem::remove(File(".pon"));
        Trigger("dxbRecord");
        FinishRecording();
        EXPECT_TRUE(Sim().DataAvailable()) << "of the network that there is";
    }
}

TEST_F(SimWindow, WhoAsksForResultsAfterValuesWereExchangedIsToldWhy) {
    const auto save = [&](int northbound, int southbound) {
        Edit([=](NetworkBuilder& builder, TCNetwork&) {
            builder.Approach(300, "NB").GetLaneGroup(LN_THRU)->mLaneGroupVolume = northbound;
            builder.Approach(300, "SB").GetLaneGroup(LN_THRU)->mLaneGroupVolume = southbound;
        });
    };
    FinishRecording();
    save(900, 250);
    Trigger("dxbRecord");
    RecordAndStandAt(20);
    save(250, 900);
    prompts.answers = {{mrCancel}};
    InNextDialog<TfrmSimReportSetup>([](TfrmSimReportSetup& dialog) { dialog.reject(); });
    Trigger("dxbCreateReports");
    EXPECT_THAT(prompts.asked, ElementsAre(HasSubstr("has changed since it was recorded")));
    prompts.answers = {{mrYes}};
    Reopen();
    EXPECT_THAT(prompts.asked.back(), HasSubstr("does not correspond"));
}

// Whatever he does in the editor meanwhile
TEST_F(SimWindow, WhoHasWaitedForResultsGetsThemAndKeepsHisKeys) {
    QWidget editor;
    editor.show();
    const ReportReader reader;
    const int& reports = reader.reports;
    const auto turnTo = [](QWidget& to) {
        to.activateWindow();
        for (int round = 0; round < 9; ++round) QApplication::processEvents();
    };
    const auto finishWhileHeIsIn = [&](QWidget& where) {
        turnTo(where);
        FinishRecording();
        turnTo(where);
    };
    const auto save = [&](int volume) {
        Edit([=](NetworkBuilder& builder, TCNetwork&) {
            builder.Approach(300, "NB").GetLaneGroup(LN_THRU)->mLaneGroupVolume = volume;
        });
    };
    Trigger("dxbCreateReports");
    save(555);
    finishWhileHeIsIn(editor);
    EXPECT_EQ(reports, 0);
    turnTo(*window);
    EXPECT_EQ(reports, 1);
    EXPECT_THAT(StatusLine(), HasSubstr("has changed since"));
    Trigger("dxbRecord");
    Trigger("dxbCreateReports");
    finishWhileHeIsIn(*window);
    EXPECT_EQ(reports, 2);
    Trigger("dxbRecord");
    Trigger("dxbCreateReports");
    QApplication::setActiveWindow(nullptr); // another program is in front
    FinishRecording();
    for (int round = 0; round < 9; ++round) QApplication::processEvents();
    EXPECT_EQ(reports, 2);
    turnTo(*window);
    EXPECT_EQ(reports, 3);
    {
        QDialog ownDialog(window.get()); // such as the one that finds an intersection
        ownDialog.setModal(true);
        ownDialog.show();
        Trigger("dxbRecord");
        Trigger("dxbCreateReports");
        finishWhileHeIsIn(ownDialog);
        EXPECT_EQ(reports, 3);
    }
    turnTo(*window);
    EXPECT_EQ(reports, 4);

    Trigger("dxbRecord");
    window->AskForStatics(mdSpeed, 1);
    save(556);
    finishWhileHeIsIn(editor);
    EXPECT_GT(CountPixels(Picture(), Sim().settings.congestionColours[0][2]), 50);
    EXPECT_THAT(StatusLine(), HasSubstr("has changed since"));

    Trigger("dxbRecord");
    Trigger("dxbCreateReports");
    finishWhileHeIsIn(editor);
    save(557);
    window->TakeOverFile(File(".pon"));
    turnTo(*window);
    EXPECT_EQ(reports, 5);
    EXPECT_TRUE(Sim().DataAvailable());
    prompts.answers = {{mrYes}};
    window->TakeOverFile(File(".pon")); // now it takes what was saved
    EXPECT_TRUE(Sim().IsSeeding());
}

// "OK" begins anew, with each run that was on its way; "Cancel" waits for the former results.
TEST_F(SimWindow, WhoAsksForResultsWhileAFormerNetworkIsRecordedIsAskedAtOnce) {
    const ReportReader reader;
    int volume = 400, reports = 0;
    for (const bool several : {false, true})
        for (const bool asksForReports : {false, true})
            for (const int answer : {mrCancel, mrOk}) {
                SCOPED_TRACE(testing::Message() << several << asksForReports << answer);
                FinishRecording();
                for (const char* run : {"-1.hst", "-2.hst", "-3.hst"}) remove(File(run));
                if (several)
                    InNextDialog<TRecordMult>(
                        [](TRecordMult& dialog) { dialog.numRUns->SetValue(3); });
                Trigger(several ? "dxbRuns" : "dxbRecord");
                Edit([&](NetworkBuilder& builder, TCNetwork&) {
                    builder.Approach(300, "NB").GetLaneGroup(LN_THRU)->mLaneGroupVolume = ++volume;
                });
                prompts.answers = {{answer}};
                asksForReports ? Trigger("dxbCreateReports") : window->AskForStatics(mdSpeed, 1);
                EXPECT_TRUE(prompts.answers.empty());
                FinishRecording();
                window->activateWindow(); // a dialog was in front
                for (int round = 0; round < 9; ++round) QApplication::processEvents();

                const TCLaneGroup& movement =
                    *Sim().net.NetNode(300)->GetLG(NetworkBuilder::Slot("NB"), LN_THRU);
                EXPECT_EQ(movement.mLaneGroupVolume, answer == mrOk ? volume : volume - 1);
                EXPECT_TRUE(Sim().DataAvailable());
                for (int run = 1; run <= (several ? 3 : 0); ++run)
                    EXPECT_TRUE(Sim().mHistoryManager.HoldsWholeRun(run)) << run;
                EXPECT_EQ(reader.reports, reports += asksForReports);
                if (!asksForReports)
                    EXPECT_GT(CountPixels(Picture(), Sim().settings.congestionColours[0][2]), 50);
            }
}

TEST_F(SimWindow, AWishForReportsEndsWithItsNetwork) {
    FinishRecording();
    for (const char* kind : {".pon", ".hst", ".sim"})
        copy_file(File(kind), folder / ("other" + std::string(kind)));
    Trigger("dxbRecord");
    Trigger("dxbCreateReports");
    QWidget editor;
    editor.show();
    editor.activateWindow();
    FinishRecording();
    const ReportReader reader;
    window->TakeOverFile(folder / "other.pon");
    for (int round = 0; round < 9; ++round) QApplication::processEvents();
    EXPECT_TRUE(Sim().DataAvailable());
    EXPECT_EQ(reader.reports, 0);
}

TEST_F(SimWindow, SeveralRunsEndForAnotherNetworkOnlyOnRequest) {
    FinishRecording();
    for (const char* kind : {".pon", ".hst", ".sim"})
        copy_file(File(kind), folder / ("other" + std::string(kind)));
    InNextDialog<TRecordMult>([](TRecordMult& dialog) { dialog.numRUns->SetValue(3); });
    Trigger("dxbRuns");
    for (const auto& [answer, open] :
         {std::pair{mrNone, File(".pon")}, {mrYes, folder / "other.pon"}}) {
        prompts.answers = {{answer}};
        EXPECT_TRUE(window->TakeOverFile(folder / "other.pon"));
        EXPECT_EQ(window->FrameNet().NetworkFileName, open);
        EXPECT_EQ(Sim().bRecordingMultiple, answer == mrNone);
    }
    EXPECT_TRUE(window->TakeOverFile(File(".pon"))) << "without a question";
}

TEST_F(SimWindow, NewCountsAreRecordedInTheRunThatIsShown) {
    FinishRecording();
    InNextDialog<TRecordMult>([](TRecordMult& dialog) { dialog.numRUns->SetValue(2); });
    Trigger("dxbRuns");
    FinishRecording();
    Bar().onRun(2);
    PutFile(folder / "VOLUME.CSV", "");
    Sim().bVolData = true;
    Trigger("dxbRecord");
    FinishRecording();
    EXPECT_EQ(Sim().OpenRunIndex(), 0);
    EXPECT_EQ(Bar().runSelector->currentText(), "");
}

TEST_F(SimWindow, WhoRecordsGoesOnLookingWhereHeDoes) {
    RecordAndStandAt(20);
    window->MapPanel1->SetPos({48'123, 51'234}, 23);
    Edit([](NetworkBuilder& builder, TCNetwork& edited) {
        builder.Approach(300, "NB").GetLaneGroup(LN_THRU)->mLaneGroupVolume = 555;
        edited.mNetworkScreenPoint.x += 700; // the editor's view
    });
    Trigger("dxbRecord");
    EXPECT_EQ(window->MapPanel1->GetPoint(), (PointInfo{48'123, 51'234}));
    EXPECT_EQ(window->FrameScaleFactor(), 23);
}

TEST_F(SimWindow, FirstShowsAllThatTheEditorDoes) {
    Edit([](NetworkBuilder&, TCNetwork& edited) {
        edited.mNetworkScreenPoint = {4000, 6000};
        edited.mFeetPer4Points = 5;
    });
    window = std::make_unique<TQL7FrameWnd>();
    window->editorsMap = [] { return QSize(1800, 1000); };
    window->resize(900, 600);
    window->Start(File(".pon"));
    const TMapPanel6& panel = *window->MapPanel1;
    EXPECT_EQ(std::pair(panel.GetPoint().x, panel.GetPoint().y), std::pair(40000, 60000));
    EXPECT_NEAR(std::min(panel.width() * panel.GetScle() / 1800.0,
                         panel.height() * panel.GetScle() / 1000.0),
                50, 1);
}

// Nobody is asked about the former files of a run that is recorded anyway.
TEST_F(SimWindow, OnlyItsUserSwitchesWhatIsRecordedBeside) {
    FinishRecording();
    Sim().mToRecord3d = true;
    Trigger("dxbSSAM");
    InNextDialog<TRecordMult>([](TRecordMult& dialog) { dialog.numRUns->SetValue(2); });
    Trigger("dxbRuns");
    FinishRecording();
    Trigger("dxbRecord");
    FinishRecording();
    const auto save = [&](int volume) {
        Edit([=](NetworkBuilder& builder, TCNetwork&) {
            builder.Approach(300, "NB").GetLaneGroup(LN_THRU)->mLaneGroupVolume = volume;
        });
    };
    save(555);
    prompts.answers = {{mrOk}};
    const ReportReader reader;
    Trigger("dxbCreateReports");
    FinishRecording();
    window->activateWindow(); // who returns gets them first
    for (int round = 0; round < 9; ++round) QApplication::processEvents();
    for (const int run : {0, 1, 2}) EXPECT_TRUE(Sim().m3DHistoryManager.HoldsWholeRun(run)) << run;

    save(556);
    std::filesystem::remove(File(".trj"));
    prompts.answers = {{mrYes}, {mrYes}}; // each file anew
    window->TakeOverFile(File(".pon"));
    FinishRecording();
    EXPECT_TRUE(window->Item("dxbSSAM")->Down());
    EXPECT_TRUE(exists(File(".trj")));
}

// Its settings can't be saved, so they are in memory alone.
TEST_F(SimWindow, AProtectedStudyIsRecordedWithItsNewSettingsAndCounts) {
    window.reset();
    std::filesystem::remove(File(".hst"));
    const TemporaryFolder elsewhere;
    std::filesystem::permissions(elsewhere.path, std::filesystem::perms::all);
    const auto counts = elsewhere / "VOLUME.CSV";
    qputenv("TMPDIR", (elsewhere / "").c_str());
    const auto restore = qScopeGuard([] { qunsetenv("TMPDIR"); });
    {
        const ProtectedFolder study(folder.path);
        PutFile(counts, "TIME,INTID,NBT\n0700,300,77\n");
        prompts.answers = {{mrOk}}; // recordings go elsewhere
        Reopen();
        RecordAndStandAt(20);
        Sim().bVolData = true;
        Sim().dataFile = counts;
        Sim().dataDate = -1;
        int32_t& duration = Sim().mScheduledIntervals[1].mIntvlDuration;
        const auto expectRecorded = [&](const char* command) {
            Trigger(command);
            FinishRecording();
            EXPECT_TRUE(Sim().DataAvailable()) << command;
            EXPECT_EQ(std::tuple(duration, Sim().GetEndHistTime(), Sim().bVolData),
                      std::tuple(900, kSeven + 900, true))
                << command;
        };
        duration = 900;
        Sim().SaveIntervals();
        Sim().DirtySeedAndRun(false);
        Sim().mToRecord3d = true;
        for (const char* command : {"dxbRecord", "dxbSimPlay", "dxbRecord"}) {
            expectRecorded(command);
            window->SetPlaySpeed(PlaybackBar::kStop);
            Press(Qt::Key_Period); // to the end
            last_write_time(counts, last_write_time(counts) + std::chrono::minutes(1));
        }
    }
    window.reset();
}

TEST_F(SimWindow, TheErrorCheckSearchesTheNetworkAsItHasBeenSaved) {
    RecordAndStandAt(20);
    for (const auto& [length, found] : {std::pair{5000, true}, {1000, false}}) {
        Edit([=](NetworkBuilder& builder, TCNetwork&) {
            builder.Approach(300, "NB").mInputApproachLinkDistance = MakeOverridden(length);
        });
        Trigger("dxbErrorCheck");
        EXPECT_EQ(window->ErrorList()->Lines().join(' ').contains("Fatal"), found);
    }
    EXPECT_TRUE(Sim().DataAvailable());
}

TEST_F(SimWindow, ARecordingWithNewSplitsIsThatOfWhoOpensTheirNetwork) {
    RecordAndStandAt(20);
    Edit([](NetworkBuilder& builder, TCNetwork&) {
        builder.Timing(300, PRETIMED_CONTROLLER_TYPE, 0, {{2, 36}, {4, 24}, {6, 36}, {8, 24}});
    });
    Trigger("dxbRecord");
    FinishRecording();
    window->SetPlaySpeed(PlaybackBar::kStop);
    const std::string recorded = FileContent(File(".hst"));
    window.reset();
    std::filesystem::remove(File(".hst"));
    Reopen();
    FinishRecording();
    window->SetPlaySpeed(PlaybackBar::kStop);
    EXPECT_TRUE(recorded == FileContent(File(".hst")));
}

TEST_F(SimWindow, ARecordingStaysWhenWhatWasSavedSinceCannotBeSimulated) {
    RecordAndStandAt(20);
    const std::string network = FileContent(File(".pon"));
    Edit([](NetworkBuilder& builder, TCNetwork&) {
        builder.Approach(300, "NB").mInputApproachLinkDistance = MakeOverridden(5000);
    });
    prompts.answers = {{mrOk}};
    Trigger("dxbCreateReports"); // which then shows no dialog for them
    EXPECT_FALSE(Sim().mFileIsReady);
    PutFile(File(".pon"), network);
    window->TakeOverFile(File(".pon"));
    EXPECT_TRUE(Sim().DataAvailable());
}

TEST_F(SimWindow, ARecordingThatIsDeletedWhileItGoesOnIsMadeAnew) {
    Sim().mToRecord3d = true;
    for (const char* ending : {".hst", ".s3d"}) {
        RecordAndStandAt(20);
        Trigger("dxbSimPlay");
        ASSERT_TRUE(std::filesystem::remove(File(ending)));
        Trigger("dxbRecord");
        FinishRecording();
        EXPECT_TRUE(Sim().DataAvailable());
        EXPECT_TRUE(exists(File(ending)));
    }
}

TEST_F(SimWindow, RunsOfFormerSplitsAreNotThoseOfTheNetworkThatGoesOn) {
    FinishRecording();
    InNextDialog<TRecordMult>([](TRecordMult& dialog) { dialog.numRUns->SetValue(2); });
    Trigger("dxbRuns");
    FinishRecording();
    Edit([](NetworkBuilder& builder, TCNetwork&) {
        builder.Timing(300, PRETIMED_CONTROLLER_TYPE, 0, {{2, 36}, {4, 24}, {6, 36}, {8, 24}});
    });
    window->TakeOverFile(File(".pon"));
    EXPECT_FALSE(Sim().IsSeeding()) << "it goes on";
    const auto fitting = [&] {
        std::vector<int> runs;
        for (const int run : {0, 1, 2})
            if (Sim().mHistoryManager.HoldsWholeRun(run)) runs.push_back(run);
        return runs;
    };
    EXPECT_THAT(fitting(), ElementsAre());
    prompts.answers = {{mrNo}};
    Bar().onRun(1); // the old one is left alone
    EXPECT_THAT(prompts.asked, ElementsAre(HasSubstr("does not correspond")));

    prompts.answers = {{mrOk}};
    Trigger("dxbCreateReports");
    while (Sim().IsSeedingOrRecording()) window->AppIdle();
    EXPECT_THAT(fitting(), ElementsAre(0, 1, 2));
}

TEST_F(SimWindow, ARunOfFormerCountsIsMadeAnewThoughTheNetworkIsTheSame) {
    const auto counts = folder / "VOLUME.CSV";
    PutFile(counts, "");
    Sim().bVolData = true;
    Sim().dataFile = counts.filename();
    Sim().SaveIntervals();
    std::filesystem::remove(File(".hst"));
    Reopen();
    FinishRecording();
    std::filesystem::last_write_time(counts, last_write_time(counts) + std::chrono::minutes(1));
    EXPECT_TRUE(Sim().DataAvailable());
    prompts.answers = {{mrCancel}, {mrOk}};
    window->AskForStatics(mdSpeed, 1);
    EXPECT_GT(CountPixels(Picture(), Sim().settings.congestionColours[0][2]), 50)
        << "those that there are";
    window->AskForStatics(mdSpeed, 1);
    EXPECT_EQ(StatusLine(), "Static Graphics available after recording");
    FinishRecording();
    std::filesystem::last_write_time(counts, last_write_time(counts) + std::chrono::minutes(1));
    window->TakeOverFile(File(".pon"));
    EXPECT_FALSE(Sim().DataAvailable());
}

TEST_F(SimWindow, WhatCannotBeSimulatedLeavesAnEmptyWindowThatStillAnswers) {
    const auto expectEmpty = [&] {
        EXPECT_EQ(window->windowTitle(), "Quillon 10");
        EXPECT_EQ(window->ListBox1->count(), 0);
        EXPECT_FALSE(window->Item("dxbRecord")->isEnabled());
        for (const Qt::Key key : {Qt::Key_1, Qt::Key_F6, Qt::Key_Plus, Qt::Key_Home}) Press(key);
        ClickAt(50'000, 50'000);
        window->resize(window->size() + QSize(7, 5));
        window->AppIdle();
        window->grab();
    };
    RecordAndStandAt(10);
    ClickAt(50'000, 50'000);
    PutFile(folder / "broken.pon", "no network at all");
    window->OpenNetworkFile(folder / "broken.pon", TQL7FrameWnd::Update::Rebuild);
    expectEmpty();

    Reopen();
    EXPECT_TRUE(Sim().DataAvailable()) << "the recording is still whole";
    Edit([](NetworkBuilder& builder, TCNetwork&) {
        builder.Approach(300, "NB").mInputApproachLinkDistance = MakeOverridden(5000);
    });
    prompts.answers = {{mrNo}, {mrYes}}; // whether the history is made anew
    window->TakeOverFile(File(".pon"));
    EXPECT_EQ(LastLogLine(), "Warning\tHistory is not valid, the Pontara file has changed");
    expectEmpty();
    window->TakeOverFile(File(".pon"));
    ASSERT_TRUE(window->ErrorList());
    QApplication::processEvents();
    EXPECT_TRUE(window->ErrorList()->isActiveWindow()) << "Esc closes it";
    EXPECT_THAT(window->ErrorList()->Lines().join(' ').toStdString(), HasSubstr("Fatal"));
    expectEmpty();
}

TEST_F(SimWindow, AFileOfAnotherWindowIsRefusedHoweverLongItsName) {
    const auto file = folder / (std::string(120, 'n') + ".pon");
    std::filesystem::copy_file(File(".pon"), file);
    window->OpenNetworkFile(file, TQL7FrameWnd::Update::Rebuild);
    EXPECT_EQ(window->windowTitle().size(), 13 + 103);
    prompts.answers = {{mrOk}, {mrCancel}};
    TQL7FrameWnd second;
    second.Start(file);
    EXPECT_EQ(prompts.asked.front(), "File is already in use, please choose another file to open.");
    EXPECT_TRUE(second.FrameNet().NetworkFileName.empty());
}

TEST_F(SimWindow, BoxesComeAndGoWithClicksAndMakeRoomForThemselves) {
    RecordAndStandAt(20);
    InfoBoxList& boxes = *window->ListBox1;
    std::vector<const TVehicle*> standing;
    Sim().ForEachVehicle([&](const TVehicle& vehicle) {
        if (vehicle.IsOnLane() && vehicle.GetVehStat().dist < 60 && vehicle.mNodeId == 300)
            standing.push_back(&vehicle);
    });
    ASSERT_FALSE(standing.empty());
    const int id = standing.front()->mVehicleId;
    const LineInfoF axles = standing.front()->GetDrawInfo(100, false).li;
    ClickAt(axles.p1.x, axles.p1.y);
    ASSERT_TRUE(boxes.Shows(otVeh, id));
    EXPECT_EQ(static_cast<const TVehInfoBox&>(boxes.Box(0)).Values()[3], "300");
    ClickAt(axles.p1.x, axles.p1.y);
    EXPECT_FALSE(boxes.isVisible());

    window->AddInfoLine(otAct, 300);
    EXPECT_EQ(window->MapPanel1->width(), window->width());
    for (int other = 60'001; other < 60'008; ++other) window->AddInfoLine(otVeh, other);
    EXPECT_EQ(window->MapPanel1->width(), window->width() - 287);
    EXPECT_EQ(static_cast<const TVehInfoBox&>(boxes.Box(1)).Values()[1], "NA");
    window->grab();
    Press(Qt::Key_Delete);
    EXPECT_FALSE(boxes.Shows(otVeh, 60'007));
    EXPECT_EQ(boxes.count(), 7);
}

TEST(InfoBoxes, TellValuesInTheUsersUnits) {
    TVehStat vehicle{.dist = 123,
                     .driverType = 4,
                     .lane = 2,
                     .mDestLane = 2,
                     .node = 7,
                     .upNode = 9,
                     .mVehSpeed = 1389,
                     .mVehAccel = -12};
    vehicle.mVehFlags += VF_MERGE_LEFT;
    vehicle.turns_array[1] = LN_LEFT_TURN;
    vehicle.turns_array[2] = static_cast<DirectionEnum>(0);
    EXPECT_THAT(
        TVehInfoBox::ValuesOf(55, vehicle, "Bus", true),
        ElementsAre("55", "Bus", "4", "7", "9", "12.3", "Left", "", "13.9", "-1.2", "3", "*2"));

    TActStat signal{.bActuated = true, .bCoordinated = true, .clk10 = 715, .cycle = 1000};
    signal.activePhases[2] = 8;
    signal.dirs[2] = "SBTL";
    signal.nElapsedTime10[2] = 120;
    signal.minGreens[2] = 45;
    signal.maxGreens[2] = 300;
    signal.forceOffs[2] = 870;
    signal.recalls[2] = MIN_RECALL;
    signal.pedItvl[2] = pedWalk;
    signal.pedTime10[2] = 35;
    EXPECT_EQ(TSigInfo::CycleText(signal), "CL:100 Clk:71.5");
    EXPECT_THAT(TSigInfo::RingRow(signal, 2),
                ElementsAre("8", "SBTL", "12.0", "4.5", "87", "Min", "X", "3.5"));
    signal.bTrans = true;
    signal.recalls[2] = MAX_RECALL;
    EXPECT_THAT(TSigInfo::RingRow(signal, 2),
                ElementsAre("8", "SBTL", "12.0", "4.5", "30", "Max", "", "3.5"));
    EXPECT_EQ(TSigInfo::CallsText(PhaseBit(2) | PhaseBit(9) | PhaseBit(11), 9), "9_B_____");
}

// Links that lead nowhere stand in for a folder that can't be written, which a superuser doesn't
// have.
TEST_F(SimWindow, TellsOnceThatItRecordsIntoTheTemporaryFolderAndFindsItsRunThereAgain) {
    window.reset();
    const TemporaryFolder elsewhere;
    const auto restore = qScopeGuard(
        [before = std::filesystem::temp_directory_path()] { qputenv("TMPDIR", before.c_str()); });
    qputenv("TMPDIR", (elsewhere / "").c_str());
    for (const char* ending : {".hst", ".s3d"}) {
        std::filesystem::remove(File(ending));
        std::filesystem::create_symlink("nowhere", File(ending));
    }
    prompts.answers = {{mrOk}};
    Reopen();
    FinishRecording();
    EXPECT_THAT(prompts.asked,
                ElementsAre(testing::AllOf(
                    HasSubstr("EFileOpenError error raised, with message : Cannot create"),
                    HasSubstr("can be simulated all the same"))));
    window->ChooseRun(0);
    EXPECT_TRUE(Sim().DataAvailable());
    EXPECT_EQ(Sim().mHistoryManager.HistoryFileName(),
              elsewhere / ("Quillon-" + std::to_string(::getuid())) / "net.hst");
    window.reset();
}

TEST_F(SimWindow, StaticGraphicsWaitForTheRecordingAndArePrintedWithTheirLegend) {
    window->MapPanel1->ZoomAll();
    window->AskForStatics(mdSpeed, 1);
    window->AskForStatics(mdNormal, -1); // the dialog once more, and cancelled
    EXPECT_EQ(StatusLine(), "Static Graphics available after recording");
    FinishRecording();
    const auto coloured = [&](const QImage& picture, int medium) {
        int pixels = 0;
        for (const int level : {2, 3, 4})
            pixels +=
                CountPixels(picture.copy(picture.width() / 3, 0, picture.width(), picture.height()),
                            Sim().settings.congestionColours[medium][level]);
        return pixels;
    };
    InNextDialog<TStaticWnd>([](TStaticWnd& dialog) {
        EXPECT_EQ(dialog.MOEList->currentItem()->text(), "Average Speed");
        EXPECT_EQ(dialog.IntervalCombo->currentText(), "1  Recording");
    });
    Trigger("dxbStatics");
    EXPECT_GT(coloured(Picture(), 0), 300);

    QImage page(ChosenPrinter().Dots() / 6, QImage::Format_RGB32);
    page.fill(Qt::white);
    {
        QPainter canvas(&page);
        canvas.scale(1.0 / 6, 1.0 / 6);
        TPrinterObject printer;
        window->PrintMapPage(canvas, printer);
    }
    EXPECT_GT(coloured(page, 1), 300);

    Press(Qt::Key_Comma);
    EXPECT_LT(coloured(Picture(), 0), 100) << "traffic takes its place";
}

TEST_F(SimWindow, DialogsMoveAndColourTheMap) {
    RecordAndStandAt(20);
    prompts.answers = {{mrOk, "3"}};
    Press(Qt::Key_S);
    EXPECT_EQ(window->FrameScaleFactor(), 2);
    window->MapPanel1->SetPos({}, 40);
    InNextDialog<TfrmSimIntSel>([](TfrmSimIntSel& dialog) { dialog.List1->setCurrentRow(1); });
    Trigger("dxbIntSel");
    EXPECT_NEAR(window->MapPanel1->DPToLogPt(window->MapPanel1->rect().center()).x, 50'000, 20);

    const QImage withVehicles = Picture();
    InNextDialog<TfrmSimMapSettings>(
        [](TfrmSimMapSettings& dialog) { dialog.ComboBox1->setCurrentText("Hide Vehicles"); });
    Trigger("dxbMapSettings");
    EXPECT_NE(Picture(), withVehicles);
    Reopen();
    EXPECT_EQ(Sim().settings.vehicleColourScheme, kHiddenVehicles);
}

TEST_F(SimWindow, SeveralRunsAreRecordedAndChosen) {
    FinishRecording();
    InNextDialog<TRecordMult>([](TRecordMult& dialog) {
        EXPECT_EQ(dialog.numRUns->GetValue(), 5);
        dialog.numRUns->SetValue(2);
        dialog.FirstRun->SetValue(9);
    });
    Trigger("dxbRuns");
    FinishRecording();
    ASSERT_EQ(Bar().runSelector->count(), 3);
    EXPECT_EQ(Bar().runSelector->currentText(), "");
    Bar().onRun(10);
    EXPECT_EQ(Sim().mHistoryManager.HistoryFileName(), File("-10.hst"));
    EXPECT_EQ(Bar().runSelector->currentText(), "10");
    EXPECT_EQ(Sim().mSchedMode, SCHEDULER_PLAY);
}

TEST_F(SimWindow, AVideoFollowsThePlaybackFrameByFrameAndIsWholeAfterClosing) {
    RecordAndStandAt(10);
    InNextDialog<TmVideoRecorderSettings>([&](TmVideoRecorderSettings& dialog) {
        dialog.parameters->frames->SetValue(20);
        dialog.VideoSpeedComboBox->setCurrentText("4");
        dialog.mOutputFileEdit->setText(File("run1").c_str());
    });
    Trigger("mVideoRecorderButton");
    for (int frame = 0; frame < 10; ++frame) {
        window->AppIdle();
        Sim().PaintDynamic(100); // adds none
    }
    EXPECT_EQ(Sim().NetworkTime(), kSeven + 100 + 20);
    const QImage map = Picture();
    prompts.answers = {{mrOk}};
    window->close();
    EXPECT_THAT(prompts.asked, ElementsAre(HasSubstr("is now completed.")));

    DecodedVideo video(File("run1.wmv"));
    EXPECT_EQ(std::tie(video.width, video.height, video.frames),
              std::tuple(map.width() / 2 * 2, map.height() / 2 * 2, 10));
    EXPECT_TRUE(video.Shows(5, 5, map.pixelColor(5, 5)));
}

TEST_F(SimWindow, TheScreenIsFilmedOnceItsParametersAreSet) {
    prompts.answers = {{mrOk}};
    Trigger("dxbRecordVideo");
    EXPECT_THAT(prompts.asked, ElementsAre(HasSubstr("Video Settings")));
    Trigger("dxbVideoSettings"); // with a compressor from the start
    window->simRecorder->accept();
    Trigger("dxbRecordVideo");
    EXPECT_TRUE(window->Item("dxbRecordVideo")->Down());
    Trigger("dxbStopRecording");
    EXPECT_EQ(StatusLine(), "Recording Complete.");
    EXPECT_GE(DecodedVideo(File(".avi")).frames, 1);
}

TEST_F(SimWindow, AfterAQuestionAtItsOpeningItStandsBeforeTheEditor) {
    FinishRecording();
    struct AskedInTheEditor : ScriptedPrompts {
        using ScriptedPrompts::ScriptedPrompts;
        int Message(const MessagePrompt& prompt) override {
            editor.activateWindow();
            QApplication::processEvents();
            return ScriptedPrompts::Message(prompt);
        }
        QWidget editor;
    } asked{{mrYes}};
    asked.editor.show();
    Edit([](NetworkBuilder& builder, TCNetwork&) {
        builder.Approach(300, "NB").GetLaneGroup(LN_THRU)->mLaneGroupVolume = 555;
    });
    window->TakeOverFile(File(".pon"));
    QApplication::processEvents();
    EXPECT_FALSE(asked.asked.empty());
    EXPECT_EQ(QApplication::activeWindow(), window.get());
}

TEST_F(SimWindow, TheViewerGetsTheNetworkOnceItsGraphicsAreRecorded) {
    std::string handed;
    const ProgramWindow viewer("Orvik 10 - another.s3d", [&](const ProgramMessage& message) {
        handed = std::to_string(message.number) + " " + message.text;
        return 1;
    });
    Trigger("dxbOrvik");
    EXPECT_EQ(LastLogLine(), "Orvik\tWait for recording to finish.");
    FinishRecording();
    Trigger("dxbOrvik");
    EXPECT_THAT(LastLogLine(), HasSubstr("3D Graphics file not found."));
    prompts.answers = {{mrYes}};
    Trigger("dxbRecord3d");
    Trigger("dxbRecord");
    FinishRecording();
    Trigger("dxbOrvik");
    EXPECT_EQ(handed, "1123 " + File(".pon").string());
    EXPECT_THAT(LastLogLine(), HasSubstr("3D Graphics file not found.")) << "nothing since";

    InNextDialog<TRecordMult>([](TRecordMult& dialog) { dialog.numRUns->SetValue(2); });
    Trigger("dxbRuns");
    FinishRecording();
    Bar().onRun(2);
    Trigger("dxbOrvik");
    EXPECT_EQ(handed, "1123 " + File("-2.s3d").string());

    Trigger("dxbRecord3d");
    Edit([](NetworkBuilder& builder, TCNetwork&) {
        builder.Approach(300, "NB").GetLaneGroup(LN_THRU)->mLaneGroupVolume = 555;
    });
    prompts.answers = {{mrYes}}; // the history is made anew
    window->TakeOverFile(File(".pon"));
    FinishRecording();
    Trigger("dxbOrvik");
    EXPECT_EQ(handed, "1123 " + File(".pon").string());
    EXPECT_THAT(LastLogLine(), HasSubstr("former state of the network"));
}

TEST_F(SimWindow, TheViewerFindsTheAerialPictureOfAProtectedStudy) {
    window.reset();
    std::filesystem::remove(File(".hst"));
    PutFile(folder / "photo.png", "a picture");
    IniFile settings(File(".sim"));
    settings.WriteInteger("Back70:", "Number", 1);
    settings.WriteString("Back70:", "BackInfo0", "2;photo.png;0;900;900;0;1;1;0;0;");
    const TemporaryFolder elsewhere;
    std::filesystem::permissions(elsewhere.path, std::filesystem::perms::all);
    qputenv("TMPDIR", (elsewhere / "").c_str());
    const auto restore = qScopeGuard([] { qunsetenv("TMPDIR"); });
    PutFile(elsewhere / "own", "somebody's own");
    const ProtectedFolder study(folder.path);
    const auto recordings = elsewhere / ("Quillon-" + std::to_string(::getuid()));
    std::filesystem::create_directory(recordings);
    std::filesystem::create_symlink(elsewhere / "own", recordings / "net.sim");
    const ProgramWindow viewer("Orvik 10", [](const ProgramMessage&) { return 1; });

    prompts.answers = {{mrOk}, {mrYes}}; // recordings go elsewhere; the 3D file will be large
    Reopen();
    Trigger("dxbRecord3d");
    Trigger("dxbRecord");
    FinishRecording();
    Trigger("dxbOrvik");
    EXPECT_THAT(IniFile(recordings / "net.sim").ReadString("Back70:", "BackInfo0"),
                testing::StartsWith("2;" + (folder / "photo.png").string() + ";"));
    EXPECT_EQ(FileContent(elsewhere / "own"), "somebody's own");
    window.reset();
}

} // namespace
} // namespace quillon

#include "DecodedVideo.h"
#include "Folders.h"
#include "MainFrm.h"
#include "RecordingWriter.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <QTest>

namespace orvik {
using namespace records;
using testing::HasSubstr;

// The whole program with its render thread. The recording lasts ten seconds; its street is red
// north of the origin.
struct Viewer : testing::Test {
    Viewer() {
        SetProgramFolder(BuiltProgramsFolder());
        Write(file,
              Rectangle(1, -4000, -4000, 4000, 4000) +
                  Rectangle(2, -4000, 500, 4000, 4000, 0, 0x0000FF),
              20, [](int slice) { return Eastbound(5, 100 * slice, 100); });
        PutFile(folder / "a, b.sim", "[Back70:]\nCenterX=700\nCenterY=-300\n");
        frame.emplace();
        frame->resize(900, 400);
        frame->show();
        View().StartRenderThread();
        Until([&] { return frame->isActiveWindow(); });
    }
    ~Viewer() override { SetProgramFolder(formerFolder); }

    Quillon3DView& View() { return frame->View(); }
    void Until(const std::function<bool()>& condition) {
        ASSERT_TRUE(QTest::qWaitFor(condition, 60000));
    }
    int Time() { return View().Status().time - kSevenOClock; }
    void Key(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(&View(), key, modifiers);
    }
    void Jump(int time) {
        View().JumpToTime(kSevenOClock + time);
        Until([&] { return Time() == time; });
    }
    void RecordTour() {
        prompts.answers.push_back({.files = {tour}});
        {
            // so that the first frame of the tour is that of the jump
            const auto hold = View().PauseAndWait();
            frame->panels.tours.record->click();
            View().JumpToTime(kSevenOClock + 1000);
        }
        Until([&] { return Time() == 1000; });
        Key(Qt::Key_Right);
        Jump(1600);
        frame->panels.tours.record->click();
    }

    const std::filesystem::path formerFolder = ProgramFolder();
    TemporaryFolder folder;
    const std::filesystem::path file = folder / "a, b.s3d", tour = folder / "t.s3t";
    ScriptedPrompts prompts{};
    std::optional<MainFrame> frame;
};

TEST_F(Viewer, PlaysToTheEndBackwardsAndRoundAgain) {
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    EXPECT_EQ(frame->windowTitle(), "Orvik 10 - a, b.s3d");
    Jump(9000);
    Key(Qt::Key_9);
    Until([&] { return Time() == 10000 && frame->panels.playback.play->State() == 0; });
    Jump(700);
    Key(Qt::Key_3, Qt::ShiftModifier);
    Until([&] { return Time() == 0 && View().Speed() == 0; });
    Jump(9900);
    Key(Qt::Key_T, Qt::ControlModifier);
    Key(Qt::Key_F5);
    Until([&] { return Time() < 9900; });
    for (const int width : {300, 1100, 640}) { // and ends while it is playing
        frame->resize(width, width);
        frame->setVisible(width != 1100);
        QTest::qWait(30);
    }
}

TEST_F(Viewer, AClickedVehicleIsDescribedAndTracked) {
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    for (int step = 0; step < 12; ++step) Key(Qt::Key_PageDown);
    QWindow& panel = View().ScenePanel();
    Jump(100); // frames have been drawn
    Jump(0);
    QTest::mouseClick(&panel, Qt::LeftButton, {}, QPoint(panel.width() / 2, panel.height() / 2));
    Until([&] { return View().Status().vehicle.has_value(); });
    EXPECT_EQ(View().Status().vehicle, (VehicleInfo{"5", "White Sedan", "60.0", "0.0"}));
    Key(Qt::Key_T);
    Jump(8250);
    EXPECT_EQ(frame->panels.playback.modes->currentText(), "Track");
    QTest::keyClick(frame->panels.playback.modes, Qt::Key_Up);
    Until([&] { return View().Status().mode == RideMode; });
    const auto hold = View().PauseAndWait();
    EXPECT_EQ(GLVector::ToWorld(View().GetScene().camera.eye).Level(), (GLVector{1650, 0, 0}));
}

TEST_F(Viewer, SceneryOfSomebodyElseIsReplacedOnlyOnRequest) {
    const std::filesystem::path scenery = folder / "a, b.s3x";
    const std::string colleagues = "historyfile=a, b.s3d\n";
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    PutFile(scenery, colleagues);
    prompts.answers = {{mrNo}, {mrYes}};
    frame->Command("save")->trigger();
    EXPECT_THAT(prompts.asked.back(), HasSubstr("a, b.s3x' has been changed"));
    EXPECT_EQ(FileContent(scenery), colleagues);
    frame->Command("save")->trigger();
    EXPECT_NE(FileContent(scenery), colleagues);
    frame->Command("save")->trigger();
    EXPECT_THAT(prompts.answers, testing::IsEmpty());

    // The dialog has asked about the name as typed.
    PutFile(folder / "Main St. 5.s3x", colleagues);
    prompts.answers = {{.files = {folder / "Main St. 5"}}, {mrNo}};
    frame->Command("saveAs")->trigger();
    EXPECT_EQ(FileContent(folder / "Main St. 5.s3x"), colleagues);
}

TEST_F(Viewer, ARecordingIsShownWhateverItsSceneryWasMadeFor) {
    copy_file(file, folder / "evening.s3d");
    PutFile(folder / "evening.s3x", "historyfile=a, b.s3d\n");
    for (const auto& [opened, shown] :
         {std::pair{"evening.s3d", "evening.s3d"}, {"evening.s3x", "a, b.s3d"}}) {
        ASSERT_TRUE(frame->OpenDocumentFile(folder / opened));
        EXPECT_EQ(View().GetDocument().HistoryFileName(), shown);
    }
}

TEST_F(Viewer, TheSceneHasTheKeysAfterAClickOnAnyPanel) {
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    const Panels& panels = frame->panels;
    for (QWidget* clicked : std::initializer_list<QWidget*>{
             panels.playback.play, panels.playback.speedSlider, &panels.tours, panels.models.haze,
             panels.models.objectNavigation}) {
        panels.models.length->setFocus();
        QTest::mouseClick(clicked, Qt::LeftButton);
        EXPECT_EQ(QApplication::focusWidget(), &View()) << clicked->toolTip().toStdString();
    }
    panels.models.length->setEnabled(true);
    panels.models.length->setFocus();
    QTest::keyClicks(panels.models.length, "x\r"); // is to be typed again
    EXPECT_EQ(QApplication::focusWidget(), panels.models.length);
    panels.models.length->selectAll();
    QTest::keyClicks(panels.models.length, "5\r");
    EXPECT_EQ(QApplication::focusWidget(), &View());
}

TEST_F(Viewer, AModelsSizeThatIsBeingTypedIsNotReplaced) {
    ModelPanel& panel = frame->panels.models;
    panel.setEnabled(true);
    panel.EnableObjectControls(true);
    panel.SetObjectSize({42, 22, 33});
    panel.width->setFocus(Qt::TabFocusReason);
    QTest::keyClicks(panel.width, "x\r"); // is refused
    for (const char* digit : {"7", "1"}) {
        panel.SetObjectSize({60, 22, 33}); // a frame with the length that was typed before
        QTest::keyClicks(panel.width, digit);
    }
    QTest::keyClick(panel.width, Qt::Key_Return);
    EXPECT_EQ(panel.width->text(), "71.00");
    EXPECT_EQ(panel.length->text(), "60.00");
}

TEST_F(Viewer, SceneryIsPlacedSavedElsewhereAndFoundAgain) {
    const std::filesystem::path model = folder / "x=1, y.3ds", saved = folder / "sub.s3d/kept.s3x";
    for (const auto& [from, to] :
         {std::pair{"Bench.3ds", model}, {"palette.bmp", folder / "palette.bmp"}})
        copy_file(BuiltProgramsFolder() / "models" / from, to);
    create_directory(saved.parent_path());
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    ModelPanel& panel = frame->panels.models;
    panel.add->click();
    View().ModelPreview().AddSelectedToScene();
    prompts.answers = {{.files = {model}}, {.files = {saved}}};
    View().ModelPreview().ImportModel();
    Until([&] { return panel.length->text() == "20.00"; });
    panel.length->selectAll();
    QTest::keyClicks(panel.length, "50\r");
    View().ResumeRendering();
    Key(Qt::Key_Insert, Qt::ShiftModifier);
    frame->Command("saveAs")->trigger();
    const std::string text = FileContent(saved);
    EXPECT_THAT(text, testing::StartsWith("historyfile=../a, "
                                          "b.s3d\nhistory_major_version=1\nmetric=0\nfile=Cottage."
                                          "3ds,xrot=0,yrot=0,zrot=0,xtrans=0,"));
    EXPECT_THAT(text, HasSubstr("x=1, y.3ds,xsize=200,"));
    EXPECT_THAT(text, HasSubstr("yrot=-4,zrot=0,xtrans=0,ytrans=0,ztrans=0,xscale=250,"));

    std::filesystem::remove(model); // it is kept although its file is away
    ASSERT_TRUE(frame->OpenDocumentFile(saved));
    EXPECT_FALSE(View().GetDocument().IsChanged());
    frame->Command("save")->trigger();
    EXPECT_EQ(FileContent(saved), text);
    // "town.s3d" was typed, which means the scenery beside that recording.
    EXPECT_EQ(View().GetDocument().FileToWrite(folder / "town.s3d.s3x"), folder / "town.s3x");
}

TEST_F(Viewer, ImportedSceneryBringsTheModelsThatLieBesideIt) {
    PutFile(folder / "library/park.s3x", "historyfile=park.s3d\npath=Bench.3ds,xtrans=1000\n");
    copy_file(BuiltProgramsFolder() / "models/Bench.3ds", folder / "library/Bench.3ds");
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    prompts.answers = {{.files = {folder / "library/park.s3x"}}};
    View().OnImportScenery();
    frame->Command("save")->trigger();
    EXPECT_THAT(FileContent(folder / "a, b.s3x"), HasSubstr("\npath=library/Bench.3ds,"));
}

TEST_F(Viewer, SceneryStaysInItsStreetWhenTheNetworkHasChangedItsUnits) {
    PutFile(folder / "m.s3x", "historyfile=a, b.s3d\nmetric=1\nfile=Oak.3ds,xtrans=3048\n"
                              "xlookat=6096,xposition=6096,yposition=3048,zoom=1\n");
    ASSERT_TRUE(frame->OpenDocumentFile(folder / "m.s3x"));
    frame->Command("save")->trigger();
    const std::string saved = FileContent(folder / "m.s3x");
    EXPECT_THAT(saved, HasSubstr("\nmetric=0\nfile=Oak.3ds,"));
    EXPECT_THAT(saved, HasSubstr(",xtrans=1000,"));
    EXPECT_THAT(saved, HasSubstr("\nxlookat=2000,"));

    PutFile(folder / "a, b.sim", "[Orvik10]\nOlderFilesMetric=1\n");
    PutFile(folder / "a, b.s3x", "historyfile=a, b.s3d\nfile=Oak.3ds,xtrans=3048\n");
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    frame->Command("save")->trigger();
    EXPECT_THAT(FileContent(folder / "a, b.s3x"), HasSubstr(",xtrans=1000,"));
}

TEST_F(Viewer, ATourBecomesAnUprightVideoInTheRightColours) {
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    RecordTour();
    prompts.answers.push_back({.files = {tour}});
    frame->panels.tours.play->click();
    Until([&] { return View().Status().tourPlaying; });
    EXPECT_FALSE(frame->panels.navigation.isEnabled());
    Until([&] { return Time() == 1600 && View().Speed() == 0; });
    frame->panels.tours.play->click();

    frame->panels.playback.repeat->click();
    const SIM_VideoListItem item{folder.path, "t.s3t", "a, b.s3d"};
    ASSERT_TRUE(View().StartVideoRecording(
        {{item, item}, folder / "v.wmv", VideoSettings{.mQualityPreset = 0}.Settled()}));
    Until([&] { return View().CurrentActivity() == Quillon3DView::Activity::None; });
    DecodedVideo video(folder / "v.wmv");
    EXPECT_EQ(std::pair(video.width, video.height), std::pair(320, 240));
    EXPECT_NEAR(video.frames, 2 * 600 / 50, 2);
    EXPECT_GT(video.Pixel(160, 30).red(), 3 * video.Pixel(160, 30).blue());
    EXPECT_LT(video.Pixel(160, 210).red(), 120);
}

TEST_F(Viewer, AVideoThatCannotStartLeavesTheOldOne) {
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    PutFile(folder / "v.wmv", "old");
    prompts.answers = {{mrOk}, {mrOk}};
    for (const char* base : {"other.s3d", "a, b.s3x"})
        EXPECT_FALSE(View().StartVideoRecording(
            {{{folder.path, "t.s3t", base}}, folder / "v.wmv", VideoSettings{}.Settled()}));
    EXPECT_THAT(
        prompts.asked,
        testing::ElementsAre(
            "To play the tour file \"t.s3t\" \nyou have to load the history file \"other.s3d\"",
            HasSubstr("failure to read the first record")));
    EXPECT_EQ(FileContent(folder / "v.wmv"), "old");
}

TEST_F(Viewer, TheSimulationHandsANetworkOverAndUnsavedWorkIsAskedFor) {
    const auto handOver = [&] {
        return SendMessageTo(*FindWindowByTitlePrefix("Orvik 10"), kOpenNetworkMessage,
                             (folder / "a, b.PON").string());
    };
    EXPECT_EQ(handOver(), 1);
    Until([&] { return View().GetDocument().IsOpen(); });
    prompts.answers = {{mrYes}};
    EXPECT_EQ(handOver(), 1);
    Until([&] { return exists(folder / "a, b.s3x"); });
}

TEST_F(Viewer, ItsTitleTellsThatTheSimulationHasBeenRecordedAnew) {
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    last_write_time(file, last_write_time(file) + std::chrono::minutes(1));
    QWidget other;
    for (QWidget* next : {&other, static_cast<QWidget*>(&*frame)}) {
        next->show();
        next->activateWindow();
        Until([&] { return next->isActiveWindow(); });
    }
    EXPECT_EQ(frame->windowTitle(), "Orvik 10 - a, b.s3d (recorded anew since it was opened)");
    prompts.answers = {{mrNo}};
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    EXPECT_EQ(frame->windowTitle(), "Orvik 10 - a, b.s3d");
}

TEST_F(Viewer, OneOfSeveralRunsHasThePicturesOfItsNetwork) {
    std::filesystem::copy_file(file, folder / "a, b-12.s3d");
    ASSERT_TRUE(frame->OpenDocumentFile(folder / "a, b-12.s3d"));
    EXPECT_EQ(std::pair(gSceneCenterX, gSceneCenterY), std::pair(700, -300));
}

TEST_F(Viewer, DamagedFilesAreReportedAndLeaveItUsable) {
    PutFile(folder / "cut.s3d", "short");
    PutFile(folder / "empty.s3x", "");
    PutFile(folder / "lost.s3x", "historyfile=lost.s3d\n");
    for (const char* name : {"cut.s3d", "empty.s3x", "lost.s3x", "none.s3d"}) {
        prompts.answers = {{mrOk}};
        EXPECT_FALSE(frame->OpenDocumentFile(folder / name));
        EXPECT_THAT(prompts.asked.back(), HasSubstr(std::string(name, 3)));
        EXPECT_TRUE(frame->panels.playback.isEnabled());
    }
    PutFile(folder / "odd.s3x", "historyfile=a, "
                                "b.s3d\nfile=Oak.3ds,xscale=1e999,yrot=nan\npath=cut.s3d,xscale="
                                "100\nxlookat=1e300,zoom=1e-300\n");
    ASSERT_TRUE(frame->OpenDocumentFile(folder / "odd.s3x"));
    Until([&] { return frame->StatusText().startsWith("Cannot read"); });
}

TEST_F(Viewer, BackgroundPicturesThatAreThereReplaceTheGround) {
    QImage(8, 8, QImage::Format_RGB32).save(QString::fromStdString(folder / "[photo].png"));
    PutFile(folder / "a, b.sim",
            "[Back70:]\nNumber=3\nBackInfo0=1;plan.dxf;0;0;9;9;1;1;0;0;\nBackInfo1=2;gone.png;0;0;"
            "9;9;1;1;0;0;\n"
            "BackInfo2=2;C:\\maps\\[photo].png;-10.5;-20;30;40;1;1;0;0;1000;1000;1000;1000;\n");
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    Jump(500);
    const Quillon3DDoc& document = View().GetDocument();
    EXPECT_EQ(document.mHistory.GetBackground()->GetTerrainBounds(),
              (Extents{-100, 400, 300, -200}));
    EXPECT_FALSE(document.mGroundIsMapTiles);
}

TEST_F(Viewer, AfterAnOpenGLErrorTheWorkCanBeSaved) {
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    prompts.answers = {{mrOk}};
    static_cast<RenderLoop&>(View().ScenePanel()).Post([] { throw std::bad_alloc(); });
    Until([&] { return !prompts.asked.empty(); });
    EXPECT_EQ(prompts.asked.back(), "OpenGL error");
    View().AddSceneryCopyAtLookAt("Oak.3ds", false);
    frame->Command("save")->trigger();
    EXPECT_THAT(FileContent(folder / "a, b.s3x"), HasSubstr("file=Oak.3ds"));
}

TEST_F(Viewer, PlaysTheSampleOfARealSimulation) {
    for (const std::string ending : {".s3d", ".s3x"})
        create_symlink(BuiltProgramsFolder() / ("Sample Files/Harbor Rush Hour" + ending),
                       folder / ("Harbor Rush Hour" + ending));
    ASSERT_TRUE(frame->OpenDocumentFile(folder / "Harbor Rush Hour.s3d"));
    Jump(152456);
    EXPECT_EQ(frame->StatusText(), "");
    const auto hold = View().PauseAndWait();
    Quillon3DDoc& document = View().GetDocument();
    const TimeSlice& slice = *document.mHistory.AcquireCurrentSlice();
    EXPECT_GT(slice.ObjectCount(), 200);
    for (const auto& object : slice)
        for (const auto& placed : document.mScenery)
            if (object->type == 'V')
                EXPECT_GT((object->GetPosition() - placed->GetPosition()).Length(), 150)
                    << object->name << " drives through " << placed->name;
}

TEST_F(Viewer, ThePreviewKeepsItsTurnsAndListsTheDocumentsOwnModels) {
    const std::string bench = BuiltProgramsFolder() / "models/Bench.3ds",
                      oak = BuiltProgramsFolder() / "models/Oak.3ds";
    ModelStrip strip;
    strip.ListModels();
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    View().AddSceneryCopyAtLookAt(bench, true);
    strip.SyncCustomModels();
    ASSERT_EQ(strip.Category(), "Custom Models");
    strip.Selected()->mRotation.y = 40;
    View().AddSceneryCopyAtLookAt(oak, true);
    strip.SyncCustomModels();
    EXPECT_EQ(strip.Selected()->mModelName, oak);
    strip.SelectIndex(0);
    EXPECT_EQ(strip.Selected()->mRotation.y, 40);
    View().GetDocument().NewDocument();
    strip.SyncCustomModels();
    EXPECT_EQ(strip.Count(), 0);
}

TEST_F(Viewer, CommandsFollowTheWindowAndWorkWithoutThePanels) {
    ASSERT_TRUE(frame->OpenDocumentFile(file));
    frame->Command("toolbar")->trigger();
    for (const char* name : {"haze", "repeat"}) frame->Command(name)->trigger();
    EXPECT_FALSE(frame->Command("haze")->isChecked());
    EXPECT_TRUE(frame->panels.playback.Repeats());
    QEvent leaving(QEvent::WindowDeactivate);
    QCoreApplication::sendEvent(&*frame, &leaving);
    EXPECT_FALSE(frame->Command("recordTour")->isEnabled());
    const auto hold = View().PauseAndWait();
    EXPECT_FALSE(View().GetScene().fogWanted);
}

TEST_F(Viewer, OptionsChangeSchemeAndCommands) {
    frame->ApplyOptions({.mKeyboardTips = false,
                         .mColorScheme = 3,
                         .ribbonCommands = {"start", "save"},
                         .quickCommands = {"open"}});
    const Ribbon& ribbon = *frame->findChild<Ribbon*>();
    EXPECT_EQ(frame->Options().mColorScheme, 0);
    EXPECT_EQ(ribbon.Tabs().back()->Groups().size(), 2u);
    frame->ApplyOptions({.mColorScheme = 16});
    EXPECT_EQ(ribbon.Tabs().size(), 3u);
}

} // namespace orvik

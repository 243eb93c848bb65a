#include "AviDialog.h"
#include "ModelPanel.h"
#include "ProgressDialog.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include "TypedFields.h"
#include "VcrPanel.h"
#include <QTest>

namespace orvik {

TEST(Panels, TheClockHasTwelveHours) {
    for (const auto& [time, text] : {std::pair{25200000, "7:00:00A"},
                                     {45000000, "12:30:00P"},
                                     {1800000, "12:30:00A"},
                                     {90061000, "1:01:01A"}})
        EXPECT_EQ(FormatTime(time), text);
}

TEST(Panels, PlaybackTellsOnlyWhatTheUserDoes) {
    VcrPanel panel;
    Listener listener;
    std::vector<int> times, speeds;
    listener.Listen(panel.TimeSelected, [&](int time) { times.push_back(time); });
    listener.Listen(panel.SpeedChanged,
                    [&](VcrPanel::PLAYMODE, int step) { speeds.push_back(step); });
    panel.setEnabled(true);
    panel.SetCurrentTime(25200400);
    static_cast<QAbstractButton*>(panel.childAt(240, 45))->click(); // half a second back
    EXPECT_THAT(times, testing::ElementsAre(25200000));
    panel.SetPlaySpeed(9);
    QTest::keyClick(panel.speedSlider, Qt::Key_Left);
    EXPECT_EQ(panel.speedLabel->text(), "7x");
    panel.play->click();
    EXPECT_THAT(speeds, testing::ElementsAre(9, 7, 0));
}

TEST(Panels, ALongSizeIsShownWholeButNotTyped) {
    ModelPanel panel;
    panel.setEnabled(true);
    panel.EnableObjectControls(true);
    panel.SetObjectSize({1234.56, 2, 3});
    panel.width->clear();
    QTest::keyClicks(panel.width, "12.34567");
    EXPECT_EQ(panel.GetObjectSize(), (GLVector{1234.56, 2, 12.345}));
}

TEST(Panels, AClickMovesTheViewOnceAndHoldingGoesOn) {
    NavPanel panel;
    Listener listener;
    int moves = 0;
    listener.Listen(panel.ZoomInRequested, [&] { ++moves; });
    panel.setEnabled(true);
    QWidget* button = panel.childAt(60, 15);
    QTest::mouseClick(button, Qt::LeftButton);
    EXPECT_EQ(moves, 1);
    QTest::mousePress(button, Qt::LeftButton);
    EXPECT_TRUE(QTest::qWaitFor([&] { return moves >= 4; }));
}

TEST(Panels, ACaptionPressesItsButton) {
    ModelPanel panel;
    Listener listener;
    int added = 0, removed = 0;
    listener.Listen(panel.AddModelClicked, [&] { ++added; });
    listener.Listen(panel.RemoveModelClicked, [&] { ++removed; });
    panel.setEnabled(true);
    for (const int x : {340, 396}) // there is nothing to remove
        QTest::mouseClick(panel.childAt(x, 50), Qt::LeftButton);
    EXPECT_EQ(std::pair(added, removed), std::pair(1, 0));
}

TEST(Panels, SizesAreTakenAsTheyAreMeantInEveryLanguage) {
    for (const QLocale::Language language : kTypingLanguages) {
        const SpokenLanguage spoken(language, DecimalSign::OfTheRegion);
        ModelPanel panel;
        panel.setEnabled(true);
        panel.EnableObjectControls(true);
        panel.SetObjectSize({4.5, 2, 3});
        panel.SetAltitude(0);
        panel.show();
        panel.activateWindow();
        TypedFields(panel).HoldToTheLaw({"12,5", {12.5}});
        EXPECT_EQ(panel.GetObjectSize(), (GLVector{12.5, 12.5, 12.5}));
    }
}

TEST(Panels, ProgressStopsShortOfItsEnd) {
    ProgressDialog dialog(nullptr);
    dialog.Start(0);
    dialog.Start(250);
    dialog.Advance(900);
    EXPECT_EQ(dialog.bar->value(), 83);
}

TEST(VideoDialog, PresetsRuleUntilSomethingIsChanged) {
    AviDialog dialog(nullptr, "");
    const auto shown = [&] {
        const VideoSettings& s = dialog.GetVideoSettings();
        return std::tuple(s.mFrameHeight, s.mFramesPerSecond, s.mIsConstantBitRate, s.mVbrQuality,
                          s.mIsCustom);
    };
    EXPECT_EQ(shown(), std::tuple(768, 40, false, 95, false));
    dialog.parameters->presets->button(1)->click();
    EXPECT_EQ(shown(), std::tuple(480, 30, true, 95, false));
    dialog.parameters->frames->slider->triggerAction(QSlider::SliderPageStepAdd);
    dialog.GetVideoSettings().WriteToProfile();
    dialog.SetVideoSettings(VideoSettings::FromProfile());
    EXPECT_EQ(shown(), std::tuple(480, 31, true, 95, true));
    dialog.SetVideoSettings({.mIsCustom = true, .mFrameWidth = 700, .mFramesPerSecond = 25});
    EXPECT_EQ(shown(), std::tuple(600, 25, false, 1, true));
}

TEST(VideoDialog, ListsEachTourOnceInTheChosenOrder) {
    TemporaryFolder folder;
    PutFile(folder / "b.s3t", "Version=1; 3D base file:net.s3d\n");
    ScriptedPrompts prompts{{.files = {folder / "a.s3t"}},
                            {.files = {folder / "x/a.s3t"}},
                            {.files = {folder / "b.s3t"}}};
    AviDialog dialog(nullptr, folder.path);
    for (int added = 0; added < 3; ++added) dialog.AddTour();
    for (int moved = 0; moved < 2; ++moved) dialog.MoveTour(-1);
    ASSERT_EQ(dialog.Job().tours.size(), 2u);
    EXPECT_EQ(dialog.Job().tours[0].m3DFileName, "net.s3d");
    dialog.RemoveTour();
    EXPECT_EQ(dialog.Job().tours.at(0).mTourFileName, "a.s3t");
}

TEST(VideoDialog, AFormerVideoIsReplacedOnlyOnRequest) {
    TemporaryFolder folder;
    PutFile(folder / "rush hour.wmv", "");
    ScriptedPrompts prompts{{mrNo}, {mrYes}};
    AviDialog dialog(nullptr, folder.path);
    dialog.output->setText("rush hour");
    for (const int result : {QDialog::Rejected, QDialog::Accepted}) {
        dialog.accept();
        EXPECT_EQ(dialog.result(), result);
    }
}

} // namespace orvik

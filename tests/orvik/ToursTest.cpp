#include "Tours.h"
#include "TemporaryFolder.h"
#include "ViewerFiles.h"
#include <gmock/gmock.h>

namespace orvik {

struct Tours : testing::Test {
    Tours() {
        gSceneCenterX = 1000;
        gSceneCenterY = 500;
    }
    static std::string Record(const std::string& head, int x) {
        return head + "\r\n[ " + std::to_string(x) + ", 0, 0 ]\r\n[ 0, 9, 0 ]\r\n";
    }
    bool Play(const std::string& records) {
        PutFile(file, "Version=1; 3D base file:net.s3d\r\n" + records);
        player.SetFiles({file});
        return player.OpenFirst();
    }
    TemporaryFolder folder;
    std::filesystem::path file = folder / "net.s3t";
    TourPlayer player;
};

TEST_F(Tours, OneThatWasRecordedWhilePlaybackStoodReplacesNoOther) {
    PutFile(file, "a good one");
    DazUzorRecorder recorder;
    ASSERT_TRUE(recorder.Open(file, "net.s3d"));
    recorder.SetRecording(true);
    for (const double x : {1, 2}) recorder.Record({.at = {12, 250}, .lookAt = {x, 0, 0}});
    EXPECT_THAT(recorder.Close(), testing::HasSubstr("has no length"));
    EXPECT_EQ(FileContent(file), "a good one");
}

TEST_F(Tours, OnlyChangesAreWrittenAndTheLastViewAtTheEnd) {
    DazUzorRecorder recorder;
    ASSERT_TRUE(recorder.Open(file, "net.s3d"));
    recorder.SetRecording(true);
    for (const auto& [at, x] : {std::pair{TourPosition{12, 250}, 1.5},
                                {{12, 250}, 7},
                                {{12, 300}, 1.5},
                                {{12, 375}, 2},
                                {{13, 100}, 2}})
        recorder.Record(
            {.at = at, .eye = {0, 40, 0}, .lookAt = {x, 0, 20}, .vehicleId = 8, .mode = TrackMode});
    recorder.SetForce(true);
    EXPECT_EQ(recorder.Close(), "");
    const std::string eye = ", 0.000000, 480.000000 ]\n[ 1000.000000, 40.000000, 500.000000 ]\n";
    EXPECT_EQ(FileContent(file),
              "Version=1; metric=0; 3D base "
              "file:net.s3d\n12:250:1.000000:8:2\n12:250:1.000000:8:2\n[ 1001.500000" +
                  eye + "12:300:1.000000:8:2\n[ 1001.500000" + eye +
                  "12:375:1.000000:8:2\n[ 1002.000000" + eye +
                  "13:100:1.000000:8:2\n13:100:1.000000:8:2\n[ 1002.000000" + eye);
}

TEST_F(Tours, AStillViewStaysAsLongAsItStood) {
    DazUzorRecorder recorder;
    ASSERT_TRUE(recorder.Open(file, "net.s3d"));
    recorder.SetRecording(true);
    const auto watch = [&](int slice, int offset, double height, PlayMode mode) {
        recorder.Record({.at = {slice, offset}, .eye = {0, height, 0}, .mode = mode});
    };
    for (int slice = 10; slice < 34; ++slice) watch(slice, 250, 9000, SceneMode);
    watch(33, 250, 8000, SceneMode); // moved while playback stood,
    watch(33, 250, 7000, SceneMode);
    for (int slice = 34; slice < 50; ++slice) watch(slice, 250, 7000, SceneMode); // which goes on
    for (int slice = 50; slice < 60; ++slice) watch(slice, 250, 150 + slice, RideMode);
    EXPECT_EQ(recorder.Close(), "");
    player.SetFiles({file});
    ASSERT_TRUE(player.OpenFirst());
    for (const auto& [slice, height] : {std::pair{11, 9000}, {32, 9000}, {34, 7000}, {48, 7000}})
        EXPECT_NEAR(player.Interpolate({slice, 400})->eye.y, height, 1e-6) << slice;
}

TEST_F(Tours, ThoseOfAnotherUnitFlyThroughTheSameStreets) {
    gSceneCenterX = gSceneCenterY = 0;
    PutFile(file, "Version=1; metric=1; 3D base file:net.s3d\n1:0\n" + Record("1:0:1:-1:0", 3048));
    player.SetFiles({file});
    ASSERT_TRUE(player.OpenFirst());
    EXPECT_NEAR(player.Interpolate({1, 0})->lookAt.x, 1000, 1e-9);
    EXPECT_EQ(ReadHeaderValue(file), "net.s3d");
}

TEST_F(Tours, InterpolatesTowardsTheNextSlice) {
    ASSERT_TRUE(Play("12:250\n" + Record("12:250:1:-1:0", 1000) + Record("12:375:1:-1:0", 9999) +
                     "13:100\n" + Record("13:100:1:-1:0", 1700)));
    EXPECT_EQ(ReadHeaderValue(file), "net.s3d");
    EXPECT_NEAR(player.Interpolate({12, 300})->lookAt.x, 100, 1e-9);
    EXPECT_FALSE(player.Interpolate({12, 249}));
    EXPECT_FALSE(player.NextFile(false));
    EXPECT_EQ(player.TotalDuration(), 350);
}

TEST_F(Tours, DamagedOnesAreRefused) {
    for (const std::string& records : {std::string(), std::string("1:0\n1:0\n[ 1, 2"),
                                       "2147483647:0\n" + Record("2147483647:0", 0),
                                       "5:9\n" + Record("5:9:1:-1:0", 0) + Record("5:8:1:-1:0", 0)})
        EXPECT_FALSE(Play(records)) << records;
}

} // namespace orvik

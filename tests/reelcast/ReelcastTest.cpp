#include "Reelcast.h"
#include "DecodedVideo.h"
#include "SafeFileWriter.h"
#include "TemporaryFolder.h"
#include <gtest/gtest.h>

TEST(Reelcast, FramesBecomeAnUprightVideoInTheirColours) {
    const TemporaryFolder folder;
    const auto file = folder / "rush:hour.wmv";
    for (const int quality : {0, 90}) {
        ASSERT_EQ(vr_open_wmv_file(file.c_str(), 25, 1, 66, 48, quality, 24), 1);
        EXPECT_EQ(vr_add_video_frame(), 0) << "before the start";
        vr_start_video_record();
        EXPECT_EQ(vr_frame_period_millis(), 40);
        unsigned char* pixel = vr_frame_color_array();
        for (int row = 0; row < vr_frame_height(); ++row)
            for (int column = 0; column < vr_frame_width(); ++column, pixel += 3)
                pixel[row < 24 ? 0 : 2] = 200;
        for (int frame = 0; frame < 7; ++frame) ASSERT_EQ(vr_add_video_frame(), 1);
        ASSERT_EQ(vr_stop_video_record(), 1);
        EXPECT_EQ(vr_is_recording(), 0);

        DecodedVideo video(file);
        EXPECT_EQ(std::tie(video.codec, video.width, video.height, video.frames),
                  std::tuple("wmv2", 66, 48, 7));
        EXPECT_TRUE(video.Shows(30, 5, {200, 0, 0}));
        EXPECT_TRUE(video.Shows(30, 42, {0, 0, 200}));
    }
}

TEST(Reelcast, AVideoThatComesToNothingLeavesTheOlderFile) {
    const TemporaryFolder folder;
    const auto file = folder / "tour.wmv";
    ReplaceFile(file, "older");
    EXPECT_EQ(vr_open_wmv_file((folder / "none/tour.wmv").c_str(), 20, 0, 64, 48, 0, 24), 0);
    EXPECT_EQ(vr_open_wmv_file(file.c_str(), 0, 0, 64, 48, 0, 24), 0);
    EXPECT_EQ(vr_open_wmv_file(file.c_str(), 20, 0, 0, 48, 0, 24), 0);
    EXPECT_EQ(vr_start_video_record(), 0);
    ASSERT_EQ(vr_open_wmv_file(file.c_str(), 20, 0, 64, 48, 0, 24), 1);
    EXPECT_EQ(vr_stop_video_record(), 0);
    EXPECT_EQ(vr_stop_video_record(), 0);
    EXPECT_EQ(ReadWholeFile(file), "older");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(file.parent_path()), {}), 1);
}

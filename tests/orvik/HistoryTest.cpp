#include "HistoryManager.h"
#include "MovingObjects.h"
#include "RecordingWriter.h"
#include "TemporaryFolder.h"
#include <gmock/gmock.h>

namespace orvik {
using namespace records;

struct History : testing::Test {
    History() { gSceneCenterX = gSceneCenterY = 0; }
    template <typename Kind> const Kind& Only(const std::string& record, int offset) {
        Write(file, "", 1, [&](int) { return record; });
        EXPECT_TRUE(history.Open(file));
        gPlaybackTime = kSevenOClock + offset;
        return dynamic_cast<const Kind&>(**history.AcquireCurrentSlice()->begin());
    }
    TemporaryFolder folder;
    std::filesystem::path file = folder / "net.s3d";
    HistoryManager history;
};

TEST_F(History, KeepsOnlyAWindowOfSlicesAndJumpsAnywhere) {
    Write(file, "", 100, [](int slice) {
        return Framed('Z', "0123456789") + Eastbound(slice + 1, 0, 0) + Eastbound(60000, 0, 0);
    });
    ASSERT_TRUE(history.Open(file));
    EXPECT_EQ(history.GetEndTime(), kSevenOClock + 50000);
    for (const int wanted : {50, 51, 7, 99}) {
        history.SetSliceTime(wanted, 499);
        const TimeSlice& slice = *history.AcquireCurrentSlice();
        ASSERT_EQ(slice.ObjectCount(), 2);
        EXPECT_EQ((*slice.begin())->name, "V-" + std::to_string(wanted + 1));
        while (history.LoadWindowStep(wanted)) {}
        for (int index = 0; index < 100; ++index) {
            const bool ahead = index >= wanted && index <= wanted + 15,
                       behind = index >= wanted - 4 && index < wanted;
            if (!behind)
                EXPECT_EQ(history.GetSlice(index)->ObjectCount(), ahead ? 2 : 0)
                    << index << " at " << wanted;
        }
    }
    EXPECT_EQ(history.SliceIndexOfTime(0), 0);
    EXPECT_EQ(history.SliceIndexOfTime(kSevenOClock + 60000), 99);
}

TEST_F(History, EachViewerHasACopyOfItsOwn) {
    Write(file, "", 0, {});
    HistoryManager second;
    ASSERT_TRUE(history.Open(file) && second.Open(file));
    EXPECT_EQ(history.AcquireCurrentSlice(), nullptr);
    history.Close();
    EXPECT_FALSE(exists(folder / "net.s3d.1.tmp"));
    EXPECT_TRUE(exists(folder / "net.s3d.2.tmp"));
}

TEST_F(History, RefusesWhatIsDamagedAndLeavesNoCopy) {
    Write(file, Rectangle(1, 0, 0, 10, 10), 2, [](int) { return Eastbound(1, 0, 0); });
    const std::string whole = FileContent(file);
    const auto patched = [&](std::size_t at, auto value) {
        return std::string(whole).replace(at, sizeof value, Raw(value));
    };
    const std::size_t pointCount = whole.size() - 4 - 48 - 5;
    for (const std::string& damaged :
         {whole.substr(0, 30), whole.substr(0, whole.size() - 9), patched(4, -1), patched(20, -5),
          patched(20, 172801), patched(24, int64_t{1} << 40), patched(72, int64_t{-8}),
          patched(pointCount, 0x7FFFFFFF)}) {
        PutFile(file, damaged);
        EXPECT_FALSE(history.Open(file));
        EXPECT_NE(history.Error(), "");
        EXPECT_FALSE(exists(folder / "net.s3d.1.tmp"));
    }
}

TEST_F(History, ADamagedSliceEndsWhereTheNextBegins) {
    Write(file, "", 2, [](int slice) {
        return Eastbound(1, 0, 0) + (slice == 0 ? Raw(int16_t{'Z'}) + Raw(int16_t{-4}) : "");
    });
    ASSERT_TRUE(history.Open(file));
    EXPECT_TRUE(history.AcquireCurrentSlice()->IsDamaged());
    EXPECT_EQ(history.AcquireCurrentSlice()->ObjectCount(), 1);
    history.SetSliceTime(1, 0);
    EXPECT_FALSE(history.AcquireCurrentSlice()->IsDamaged());
}

TEST_F(History, RaisedAreasGetWallsExceptWhereTheyMeet) {
    Write(file,
          Rectangle(1, 0, 0, 100, 100, 200) + Rectangle(1, 102, 0, 200, 100, 200) +
              Rectangle(1, -50, -70, 0, 0, 1),
          0, {});
    ASSERT_TRUE(history.Open(file));
    const Background& streets = *history.GetBackground();
    EXPECT_EQ(streets[Background::FlatRoads].ObjectCount(), 1);
    EXPECT_EQ(streets[Background::SlabFaces].ObjectCount(), 2 + 6);
    EXPECT_EQ(history.GetExtents(), (Extents{-50, -70, 200, 100}));
}

TEST_F(History, TheMiddleOfAnLIsOnItsNearerStreet) {
    Write(file, Rectangle(1, 0, 0, 100, 3000) + Rectangle(1, 100, 0, 9000, 100, 200), 0, {});
    ASSERT_TRUE(history.Open(file));
    EXPECT_EQ(history.GetCenterPoint(), (PointInfo{4550, 50, 0}));
}

// From (0, 0) heading east to (100, 60) heading north: the lines of travel cross at (100, 0). Moved
// along the chord to its middle that is (50, 30) + (450, -750) / 17, and the curve's own middle
// lies halfway between there and the chord.
TEST_F(History, ALeftTurnFollowsACurve) {
    const auto& vehicle =
        Only<Vehicle>(Raw(TVehicle3D{.mVehFrontRearAxles = {{100, 70, 0}, {100, 50, 0}},
                                     .mPrevFrontRearAxles = {{10, 0, 0}, {-10, 0, 0}}}),
                      250);
    EXPECT_NEAR(vehicle.GetHeadingAt(), 135, 1e-9);
    EXPECT_NEAR(vehicle.GetPosition().x, 50 + 225.0 / 17, 1e-9);
    EXPECT_NEAR(vehicle.GetPosition().z, -(30 - 375.0 / 17), 1e-9);
    EXPECT_FALSE(vehicle.GetBodyFrame());
}

TEST_F(History, APedestrianWalksFaceFirstWhateverItsRecordSaysOfItsSize) {
    const auto& walker = Only<Pedestrian>(
        Raw(TPedInfo{.id = 7, .speed = 40, .pts = {{10, 20, 0}, {30, 20, 0}}}), 100);
    EXPECT_EQ(walker.GetPosition(), (GLVector{14, 0, -20}));
    EXPECT_NEAR(GLVector::Towards(walker.GetHeading()).x, -1, 1e-9); // its back is to the west
}

} // namespace orvik

#include "N1.h"
#include "PonGrapHelpUnit.h"
#include <gtest/gtest.h>

TEST(LaneGroupEdits, HoldValuesWithinTheirLimits) {
    N1 n1;
    TSLaneGroup& group = n1.through("NB");
    using Group = const TSLaneGroup&;
    const struct {
        eLGItem item;
        int value;
        int (*stored)(Group);
        int expected;
    } cases[] = {
        {itVolume, 40000, [](Group g) -> int { return g.mLaneGroupVolume; }, 32000},
        {itVolume, 500, [](Group g) -> int { return g.mLaneGroupVolume; }, 500},
        {itPhf, 10, [](Group g) -> int { return g.mPeakHourFactor; }, 25},
        {itPeds, -9999, [](Group g) -> int { return g.mLaneGroupConflictPeds; },
         0}, // nothing computes it
        {itTurnSpeed, 2, [](Group g) -> int { return g.mTurnSpeed; }, 3},
        {itIdeal, 4000, [](Group g) -> int { return g.mIdealFlow; }, 3600},
        {itIdealFlow, -9999, [](Group g) -> int { return g.mIdealFlow; }, 1900},
        {itInitialQueue, 1234, [](Group g) -> int { return g.mInitialQueue; }, 234},
        {itGrowth, 200, [](Group g) -> int { return g.growthFactor; }, 200},
        {itAdjVol, 1000, [](Group g) -> int { return g.mLaneGroupVolume; }, 500},
        {itHCM2010CriticalHeadway, 150,
         [](Group g) { return Round(10 * g.mHCM2010TWSC_CriticalHeadway); }, 100},
        {itHCM2010CriticalHeadway, -9999,
         [](Group g) -> int { return g.mHCM2010TWSC_UserChangedCriticalHeadway; }, 0},
        {itHCM6thRTORVolume, 20000, [](Group g) { return OverridableValue(g.mHCM6thRTORVolume); },
         4000}, // 500 x 200 % / 0.25, all there are
        {itDetectMax, 3, [](Group g) -> int { return g.mLeadingDetectorPositionPlusSize; }, 5},
        {itNumDetects, 3, [](Group g) -> int { return g.mDetectsNumber; }, 3},
        {itDetectPosition, 20150,
         [](Group g) -> int { return g.mLaneGroupDetects[2].mDetectorPosition; }, 150},
        {itDetectMax, 0, [](Group g) -> int { return g.mDetectsNumber; }, 0},
        // The adjustment of the lost time takes no more than is lost at the start.
        {itLostAdjust, 30, [](Group g) -> int { return g.mStartUpLostTimeDiff; }, 10},
        {itStartUpLostTime, 5, [](Group g) -> int { return g.mLostTimeAdjust; }, 5},
        {itLostAdjust, -9999, [](Group g) -> int { return g.lostTime10; }, 40},
    };
    for (const auto& c : cases) {
        group.SetData(c.value, c.item);
        EXPECT_EQ(c.stored(group), c.expected) << "item " << c.item << " = " << c.value;
    }
    for (const auto& [value, item] : {std::pair{50000, itDetectPosition},
                                      {-1, itDetectSize},
                                      {6, itNumDetects},
                                      {101, itDetectTemplate},
                                      {40000, itBusStops}})
        EXPECT_THROW(group.SetData(value, item), RangeError) << "item " << item;
    EXPECT_EQ(n1.net.GetTimesIn(), 0);
}

TEST(LaneGroupEdits, KeepWhatUsersEnterUntilTheyAskForTheComputedValue) {
    N1 n1;
    TSLaneGroup& group = n1.through("EB");
    ASSERT_EQ(group.GetSatFlowRateProt(), 1900);
    group.SetData(1900, itProtSat); // no change
    EXPECT_FALSE(IsOverridden(group.mSatFlowRateProt));
    group.SetData(1901, itProtSat);
    group.SetData(1900, itProtSat);
    EXPECT_TRUE(IsOverridden(group.mSatFlowRateProt));
    group.SetData(1700, itProtSat);
    group.SetData(-5, itProtSat); // no saturation flow
    group.SetData(95, itPhf);
    EXPECT_EQ(group.GetSatFlowRateProt(), 1700);
    group.SetData(-9999, itProtSat);
    EXPECT_EQ(group.GetSatFlowRateProt(), 1900);
    EXPECT_FALSE(IsOverridden(group.mSatFlowRateProt));
}

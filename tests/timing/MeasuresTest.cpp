#include "PonMOECalcUnit.h"
#include <gtest/gtest.h>

TEST(Measures, Fuel) {
    EXPECT_NEAR(CalcFuelUsed(0, 1000, 30, false, 5280, 0), 41.167, 0.001);
    EXPECT_NEAR(CalcFuelUsed(100, 1000, 30, false, 5280, 1), 41.167 + 0.5527 + 0.7329, 0.001);
    // the same mile in kilometres
    EXPECT_NEAR(CalcFuelUsed(0, 1000, 48, true, 16093, 0), 41.167 * 3.78, 1);
    EXPECT_EQ(CalcFuelUsed(0, 1000, 48, true, 16093, -0.1), -1);
}

TEST(Measures, ZonesAddUpAndKeepACommonCycle) {
    TZoneMOEInfo north("North", 900), south("South", 900), other("", 1000);
    north.mMOEStops = 12;
    north.delayPerc = 300;
    north.Blockdelays = 40;
    EXPECT_EQ(north.MOEDelayScore(), 460);
    south.delayPerc = 100;
    south.AddType(isHalf);
    north.AddZ(south);
    EXPECT_EQ(north.MOEDelayScore(), 560);
    EXPECT_EQ(north.numHalf, 1);
    EXPECT_EQ(north.mMOECycleLength, 900);
    EXPECT_EQ(north.mMOEZoneName, "");
    north.AddZ(other);
    EXPECT_EQ(north.mMOECycleLength, 0);
}

TEST(Measures, ZonesOfACandidateCycleAreFoundByTheirExactName) {
    const auto info = std::make_unique<TCicleOptimizationMOEInfo>();
    EXPECT_EQ(info->AddZoneMOEInfo("North", 900), 0);
    EXPECT_EQ(info->AddZoneMOEInfo("south", 900), 1);
    EXPECT_EQ(info->OptimizeZoneIdByName("south"), 1);
    EXPECT_EQ(info->OptimizeZoneIdByName("north"), -1);
    info->clear();
    EXPECT_EQ(info->GetZoneMOEInfo(0), nullptr);
    EXPECT_THROW(info->GetZoneMOEInfo(10000), RangeError);
}

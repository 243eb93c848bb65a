#include "../timing/engine/N1.h"
#include "PonVehPathsUnit.h"
#include <gtest/gtest.h>

namespace {

using Points = std::vector<std::pair<int, int>>;
Points PointsOf(const TVehPath& path) {
    Points points;
    for (int i = 0; i < path.numPoints; ++i) points.emplace_back(path.Times100[i], path.Posits[i]);
    return points;
}

// 600 an hour come every 6 s, the first half a headway after the green ends at 48.5 s. It leaves
// half a saturation headway (1.89 s) after the green begins at 92.5 s; the second closes up 2 s
// later. 2000 ft take 40 s, a vehicle's 25 ft 0.5 s.
TEST(VehiclePaths, QueueBehindEachOtherAndLeaveAtGreen) {
    N1 n1;
    TCApproach& southbound = n1.through("SB").LaneGroupApproach();
    southbound.SetData(400, itTravelTime);
    TPathList paths(n1.net);
    paths.CreatePaths(southbound, LN_THRU, 3000);
    ASSERT_EQ(paths.PathList.size(), 15u);
    EXPECT_EQ(paths.RepeatCycle10, 900);
    EXPECT_EQ(paths.VehsPerLine, 1);
    EXPECT_EQ(PointsOf(paths.PathList[0]),
              (Points{{1150, 2000}, {5100, 25}, {9295, 25}, {9345, 0}}));
    EXPECT_EQ(PointsOf(paths.PathList[1]),
              (Points{{1750, 2000}, {5650, 50}, {9445, 50}, {9495, 25}, {9495, 25}, {9545, 0}}));

    paths.CreatePaths(n1.through("NB").LaneGroupApproach(), LN_THRU, 3000);
    EXPECT_EQ(paths.VehsPerLine, 2);
}

TEST(VehiclePaths, OfAPlatoonInItsGreenDoNotStop) {
    const auto longestStop = [](int offset) {
        TwoSignals street(1320, offset, 800); // 30 s apart
        TPathList paths(street.net);
        paths.CreatePaths(street.northbound(6).LaneGroupApproach(), LN_THRU, 3000);
        int longest = 0;
        for (const TVehPath& path : paths.PathList)
            for (int stop = 1; stop + 1 < path.numPoints; stop += 2)
                longest = std::max(longest, path.Times100[stop + 1] - path.Times100[stop]);
        return longest / 100;
    };
    EXPECT_EQ(longestStop(30), 0);
    EXPECT_NEAR(longestStop(70), 40, 1);
}

TEST(VehiclePaths, OfAnOversaturatedLinkBeginWithAStandingQueueEvenOfTinyVehicles) {
    N1 n1;
    n1.through("NB").SetData(2500, itVolume);
    n1.net.TSShowOptions = sTSSetOpts(ShowSuper).ToBits();
    n1.net.mVehLength = 1;
    TPathList paths(n1.net);
    paths.CreatePaths(n1.through("NB").LaneGroupApproach(), LN_THRU, 3000);
    EXPECT_EQ(paths.RepeatCycle10, 0);
    EXPECT_GT(paths.PathList.size(), 2000u);
    EXPECT_EQ(paths.PathList[6].Posits[0], 7);
}

TEST(VehiclePaths, GiveUpTheirLeastStopWhenFull) {
    TVehPath path;
    path.AddPoint(0, 500);
    for (const auto& [from, to, position] : {std::tuple{0, 30, 400},
                                             {30, 35, 300},
                                             {35, 80, 200},
                                             {80, 99, 100},
                                             {99, 103, 0},
                                             {103, 120, 50}})
        path.AddStop(from, to, position);
    EXPECT_EQ(PointsOf(path), (Points{{0, 500},
                                      {0, 400},
                                      {35, 400},
                                      {35, 200},
                                      {80, 200},
                                      {80, 100},
                                      {103, 100},
                                      {103, 50},
                                      {120, 50}}));
}

} // namespace

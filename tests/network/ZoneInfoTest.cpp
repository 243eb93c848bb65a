#include "ZoneInfo.h"
#include <gtest/gtest.h>

TEST(ZoneInfo, TheNextStrongestTieIsFound) {
    TZoneInfo zone("A", 1);
    for (const int factor : {30, 70, -5, 100})
        zone.mNeighborZonesCoordFactorList.AddIntegerValueToList(factor);
    for (const auto& [maximum, next] : {std::pair{1000, 100}, {100, 70}, {70, 30}, {30, 0}})
        EXPECT_EQ(zone.ZoneInfoBestNeighborCoordFactor(maximum), next) << maximum;
}

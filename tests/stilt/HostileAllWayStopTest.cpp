#include "AllWayStop.h"
#include "HostileRecords.h"
#include "StopControlRecords.h"
#include <gtest/gtest.h>

// Under the sanitisers a wild read, write or conversion ends the program. --gtest_repeat=N goes on
// to new records.
TEST(HostileAllWayStop, NoRecordMakesTheEngineStumble) {
    static unsigned seed = 0;
    int computed = 0;
    for (int i = 0; i < 1000; ++i) {
        std::mt19937 random(++seed);
        const AllWayStopRecord record = makeAllWayStop();
        const auto volume = [&] { return static_cast<int>(random() % 600); };
        const auto shared = [&] { return static_cast<int>(random() % 4); };
        for (const char* name : {"NB", "EB", "SB", "WB"})
            addApproach(*record, name,
                        {{"U", 0, volume() / 50},
                         {"L", static_cast<int>(random() % 2), volume(), shared()},
                         {"T", 1 + static_cast<int>(random() % 2), volume(), shared()},
                         {"R", 0, volume(), shared()}});
        spoil(*record, random);
        BadlyPlaced placed(*record);
        const int result = stilt::computeAllWayStop(*placed, stilt::hcm6thTexts);
        ASSERT_TRUE(result >= 0 && result <= 2) << "seed " << seed;
        computed += result != 2;
    }
    EXPECT_GT(computed, 500);
}

#include "HostileRecords.h"
#include "StopControlRecords.h"
#include "TwoWayStop.h"
#include <gtest/gtest.h>

// Under the sanitisers a wild read, write or conversion ends the program. --gtest_repeat=N goes on
// to new records.
TEST(HostileTwoWayStop, NoRecordMakesTheEngineStumble) {
    static unsigned seed = 0;
    int computed = 0;
    for (int i = 0; i < 1500; ++i) {
        std::mt19937 random(++seed);
        const TwoWayStopRecord record = makeTwoWayStop();
        const bool tee = random() % 2, uTurns = random() % 2;
        const auto lanes = [&] { return static_cast<int>(random() % 3); };
        const auto volume = [&] { return static_cast<int>(random() % 900); };
        const auto shared = [&] { return static_cast<int>(random() % 4); };
        for (const char* name : {"EB", "WB"})
            addApproach(*record, name, 0,
                        {{"U", 0, uTurns * volume()},
                         {"L", lanes() % 2, volume(), shared()},
                         {"T", 1 + lanes(), volume(), shared()},
                         {"R", lanes(), volume(), shared()}});
        addApproach(*record, "NB", 1,
                    {{"L", 0, volume()},
                     {"T", 1, volume(), shared()},
                     {"R", lanes() % 2, volume(), shared()}});
        if (!tee) addApproach(*record, "SB", 1, {{"L", 1, volume()}, {"R", 1, volume()}});
        record->IntersectionInformation.isUpstreamSignalIncludedInAnalysis = true;
        spoil(*record, random);
        BadlyPlaced placed(*record);
        const int result = pylon::computeTwoWayStop(*placed, pylon::hcm6thTexts);
        ASSERT_TRUE(result >= 0 && result <= 2) << "seed " << seed;
        computed += result != 1;
    }
    EXPECT_GT(computed, 500);
}

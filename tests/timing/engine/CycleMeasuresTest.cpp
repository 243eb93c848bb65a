#include "N1.h"
#include <gtest/gtest.h>

namespace {

struct Rows : IOptimisationRecords {
    void MOENetInfo(const Place& place, const TMOEReportInfo& measures,
                    const TNonMOEData& more) override {
        places.push_back(place);
        volume += measures.unVolume;
        data.push_back(more);
    }
    std::vector<Place> places;
    std::vector<TNonMOEData> data;
    int volume = 0;
};

} // namespace

TEST(CycleMeasures, TellEachLaneGroupAndTheTotals) {
    N1 n1;
    Rows rows;
    TCicleOptimizationMOEInfo moe;
    int last = 0;
    n1.net.CalculateMOENetInfo(moe, 900, "%any%", rows,
                               [&](const TProgressInfo& done) { last = done.CurrentPosition; });

    ASSERT_EQ(rows.places.size(), 4u); // in the order of the legs: NB, EB, WB, SB
    EXPECT_EQ(rows.places[0].node, 5);
    EXPECT_EQ(rows.places[0].movement, "T");
    EXPECT_EQ(rows.data[0].ActEffGr, 46);
    EXPECT_EQ(rows.data[0].TotalSplit, 50);
    EXPECT_EQ(rows.data[0].ProtPhase, "2");
    EXPECT_EQ(rows.data[0].nLanes, 2);
    EXPECT_EQ(rows.data[1].ProtPhase, "4");
    EXPECT_EQ(rows.volume, 1000 + 600 + 500 + 700);
    EXPECT_EQ(moe.mBaseZoneInfo.unVolume, rows.volume);
    EXPECT_EQ(moe.mBaseZoneInfo.numCycle, 1); // it runs at the candidate cycle
    EXPECT_EQ(moe.GetZoneMOEInfo(0)->mMOEStops, moe.mBaseZoneInfo.mMOEStops);
    const auto& score = moe.intPIs[5]->perfIndexs[NetworkBuilder::Slot("NB")];
    EXPECT_GT(score[0], 0);
    EXPECT_EQ(score[0], score[1]); // no other zone beside it
    EXPECT_EQ(last, 5 * 8 * LN_RIGHT_TURN);
}

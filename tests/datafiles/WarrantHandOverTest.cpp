#include "DataFileEditor.h"
#include "NetworkBuilder.h"
#include "PonBufferedFile.h"
#include "PonCombinedFileUnit.h"
#include "ScriptedPrompts.h"
#include "StudyCombinedFile.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <gmock/gmock.h>

// What the main program writes, the warrant program reads without a complaint, in feet and mph and
// at its time of day.
TEST(WarrantHandOver, TheSampleNetworkBecomesAStudy) {
    std::vector<std::pair<int32_t, double>> found;
    std::vector<double> distances[2]; // in feet, also from a metric network
    for (const bool metric : {false, true}) {
        const TemporaryFolder folder;
        DataFileEditor editor;
        ASSERT_EQ(editor.net.OpenFile(SampleFile("Harbor Boulevard.pon"), true),
                  TSNetwork::OpenResult::Opened);
        editor.net.convertUnits(metric);
        editor.net.dataTimeDisp = 17 * 60 + 15;
        ASSERT_TRUE(TCombinedFile(editor.net).writeFile(folder / "a.csv"));

        const ScriptedPrompts none{};
        DBufferedFile archive;
        archive.OpenRead(folder / "a.csv");
        ostrel::Study study;
        ASSERT_GE(ostrel::StudyCombinedFile(archive, &study).Read(), 11);
        const ostrel::Intersection& site = *study.FindIntersection(3);
        const ostrel::Approach& east = *site.FindApproach(ostrel::kEastbound);
        EXPECT_THAT(site.GetName(), testing::HasSubstr("Harbor"));
        EXPECT_THAT(site.GetVehicleVolumeTimes(), testing::ElementsAre(62100, 63000, 63900, 64800));
        EXPECT_GT(east.adjIntDist.value, 100);
        for (const auto& intersection : study.intersections)
            for (const ostrel::Approach& approach : intersection.approaches)
                distances[metric].push_back(approach.adjIntDist.value);
        found.emplace_back(east.speedLimit.value, east.GetVolumeInHour(62100));
    }
    EXPECT_THAT(distances[1], testing::Pointwise(testing::DoubleNear(1), distances[0]));
    EXPECT_EQ(found[0], found[1]);
}

// A study that was entered by hand: one leg with its lanes, and legs of which it knows no more than
// that they are there.
TEST(WarrantHandOver, AStudyBringsTheNetworkOnlyWhatItKnows) {
    const TemporaryFolder folder;
    DataFileEditor editor;
    TSNetwork& net = editor.net;
    ASSERT_EQ(net.OpenFile(SampleFile("Harbor Boulevard.pon"), true),
              TSNetwork::OpenResult::Opened);
    constexpr int kCrossroads = 11, kBend = 101;
    ostrel::Study study;
    for (const int id : {kCrossroads, kBend}) {
        auto site = std::make_shared<ostrel::Intersection>();
        site->id.value = id;
        site->CreateDefaultApproaches();
        for (const int32_t leg : {ostrel::kEastbound, ostrel::kNorthbound})
            site->FindApproach(leg)->include.value = 1;
        ostrel::Approach& surveyed = *site->FindApproach(ostrel::kEastbound);
        surveyed.leftLanes.value = 1;
        surveyed.thruLanes.value = 3;
        surveyed.thruShare.value = 2; // the right turn takes its lanes, but not the left one
        study.intersections.Add(std::move(site), false);
    }
    DBufferedFile archive;
    archive.OpenWrite(folder / "study.csv");
    ostrel::StudyCombinedFile(archive, &study).Write(7 * ostrel::kHour, 8 * ostrel::kHour);
    archive.Close();

    const auto lanes = [&](int leg) {
        std::string text;
        ForEachLaneGroup(*SApproach(*net.NetNode(kCrossroads), leg), [&](const TSLaneGroup& group) {
            text += std::to_string(group.mLaneGroupLanesNumber) +
                    (group.mIsSharedBySettings ? "s " : " ");
        });
        return text;
    };
    const std::string north = lanes(2);
    TCApproach& link = *net.GetApprch(kCrossroads, 4);
    link.mInputApproachLinkDistance = MakeOverridden(1300);
    EXPECT_EQ(lanes(4), "0 0s 1 0s ");
    ASSERT_TRUE(net.MergeDataFile(folder / "study.csv"));
    EXPECT_EQ(lanes(4), "0 1 3 0s ");
    EXPECT_EQ(lanes(2), north);
    EXPECT_EQ(link.mApproachName, "School Street");
    EXPECT_EQ(link.InputApproachLinkDistance(), 1300);
    EXPECT_THAT(
        editor.host.log,
        testing::Contains("Data: [Lanes] Node #101 is no intersection, its lines are skipped."));
}

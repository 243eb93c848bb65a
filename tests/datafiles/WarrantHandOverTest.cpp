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

namespace {

void Export(ostrel::Study& study, const std::filesystem::path& file, ostrel::Time hours) {
    DBufferedFile archive;
    archive.OpenWrite(file);
    ostrel::StudyCombinedFile(archive, &study)
        .Write(7 * ostrel::kHour, (7 + hours) * ostrel::kHour);
    archive.Close();
}

// From left to right: "1 35" for a lane and 35 vehicles, "0s 20" for 20 that share the next one.
std::string Movements(TSNetwork& net, int node, int leg) {
    std::string text;
    ForEachLaneGroup(*SApproach(*net.NetNode(node), leg), [&](const TSLaneGroup& group) {
        text += std::to_string(group.mLaneGroupLanesNumber) +
                (group.mIsSharedBySettings ? "s " : " ") + std::to_string(group.mLaneGroupVolume) +
                ", ";
    });
    return text;
}

} // namespace

// Southbound, one turns right into two streets; north-eastbound, both ways into two, and nobody
// goes straight on.
TEST(WarrantHandOver, TwoTurnsToOneSideAreOneInTheStudyAlone) {
    const TemporaryFolder folder;
    DataFileEditor editor;
    TSNetwork& net = editor.net;
    constexpr int kNode = 1, kSouthbound = 8, kNortheastbound = 1;
    {
        NetTrans trans(net);
        NetworkBuilder build(net);
        build.Signal(kNode, 0, 0);
        for (const auto& [end, x, y] : {std::tuple{2, -1000, 0},
                                        {3, 1000, 0},
                                        {4, 0, 1000},
                                        {5, 0, -1000},
                                        {6, -800, -800}}) {
            build.External(end, x, y);
            build.Street("Street " + std::to_string(end), 30, {end, kNode});
        }
        build.Connect();
        trans.end();
    }
    for (const auto& [movement, lanes, volume] : {std::tuple{LN_LEFT_TURN, 1, 60},
                                                  {LN_THRU, 2, 400},
                                                  {LN_RIGHT_TURN, 1, 36},
                                                  {LN_RIGHT_TURN_2, 2, 24}}) {
        TCLaneGroup* group = net.NetNode(kNode)->GetLG(kSouthbound, movement);
        ASSERT_TRUE(group);
        group->SetData(lanes, IT_LANE_GROUP_LANES);
        group->SetData(volume, itVolume);
    }
    ForEachLaneGroup(*SApproach(*net.NetNode(kNode), kNortheastbound), [](TSLaneGroup& group) {
        group.SetData(1, IT_LANE_GROUP_LANES);
        group.SetData(1, IT_SHARED);
    });
    net.dataTimeDisp = 7 * 60;
    ASSERT_TRUE(TCombinedFile(net).writeFile(folder / "net.csv"));
    ostrel::Study study;
    {
        DBufferedFile archive;
        archive.OpenRead(folder / "net.csv");
        ASSERT_EQ(ostrel::StudyCombinedFile(archive, &study).Read(), 1);
    }
    const auto movements = [&net] {
        return Movements(net, kNode, kNortheastbound) + Movements(net, kNode, kSouthbound);
    };
    const std::string before = movements();
    Export(study, folder / "study.csv", 1);
    ASSERT_TRUE(net.MergeDataFile(folder / "study.csv"));
    EXPECT_EQ(movements(), before);

    // Half as many turn right in an hour, from one lane.
    study.FindIntersection(kNode)->FindApproach(ostrel::kSouthbound)->rightLanes.value = 1;
    Export(study, folder / "study.csv", 2);
    ASSERT_TRUE(net.MergeDataFile(folder / "study.csv"));
    EXPECT_THAT(movements(), testing::EndsWith(", 1 18, 0s 12, "));

    PutFile(folder / "typed.csv", "[Lanes]\nRECORDNAME,INTID,SBR\nLanes,1,3\nVolume,1,30\n");
    ASSERT_TRUE(net.MergeDataFile(folder / "typed.csv"));
    EXPECT_THAT(movements(), testing::EndsWith(", 3 30, 0s 12, "));

    PutFile(folder / "both.csv", "[Lanes]\n"
                                 "RECORDNAME,INTID,NBT,SBT,EBT,WBT,NET,NWT,SET,SWT,SBR,SBR2\n"
                                 "Volume,1,,400,,,,,,,45,27\n");
    ASSERT_TRUE(net.MergeDataFile(folder / "both.csv"));
    EXPECT_THAT(movements(), testing::EndsWith(", 3 45, 0s 27, "));
}

// A study that was entered by hand: a leg with its lanes, one of which nobody has said who turns
// from its lanes, and legs of which it knows no more than that they are there.
TEST(WarrantHandOver, AStudyBringsTheNetworkOnlyWhatItKnows) {
    const TemporaryFolder folder;
    DataFileEditor editor;
    TSNetwork& net = editor.net;
    ASSERT_EQ(net.OpenFile(SampleFile("Harbor Boulevard.pon"), true),
              TSNetwork::OpenResult::Opened);
    constexpr int kCrossroads = 11, kBend = 101;
    const int32_t southeastbound = ostrel::DirectionNameToBit("SE");
    ostrel::Study study;
    for (const int id : {kCrossroads, kBend}) {
        auto site = std::make_shared<ostrel::Intersection>();
        site->id.value = id;
        site->CreateDefaultApproaches();
        for (const int32_t leg :
             {ostrel::kEastbound, ostrel::kWestbound, ostrel::kNorthbound, southeastbound})
            site->FindApproach(leg)->include.value = 1;
        for (const int32_t leg : {ostrel::kWestbound, southeastbound})
            site->FindApproach(leg)->thruLanes.value = 2;
        ostrel::Approach& surveyed = *site->FindApproach(ostrel::kEastbound);
        surveyed.leftLanes.value = 1;
        surveyed.thruLanes.value = 3;
        surveyed.thruShare.value = 2; // the right turn takes its lanes, but not the left one
        study.intersections.Add(std::move(site), false);
    }
    Export(study, folder / "study.csv", 1);
    const std::string north = Movements(net, kCrossroads, 2);
    TCApproach& link = *net.GetApprch(kCrossroads, 4);
    link.mInputApproachLinkDistance = MakeOverridden(1300);
    EXPECT_EQ(Movements(net, kCrossroads, 4), "0 0, 0s 31, 1 102, 0s 37, ");
    ASSERT_TRUE(net.MergeDataFile(folder / "study.csv"));
    EXPECT_EQ(Movements(net, kCrossroads, 4), "0 0, 1 31, 3 102, 0s 37, ");
    EXPECT_EQ(Movements(net, kCrossroads, 2), north);
    EXPECT_EQ(Movements(net, kCrossroads, 6), "0 0, 0s 52, 2 174, 0s 64, ");
    EXPECT_EQ(link.mApproachName, "School Street");
    EXPECT_EQ(link.InputApproachLinkDistance(), 1300);
    for (const char* line : {"Data: [Lanes] Node #101 is no intersection, its lines are skipped.",
                             "Data: Left out, intersection 11: the network has no SE"})
        EXPECT_THAT(editor.host.log, testing::Contains(line));
}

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

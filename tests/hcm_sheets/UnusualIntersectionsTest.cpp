#include "UnusualIntersections.h"
#include "HcmSheetBase.h"
#include "HcmWindow.h"
#include "MapLabels.h"
#include "PonReportUnit.h"
#include <random>

namespace {

void SetPeak(TSNetwork& net, int id) {
    ForEachLaneGroup(*net.NetNode(id), [](TCLaneGroup& group) {
        group.mPeakHourFactor = 100;
        group.mHeavyVehicles = 0;
    });
    if (TCTimePlan* plan = net.NetNode(id)->Plan(); plan && net.NetNode(id)->IsSignal())
        for (int phase = 1; phase <= 8; ++phase)
            if (TCPhase* timed = plan->GetCPhaseObject(phase)) {
                timed->mPhaseYellowTime = 35;
                timed->mPhaseAllRedtime = 10;
            }
}

// Lays them out in a network of one's own.
void Lay(TSNetwork& net) {
    NetTrans trans(net, false);
    LayUnusualIntersections(net);
    for (TCNode* node : net.Nodes()) {
        SetPeak(net, node->mNodeId);
        node->AddToNodeCurrentChanges({dirLane, dirVol, dirTiming, dirUnsig});
    }
    trans.end();
}

// What the map says of an intersection; empty where its method refuses.
std::string OnMap(TSNetwork& net, int id, bool of6th) {
    net.mMapNodeInfoType = of6th ? giHCM6thIntDelay : giHCM2010IntDelay;
    net.Figures()->PrepareLabels(net);
    return net.Figures()->Label(*net.NetNode(id));
}

struct Printed {
    std::string delay; // empty in a refusal, which the text explains
    std::string text;
};

class UnusualIntersectionSheets : public HcmWindow {
protected:
    Printed InReport(int id, bool of6th) {
        TReportInfo chosen(net);
        chosen.FReportNodeId = id;
        chosen.FReportTypeSet =
            of6th ? TReportSet{rptHCM6thSignalizedSummary, rptHCM6thRoundaboutDetail,
                               rptHCM6thAWSCDetail, rptHCM6thTWSCDetail}
                  : TReportSet{rptHCM2010SignalizedSummary, rptHCM2010RoundaboutDetail,
                               rptHCM2010AWSCDetail, rptHCM2010TWSCDetail};
        IReportHost host;
        TReportWriter(chosen, net, host).DoRunReport(folder / "report.txt");
        Printed printed{.text = FileContent(folder / "report.txt")};
        for (const QString& line : QString::fromLatin1(printed.text).split("\r\n"))
            if (line.contains("Int Delay") || line.contains("Intersection Delay") ||
                line.contains("Ctrl Delay"))
                printed.delay = line.simplified().section(' ', -1).toStdString();
        return printed;
    }

    std::string OnSheet(int id, bool of6th) {
        const eChildWindow sheet = AutoSheetOf(*net.NetNode(id), of6th);
        window.DoSetCurrentI(id);
        window.DoOpenPropertyForm(sheet, id, 0, true, fvFullScreen);
        if (InFront() != sheet) return {};
        for (const char* label :
             {"HCM Intersection Delay (s)", "Intersection Delay (s):", "HCM Control Delay(s)"})
            for (TPropSheet* grid : Grids())
                for (int row = 1; row < grid->RowCount(); ++row)
                    if (grid->RowInfo(row).RowLabel == label) return grid->GetCells(1, row);
        return "(none)";
    }
};

} // namespace

TEST_F(UnusualIntersectionSheets, EachIsRightOrRefusedAndAlikeInSheetMapAndReport) {
    Lay(town.net);
    Start(town.net);
    int id = 0;
    for (const UnusualIntersection& expected : UnusualIntersections()) {
        ++id;
        for (const bool of6th : {false, true}) {
            SCOPED_TRACE(std::string(expected.what) + (of6th ? ", HCM 6th" : ", HCM 2010"));
            const std::string shown = OnMap(net, id, of6th);
            const Printed printed = InReport(id, of6th);
            EXPECT_EQ(OnSheet(id, of6th), shown);
            EXPECT_EQ(printed.delay, shown);
            EXPECT_EQ(shown.empty(), !expected.delay) << printed.text;
            if (shown.empty() || !expected.delay) {
                EXPECT_THAT(printed.text, testing::ContainsRegex("support|limited|orientation"));
                continue;
            }
            const double delay = of6th ? expected.delay->in6th : expected.delay->in2010;
            if (delay == UnusualIntersection::kNone)
                EXPECT_EQ(shown, "-");
            else
                EXPECT_NEAR(std::atof(shown.c_str()), delay, 0.1 + 0.01 * delay);
        }
    }
}

// As all its traffic grows alike, an intersection's delay can only grow, up to where it has none to
// tell.
TEST(UnusualIntersectionVolumes, NoDelayIsNegativeOrFallsAsTrafficGrows) {
    std::mt19937 random(36);
    for (int round = 0; round < 6; ++round) {
        Town town;
        Lay(town.net);
        std::vector<std::pair<TCLaneGroup*, int>> traffic;
        for (TCNode* node : town.net.Nodes())
            if (node->IsIntersection())
                ForEachLaneGroup(*node, [&](TCLaneGroup& group) {
                    if (group.mLaneGroupVolume > 0)
                        traffic.emplace_back(&group, static_cast<int>(random() % 400));
                });
        std::map<std::pair<int, bool>, double> before;
        for (const double growth : {0.4, 0.8, 1.2, 1.8, 2.7, 4.0}) {
            town.Change([&] {
                for (const auto& [group, volume] : traffic)
                    group->mLaneGroupVolume = static_cast<int16_t>(volume * growth);
            });
            for (int id = 1; id <= std::ssize(UnusualIntersections()); ++id)
                for (const bool of6th : {false, true}) {
                    const std::string shown = OnMap(town.net, id, of6th);
                    if (shown.empty()) continue;
                    const double delay = shown == "-" ? 1e9 : std::atof(shown.c_str());
                    double& least = before[{id, of6th}];
                    EXPECT_GE(delay, least - 0.15)
                        << UnusualIntersections()[static_cast<std::size_t>(id - 1)].what << " x "
                        << growth << ", round " << round;
                    least = delay;
                }
        }
    }
}

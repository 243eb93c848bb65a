#include "CycleRun.h"
#include "LogLines.h"
#include "NetworkPartition.h"
#include "OffsetPasses.h"
#include "OptimisedNetwork.h"
#include "PonOptDM.h"
#include "TemporaryFolder.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

IProgress unwatched;

TEST(CyclesToTry, AreEvenWhereHalvesAreAllowed) {
    using Cycles = std::vector<CycleToTry>;
    EXPECT_EQ(CyclesToTry({.minCycle = 50, .maxCycle = 60, .increment = 5}),
              (Cycles{{50, 50}, {55, 56}, {60, 60}}));
    EXPECT_EQ(CyclesToTry({.minCycle = 50, .maxCycle = 54, .increment = 1}),
              (Cycles{{50, 50}, {52, 52}, {54, 54}}));
    EXPECT_EQ(CyclesToTry({.minCycle = 75, .maxCycle = 60, .halfCycles = false}),
              (Cycles{{75, 75}}));
    EXPECT_EQ(PreservedFileName("/a/grid-050.pon", 60), "/a/grid-060.pon");
    EXPECT_EQ(PreservedFileName("/a/grid-east.po7", 120), "/a/grid-east-120.pon");
}

class Cycles : public testing::Test, public OptimisedNetwork {
protected:
    Cycles() : OptimisedNetwork("Harbor Boulevard.pon") {}
    CycleCandidates Try(IProgress& progress = unwatched) {
        return TryCycles(net, dmOpt, options, progress);
    }

    TdmMain dmMain;
    TdmOpt dmOpt{dmMain, net};
    CycleOptions options{.minCycle = 90,
                         .maxCycle = 120,
                         .increment = 30,
                         .allowUnCoordFactor = 0,
                         .offsetDetail = 0,
                         .phaseSequence = false};
    TemporaryFolder folder;
    LogLines log;
};

TEST_F(Cycles, AreTriedWithoutATraceAndChosenInOneStep) {
    const std::string before = Timings();
    const int64_t delay = Delay();
    net.NetworkFileName = folder / "town.pon";
    dmOpt.TimingFile = folder / "timing.csv";
    options.preserveFiles = options.writeTiming = true;
    options.halfCycles = false;
    const CycleCandidates candidates = Try();

    ASSERT_EQ(candidates.size(), 2u);
    EXPECT_EQ(Timings(), before);
    EXPECT_EQ(Delay(), delay);
    EXPECT_FALSE(net.mNetworkIsChanged || net.undoMang.CanUndo() || net.mOptRun.InOpt);
    EXPECT_EQ(net.NetworkFileName, folder / "town.pon");
    EXPECT_TRUE(std::filesystem::exists(folder / "town-120.pon"));
    EXPECT_THAT(FileContent(dmOpt.TimingFile),
                testing::AllOf(HasSubstr("OPTCYCLE-90,8,"), HasSubstr("OPTCYCLE-120,8,")));
    EXPECT_NEAR(dmMain.conSqlite.Query("SELECT SUM(recPI) FROM MOENetInfo WHERE Cycle = 1200")
                    .at(0)
                    .Real(0),
                candidates[1].moe->mBaseZoneInfo.MOEDelayScore(), 0.01);

    UpdatePlans(net, {1}, candidates, "%any%");
    EXPECT_EQ(Plan(1).mTimePlanCycle, 1200);
    TCicleOptimizationMOEInfo applied;
    net.CalculateMOENetInfo(applied, 1200, "%any%", dmOpt, {});
    EXPECT_DOUBLE_EQ(applied.mBaseZoneInfo.MOEDelayScore(),
                     candidates[1].moe->mBaseZoneInfo.MOEDelayScore());
    net.undoMang.PerformUndo();
    EXPECT_EQ(Timings(), before);
}

struct InterruptionOf : Interruption {
    InterruptionOf(const char* cycle, How kind) : Interruption(INT_MAX, kind), label(cycle) {}
    void SetLabel(int line, const std::string& text) override {
        if (line == 4 && text == label) left = 1;
    }
    const std::string label;
};

TEST_F(Cycles, ThatWereCompleteAreOfferedAfterACancelOrAFailure) {
    const std::string before = Timings();
    for (const auto how : {Interruption::Cancel, Interruption::Fail}) {
        InterruptionOf inTheSecond("Cycle Length = 120", how);
        EXPECT_EQ(Try(inTheSecond).size(), 1u);
        EXPECT_EQ(Timings(), before);
    }
    EXPECT_EQ(log.lines.back(), "OptCycles: out of order");
}

TEST_F(Cycles, LeaveOutSignalsThatAreLockedOrNeedLonger) {
    Plan(1).SetTimePlanData(1, itFixed);
    // its three phases fit, the others' four don't
    options.minCycle = options.maxCycle = (Plan(6).GetMinCycle() + 19) / 20 * 2;
    const CycleCandidates candidates = Try();
    const TZoneMOEInfo& all = candidates.at(0).moe->mBaseZoneInfo;
    // School Street fits too
    EXPECT_EQ(std::tuple(all.numCycle, all.numUnCoord, all.numOtherLocked), std::tuple(2, 3, 1));
    Findings tips;
    Interruption noTips(1, Interruption::Cancel);
    ChooseCyclesAutomatically(net, candidates, "%any%", noTips, tips);
    EXPECT_TRUE(Plan(6).TimePlanControlTypeIsActuated()); // nobody is left to be coordinated with
    EXPECT_EQ(Plan(1).mTimePlanCycle, 1000);
    EXPECT_THAT(log.lines, testing::Contains("Warning: One or more timing plans are locked."));
}

// Its neighbours have no reason to wait for it, and its minor movements none to be served without a
// call.
TEST_F(Cycles, LeaveAFreeSignalTheControlThatItHad) {
    Plan(6).SetTimePlanData(ACTUATED_CONTROLLER_TYPE, itControlType);
    for (int id = 1; id <= kMaxPhaseId; ++id)
        if (TSPhase* phase = Plan(6).GetPhaseObject(id)) phase->SetPhaseData(MIN_RECALL, itRecall);
    options.minCycle = options.maxCycle = (Plan(6).GetMinCycle() + 19) / 20 * 2;
    const CycleCandidates candidates = Try();
    const auto control = [](const TSTimePlan& plan) {
        std::vector<int> settings{plan.mTimePlanControlType};
        for (int id = 1; id <= kMaxPhaseId; ++id)
            if (const TSPhase* phase = plan.GetPhaseObject(id))
                settings.push_back(phase->mPhaseRecall);
        return settings;
    };
    const auto before = control(Plan(6));
    ASSERT_EQ(before.front(), ACTUATED_CONTROLLER_TYPE);
    Findings tips;
    Interruption noTips(1, Interruption::Cancel);
    ChooseCyclesAutomatically(net, candidates, "%any%", noTips, tips);
    EXPECT_EQ(control(Plan(6)), before);
}

// Its references are phases 2 and 6 by default, and only the street from west to east has traffic.
TEST(ANewlyCoordinatedSignal, RefersToPhasesThatItHas) {
    OptimisedNetwork town(1, 3);
    TSSignal& signal = *SignalsOf(town.net)[1];
    for (const int leg : {2, 8})
        for (const int movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN}) {
            SLaneGroup(signal, leg, movement)->SetData(0, itVolume);
            SLaneGroup(signal, leg, movement)->SetData(0, IT_LANE_GROUP_LANES);
        }
    signal.SPlan()->SetTimePlanData(ACTUATED_CONTROLLER_TYPE, itControlType);
    TdmMain dmMain;
    TdmOpt dmOpt(dmMain, town.net);
    const CycleCandidates candidates = TryCycles(
        town.net, dmOpt, {.minCycle = 90, .maxCycle = 90, .allowUnCoordFactor = 0}, unwatched);
    Findings tips;
    ChooseCyclesAutomatically(town.net, candidates, "%any%", unwatched, tips);
    EXPECT_EQ(signal.SPlan()->mTimePlanControlType, ACT_COORDINATED_CONTROLLER_TYPE);
    EXPECT_EQ(signal.SPlan()->GetRefPhaseOld(), 408);
}

TEST_F(Cycles, PreserveFilesOverAUsersOwnOnlyWithABackup) {
    net.NetworkFileName = folder / "town.pon";
    options.preserveFiles = true;
    options.halfCycles = false;
    PutFile(folder / "town-090.pon", "mine");
    EXPECT_THAT(FilesToReplace(net, options), testing::ElementsAre(folder / "town-090.pon"));
    Try();
    EXPECT_EQ(FileContent(folder / "town-090.~on"), "mine");
    EXPECT_EQ(FilesToReplace(net, options).size(), 2u);
}

TEST_F(Cycles, PreservedInTheNetworksOwnFileAreNoStrangersChange) {
    ASSERT_TRUE(SaveAs(folder / "town-090.pon"));
    const std::string original = FileContent(folder / "town-090.pon");
    net.bToBackup = true;
    options.preserveFiles = true;
    Try();
    EXPECT_TRUE(net.mNetworkIsChanged);
    EXPECT_FALSE(FileLock().TryLock(folder / "town-090.pon")) << "it is still open here";
    EXPECT_TRUE(net.SaveFileEx(folder / "town-090.pon", true));
    EXPECT_THAT(host.log, testing::IsEmpty());
    EXPECT_EQ(FileContent(folder / "town-090.~on"), original);
}

TEST(OddNetworks, GoTheWholeWayWithoutAnError) {
    using Signals = const std::vector<TSSignal*>&;
    const std::function<void(TSNetwork&, Signals)> kSpoilers[] = {
        [](TSNetwork& net, Signals) { net.ClearUpdate(); },
        [](TSNetwork& net, Signals all) {
            all[0]->SPlan()->Adopt(all[1]->mNodeId);
            net.ChangeNodeControlType(all[0]->mNodeId, ACTUATED_CONTROLLER_TYPE);
        },
        [](TSNetwork& net, Signals all) {
            all[2]->SetNodeData(1, itMasterInt);
            all[0]->SetNodeData(3600, itCycle);
            net.ChangeNodeControlType(all[1]->mNodeId, CIRCLE_CONTROLLER_TYPE);
        },
        [](TSNetwork& net, Signals all) {
            net.SetAllLnGrps(0, itVolume, "%any%", {});
            SLaneGroup(*all[1], 4, LN_THRU)->SetData(9999, itVolume);
        },
    };
    TdmMain dmMain;
    for (const auto& spoil : kSpoilers) {
        OptimisedNetwork town(1, 3);
        spoil(town.net, SignalsOf(town.net));
        const LogLines log;
        Findings tips;
        TdmOpt dmOpt(dmMain, town.net);
        PartitionNet(town.net, 70, unwatched);
        OptimizeNetworkOffsets(town.net,
                               {.optimiseSplits = true, .weightRefPhase = true, .level = 0},
                               unwatched, tips);
        const CycleCandidates candidates = TryCycles(town.net, dmOpt,
                                                     {.minCycle = 40,
                                                      .maxCycle = 200,
                                                      .increment = 160,
                                                      .phaseSequence = false,
                                                      .phaseChoice = 3},
                                                     unwatched);
        ASSERT_EQ(candidates.size(), 2u);
        ChooseCyclesAutomatically(town.net, candidates, "%any%", unwatched, tips);
        dmOpt.RebuildMOE();
        EXPECT_THAT(log.lines, testing::Each(HasSubstr("OptCycles: Intersection #")));
    }
}

// Two signals in zones of their own. Alone A is best at the first cycle (100) and B at the second
// (110).
TEST(CycleChoice, JoinsNeighboursWhenTheirPlatoonsAreWorthIt) {
    OptimisedNetwork town(1, 2);
    const std::vector<TSSignal*> both = SignalsOf(town.net);
    both[0]->mNodeZone = "A";
    both[1]->mNodeZone = "B";
    const auto choose = [&](double gain) {
        CycleCandidates candidates;
        for (const auto& scores : {std::array{100.0, 150.0}, {130.0, 110.0}}) {
            auto moe = std::make_unique<TCicleOptimizationMOEInfo>();
            for (size_t z = 0; z < 2; ++z) {
                moe->GetZoneMOEInfo(moe->AddZoneMOEInfo(both[z]->mNodeZone, 0))->delayPerc =
                    scores[z];
                auto& store = moe->intPIs[both[z]->mNodeId] = std::make_unique<TMOEIntPIStore>();
                store->perfIndexs[both[z]->FindApproachIdFromNode(both[1 - z]->mNodeId)] = {
                    scores[z] - gain, scores[z]};
            }
            candidates.push_back({std::move(moe), nullptr});
        }
        return findCycle2(town.net, candidates, "%any%");
    };
    EXPECT_EQ(choose(15), (ZoneChoices{0, 1})); // 240 - 30 is no better than 210
    EXPECT_EQ(choose(16), (ZoneChoices{1, 1}));
    EXPECT_FALSE(town.net.undoMang.CanUndo());
}

std::string Zones(const OptimisedNetwork& town) {
    std::string zones;
    for (const TSSignal* signal : SignalsOf(town.net)) zones += signal->mNodeZone.str() + " ";
    return zones;
}

TEST(Partition, KeepsTheZoneOfMostSignalsAndFindsUnusedOnes) {
    OptimisedNetwork town(1, 5);
    const std::vector<TSSignal*> all = SignalsOf(town.net);
    all[1]->mNodeZone = "a";
    all[3]->mNodeZone = all[4]->mNodeZone = "Old";
    all[0]->SPlan()->Adopt(all[2]->mNodeId);
    PartitionNet(town.net, 1000, unwatched);
    EXPECT_EQ(Zones(town), "B a B Old C ");
    town.net.undoMang.PerformUndo();
    PartitionNet(town.net, 0, unwatched);
    EXPECT_EQ(Zones(town), "Old Old Old Old Old ");
    Interruption cancel(3, Interruption::Cancel);
    PartitionNet(town.net, 1000, cancel);
    EXPECT_EQ(Zones(town), "Old Old Old Old Old ");
}

} // namespace

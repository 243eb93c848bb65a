#include "ClusterOptimiser.h"
#include "OffsetOptimiser.h"
#include "OffsetPasses.h"
#include "OptimisedNetwork.h"
#include "PhaseOrderTips.h"
#include "YellowTraps.h"
#include <gmock/gmock.h>

namespace {

IProgress unwatched;

TEST(OffsetSearch, RefinesBesideTheThreeBestAsFarAsTheStepAllows) {
    const auto tried = [](int step, const std::function<int64_t(int)>& curve) {
        std::vector<int> seconds;
        const auto measure = [&](int offset) {
            return seconds.push_back(offset / 10), curve(offset / 10);
        };
        const int best = FindMinDelayOffset(455, step, measure, unwatched).offset;
        seconds.push_back(-best);
        return seconds;
    };
    // Least at 42 of 45 s. Coarse 9 36 66 57 33 9: the three best are 0, 40 and 32, so all
    // intervals that end at one of them are halved. Then 44 (6), 0 and 40 (9) are the best, and
    // only 44 lies below the third.
    const auto valley = [](int x) {
        return 3 * std::min(std::abs(x - 42), x + 3) + (x == 32 || x == 24 || x == 40 ? 3 : 0) +
               (x == 8 ? 3 : 0);
    };
    using Seconds = std::vector<int>;
    EXPECT_EQ(tried(80, valley), (Seconds{0, 8, 16, 24, 32, 40, -0}));
    EXPECT_EQ(tried(40, valley), (Seconds{0, 8, 16, 24, 32, 40, 4, 28, 36, 44, -440}));
    EXPECT_EQ(tried(20, valley), (Seconds{0, 8, 16, 24, 32, 40, 4, 28, 36, 44, 42, -420}));
    EXPECT_EQ(tried(10, valley), (Seconds{0, 8, 16, 24, 32, 40, 4, 28, 36, 44, 41, 42, 43, -420}));
    EXPECT_EQ(tried(10, [](int) { return 7; }), (Seconds{0, 8, 16, 24, 32, 40, -0}));
}

TEST(DelayScore, IsWhatAFullRecalculationGives) {
    for (const char* sample : {"Downtown.pon", "Harbor Boulevard.pon"}) {
        OptimisedNetwork town(sample);
        NetTrans trans(town.net);
        DelayScore score(town.net);
        int64_t quick = 0;
        for (const auto& [node, change] :
             {std::pair{3, 170}, {6, 333}, {3, 410}, {4, 50}, {6, 10}}) {
            TSTimePlan* const moved[] = {&town.Plan(node)};
            moved[0]->IncreaseTimePlanOffset(change, true);
            quick = score.RecalcTotalSignalDelay(moved);
        }
        town.net.AddToNetworkCurChanges(NET_CHANGED_NEW_OR_OLD);
        trans.end();
        EXPECT_EQ(quick, town.Delay()) << sample;
    }
}

TEST(Offsets, AreTheSameWhenOrdersAreTriedSideBySide) {
    const auto optimise = [](const auto& search) {
        OptimisedNetwork town(2, 3);
        town.ProtectLeftTurns();
        int volume = 100;
        for (const TSSignal* signal : SignalsOf(town.net))
            SLaneGroup(*signal, 4, LN_THRU)->SetData(volume += 90, itVolume);
        OptimiseInOneStep(town.net, [&] {
            OffsetOptimiser optimiser(town.net, unwatched);
            search(optimiser, PlansOf(town.net));
        });
        return town.Timings();
    };
    EXPECT_EQ(optimise([](OffsetOptimiser& optimiser, const auto& /*plans*/) {
                  optimiser.OptAllOffsets(PhaseOrder::Swappable, "%any%", 40);
              }),
              optimise([](OffsetOptimiser& optimiser, const auto& plans) {
                  for (TSTimePlan* plan : plans)
                      optimiser.OptOffsetsSeq(*plan, 40, PhaseOrder::Swappable);
              }));
}

TEST(Offsets, OfTwoSignalsAreTheBestOfAll) {
    OptimisedNetwork town(1, 2);
    town.ProtectLeftTurns();
    TSTimePlan& plan = *PlansOf(town.net).back();
    int64_t least = kNotMeasured;
    for (int offset = 0; offset < plan.mTimePlanCycle; offset += 10) {
        plan.SetTimePlanData(offset, itOffset);
        least = std::min(least, town.Delay());
    }
    OptimiseInOneStep(town.net, [&] {
        OffsetOptimiser(town.net, unwatched).OptOffsetsSeq(plan, 10, PhaseOrder::Keep);
    });
    EXPECT_EQ(town.Delay(), least);

    int64_t promised = 0;
    OptimiseInOneStep(town.net, [&] {
        promised =
            OffsetOptimiser(town.net, unwatched).OptOffsetsSeq(plan, 10, PhaseOrder::All).delay;
    });
    EXPECT_LT(promised, least);
    EXPECT_EQ(town.Delay(), promised);
}

// Lagging left turns would save delay at nearly every signal of the street, and trap drivers who
// wait for gaps on the other side.
TEST(Offsets, BringNoYellowTraps) {
    OptimisedNetwork town("Harbor Boulevard.pon");
    const auto traps = [&] {
        size_t count = 0;
        for (const TSTimePlan* plan : PlansOf(town.net)) count += YellowTraps(*plan).size();
        return count;
    };
    ASSERT_EQ(traps(), 0u);
    const int64_t before = town.Delay();
    OptimiseInOneStep(town.net, [&] {
        OffsetOptimiser(town.net, unwatched).OptAllOffsets(PhaseOrder::All, "%any%", 40);
    });
    EXPECT_EQ(traps(), 0u);
    EXPECT_LT(town.Delay(), before);
}

TEST(Offsets, AreNotLeftForWorseOnesThatACoarseSearchTries) {
    constexpr int kFine = 10, kCoarse = 80;
    OptimisedNetwork town(1, 2);
    TSTimePlan& plan = *PlansOf(town.net).back();
    const auto run = [&](auto search) {
        OptimiseInOneStep(town.net, [&] {
            OffsetOptimiser optimiser(town.net, unwatched);
            search(optimiser);
        });
    };
    run([&](OffsetOptimiser& o) { o.OptOffsetsSeq(plan, kFine, PhaseOrder::Keep); });
    ASSERT_NE(plan.GetTimePlanOffset() % kCoarse, 0);
    const int64_t best = town.Delay();
    run([&](OffsetOptimiser& o) { o.OptOffsetsSeq(plan, kCoarse, PhaseOrder::Keep); });
    EXPECT_EQ(town.Delay(), best);
    run([&](OffsetOptimiser& o) { o.OptimizeClusterOffsets({&plan}, kCoarse); });
    EXPECT_EQ(town.Delay(), best);
}

// North and south share phase 4; before it, phase 3 stops all traffic for pedestrians.
void GivePedestriansAPhase(TSSignal& signal) {
    SIM_PhaseIdsBlock pedestrians{}, traffic{};
    pedestrians[0] = 3;
    traffic[0] = 4;
    NetTrans trans(signal.GetNodeNet());
    ForEachLaneGroup(signal, [&](TSLaneGroup& group) {
        if (group.mLaneGroupApproachId != 2 && group.mLaneGroupApproachId != 8) return;
        if (group.mLaneGroupDirection == LN_THRU)
            group.SetPhases(traffic, {}, false);
        else
            group.SetPhases({}, traffic, false);
    });
    signal.SPlan()->SetPedHoldPhases(0, pedestrians);
    signal.SetNodeData(750, itCycle);
    trans.end();
}

TEST(Offsets, OfAPhaseOrderAreAsGoodAsTheyLooked) {
    OptimisedNetwork town(2, 2);
    for (TSSignal* signal : SignalsOf(town.net)) GivePedestriansAPhase(*signal);
    for (TSTimePlan* plan : PlansOf(town.net)) {
        const int64_t before = town.Delay();
        int64_t promised = 0;
        OptimiseInOneStep(town.net, [&] {
            promised = OffsetOptimiser(town.net, unwatched)
                           .OptOffsetsSeq(*plan, 40, PhaseOrder::Swappable)
                           .delay;
        });
        EXPECT_EQ(town.Delay(), promised);
        EXPECT_LE(town.Delay(), before);
    }
}

class ScrambledArterial : public testing::Test, public OptimisedNetwork {
protected:
    ScrambledArterial() : OptimisedNetwork("Harbor Boulevard.pon"), designed(Delay()) {
        for (const auto& [node, offset] : {std::pair{3, 810}, {4, 130}, {6, 220}, {8, 570}})
            Plan(node).SetTimePlanData(offset, itOffset);
        Settle();
        scrambled = Timings();
    }
    bool Optimise(IProgress& progress, const OffsetOptions& options = {.leadLag = false}) {
        return OptimizeNetworkOffsets(net, options, progress, log);
    }
    const int64_t designed;
    std::string scrambled;
    Findings log;
};

TEST_F(ScrambledArterial, GetsAsGoodAsItWasDesignedInOneStep) {
    ASSERT_GT(Delay(), designed);
    Optimise(unwatched);
    const int64_t once = Delay();
    EXPECT_LE(once, designed);
    EXPECT_TRUE(net.mNetworkIsChanged);
    EXPECT_EQ(net.mNetOptimizationState, ioOff);

    net.undoMang.PerformUndo();
    EXPECT_EQ(Timings(), scrambled);
    EXPECT_FALSE(net.undoMang.CanUndo());
    net.undoMang.PerformRedo();
    EXPECT_EQ(Delay(), once);
    Optimise(unwatched);
    EXPECT_NEAR(double(Delay()), double(once), once / 100.0);
}

TEST_F(ScrambledArterial, KeepsLockedPlansAndOtherZones) {
    Plan(3).SetTimePlanData(1, itFixed);
    for (const int node : {1, 3, 4, 6}) net.NetNode(node)->mNodeZone = "West";
    Interruption beforeTheTips(150, Interruption::Cancel);
    Optimise(beforeTheTips, {.zone = "west", .leadLag = false});
    EXPECT_EQ(Plan(3).GetTimePlanOffset(), 810);
    EXPECT_EQ(Plan(8).GetTimePlanOffset(), 570);
    EXPECT_NE(Plan(4).GetTimePlanOffset(), 130);
}

TEST_F(ScrambledArterial, IsNoWorseAfterACancelAndUnchangedAfterAFailure) {
    const int64_t before = Delay();
    for (const int questions : {40, 150}) {
        Interruption failure(questions, Interruption::Fail);
        EXPECT_ANY_THROW(Optimise(failure, {.optimiseSplits = true}));
        EXPECT_EQ(Timings(), scrambled);
        EXPECT_EQ(Delay(), before);
        EXPECT_EQ(net.GetTimesIn(), 0);
        EXPECT_FALSE(net.mOptRun.InOffsetOpt);
    }
    for (const int questions : {1, 3, 4, 30}) {
        Interruption cancel(questions, Interruption::Cancel);
        Optimise(cancel, {});
        EXPECT_LE(Delay(), before) << questions;
    }
}

TEST(PhaseOrderTips, LeaveEveryTimingAsItWasEvenBesideAMaster) {
    OptimisedNetwork town(1, 2);
    town.ProtectLeftTurns();
    for (TSTimePlan* plan : PlansOf(town.net))
        for (int phase = 1; phase <= 8; ++phase) plan->GetPhaseObject(phase)->bSwappable = false;
    PlansOf(town.net).front()->SetTimePlanData(1, itMasterInt);
    PlansOf(town.net).back()->SetTimePlanData(450, itOffset);
    const std::string before = town.Timings();
    Findings log;
    bool told = false;
    OptimiseInOneStep(town.net, [&] {
        told = ImprovementOpt(town.net, unwatched, "%any%", PhaseOrderWas::Optimised, log);
    });
    ASSERT_TRUE(told);
    EXPECT_EQ(log.lines.front(), "Tip: Consider changing the phase order");
    EXPECT_EQ(town.Timings(), before);
    EXPECT_TRUE(PlansOf(town.net).front()->mFirstNodeIsMaster);
}

TEST(Clusters, AreCutOffByOneLinkAndMoveAsBlocks) {
    struct Count : IProgress {
        void SetLabel(int line, const std::string& text) override {
            if (line == 1) last = text;
        }
        std::string last;
    } progress;
    const auto optimise = [&](OptimisedNetwork& town) {
        OptimiseInOneStep(town.net, [&] {
            OffsetOptimiser optimiser(town.net, progress);
            ClusterOptimize(optimiser, 500, "%any%", 80);
        });
    };
    OptimisedNetwork row(1, 4), loop(2, 2);
    const std::vector<TSTimePlan*> plans = PlansOf(row.net);
    const auto apart = [&](size_t a, size_t b) {
        return (plans[b]->GetTimePlanOffset() - plans[a]->GetTimePlanOffset() + 900) % 900;
    };
    plans[2]->SetTimePlanData(300, itOffset);
    const int within = apart(0, 1), across = apart(1, 2);
    optimise(row);
    EXPECT_EQ(progress.last, "Clusters 1 of 2 analyzed.");
    EXPECT_EQ(apart(0, 1), within);
    EXPECT_NE(apart(1, 2), across);
    optimise(loop);
    EXPECT_EQ(progress.last, "Clusters 0 of 2 analyzed.");
}

TEST(Clusters, EndWhereTheirLeastDelayWasMeasuredWhenTheFirstRunsHalfTheCycle) {
    OptimisedNetwork town(1, 3);
    const std::vector<TSTimePlan*> plans = PlansOf(town.net);
    for (size_t i = 0; i < plans.size(); ++i)
        plans[i]->SetTimePlanData(i == 0 ? 900 : 1800, itCycle);
    plans[2]->SetTimePlanData(700, itOffset); // for the others to follow
    IProgress progress;
    OptimiseInOneStep(town.net, [&] {
        OffsetOptimiser(town.net, progress).OptimizeClusterOffsets({plans[0], plans[1]}, 40);
    });
    EXPECT_EQ(town.Delay(), progress.minDelay);
}

} // namespace

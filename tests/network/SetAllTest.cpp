#include "DetectorTemplates.h"
#include "EditorNetwork.h"
#include "NetworkGenerator.h"
#include "PonDetectTemplUnit.h"
#include "PonErrorCheckUnit.h"
#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Signals of eight phases: 12 s for left turns, 33 s for the others, in a cycle of 90 s.
struct Town : EditorNetwork {
    Town() {
        MakeGridNetwork(net, 1, 3);
        for (TCNode* node : net.Nodes())
            if (TSSignal* signal = AsSignal(node)) signals.push_back(signal);
    }
    TSTimePlan& Plan(size_t i) const { return *signals[i]->SPlan(); }
    std::vector<int> Splits(size_t i) const {
        std::vector<int> splits;
        for (int phase = 1; phase <= 4; ++phase)
            splits.push_back(Plan(i).GetPhaseObject(phase)->maxSplit);
        return splits;
    }
    std::vector<TSSignal*> signals;
};

struct Findings : TErrorCheckBase {
    void AddFinding(const std::string&, int id, int node, const std::string&) override {
        found.emplace_back(id, node);
    }
    std::vector<std::pair<int, int>> found;
};

} // namespace

TEST(SetAll, KeepsCoordinatedSignalsInTheirCycle) {
    Town town;
    const int offset = town.Plan(1).GetTimePlanOffset();
    const int clearance = town.Plan(0).GetPhaseObject(1)->PhaseYelPlusRedTime();
    town.Plan(2).SetTimePlanData(1, itFixed);
    // left turns need 15 s, which their neighbours give
    EXPECT_EQ(town.net.SetAllPhases(150 - clearance, itMinGreen, "%any%", {}), 2);
    for (const size_t i : {0, 1}) {
        EXPECT_EQ(town.Plan(i).mTimePlanCycle, 900);
        EXPECT_THAT(town.Splits(i), ElementsAre(150, 300, 150, 300));
    }
    EXPECT_EQ(town.Plan(1).GetTimePlanOffset(), offset);
    EXPECT_THAT(town.Splits(2), ElementsAre(120, 330, 120, 330));
    town.net.undoMang.PerformUndo();
    EXPECT_THAT(town.Splits(0), ElementsAre(120, 330, 120, 330));
}

TEST(SetAll, LeavesTheNextOffsetToTheUserWhereAllHadTheValue) {
    Town town;
    const int yellow = town.Plan(0).GetPhaseObject(1)->mPhaseYellowTime;
    EXPECT_EQ(town.net.SetAllPhases(yellow, ityellowTime, "%any%", {}), 0);
    town.signals[1]->SetNodeData(370, itOffset);
    EXPECT_EQ(town.Plan(1).GetTimePlanOffset(), 370);
}

// All buttons of the dialog make one step.
TEST(SetAll, KeepsOffsetsThroughTheWholeDialog) {
    Town town;
    TSTimePlan& plan = town.Plan(1);
    plan.SetTimePlanData(170, itOffset);
    const int start = plan.GetPhaseObject(2)->mPhaseOffset;
    {
        NetTrans dialog(town.net);
        town.net.SetAllPhases(60, itMinGreen, "%any%", {});
        town.net.SetAllInts(refYellow, itRefPos, "%any%"); // shows them otherwise, and moves nobody
        dialog.end();
    }
    EXPECT_EQ(plan.GetPhaseObject(2)->mPhaseOffset, start);

    const int toYellow = plan.GetTimePlanOffset();
    {
        NetTrans dialog(town.net);
        town.net.SetAllPhases(45, ityellowTime, "%any%", {});
        town.net.SetAllPhases(15, itAllRedTime, "%any%", {});
        dialog.end();
    }
    EXPECT_EQ(plan.GetTimePlanOffset(), toYellow);

    town.net.SetAllPhases(200, ityellowTime, "%any%", {});
    EXPECT_GT(plan.mTimePlanCycle, 900); // longer, since its splits are
    EXPECT_EQ(plan.GetTimePlanOffset(), toYellow);
}

TEST(SetAll, TellsWhereTheMinimumsDontFit) {
    Town town;
    town.Plan(0).GetPhaseObject(2)->SetPhaseData(500, itMinSplit);
    town.host.log.clear();
    town.net.SetAllPhases(240, itMinSplit, "%any%", soOdd); // 24 + 50 + 24 + 20
    EXPECT_EQ(town.Plan(1).mTimePlanCycle, 900);
    EXPECT_GT(town.Plan(0).mTimePlanCycle, 900);
    const int node = town.signals[0]->mNodeId;
    EXPECT_THAT(town.host.log, Contains(HasSubstr("#" + std::to_string(node) + ": ")));
    EXPECT_THAT(town.host.log,
                Not(Contains(HasSubstr("#" + std::to_string(town.signals[1]->mNodeId)))));

    // Whoever lengthens a single one is told by the error check.
    Findings findings;
    TPontaraErrorCheck check(findings);
    for (const TSSignal* signal : town.signals)
        check.CheckPontaraNodeForErrors(chPontara, eoTiming, town.net, signal->mNodeId, 0, "%any%");
    EXPECT_THAT(findings.found, Contains(std::pair(113, node)));
    EXPECT_THAT(findings.found, Not(Contains(std::pair(113, town.signals[1]->mNodeId))));

    // A cycle that is asked for is given.
    town.host.log.clear();
    town.net.SetAllInts(900, itCycle, "%any%");
    EXPECT_EQ(town.Plan(0).mTimePlanCycle, 900);
    EXPECT_THAT(town.host.log, ElementsAre(HasSubstr("splits are shorter")));

    // It grows only with its splits.
    town.host.log.clear();
    EXPECT_EQ(town.net.SetAllPhases(25, itMaxExt10, "%any%", {}), 3);
    EXPECT_EQ(town.Plan(0).mTimePlanCycle, 900);
    EXPECT_THAT(town.host.log, IsEmpty());
}

TEST(SetAll, GivesControlTypesToSignalsOnly) {
    Town town;
    const int stop = town.signals[0]->mNodeId, signal = town.signals[1]->mNodeId;
    town.net.ChangeNodeControlType(stop, UNSIGNALLED_CONTROLLER_TYPE);
    town.net.SetAllInts(PRETIMED_CONTROLLER_TYPE, itControlType, "%any%");
    EXPECT_TRUE(town.net.NetNode(stop)->IsUnsig());
    EXPECT_EQ(town.net.NetNode(signal)->GetControlType(), PRETIMED_CONTROLLER_TYPE);
}

TEST(SetAll, DetectorsOfAllSignalsAreOneStep) {
    Town town;
    town.net.undoMang.Clear();
    const auto detectors = [&] {
        std::vector<int> counts;
        for (const TSSignal* signal : town.signals)
            ForEachLaneGroup(
                *signal, [&](const TSLaneGroup& group) { counts.push_back(group.mDetectsNumber); });
        return counts;
    };
    const std::vector<int> before = detectors();
    for (const auto& layout : town.net.detectTemplates) layout->SetnumDetects(4);
    UpdateDetectorsFromTemplate(town.net, "");
    EXPECT_THAT(detectors(), testing::Each(4));
    town.net.undoMang.PerformUndo();
    EXPECT_EQ(detectors(), before);
    EXPECT_FALSE(town.net.undoMang.CanUndo());
}

#include "EditorNetwork.h"
#include "MainStreet.h"
#include "PonErrorCheckUnit.h"
#include "PonTimePlansUnit.h"
#include "TestFolders.h"
#include <functional>
#include <gmock/gmock.h>
#include <set>

namespace {

struct Findings : TErrorCheckBase {
    void AddFinding(const std::string&, int id, int node, const std::string& text) override {
        ids.insert(id);
        lines.push_back(std::to_string(node) + " " + text);
    }
    std::set<int> ids;
    std::vector<std::string> lines;
};

struct Town {
    Town() {
        NetworkBuilder town(editor.net);
        LayMainStreet(town);
        town.Leg(1, "EB", {1, 40}, {2, 560}, {0, 40, true});
        town.Leg(1, "WB", {1, 40}, {2, 500}, {0, 40, true});
        for (const char* leg : {"NB", "SB"})
            town.Leg(1, leg, {0, 30, true}, {1, 110}, {0, 30, true});
        town.Leg(2, "EB", {0, 0}, {2, 600}, {0, 25, true});
        town.Leg(2, "WB", {0, 30, true}, {2, 545}, {0, 0});
        town.Leg(2, "NB", {1, 40}, {0, 0}, {0, 35, true});
        for (const char* leg : {"EB", "WB"}) town.Control(2, leg, UNSIGNAL_FREE);
        town.Control(2, "NB", UNSIGNAL_STOP);
        town.Bays(1, "EB", 150, 0);
        town.Bays(1, "WB", 150, 0);
        town.Timing(1, PRETIMED_CONTROLLER_TYPE, 0, {{2, 45}, {4, 35}, {6, 45}, {8, 35}});
        editor.net.RecalculateNetwork(true);
    }
    TCApproach& Leg(int node, const char* name) {
        return *editor.net.GetApprch(node, NetworkBuilder::Slot(name));
    }
    TCPhase& Phase(int number) { return *editor.net.NetNode(1)->Plan()->GetCPhaseObject(number); }
    std::set<int> Check(eChkType kind = chPontara,
                        sErrorOptions options = {eoTiming, eoVolume, eoCapacity}) {
        Findings findings;
        TPontaraErrorCheck check(findings);
        for (const int node : {1, 2})
            check.CheckPontaraNodeForErrors(kind, options, editor.net, node, 0, "%any%");
        return findings.ids;
    }
    EditorNetwork editor;
};

TEST(ErrorCheck, FindsWhatIsWrongWithEachPart) {
    const std::set<int> before = Town().Check();
    const struct {
        int message;
        std::function<void(Town&)> spoil;
    } cases[] = {
        {205,
         [](Town& t) {
             t.Leg(2, "EB").lngrps[LN_THRU]->mLaneGroupVolume =
                 t.Leg(2, "EB").lngrps[LN_RIGHT_TURN]->mLaneGroupVolume = 0;
         }},
        {100,
         [](Town& t) {
             t.Leg(2, "EB").lngrps[LN_THRU]->mLaneGroupVolume = 900;
         }}, // 640 of 925 are sent
        {101, [](Town& t) { t.Leg(2, "EB").lngrps[LN_THRU]->mLaneGroupVolume = 200; }},
        {102, [](Town& t) { t.Leg(1, "EB").lngrps[LN_RIGHT_TURN]->mIsSharedBySettings = 0; }},
        {207, [](Town& t) { t.Leg(1, "EB").mStorageLength[0] = 901; }},
        {220, [](Town& t) { t.Leg(1, "EB").lngrps[LN_THRU]->mTrailingDetectorPosition = 400; }},
        {240, [](Town& t) { t.Phase(2).minSplit = 451; }},
        {243, [](Town& t) { t.Phase(2).mPhaseYellowTime = 450; }},
        {128, [](Town& t) { t.Phase(4).mPhaseAllRedtime = 4; }},
        {248, // by the all-red alone
         [](Town& t) {
             TCPhase& phase = t.Phase(4);
             phase.mIsPedestrianPhase = 1;
             phase.minSplit = static_cast<int16_t>(phase.mWalkTime + phase.mFlashDontWalkTime +
                                                   phase.mPhaseYellowTime);
         }},
        {126, [](Town& t) { t.Phase(4).mMinimumGap10 = t.Phase(4).mVehicleExtension10 + 1; }},
        {254, // with the other street
         [](Town& t) {
             TCLaneGroup& through = *t.Leg(1, "EB").lngrps[LN_THRU];
             through.mControlPhaseIds = t.Leg(1, "NB").lngrps[LN_THRU]->mControlPhaseIds;
         }},
        {250, [](Town& t) { t.editor.net.NetNode(1)->Plan()->mRingsRefPhaseIds = {}; }},
        {252,
         [](Town& t) {
             t.editor.net.NetNode(1)->Plan()->mRingsRefPhaseIds[1] = 2;
             t.editor.net.NetNode(1)->Plan()->mRingsRefPhaseIds[2] = 8;
         }},
    };
    for (const auto& c : cases) {
        Town town;
        c.spoil(town);
        EXPECT_FALSE(before.contains(c.message)) << c.message;
        EXPECT_TRUE(town.Check().contains(c.message)) << c.message;
    }
}

// Users look for faults, and would no longer find them among these.
TEST(ErrorCheck, SaysNothingOfWhatIsUsual) {
    const struct {
        int message;
        std::function<void(Town&)> change;
    } cases[] = {
        {102, // uses the lane of the left turns
         [](Town& t) { t.Leg(1, "EB").lngrps[LN_U_TURN]->mLaneGroupVolume = 5; }},
        {251, // as at every T-intersection
         [](Town& t) { t.editor.net.NetNode(1)->Plan()->mRingsRefPhaseIds[2] = 5; }},
    };
    for (const auto& c : cases) {
        Town town;
        c.change(town);
        EXPECT_FALSE(town.Check().contains(c.message)) << c.message;
    }
    Town town;
    town.editor.net.NetNode(1)->Plan()->mRingsRefPhaseIds = {{5, 0, 0, 0}};
    EXPECT_TRUE(town.Check().contains(251));
}

TEST(ErrorCheck, SignsThatTheExportCannotCarry) {
    Town town;
    EXPECT_THAT(town.Check(chHCS, {}), testing::IsEmpty());
    town.Leg(2, "NB").mApproachUnsigType = UNSIGNAL_FREE;
    EXPECT_THAT(town.Check(chHCS, {}), testing::ElementsAre(301));
    town.Leg(2, "NB").mApproachUnsigType = town.Leg(2, "EB").mApproachUnsigType = UNSIGNAL_STOP;
    EXPECT_THAT(town.Check(chHCS, {}), testing::ElementsAre(302));
    town.Leg(2, "WB").mApproachUnsigType = UNSIGNAL_YIELD;
    town.Leg(2, "WB").lngrps[LN_THRU]->mLaneGroupLanesNumber = 3;
    EXPECT_THAT(town.Check(chHCS, {}), testing::ElementsAre(304));
}

TEST(ErrorCheck, SaysWhenThereIsNothing) {
    EditorNetwork empty;
    Findings findings;
    TPontaraErrorCheck(findings).CheckPontaraForErrors(empty.net, 0, "%any%");
    EXPECT_THAT(findings.lines, testing::ElementsAre("0 No errors"));
}

} // namespace

TEST(ErrorCheck, FindsNothingInTheSamples) {
    for (const char* name : {"Harbor Boulevard.pon", "Downtown.pon"}) {
        EditorNetwork editor;
        ASSERT_EQ(editor.net.OpenFile(SampleFile(name), true), TSNetwork::OpenResult::Opened);
        Findings findings;
        TPontaraErrorCheck(findings).CheckPontaraForErrors(editor.net, 0, "%any%");
        EXPECT_EQ(findings.lines, std::vector<std::string>{"0 No errors"}) << name;
    }
}

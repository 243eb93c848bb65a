#include "DataExchange.h"
#include "DataFileEditor.h"
#include "NetworkBuilder.h"
#include "NetworkGenerator.h"
#include "PhaseLists.h"
#include "PonApproachIds.h"
#include "PonTimePlansUnit.h"
#include "SpreadsheetCells.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include "TextsInQuotes.h"
#include <csignal>
#include <gmock/gmock.h>
#include <regex>
#include <sstream>
#include <sys/resource.h>

namespace {

using testing::Contains;
using testing::HasSubstr;

// Everything that a user sees of the network, a line for each node, leg, movement, plan and phase.
std::vector<std::string> Contents(TSNetwork& net) {
    std::vector<std::string> lines;
    const auto add = [&lines](const auto&... values) {
        std::ostringstream line;
        ((line << values << ' '), ...);
        lines.push_back(line.str());
    };
    const auto ids = [](const SIM_PhaseIdsBlock& block) {
        return PhaseListToStr(block.ids.items, "+");
    };
    net.CalcNetMOEs(0);
    for (int id = 1; id <= net.mMaxNodeId; ++id) {
        TCNode* node = net.NetNode(id);
        if (!node) continue;
        add("node", id, node->objectType(), node->GetControlType(), node->mCNodePoint.x,
            node->mCNodePoint.y, node->description);
        ForEachApproach(*node, [&](TSApproach& a) {
            add(id, a.mApproachId, a.mAppSourceNodeId, a.mReverseApproachId, a.mApproachName,
                a.mApproachSpeed, a.mGrade, OverridableRaw(a.mInputApproachLinkDistance),
                OverridableRaw(a.FTravelTime), +a.mApproachIsCurved, a.mBezierPoint1.x,
                a.mBezierPoint2.y, a.mStorageLength[0], OverridableValue(a.mFStorageLanes[0]),
                +a.mApproachUnsigType, node->GetLinkMainLanesNumber(a.mApproachId, false));
            ForEachLaneGroup(a, [&](TSLaneGroup& g) {
                DelayInfo delay;
                if (node->IsSignal()) g.CalcLGDelays(delay);
                add(id, MovementName(a.mApproachId, g.mLaneGroupDirection), g.mLaneGroupLanesNumber,
                    +g.mIsSharedBySettings, g.mLaneGroupVolume, g.mPeakHourFactor, g.mHeavyVehicles,
                    g.mLGTotalVolume, ids(g.ProtPhases()), ids(g.PermPhases()),
                    ids(g.mExtendPhaseIdsBlock), g.GetSatFlowRateProt(), g.GetSatFlowRatePerm(),
                    g.mDetectsNumber, g.mLaneGroupDetects[1].mDetectorPosition,
                    g.mLeadingDetectorPositionPlusSize, delay.mTotalDelay, delay.x);
            });
        });
        const TSTimePlan* plan = node->IsSignal() ? AsSignal(node)->SPlan() : nullptr;
        if (!plan || plan->mTimePlanNodesIds[1] != id) continue;
        add("plan", id, plan->mTimePlanCycle, plan->GetTimePlanOffset(), +plan->RefPos,
            plan->mTimePlanNodeNumber, +plan->mTimePlanIsLocked, +plan->SequencePlan,
            plan->mTimePlanMainStreetOrientation);
        for (int phase = 1; phase <= kMaxPhaseId; ++phase)
            if (const TSPhase* p = plan->GetPhaseObject(phase))
                add(id, phase, plan->mTimePlanBarriers[phase], plan->mTimePlanRings[phase],
                    plan->mTimePlanPhasePosn[phase], p->maxSplit, p->minSplit, p->mPhaseMinGreen,
                    p->mPhaseOffset, p->mPhaseYellowTime, +p->mPhaseRecall, +p->mIsPedestrianPhase,
                    p->mWalkTime, plan->bIsRefPhase[phase], p->GetActGreen(3));
    }
    return lines;
}

void ExpectSame(const std::vector<std::string>& present, const std::vector<std::string>& former) {
    ASSERT_EQ(present.size(), former.size());
    for (std::size_t i = 0; i < present.size(); ++i) EXPECT_EQ(present[i], former[i]);
}

// Saves, opens, and saves what was opened once more.
void ExpectSurvives(TSNetwork& net) {
    const TemporaryFolder folder;
    // the network's own file still is the old one
    EXPECT_FALSE(net.SaveFileEx(folder / "first.csv", false));
    DataFileEditor other;
    ASSERT_EQ(other.net.OpenFile(folder / "first.csv"), TSNetwork::OpenResult::Opened);
    EXPECT_FALSE(other.net.mNetworkIsChanged);
    EXPECT_EQ(other.net.mIsMetric, net.mIsMetric);
    ExpectSame(Contents(other.net), Contents(net));
    other.net.SaveFileEx(folder / "second.csv", false);
    EXPECT_TRUE(FileContent(folder / "first.csv") == FileContent(folder / "second.csv"));
}

TEST(CombinedFile, HoldsTheSampleNetworks) {
    for (const char* name : {"Downtown.pon", "Harbor Boulevard.pon"})
        for (const bool metric : {false, true}) {
            SCOPED_TRACE(std::string(name) + (metric ? " in metres" : ""));
            DataFileEditor editor;
            ASSERT_EQ(editor.net.OpenFile(SampleFile(name), true), TSNetwork::OpenResult::Opened);
            editor.net.convertUnits(metric);
            ExpectSurvives(editor.net);
        }
}

// Two signals on one controller with rings of its own, among legs and texts that a spreadsheet
// would trip over.
TEST(CombinedFile, HoldsWhatIsUnusual) {
    DataFileEditor editor;
    TSNetwork& net = editor.net;
    NetTrans trans(net, false);
    NetworkBuilder town(net);
    town.External(1, -1000, 0);
    town.Signal(3, 0, 0);
    town.Signal(7, 600, 0);
    town.External(8, 1600, 0);
    town.External(13, 0, 700);
    town.External(14, -500, -600);
    town.External(17, 600, 700);
    town.Street("Main Street", 35, {1, 3, 7, 8});
    town.Street("Hill Road", 30, {13, 3, 14});
    town.Street("Ramp", 30, {17, 7});
    town.Connect();
    for (const int id : {3, 7}) {
        town.Leg(id, "EB", {1, 90}, {2, 700}, {0, 60, true});
        town.Leg(id, "WB", {1, 80}, {2, 650}, {0, 50, true});
        town.Leg(id, "SB", {1, 120}, {1, 0}, {1, 70});
    }
    town.Timing(3, ACT_COORDINATED_CONTROLLER_TYPE, 12,
                {{1, 12}, {2, 40}, {4, 20}, {5, 12}, {6, 40}, {8, 20}});
    trans.end();

    auto& plan = static_cast<TSTimePlan&>(*net.NetNode(3)->Plan());
    plan.Adopt(7);
    NetTrans edit(net, false);
    plan.mTimePlaneBarRingPosPhases[2][3][1] = 17; // a ring that no other controller has
    plan.SequencePlan = sSequencePlan(spNonStandard).ToBits();
    plan.UpdRingBarrs();
    SIM_PhaseIdsBlock ramp{}, none{};
    ramp[0] = 17;
    net.NetNode(7)->GetLG(8, LN_LEFT_TURN)->SetPhases(ramp, none, false);
    plan.SetRefPhases(std::array{4, 8, 17});
    plan.SetPhaseControls(true);
    plan.AddToTimePlanChanges(dirStartsCycle);
    auto* main = SApproach(*net.NetNode(7), 6);
    main->SetData(1000, itDistance); // before the road is bent: just what it would be by itself
    main->mInputApproachLinkDistance = MakeOverridden(1000);
    main->SetCurvePoint({1200, 300, 0}, false);
    main->mApproachName = "Oak, \"Old\" Road";
    net.NetNode(3)->description = "One\r\n2,3,4\r\nCounted by \"us\"";
    edit.end();
    plan.mTimePlanIsLocked = true;
    ASSERT_TRUE(plan.GetPhaseObject(17));

    const TemporaryFolder folder;
    net.SaveFileEx(folder / "first.csv", false);
    main->mApproachName = "Oak. .Old. Road";
    net.NetNode(3)->description = "One\r\n2.3.4\r\nCounted by .us.";
    ExpectSurvives(net);
}

// The other signal brings a phase that nobody had to recall there.
TEST(CombinedFile, HoldsAPretimedControllerThatTookOverAnActuatedSignal) {
    DataFileEditor editor;
    TSNetwork& net = editor.net;
    MakeGridNetwork(net, 1, 2);
    constexpr int kPretimed = 4, kActuated = 5;
    const auto plan = [&](int node) -> TSTimePlan& {
        return static_cast<TSTimePlan&>(*net.NetNode(node)->Plan());
    };
    for (const int leg : {2, 4, 6, 8})
        AsSignal(net.NetNode(kPretimed))->SetLaneGroupTurnType(leg, LN_LEFT_TURN, "Perm");
    plan(kPretimed).SetTimePlanData(PRETIMED_CONTROLLER_TYPE, itControlType);
    plan(kActuated).SetTimePlanData(ACTUATED_CONTROLLER_TYPE, itControlType);
    ASSERT_FALSE(plan(kPretimed).GetPhaseObject(1));
    plan(kPretimed).Adopt(kActuated);
    ASSERT_TRUE(plan(kPretimed).GetPhaseObject(1));
    EXPECT_EQ(plan(kPretimed).GetPhaseObject(1)->mPhaseRecall, MAX_RECALL);
    ExpectSurvives(net);
}

// As somebody might write it by hand: no carriage returns, columns left out and made up, lines that
// say nothing.
constexpr const char* kByHand = R"([Nodes],,,
INTID,X,TYPE,Y,Owner
1,0,0,0,City
2,800,0,0,"City, of course"
3,1600,3,0,County
10,-800,1,0
11,0,1,600
12,800,1,600
13,1600,1,600
20,2400,1,0
,5,5,5

[Links]
RECORDNAME,INTID,SB,EB,WB
Up ID,1,11,10,2
Up ID,2,12,1,3
Up ID,3,13,2,20
Up ID,20,,3,999
Name,1,Elm Street,Main Street,Main Street
Speed,1,25,40,40
Distance,1,,*820,

[Lanes]
RECORDNAME,INTID,SBL,SBR,EBL,EBT,WBT,WBR
Lanes,1,1,1,1,2,2,0
Shared,1,,,,,2,
Volume,1,100,50,30,600,500,40
Volume,,1,1,1,1,1,1
Volume,70000,1,1,1,1,1,1
Volume,3,0,25,35,99999999999,450,
PHF,1,,,,0.8,,
Peds,1,0,0,0,99999,7,0
SatFlow,1,,,,*3400,3400,
Phase1,1,4,4,5,2,6,
SignControl,3,1,,0,0,0,

[Timeplans]
RECORDNAME,INTID,DATA
Control Type,1,0
Reference Phase,1,206
Offset,1,10.0

[Phases]
RECORDNAME,INTID,D2,D4,D5,D6
MaxGreen,1,36,16,8,24
)";

TEST(CombinedFile, IsReadAsOthersWriteIt) {
    const TemporaryFolder folder;
    PutFile(folder / "hand.csv", kByHand);
    DataFileEditor editor;
    TSNetwork& net = editor.net;
    editor.host.log.clear();
    ASSERT_EQ(net.OpenFile(folder / "hand.csv"), TSNetwork::OpenResult::Opened);
    EXPECT_EQ(net.mKTDFVersion, 7);
    EXPECT_EQ(net.NetworkFileName, folder / "hand.csv");
    EXPECT_TRUE(net.SDWIsLocked());
    EXPECT_FALSE(net.undoMang.CanUndo());

    ASSERT_TRUE(net.NetNode(1) && net.NetNode(2) && net.NetNode(3));
    EXPECT_TRUE(net.NetNode(1)->IsSignal() && net.NetNode(2)->IsSignal());
    EXPECT_EQ(net.GetNodeControlType(3), UNSIGNALLED_CONTROLLER_TYPE);
    const TCApproach& east = *net.GetApprch(1, 4);
    EXPECT_EQ(east.mAppSourceNodeId, 10);
    EXPECT_EQ(east.mApproachName, "Main Street");
    EXPECT_EQ(east.mApproachSpeed, 40);
    EXPECT_EQ(east.InputApproachLinkDistance(), 820);
    const TCLaneGroup& through = *east.GetLaneGroup(LN_THRU);
    EXPECT_EQ(through.mLaneGroupLanesNumber, 2);
    EXPECT_EQ(through.mLaneGroupVolume, 600);
    EXPECT_EQ(through.mPeakHourFactor, 80);
    EXPECT_EQ(net.GetApprch(1, 6)->GetLaneGroup(LN_THRU)->mPeakHourFactor,
              net.mDefaultPeakHourFactor);
    EXPECT_EQ(through.GetSatFlowRateProt(), 3400);
    EXPECT_TRUE(net.NetNode(1)->GetLG(6, LN_RIGHT_TURN)->mIsSharedBySettings);
    EXPECT_EQ(net.NetNode(1)->GetLG(6, LN_THRU)->mLaneGroupConflictPeds, 7);
    EXPECT_EQ(net.GetApprch(3, 8)->mApproachUnsigType, UNSIGNAL_STOP);
    EXPECT_EQ(net.GetApprch(3, 4)->mApproachUnsigType, UNSIGNAL_FREE);
    EXPECT_EQ(net.NetNode(3)->GetLG(4, LN_THRU)->mLaneGroupVolume, 32000);

    // Greens of 36 and 16 s with 4 s each behind them; phases 5 and 6 fill the 40 s of phase 2.
    const auto& plan = static_cast<TSTimePlan&>(*net.NetNode(1)->Plan());
    EXPECT_EQ(plan.mTimePlanCycle, 600);
    EXPECT_EQ(plan.GetPhaseObject(5)->maxSplit, 120);
    EXPECT_EQ(plan.GetPhaseObject(6)->maxSplit, 280);
    EXPECT_EQ(plan.GetTimePlanOffset(), 100);
    EXPECT_EQ(plan.mDesiredOffset, -1); // later edits of the offset count

    const std::string log = testing::PrintToString(editor.host.log);
    EXPECT_EQ(
        std::count(editor.host.log.begin(), editor.host.log.end(), "Data: IntID not specified"), 2);
    for (const char* line : {"[Lanes] Node #70000", "Line 32 holds a value"})
        EXPECT_THAT(log, HasSubstr(line));
}

// Each number of the file with a decimal comma, and another separator.
std::string InOtherRegion(const std::string& file, char separator) {
    std::stringstream lines(file);
    std::string saved;
    for (std::string line; std::getline(lines, line); saved += "\r\n") {
        bool first = true;
        for (std::string cell : CellsOf(Trim(line), ',')) {
            if (cell.find_first_not_of("*-.0123456789") == std::string::npos)
                std::ranges::replace(cell, '.', ',');
            const char reserved[] = {separator, '\0'};
            if (!std::exchange(first, false)) saved += separator;
            saved += QuotedIfItHolds(cell, reserved);
        }
    }
    return saved;
}

TEST(CombinedFile, IsReadAsSpreadsheetsOfEveryRegionSaveIt) {
    const TemporaryFolder folder;
    DataFileEditor editor;
    ASSERT_EQ(editor.net.OpenFile(SampleFile("Downtown.pon"), true), TSNetwork::OpenResult::Opened);
    editor.net.convertUnits(true);
    editor.net.SaveFileEx(folder / "own.csv", false);
    const std::string own = FileContent(folder / "own.csv");
    for (const std::string& saved : {InOtherRegion(own, ','), InOtherRegion(own, ';'),
                                     InOtherRegion(own, '\t'), WithTextsInQuotes(own)}) {
        PutFile(folder / "saved.csv", saved);
        DataFileEditor other;
        ASSERT_EQ(other.net.OpenFile(folder / "saved.csv"), TSNetwork::OpenResult::Opened);
        other.net.SaveFileEx(folder / "again.csv", false);
        EXPECT_TRUE(FileContent(folder / "again.csv") == own) << saved.substr(0, 99);
    }
}

std::string Bytes(TSNetwork& net) {
    const TemporaryFolder folder;
    net.SaveFile(folder / "net.pon", TCNetwork::SaveMode::Copy);
    return FileContent(folder / "net.pon");
}

TEST(CombinedFile, MergesOnlyWhatItHolds) {
    const TemporaryFolder folder;
    PutFile(folder / "counts.csv", "[Nodes]\r\nINTID,TYPE,X,Y\r\n1,0,9999,9999\r\n999,0,0,0\r\n\r\n"
                                   "Lane Group Data\r\nRECORDNAME,INTID,EBT,WBL,WBT,SBL,SBR\r\n"
                                   "Volume,1,777,,88,,\r\nVolume,999,5,5,5,5,5\r\n");
    DataFileEditor editor;
    ASSERT_EQ(editor.net.OpenFile(SampleFile("Harbor Boulevard.pon"), true),
              TSNetwork::OpenResult::Opened);
    const auto before = Contents(editor.net);
    const std::string bytes = Bytes(editor.net);
    const int uncounted = editor.net.NetNode(1)->GetLG(8, LN_LEFT_TURN)->mLaneGroupVolume;
    ASSERT_GT(uncounted, 0);
    ASSERT_TRUE(editor.net.MergeDataFile(folder / "counts.csv"));
    EXPECT_TRUE(editor.net.mNetworkIsChanged);
    EXPECT_EQ(editor.net.NetNode(1)->GetLG(4, LN_THRU)->mLaneGroupVolume, 777);
    EXPECT_EQ(editor.net.NetNode(1)->GetLG(6, LN_LEFT_TURN)->mLaneGroupVolume, 0);
    EXPECT_EQ(editor.net.NetNode(1)->GetLG(8, LN_LEFT_TURN)->mLaneGroupVolume, uncounted);
    EXPECT_FALSE(editor.net.NetNode(999));
    editor.net.undoMang.PerformUndo();
    EXPECT_FALSE(editor.net.undoMang.CanUndo());
    EXPECT_TRUE(Bytes(editor.net) == bytes);

    // The median at the street's other end follows the lanes, and back.
    PutFile(folder / "lanes.csv", "[Links]\nRECORDNAME,INTID,NB\nName,111,Station "
                                  "Road\n\n[Lanes]\nRECORDNAME,INTID,SBL\nLanes,1,3\n");
    ASSERT_TRUE(editor.net.MergeDataFile(folder / "lanes.csv"));
    EXPECT_EQ(OverridableValue(editor.net.GetApprch(111, 2)->FMedianWidth), 36);
    editor.net.undoMang.PerformUndo();
    EXPECT_TRUE(Bytes(editor.net) == bytes);
    ExpectSame(Contents(editor.net), before);

    // A curve that only one end of a straight street names reaches the other one as well.
    const TCApproach& link = *editor.net.GetApprch(111, 2);
    ASSERT_FALSE(link.mApproachIsCurved);
    const PointInfo far = editor.net.NetNode(link.mAppSourceNodeId)->mCNodePoint,
                    near = editor.net.NetNode(111)->mCNodePoint;
    PutFile(folder / "curve.csv", "[Links]\nRECORDNAME,INTID,NB\nCurve Pt X,111," +
                                      std::to_string(near.x + 50) + "\nCurve Pt Y,111," +
                                      std::to_string(near.y - 90) + "\n");
    ASSERT_TRUE(editor.net.MergeDataFile(folder / "curve.csv"));
    EXPECT_EQ(link.mBezierPoint1.x, near.x + 50);
    EXPECT_EQ(link.mBezierPoint2.y, (2 * far.y + near.y) / 3);
    editor.net.undoMang.PerformUndo();
    EXPECT_TRUE(Bytes(editor.net) == bytes);

    // What takes the network's own data in again changes nothing.
    editor.net.SaveFileEx(folder / "same.csv", false);
    ASSERT_TRUE(editor.net.MergeDataFile(folder / "same.csv"));
    ExpectSame(Contents(editor.net), before);
}

TEST(CombinedFile, AMergedNumberOfLanesIsTypedOnlyWithItsMark) {
    const TemporaryFolder folder;
    DataFileEditor editor;
    ASSERT_EQ(editor.net.OpenFile(SampleFile("Harbor Boulevard.pon"), true),
              TSNetwork::OpenResult::Opened);
    const auto lanes = [&] { return editor.net.NetNode(111)->GetLinkMainLanesNumber(2, false); };
    const int computed = lanes();
    for (const auto& [merged, expected] : {std::pair{"*5", 5}, {"2", computed}}) {
        PutFile(folder / "lanes.csv",
                std::string("[Links]\nRECORDNAME,INTID,NB\nLanes,111,") + merged + "\n");
        ASSERT_TRUE(editor.net.MergeDataFile(folder / "lanes.csv"));
        EXPECT_EQ(lanes(), expected);
    }
}

TEST(CombinedFile, APartOfItChangesNoMoreThanItSays) {
    const TemporaryFolder folder;
    DataFileEditor editor;
    ASSERT_EQ(editor.net.OpenFile(SampleFile("Harbor Boulevard.pon"), true),
              TSNetwork::OpenResult::Opened);
    TCNode& node = *editor.net.NetNode(1);
    for (const int leg : {2, 4, 6, 8}) // here nobody shares a lane
        for (const int turn : {LN_LEFT_TURN, LN_RIGHT_TURN})
            node.GetLG(leg, turn)->SetData(0, IT_SHARED);
    const auto before = Contents(editor.net);
    editor.net.SaveFileEx(folder / "whole.csv", false);
    const std::string whole = FileContent(folder / "whole.csv");
    for (const auto& records : {std::set<std::string>{"Up Node", "Dest Node", "Volume"},
                                {"Lanes", "Shared"},
                                {"Dest Node", "Shared"}}) {
        std::istringstream lines(whole.substr(whole.find("[Lanes]")));
        std::string part;
        for (std::string line; std::getline(lines, line);)
            if (const std::string name = line.substr(0, line.find(','));
                records.contains(name) || name == "RECORDNAME" || name.starts_with("["))
                part += line + "\n";
        if (records.contains("Dest Node") && records.contains("Shared")) {
            // Earlier versions wrote no 0, and no line where nobody shares.
            part = std::regex_replace(part, std::regex(",0(?=,)"), ",");
            part = std::regex_replace(part, std::regex("Shared,1,+\\s*\n"), "");
        }
        PutFile(folder / "part.csv", part);
        if (records.contains("Shared")) node.GetLG(4, LN_LEFT_TURN)->SetData(1, IT_SHARED);
        ASSERT_TRUE(editor.net.MergeDataFile(folder / "part.csv"));
        ExpectSame(Contents(editor.net), before);
        DataExchange(editor.net, 0, "%any%").ReadLanes(folder / "part.csv");
        ExpectSame(Contents(editor.net), before);
    }
}

TEST(CombinedFile, MergesNoLengthsOfOtherUnits) {
    const TemporaryFolder folder;
    DataFileEditor editor;
    ASSERT_EQ(editor.net.OpenFile(SampleFile("Harbor Boulevard.pon"), true),
              TSNetwork::OpenResult::Opened);
    editor.net.SaveFileEx(folder / "feet.csv", false);
    editor.net.convertUnits(true);
    editor.net.SaveFileEx(folder / "metres.csv", false);
    const std::string before = Bytes(editor.net);
    EXPECT_FALSE(editor.net.MergeDataFile(folder / "feet.csv"));
    EXPECT_THAT(editor.host.log, Contains("Merge File: Both files must use same units."));
    EXPECT_TRUE(Bytes(editor.net) == before);
    EXPECT_TRUE(editor.net.MergeDataFile(folder / "metres.csv"));
}

// Its splits make up the cycle in that sequence only.
TEST(CombinedFile, KeepsTheSequenceThatItHolds) {
    const TemporaryFolder folder;
    DataFileEditor editor;
    for (const auto& [x, y] : {std::pair{0, 1000}, {940, 340}, {940, -340}, {-1000, 0}}) {
        LineInfo line;
        line.p2 = {x, y, 0};
        editor.net.AddLine(line, false);
    }
    editor.net.SetAllLnGrps(120, itVolume, "%any%", {});
    const int id = editor.net.NodeInPoint({0, 0, 0});
    const auto plan = [id](TSNetwork& net) { return AsSignal(net.NetNode(id))->SPlan(); };
    const int decided = plan(editor.net)->mTimePlanCycle;
    NetTrans trans(editor.net);
    constexpr bool sideBySide[3]{};
    plan(editor.net)->setPhaseSeq(sideBySide, true);
    plan(editor.net)->AddToTimePlanChanges(dirTiming);
    trans.end();
    const int stored = plan(editor.net)->mTimePlanCycle;
    ASSERT_LT(stored, decided);
    editor.net.SaveFileEx(folder / "former.csv", false);

    DataFileEditor opened;
    ASSERT_EQ(opened.net.OpenFile(folder / "former.csv"), TSNetwork::OpenResult::Opened);
    EXPECT_EQ(plan(opened.net)->mTimePlanCycle, stored);
    opened.net.SetAllLnGrps(130, itVolume, "%any%", {});
    EXPECT_EQ(plan(opened.net)->mTimePlanCycle, stored);
    ASSERT_TRUE(editor.net.MergeDataFile(folder / "former.csv"));
    EXPECT_EQ(plan(editor.net)->mTimePlanCycle, stored);
}
struct FailingHost : DataFileHost {
    void Log(const std::string& category, const std::string& text) override {
        if (text == "IntID not specified") throw std::runtime_error("no memory");
        DataFileHost::Log(category, text);
    }
};

TEST(CombinedFile, AFailedReadChangesNothing) {
    const TemporaryFolder folder;
    PutFile(folder / "hand.csv", kByHand);
    PutFile(folder / "list.csv", "Name,Address\r\nSmith,Main Street\r\n");
    FailingHost host;
    TSNetwork net(host);
    host.loaded = &net;
    net.ClearUpdate();
    ASSERT_EQ(net.OpenFile(SampleFile("Harbor Boulevard.pon"), true),
              TSNetwork::OpenResult::Opened);
    const auto before = Contents(net);
    PutFile(folder / "bars.csv", "[Nodes]\r\nNode Information\r\nINTID|TYPE|X|Y\r\n1|0|9|9\r\n");
    PutFile(folder / "degrees.csv", "[Nodes]\r\nNode Information\r\nINTID,TYPE,X,Y\r\n"
                                    "1,0,-71.0589,42.3601\r\n2,0,-71.0423,42.3655\r\n");
    for (const char* name : {"bars.csv", "degrees.csv"})
        EXPECT_EQ(net.OpenFile(folder / name), TSNetwork::OpenResult::Refused);
    for (const char* name : {"hand.csv", "list.csv", "missing.csv", ""}) {
        SCOPED_TRACE(name);
        EXPECT_EQ(net.OpenFile(folder / name), TSNetwork::OpenResult::Refused);
        if (name == std::string("hand.csv"))
            EXPECT_ANY_THROW(net.MergeDataFile(folder / name));
        else
            EXPECT_FALSE(net.MergeDataFile(folder / name));
        ExpectSame(Contents(net), before);
        EXPECT_FALSE(net.undoMang.CanUndo() || net.undoMang.CanRedo());
        EXPECT_EQ(net.NetworkFileName.filename(), "Harbor Boulevard.pon");
        EXPECT_EQ(net.GetTimesIn(), 0);
    }
}

TEST(CombinedFile, AFullDiskLeavesTheOldFile) {
    const TemporaryFolder folder;
    PutFile(folder / "town.csv", "old");
    DataFileEditor editor;
    ASSERT_EQ(editor.net.OpenFile(SampleFile("Downtown.pon"), true), TSNetwork::OpenResult::Opened);
    rlimit former{};
    ::getrlimit(RLIMIT_FSIZE, &former);
    const rlimit full{10000, former.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    ::setrlimit(RLIMIT_FSIZE, &full);
    editor.net.SaveFileEx(folder / "town.csv", false);
    ::setrlimit(RLIMIT_FSIZE, &former);
    std::signal(SIGXFSZ, handler);
    EXPECT_EQ(FileContent(folder / "town.csv"), "old");
    EXPECT_EQ(editor.host.log.back(),
              "Warning: File Write Error " + (folder / "town.csv").string());
    editor.net.SaveFileEx(folder / "no folder" / "town.csv", false);
    EXPECT_THAT(editor.host.log.back(), HasSubstr("File Write Error"));
}

} // namespace

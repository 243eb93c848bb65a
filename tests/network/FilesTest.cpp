#include "EditorNetwork.h"
#include "Folders.h"
#include "NetworkBuilder.h"
#include "NetworkGenerator.h"
#include "PonNodeSUnit.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <csignal>
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Two signals on a street that begins at x, with a side street each.
void Arterial(TSNetwork& net, int x, const std::string& name) {
    NetTrans trans(net, false);
    NetworkBuilder town(net);
    town.External(1, x - 500, 0);
    town.Signal(2, x, 0);
    town.Signal(3, x + 800, 0);
    town.External(4, x + 1300, 0);
    for (const int id : {2, 3}) {
        town.External(10 + id, id == 2 ? x : x + 800, 500);
        town.External(20 + id, id == 2 ? x : x + 800, -500);
        town.Street("Side Street", 30, {10 + id, id, 20 + id});
    }
    town.Street(name, 35, {1, 2, 3, 4});
    town.Connect();
    trans.end();
}

bool IsPaired(const TSNetwork& net) {
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        for (int d = 1; d <= 9; ++d) {
            const TCApproach* approach =
                net.NetNode(id) ? net.NetNode(id)->GetApproach(d) : nullptr;
            const TCApproach* reverse = approach ? approach->ReverseApp() : nullptr;
            if (approach && (!reverse || reverse->ReverseApp() != approach)) return false;
        }
    return true;
}

} // namespace

TEST(Files, MergedNetworksGrowTogetherWhereTheyMeet) {
    const TemporaryFolder folder;
    EditorNetwork east;
    Arterial(east.net, 1600, "Main Street");
    ASSERT_TRUE(east.net.SaveFileEx(folder / "east.pon", false));

    EditorNetwork editor;
    Arterial(editor.net, 0, "Main Street");
    const int nodes = editor.Nodes();
    ASSERT_TRUE(editor.net.MergeFile(folder / "east.pon", {moLane, moVolume, moTiming}));
    EXPECT_TRUE(IsPaired(editor.net));
    EXPECT_GT(editor.Nodes(), nodes);
    editor.net.undoMang.PerformUndo();
    EXPECT_EQ(editor.Nodes(), nodes);
    EXPECT_TRUE(IsPaired(editor.net));
}

TEST(Files, AMergedIntersectionIsBuiltIntoTheStreetOnWhichItLies) {
    const TemporaryFolder folder;
    EditorNetwork crossing;
    crossing.Line(0, 0, 800, 0);
    crossing.Line(300, -400, 300, 400);
    crossing.Line(600, -400, 600, 400);
    ASSERT_TRUE(crossing.SaveAs(folder / "crossings.pon"));

    EditorNetwork editor;
    Arterial(editor.net, 0, "Main Street");
    SApproach(*editor.net.NetNode(3), 4)->SetData(1200, itDistance); // of 800 on the map
    ASSERT_TRUE(editor.net.MergeFile(folder / "crossings.pon", {moLane, moVolume, moTiming}));
    const auto legs = [&](int id) { return editor.net.NetNode(id)->NumberOfNotNilApproaches(); };
    const int first = editor.net.NodeInPoint({300, 0, 0}),
              second = editor.net.NodeInPoint({600, 0, 0});
    EXPECT_EQ(editor.net.NetNode(2)->GetAdjacentNodeId(6), first);
    EXPECT_EQ(editor.net.NetNode(3)->GetAdjacentNodeId(4), second);
    EXPECT_EQ((std::array{legs(2), legs(first), legs(second), legs(3)}), (std::array{4, 4, 4, 4}));
    const auto length = [&](int id, int approach) {
        return editor.net.GetApprch(id, approach)->InputApproachLinkDistance();
    };
    EXPECT_EQ((std::array{length(first, 4), length(second, 4), length(3, 4)}),
              (std::array{450, 450, 300}));
    EXPECT_EQ((std::array{length(2, 6), length(first, 6), length(second, 6)}),
              (std::array{300, 300, 200}));
    EXPECT_TRUE(IsPaired(editor.net));
}

TEST(Files, OlderFormatsKeepControllerNumbersAndLeaveDetectorTemplates) {
    const TemporaryFolder folder;
    EditorNetwork editor;
    Arterial(editor.net, 0, "Main Street");
    editor.net.NetNode(2)->mATMSControllerID = 77;
    for (const auto format : {TCNetwork::FileFormat::V91, TCNetwork::FileFormat::V62}) {
        ASSERT_TRUE(editor.net.SaveFile(folder / "old.pon", TCNetwork::SaveMode::Copy, format));
        EditorNetwork opened;
        ASSERT_EQ(opened.net.OpenFile(folder / "old.pon"), TSNetwork::OpenResult::Opened);
        EXPECT_EQ(+opened.net.NetNode(2)->mATMSControllerID, 77);
        EXPECT_EQ(opened.net.detectTemplates.size(), 3u);
    }
}

TEST(Files, NothingIsMergedIntoAFullNetwork) {
    const TemporaryFolder folder;
    EditorNetwork other;
    other.Line(0, 0, 500, 0);
    ASSERT_TRUE(other.SaveAs(folder / "street.pon"));

    EditorNetwork full;
    for (int id = 1; id <= kMaxNodeId; ++id)
        full.net.Build(OT_NODE, id).mCNodePoint = {1000 * (id % 100), 5000 + 1000 * (id / 100), 0};
    EXPECT_FALSE(full.net.MergeFile(folder / "street.pon", {moLane, moVolume}));
    EXPECT_EQ(full.Nodes(), kMaxNodeId);
    EXPECT_EQ(full.Links(), 0);
    EXPECT_FALSE(full.host.log.empty());
}

TEST(Files, ARefusedFileLeavesTheNetworkAlone) {
    const TemporaryFolder folder;
    EditorNetwork editor;
    editor.Line(0, 0, 500, 0);
    ASSERT_TRUE(editor.SaveAs(folder / "mine.pon"));
    PutFile(folder / "other.pon", "no network");
    EXPECT_EQ(editor.net.OpenFile(folder / "other.pon"), TSNetwork::OpenResult::Refused);
    EXPECT_EQ(editor.net.OpenFile(folder / "missing.pon"), TSNetwork::OpenResult::Refused);
    EXPECT_EQ(editor.net.NetworkFileName, folder / "mine.pon");
    EXPECT_EQ(editor.Nodes(), 2);
    EXPECT_TRUE(editor.net.SDWIsLocked());

    EXPECT_FALSE(editor.net.SaveFileEx(folder / "mine.pon" / "below.pon", false)); // no folder
    EXPECT_EQ(editor.net.NetworkFileName, folder / "mine.pon");
    EXPECT_TRUE(editor.net.SDWIsLocked());
}

// A program that is killed at any moment leaves its work to the next one; that of a running program
// stays its own.
TEST(Files, WorkOutlivesItsProgram) {
    const TemporaryFolder folder;
    const std::filesystem::path file = folder / "Prüfung.pon";
    const auto startEditing = [&](int streets) {
        int ready[2];
        EXPECT_EQ(::pipe(ready), 0);
        const pid_t child = ::fork();
        if (child == 0) {
            EditorNetwork editor;
            editor.Line(0, 0, 500, 0);
            editor.SaveAs(file);
            for (int i = 1; i < streets; ++i) editor.Line(0, 100 * i, 500, 100 * i);
            editor.net.Autosave();
            (void)!::write(ready[1], "!", 1);
            for (;;) editor.net.Autosave(); // killed while it saves
        }
        char mark = 0;
        EXPECT_EQ(::read(ready[0], &mark, 1), 1);
        ::close(ready[0]);
        ::close(ready[1]);
        return child;
    };
    for (int streets = 2; streets < 6; ++streets) {
        const pid_t child = startEditing(streets);
        EXPECT_FALSE(EditorNetwork().net.CheckRecovery()); // it still runs
        ::usleep(static_cast<useconds_t>(3000 * streets));
        ::kill(child, SIGKILL);
        ::waitpid(child, nullptr, 0);

        EditorNetwork next;
        ASSERT_TRUE(next.net.CheckRecovery()) << streets;
        EXPECT_THAT(next.host.log, testing::Contains(testing::HasSubstr("/Pr\xFC"
                                                                        "fung.pon was not saved")));
        EXPECT_EQ(next.Links(), streets);
        EXPECT_EQ(next.net.NetworkFileName, file);
        EXPECT_TRUE(next.net.mNetworkIsChanged);
        ASSERT_TRUE(next.net.SaveFileEx(file, false));
        EXPECT_FALSE(EditorNetwork().net.CheckRecovery());
    }
}

// A program that ends between a save and the removal of its recovery copy has nothing to recover:
// the copy is older.
TEST(Files, SavedWorkIsNotReplacedByAnOlderCopy) {
    const TemporaryFolder folder;
    const pid_t child = ::fork();
    if (child == 0) {
        EditorNetwork editor;
        editor.Line(0, 0, 500, 0);
        editor.SaveAs(folder / "work.pon");
        editor.Line(0, 500, 500, 500);
        editor.net.Autosave();
        editor.Line(0, 1000, 500, 1000);
        editor.host.onSaved = [] { ::raise(SIGKILL); };
        editor.net.SaveFileEx(folder / "work.pon", true);
    }
    ::waitpid(child, nullptr, 0);
    EditorNetwork next;
    EXPECT_FALSE(next.net.CheckRecovery());
    EXPECT_EQ(next.net.OpenFile(folder / "work.pon"), TSNetwork::OpenResult::Opened);
    EXPECT_EQ(next.Links(), 3);
}

TEST(Files, ANetworkThatSomebodyElseHasChangedIsOverwrittenOnlyOnRequest) {
    const TemporaryFolder folder;
    const std::filesystem::path file = folder / "work.pon";
    EditorNetwork editor;
    editor.Line(0, 0, 500, 0);
    ASSERT_TRUE(editor.SaveAs(file));
    ASSERT_EQ(editor.net.OpenFile(file), TSNetwork::OpenResult::Opened);
    editor.host.answer = false;
    EXPECT_TRUE(editor.net.SaveFileEx(file, true));
    for (const bool inPlace : {true, false}) {
        // as a safe save does: the lock stays with the former file
        if (!inPlace) std::filesystem::remove(file);
        PutFile(file, "a colleague's");
        editor.host.answer = false;
        EXPECT_FALSE(editor.net.SaveFileEx(file, true));
        EXPECT_EQ(FileContent(file), "a colleague's");
        editor.host.answer = true;
        EXPECT_TRUE(editor.net.SaveFileEx(file, true));
    }
}

TEST(Files, RecoveredWorkReplacesWhatSomebodyElseHasSavedOnlyOnRequest) {
    const TemporaryFolder folder;
    const std::filesystem::path file = folder / "work.pon";
    {
        EditorNetwork broken;
        broken.Line(0, 0, 500, 0);
        ASSERT_TRUE(broken.SaveAs(file));
        broken.Line(0, 500, 500, 500);
        ASSERT_TRUE(broken.net.Autosave());
    }
    PutFile(file, "a colleague's");
    EditorNetwork next;
    ASSERT_TRUE(next.net.CheckRecovery());
    next.host.answer = false;
    EXPECT_FALSE(next.net.SaveFileEx(file, true));
    EXPECT_EQ(FileContent(file), "a colleague's");
    next.host.answer = true;
    EXPECT_TRUE(next.net.SaveFileEx(file, true));
}

// A new network's are those of its program.
TEST(Files, ARecoveredNetworkWithoutANameHasItsReportHeader) {
    const pid_t child = ::fork();
    if (child == 0) {
        EditorNetwork editor;
        editor.Line(0, 0, 500, 0);
        editor.net.CreateNetIniFileObject().WriteString("report70", "Headers1", "Elm Street");
        editor.net.Autosave();
        ::raise(SIGKILL);
    }
    ::waitpid(child, nullptr, 0);
    EditorNetwork next;
    ASSERT_TRUE(next.net.CheckRecovery());
    EXPECT_EQ(next.net.CreateNetIniFileObject().ReadString("report70", "Headers1"), "Elm Street");
    next.net.ClearAutoSave();
}

// Beside the network lie settings and files of others: a copy replaces none of them, and finds
// another place when that one is gone.
TEST(Files, ARecoveryCopyDisturbsNothing) {
    const TemporaryFolder folder;
    EditorNetwork editor;
    editor.Line(0, 0, 500, 0);
    ASSERT_TRUE(editor.SaveAs(folder / "work.pon"));
    PutFile(folder / "work.sav", "somebody's own");
    PutFile(folder / "work.sim", "[Back70:]\nCenterX=5\n");
    editor.Line(0, 500, 500, 500);
    ASSERT_TRUE(editor.net.Autosave());
    EXPECT_EQ(FileContent(folder / "work.sav"), "somebody's own");
    EXPECT_EQ(FileContent(folder / "work.sim"), "[Back70:]\nCenterX=5\n");

    std::filesystem::remove_all(folder.path); // a share that vanishes
    editor.Line(0, 1000, 500, 1000);
    EXPECT_TRUE(editor.net.Autosave());
    EXPECT_FALSE(editor.net.SaveFileEx(folder / "work.pon", false));
    EXPECT_TRUE(editor.net.mNetworkIsChanged);
    EXPECT_TRUE(std::filesystem::exists(Settings().ReadString("recovery", "savefilename")));
    editor.net.ClearAutoSave();
}

TEST(Files, TheTrafficImpactStudyBringsItsVolumes) {
    struct Study : ITrafficImpact {
        bool ReadStudy(const std::optional<std::vector<std::string>>& lines) override {
            return lines.has_value();
        }
        double GetFutureYears() const override { return 5; }
        double GetGrowthRate() const override { return 2; }
        bool HasVolumes(int node) const override { return node == 2; }
        int GetDevelopmentVolumeFromDatabase(const TCLaneGroup& /*group*/) const override {
            return 40;
        }
    } study;
    const TemporaryFolder folder;
    EditorNetwork editor;
    Arterial(editor.net, 0, "Main Street");
    editor.net.mTIALines = std::vector<std::string>{"<study/>"};
    ASSERT_TRUE(editor.SaveAs(folder / "town.pon"));
    editor.net.SDWClose();

    EditorNetwork next;
    next.host.study = &study;
    ASSERT_EQ(next.net.OpenFile(folder / "town.pon"), TSNetwork::OpenResult::Opened);
    EXPECT_EQ(next.net.NetNode(2)->GetLG(4, LN_THRU)->iTIADevelopmentVolume, 40);
    EXPECT_EQ(next.net.NetNode(3)->GetLG(4, LN_THRU)->iTIADevelopmentVolume, 0);
    EXPECT_EQ(float{next.net.FTIAFutureYears}, 5);
    EXPECT_FALSE(next.net.mNetworkIsChanged);
    next.host.studyChecks = 0;
    next.Line(0, 3000, 500, 3000);
    EXPECT_EQ(next.host.studyChecks, 1);
}

// Else their first save would look like new volumes to a recording. "make_samples" renews them.
TEST(Files, TheSamplesHoldTheFiguresOfThisVersion) {
    const TemporaryFolder folder;
    for (const char* name : {"Harbor Boulevard.pon", "Downtown.pon"}) {
        IEditorHost host;
        TSNetwork net(host);
        net.OpenFile(SampleFile(name), true);
        ASSERT_TRUE(net.SaveFile(folder / name));
        EXPECT_TRUE(FileContent(folder / name) == FileContent(SampleFile(name))) << name;
    }
}

TEST(Files, OneCutShortKeepsItsWholeIntersections) {
    const TemporaryFolder folder;
    EditorNetwork whole, cut;
    whole.net.OpenFile(SampleFile("Harbor Boulevard.pon"), true);
    const std::string bytes = FileContent(SampleFile("Harbor Boulevard.pon"));
    // in an end node
    PutFile(folder / "cut.pon",
            bytes.substr(0, bytes.find(std::string("\x03\xA8\x01", 3), bytes.size() / 2) + 9));
    ASSERT_EQ(cut.net.OpenFile(folder / "cut.pon"), TSNetwork::OpenResult::OpenedDamaged);
    EXPECT_TRUE(IsPaired(cut.net));
    for (int id = 1; id <= 12; ++id) {
        const TCNode &before = *whole.net.NetNode(id), &after = *cut.net.NetNode(id);
        EXPECT_EQ(after.GetControlType(), before.GetControlType()) << id;
        for (int d = 1; d <= 9; ++d)
            for (const int movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN}) {
                const TCLaneGroup *was = before.GetLG(d, movement), *is = after.GetLG(d, movement);
                EXPECT_EQ(is ? is->mLaneGroupVolume : -1, was ? was->mLaneGroupVolume : -1)
                    << id << " " << d << " " << movement;
            }
    }
}

TEST(Files, NothingIsSavedIntoTheFilesOfOthers) {
    const TemporaryFolder folder;
    EditorNetwork editor, other;
    Arterial(editor.net, 0, "Main Street");
    ASSERT_TRUE(other.SaveAs(folder / "held.pon"));
    const std::string held = FileContent(folder / "held.pon");
    EXPECT_TRUE(held.ends_with("Start_Reserved\r\nEnd_Reserved\r\n"));
    TIntegerValuesList part;
    part.AddIntegerValueToList(2);
    EXPECT_FALSE(editor.net.SavePartFile(folder / "held.pon", part));
    editor.host.log.clear();
    EXPECT_FALSE(editor.net.SavePartFile(folder / "nowhere/part.pon", part));
    EXPECT_EQ(editor.host.log.size(), 1U);

    ASSERT_TRUE(editor.SaveAs(folder / "n.pon"));
    std::filesystem::create_symlink(folder / "held.pon", folder / "n.sav.sim");
    editor.net.mNetworkIsChanged = true;
    EXPECT_TRUE(editor.net.Autosave());
    EXPECT_TRUE(FileContent(folder / "held.pon") == held);
}

TEST(Files, MergedTimingsLeaveLockedOnesAlone) {
    const TemporaryFolder folder;
    EditorNetwork other;
    MakeGridNetwork(other.net, 1, 2);
    ASSERT_TRUE(other.net.SaveFileEx(folder / "other.pon", false));
    for (const sMergeOptions how : {sMergeOptions{moTiming}, sMergeOptions{moTiming, moByID}}) {
        EditorNetwork editor;
        MakeGridNetwork(editor.net, 1, 2);
        if (how.Has(moByID)) editor.Line(0, 0, 400, 400); // a fifth leg of the locked one
        std::vector<TSSignal*> signals;
        for (TCNode* node : editor.net.Nodes())
            if (TSSignal* signal = AsSignal(node)) signals.push_back(signal);
        const auto cycle = [&](size_t i) {
            return editor.net.NetNode(signals[i]->mNodeId)->Plan()->mTimePlanCycle;
        };
        for (TSSignal* signal : signals) signal->SetNodeData(1200, itCycle);
        signals[0]->SPlan()->SetTimePlanData(1, itFixed);
        ASSERT_TRUE(editor.net.MergeFile(folder / "other.pon", how));
        EXPECT_EQ(cycle(0), 1200);
        EXPECT_EQ(cycle(1), 900);
        EXPECT_TRUE(editor.net.NetNode(signals[0]->mNodeId)->Plan()->mTimePlanIsLocked);
        EXPECT_THAT(editor.host.log, testing::Contains(testing::HasSubstr("locked")));
    }
}

namespace {

constexpr int kCrossing = 4, kPartner = 5; // the signals of a grid of 1 x 2

std::array<int, 4> Sizes(const TCNode& node) {
    return {node.mCircleInsideRadius, node.mCircleOutsideRadius, node.mCircleLanesNumber,
            node.circspeed};
}

} // namespace

TEST(Files, AMergedIntersectionIsControlledAsInTheOtherFile) {
    constexpr SIM_ControlTypeEnum kKinds[] = {ACT_COORDINATED_CONTROLLER_TYPE,
                                              UNSIGNALLED_CONTROLLER_TYPE, CIRCLE_CONTROLLER_TYPE};
    const std::array kBuilt{55, 95, 2, 23};
    const TemporaryFolder folder;
    for (const SIM_ControlTypeEnum theirs : kKinds) {
        EditorNetwork other;
        MakeGridNetwork(other.net, 1, 2);
        other.net.ChangeNodeControlType(kCrossing, theirs);
        TCNode& node = *other.net.NetNode(kCrossing);
        node.SetNodeData(kBuilt[1], itOutRad);
        node.SetNodeData(kBuilt[0], itInRad);
        node.SetNodeData(kBuilt[2], itNLanes);
        node.SetNodeData(kBuilt[3], itCircSpeed);
        ASSERT_TRUE(other.net.SaveFileEx(folder / "other.pon", false));
        for (const SIM_ControlTypeEnum mine : kKinds)
            for (const sMergeOptions how :
                 {sMergeOptions{moTiming}, sMergeOptions{moTiming, moByID},
                  sMergeOptions{moLane}}) {
                EditorNetwork editor;
                MakeGridNetwork(editor.net, 1, 2);
                editor.net.ChangeNodeControlType(kCrossing, mine);
                const std::array before = Sizes(*editor.net.NetNode(kCrossing));
                ASSERT_TRUE(editor.net.MergeFile(folder / "other.pon", how));
                const TCNode& merged = *editor.net.NetNode(kCrossing);
                const std::string what = std::to_string(theirs) + " into " + std::to_string(mine) +
                                         ", options " + std::to_string(how.ToBits());
                const bool isNew = how.Has(moTiming) && mine != CIRCLE_CONTROLLER_TYPE;
                const bool isRebuilt = how.Has(moLane) && mine == CIRCLE_CONTROLLER_TYPE;
                const bool comes = theirs == CIRCLE_CONTROLLER_TYPE && (isNew || isRebuilt);
                EXPECT_EQ(merged.GetControlType(), how.Has(moTiming) ? theirs : mine) << what;
                EXPECT_EQ(Sizes(merged), comes ? kBuilt : before) << what;
                EXPECT_EQ(merged.GetApproach(4)->mApproachUnsigType == UNSIGNAL_YIELD,
                          merged.GetControlType() == CIRCLE_CONTROLLER_TYPE)
                    << what;
                EXPECT_TRUE(editor.net.NetNode(kPartner)->IsSignal()) << what;
            }
    }
}

TEST(Files, AnIntersectionThatIsNotMergedKeepsItsSignalAndItsPlan) {
    const TemporaryFolder folder;
    for (const SIM_ControlTypeEnum theirs :
         {ACT_COORDINATED_CONTROLLER_TYPE, UNSIGNALLED_CONTROLLER_TYPE, CIRCLE_CONTROLLER_TYPE}) {
        EditorNetwork other;
        MakeGridNetwork(other.net, 1, 2);
        other.net.ChangeNodeControlType(kCrossing, theirs);
        ASSERT_TRUE(other.net.SaveFileEx(folder / "other.pon", false));
        for (const sMergeOptions how : {sMergeOptions{moTiming}, sMergeOptions{moTiming, moByID}}) {
            EditorNetwork editor;
            MakeGridNetwork(editor.net, 1, 2);
            editor.Line(0, 0, 400, 400); // a fifth leg
            AsSignal(editor.net.NetNode(kCrossing))->SetNodeData(1200, itCycle);
            ASSERT_TRUE(editor.net.MergeFile(folder / "other.pon", how));
            EXPECT_THAT(editor.host.log, testing::Contains(testing::HasSubstr("not merged")));
            const TCTimePlan* plan = editor.net.NetNode(kCrossing)->Plan();
            ASSERT_TRUE(plan) << theirs;
            EXPECT_EQ(plan->mTimePlanCycle, 1200) << theirs << " " << +how.ToBits();
        }
    }
}

TEST(Files, OnlyNewNetworksAndSimulatedScenariosReplaceSettingsByNone) {
    const struct {
        const char* openedFrom; // its folder may have been renamed since
        bool keeps;
    } cases[] = {{"mail/Town (1).pon", true},
                 {"project/Town.csv", true},
                 {"project/Export.csv", true},
                 {"mail/Saved there.pon", true},
                 {"former/Town.pon", true},
                 {"project/Saved there.pon", true},
                 {"project/Looked at.pon", true},
                 {"project/Town AM.pon", false},
                 {"", false}};
    for (const auto& [openedFrom, keeps] : cases) {
        const TemporaryFolder folder;
        PutFile(folder / "project/air.jpg", "");
        PutFile(folder / "project/Town.sim", "[Intervals7_]\nInUse=1\n[Back70:]\nNumber=1\n"
                                             "BackInfo0=2;air.jpg;0;300;400;0;1;1;0;0;\n");
        PutFile(folder / "mail/Saved there.sim", "[Back70:]\nNumber=0\n[QL Zoom]\nX=1\n");
        PutFile(folder / "project/Saved there.sim", "[Back70:]\nNumber=0\n");
        PutFile(folder / "project/Looked at.sim", "[QL Zoom]\nX=1\n");
        PutFile(folder / "project/Town AM.sim", "[Back70:]\nNumber=0\n[QL Zoom]\nX=1\n");
        EditorNetwork editor;
        editor.Line(0, 0, 500, 0);
        if (*openedFrom) editor.net.NetworkFileName = folder / openedFrom;
        ASSERT_TRUE(editor.SaveAs(folder / "project/Town.pon"));
        EXPECT_FALSE(editor.net.mNetworkIsChanged);
        const IniFile settings = editor.net.CreateNetIniFileObject();
        EXPECT_EQ(settings.ReadInteger("Intervals7_", "InUse"), keeps) << openedFrom;
        const bool hasPicture = *openedFrom; // a new network has none
        ASSERT_EQ(editor.net.mNetBackObjList.Count(), hasPicture) << openedFrom;
        TCNetwork again;
        ASSERT_EQ(again.LoadFile(folder / "project/Town.pon"), TCNetwork::LoadResult::Loaded);
        ASSERT_EQ(again.mNetBackObjList.Count(), hasPicture) << openedFrom;
        if (hasPicture) EXPECT_EQ(again.mNetBackObjList.GetBackObj(0).mBackObjRight, 400);
    }
}

TEST(Files, WhoHasRemovedHisPictureDoesNotGetThatOfTheReplacedFile) {
    const TemporaryFolder folder;
    const std::string settings = "[Back70:]\nNumber=1\nBackInfo0=2;air.jpg;0;300;400;0;1;1;0;0;\n";
    for (const char* name : {"air.jpg", "Town AM.sim", "Town PM.sim"})
        PutFile(folder / name, settings);
    EditorNetwork editor;
    editor.Line(0, 0, 500, 0);
    editor.net.NetworkFileName = folder / "Town AM.pon";
    ASSERT_TRUE(editor.SaveAs(folder / "Town PM.pon"));
    EXPECT_TRUE(editor.net.mNetBackObjList.Empty());
}

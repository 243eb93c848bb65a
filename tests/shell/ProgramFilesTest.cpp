#include "DrawnNetwork.h"
#include "FileLock.h"
#include "Folders.h"
#include "HCMWarnings.h"
#include "NetworkBuilder.h"
#include "NetworkFiles.h"
#include "OtherProgramFolder.h"
#include "PonMainFrm.h"
#include "RecentFiles.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <gmock/gmock.h>

namespace {

class Files : public testing::Test {
protected:
    Files() {
        TfrmTimeTracker().SetIsGlobalDisabled(true); // it would ask for a name
        window.Start();
        NetworkBuilder build(net);
        build.External(2, -1000, 0);
        build.Signal(1, 0, 0);
        build.Signal(4, 500, 0); // a network of one intersection is described when it is saved
        build.External(3, 1000, 0);
        build.Street("Main St", 30, {2, 1, 4, 3});
        build.Connect();
        net.mNetworkIsChanged = true;
    }
    void SaveAs(const std::string& name, int filter) {
        const ScriptedPrompts prompts{{mrOk, "", {folder / name}, false, filter}};
        window.SaveAs(false);
    }
    std::string Title() const { return window.windowTitle().toStdString(); }

    TemporaryFolder folder;
    TfrmPontaraMain window;
    TSNetwork& net = *window.FLoadedNetwork;
};

TEST_F(Files, OneThatCannotBeReadLeavesTheNetworkAndItsName) {
    SaveAs("town.pon", kSaveNetwork);
    const std::string title = Title();
    EXPECT_THAT(title, testing::HasSubstr("town.pon"));
    PutFile(folder / "broken.pon", "no network at all");
    {
        ScriptedPrompts prompts{{mrOk}, {mrOk}};
        window.OpenNetworkFile(folder / "broken.pon");
    }
    EXPECT_EQ(Title(), title);
    EXPECT_TRUE(net.NetNode(1));
    EXPECT_EQ(net.NetworkFileName, folder / "town.pon");
    EXPECT_TRUE(net.SDWIsLocked());
}

TEST_F(Files, DataFilesShareTheNetworkWithoutHoldingAllOfIt) {
    SaveAs("town.pon", kSaveNetwork);
    net.mNetworkIsChanged = true;
    {
        const ScriptedPrompts prompts{{mrOk, "", {folder / "shared"}, false, kSaveCombined},
                                      {mrOk}};
        window.Item("dxbSaveCombined")->trigger();
    }
    EXPECT_TRUE(std::filesystem::exists(folder / "shared.csv"));
    EXPECT_THAT(Title(), testing::HasSubstr("town.pon"));
    EXPECT_TRUE(net.mNetworkIsChanged);
    EXPECT_EQ(window.FFileType, 1); // the format of later saves
    {
        const ScriptedPrompts prompts{{mrNo}, {mrOk, "", {folder / "shared.csv"}}};
        window.Item("miOpenCombined")->trigger();
    }
    EXPECT_THAT(Title(), testing::HasSubstr("shared.csv"));
    EXPECT_EQ(net.NetNode(1)->GetApproachName(4), "Main St");
    EXPECT_FALSE(net.mNetworkIsChanged);
}

TEST_F(Files, AMergedDataFileIsARecentOne) {
    {
        const ScriptedPrompts prompts{{mrOk, "", {folder / "shared"}, false, kSaveCombined},
                                      {mrOk}};
        window.Item("dxbSaveCombined")->trigger();
    }
    SaveAs("town.pon", kSaveNetwork);
    const ScriptedPrompts prompts{{mrOk, "", {folder / "shared.csv"}}, {mrOk}};
    window.Item("dxbMergeFile")->trigger();
    EXPECT_EQ(ReadRecentFiles(Settings()).front(), (folder / "shared.csv").string());
    EXPECT_EQ(net.NetworkFileName, folder / "town.pon");
}

TEST_F(Files, ChangesAreNeverDroppedWithoutAQuestion) {
    SaveAs("town.pon", kSaveNetwork);
    net.mNetworkIsChanged = true;
    {
        const ScriptedPrompts prompts{{mrCancel}};
        window.NewNetwork();
    }
    EXPECT_TRUE(net.NetNode(1));
    {
        const ScriptedPrompts prompts{{mrNo}};
        window.NewNetwork();
    }
    EXPECT_FALSE(net.NetNode(1));
    window.OpenNetworkFile(folder / "town.pon");
    EXPECT_TRUE(net.NetNode(1));
}

TEST_F(Files, OnlyAConfirmedSaveSetsTheFormatOfLaterOnes) {
    SaveAs("town.pon", 4); // "Pontara 8"
    EXPECT_EQ(window.FFileType, 4);
    {
        const ScriptedPrompts prompts{{mrCancel, "", {}, false, kSaveNetwork}};
        window.SaveAs(false);
    }
    EXPECT_EQ(window.FFileType, 4);
    PutFile(folder / "town.sim", "[Simulation]\nSeed=7\n");
    SaveAs("copy.pon", kSaveNetwork);
    EXPECT_EQ(window.FFileType, 1);
    EXPECT_EQ(IniFile(folder / "copy.sim").ReadInteger("Simulation", "Seed"), 7);
}

TEST_F(Files, WhatIsKeptBesideANewNetworkGoesWithItsNameAndToNoOtherNetwork) {
    const auto header = [this] {
        return net.CreateNetIniFileObject().ReadString("ReportPT", "Headers1");
    };
    const auto curbOf = [this](const char* settings) {
        return IniFile(folder / settings).ReadInteger("QLMap60", "Color6_0x3");
    };
    net.CreateNetIniFileObject().WriteString("ReportPT", "Headers1", "Job 1234, Elm Street");
    PutFile(folder / "town.sim", "[ReportPT]\nHeaders1=Another job\n[Intervals7_]\nNumber=9\n");
    const auto colourCurb = [this](Colour colour) {
        MapSettings& look = net.Drawn().AsLastDrawn().settings;
        look.colours[0][miCurbLine] = colour;
        look.dirty = true;
    };
    colourCurb(0x123456);
    SaveAs("town.pon", kSaveNetwork);
    EXPECT_EQ(header(), "Job 1234, Elm Street");
    EXPECT_FALSE(IniFile(folder / "town.sim").SectionExists("Intervals7_"));
    EXPECT_EQ(curbOf("town.sim"), 0x123456);
    colourCurb(0x654321);
    SaveAs("copy.pon", kSaveNetwork);
    EXPECT_EQ(header(), "Job 1234, Elm Street");
    EXPECT_EQ(curbOf("copy.sim"), 0x654321);
    EXPECT_EQ(curbOf("town.sim"), 0x123456);
    window.NewNetwork();
    EXPECT_EQ(header(), "");
    const std::string ofTown = FileContent(folder / "town.sim");
    EXPECT_TRUE(net.SaveFileEx(folder / "town.tf", false));
    EXPECT_EQ(FileContent(folder / "town.sim"), ofTown);
}

TEST_F(Files, AnOldFormatStaysWithTheNetworkThatWasSavedInIt) {
    constexpr int kPontara8 = 4;
    SaveAs("town.pon", kPontara8);
    window.NewNetwork();
    EXPECT_EQ(window.FFileType, 1);
    window.FFileType = kPontara8;
    window.OpenNetworkFile(folder / "town.pon");
    EXPECT_EQ(window.FFileType, 1);
}

TEST_F(Files, AShippedSampleIsNeverOverwritten) {
    const OtherProgramFolder program(folder / "program");
    const std::filesystem::path samples = ProgramFolder() / "Sample Files";
    std::filesystem::create_directories(samples);
    NetworkBuilder build(net);
    build.External(5, 0, 1000);
    build.External(6, 500, 1000);
    build.Street("First St", 30, {5, 1});
    build.Street("Second St", 30, {6, 4});
    build.Connect();
    SaveAs("town.pon", kSaveNetwork);
    std::filesystem::copy_file(folder / "town.pon", samples / "town.pon");
    window.OpenNetworkFile(samples / "town.pon");
    ASSERT_EQ(net.CountIntersections(), 2);
    const std::string shipped = FileContent(samples / "town.pon");
    const auto edit = [&] {
        net.FileDesc += "mine";
        net.mNetworkIsChanged = true;
    };
    edit();
    {
        const ScriptedPrompts prompts{{mrYes}, {mrOk, "", {folder / "mine.pon"}}};
        window.NewNetwork();
    }
    window.OpenNetworkFile(samples / "town.pon");
    edit();
    {
        const ScriptedPrompts prompts{{mrCancel}, {mrNo}, {mrCancel}};
        window.Save();
        window.NewNetwork();
        window.Save();
        EXPECT_EQ(prompts.offeredFolder, GetDefaultDocumentsFolder());
    }
    EXPECT_EQ(FileContent(samples / "town.pon"), shipped);
    EXPECT_THAT(FileContent(folder / "mine.pon"), testing::HasSubstr("mine"));
}

TEST_F(Files, ACopyOfAProtectedStudyIsItsUsersOwn) {
    using enum std::filesystem::perms;
    SaveAs("town.pon", kSaveNetwork);
    PutFile(folder / "town.sim", "[Simulation]\nSeed=7\n");
    permissions(folder / "town.sim", owner_read);
    SaveAs("copy.pon", kSaveNetwork);
    EXPECT_NE(status(folder / "copy.sim").permissions() & owner_write, none);
}

TEST_F(Files, ANetworkHasItsNewNameAlsoWhereItsSettingsCannotBeSaved) {
    std::filesystem::create_directories(folder / "town.sim/others");
    const ScriptedPrompts prompts{
        {mrOk, "", {folder / "town.pon"}, false, kSaveNetwork}, {mrOk}, {mrOk}};
    window.SaveAs(false);
    EXPECT_EQ(net.NetworkFileName, folder / "town.pon");
    EXPECT_THAT(prompts.asked.back(), testing::StartsWith("The map settings could not be saved."));
}

TEST_F(Files, AnotherProgramsFileIsNotReplaced) {
    PutFile(folder / "theirs.pon", "their work");
    FileLock other;
    ASSERT_TRUE(other.TryLock(folder / "theirs.pon"));
    const ScriptedPrompts prompts{{mrOk, "", {folder / "theirs.pon"}, false, kSaveNetwork}, {mrOk}};
    window.SaveAs(false);
    EXPECT_EQ(FileContent(folder / "theirs.pon"), "their work");
    EXPECT_TRUE(net.mNetworkIsChanged);
    EXPECT_EQ(Title(), "Pontara 10");
}

TEST_F(Files, NamesFollowFromTheNetworks) {
    EXPECT_EQ(WithExtension("Main St. 5", "pon"), "Main St. 5.pon");
    EXPECT_EQ(WithExtension("town.PON", "pon"), "town.PON");
    EXPECT_EQ(WithExtension("town.pon", "tf"), "town.tf");
    EXPECT_EQ(PartFileName(folder / "net-P03.pon"), folder / "net-P01.pon");
    PutFile(folder / "net-P01.pon", "");
    EXPECT_EQ(PartFileName(folder / "net.pon"), folder / "net-P02.pon");
    EXPECT_EQ(PartFileName(folder / "a.pon"), folder / "a-P01.pon");
}

TEST_F(Files, TemplatesCodeNewIntersectionsWholeAndLeaveCountsAlone) {
    std::filesystem::create_directory(folder / "Template");
    for (int number = 1; number <= 6; ++number) {
        const std::string name = "template" + std::to_string(number) + ".tf";
        std::filesystem::copy_file(SampleFile(name), folder / "Template" / name);
    }
    const OtherProgramFolder program(folder.path);
    constexpr int kNew = 10, kCounted = 20;
    NetworkBuilder build(net);
    build.Signal(kNew, 5000, 5000);
    build.Crossroads(kNew, 800, {11, 12, 13, 14});
    build.Signal(kCounted, 9000, 5000);
    build.Crossroads(kCounted, 800, {21, 22, 23, 24});
    build.Connect();
    for (const char* leg : {"EB", "WB", "NB", "SB"})
        build.Leg(kCounted, leg, {0, 0, true}, {1, 960}, {0, 0, true});
    build.Timing(kCounted, PRETIMED_CONTROLLER_TYPE, 12, {{2, 51}, {4, 33}});
    net.convertUnits(true);

    net.GetApprch(4, 4)->SetData(73, itSpeed);
    const auto apply = [this](int number, int node) {
        window.DoSetCurrentI(node);
        window.Item("miTemplate" + std::to_string(number))->trigger();
    };
    for (int number = 1; number <= 6; ++number) {
        SCOPED_TRACE(number);
        apply(number, kNew);
        EXPECT_GT(net.NetNode(kNew)->GetLG(4, LN_THRU)->mLaneGroupVolume, 0);
        const TCTimePlan* plan = net.NetNode(kNew)->Plan();
        for (const int phase : plan ? plan->mRingsRefPhaseIds : IndexedArray<int16_t, 1, 4>{})
            EXPECT_TRUE(phase == 0 || plan->GetCPhaseObject(phase)) << phase;
        net.undoMang.PerformUndo();
    }
    const auto volume = [this] { return net.NetNode(kNew)->GetLG(4, LN_THRU)->mLaneGroupVolume; };
    window.DoSetCurrentI(kNew);
    window.DoToggleInt(kCounted);
    window.Item("miTemplate1")->trigger();
    EXPECT_GT(volume(), 0);
    net.undoMang.PerformUndo();
    EXPECT_EQ(volume(), 0) << "a template is one step, however many intersections it is laid over";

    apply(1, kCounted);
    EXPECT_EQ(net.NetNode(kCounted)->GetLG(4, LN_THRU)->mLaneGroupVolume, 960);
    EXPECT_EQ(net.NetNode(kCounted)->Plan()->GetCPhaseObject(2)->maxSplit, 510);
    EXPECT_GT(net.NetNode(kCounted)->GetLG(6, LN_THRU)->mLaneGroupLanesNumber, 0);
    EXPECT_EQ(net.GetApprch(4, 4)->mApproachSpeed, 73); // the templates have a node 4 too

    for (const char* leg : {"EB", "WB", "NB", "SB"}) // now its traffic is that of a study alone
        build.Leg(kCounted, leg, {0, 0, true}, {1, 0}, {0, 0, true});
    net.NetNode(kCounted)->GetLG(4, LN_THRU)->iTIADevelopmentVolume = 960;
    apply(1, kCounted);
    EXPECT_EQ(net.NetNode(kCounted)->GetLG(4, LN_THRU)->mLaneGroupVolume, 0);
    EXPECT_EQ(net.NetNode(kCounted)->Plan()->GetCPhaseObject(2)->maxSplit, 510);
}

TEST_F(Files, OneNodeIsAPartToo) {
    SaveAs("town.pon", kSaveNetwork);
    window.DoSetCurrentI(1);
    {
        const ScriptedPrompts prompts{{mrOk, "", {folder / "part.pon"}}};
        window.SavePart();
    }
    TCNetwork part;
    EXPECT_EQ(part.LoadFile(folder / "part.pon"), TCNetwork::LoadResult::Loaded);
    EXPECT_TRUE(part.NetNode(1));
    TIntegerValuesList selected;
    window.DoCopyIntList(selected);
    EXPECT_EQ(selected.Len(), 0);
}

TEST_F(Files, UnitsChangeOnlyAfterAYes) {
    for (const auto& [answer, metric] : {std::pair{mrNo, 0}, {mrYes, 1}}) {
        const ScriptedPrompts prompts{{answer}};
        window.Item("dxbMetric")->trigger();
        EXPECT_EQ(net.mIsMetric, metric);
        EXPECT_EQ(window.Item("dxbMetric")->Down(), metric == 1);
    }
    // in which scenery and tours were made that don't tell
    EXPECT_EQ(net.CreateNetIniFileObject().ReadString("Orvik10", "OlderFilesMetric"), "0");
}

TEST_F(Files, AnswersToTheHCMAnalysesAreForgottenButNoValues) {
    NetworkBuilder build(net);
    build.Stop(10, 5000, 5000);
    build.Crossroads(10, 800, {11, 12, 13, 14});
    build.Connect();
    TCLaneGroup& turn = *net.NetNode(10)->GetLG(8, LN_LEFT_TURN);
    turn.SetData(71, itHCM6thFollowUpHeadway);
    net.mNetworkIsChanged = false;
    EXPECT_FALSE(ResetHCMWarnings(net));
    EXPECT_FALSE(net.mNetworkIsChanged);
    net.NetNode(1)->mHCM6thUserApproavedIgnoreUTurns = 1;
    EXPECT_TRUE(ResetHCMWarnings(net));
    EXPECT_TRUE(net.mNetworkIsChanged);
    EXPECT_FALSE(net.NetNode(1)->mHCM6thUserApproavedIgnoreUTurns);
    EXPECT_TRUE(turn.mHCM6thTWSC_UserChangedFollowUpHeadway);
}

} // namespace

#include "CompanionPrograms.h"
#include "FileLock.h"
#include "Folders.h"
#include "LogLines.h"
#include "NetworkFiles.h"
#include "OtherProgramFolder.h"
#include "PonMainFrm.h"
#include "ProgramMessages.h"
#include "ProtectedFolder.h"
#include "ScriptedPrompts.h"
#include "SimMainFrm.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <gmock/gmock.h>
#include <QApplication>

namespace {

class Companions : public testing::Test {
protected:
    Companions() {
        TfrmTimeTracker().SetIsGlobalDisabled(true); // it would ask for a name
        std::filesystem::copy_file(SampleFile("Downtown.pon"), file);
        editor->Start(file);
    }
    int SimulationWindows() const {
        const QString title = QString::fromStdString("Quillon 10 - " + file.string());
        return static_cast<int>(
            std::ranges::count(QApplication::topLevelWidgets(), title, &QWidget::windowTitle));
    }
    FileLock OpenAfterColleague() {
        editor->FLoadedNetwork->SDWClose();
        FileLock colleague;
        EXPECT_TRUE(colleague.TryLock(file));
        const ScriptedPrompts prompts{{mrOk}};
        editor->OpenNetworkFile(file);
        return colleague;
    }
    bool IsReadOnly() const { return editor->windowTitle().endsWith("(read-only)"); }

    TemporaryFolder folder{ShortPlace()};
    const std::filesystem::path file = folder / "Main.pon";
    std::unique_ptr<TfrmPontaraMain> editor = std::make_unique<TfrmPontaraMain>();
};

TEST_F(Companions, ThereIsOneSimulationAndItEndsWithTheEditor) {
    const ScriptedPrompts prompts{{mrCancel}, {mrYes}};
    editor->FLoadedNetwork->mNetworkIsChanged = true;
    for (const int expected : {0, 1, 1}) {
        editor->Item("actionLoadQuillon")->trigger();
        EXPECT_EQ(SimulationWindows(), expected);
    }
    editor.reset();
    EXPECT_EQ(SimulationWindows(), 0);
    EXPECT_FALSE(exists(folder / "Main.hst")) << "half a seeding is of no use";
}

TEST_F(Companions, ATableOfANetworkIsSavedAsANetworkBeforeItIsSimulated) {
    {
        const ScriptedPrompts prompts{{mrOk, "", {folder / "Shared"}, false, kSaveCombined},
                                      {mrOk}};
        editor->Item("dxbSaveCombined")->trigger();
    }
    editor->OpenNetworkFile(folder / "Shared.csv");
    for (const bool saved : {false, true}) {
        const ScriptedPrompts prompts{
            saved ? ScriptedPrompts::Answer{mrOk, "", {file}, false, kSaveNetwork}
                  : ScriptedPrompts::Answer{}};
        editor->Item("actionLoadQuillon")->trigger();
        EXPECT_EQ(SimulationWindows(), saved);
    }
}

TEST_F(Companions, WhatAColleagueHasSavedIsNotSimulatedForWhatIsOnTheScreen) {
    PutFile(file, "a colleague's");
    for (const int answer : {mrNo, mrYes}) {
        const ScriptedPrompts prompts{{answer}};
        editor->Item("actionLoadQuillon")->trigger();
        EXPECT_EQ(SimulationWindows(), answer == mrYes);
    }
}

TEST_F(Companions, WhoOnlyReadsANetworkSimulatesWhatItsOwnerHasSavedMeanwhile) {
    const FileLock colleague = OpenAfterColleague();
    const int before = editor->FLoadedNetwork->CountIntersections();
    PutFile(file, FileContent(SampleFile("Harbor Boulevard.pon")));
    const ScriptedPrompts prompts{};
    editor->Item("actionLoadQuillon")->trigger();
    EXPECT_EQ(SimulationWindows(), 1);
    EXPECT_NE(editor->FLoadedNetwork->CountIntersections(), before) << "it is on the screen, too";
    EXPECT_TRUE(IsReadOnly());

    PutFile(file, "half a network");
    editor->Item("actionLoadQuillon")->trigger();
    EXPECT_EQ(FileContent(file), "half a network") << "it is not his to replace";
}

TEST_F(Companions, WhoHasChangedAColleaguesNetworkReplacesNothingOnTheWay) {
    const FileLock colleague = OpenAfterColleague();
    TSNetwork& net = *editor->FLoadedNetwork;
    for (const char* command : {"dxbDelaysGI", "dxbUndo"}) {
        editor->Item(command)->trigger();
        EXPECT_FALSE(net.mNetworkIsChanged) << "labels are nothing to save";
    }

    const std::string theirs = FileContent(SampleFile("Harbor Boulevard.pon"));
    PutFile(file, theirs);
    net.mNetworkIsChanged = true;
    for (const auto& [command, save] : {std::pair{"actionLoadQuillon", mrYes},
                                        {"dxbOstrel", mrOk},
                                        {"dxbNetCycle", mrYes},
                                        {"miNew", mrYes}}) {
        SCOPED_TRACE(command);
        const ScriptedPrompts prompts{{save}, {mrCancel}};
        editor->Item(command)->trigger();
        EXPECT_EQ(prompts.asked.back(), "Save File As");
        EXPECT_EQ(prompts.offered, "");
    }
    {
        const ScriptedPrompts prompts{{mrNo}};
        editor->Save();
        EXPECT_THAT(prompts.asked.back(), testing::HasSubstr("Do you want to save anyway?"));
    }
    EXPECT_EQ(SimulationWindows(), 0);

    const int before = net.CountIntersections();
    const ScriptedPrompts prompts{{mrNo}};
    editor->Item("actionLoadQuillon")->trigger();
    EXPECT_EQ(SimulationWindows(), 1);
    EXPECT_EQ(net.CountIntersections(), before) << "his own work stays on the screen";
    EXPECT_TRUE(net.mNetworkIsChanged);
    EXPECT_TRUE(IsReadOnly());
    EXPECT_EQ(FileContent(file), theirs);
}

TEST_F(Companions, WhoReadsAColleaguesNetworkIsAskedBeforeHeChangesItsSimulation) {
    FileLock colleague = OpenAfterColleague();
    editor->Item("actionLoadQuillon")->trigger();
    quillon::TQL7FrameWnd* simulation = nullptr;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* found = dynamic_cast<quillon::TQL7FrameWnd*>(window)) simulation = found;
    {
        const ScriptedPrompts prompts{{mrNo}};
        EXPECT_FALSE(simulation->MayStoreSettings());
    }
    {
        const ProtectedFolder study(folder.path);
        const ScriptedPrompts prompts{};
        EXPECT_TRUE(simulation->MayStoreSettings()) << "they hold for him alone";
    }
    EXPECT_TRUE(IsReadOnly());
    colleague.Release();
    const ScriptedPrompts prompts{{mrOk}}; // to save it all the same
    editor->Save();
    EXPECT_FALSE(IsReadOnly());
    EXPECT_TRUE(simulation->MayStoreSettings());
}

TEST_F(Companions, APhaseTimeThatIsChangedInTheEditorGoesIntoTheRunningSimulation) {
    editor->Item("actionLoadQuillon")->trigger();
    quillon::TScheduler* simulation = nullptr;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* found = dynamic_cast<quillon::TQL7FrameWnd*>(window))
            simulation = &found->Scheduler();
    while (simulation->IsSeeding()) simulation->DoWork();

    TSNetwork& net = *editor->FLoadedNetwork;
    net.CalcNatCycs(0);
    const std::vector<TCNode*> nodes = net.Nodes();
    (*std::ranges::find_if(nodes, &TCNode::IsSignal))->Plan()->GetCPhaseObject(2)->mWalkTime += 10;
    net.mNetworkIsChanged = true;
    const ScriptedPrompts prompts{{mrYes}};
    editor->Item("actionLoadQuillon")->trigger();
    EXPECT_EQ(simulation->mSchedMode, quillon::SCHEDULER_PLAY_REC);
    EXPECT_FALSE(simulation->IsSeeding());
}

TEST_F(Companions, AProgramStartsTheOthersOfItsOwnVersion) {
    const std::filesystem::path former = folder / "former/Ostrel10", own = folder / "new/Ostrel10";
    Settings().WriteString("Ostrel10", "ProgPath", former.string());
    const OtherProgramFolder program(own.parent_path());
    EXPECT_EQ(CompanionProgram("Ostrel10"), former);
    PutFile(own, "");
    std::filesystem::permissions(own, std::filesystem::perms::owner_all);
    EXPECT_EQ(CompanionProgram("Ostrel10"), own);
}

TEST_F(Companions, TheWarrantProgramGetsTheVolumesOrTheLogSaysWhyNot) {
    const LogLines log;
    Settings().WriteString("Ostrel10", "ProgPath", (folder / "Ostrel10").string());
    editor->Item("dxbOstrel")->trigger();
    EXPECT_THAT(log.lines,
                testing::Contains(testing::HasSubstr("Error: The specified file was not found.")));

    std::string handed;
    const ProgramWindow warrants("Ostrel 10 - Untitled", [&](const ProgramMessage& message) {
        handed = std::to_string(message.number) + " " + message.text;
        return 1;
    });
    editor->Item("dxbOstrel")->trigger();
    EXPECT_EQ(handed, "1124 " + (folder / "Main.csv").string());
    EXPECT_THAT(FileContent(folder / "Main.csv"), testing::HasSubstr("[Lanes]"));

    {
        const ProtectedFolder study(folder.path);
        editor->Item("dxbOstrel")->trigger(); // somebody else's network is handed over as well
        EXPECT_TRUE(study.IsAsItWas());
        EXPECT_EQ(handed, "1124 " + (GetDefaultDocumentsFolder() / "Main.csv").string());
        EXPECT_THAT(FileContent(handed.substr(5)), testing::HasSubstr("[Lanes]"));
    }

    editor->Item("dxbOstrel")->trigger(); // its own file is replaced without a question
    PutFile(folder / "Main.csv", "my counts");
    const ScriptedPrompts prompts{{mrNone}, {mrYes}, {mrYes}, {mrOk}};
    editor->Item("dxbOstrel")->trigger();
    EXPECT_EQ(FileContent(folder / "Main.csv"), "my counts");
    editor->Item("dxbOstrel")->trigger();
    EXPECT_THAT(FileContent(folder / "Main.csv"), testing::HasSubstr("[Lanes]"));

    std::filesystem::remove(folder / "Main.csv");
    std::filesystem::create_directory(folder / "Main.csv"); // which no file can replace
    editor->Item("dxbOstrel")->trigger();
    EXPECT_EQ(prompts.asked.back(), "Could not write to " + (folder / "Main.csv").string() + ".");
}

} // namespace

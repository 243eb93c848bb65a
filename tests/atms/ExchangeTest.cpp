#include "ATMSStaging.h"
#include "Folders.h"
#include "MVVMControllerUnit.h"
#include "PonMainFrm.h"
#include "PonMapFrm.h"
#include "PonNodeSUnit.h"
#include "RibbonItem.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include "viewATMSImport.h"
#include <QtTest>

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

constexpr const char *kBucket = "3f6b8a14-92c7-4e55-b0d1-6c2f7e9a4b80",
                     *kSample = "7c1d2e58-40b6-4f0a-9d37-5a8e6b21c903.json";

void CopySampleFolder(const fs::path& root) {
    fs::create_directories(root / kBucket);
    fs::copy(SourceFolder() / "resources/exchange", root / kBucket,
             fs::copy_options::overwrite_existing | fs::copy_options::recursive);
}

// Somebody with the sample arterial open, who has subscribed to the shared folder.
struct User {
    explicit User(const fs::path& settings) : exchange(OpenFolderExchange(settings)) {
        net.OpenFile(SampleFile("Harbor Boulevard.pon"), true);
        exchange.AddRequiredModel(net);
        exchange.Init(false);
        EXPECT_TRUE(exchange.SubscribeToBucket("sample-city"));
    }
    TSTimePlan& Plan(int node = 1) { return *AsSignal(net.NetNode(node))->SPlan(); }
    std::string Bytes(const fs::path& file) {
        net.SaveFile(file, TCNetwork::SaveMode::Copy);
        return FileContent(file);
    }

    struct Host : IEditorHost {
        bool IsLoaded(const TCNetwork&) const override { return true; }
    } host;
    TSNetwork net{host};
    TATMSIntegration exchange;
};

std::vector<int> TimingOf(const TSTimePlan& plan) {
    std::vector<int> figures{plan.mTimePlanControlType, plan.mTimePlanCycle,
                             plan.GetTimePlanOffset(), plan.GetRefPhaseOld(), plan.RefPos};
    for (int n = 1; n <= 8; ++n) {
        const TSPhase& phase = *plan.GetPhaseObject(n);
        figures.insert(figures.end(),
                       {phase.maxSplit, phase.mPhaseYellowTime, phase.mPhaseAllRedtime,
                        phase.mPhaseOffset, plan.GetRecall(n), plan.mTimePlanPhasePosn[n],
                        phase.mIsPedestrianPhase ? phase.mWalkTime + phase.mFlashDontWalkTime : 0});
    }
    return figures;
}

class Exchange : public testing::Test {
protected:
    Exchange() {
        CopySampleFolder(folder / "Exchange");
        for (const char* list : {"viewedguids.dat", "importedguids.dat"})
            fs::remove(ProgramDataPath(list));
    }
    TemporaryFolder folder;
};

TEST_F(Exchange, WhatOneUserExportsAnotherImportsInOneStep) {
    User ann(folder / "ann.ini"), bob(folder / "bob.ini");
    ann.net.NetNode(1)->mATMSControllerID = 77;
    ann.Plan().SetTimePlanData(1300, itCycle);
    ann.Plan().GetPhaseObject(1)->SetPhaseData(1, itLagging);
    ann.Plan().GetPhaseObject(4)->SetPhaseData(42, ityellowTime);
    ann.Plan().GetPhaseObject(6)->SetPhaseData(0, itAllRedTime);
    for (const auto& [value, item] :
         {std::pair{10, itWalkTime}, {20, itDontWalkTime}, {1, itPedPhase}})
        ann.Plan().GetPhaseObject(3)->SetPhaseData(value, item);
    ann.Plan().GetPhaseObject(6)->SetPhaseData(0, itPedPhase);
    EXPECT_THAT(ann.exchange.UploadIntersection(1, "PM", "", kBucket).at(0).sMessage,
                HasSubstr("Supported \"Reference To\""));
    ann.Plan().SetTimePlanData(refYellow, itRefPos);
    ann.Plan().SetTimePlanData(370, itOffset);
    bob.exchange.SetFilesViewed("");
    const std::string note = "say \"Id\": `no`, caf\xE9";
    ASSERT_TRUE(ann.exchange.UploadIntersection(1, "PM", note, kBucket).empty());
    EXPECT_FALSE(ann.exchange.GetNewFilesAvailable());
    EXPECT_TRUE(bob.exchange.GetNewFilesAvailable());

    const ExchangeFile file = bob.exchange.GetFiles(kBucket).at(0);
    EXPECT_EQ(file.NoteInfo, note);
    const std::string before = bob.Bytes(folder / "before.pon");
    EXPECT_TRUE(bob.exchange.ValidateTimingData(file, Now(), 1).empty());
    EXPECT_EQ(bob.exchange.ImportStagingData(file, 1), "Imported timing data successfully.");
    EXPECT_EQ(TimingOf(bob.Plan()), TimingOf(ann.Plan()));
    EXPECT_EQ(+bob.net.NetNode(1)->mATMSControllerID, 77);
    bob.net.undoMang.PerformUndo();
    EXPECT_TRUE(bob.Bytes(folder / "after.pon") == before);
}

TEST_F(Exchange, AFreeRunningSignalTravelsWithItsMaximumGreensAndRecalls) {
    User ann(folder / "ann.ini"), bob(folder / "bob.ini");
    ann.net.NetNode(1)->mATMSControllerID = 5;
    ann.net.ChangeNodeControlType(1, ACTUATED_CONTROLLER_TYPE);
    ann.Plan().GetPhaseObject(3)->SetPhaseData(190, itmaxSplit);
    for (int n = 1; n <= 8; ++n)
        ann.Plan().GetPhaseObject(n)->mPhaseRecall = n == 8 ? MAX_RECALL : NO_RECALL;
    ASSERT_TRUE(ann.exchange.UploadIntersection(1, "", "", kBucket).empty());
    const ExchangeFile file = bob.exchange.GetFiles(kBucket).at(0);
    bob.exchange.ValidateTimingData(file, Now(), 1);
    bob.exchange.ImportStagingData(file, 1);
    EXPECT_EQ(bob.Plan().mTimePlanControlType, SEMI_CONTROLLER_TYPE);
    EXPECT_EQ(+bob.Plan().GetPhaseObject(3)->maxSplit, 190);
    for (int n = 1; n <= 8; ++n)
        EXPECT_EQ(bob.Plan().GetRecall(n), n == 8 ? MAX_RECALL : NO_RECALL) << n;
}

TEST_F(Exchange, WholeSecondsFillTheCycleInEachRing) {
    User ann(folder / "ann.ini");
    constexpr int kTenths[] = {124, 324, 227, 225, 203, 245, 216, 236};
    for (int n = 1; n <= 8; ++n)
        ann.Plan().GetPhaseObject(n)->SetPhaseData(kTenths[n - 1], itmaxSplit);
    ann.Plan().GetPhaseObject(2)->SetPhaseData(true, itPedPhase);
    ann.Plan().GetPhaseObject(2)->SetPhaseData(71, itDontWalkTime);
    ann.Plan().SetTimePlanData(refYellow, itRefPos);
    ann.Plan().SetTimePlanData(-3, itOffset);
    TATMSStaging staged;
    ASSERT_EQ(staged.PopulateFromPontara(ann.net, 1), "");
    EXPECT_EQ(staged.Patterns_Offset, 0) << "a controller refuses one as long as its cycle";
    const auto& splits = staged.Splits_Expanded_Time[std::size_t(staged.Patterns_Split)];
    EXPECT_EQ(splits[1] + splits[2], splits[5] + splits[6]) << "they meet at the barrier";
    EXPECT_EQ(splits[1] + splits[2] + splits[3] + splits[4], staged.Patterns_Cycle);
    EXPECT_EQ(splits[5] + splits[6] + splits[7] + splits[8], staged.Patterns_Cycle);
    EXPECT_EQ(staged.Phase_Times_And_Options_Ped_Clr[2], 8) << "nobody crosses in less";
}

// Phase 4 begins at 61.5 s and needs all of its 38.5 s.
TEST_F(Exchange, WholeSecondsAreEnoughForWalkers) {
    User ann(folder / "ann.ini");
    TSPhase& crossing = *ann.Plan().GetPhaseObject(4);
    for (const auto& [value, item] : {std::pair{36, ityellowTime},
                                      {19, itAllRedTime},
                                      {1, itPedPhase},
                                      {70, itWalkTime},
                                      {260, itDontWalkTime}})
        crossing.SetPhaseData(value, item);
    constexpr int kTenths[] = {150, 350, 115, 385, 164, 336, 120, 380};
    for (int n = 1; n <= 8; ++n)
        ann.Plan().GetPhaseObject(n)->SetPhaseData(kTenths[n - 1], itmaxSplit);
    ann.Plan().SetTimePlanData(refYellow, itRefPos);
    TATMSStaging staged;
    ASSERT_EQ(staged.PopulateFromPontara(ann.net, 1), "");
    const auto& splits = staged.Splits_Expanded_Time[std::size_t(staged.Patterns_Split)];
    EXPECT_THAT(std::vector(&splits[1], &splits[1] + 8),
                ElementsAre(15, 35, 11, 39, 16, 34, 12, 38));
}

TEST_F(Exchange, WhatTheReceiverWouldMissOrNotExpectIsSaid) {
    User ann(folder / "ann.ini");
    ann.net.NetNode(1)->mATMSControllerID = 0;
    EXPECT_THAT(ann.exchange.UploadIntersection(1, "", "", kBucket).at(0).sMessage,
                HasSubstr("Controller ID is required for export."));

    const fs::path sample = folder / "Exchange" / kBucket / kSample;
    for (const auto& [cycle, said] : {std::pair{"100", ""},
                                      {"120", "\nThe cycle length is 100.0 s, the sum of the "
                                              "imported splits, and not the 120 s that the file "
                                              "names."}}) {
        PutFile(sample, QString::fromStdString(FileContent(sample))
                            .replace("Patterns_Cycle\": 100", QString("Patterns_Cycle\": ") + cycle)
                            .toStdString());
        const ExchangeFile file = ann.exchange.GetFiles(kBucket).at(0);
        ann.exchange.ValidateTimingData(file, Now(), 1);
        EXPECT_EQ(ann.exchange.ImportStagingData(file, 1),
                  std::string("Imported timing data successfully.") + said);
    }
}

TEST_F(Exchange, AFaultyFileIsRefusedWithItsReasonBeforeAnythingChanges) {
    const std::tuple<const char*, const char*, const char*> spoilt[] = {
        {"\"101\"", "\"12A\"", "Controller ID is required for import."},
        {"\n}}", "", "Controller ID is required for import."},
        {"\"Timing\"", "\"Other\"", "The file is damaged or cut short."},
        {"\"Patterns_Seqnc\"", "\"x\"",
         "Error importing Tellura timing. Patterns_Seqnc is missing"},
        {"[5, 10, 5,", "[5, 0, 5,", "The selected file is incomplete. Missing Min Green."},
        {"Red_Clr\": [", "Red_Clr\": null, \"x\": [", "incomplete. Missing Red Clearance."},
        {"[7, 8, 0, 0]", "[7, 0, 0, 0]",
         "The selected file is incomplete. Missing enabled phases from Ring and Barrier "
         "structure."},
        {"[7, 8, 0, 0]", "[7, 8, 99, 0]", "names a phase that does not exist"},
        {"Off_Ref\": 1", "Off_Ref\": 4", "Unknown Reference To from controller database: 4"},
        {"[3.5, 4.0,", "[3.5, 1e300,", "that no controller can have"},
        {"Enable_P\": [1,", "Enable_P\": [0,", "Pontara phases not in Controller: 1"}};
    User bob(folder / "bob.ini");
    const std::string before = bob.Bytes(folder / "before.pon");
    for (const auto& [good, bad, reason] : spoilt) {
        const QString text =
            QString::fromStdString(FileContent(SourceFolder() / "resources/exchange" / kSample));
        PutFile(folder / "Exchange" / kBucket / kSample,
                QString(text).replace(good, bad).toStdString());
        const ExchangeFile file = bob.exchange.GetFiles(kBucket).at(0);
        std::string reasons;
        for (const TIntegrationResult& result : bob.exchange.ValidateTimingData(file, Now(), 1))
            reasons += result.sMessage;
        EXPECT_THAT(reasons, HasSubstr(reason));
        bob.exchange.ImportStagingData(file, 1);
    }
    EXPECT_TRUE(bob.Bytes(folder / "after.pon") == before);
}

TEST_F(Exchange, AnUnreadableDateIsToldOfUnlessTheCheckRunsInTheBackground) {
    const fs::path file = folder / "Exchange" / kBucket / kSample;
    PutFile(file, QString::fromStdString(FileContent(file))
                      .replace("\"LastModified\": \"", "\"LastModified\": \"x")
                      .toStdString());
    User bob(folder / "bob.ini");
    ScriptedPrompts prompts{{mrOk}};
    EXPECT_TRUE(bob.exchange.GetNewFilesAvailable());
    bob.exchange.Init(true);
    EXPECT_EQ(bob.exchange.GetFiles(kBucket).at(0).uploadedOn, 0);
    EXPECT_THAT(prompts.asked, ElementsAre(HasSubstr("Z is invalid ")));
}

TEST_F(Exchange, KeysAndIdsNeverBecomePaths) {
    User bob(folder / "bob.ini");
    const std::string around = std::string("../Exchange/") + kBucket;
    for (const std::string& key : {around, std::string(kBucket), std::string()})
        EXPECT_FALSE(bob.exchange.SubscribeToBucket(key));
    EXPECT_TRUE(bob.exchange.GetFiles(around).empty());
    EXPECT_TRUE(HasErrors(bob.exchange.ValidateTimingData(
        {"../" + std::string(kBucket) + "/folder", kBucket, "1"}, Now(), 1)));
    EXPECT_THAT(FileContent(folder / "bob.ini"), testing::Not(HasSubstr("sample-city")));
    EXPECT_TRUE(bob.exchange.UnsubscribeFromBucket(kBucket));
    EXPECT_TRUE(bob.exchange.GetFiles(kBucket).empty());
}

TEST_F(Exchange, TheWizardLeadsFromTheMarkOnTheRibbonToTheImport) {
    CopySampleFolder(ProgramFolder() / "Sample Exchange");
    ASSERT_TRUE(TATMSIntegration().SubscribeToBucket("sample-city"));
    for (const char* name : {"Harbor Boulevard.pon", "Harbor Boulevard.sim"})
        fs::copy(SampleFile(name), folder / name);
    TfrmPontaraMain main;
    main.Start(folder / "Harbor Boulevard.pon");
    const auto marked = [&] {
        return main.Item("dxbATMS")->PictureName() == "central-system-news";
    };
    EXPECT_TRUE(QTest::qWaitFor(marked, 60'000));

    main.Item("actionATMSImport")->trigger();
    auto& wizard = dynamic_cast<TviewModelATMSImport&>(
        *TMVVMController::GetInstance().GetFormAtPosition(vpRight)->GetViewModel());
    for (int step = 0; step < 3; ++step) wizard.RequestNextStep();
    EXPECT_EQ(wizard.NextLabel(), ""); // it waits for an intersection
    main.DoOpenPropertyForm(cwMap, 1, 0, true, fvSidePanel);
    dynamic_cast<TMapWnd&>(*main.ChildForm(cwMap)).OnNodeID.Fire(1);
    EXPECT_EQ(wizard.PreviousLabel(), "Back: Select Time and Date");
    wizard.RequestNextStep();
    EXPECT_THAT(wizard.NodeInfoBlock(),
                ElementsAre("ATMS Controller ID: 101", "Control Type: Actuated-Coordinated",
                            "Pattern: 3", "Cycle Length: 100", "Force-Off Mode: Fixed"));
    wizard.RequestNextStep();
    const TCTimePlan& plan = *main.FLoadedNetwork->NetNode(1)->Plan();
    EXPECT_EQ(plan.GetTimePlanOffset(), 170);
    EXPECT_EQ(+plan.GetCPhaseObject(8)->maxSplit, 290);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !marked(); }, 60'000));

    // the program ends during a check
    TMVVMController::GetInstance().AddToUpdateUIChanges(mdlATMSIntegration);
    main.DoUpdateUI();
}

} // namespace

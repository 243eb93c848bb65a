#include "NetworkBuilder.h"
#include "PonDataAccFrm.h"
#include "PonErrorMemoFrm.h"
#include "PonMainFrm.h"
#include "PonNodeSUnit.h"
#include "PonTimeTrackerFrm.h"
#include "ScriptedPrompts.h"
#include "SettingsEdit.h"
#include "TemporaryFolder.h"
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <QTabWidget>

namespace {

class DataAccess : public testing::Test {
protected:
    DataAccess() {
        window.Start();
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.Signal(5, 0, 0);
        town.Crossroads(5, 900, {.south = 1, .north = 2, .west = 3, .east = 4});
        town.Timing(5, PRETIMED_CONTROLLER_TYPE, 0, {{2, 50}, {6, 50}, {4, 40}, {8, 40}});
        trans.end();
        net.NetworkFileName = folder / "town.pon";
        net.mNetworkIsChanged = false;
    }
    ~DataAccess() override { delete TErrorMemoWnd::Current(); }

    void AddIntersection9() {
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.Signal(9, 3000, 0);
        town.Crossroads(9, 900, {.south = 6, .north = 7, .west = 4, .east = 8});
        trans.end();
        net.mNetworkIsChanged = false;
    }
    TDataAcc& Open(const char* command) {
        window.Item(command)->trigger();
        for (QDialog* dialog : window.findChildren<QDialog*>())
            if (auto* access = dynamic_cast<TDataAcc*>(dialog)) return *access;
        throw std::runtime_error("no window");
    }
    static QStringList Offered(const QComboBox* box) {
        QStringList items;
        for (int i = 0; i < box->count(); ++i) items += box->itemText(i);
        return items;
    }

    TemporaryFolder folder;
    ScriptedPrompts prompts{{.result = mrOk}};
    TfrmPontaraMain window;
    TSNetwork& net = *window.FLoadedNetwork;
};

TEST_F(DataAccess, CountsAreChosenScannedAndRead) {
    PutFile(folder / "days/V160315.csv", "TIME,INTID,NBT\n0715,5,70\n0730,5,101\n0745,5,112\n");
    window.DoSetCurrentI(5);
    TDataAcc& access = Open("miKTDFReadVolumes");
    EXPECT_TRUE(access.IntRad->isChecked());
    access.StyleRd->setCurrentIndex(vsByDateCSV);
    prompts.answers.push_back({.files = {folder / "days"}});
    access.SelectFile();
    while (access.InScan()) access.ContinueScan();
    EXPECT_EQ(Offered(access.TimeTo), (QStringList{"0730", "0745", "0800"}));
    EXPECT_EQ(Offered(access.DateFrom), QStringList{"03/15/2016"});

    access.TimeFrom->setEditText("0730");
    access.TimeTo->setCurrentIndex(2);
    for (QComboBox* date : {access.DateFrom, access.DateTo}) date->setCurrentIndex(0);
    access.Read();
    EXPECT_EQ(access.Panel1->text(), "Read Volumes, 1 of 1 Intersections Read. 2 Records.");
    EXPECT_EQ(net.NetNode(5)->GetLG(2, LN_THRU)->mLaneGroupVolume, 426);

    // the scenario has followed, and there is one file
    access.TabbedNotebook1->setCurrentIndex(TDataAcc::WriteVolume);
    EXPECT_EQ(access.TimeWr->currentText() + access.DowWr->text() +
                  access.ActiveFile[TDataAcc::WriteVolume]->text(),
              "0730TueVOLUME.CSV");
    access.Write();
    EXPECT_TRUE(exists(folder / "VOLUME.CSV"));
    access.TabbedNotebook1->setCurrentIndex(TDataAcc::ReadVolume);
    EXPECT_EQ(access.StyleRd->currentIndex(), vsByDateCSV);
}

TEST_F(DataAccess, PagesNameWhatIsReadAndAWriteReplacesOnlyADayThatWasTyped) {
    constexpr int kFormerDay = 42000, kPiDay = 42443, // 14 March 2016
        kFarDay = 73050;                              // 31 December 2099
    const auto counts = [](const std::string& day, const std::string& next) {
        return "DATE,TIME,INTID,NBT\n" + day + ",2330,5,70\n" + day + ",2345,5,90\n" + next +
               ",0000,5,80\n" + next + ",0015,5,60\n";
    };
    TDataAcc& access = Open("miKTDFReadVolumes");
    access.TimeFrom->setEditText("2330");
    access.TimeTo->setEditText("0030");
    const auto read = [&](const std::string& content) {
        PutFile(folder / "VOLUME.CSV", content);
        access.Read();
        EXPECT_EQ(net.NetNode(5)->GetLG(2, LN_THRU)->mLaneGroupVolume, 300);
        EXPECT_EQ(double{net.dataDate}, kFormerDay);
        return net.dataDateDisp;
    };
    net.dataDate = net.dataDateDisp = kFormerDay;
    EXPECT_EQ(read(counts("3/14/2016", "3/15/2016")), kPiDay);
    EXPECT_EQ(+net.dataTime, 23 * 60 + 30);
    EXPECT_EQ(+net.dataTimeDisp, 23 * 60 + 30);
    net.undoMang.PerformUndo();
    EXPECT_EQ(+net.dataDateDisp, kFormerDay);

    EXPECT_EQ(read(counts("12/31/2099", "1/1/2100")), kFarDay);
    EXPECT_EQ(read(counts("3/14/2016", "3/15/2016")), kPiDay) << "that date came with its counts";
    net.dataDateDisp = kFarDay + 1;
    EXPECT_EQ(read(counts("3/14/2016", "3/15/2016")), kFarDay + 1) << "a projection was typed";

    for (QComboBox* time : {access.TimeFrom, access.TimeTo}) time->setEditText("");
    for (const char* later : {"", "3/16/2016,1600,5,90\n"}) { // what covers more names no hour
        PutFile(folder / "VOLUME.CSV",
                std::string("DATE,TIME,INTID,NBT\n3/16/2016,0715,5,70\n3/16/2016,0800,5,90\n") +
                    later);
        access.Read();
        EXPECT_EQ(std::pair(+net.dataTime, +net.dataTimeDisp), std::pair(435, 435));
    }

    net.dataDateDisp = kFormerDay;
    PutFile(folder / "VOLUME.CSV", "60 Minute Counts\nDATE,TIME,INTID,NBT\n3/14/2016,0700,5,300\n");
    for (const bool typed : {false, true}) {
        access.TabbedNotebook1->setCurrentIndex(TDataAcc::ReadVolume);
        for (QComboBox* date : {access.DateFrom, access.DateTo})
            date->setEditText(typed ? "03/14/2016" : "");
        access.Read();
        EXPECT_EQ(std::pair(+net.dataDateDisp, +net.dataTimeDisp), std::pair(kPiDay, 420));
        net.NetNode(5)->GetLG(2, LN_THRU)->SetData(350, itVolume); // balanced
        access.TabbedNotebook1->setCurrentIndex(TDataAcc::WriteVolume);
        if (typed) prompts.answers = {{mrYes}};
        access.Write();
        EXPECT_THAT(
            FileContent(folder / "VOLUME.CSV"),
            testing::HasSubstr(typed ? "3/14/2016,0700,5,,350," : "3/14/2016,0700,5,,300,"));
    }

    access.TabbedNotebook1->setCurrentIndex(TDataAcc::ReadVolume);
    net.dataDate = net.dataDateDisp = kFarDay + 1;
    access.Read();
    EXPECT_EQ(double{net.dataDate}, kFarDay + 1) << "its volumes would replace those counts";
    net.dataDate = net.dataDateDisp = kPiDay;

    AddIntersection9(); // which has none of the recount
    for (QComboBox* date : {access.DateFrom, access.DateTo}) date->setEditText("");
    PutFile(folder / "VOLUME.CSV", "60 Minute Counts\nDATE,TIME,INTID,NBT\n3/21/2016,0800,5,310\n");
    for (const auto& [typed, hour] : {std::pair{"", 420}, {"0800", 480}}) {
        access.TimeFrom->setEditText(typed);
        access.Read();
        EXPECT_EQ(std::pair(+net.dataDateDisp, +net.dataTimeDisp), std::pair(kPiDay, hour));
    }
    net.mNetworkIsChanged = false;
}

TEST_F(DataAccess, AWriteAsksBeforeItReplacesOtherVolumes) {
    AddIntersection9();
    const std::filesystem::path file = folder / "VOLUME.CSV";
    const std::string counts = "60 Minute Counts\nDATE,TIME,INTID,NBT,SWT\n"
                               "3/14/2016,0700,5,300,\n3/14/2016,0700,9,,20\n"
                               "3/14/2016,0700,5A,110,\n3/14/2016,0800,5,290,\n";
    PutFile(file, counts);
    TDataAcc& access = Open("miKTDFWriteVolumes");
    access.DateWr->setEditText("03/14/2016");
    const auto write = [&](const char* hour, int through,
                           std::deque<ScriptedPrompts::Answer> answers) {
        net.NetNode(5)->GetLG(2, LN_THRU)->SetData(through, itVolume);
        access.TimeWr->setEditText(hour);
        prompts.answers = std::move(answers);
        prompts.asked.clear();
        access.Write();
        EXPECT_THAT(prompts.answers, testing::IsEmpty());
        return access.Panel1->text().toStdString();
    };
    const std::string none = "Write Volumes, No Intersections Written.",
                      both = "Write Volumes, 2 Intersections' Volumes Written.";
    EXPECT_EQ(write("0700", 350, {{mrNone}}), none) << "Enter";
    EXPECT_EQ(prompts.asked.front(),
              "\"VOLUME.CSV\" has other volumes for 2 intersections on 03/14/2016 at 0700.\n"
              "Replace them?");
    EXPECT_EQ(FileContent(file), counts);
    access.TimeWr->setEditText("");
    access.Write();
    EXPECT_EQ(FileContent(file), counts);

    EXPECT_EQ(write("0900", 350, {}), both) << "nothing is lost";
    EXPECT_EQ(write("0700", 350, {{mrYes}}), both);
    EXPECT_EQ(write("0700", 350, {}), both) << "the same once more";
    EXPECT_THAT(FileContent(file), testing::HasSubstr("3/14/2016,0700,5A,,110,"));
    EXPECT_EQ(write("0800", 290, {}), both);
    PutFile(file, "60 Minute Counts\nDATE,TIME,INTID,NBT,NBPD\n3/14/2016,0700,5,350,33\n");
    EXPECT_EQ(write("0700", 350, {{mrNo}}), none) << "the pedestrians would be lost";
    PutFile(file, counts + '\0');
    EXPECT_EQ(write("0700", 350, {}), none) << "it holds more than text, and can't be written";
    net.mNetworkIsChanged = false;
}

TEST_F(DataAccess, AWriteAsksOnceBeforeVolumesJoinTheCountsOfOthers) {
    const std::filesystem::path file = folder / "VOLUME.CSV";
    const std::string names = "Smith Inc.\nDATE,TIME,INTID,NBT\n",
                      counts = names + "3/14/2016,0700,5,53\n3/14/2016,0715,5,57\n\nTotal,,,,110\n";
    TDataAcc& access = Open("miKTDFWriteVolumes");
    access.DateWr->setEditText("03/14/2016");
    access.TimeWr->setEditText("0700");
    PutFile(file, counts);
    prompts.answers = {{mrNone}, {mrYes}};
    access.Write();
    EXPECT_EQ(prompts.asked.back(),
              "\"VOLUME.CSV\" holds counts, which will be read together with these volumes.\n"
              "Add the volumes to it?");
    EXPECT_EQ(FileContent(file), counts) << "Enter";
    access.Write();
    EXPECT_NE(FileContent(file), counts);
    access.TimeWr->setEditText("0800");
    access.Write();
    for (const std::string& content : {std::string(), names}) { // nobody has counted yet
        PutFile(file, content);
        access.Write();
        EXPECT_EQ(access.Panel1->text(), "Write Volumes, 1 Intersections' Volumes Written.");
    }
    net.mNetworkIsChanged = false;
}

TEST_F(DataAccess, WrittenPlansAreOffered) {
    window.DoSetCurrentI(5);
    window.DoSetCurrentD(2);
    TDataAcc& access = Open("miKTDFTiming");
    EXPECT_TRUE(access.NetRad->isChecked());
    for (const char* plan : {"pm", "am"}) {
        access.TimePlanCombo->setEditText(plan);
        access.Write();
    }
    EXPECT_EQ(access.Panel1->text(), "Write Timings, 1 Intersections' Timings Written.");
    EXPECT_EQ(access.TimePlanCombo->currentText(), "AM") << "as it is in the file";
    EXPECT_EQ(Offered(access.TimePlanCombo), (QStringList{"AM", "PM"}));
    EXPECT_TRUE(net.mNetworkIsChanged) << "else the next write would be proposed as the former one";

    const std::string morning = FileContent(folder / "TIMING.CSV");
    net.NetNode(5)->GetLG(2, LN_THRU)->SetData(2, IT_LANE_GROUP_LANES);
    net.NetNode(5)->SetNodeData(330, itOffset); // the evening's
    prompts.answers = {{mrNone}, {mrYes}};
    access.Write();
    EXPECT_EQ(prompts.asked.back(),
              "\"TIMING.CSV\" has other timings for 1 intersection in plan AM.\n"
              "Replace them?");
    EXPECT_EQ(FileContent(folder / "TIMING.CSV"), morning);
    for (int twice = 0; twice < 2; ++twice) access.Write();
    EXPECT_NE(FileContent(folder / "TIMING.CSV"), morning);

    net.mNetworkIsChanged = false;
    for (int page = 0; page < access.TabbedNotebook1->count(); ++page)
        access.TabbedNotebook1->setCurrentIndex(page);
    access.hide();
    EXPECT_FALSE(net.mNetworkIsChanged) << "who only looks has nothing to save";
}

TEST_F(DataAccess, AnUndoneReadLeavesTheTimesAndDatesForTheNext) {
    PutFile(folder / "VOLUME.CSV", "DATE,TIME,INTID,NBT\n3/15/2016,715,5,70\n3/15/2016,730,5,90\n");
    for (const bool again : {false, true}) {
        TDataAcc& access = Open("miKTDFReadVolumes");
        if (!again) {
            access.TimeFrom->setEditText("0730");
            access.DateFrom->setEditText("03/15/2016");
        }
        access.Read();
        EXPECT_EQ(net.NetNode(5)->GetLG(2, LN_THRU)->mLaneGroupVolume, 360);
        net.undoMang.PerformUndo();
        access.hide();
        net.mNetworkIsChanged = false;
        prompts.answers.push_back({mrOk});
    }
    prompts.answers.clear();
}

TEST_F(DataAccess, AnUndoneReadTakesTheNameOfItsPlanAlong) {
    TDataAcc& access = Open("miKTDFTiming");
    const auto run = [&](const char* plan, void (TDataAcc::*action)()) {
        access.TimePlanCombo->setEditText(plan);
        (access.*action)();
    };
    run("pm", &TDataAcc::Write);
    AsSignal(net.NetNode(5))->SPlan()->SetTimePlanData(170, itOffset);
    run("am", &TDataAcc::Write);
    run("night", &TDataAcc::Read);
    EXPECT_FALSE(net.undoMang.CanUndo()) << "there is none";
    run("pm", &TDataAcc::Read);
    EXPECT_EQ(net.dataTiming.str(), "PM");
    // On the way back from the map, what has been typed since the read stays.
    for (const auto& [typed, shown] : {std::pair{"pm", "AM"}, {"evening", "evening"}}) {
        access.TimePlanCombo->setEditText(typed);
        for (QWidget* next : {static_cast<QWidget*>(&window), static_cast<QWidget*>(&access)}) {
            next->activateWindow();
            QApplication::processEvents();
            if (next == &window) net.undoMang.PerformUndo();
        }
        EXPECT_EQ(net.dataTiming.str(), "AM");
        EXPECT_EQ(access.TimePlanCombo->currentText(), shown);
        net.undoMang.PerformRedo();
        access.hide();
        access.show();
    }
    net.undoMang.PerformUndo();
    access.hide();
    net.mNetworkIsChanged = false;
    prompts.answers.push_back({mrOk});
    EXPECT_EQ(Open("miKTDFTiming").TimePlanCombo->currentText(), "AM");
}

// What has been chosen and typed is for the next read or write, whatever happens beside it.
TEST_F(DataAccess, FollowsTheNetworkAndBeginsAnewOnlyWithAnother) {
    AddIntersection9();
    window.DoSetCurrentI(5);
    TDataAcc& access = Open("miKTDFWriteVolumes");
    const auto chosen = [&] { return access.IntList->currentData().toInt(); };
    const auto renumber = [&](int from, int to) {
        NetTrans step(net);
        net.NetNode(from)->SetNodeData(to, itNodeNumber);
    };
    {
        const SettingsEdit scenario(net);
        net.dataTime = 17 * 60;
    }
    access.hide();
    EXPECT_EQ(+net.dataTime, 17 * 60);
    access.show();

    access.TimeWr->setEditText("0800");
    TfrmTimeTracker().SetIsGlobalDisabled(true); // it would ask for a name
    prompts.answers = {{.files = {folder / "evening.pon"}}};
    window.Item("dxbSaveAs")->trigger();
    for (QWidget* next : {static_cast<QWidget*>(&window), static_cast<QWidget*>(&access)}) {
        next->activateWindow();
        QApplication::processEvents();
    }
    EXPECT_TRUE(access.IntRad->isChecked());
    EXPECT_EQ(access.TimeWr->currentText(), "0800");

    renumber(5, 9);
    EXPECT_EQ(chosen(), 9) << "both have changed their numbers";
    renumber(9, 20);
    EXPECT_EQ(chosen(), 20);
    net.DeleteNode(20, false);
    access.DateWr->setEditText("03/15/2016");
    access.Write();
    EXPECT_FALSE(exists(folder / "VOLUME.CSV")) << "none is not all";
    net.undoMang.PerformUndo();
    EXPECT_EQ(chosen(), 20) << "it is back";

    net.ClearUpdate();
    EXPECT_NE(access.DateWr->currentText(), "03/15/2016");
    EXPECT_TRUE(access.NetRad->isChecked());
}

TEST_F(DataAccess, KeepsWhatWasTypedWhenTheSameFileIsReadAgain) {
    ASSERT_TRUE(net.SaveFileEx(folder / "town.pon", false, TCNetwork::FileFormat::Current));
    window.DoSetCurrentI(5);
    TDataAcc& access = Open("miKTDFWriteVolumes");
    access.TimeWr->setEditText("0800");
    ASSERT_EQ(net.OpenFile(folder / "town.pon", true),
              TSNetwork::OpenResult::Opened); // as who reads a colleague's network does
    EXPECT_TRUE(access.IntRad->isChecked());
    EXPECT_EQ(access.TimeWr->currentText(), "0800");
}

} // namespace

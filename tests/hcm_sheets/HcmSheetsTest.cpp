#include "EntryNotices.h"
#include "Hcm6thComponent.h"
#include "HcmSignalFields.h"
#include "HcmWindow.h"
#include "PonPropForm.h"
#include "Printer.h"
#include "SheetNames.h"
#include <QComboBox>
#include <QTabBar>
#include <random>

using testing::Contains;
using testing::HasSubstr;

namespace {

// ---- signals ----

// NBT has 710 veh/h in two lanes and 35.5 s of green in 100 s; a lane takes 1900 / 1.02 veh/h in
// 2010 and 1870 later.
TEST_F(HcmWindow, TheSignalSheetFollowsAnEditAndItsUndo) {
    StartWithSignal();
    Open(cwHCM2010AutoForm);
    EXPECT_EQ(Text("NBT", "HCM 2010 Capacity (veh/h)"), "1256");
    const std::string delay = Text("1", "HCM Control Delay(s)");
    Enter("NBT", "Traffic Volume (vph)", "1256");
    EXPECT_EQ(Text("NBT", "HCM Volume/Capacity"), "1.000");
    EXPECT_GT(std::stod(Text("1", "HCM Control Delay(s)")), std::stod(delay));
    Undo();
    EXPECT_EQ(Text("1", "HCM Control Delay(s)"), delay);
}

TEST_F(HcmWindow, The6thScreenAsksItsEngineOnceForAnEdit) {
    static int runs;
    struct Counting : EngineHcm6thComponent {
        std::string ComputeJSON(std::string_view request) override {
            ++runs;
            return EngineHcm6thComponent::ComputeJSON(request);
        }
    };
    CoHCM6thInterface::Register([] { return std::make_unique<Counting>(); });
    StartWithSignal();
    Open(cwDXHCM6thAuto);
    CoHCM6thInterface::Register({});
    EXPECT_EQ(Text("NBT", "HCM 6th Capacity (veh/h)") + " " +
                  Text("NBT", "HCM Lane Group Delay(s/veh)"),
              "1262 27.8");
    runs = 0;
    Enter("NBT", "Traffic Volume (vph)", "631");
    EXPECT_EQ(runs, 1);
    EXPECT_EQ(Text("NBT", "HCM Volume/Capacity"), "0.500");

    Enter("NBT", "HCM Platoon Ratio", "1.33");
    EXPECT_EQ(Text("NBT", "HCM Platoon Ratio"), "1.33");
    Go("NBT", "HCM Platoon Ratio");
    Press(Qt::Key_F12);
    EXPECT_EQ(Text("NBT", "HCM Platoon Ratio"), "1.00");
    Enter("1", "Sneakers Per Cycle (veh)", "3");
    EXPECT_EQ(Text("1", "Sneakers Per Cycle (veh)"), "3.0");
    for (int step = 0; step < 4; ++step) Undo();
    EXPECT_EQ(Text("1", "Sneakers Per Cycle (veh)") + " " + Text("NBT", "Traffic Volume (vph)"),
              "2.0 710");
}

TEST(Hcm6thFields, TheLevelFollowsTheExactDelayAndNotTheShownOne) {
    TestSignal signal;
    auto results = std::make_unique<SIM_HCM6th>(signal.Results<Hcm6th>());
    const auto [timer, slot] = *results->FindTimerSlot(2); // NBT
    results->TimerGroupUniformDelay[1][timer][slot] = 10.04F;
    results->TimerGroupIncDelay[1][timer][slot] = results->TimerGroupD3Delay[1][timer][slot] = 0;
    SIM_HCM6th::Install(signal.Node(), std::move(results));
    EXPECT_EQ(hcm6th::GetHCMLaneGroupDelay(signal.Group("NB", LN_THRU)), 10.0);
    EXPECT_EQ(hcm6th::GetHCMLaneGroupLOS(signal.Group("NB", LN_THRU)), "B");
}

// f = 0.858 / (1 - 0.0057 x (width - 12)) / (1 + 0.0402 x lanes closed), of an approach of four 12
// ft lanes.
TEST_F(HcmWindow, AWorkZoneTakesThePresentWidthUntilOneIsEntered) {
    StartWithSignal();
    Open(cwDXHCM6thAuto, NB);
    Go("NBT", "Work zone on approach?");
    Press(Qt::Key_Space);
    EXPECT_EQ(std::stod(Text("NBT", "Total Approach Width")), 48);
    Enter("NBT", "Total Approach Width", "24");
    EXPECT_NEAR(std::stod(Text("NBT", "HCM 6th Capacity (veh/h)")),
                1261.6 * 0.858 / (1 - 0.0057 * 12), 1);

    Enter("NBT", "Lanes open during work zone", "1");
    EXPECT_EQ(Text("NBT", "Lanes open during work zone"), "1");
    Go("NBT", "Lanes open during work zone");
    Press(Qt::Key_F12);
    EXPECT_EQ(Text("NBT", "Lanes open during work zone"), "2");
}

TEST_F(HcmWindow, AnApproachHasItsDelayAlsoWhereNobodyDrivesStraightOn) {
    TestSignal signal;
    signal.Lanes("EB", {1, 60}, {0, 0}, {1, 45});
    Start(signal.net);
    for (const eChildWindow kind : {cwHCM2010AutoForm, cwDXHCM6thAuto}) {
        Open(kind);
        const double left = std::stod(Text("EBL", "HCM Lane Group Delay(s/veh)")),
                     right = std::stod(Text("EBR", "HCM Lane Group Delay(s/veh)"));
        EXPECT_NEAR(std::stod(Text("EBT", "HCM Approach Delay (s/veh)")),
                    (60 * left + 45 * right) / 105, 0.1);
        EXPECT_EQ(Text("EBT", "HCM Lane Group Delay(s/veh)"), "");
    }
}

// Only the 6th edition counts the delay that is entered for it.
TEST_F(HcmWindow, ATurnRoundAnIslandHasNoLevelOfTheSignal) {
    TestSignal signal;
    signal.Leg("WB").SetData(1, itChannel);
    signal.Group("WB", LN_RIGHT_TURN).mHCM6thUnsigDelayChooseToInclude = true;
    signal.Group("WB", LN_RIGHT_TURN).mHCM6thIntUnsigDelayN = 3850;
    Start(signal.net);
    for (const auto& [kind, figures] : {std::pair{cwHCM2010AutoForm, "0.0 "},
                                        {cwHCM6thAutoForm, "38.5 D"},
                                        {cwDXHCM6thAuto, "38.5 D"}}) {
        Open(kind);
        EXPECT_EQ(Text("WBR", "HCM Lane Group Delay(s/veh)") + " " +
                      Text("WBR", "HCM Lane Group LOS"),
                  figures)
            << kind;
    }
}

TEST_F(HcmWindow, F12AndAnEmptiedCellBringTheNetworksDefaultsBack) {
    StartWithSignal();
    net.yellowTime = 36;
    const auto entered = [&](const char* label, const char* text, Qt::Key key) {
        Enter("NBT", label, text);
        const std::string before = Text("NBT", label);
        Go("NBT", label);
        Press(key);
        Press(Qt::Key_Tab);
        return before + " " + Text("NBT", label);
    };
    Open(cwHCM2010AutoForm);
    EXPECT_EQ(entered("Growth Factor", "1.13", Qt::Key_F12), "1.13 1.00");
    EXPECT_EQ(entered("Startup Lost Time (s)", "2.6", Qt::Key_F12), "2.6 2.0");
    for (const eChildWindow kind : {cwHCM2010AutoForm, cwDXHCM6thAuto}) {
        Open(kind);
        EXPECT_EQ(entered("Ideal Satd. Flow (vphpl)", "1750", Qt::Key_F12), "1750 1900");
        EXPECT_EQ(entered("Peak Hour Factor", "0.8", Qt::Key_F12), "0.80 0.92");
        EXPECT_EQ(entered("Percent Heavy Vehicles (%)", "9", Qt::Key_F12), "9 2");
        EXPECT_EQ(entered("Lane Width (ft)", "10", Qt::Key_F12), "10 12");
        EXPECT_EQ(entered("Yellow Time (s)", "4", Qt::Key_F12), "4.0 3.6");
    }
    EXPECT_EQ(entered("Ideal Satd. Flow (vphpl)", "1750", Qt::Key_Delete), "1750 1900");
    EXPECT_EQ(entered("Peak Hour Factor", "0.8", Qt::Key_Delete), "0.80 0.92");
}

TEST_F(HcmWindow, TurnsOnRedThatAreTakenBackAreNoneAlsoAfterAPage) {
    StartWithSignal();
    for (const eChildWindow kind : {cwHCM2010AutoForm, cwHCM6thAutoForm, cwDXHCM6thAuto}) {
        Open(kind);
        const auto figures = [&] {
            return Text("NBR", "Right Turn on Red Volume (vph)") + " of " +
                   Text("NBR", "Adjusted Flow Rate (veh/h)");
        };
        EXPECT_EQ(figures(), "0 of 95");
        for (const Qt::Key key : {Qt::Key_0, Qt::Key_Delete, Qt::Key_F12}) {
            Enter("NBR", "Right Turn on Red Volume (vph)", "50");
            AsSignal(net.NetNode(1))->CalcHCMDelay(); // as a page does
            EXPECT_EQ(figures(), "50 of 45");
            Go("NBR", "Right Turn on Red Volume (vph)");
            Press(key);
            Press(Qt::Key_Tab);
            EXPECT_EQ(figures(), "0 of 95") << kind << ", key " << key;
        }
    }
}

TEST_F(HcmWindow, AnAllWayStopWithTooManyLanesHasNoRatioOfZero) {
    TestSignal signal;
    signal.net.ChangeNodeControlType(1, UNSIGNALLED_CONTROLLER_TYPE);
    ForEachApproach(*signal.net.NetNode(1),
                    [](TSApproach& leg) { leg.SetData(UNSIGNAL_STOP, itUnsig); });
    Start(signal.net);
    Open(cwTiming);
    for (const char* label : {"Max v/c Ratio:", "Intersection Delay (s):", "Intersection LOS:"})
        EXPECT_EQ(Text("1", label), "Error") << label;
}

TEST_F(HcmWindow, WhereStreetsOnlyMergeNobodyWaitsButNoMethodTellsTheRatio) {
    TestSignal signal(TestSignal::Legs::NoNorthLeg);
    signal.net.ChangeNodeControlType(1, UNSIGNALLED_CONTROLLER_TYPE);
    ForEachApproach(*signal.net.NetNode(1),
                    [](TSApproach& leg) { leg.SetData(UNSIGNAL_FREE, itUnsig); });
    signal.net.SetAllLnGrps(0, itVolume, "%any%", {});
    signal.Group("EB", LN_THRU).SetData(830, itVolume);
    signal.Group("NB", LN_RIGHT_TURN).SetData(310, itVolume);
    Start(signal.net);
    Open(cwTiming);
    EXPECT_EQ(Text("1", "Max v/c Ratio:"), "Error");
    EXPECT_EQ(Text("1", "Intersection Delay (s):"), "0.0");
}

TEST_F(HcmWindow, F12EmptiesAListOfPhases) {
    StartWithSignal();
    Open(cwHCM2010AutoForm);
    ASSERT_NE(net.NetNode(1)->GetLG(NB, LN_LEFT_TURN)->ProtPhases()[0], 0);
    Go("NBL", "Protected Phases");
    Press(Qt::Key_F12);
    EXPECT_EQ(net.NetNode(1)->GetLG(NB, LN_LEFT_TURN)->ProtPhases()[0], 0);
}

TEST_F(HcmWindow, PrintWindowWritesTheReportOfAFullSheet) {
    StartWithSignal();
    Open(cwHCM2010AutoForm);
    ChosenPrinter().name.clear();
    ChosenPrinter().askedFor = true;
    const ScriptedPrompts saveAs{{.files = {folder / "sheet.pdf"}}};
    window.Item("dxbPrintWindow")->trigger();
    EXPECT_TRUE(std::filesystem::exists(folder / "sheet.pdf"));
}

TEST_F(HcmWindow, TheNodeLabelLeavesTheTabsFreeInANarrowWindow) {
    StartWithSignal();
    window.resize(900, 600);
    for (const eChildWindow kind : {cwDXHCM6thAuto, cwHCM6thBicycleForm}) {
        Open(kind);
        const auto* tabs = window.GetCurrentChildForm()->findChild<QTabBar*>();
        EXPECT_LE(tabs->mapTo(window.ChildFormPanel, tabs->rect().topRight()).x(),
                  window.findChild<QWidget*>("pnlNodeIntersection")->x());
        EXPECT_TRUE(window.Item("dxbHCM6thEdition")->Down());
    }
}

TEST_F(HcmWindow, TheScrollBarOfTheIntersectionsGridHidesNoFigures) {
    StartWithSignal();
    for (const int height : {800, 860, 800}) { // with a scroll bar and without
        Open(cwMap);
        window.resize(1300, height);
        Open(cwDXHCM6thAuto);
        const TPropSheet& grid = *Find("1", "Cycle Length (s)").grid;
        EXPECT_EQ(grid.height() < grid.ExternalHeight(), height == 800);
        EXPECT_EQ(grid.width(), grid.ExternalWidth(grid.height()));
    }
}

TEST_F(HcmWindow, TabsLeadThroughTheModesOfASignal) {
    StartWithSignal();
    Open(cwDXHCM6thAuto);
    const auto choose = [&](int mode) {
        auto* tabs = window.GetCurrentChildForm()->findChild<QTabBar*>();
        QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(mode).center());
        const eChildWindow opened = InFront();
        // they stay under the mouse
        EXPECT_EQ(window.GetCurrentChildForm()->findChild<QTabBar*>()->x(), tabs->x());
        return opened;
    };
    ASSERT_EQ(choose(1), cwHCM6thPedForm);
    EXPECT_EQ(Text("1", "Pedestrian Delay (s/p)"), "50.0"); // without a walk time: half the cycle
    Enter("1", "Crosswalk Length (ft)", "80");
    EXPECT_EQ(Find("1", "Crosswalk Length (ft)").grid->CellState(1, 1), csOverride);
    Go("1", "Crosswalk Length (ft)");
    Press(Qt::Key_F12);
    EXPECT_EQ(Find("1", "Crosswalk Length (ft)").grid->CellState(1, 1), csNormal);
    ASSERT_EQ(choose(2), cwHCM6thBicycleForm);
    Enter("1", "Bicycle Saturation Flow Rate (b/h)", "1000");
    EXPECT_NEAR(std::stod(Text("3", "Bicycle Lane Capacity (bike/h)")), 355, 1); // NB
    EXPECT_EQ(choose(0), cwDXHCM6thAuto);
}

TEST_F(HcmWindow, ASheetGivesWayWhenItsNodeChanges) {
    TestSignal narrow; // a roundabout's entries have two lanes at most
    for (const char* leg : {"NB", "SB", "EB", "WB"})
        narrow.Lanes(leg, {1, 60}, {1, 310}, {0, 45, true});
    Start(narrow.net);
    for (const auto& [signal, roundabout] :
         {std::pair{cwHCM2010AutoForm, cwHCM2010RoundaboutPropertyForm},
          {cwDXHCM6thAuto, cwHCM6thRoundaboutPropertyForm}}) {
        Open(signal);
        net.ChangeNodeControlType(1, CIRCLE_CONTROLLER_TYPE);
        EXPECT_EQ(InFront(), roundabout);
        Undo();
        EXPECT_EQ(InFront(), signal);
    }
}

// It is where the entry is mended, now or when the sheet is opened again.
TEST_F(HcmWindow, TheSignalSheetSaysWhatItsAnalysisRefusesAndStays) {
    StartWithSignal();
    Open(cwHCM2010AutoForm);
    const QLabel& status = *window.findChild<StatusPanel*>()->Status;
    const std::string delay = Text("NBT", "HCM Lane Group Delay(s/veh)");
    EXPECT_NE(delay, "");
    const struct {
        const char *label, *entry, *said;
    } cases[] = {{"Protected Phases", "2 4", "phas"}, // the method knows one phase to a movement
                 {"Yellow Time (s)", "7", "ellow"},
                 {"All-Red Time (s)", "7", "ed"},
                 {"Minimum Green (s)", "1", "Min green"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.label);
        Enter("NBT", c.label, c.entry);
        for (const bool again : {false, true}) {
            if (again) Open(cwMap), Open(cwHCM2010AutoForm);
            EXPECT_EQ(InFront(), cwHCM2010AutoForm);
            EXPECT_THAT(status.text().toStdString(), HasSubstr(c.said));
            EXPECT_EQ(Text("NBT", "HCM Lane Group Delay(s/veh)"), "");
        }
        Undo();
        EXPECT_EQ(Text("NBT", "HCM Lane Group Delay(s/veh)"), delay);
    }
    Enter("NBT", "Yellow Time (s)", "99");
    EXPECT_EQ(Told(), "Out of range: 10.0 was taken."); // which is refused as well
    EXPECT_THAT(status.text().toStdString(), HasSubstr("yellow change"));
}

TEST_F(HcmWindow, WhoDeclinesToLeaveOutUTurnsIsNotAskedAgainWithEachEdit) {
    StartWithSignal();
    for (const auto& [kind, edit] :
         {std::pair{cwHCM2010AutoForm, "640"}, {cwDXHCM6thAuto, "650"}}) {
        net.GetApprch(1, 2)->GetLaneGroup(LN_U_TURN)->SetData(30, itVolume);
        ScriptedPrompts user{{mrCancel}}; // once
        Open(kind);
        Enter("NBT", "Traffic Volume (vph)", edit);
        EXPECT_EQ(Text("NBT", "HCM Lane Group Delay(s/veh)"), "");
        net.GetApprch(1, 2)->GetLaneGroup(LN_U_TURN)->SetData(0, itVolume);
        EXPECT_NE(Text("NBT", "HCM Lane Group Delay(s/veh)"), "");
        EXPECT_TRUE(user.answers.empty());
        Open(cwMap);
    }
}

TEST_F(HcmWindow, WhoHasAgreedToAnotherRightTurnTypeCanStillUndo) {
    StartWithSignal();
    for (const eChildWindow kind : {cwHCM2010AutoForm, cwDXHCM6thAuto}) {
        SCOPED_TRACE(kind);
        Open(kind);
        const std::string former = Text("NBR", "Turn Type");
        Enter("NBR", "Turn Type", "Over"); // the user agrees to "pm+ov"
        Enter("NBT", "Traffic Volume (vph)", "640");
        EXPECT_EQ(Text("NBR", "Turn Type"), "pm+ov");
        Enter("SBR", "Turn Type", "Over"); // and again
        EXPECT_EQ(Text("SBR", "Turn Type"), "pm+ov");
        for (int step = 0; step < 3; ++step) Undo();
        EXPECT_EQ(Text("NBR", "Turn Type") + " " + Text("NBT", "Traffic Volume (vph)"),
                  "pm+ov 710");
        Undo();
        EXPECT_EQ(Text("NBR", "Turn Type"), "Over");
        Undo();
        EXPECT_EQ(Text("NBR", "Turn Type"), former);
        Open(cwMap);
    }
}

TEST_F(HcmWindow, The6thScreenSaysWhatBecameOfAnEntry) {
    StartWithSignal();
    Open(cwDXHCM6thAuto);
    const QLabel& status = *window.findChild<StatusPanel*>()->Status;
    Enter("NBT", "Traffic Volume (vph)", "100000");
    EXPECT_EQ(Text("NBT", "Traffic Volume (vph)"), "20000");
    EXPECT_EQ(Told(), "Not possible here: 20000 was taken.");
    for (const int speed : {70, 40}) { // what is refused can be mended here
        net.GetApprch(1, 2)->SetData(speed, itSpeed);
        for (const bool again : {false, true}) {
            if (again) Open(cwMap), Open(cwDXHCM6thAuto);
            EXPECT_EQ(InFront(), cwDXHCM6thAuto);
            EXPECT_EQ(Text("NBT", "HCM Lane Group Delay(s/veh)").empty(), speed == 70);
            EXPECT_EQ(status.text().contains("55"), speed == 70) << status.text().toStdString();
        }
    }
}

TEST_F(HcmWindow, The6thScreenSetsLanesByTheKeysOfTheOtherSheets) {
    StartWithSignal();
    Open(cwDXHCM6thAuto);
    const TCApproach& northbound = *net.GetApprch(1, 2);
    const TPropSheet& grid = *Find("NBL", "Lanes and Sharing (#RL)").grid;
    const int columns = grid.ColCount();
    Enter("NBL", "Lanes and Sharing (#RL)", "2L"); // shared with the U-turn
    EXPECT_EQ(northbound.GetLaneGroup(LN_LEFT_TURN)->mLaneGroupLanesNumber, 2);
    EXPECT_TRUE(northbound.GetLaneGroup(LN_U_TURN)->mIsSharedBySettings);
    EXPECT_EQ(grid.ColCount(), columns + 1);
    Undo();
    EXPECT_EQ(grid.ColCount(), columns);
}

// ---- the manual's examples without a signal ----

TEST_F(HcmWindow, AStopSheetBesideTheMapHasAllItsRoom) {
    LayPublishedTee(town, 240, 160);
    Start(town.net);
    for (const eChildWindow kind : {cwHCM2010TWSCForm, cwHCM6thTWSCForm}) {
        Open(kind, 4);
        ASSERT_EQ(InFront(), kind);
        const TPropSheet& grid = dynamic_cast<TPropForm&>(*window.ChildForm(kind)).GetPropSheet();
        EXPECT_EQ(grid.geometry().bottom(), grid.parentWidget()->rect().bottom());
    }
}

TEST_F(HcmWindow, TheTwoWaySheetTakesAHeadwayAndGivesItBack) {
    LayPublishedTee(town, 240, 160);
    Start(town.net);
    for (const eChildWindow kind : {cwHCM2010TWSCForm, cwHCM6thTWSCForm}) {
        Open(kind);
        EXPECT_EQ(Text("1", "HCM Intersection Delay (s)") + " " + Text("1", "Capacity (vph)"),
                  "4.1 521");
        Enter("NBR", "Critical Headway", "8");
        // c = v e^(-v tc / 3600) / (1 - e^(-v tf / 3600)), with v = 260 and tf = 3.39
        EXPECT_EQ(Text("NBR", "Potential Capacity-1 Maneuver"), "672");
        Go("NBR", "Critical Headway");
        Press(Qt::Key_F12);
        EXPECT_EQ(Text("NBR", "Critical Headway") + " " +
                      Text("NBR", "Potential Capacity-1 Maneuver"),
                  "6.3 760");
    }
    Open(cwHCM6thTWSCPedForm);
    const std::string measured = Text("1", "Crosswalk Length");
    Enter("1", "Crosswalk Length", "46");
    EXPECT_EQ(Text("1", "Critical Headway"), "14.50"); // 46 ft at 4 ft/s, and 3 s
    Go("1", "Crosswalk Length");
    Press(Qt::Key_Delete);
    Press(Qt::Key_Tab);
    EXPECT_EQ(Text("1", "Crosswalk Length"), measured);
    Enter("1", "Crosswalk Length", "600");
    Enter("1", "Pedestrian Volume", "50");
    Enter("1", "Pedestrian Platooning", "Y"); // the formula's delay is beyond any number
    EXPECT_EQ(Text("1", "Pedestrian Platooning") + Text("2", "Approach Level of Service"), "YesF");
}

TEST_F(HcmWindow, PedestriansAtATwoWayStopWaitAsLongInMetres) {
    LayPublishedTee(town, 240, 160);
    Start(town.net);
    Open(cwHCM6thTWSCPedForm);
    Enter("1", "Ped Walking Speed (ft/s)", "5");
    Enter("1", "Crosswalk Length", "46");
    Enter("1", "Pedestrian Volume", "900");
    Enter("1", "Pedestrian Platooning", "Y");          // so that the crosswalk's width counts
    EXPECT_EQ(Text("1", "Critical Headway"), "12.20"); // 46 ft at 5 ft/s, and 3 s
    const double delay = std::stod(Text("1", "Average Ped Delay"));

    net.convertUnits(true);
    Open(cwHCM6thTWSCPedForm);
    EXPECT_EQ(Text("1", "Crosswalk Length") + " " + Text("1", "Ped Walking Speed (m/s)"),
              "14.0 1.5");
    EXPECT_EQ(Text("1", "Critical Headway"), "12.33");
    EXPECT_NEAR(std::stod(Text("1", "Average Ped Delay")), delay, 0.05 * delay);
}

TEST_F(HcmWindow, TheAllWaySheetHasAColumnForEachLane) {
    LayPublishedAllWayTee(town, 95, 2);
    Start(town.net);
    Open(cwHCM6thAWSCForm);
    EXPECT_NEAR(std::stod(Text("1", "HCM Intersection Delay (s)")), 12.8, 0.15);
    EXPECT_EQ(Text("1", "Lane Flow Rate (vph)") + Text("1", "HCM Lane LOS"), "368B");
    Enter("EBL", "Traffic Volume (vph)", "100");
    EXPECT_EQ(Text("1", "Volume Left (%)"), "25%");
}

TEST_F(HcmWindow, TheRoundaboutSheetsKeepHeadwaysEachInItsWay) {
    LayPublishedRoundabout(town);
    Start(town.net);
    for (const auto& [kind, usual] : {std::pair{cwHCM2010RoundaboutPropertyForm, "5.193"},
                                      {cwHCM6thRoundaboutPropertyForm, "4.976"}}) {
        Open(kind);
        const int capacity = std::stoi(Text("1", "Capacity, Entry Lane (pc/h)"));
        Enter("1", "Critical Headway (s)", "4");
        EXPECT_EQ(Text("1", "Critical Headway (s)"), "4.000");
        const double circulating = std::stod(Text("2", "Vehicles Circulating (pc/h)"));
        EXPECT_NEAR(std::stod(Text("1", "Capacity, Entry Lane (pc/h)")),
                    capacity * std::exp((std::stod(usual) - 4) * circulating / 3600), 2);
        Enter("1", "Critical Headway (s)", "0");
        EXPECT_EQ(Text("1", "Critical Headway (s)"), usual);
        for (const auto key : {Qt::Key_Delete, Qt::Key_F12}) {
            Enter("1", "Critical Headway (s)", "4");
            Go("1", "Critical Headway (s)");
            Press(key);
            Press(Qt::Key_Tab);
            EXPECT_EQ(Text("1", "Critical Headway (s)"), usual) << key;
        }
    }
    EXPECT_EQ(Text("1", "Intersection Delay (s):"), "17.5");
}

// ---- all of them ----

eChildWindow Of6thEdition(eChildWindow of2010) {
    if (of2010 == cwHCM2010NodeForm) return cwDXHCM6thAuto;
    return static_cast<eChildWindow>(of2010 + Hcm6th::kindOffset);
}

class EveryHcmSheet : public HcmWindow,
                      public testing::WithParamInterface<std::tuple<eChildWindow, bool>> {
protected:
    void SetUp() override {
        const auto [of2010, later] = GetParam();
        kind = later ? Of6thEdition(of2010) : of2010;
        if (of2010 == cwHCM2010RoundaboutPropertyForm) LayPublishedRoundabout(town);
        if (of2010 == cwHCM2010AWSCForm) LayPublishedAllWayTee(town, 95, 2);
        if (of2010 >= cwHCM2010TWSCForm) LayBehindSignal(town, OT_UNSIG);
        TestSignal signal;
        TSNetwork& built = town.net.NetNode(1) ? town.net : signal.net;
        built.convertUnits(later);
        Start(built);
        Open(kind);
        ASSERT_EQ(InFront(), kind);
    }
    eChildWindow kind{};
};

// First a walk, which must change nothing; then limits, values beyond them, all choices and reverts
// in any order.
TEST_P(EveryHcmSheet, SurvivesExtremeEntries) {
    net.mNetworkIsChanged = false;
    for (TPropSheet* grid : Grids()) {
        grid->setFocus();
        for (int row = 1; row < grid->RowCount(); ++row)
            for (int col = 1; col < std::min(grid->ColCount(), 4); ++col) {
                grid->FocusCellAt(col, row, true);
                Press(Qt::Key_Tab);
            }
    }
    EXPECT_FALSE(net.mNetworkIsChanged);

    std::mt19937 random(kind);
    const auto below = [&](auto count) {
        return static_cast<int>(random() % static_cast<unsigned>(count));
    };
    for (int edit = 0; edit < 40;) {
        TPropSheet& grid = *Grids()[below(Grids().size())];
        const int col = 1 + below(grid.ColCount() - 1), row = 1 + below(grid.RowCount() - 1);
        const TRowInfo info = grid.RowInfo(row);
        const eCellStat state = grid.CellState(col, row);
        if (info.RowLabel == "Node #" || info.RowType == riColor) continue;
        if (state == csDisabled || state == csOutput) continue;
        ++edit;
        SCOPED_TRACE(info.RowLabel);
        grid.setFocus();
        grid.FocusCellAt(col, row, true);
        const char* const texts[] = {"0", "1", "-99999", "99999999999", "7", "16", "3 4"};
        if (below(8) == 0)
            Press(Qt::Key_F12);
        else if (auto* list = qobject_cast<QComboBox*>(grid.OpenControl()))
            list->setCurrentIndex(below(list->count()));
        else if (grid.OpenControl())
            QTest::keyClicks(QApplication::focusWidget(), texts[below(std::size(texts))]);
        else
            Press(Qt::Key_Space);
        grid.PostInput();
        ASSERT_EQ(net.GetTimesIn(), 0);
        if (InFront() == kind) continue;
        while (net.undoMang.CanUndo()) Undo();
        Open(kind);
        ASSERT_EQ(InFront(), kind);
    }
}

TEST_P(EveryHcmSheet, WhatANameChoosesStaysChosen) {
    for (TPropSheet* sheet : Grids()) ExpectNamesToChoose(*sheet, [this] { window.DoUpdateUI(); });
}

INSTANTIATE_TEST_SUITE_P(
    In2010FeetAnd6thMetres, EveryHcmSheet,
    testing::Combine(testing::Values(cwHCM2010AutoForm, cwHCM2010NodeForm, cwHCM2010PedForm,
                                     cwHCM2010BicycleForm, cwHCM2010RoundaboutPropertyForm,
                                     cwHCM2010AWSCForm, cwHCM2010TWSCForm, cwHCM2010TWSCPedForm),
                     testing::Bool()));

} // namespace

#include "CurrentFolder.h"
#include "FakeTestBox.h"
#include "SignalTest.h"
#include "SimCIActuateUnit.h"
#include "SimVirtualControllerUnit.h"
#include "VantorWindow.h"

namespace quillon {
namespace {

class RealController : public SignalTest {
protected:
    void Connect(int port, int type = 0) {
        TCICOnfig config{.mIsCIActive = true, .mIsRealTime = true};
        config.mCIConfigRecords[port] = {kNode, type, 0};
        SaveCIConfig(net, config);
        scheduler.UpdateNetwork();
    }
    static void AddPedestrians(TCPhase& phase) {
        phase.mIsPedestrianPhase = true;
        phase.nNumPeds = 600;
        phase.mWalkTime = phase.mFlashDontWalkTime = 50;
    }
    TActStat State() {
        TActStat state;
        Signal().GetSigStat(state);
        return state;
    }
    static int Duration(const TSignalController& controller, int phase) {
        int duration = -1;
        bool isNext = false;
        controller.GetIndicationForVehicles(phase, duration, isNext);
        return duration;
    }
    bool TestBoxReady(int32_t) override { return true; }
};

// In the default map of this type the bytes 0, 1 and 2 of the lamps are the reds, yellows and
// greens of the channels 1 to 8, and 0x08 of byte 3 stops the pedestrians of phase 4. Byte 0 of the
// calls has the detectors 1 to 8, byte 1 the buttons.
TEST_F(RealController, GetsTheCallsOfTheTrafficAndRunsItsSignals) {
    BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE, [](NetworkBuilder& builder, TCTimePlan& plan) {
        AddPedestrians(*plan.GetCPhaseObject(4));
        for (const char* leg : {"SB", "EB", "WB"})
            builder.Leg(kNode, leg, {1, 0}, {1, 0}, {0, 0, true});
        builder.Leg(kNode, "NB", {1, 0}, {1, 900}, {0, 0, true});
    });
    const CurrentFolder current(folder.path);
    {
        vantor::VantorWindow editor;
        editor.ioPage->Load();
        editor.Save();
    }
    FakeTestBox box(4);
    Schedule(1, 1);
    Connect(4, 2);
    const auto follows = [&](const std::string& lamps) {
        return Eventually([&] {
            // the traffic stands still meanwhile
            Signal().mSignalController->IncrementControllerTime();
            return Shown(*Signal().mSignalController) == lamps;
        });
    };
    const auto passedWithin = [&](int seconds) {
        std::set<int> passed;
        for (int tick = 0; tick < 10 * seconds; ++tick) {
            scheduler.SimulateTick();
            for (const TVehicle* veh = Link(4, "NB").FirstSortedVeh(); veh; veh = veh->mNextVeh)
                passed.insert(veh->mVehicleId);
        }
        return passed.size();
    };
    box.Show({{0, 0x7F}, {1, 0x80}, {3, 0x08}});
    ASSERT_TRUE(follows("8Y"));
    scheduler.BeginSchedulerSimulationInterval(true);

    EXPECT_EQ(passedWithin(90), 0u);
    EXPECT_EQ(State().calls, PhaseBit(2));
    EXPECT_EQ(State().pedCalls, PhaseBit(4));
    EXPECT_TRUE(Eventually([&] {
        return box.LastFrame() == FakeTestBox::Calls({{0, 0x02}, {1, 0x08}});
    }));

    box.Show({{0, 0xFD}, {2, 0x02}});
    ASSERT_TRUE(follows("2G"));
    EXPECT_GE(passedWithin(30), 8u);

    scheduler.UpdateNetwork(); // the port goes from the old controller to the new
    box.Show({{0, 0xFD}, {1, 0x02}});
    ASSERT_TRUE(follows("2Y"));

    clockStep = 100;
    Record();
    box.Show({{0, 0xFF}, {1, 0x80}});
    scheduler.UpdateNodesToNetworkTime();
    ASSERT_TRUE(scheduler.SeekHistory(kSeven + 5));
    EXPECT_EQ(State().ciState[2], kChannelYellow);
}

TEST_F(RealController, WithoutABoxTheSignalStaysRedAndThatIsSaidOnce) {
    BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE);
    Connect(7);
    const auto told = [this] {
        return std::ranges::count(
            log, "Warning: The test box at port 7 does not answer: the signals of node " +
                     std::to_string(kNode) + " stay as they are.");
    };
    EXPECT_TRUE(Eventually([&] {
        Signal().mSignalController->IncrementControllerTime();
        return told() > 0;
    }));
    for (int tick = 0; tick < 200; ++tick) Signal().mSignalController->IncrementControllerTime();
    EXPECT_EQ(told(), 1);
    EXPECT_EQ(Shown(*Signal().mSignalController), "");
}

// As one does whose I/O map was never saved.
TEST_F(RealController, ABoxThatShowsNothingButRedIsReportedOnce) {
    BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE);
    TActuatedCIData block{.port = 9, .active = 1, .thread_Active = 1};
    std::ranges::fill(block.mChannelsState, kChannelRed);
    TActuatedCI controller(scheduler.context, *net.NetNode(kNode), block);
    const auto toldAfter = [&](int ticks) {
        while (ticks-- > 0) controller.IncrementControllerTime();
        return std::ranges::count_if(log, [](const std::string& line) {
            return line.starts_with("Warning: The test box at port 9 shows nothing but red");
        });
    };
    EXPECT_EQ(toldAfter(599), 0);
    block.mChannelsState[1] = kChannelGreen;
    EXPECT_EQ(toldAfter(1), 0);
    block.mChannelsState[1] = kChannelRed;
    EXPECT_EQ(toldAfter(2000), 1);
}

TEST_F(RealController, APortThatCanNotBeHadLeavesTheSignalToTheSimulation) {
    BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE);
    Connect(255);
    EXPECT_FALSE(Signal().mSignalController->UsesTestBox());
    EXPECT_THAT(log, testing::Contains(testing::HasSubstr("Port 255")));
}

TEST_F(RealController, ChannelsBecomeIndicationsAndLastThroughTheHistory) {
    BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE);
    TActuatedCIData block{.thread_Active = 1}, unused{};
    std::fill_n(block.mChannelsState, 16, kChannelRed);
    block.mChannelsState[2] = block.mChannelsState[13] = kChannelGreen;
    std::vector<uint8_t> record;
    {
        TActuatedCI controller(scheduler.context, *net.NetNode(kNode), block);
        for (int tick = 0; tick < 30010; ++tick) controller.IncrementControllerTime();
        block.mChannelsState[5] = kChannelYellow;
        controller.IncrementControllerTime();
        EXPECT_EQ(Duration(controller, 6), 0);
        for (int tick = 0; tick < 7; ++tick) controller.IncrementControllerTime();
        record = Written([&](TTrafHistoryManager& history) {
            controller.WriteControllerHistoryRecord(history, true);
            controller.WriteControllerHistoryRecord(history, false);
        });
    }
    EXPECT_EQ(block.thread_Active, 0);
    ASSERT_EQ(record.size(), 75u);

    TActuatedCI played(scheduler.context, *net.NetNode(kNode), unused);
    played.ReadControllerHistoryRecord(SIM_CI_CONTROLLER_RECORD, record);
    EXPECT_EQ(Shown(played), "3G 6Y 14G");
    EXPECT_THAT((std::array{Duration(played, 3), Duration(played, 6), Duration(played, 1),
                            Duration(played, 17)}),
                testing::ElementsAre(30000, 7, 0, 0));
    for (const int phase : {0, 1, 2, 3, 4, 6, 17})
        EXPECT_EQ(played.ControllerPedestrianWalkSignal(phase),
                  phase == 0 || phase == 3 || phase == 4)
            << phase;
}

TEST_F(RealController, ADetectorCallsItsOwnChannelOrElseThePhasesOfItsLane) {
    BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE);
    TActuatedCIData block{};
    TActuatedCI controller(scheduler.context, *net.NetNode(kNode), block);
    const auto lane = [](SIM_PhaseIdsBlock phases, std::initializer_list<uint8_t> channels) {
        LaneDetectInfo info{.mDetectorExtendPhases = phases};
        for (const uint8_t channel : channels)
            info.mDetectors[info.mDetectorsNumber++].channels[0] = channel;
        return info;
    };
    EXPECT_TRUE(controller.CallsPlaced(lane({{{2}}}, {})));
    const LaneDetectInfo mixed = lane({{{2, 5, 0, 8}}}, {0, 7, 9});
    EXPECT_FALSE(controller.PlaceDetectorCall(mixed, 1));
    EXPECT_TRUE(controller.CallsPlaced(lane({{{7}}}, {0})));
    EXPECT_FALSE(controller.CallsPlaced(lane({{{2}}}, {0})));
    EXPECT_TRUE(controller.PlaceDetectorCall(mixed, 0));
    EXPECT_FALSE(controller.CallsPlaced(lane({{{8}}}, {0})));
    EXPECT_FALSE(controller.PlaceDetectorCall(lane({}, {0}), 0));
    EXPECT_FALSE(controller.PlaceDetectorCall(lane({{{2}}}, {200}), 0));
}

TEST_F(RealController, AVirtualOneIsTimedByItsPlanAndShowsThatOnItsChannels) {
    BuildSignal(NTCIP_CONTROLLER_TYPE, [](NetworkBuilder&, TCTimePlan& plan) {
        AddPedestrians(*plan.GetCPhaseObject(4));
    });
    ASSERT_TRUE(Signal().drawn.VirtualHeads());
    Schedule(10, 180);
    std::map<int, ByPhase<int32_t>> channels;
    bool walked = false;
    Record([&] {
        channels[scheduler.NetworkTime()] = State().ciState;
        for (const TLink* link : Signal().Links())
            walked |= State().ciState[14] == kChannelGreen &&
                      Signal().LinkPedestrianWalkSignal(link->mLinkApproachId);
    });
    EXPECT_TRUE(walked);
    std::set<int> shown;
    for (int time = kSeven + 50; time < kSeven + 1800; time += 25) {
        ASSERT_TRUE(scheduler.SeekHistory(time));
        EXPECT_EQ(State().ciState.items, channels.at(scheduler.NetworkTime()).items);
        shown.insert(State().ciState[4]);
    }
    EXPECT_THAT(shown, testing::ElementsAre(kChannelGreen, kChannelYellow, kChannelRed));
}

} // namespace
} // namespace quillon

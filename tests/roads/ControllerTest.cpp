#include "NetworkBuilder.h"
#include "PonStatsUnit.h"
#include "PonVehListUnit.h"
#include "PonVirtualControllerUnit.h"
#include "RecordedHistory.h"
#include <gtest/gtest.h>

TEST(Controllers, GiveFixedAnswersInTheEditor) {
    TCNetwork net;
    const TCNode& node = NetworkBuilder(net).Signal(7, 0, 0);
    int duration = 5;
    bool isNext = true;
    EXPECT_EQ(TPretimedController(node).GetIndicationForLights(2, duration, isNext), INDICATION_GREEN);
    EXPECT_TRUE(TPretimedController(node).ControllerPedestrianWalkSignal(2));
    EXPECT_EQ(TActuatedController(node).GetIndicationForLights(2, duration, isNext), INDICATION_NA);
    EXPECT_FALSE(TActuatedController(node).ControllerPedestrianWalkSignal(2));
    EXPECT_EQ(duration, 5);
    EXPECT_EQ(TPretimedController(node).mControllerTimePlan.lock(), node.GetTimePlan());
}

TEST(Controllers, ChannelStatesTravelThroughTheHistory) {
    TCNetwork net;
    TVirtualController controller(NetworkBuilder(net).Signal(300, 0, 0)), played(*net.NetNode(300));
    controller.mVirtualControllerChannelState[0] = 4;
    controller.mVirtualControllerChannelState[15] = 9;
    RecordedHistory records;
    controller.WriteControllerHistoryRecord(records, true);
    EXPECT_TRUE(records.all.empty());
    controller.WriteControllerHistoryRecord(records, false);
    ASSERT_EQ(records.all.size(), 1u);
    const std::vector<uint8_t>& record = records.all[0];
    ASSERT_EQ(record.size(), 75u) << "readers step on by the length that belongs to the type";
    EXPECT_EQ(std::vector(record.begin(), record.begin() + 4), (std::vector<uint8_t>{10, 44, 1, 4})); // 300
    played.ReadControllerHistoryRecord(SIM_CI_CONTROLLER_RECORD, record);
    EXPECT_EQ(played.mVirtualControllerChannelState, controller.mVirtualControllerChannelState);
    played.ReadControllerHistoryRecord(SIM_CI_CONTROLLER_RECORD, std::span(record).first(5)); // cut off: nothing
    EXPECT_EQ(played.mVirtualControllerChannelState, controller.mVirtualControllerChannelState);
}

TEST(Controllers, NothingIsCountedInTheEditor) {
    TVehInfoList vehicles;
    vehicles.AddListVehInfo(1, 2, 3);
    EXPECT_THROW(vehicles.GetListVehInfo(0), std::out_of_range);
    EXPECT_EQ(TStatInfo().GetInterval(-1), nullptr);
    EXPECT_EQ(TStatInfo().GetInterval(7), nullptr);
    TTrafHistoryManager history;
    EXPECT_TRUE(history.OpenHistoryFile(0, "run", 1));
    EXPECT_FALSE(history.HistoryFileIsOpened());
}

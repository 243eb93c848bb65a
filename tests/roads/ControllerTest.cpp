#include "NetworkBuilder.h"
#include "PonVirtualControllerUnit.h"
#include <gtest/gtest.h>

TEST(Controllers, GiveFixedAnswersInTheEditor) {
    TCNetwork net;
    const TCNode& node = NetworkBuilder(net).Signal(7, 0, 0);
    int duration = 5;
    bool isNext = true;
    EXPECT_EQ(TPretimedController(node).GetIndicationForLights(2, duration, isNext),
              INDICATION_GREEN);
    EXPECT_TRUE(TPretimedController(node).ControllerPedestrianWalkSignal(2));
    EXPECT_EQ(TActuatedController(node).GetIndicationForLights(2, duration, isNext), INDICATION_NA);
    EXPECT_FALSE(TActuatedController(node).ControllerPedestrianWalkSignal(2));
    EXPECT_EQ(duration, 5);
    EXPECT_EQ(TPretimedController(node).mControllerTimePlan.lock(), node.GetTimePlan());
}

#include "Dates.h"
#include "PonNetworkUnit.h"
#include "PonScenarioFrm.h"
#include <gtest/gtest.h>
#include <QLineEdit>

TEST(Scenario, KeepsWhatWasTypedAndTakesTodayForNoDate) {
    TCNetwork net;
    net.dataDateDisp = net.dataTimeDisp = -1;
    net.dataTime = 600;
    TScenarioWnd dialog;
    dialog.Fill(net);
    const int today = static_cast<int>(Now());
    dialog.planId->setText("AMPEAK of the year 2026");
    dialog.Store(net);
    EXPECT_EQ(int{net.dataDateDisp}, today);
    EXPECT_EQ(static_cast<int>(net.dataTime), 600); // an empty box is no time
    EXPECT_EQ(net.dataTiming.str(), "AMPEAK of the y");

    dialog.date->setText("6/30/2025");
    dialog.time->setText("5:15 pm");
    dialog.Store(net);
    EXPECT_EQ(DateToDisplayText(false, net.dataDateDisp), "06/30/2025");
    EXPECT_EQ(static_cast<int>(net.dataTime), 17 * 60 + 15);
}

#pragma once
#include "FutureScenariosPanel.h"
#include <QTabBar>

// The trips on each route, the future scenarios, and which developments count. A click on a
// development shows its trips here; the window's current development stays.
class TripAssignmentPane : public TIAPane {
public:
    TripAssignmentPane(QWidget* over, TIAWorkspace& workspace);

    SqlGrid *grdTripAssn, *dbgPassByAssn, *dbgDev;
    QTabBar* directions;
    QLabel* lblMiscounted; // trips without a route, or with more than one
    FutureScenariosPanel* scenarios;

private:
    void Load() override;
    SqlGrid* RouteGrid() override { return grdTripAssn; }

    void ShowDevelopment(int DevID);
    void ShowDirection(bool inbound);

    QWidget* pnlPassBy;
    int shownDevID = 0;
};

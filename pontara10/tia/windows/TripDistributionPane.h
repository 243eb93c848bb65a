#pragma once
#include "TIAPane.h"
#include <QRadioButton>
#include <QTabBar>

// The share of the trips that each route takes, and of the pass-by trips that each approach brings.
// Shares that don't add up to 100 percent are stored all the same; the footer warns of them.
class TripDistributionPane : public TIAPane {
public:
    TripDistributionPane(QWidget* over, TIAWorkspace& workspace);

    void btnRecalcDistClick();

    SqlGrid *grdTripDist, *dbgPassBy;
    QTabBar* directions;
    QRadioButton *rdoPBN, *rdoPBY;

private:
    void Load() override;
    SqlGrid* RouteGrid() override { return grdTripDist; }

    void AddPassByPart();
    void ShowDirection(bool inbound);
    void rdoPBYClick();
    void rdoPBNClick();
    void SetPassBy(bool used);
};

#pragma once
#include "TIAManualRoute.h"
#include "TIAPane.h"
#include <QLabel>
#include <QListWidget>
#include <QRadioButton>
#include <QTabBar>

// The nodes of the route that is being drawn by hand.
class ManualRoutePanel : public TIAFloatingPanel {
public:
    struct Commands {
        std::function<void()> back, save, close;
    };
    ManualRoutePanel(QWidget* over, TIAWorkspace& workspace, Commands commands);
    void ShowRoute(const ManualRoute& route);

    QLabel* lblManual;
    QListWidget* lbxManualRoutes;
    QPushButton *spbBack, *spbSaveRoute, *spdManualClose;
};

// The routes of the development: quickest or shortest, omitted, or drawn by hand. While one is
// being drawn, the pane rests and the clicks on the map go to that route.
class RoutingPane : public TIAPane {
public:
    RoutingPane(QWidget* over, TIAWorkspace& workspace);

    void DrawOverMap(TIAMapPainter& painter) override;
    RouteList HighlightedNodes() const override;
    void NodeClicked(int node) override;
    void btnReCalcClick();

    QRadioButton *rdoQuickest, *rdoShortest;
    SqlGrid* dbgRouting;
    QTabBar* pgcRoutes;
    ManualRoutePanel* pnlManual;

private:
    void Load() override;
    bool Store() override;
    SqlGrid* RouteGrid() override { return dbgRouting; }

    void tbcRoutesChange(bool inbound);
    void DoUpdateRouteMethod(bool quickest);
    void FlagChanged(int RouteID, const std::string& flag, bool set);
    void SetRoutingChanged(bool changed);
    void MakeAutomatic(RouteDetails route);

    void BeginManualRoute(const RouteDetails& route);
    void ShowManualRoute();
    void EndManualRoute();
    void spbBackClick();
    void spbSaveRouteClick();
    bool spdManualCloseClick(); // false: the user goes on with it

    QLabel* lblChanged;
    std::optional<ManualRoute> manual;
    bool bRoutingChanged = false; // the distribution no longer fits the routes
    bool changedBeforeManual = false;
};

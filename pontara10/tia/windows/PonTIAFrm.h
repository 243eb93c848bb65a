#pragma once
#include "RoutingPane.h"
#include "SitePointsPane.h"
#include "SuiteDialog.h"
#include "TIAMapPainter.h"
#include "TripAssignmentPane.h"
#include "TripDistributionPane.h"
#include "TripGenerationPane.h"
#include <QAction>
#include <QComboBox>

class IMainWindow;
class QToolBar;
class TrafficImpactStudy;

// The window in which the traffic of planned developments is put on the loaded network: a map, and
// over it one pane at a time for the current development. It works on the study's tables; when it
// closes they are either stored in the network or read from it again. The network must not be
// edited meanwhile.
//   PonTIAFrm.cpp        tool bar, developments, panes, closing
//   PonTIAFrm_Map.cpp    the map with its tools and colours
class TfrmTIA : public SuiteDialog, public TIAWorkspace {
public:
    TfrmTIA(IMainWindow& main, TrafficImpactStudy& study);
    ~TfrmTIA() override;

    // tells what edits of the network have outdated; before the window is shown
    void CheckIntegrity();
    void Command(const std::function<void()>& command) override;
    void DoDrawMap() override;
    void BringIntoView(const RouteList& nodes, const QRegion& panes) override;
    void DoCalcRoutes() override;
    void MapPanel1MouseDown(const PointInfo& point);
    void reject() override; // asks whether to save

    TMapPanel6* MapPanel1;
    QComboBox* cboDevelopment;
    QAction *dxDevelopments, *dxTGBarBtn, *dxODBarButton, *dxRoutingBarButton, *dxVolDistBarButton,
        *dxTripAssignBarButton;
    QAction* btnSaveClose;
    TripGenerationPane* pnlHarbek;
    SitePointsPane* pnlOrigin;
    RoutingPane* pnlRouting;
    TripDistributionPane* pnlTripDist;
    TripAssignmentPane* pnlTripAssn;

protected:
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    QToolBar* BuildToolBar();
    QAction* AddTool(QToolBar& bar, const char* picture, const QString& caption,
                     const QString& hint, std::function<void()> command);
    TIAPane* OpenPane() const; // null while none is
    void DoEnableButtons();
    void DoLoadDevelopmentList(int DevID); // selects that one, or the first
    void DoChangeDevelopment();
    void DoSetCaption(const QString& development);
    void dxDevelopmentsClick();
    void btnSaveCloseClick();
    void DoCalcVolumesToBeSentBackToPontara();
    void DoReloadTIAFile();

    void ConnectMap();
    void MapPanel1ZoomMap();
    void MapPanel1FindExts(RectInfo& range, int& smallestView);
    void AddMapTools(QToolBar& bar);
    QMenu* BuildMapSettings();
    void MapPanel1SetStatus();
    void PaintNetwork();

    IMainWindow& Main;
    TrafficImpactStudy& study;
    const bool scenariosShownAtOpening;
    TIAMapSettings mapSettings;
    QImage networkPicture; // of the present view, without what the panes draw over it
    QWidget* mapArea;
    QAction *btnHandTool, *btnZoomWindow;
};

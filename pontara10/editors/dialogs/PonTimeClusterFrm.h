#pragma once
#include "IntegerValuesList.h"
#include "KeyCodes.h"
#include "SuiteDialog.h"

class IMainWindow;
class QListWidget;
class QToolButton;
class QVBoxLayout;
class TMapPanel6;
class TSNetwork;
class TSTimePlan;
struct LineInfo;
struct PointInfo;

// Chooses on a map the signals that run on one controller. The cluster changes on OK; colours
// change at once.
class TTimingClusterWnd : public SuiteDialog {
public:
    TTimingClusterWnd(QWidget* owner, IMainWindow& main);
    void Show(TSTimePlan& plan);

    enum class Removal { Allowed, NotAllowed };
    void ToggleNode(int node, Removal removal);
    const TIntegerValuesList& Nodes() const { return nodes; }

    TMapPanel6* MapPanel1;
    QListWidget* ListBox1;

protected:
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    QVBoxLayout* BuildTools();
    void ShowMode();
    void ShowCluster();
    void FillList();
    void DrawMap();
    void DrawClusterCircles();
    void MapPanel1MouseDown(Qt::MouseButton button, const PointInfo& point, QPoint pixel);
    void MapPanel1Rubber(const LineInfo& corners);
    void PopUp(int menuNode, QPoint menuPnt);
    void PickNodeColor(int node, QPoint at);

    IMainWindow& Main;
    TSNetwork& net;
    TIntegerValuesList nodes;
    int jumpNode = 0; // to be shown after OK
    QToolButton *ZoomWin = nullptr, *HandTool = nullptr;
};

#include "CommonExceptionsUnit.h"
#include "PonIntersectionSelectFrm.h"
#include "PonMainFrm.h"
#include "PonNodeUnit.h"

void TfrmPontaraMain::On(const char* name, std::function<void()> command) {
    commands.On(name, [this, command = std::move(command)] {
        Guarded(command);
        UpdateRibbonState(); // a click has toggled the button; what it shows is the state
    });
}

void TfrmPontaraMain::OnMap(const char* name, void (IMapWindow::*command)()) {
    mapCommands.push_back(name);
    On(name, [this, command] {
        if (IMapWindow* map = Map()) (map->*command)();
    });
}

void TfrmPontaraMain::ConnectCommands() {
    On("dxbMapView", [this] { DoOpenPropertyForm(cwMap, -1, 0, true, fvSidePanel); });
    On("dxbTimeSpace", [this] { DoOpenPropertyForm(cwTimeSpace, -1, 0, true, fvFullScreen); });
    constexpr std::pair<const char*, eChildWindow> kSheets[] = {
        {"dxbLane", cwLane},   {"dxbVolume", cwVolume},     {"dxbTiming", cwTiming},    {"dxbSigning", cwTiming},
        {"dxbPhase", cwPhase}, {"dxbDetector", cwDetector}, {"dxbSimulate", cwSimulate}};
    for (const auto& [name, kind] : kSheets) On(name, [this, kind = kind] { DoShowPropForm(kind); });

    OnMap("dxbAddLink", &IMapWindow::AddLinkClick);
    OnMap("dxbMoveNode", &IMapWindow::MoveNodeClick);
    OnMap("dxbHand", &IMapWindow::HandToolClick);
    OnMap("dxbZoomIn", &IMapWindow::ZoomInBtnClick);
    OnMap("dxbZoomOut", &IMapWindow::ZoomOutBtnClick);
    OnMap("dxbZoomAll", &IMapWindow::ZoomAllClick);
    OnMap("dxbZoomWin", &IMapWindow::ZoomWinClick);
    OnMap("dxbZoomScale", &IMapWindow::ZoomScaleClick);
    OnMap("dxbViewport", &IMapWindow::sbViewportClick);
    OnMap("dxbMapSettings", &IMapWindow::MapSetting);
    mapCommands.push_back("dxbTransformMap");
    On("dxbTransformMap", [this] {
        if (IMapWindow* map = Map()) map->TranslateClick(!Item("dxbTransformMap")->Down());
    });
    On("dxbDeleteNodeOrLink", [this] {
        IMapWindow* map = Map();
        if (!map) return;
        if (FFrameNodeId > 0 && FFrameApproachId > 0)
            map->mDeleteLinkButtonClick();
        else if (FFrameNodeId > 0 || FSelectedNodeIdList.Len() > 1)
            map->mDeleteNodeButtonClick();
    });

    for (int number = 1; number <= 4; ++number)
        On(("miViewport" + std::to_string(number)).c_str(), [this, number] { BringViewportToFront(number); });
    On("miViewportAll", [this] {
        for (int number = 1; number <= 4; ++number) BringViewportToFront(number);
    });
    ConnectDisplay();
    On("dxbIntSel", [this] {
        DoFrameSaveData();
        if (!network) return;
        TIntSel dialog(this, *network);
        dialog.Show(*this, FFrameApproachId > 0 ? 0 : FFrameNodeId, FCurrentZne, FCurrentArt);
    });

    On("miExit", [this] { close(); });
}

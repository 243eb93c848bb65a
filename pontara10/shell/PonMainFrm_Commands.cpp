#include "CommonExceptionsUnit.h"
#include "HCMWarnings.h"
#include "PonIntersectionSelectFrm.h"
#include "PonMainFrm.h"
#include "PonNodeSUnit.h"
#include "Prompts.h"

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
        TIntSel dialog(this, network);
        dialog.Show(*this, FFrameApproachId > 0 ? 0 : FFrameNodeId, FCurrentZne, FCurrentArt);
    });

    On("miNew", [this] { NewNetwork(); });
    On("miOpen", [this] { OpenNetworkDialog(false); });
    On("dxbSave", [this] { Save(); });
    On("dxbSaveAs", [this] { SaveAs(false); });
    On("dxbSavePart", [this] { SavePart(); });
    On("dxbMergeFile", [this] { MergeNetwork(); });
    for (int number = 1; number <= 6; ++number)
        On(("miTemplate" + std::to_string(number)).c_str(), [this, number] { MergeStoredTemplate(number); });
    On("dxbMergeTemplate", [this] { AskForTemplate(); });
    On("miExit", [this] { close(); });

    On("dxbUndo", [this] { network.undoMang.PerformUndo(); });
    On("dxbRedo", [this] { network.undoMang.PerformRedo(); });
    for (const char* name : {"dxbHCM2010Reset", "dxbHCM6thReset"}) On(name, [this] { ResetHCMWarnings(network); });
    On("dxbMetric", [this] { ConvertUnits(); });
    On("dxbOptSplits", [this] { OptimizeIntersection([](TSSignal& signal) { signal.SetNodeData(0, itCycle); }); });
    On("dxbOptCycle",
       [this] { OptimizeIntersection([](TSSignal& signal) { signal.SPlan()->OptimizeSplits(signal.SPlan()->mNaturalCycle); }); });
    On("dxbPrintWindow", [this] {
        DoFrameSaveData();
        if (IMapWindow* map = Map()) map->PrintMapWindow();
    });
}

void TfrmPontaraMain::ConvertUnits() {
    DoFrameSaveData();
    const char* question = network.mIsMetric ? "Convert units of existing file to feet and mph, are you sure?"
                                             : "Convert units of existing file to meters and kph, are you sure?";
    if (Prompts().Message({question, mtConfirmation, mbYes | mbNo}) == mrYes) network.convertUnits(!network.mIsMetric);
}

void TfrmPontaraMain::OptimizeIntersection(const std::function<void(TSSignal&)>& optimize) {
    DoFrameSaveData();
    TSSignal* signal = FFrameApproachId == 0 ? AsSignal(CurrentNode()) : nullptr;
    if (!signal) return;
    if (signal->Plan()->mTimePlanIsLocked) {
        DoSetStatus("Timings locked, value can't be changed", clRed);
        return;
    }
    NetTrans trans(network);
    optimize(*signal);
    trans.end();
}

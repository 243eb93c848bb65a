#include "ActivityLog.h"
#include "CommonExceptionsUnit.h"
#include "CommonMetricLogging.h"
#include "CompanionCommands.h"
#include "HCMWarnings.h"
#include "HelpPages.h"
#include "OptimisationCommands.h"
#include "OrientationTemplate.h"
#include "PonBackgroundFrm.h"
#include "PonDataAccFrm.h"
#include "PonErrorCheckUnit.h"
#include "PonErrorMemoFrm.h"
#include "PonHCSUnit.h"
#include "PonIntersectionSelectFrm.h"
#include "PonMainFrm.h"
#include "PonNodeSUnit.h"
#include "PonScenarioFrm.h"
#include "PonTimeSpaceDiagramFrm.h"
#include "Prompts.h"
#include "ReportCommands.h"
#include "SheetCommands.h"
#include "TrafficImpactCommands.h"

void TfrmPontaraMain::On(const char* name, std::function<void()> command) {
    commands.On(name, [this, &info = CommandNamed(name), command = std::move(command)] {
        Guarded([&] {
            if (info.pendingEdit == PendingEdit::SaveFirst) DoFrameSaveData();
            command();
        });
        UpdateRibbonState(); // a click has toggled the button; what it shows is the state
    });
}

void TfrmPontaraMain::OnMap(const char* name, void (IMapWindow::*command)()) {
    On(name, [this, command] {
        if (IMapWindow* map = Map()) (map->*command)();
    });
}

// An area of the program connects its commands in a file of its own, through `On`, and has one line
// here.
void TfrmPontaraMain::ConnectCommands() {
    ConnectMapCommands();
    ConnectDisplay();
    ConnectFileCommands();
    ConnectNetworkCommands();
    ConnectCompanionCommands(*this);
    ConnectOptimisationCommands(*this);
    ConnectReportCommands(*this);
    timingExchange.emplace(*this);
    ConnectSheetCommands(*this);
    trafficImpact = std::make_unique<TrafficImpactCommands>(*this, *BottomPanel);
    ConnectDataAccessCommands(*this);

    On("dxbMapView", [this] { DoOpenPropertyForm(cwMap, -1, 0, true, fvSidePanel); });
    On("dxbTimeSpace", [this] { DoOpenPropertyForm(cwTimeSpace, -1, 0, true, fvFullScreen); });
    constexpr std::pair<const char*, eChildWindow> kSheets[] = {
        {"dxbLane", cwLane},        {"dxbVolume", cwVolume}, {"dxbTiming", cwTiming},
        {"dxbSigning", cwTiming},   {"dxbPhase", cwPhase},   {"dxbDetector", cwDetector},
        {"dxbSimulate", cwSimulate}};
    for (const auto& [name, kind] : kSheets)
        On(name, [this, kind = kind] { DoShowPropForm(kind); });
    On("dxbHCM2010Edition", [this] { ShowHCMSheet(HCMRequest::HCM2010); });
    On("dxbHCM6thEdition", [this] {
        LogUsageMetric(0, "OpenHCM6th", "", "None");
        ShowHCMSheet(HCMRequest::HCM6th);
    });

    On("dxbHelp", OpenHelpPage);
    On("dxbHelpUserGuide", [this] { ShowUserGuide(); });
    On("dxbJITVideos", OpenTrainingVideos);
}

void TfrmPontaraMain::ConnectMapCommands() {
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
        On(("miViewport" + std::to_string(number)).c_str(),
           [this, number] { BringViewportToFront(number); });
    On("miViewportAll", [this] {
        for (int number = 1; number <= 4; ++number) BringViewportToFront(number);
    });
    On("dxbIntSel", [this] {
        TIntSel dialog(this, network);
        dialog.Show(*this, FFrameApproachId > 0 ? 0 : FFrameNodeId, FCurrentZne, FCurrentArt);
    });
}

void TfrmPontaraMain::ConnectFileCommands() {
    On("miNew", [this] { NewNetwork(); });
    On("miOpen", [this] { OpenNetworkDialog(false); });
    On("miOpenCombined", [this] { OpenNetworkDialog(true); });
    On("dxbSave", [this] { Save(); });
    On("dxbSaveAs", [this] { SaveAs(false); });
    On("dxbSaveCombined", [this] { SaveAs(true); });
    On("dxbSavePart", [this] { SavePart(); });
    On("SavetoHCS1", [this] { SavetoHCS1Click(); });
    On("dxbMergeFile", [this] { MergeNetwork(); });
    for (int number = 1; number <= 6; ++number)
        On(("miTemplate" + std::to_string(number)).c_str(),
           [this, number] { MergeStoredTemplate(number); });
    connect(Item("dxbTemplates")->menu(), &QMenu::aboutToShow, this,
            [this] { Guarded([this] { DescribeStoredTemplates(); }); });
    On("dxbMergeTemplate", [this] { AskForTemplate(); });
    On("dxbPrintWindow", [this] {
        if (auto* diagram = As<TTimeSpaceWnd>(FCurrentFormType))
            return diagram->PrintTimeSpaceWindow();
        if (FCurrentFormType != cwMap && FChildFormIsFullScreen) return PrintSheetAsReport(*this);
        if (IMapWindow* map = Map()) map->PrintMapWindow();
    });
    On("miExit", [this] { close(); });
}

void TfrmPontaraMain::ConnectNetworkCommands() {
    On("dxbUndo", [this] {
        network.undoMang.PerformUndo();
        trafficImpact->StepTaken();
    });
    On("dxbRedo", [this] {
        network.undoMang.PerformRedo();
        trafficImpact->StepTaken();
    });
    for (const auto& [name, eastWest] : {std::pair{"miEastWest", 1}, {"miNorthSouth", 0}})
        On(name, [this, eastWest = eastWest] {
            if (TSSignal* signal = CurrentSignal()) ApplyOrientationTemplate(*signal, eastWest);
        });
    for (const char* name : {"dxbHCM2010Reset", "dxbHCM6thReset"})
        On(name, [this] { ResetHCMWarnings(network); });
    On("dxbSelectBackground", [this] { TBackgroundWnd(this, network).Show(); });
    On("dxbScenario", [this] { TScenarioWnd(this).Show(network); });
    On("dxbErrorCheck", [this] {
        TWindowErrorCheck window("Pontara Check: Errors and Warnings", true, "");
        TPontaraErrorCheck(window).CheckPontaraForErrors(network, 0, "%any%");
    });
    On("dxbMetric", [this] { ConvertUnits(); });
}

void TfrmPontaraMain::ConvertUnits() {
    const char* question = network.mIsMetric
                               ? "Convert units of existing file to feet and mph, are you sure?"
                               : "Convert units of existing file to meters and kph, are you sure?";
    if (Prompts().Message({question, mtConfirmation, mbYes | mbNo}) != mrYes) return;
    try {
        network.convertUnits(!network.mIsMetric);
    } catch (const ArithmeticError&) {
        Prompts().Message({"The network lies too far from the origin of its coordinates to be "
                           "converted. \"Transform Map\" can move it nearer.",
                           mtWarning});
    }
}

void TfrmPontaraMain::ShowHCMSheet(HCMRequest request) {
    DoFrameSaveData();
    TCNode* node = CurrentNode();
    if (!node) return;
    const HCMSheet sheet = HCMSheetFor(*node, request);
    if (!sheet.obstacle.empty()) return AddToActivityLog(sheet.category, sheet.obstacle);
    try {
        if (sheet.kind != cwNone) DoShowPropForm(sheet.kind);
    } catch (std::exception& error) {
        if (request != HCMRequest::HCM6th || sheet.kind != cwHCM6thTWSCForm) throw;
        RaisePreparedException(error,
                               "DoShowPropForm(cwHCM6thTWSCForm) in actionLoadHCM6thExecute");
    }
}

void TfrmPontaraMain::SavetoHCS1Click() {
    DoFrameSaveData();
    const TCNode* node = CurrentNode();
    if (FSelectedNodeIdList.Len() <= 1 &&
        !(node && node->IsIntersection() && FFrameApproachId == 0))
        return AddToActivityLog("HCS",
                                "To export to HCS, first select one or more intersection(s).");
    const auto errorList = [](const std::string& title) {
        return std::make_unique<TWindowErrorCheck>(title, true, "");
    };
    THCS(network, errorList).DoHCS(FFrameNodeId, FSelectedNodeIdList);
}

void TfrmPontaraMain::ShowUserGuide() {
    DoFrameSaveData();
    OpenUserGuide();
}

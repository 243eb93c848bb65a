#include "ActivityLog.h"
#include "ChildWindowRules.h"
#include "EditorWindows.h"
#include "PonMainFrm.h"
#include "PonMapFrm.h"
#include "PonNodeUnit.h"
#include "PonTimeSpaceDiagramFrm.h"
#include "RegisterHcmSheets.h"
#include "viewBase.h"
#include <QApplication>
#include <QScopeGuard>

namespace {

// The windows that hide when another one comes to the front; the map stays below, the volume
// balance is a dialog.
constexpr int kFirstSheet = cwLane, kLastSheet = cwNodeEdit;

} // namespace

IMapWindow* TfrmPontaraMain::Map() const {
    return As<IMapWindow>(cwMap);
}

void TfrmPontaraMain::RegisterWorkingWindows() {
    RegisterChildWindow<TMapWnd>(cwMap);
    RegisterEditorWindows();
    RegisterHcmSheets();
    RegisterChildWindow<TTimeSpaceWnd>(cwTimeSpace);
}

TChildForm* TfrmPontaraMain::CreateChildWindow(eChildWindow kind) {
    TChildForm* form = FindChildWindowFactory(kind)(*this);
    if (kind == cwMap || kind == cwTimeSpace) form->SetAlign(alClient);
    return FChildForms[kind] = form;
}

void TfrmPontaraMain::ShowInFront(eChildWindow kind) {
    FChildForms[kind]->show();
    FChildForms[kind]->raise();
}

void TfrmPontaraMain::MakeCurrent(const ChildRequest& request) {
    if (request.node > 0) ClearMultiSelection();
    FFrameApproachId = request.approach;
    FFrameNodeId = request.node;
}

void TfrmPontaraMain::DoOpenPropertyForm(eChildWindow kind, int node, int approach, bool saveFrame,
                                         TFormView view) {
    ChildRequest request{kind, node, approach};
    if (node == -1) {
        request.node = FFrameNodeId;
        request.approach = FFrameApproachId;
    }
    if (view == fvUseCurrent) view = FChildFormIsFullScreen ? fvFullScreen : fvSidePanel;
    if (saveFrame) DoFrameSaveData();

    const bool forSeveral = IsNodeKind(request.kind) && FSelectedNodeIdList.Len() > 0;
    if (request.node == 0 && request.kind != cwTimeSpace && !forSeveral) request.kind = cwMap;
    request = ValidateChildRequest(request, {&network, FFrameNodeId, !FCurrentArt.empty(), view},
                                   cell.approach);

    // An approach was clicked while a sheet of the whole node was wanted: back to the sheet that
    // the user chose last, as far as this node has it.
    if (IsNodeKind(request.kind) && request.node > 0 && request.approach > 0)
        request.kind = SheetThatFits(FUserFormType, network.NetNode(request.node));
    // the lane tables exist only inside other sheets
    if (!FindChildWindowFactory(request.kind)) request.kind = cwMap;

    const eChildWindow formerUserKind = FUserFormType;
    if (request.kind >= cwLane && request.kind <= cwDetector) FUserFormType = request.kind;

    if (!FChildForms[cwMap]) {
        CreateChildWindow(cwMap);
        ShowInFront(cwMap);
        FChildForms[cwMap]->FormPrepare(*this);
    }
    if (!FChildForms[request.kind]) CreateChildWindow(request.kind);

    if (request.kind == cwLane) {
        const TCNode* shown = network.NetNode(request.node);
        if (!shown) {
            request.node = FFrameNodeId;
            request.approach = FFrameApproachId;
        } else if (request.approach > 0 && !shown->GetApproach(request.approach)) {
            request.approach = 0;
        }
    }

    if (request.kind == cwDXHCM6thAuto) {
        if (!ShowOverlaySheet(request, formerUserKind)) return;
    } else if (request.kind != FCurrentFormType) {
        ShowOtherKind(request);
    } else {
        ShowSameKind(request);
    }
    if (IsApproachKind(request.kind) && FFrameApproachId > 0)
        FChildForms[request.kind]->SetAlign(alNone);

    for (int other = kFirstSheet; other <= kLastSheet; ++other)
        if (FChildForms[other] && other != FCurrentFormType) FChildForms[other]->hide();
    UpdateRibbonState();
    UpdateNodeLabel();
    PlaceOverlayView();
}

// This sheet says itself whether it can show the node; when it can't, the window in front stays.
bool TfrmPontaraMain::ShowOverlaySheet(const ChildRequest& request, eChildWindow formerUserKind) {
    const eChildWindow formerKind = FCurrentFormType;
    const int formerNode = FFrameNodeId, formerApproach = FFrameApproachId;
    DoSetCurFormType(request.kind);
    FFrameApproachId = request.approach;
    FFrameNodeId = request.node;
    DoClearCoords();
    const std::string error = FChildForms[request.kind]->SetNodeApproachNetwork(
        request.node, request.approach, FLoadedNetwork);
    if (!error.empty()) {
        AddToActivityLog("HCM 6th", error);
        FUserFormType = formerUserKind;
        FFrameNodeId = formerNode;
        FFrameApproachId = formerApproach;
        DoSetCurFormType(formerKind);
        return false;
    }
    FChildForms[cwMap]->SetNodeApproachNetwork(request.node, request.approach, FLoadedNetwork);
    ShowInFront(request.kind);
    return true;
}

void TfrmPontaraMain::ShowOtherKind(const ChildRequest& request) {
    MakeCurrent(request);
    ShowInFront(request.kind);
    FChildForms[request.kind]->FormPrepare(*this);
    if (request.kind != cwMap && request.node > 0)
        FChildForms[cwMap]->SetNodeApproachNetwork(request.node, request.approach, FLoadedNetwork);
}

void TfrmPontaraMain::ShowSameKind(const ChildRequest& request) {
    TChildForm* form = FChildForms[request.kind];
    if (request.kind == cwTimeSpace && !FCurrentArt.empty()) {
        form->FormPrepare(*this);
        return;
    }
    if (request.node == FFrameNodeId && request.approach == FFrameApproachId) {
        if (auto* sheet = As<IPropertySheet>(request.kind)) sheet->SetActiveCellToCurrent();
        return;
    }
    MakeCurrent(request);
    if (request.approach > 0) cell.approach = request.approach;
    form->SetNodeApproachNetwork(request.node, request.approach, FLoadedNetwork);
    if (request.kind != cwMap) {
        auto* map = As<IMultiNodeWindow>(cwMap);
        if (map && FSelectedNodeIdList.Len() > 0)
            map->SetIMulti(FSelectedNodeIdList);
        else
            FChildForms[cwMap]->SetNodeApproachNetwork(request.node, request.approach,
                                                       FLoadedNetwork);
    }
    if (request.node == 0) cell = {1, 1, 1};
}

void TfrmPontaraMain::DoShowPropForm(eChildWindow kind) {
    TFormView view = FFrameApproachId == 0 ? fvFullScreen : fvUseCurrent;
    if (kind == FCurrentFormType) view = FChildFormIsFullScreen ? fvSidePanel : fvFullScreen;
    DoOpenPropertyForm(kind, -1, 0, true, view);
}

void TfrmPontaraMain::DoSetCurFormType(eChildWindow kind) {
    // a sheet's warnings go with the sheet
    if (kind == cwMap && FCurrentFormType != cwMap) DoClearCoords();
    FCurrentFormType = kind;
    UpdateRibbonState();
}

void TfrmPontaraMain::DoFrameSaveData() {
    if (TChildForm* form = GetCurrentChildForm()) form->SaveData();
}

void TfrmPontaraMain::DoHideChildWindows() {
    ChildFormPanel->setUpdatesEnabled(false);
    const auto shown = qScopeGuard([this] { ChildFormPanel->setUpdatesEnabled(true); });
    for (int kind = kFirstSheet; kind <= kLastSheet; ++kind)
        if (FChildForms[kind]) FChildForms[kind]->hide();
    if (FChildForms[cwMap]) FChildForms[cwMap]->FormPrepare(*this);
}

bool TfrmPontaraMain::DoDisplayUTurn(int approach) const {
    const TCNode* node = CurrentNode();
    if (!node || !node->GetLG(approach, LN_U_TURN)) return false;
    bool shown = false;
    for (const eChildWindow kind : {cwLane, cwVolume, cwTiming, cwSimulate})
        if (const auto* sheet = As<IPropertySheet>(kind))
            shown = sheet->GetToAddUTurnsForGivenApproachID(approach);
    return shown;
}

TViewFormBase* TfrmPontaraMain::FocusedOverlayView() const {
    TViewFormBase* view = MVVMOverlayController.GetFormAtPosition(vpRight);
    return view && view->isAncestorOf(QApplication::focusWidget()) ? view : nullptr;
}

void TfrmPontaraMain::PlaceOverlayView() {
    TViewFormBase* overlayView = MVVMOverlayController.GetFormAtPosition(vpRight);
    if (!overlayView) return;
    const int width = MVVMOverlayController.FormIsControllingWidth(vpRight) ? overlayView->width()
                                                                            : kNodeLabelWidth;
    overlayView->setGeometry(ChildFormPanel->width() - width, kNodeLabelHeight, width,
                             ChildFormPanel->height() - kNodeLabelHeight);
    overlayView->raise();
}

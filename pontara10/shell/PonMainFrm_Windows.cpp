#include "ActivityLog.h"
#include "ChildWindowRules.h"
#include "PonMainFrm.h"
#include "PonNodeUnit.h"
#include "viewBase.h"
#include "WorkingWindows.h"
#include <QApplication>
#include <QScopeGuard>

IMapWindow* TfrmPontaraMain::Map() const {
    return As<IMapWindow>(cwMap);
}

TChildForm* TfrmPontaraMain::CreateChildWindow(eChildWindow kind) {
    TChildForm* form = WorkingWindowOf(kind)->make(*this);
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

// One that a click on an approach brings back.
static bool IsPropertySheet(eChildWindow kind) {
    return kind != cwMap && kind != cwNodeEdit && kind != cwTimeSpace;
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
    request = ValidateChildRequest(request, {&network, !FCurrentArt.empty(), view}, cell.approach);

    // An approach was clicked while a sheet of the whole node was wanted: back to the sheet that
    // the user chose last, as far as this node has it.
    if (IsNodeKind(request.kind) && request.node > 0 && request.approach > 0)
        request.kind = SheetThatFits(FUserFormType, network.NetNode(request.node));
    // the lane tables exist only inside other sheets
    if (!WorkingWindowOf(request.kind)) request.kind = cwMap;

    const eChildWindow formerUserKind = FUserFormType;
    if (IsPropertySheet(request.kind)) FUserFormType = request.kind;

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

    for (TChildForm* other : FChildForms)
        if (other && other != FChildForms[cwMap] && other != GetCurrentChildForm()) other->hide();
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
    // first: what the sheet has to say stays in the status bar
    FChildForms[cwMap]->SetNodeApproachNetwork(request.node, request.approach, FLoadedNetwork);
    const std::string error = FChildForms[request.kind]->SetNodeApproachNetwork(
        request.node, request.approach, FLoadedNetwork);
    if (!error.empty()) {
        FChildForms[cwMap]->SetNodeApproachNetwork(formerNode, formerApproach, FLoadedNetwork);
        AddToActivityLog("HCM 6th", error);
        FUserFormType = formerUserKind;
        FFrameNodeId = formerNode;
        FFrameApproachId = formerApproach;
        DoSetCurFormType(formerKind);
        return false;
    }
    FSelectedNodeIdList.Clear();
    ShowInFront(request.kind);
    return true;
}

void TfrmPontaraMain::ShowOtherKind(const ChildRequest& request) {
    MakeCurrent(request);
    ShowInFront(request.kind);
    // first: what the sheet has to say stays in the status bar
    if (request.kind != cwMap && request.node > 0)
        FChildForms[cwMap]->SetNodeApproachNetwork(request.node, request.approach, FLoadedNetwork);
    FChildForms[request.kind]->FormPrepare(*this);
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
    for (TChildForm* form : FChildForms)
        if (form && form != FChildForms[cwMap]) form->hide();
    if (FChildForms[cwMap]) FChildForms[cwMap]->FormPrepare(*this);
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

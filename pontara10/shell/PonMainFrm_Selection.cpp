#include "IconStrip.h"
#include "IntegerGeometry.h"
#include "PonMainFrm.h"
#include "PonNodeSUnit.h"
#include "QPainterDevice.h"
#include "StoredText.h"
#include <QLocale>

TCNode* TfrmPontaraMain::CurrentNode() const {
    return network.NetNode(FFrameNodeId);
}

TSSignal* TfrmPontaraMain::CurrentSignal() const {
    return FFrameApproachId == 0 ? AsSignal(CurrentNode()) : nullptr;
}

void TfrmPontaraMain::DoGetCurrentArt(std::string& arterial, std::string& zone) const {
    arterial = FCurrentArt;
    zone = FCurrentZne;
}

void TfrmPontaraMain::DoGotoArt(const std::string& arterial, const std::string& zone) {
    FCurrentArt = arterial;
    FCurrentZne = zone;
    if (!FCurrentArt.empty()) DoOpenPropertyForm(cwTimeSpace, 0, 0, true, fvFullScreen);
    cell = {1, 1, 1};
    UpdateRibbonState();
}

void TfrmPontaraMain::ClearMultiSelection() {
    FSelectedNodeIdList.Clear();
    FCurrentArt.clear();
    FCurrentZne.clear();
}

// While several nodes are selected none of them is the current one.
void TfrmPontaraMain::BeginSelectingMore() {
    if (FFrameNodeId > 0 && FFrameApproachId == 0) FSelectedNodeIdList.AddIfNew(FFrameNodeId);
    FFrameNodeId = FFrameApproachId = 0;
}

void TfrmPontaraMain::DoToggleInt(int node) {
    DoFrameSaveData();
    BeginSelectingMore();
    const int at = FSelectedNodeIdList.IntegerValueListIndex(node);
    if (at < 0)
        FSelectedNodeIdList.AddIntegerValueToList(node);
    else
        FSelectedNodeIdList.Delete(at);
    ApplyMultiSelection();
}

void TfrmPontaraMain::DoSelectInts(const LineInfo& corners, bool add) {
    DoFrameSaveData();
    const auto [left, right] = std::minmax(corners.x1, corners.x2);
    const auto [bottom, top] = std::minmax(corners.y1, corners.y2);
    BeginSelectingMore();
    if (!add) FSelectedNodeIdList.Clear();
    for (int id = 1; id <= network.mMaxNodeId; ++id) {
        const TCNode* node = network.NetNode(id);
        if (!node) continue;
        const PointInfo& at = node->mCNodePoint;
        if (at.x >= left && at.x <= right && at.y >= bottom && at.y <= top)
            FSelectedNodeIdList.AddIfNew(id);
    }
    ApplyMultiSelection();
}

// Several nodes are several intersections, and the bends of the streets that leave them.
static void CompleteSelection(const TCNetwork& network, TIntegerValuesList& selected) {
    for (int i = selected.Len() - 1; i >= 0; --i) {
        const TCNode* node = network.NetNode(selected[i]);
        if (!node || !node->IsIntersection()) selected.Delete(i);
    }
    for (bool grown = true; grown;) {
        grown = false;
        for (int id = 1; id <= network.mMaxNodeId; ++id) {
            const TCNode* node = network.NetNode(id);
            if (!node || !node->IsBend() || selected.IntegerValueListIndex(id) >= 0) continue;
            for (int approach = 1; approach <= 9; ++approach) {
                const int neighbour = node->GetAdjacentNodeId(approach);
                if (neighbour == 0 || selected.IntegerValueListIndex(neighbour) < 0) continue;
                selected.AddIntegerValueToList(id);
                grown = true;
                break;
            }
        }
    }
}

void TfrmPontaraMain::ApplyMultiSelection() {
    if (FSelectedNodeIdList.Len() > 1) CompleteSelection(network, FSelectedNodeIdList);
    if (auto* map = As<IMultiNodeWindow>(cwMap)) map->SetIMulti(FSelectedNodeIdList);

    const bool one = FSelectedNodeIdList.Len() == 1;
    if (FCurrentFormType == cwMap) {
        if (one) DoOpenPropertyForm(cwMap, FSelectedNodeIdList[0], 0, true, fvSidePanel);
    } else if (one) {
        DoOpenPropertyForm(cwNodeEdit, FSelectedNodeIdList[0], 0, true, fvSidePanel);
    } else {
        if (FCurrentFormType == cwNodeEdit)
            if (auto* sheet = As<IMultiNodeWindow>(cwNodeEdit))
                sheet->SetIMulti(FSelectedNodeIdList);
        FCurrentArt.clear();
        FCurrentZne.clear();
        FFrameNodeId = 0;
        DoOpenPropertyForm(cwNodeEdit, 0, 0, true, fvSidePanel);
    }
    UpdateRibbonState();
    UpdateNodeLabel();
}

void TfrmPontaraMain::DoUpdateUI() {
    const bool replaced =
        network.mNetworkChangedFlags.HasAny({NET_CHANGED_NEW_OR_OLD, NET_CHANGED_DELETED_NODE});
    const TCNode* node = CurrentNode();
    const bool legGone = FFrameNodeId > 0 && FFrameApproachId > 0 &&
                         (!node || node->GetAdjacentNodeId(FFrameApproachId) == 0);
    if (replaced)
        ClearMultiSelection();
    else if (legGone)
        FSelectedNodeIdList.Clear();
    if (replaced || legGone) FFrameNodeId = FFrameApproachId = 0;

    if (FChildForms[cwMap] && FCurrentFormType != cwMap) FChildForms[cwMap]->UpdateUI();
    if (TChildForm* form = GetCurrentChildForm()) form->UpdateUI();
    PlaceOverlayView();
    UpdateNodeLabel();
    UpdateRibbonState();
    timingExchange->CheckIfAsked();
}

bool TfrmPontaraMain::DoNodeExists(int node) const {
    return network.NetNode(node) != nullptr;
}

std::string TfrmPontaraMain::DoGetNetworkFileName() const {
    return network.NetworkFileName.stem().string();
}

std::string TfrmPontaraMain::DoGetNetworkFilePath() const {
    return network.NetworkFileName.parent_path().string();
}

int TfrmPontaraMain::DoFrameScaleFactor() const {
    return network.mFeetPer4Points;
}

// Status bar

void TfrmPontaraMain::DoSetStatus(const std::string& text, int32_t colour) {
    StatusPanel::Show(*BottomPanel->Status, ShownText(text), QPainterDevice::ToColor(colour));
    BottomPanel->Status->repaint(); // long work that follows would keep it from showing
}

void TfrmPontaraMain::DoClearStatus() {
    BottomPanel->Status->clear();
}

void TfrmPontaraMain::DoShowCoords(const PointInfo& point) {
    const int unit = network.mIsMetric ? 10 : 1; // a metric network keeps tenths
    const QLocale thousands(QLocale::English);
    StatusPanel::Show(*BottomPanel->XCoord, thousands.toString(point.x / unit), Qt::black);
    StatusPanel::Show(*BottomPanel->YCoord, thousands.toString(point.y / unit), Qt::black);
    BottomPanel->XCoord->setToolTip("X Coordinate (East)");
    BottomPanel->YCoord->setToolTip("Y Coordinate (North)");
}

void TfrmPontaraMain::DoClearCoords() {
    BottomPanel->XCoord->clear();
    BottomPanel->YCoord->clear();
}

void TfrmPontaraMain::DoShowcapMin(bool overCapacity, bool belowMinimum, bool conflict) {
    const QColor good = QPainterDevice::ToColor(clGreen), bad = QPainterDevice::ToColor(clRed);
    const char* capacity = overCapacity ? "v/c > 1" : "v/c ok";
    StatusPanel::Show(*BottomPanel->XCoord, conflict ? "Conflict" : capacity,
                      conflict || overCapacity ? bad : good);
    StatusPanel::Show(*BottomPanel->YCoord, belowMinimum ? "Min Err" : "Mins ok",
                      belowMinimum ? bad : good);
    BottomPanel->XCoord->setToolTip("Volume Exceeds Capacity Warning");
    BottomPanel->YCoord->setToolTip("Splits Less than Minimum Warning");
}

// The shared icons

void TfrmPontaraMain::DoCopyPic(const QRect& place, QPainter& canvas, int icon, bool centre,
                                QPainter::CompositionMode mode) {
    DrawStripIcon(canvas, place, icon, centre, mode);
}

void TfrmPontaraMain::DoCopyPicColored(const QRect& place, QPainter& canvas, int icon, bool centre,
                                       int32_t colour, QPainter::CompositionMode mode) {
    DrawStripIcon(canvas, place, icon, centre, mode, QPainterDevice::ToColor(colour));
}

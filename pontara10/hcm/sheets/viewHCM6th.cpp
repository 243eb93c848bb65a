#include "viewHCM6th.h"
#include "PonNetsetFrm.h"
#include "PonNodeSUnit.h"
#include "SplitPicBox.h"
#include <QApplication>
#include <QGridLayout>
#include <QScopedValueRollback>

TviewHCM6thForm::TviewHCM6thForm(IMainWindow& main)
    : TviewPontaraChildBaseForm(main), viewModelHCM6th(main),
      FrameNavigationBar(new ApproachToolBar(this)),
      HCM6thModeTabControl(
          new ModeTabs(main, *FrameNavigationBar, SignalModes(true), cwDXHCM6thAuto)),
      FramePropertyGrid(new TFramePropertyGrid(main, this)),
      FrameSplitPicImage(new SplitPicBox(main, this)), mHCM6thNodeForm(new THCM6thNodeForm(main)),
      departure(main, [] { return cwDXHCM6thAuto; }) {
    setAutoFillBackground(true);
    auto* body = new QGridLayout(this);
    body->setContentsMargins(0, 0, 0, 0);
    body->setSpacing(0);
    body->addWidget(FrameNavigationBar, 0, 0, 1, 2);
    body->addWidget(mHCM6thNodeForm, 1, 0);
    body->addWidget(FramePropertyGrid, 1, 1);
    body->addWidget(FrameSplitPicImage, 2, 0, 1, 2);
    body->setRowStretch(1, 1);
    body->setColumnStretch(1, 1);
    mHCM6thNodeForm->EmbedInView(TviewModelHCM6th::kHeaderHeight);

    FrameNavigationBar->OnGoto = [this](int d) { Guarded([&] { GotoD(d); }); };
    FrameNavigationBar->OnClose = [this] {
        Guarded([&] { Main.DoOpenPropertyForm(cwMap, -1, 0, true, fvUseCurrent); });
    };
    FramePropertyGrid->OnDblClick = [this] { Guarded([&] { ShowNetworkSettings(); }); };
    FramePropertyGrid->InitFrame(&viewModelHCM6th);

    // One of the two grids shows where the cursor is.
    TPropSheet* nodeGrid = &mHCM6thNodeForm->GetPropSheet();
    const auto focus = [this, nodeGrid](const TPropSheet* focused) {
        FramePropertyGrid->SetHasFocus(focused == FramePropertyGrid);
        nodeGrid->SetHasFocus(focused == nodeGrid);
    };
    FramePropertyGrid->OnEnter = [this, focus] { focus(FramePropertyGrid); };
    nodeGrid->OnEnter = [nodeGrid, focus] { focus(nodeGrid); };
    focus(FramePropertyGrid);
}

TviewHCM6thForm::~TviewHCM6thForm() {
    FramePropertyGrid->InitFrame(nullptr); // it outlives the view-model
}

std::string TviewHCM6thForm::SetNodeApproachNetwork(int node_id, int approach_id,
                                                    TSNetwork* network) {
    TSSignal* node = AsSignal(network->NetNode(node_id));
    if (!node) return "Invalid Node.";
    const QScopedValueRollback busy(binding, true);
    viewModelHCM6th.SetNode(*node);
    departure.Cancel();
    TviewPontaraChildBaseForm::SetNodeApproachNetwork(node_id, approach_id, network);
    viewModelHCM6th.fApproachID = approach_id;
    InitializeForm();
    return {};
}

void TviewHCM6thForm::InitializeForm() {
    for (QWidget* ofWholeNode :
         std::initializer_list<QWidget*>{mHCM6thNodeForm, FrameSplitPicImage, HCM6thModeTabControl})
        ofWholeNode->setVisible(fApproachID <= 0);
    layout()->activate();
    // What the main window did not store belonged to the former node.
    FramePropertyGrid->DropInput();
    mHCM6thNodeForm->GetPropSheet().DropInput();
    viewModelHCM6th.fAskedUTurns.clear();
    viewModelHCM6th.CreateHCM6thDataset();
    FramePropertyGrid->DoBuildGridFieldList();
    viewModelHCM6th.SetupHCM6thDataset(true);
    FillFrames();
    show();
    FramePropertyGrid->InitUI();
}

void TviewHCM6thForm::FillFrames() {
    TSSignal& node = *fNode();
    FrameNavigationBar->ShowApproaches(
        [&node](int approach) { return node.GetAdjacentNodeId(approach) != 0; }, fApproachID);
    FrameSplitPicImage->SetTimePlan(node.SPlan());
    mHCM6thNodeForm->SetLocalI(fNodeID);
    mHCM6thNodeForm->SetRefusal(viewModelHCM6th.fRefusal);
    if (fApproachID <= 0) mHCM6thNodeForm->UpdateData();
}

void TviewHCM6thForm::UpdateUI() {
    if (binding || fNodeID <= 0) return;
    const TCNode* node = fNetwork->NetNode(fNodeID);
    const bool gone =
        fNetwork->mNetworkChangedFlags.HasAny({NET_CHANGED_DELETED_NODE, NET_CHANGED_NEW_OR_OLD}) ||
        !node || (fApproachID > 0 && node->GetAdjacentNodeId(fApproachID) == 0);
    if (gone || !node->IsSignal()) {
        fNodeID = viewModelHCM6th.fNodeID = 0;
        FrameSplitPicImage->SetTimePlan(nullptr);
        return gone ? Main.DoOpenPropertyForm(cwMap, 0, 0, false, fvSidePanel)
                    : departure.For(AutoSheetOf(*node, true));
    }
    viewModelHCM6th.SetupHCM6thDataset(false);
    if (viewModelHCM6th.fNode()) FillFrames();
}

void TviewHCM6thForm::SaveData() {
    FrameSplitPicImage->EndDrag();
    FramePropertyGrid->PostInput();
    if (!mHCM6thNodeForm->isHidden()) mHCM6thNodeForm->SaveData();
}

// Two keys of the grids that their editors would take for themselves.
void TviewHCM6thForm::FormKeyDown(uint16_t& key, Shift shift) {
    if (key == Key::Enter && mHCM6thNodeForm->isAncestorOf(QApplication::focusWidget()))
        return mHCM6thNodeForm->FormKeyDown(key, shift);
    const bool ofGrid = (key == Key::Enter && shift == Qt::NoModifier) ||
                        (key == 'U' && shift == Qt::ControlModifier);
    if (ofGrid && FramePropertyGrid->isAncestorOf(QApplication::focusWidget()))
        FramePropertyGrid->KeyDown(std::exchange(key, Key::None), shift);
}

void TviewHCM6thForm::GotoD(int d) {
    constexpr int kNodeButton = 5;
    if (d == kNodeButton) return Main.DoOpenPropertyForm(cwNodeEdit, fNodeID, 0, true, fvSidePanel);
    if (!fNode() || (d > 0 && fNode()->GetAdjacentNodeId(d) == 0)) return;
    Main.DoOpenPropertyForm(Main.DoGetCurFormType(), fNodeID, d, true,
                            d != 0 || Main.FChildFormIsFullScreen ? fvSidePanel : fvFullScreen);
}

void TviewHCM6thForm::ShowNetworkSettings() {
    // two clicks fold such a row twice
    if (!fNode() || FramePropertyGrid->HasChildren(FramePropertyGrid->Row())) return;
    TNetSettings(this, *fNetwork).Show(PropFormType());
    FramePropertyGrid->Reselect();
}

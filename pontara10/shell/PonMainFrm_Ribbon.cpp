#include "ApproachToolBar.h"
#include "PonDevPanelFrm.h"
#include "PonMainFrm.h"
#include "PonNodeUnit.h"
#include "ReportCommands.h"
#include "StoredText.h"
#include "viewBase.h"
#include <QApplication>
#include <QKeyEvent>

namespace {

// The button that is pressed while one of these windows is in front.
struct DownRule {
    const char* item;
    std::initializer_list<eChildWindow> kinds;
};
const DownRule kDownRules[] = {
    {"dxbMapView", {cwMap}},
    {"dxbVolume", {cwVolume}},
    {"dxbLane", {cwLane}},
    {"dxbSimulate", {cwSimulate}},
    {"dxbDetector", {cwDetector}},
    {"dxbTiming", {cwTiming}},
    {"dxbSigning", {cwTiming}},
    {"dxbPhase", {cwPhase}},
    {"dxbHCM2010Edition",
     {cwHCM2010AutoForm, cwHCM2010PedForm, cwHCM2010BicycleForm, cwHCM2010RoundaboutPropertyForm}},
    {"dxbHCM6thEdition",
     {cwDXHCM6thAuto, cwHCM6thAutoForm, cwHCM6thPedForm, cwHCM6thBicycleForm,
      cwHCM6thRoundaboutPropertyForm}},
    {"dxbTimeSpace", {cwTimeSpace}},
};

} // namespace

CommandContext TfrmPontaraMain::ContextOfCommands() const {
    const TCNode* node = CurrentNode();
    const bool chosen = node && FFrameNodeId > 0;
    const int control = node && node->IsUnsig() ? node->mUnsigNodeType : NONE_CONTROLLER_TYPE;
    CommandContext now;
    now.map = Map() != nullptr;
    now.mapInFront = FCurrentFormType == cwMap;
    now.printable = (now.map && (now.mapInFront || IsPrintableSheet(FCurrentFormType))) ||
                    FCurrentFormType == cwTimeSpace;
    now.node = chosen && FFrameApproachId == 0;
    now.approach = chosen && FFrameApproachId > 0;
    now.several = FSelectedNodeIdList.Len() > 1;
    now.arterial = !FCurrentArt.empty();
    now.intersection = now.node && node->IsIntersection();
    now.signal = chosen && node->IsSignal();
    now.unsignalized = chosen && node->IsUnsig();
    now.hcm =
        now.signal || control == CIRCLE_CONTROLLER_TYPE || control == UNSIGNALLED_CONTROLLER_TYPE;
    now.named = !network.NetworkFileName.empty();
    now.canUndo = network.undoMang.CanUndo();
    now.canRedo = network.undoMang.CanRedo();
    return now;
}

void TfrmPontaraMain::UpdateRibbonState() {
    const CommandContext now = ContextOfCommands();
    for (const CommandInfo& command : Commands())
        if (command.enabled != When::Always)
            Item(command.name)->setEnabled(Holds(command.enabled, now));
    for (const DownRule& rule : kDownRules)
        Item(rule.item)->SetDown(
            std::find(rule.kinds.begin(), rule.kinds.end(), FCurrentFormType) != rule.kinds.end());
    Item("dxbMetric")->SetDown(network.mIsMetric);

    // One place for two commands: an unsignalized intersection has signs where a signal has
    // timings.
    const bool signs = Holds(When::WorkingUnsignalized, now);
    Item("dxbTiming")->setVisible(!signs);
    Item("dxbSigning")->setVisible(signs);
}

void TfrmPontaraMain::BuildNodeLabel() {
    pnlNodeIntersection = new QFrame(ChildFormPanel);
    pnlNodeIntersection->setObjectName("pnlNodeIntersection");
    pnlNodeIntersection->setStyleSheet(
        QString("#pnlNodeIntersection{background:%1;border:1px solid %2;border-top:none}")
            .arg(ribbon->Scheme().page.name(), ribbon->Scheme().line.name()));
    auto* row = new QHBoxLayout(pnlNodeIntersection);
    row->setContentsMargins(8, 0, 8, 1);
    pnlNode = new QLabel;
    pnlIntersection = new QLabel;
    QFont bold = font();
    bold.setBold(true);
    pnlNode->setFont(bold);
    pnlNode->setFixedWidth(44);
    pnlIntersection->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    row->addWidget(pnlNode);
    row->addWidget(pnlIntersection, 1);
    for (QLabel* label : {pnlNode, pnlIntersection}) {
        label->setToolTip(Item("dxbIntSel")->ToolTip());
        label->installEventFilter(this);
    }
    pnlNodeIntersection->hide();
}

void TfrmPontaraMain::UpdateNodeLabel() {
    pnlNodeIntersection->setVisible(FCurrentFormType != cwTimeSpace);
    if (FCurrentFormType == cwTimeSpace) return;
    const TCNode* node = CurrentNode();
    pnlNode->setText(node && FFrameApproachId == 0 ? QString::number(FFrameNodeId) : QString());

    std::string name = "No Intersection Selected";
    if (node)
        name = node->GetIntName(false);
    else if (FSelectedNodeIdList.Len() > 1)
        name = "multiple";
    else if (!FCurrentArt.empty())
        name = FCurrentArt + (FCurrentZne == "%any%" ? "" : " (Zone:" + FCurrentZne + ")");
    pnlIntersection->setText(ShownText(name));

    // In a narrow window it gives way to the buttons and tabs of the sheet in front.
    constexpr int kNarrowest = 160;
    const QWidget* front = GetCurrentChildForm();
    const QWidget* bar =
        front ? front->findChild<QWidget*>(ApproachToolBar::kName, Qt::FindDirectChildrenOnly)
              : nullptr;
    const int room = ChildFormPanel->width() - (bar ? bar->sizeHint().width() : 0);
    const int width = std::clamp(room, kNarrowest, kNodeLabelWidth);
    pnlNodeIntersection->setGeometry(ChildFormPanel->width() - width, 0, width, kNodeLabelHeight);
    pnlNodeIntersection->raise();
}

// Keys: the main window sees them first, whatever has the focus.

void TfrmPontaraMain::FormKeyDown(uint16_t& key, Shift shift) {
    const auto consume = [&key] { key = Key::None; };
    const auto run = [this](const char* item) {
        if (Item(item)->isEnabled()) Item(item)->trigger();
    };
    if (shift == Qt::NoModifier) {
        switch (key) {
        case Key::F2:
            DoOpenPropertyForm(cwMap, -1, 0, true, fvSidePanel);
            consume();
            break;
        case Key::F3:
            DoShowPropForm(cwLane);
            consume();
            break;
        case Key::F4:
            if (FFrameNodeId > 0) DoShowPropForm(cwVolume);
            consume();
            break;
        case Key::F5: DoShowPropForm(cwTiming); break;
        case Key::F6: DoShowPropForm(cwPhase); break;
        case Key::F7: DoOpenPropertyForm(cwTimeSpace, -1, 0, true, fvFullScreen); break;
        case Key::F8: run("dxbIntSel"); break;
        case Key::F10: DoShowPropForm(cwSimulate); break;
        case Key::F11: DoShowPropForm(cwDetector); break;
        default: break;
        }
    } else if (shift == Qt::ControlModifier && key == Key::F4) {
        DoOpenPropertyForm(cwMap, -1, 0, true, fvSidePanel);
        consume();
    } else if (shift == Qt::ControlModifier && key == Key::F2) {
        network.CheckLinks(true);
    } else if (shift == Qt::ControlModifier && key == Key::Insert) {
        OpenTestPanel(*this);
    }
    if (key == Key::None) return;

    if (FocusedOverlayView())
        return MVVMOverlayController.DoFormKeyDownAtPosition(vpRight, key, shift);
    if (!FChildFormIsFullScreen)
        if (IMapWindow* map = Map()) map->SideFormKeyDown(key, shift);
    if (TChildForm* form = GetCurrentChildForm()) form->FormKeyDown(key, shift);
}

void TfrmPontaraMain::FormKeyUp(uint16_t& key, Shift shift) {
    if (TChildForm* form = GetCurrentChildForm()) form->FormKeyUp(key, shift);
}

void TfrmPontaraMain::FormKeyPress(char& character) {
    // no text: the focused control has the key itself
    if (character == '\r' || character == '\n') return;
    if (TViewFormBase* view = FocusedOverlayView()) return view->FormKeyPress(character);
    if (TChildForm* form = GetCurrentChildForm()) form->FormKeyPress(character);
}

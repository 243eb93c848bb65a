#include "ApproachToolBar.h"
#include "CommandKeys.h"
#include "PonDevPanelFrm.h"
#include "PonMainFrm.h"
#include "PonNodeUnit.h"
#include "ReportCommands.h"
#include "RibbonCommands.h"
#include "StoredText.h"
#include "viewBase.h"
#include "WorkingWindows.h"
#include <QApplication>
#include <QKeyEvent>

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
    const WorkingWindow* inFront = WorkingWindowOf(FCurrentFormType);
    const std::string_view pressed = inFront ? inFront->button : "";
    for (const WorkingWindow& window : WorkingWindows())
        if (*window.button) Item(window.button)->SetDown(window.button == pressed);
    Item("dxbMetric")->SetDown(network.mIsMetric);

    // One place for two commands: an unsignalized intersection has signs where a signal has
    // timings.
    const bool signs = Holds(When::WorkingUnsignalized, now);
    Item("dxbTiming")->setVisible(!signs);
    Item("dxbSigning")->setVisible(signs);
    Item("dxbSigning")->SetDown(Item("dxbTiming")->Down());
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
    for (QLabel* label : {pnlNode, pnlIntersection})
        label->setToolTip(Item("dxbIntSel")->ToolTip());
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

std::string TfrmPontaraMain::KeyOf(const std::string& command) const {
    return CommandNamed(command).key;
}

bool TfrmPontaraMain::RunKey(const CommandInfo* command) {
    if (!command) return false;
    const bool onMap = FCurrentFormType == cwMap && !FocusedOverlayView();
    const KeyReach reach = ReachOf(command->key);
    if (reach == KeyReach::Map && !onMap) return false;

    RibbonItem* item = Item(command->name);
    // Its shortcut was offered to the focused field first, which keeps it for its text.
    if (reach == KeyReach::Shortcut && item->isEnabled()) return false;
    if (item->isEnabled()) {
        if (command->traits.Has(Trait::Tool)) Map()->EndTool();
        item->trigger();
        return true;
    }
    // In place of a working window that doesn't fit the selection comes the nearest that does.
    const bool opensWindow = std::ranges::find(WorkingWindows(), std::string_view(command->name),
                                               &WorkingWindow::button) != WorkingWindows().end();
    if (opensWindow) Run(*command);
    return opensWindow;
}

void TfrmPontaraMain::FormKeyDown(uint16_t& key, Shift shift) {
    if (RunKey(CommandOfKey(key, shift))) {
        key = Key::None;
    } else if (shift == Qt::ControlModifier && key == Key::F4) {
        DoOpenPropertyForm(cwMap, -1, 0, true, fvSidePanel);
        key = Key::None;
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
    if (character && RunKey(CommandTyped(character))) character = 0;
}

#include "IntegerGeometry.h"
#include "PonMainFrm.h"
#include "PonViewportFrm.h"
#include "Prompts.h"
#include "RibbonCommands.h"
#include "WaitCursor.h"

namespace {

constexpr const char* kSplitButtons[] = {
    "dxbLink",
    "dxbNode",
    "dxbLaneMovement",
    "dxbHCM2010IntersectionResults",
    "dxbHCM2010MovementResults",
    "dxbHCM6thIntersectionResults",
    "dxbHCM6thMovementResults",
};

constexpr int kMostViewPorts = 4;

} // namespace

RibbonItem* TfrmPontaraMain::SplitButtonOf(const RibbonItem* item) const {
    for (const char* button : kSplitButtons)
        if (Item(button)->menu()->actions().contains(const_cast<RibbonItem*>(item)))
            return Item(button);
    return nullptr;
}

void TfrmPontaraMain::SyncSplitButton(RibbonItem* item) {
    RibbonItem* button = SplitButtonOf(item);
    if (!button) return;
    if (item->Down())
        button->ShowItem(item);
    else
        ResetSplitButton(button);
}

void TfrmPontaraMain::ResetSplitButton(RibbonItem* button) {
    button->ShowItem(nullptr);
}

void TfrmPontaraMain::InfoBtnClick(RibbonItem* item) {
    const WaitCursor wait;
    const CommandInfo& command = CommandNamed(item->objectName().toStdString());
    GridInfoBtn(item->Down() ? command.label.value_or(giNone) : giNone);
    SyncSplitButton(item);
}

// Labels are kept with the network. Who only reads that has nothing to save or undo by them.
static void ShowLabels(TSNetwork& network, int diagram, int nodeInfo) {
    const bool onlyReads = !network.NetworkFileName.empty() && !network.SDWIsLocked(),
               wasChanged = network.mNetworkIsChanged;
    NetTrans trans(network, !onlyReads);
    network.mMapDiagramType = diagram;
    network.mMapNodeInfoType = nodeInfo;
    network.AddToNetworkCurChanges(NET_CHANGED_MAP_SETTINGS);
    trans.end();
    if (onlyReads) network.mNetworkIsChanged = wasChanged;
}

void TfrmPontaraMain::GridInfoBtn(eGridInfo type) {
    for (const CommandInfo& command : Commands())
        if (command.label) Item(command.name)->SetDown(command.label == type && type != giNone);
    ShowLabels(network, network.mMapDiagramType, type);
}

// The intersections get what goes with the diagram at their approaches.
static eGridInfo InfoBesideDiagram(int diagram) {
    switch (diagram) {
    case ttSplit:
    case ttGreen:
    case ttYellow: return giCycles;
    case ttDelay: return giAverageDelay;
    default: return giNone;
    }
}

void TfrmPontaraMain::DiagramChange(RibbonItem* item) {
    const WaitCursor wait;
    const bool down = item->Down();
    for (const CommandInfo& command : Commands())
        if (command.diagram) Item(command.name)->SetDown(down && Item(command.name) == item);
    if (down)
        SyncSplitButton(item);
    else
        ResetSplitButton(Item("dxbLaneMovement"));

    const CommandInfo& command = CommandNamed(item->objectName().toStdString());
    const eTextType diagram = down ? command.diagram.value_or(ttNone) : ttNone;
    const bool keepsInfo = diagram == ttVolumes && network.mMapNodeInfoType == giVolBal;
    ShowLabels(network, diagram, keepsInfo ? giVolBal : InfoBesideDiagram(diagram));
}

// The button itself, or "None" in its menu: what the button shows goes away.
void TfrmPontaraMain::SplitButtonClick(RibbonItem* item) {
    RibbonItem* button = item->menu() ? item : SplitButtonOf(item);
    RibbonItem* shown = button ? button->LastItem() : nullptr;
    if (shown) {
        shown->trigger();
        ResetSplitButton(button);
    } else if (button) {
        button->SetDown(false);
    }
}

void TfrmPontaraMain::SetGridInfoBtns() {
    const int info = network.mMapNodeInfoType, diagram = network.mMapDiagramType;
    for (const char* button : kSplitButtons) ResetSplitButton(Item(button));
    for (const CommandInfo& command : Commands()) {
        if (!command.label && !command.diagram) continue;
        RibbonItem* item = Item(command.name);
        item->SetDown((command.label == info && info != giScore) || command.diagram == diagram);
        if (item->Down()) SyncSplitButton(item);
    }
    if (info == giAdjFlow) Item("dxbAdjFlow")->SetDown(true);
}

// View ports

void TfrmPontaraMain::DoAddToViewport(const LineInfo& corners) {
    if (corners.x1 == corners.x2 || corners.y1 == corners.y2) return;
    int number = 1;
    while (FViewPorts.count(number) && FViewPorts[number]) ++number;
    if (number > kMostViewPorts) {
        Prompts().Message({"The maximum number of " + std::to_string(kMostViewPorts) +
                           " viewports has already been reached."});
    } else if (auto* map = As<TMapWnd>(cwMap)) {
        auto* view = new TfrmViewport(*this, *map);
        view->show(); // it has to know its size to fit the map into it
        view->AddToViewport(corners);
        view->setWindowTitle("View Port " + QString::number(number));
        // over the map, the ribbon stays in reach
        view->move(ChildFormPanel->mapToGlobal(QPoint(30, 30) * number));
        FViewPorts[number] = view;
        connect(view, &QObject::destroyed, this, [this, number] {
            FViewPorts[number].clear(); // a widget tells its end before pointers to it notice
            DoCheckViewportMenuStatus();
        });
    }
    DoCheckViewportMenuStatus();
}

void TfrmPontaraMain::DoCheckViewportMenuStatus() {
    bool any = false;
    for (int number = 1; number <= kMostViewPorts; ++number) {
        const bool open = FViewPorts.count(number) && FViewPorts[number];
        Item("miViewport" + std::to_string(number))->setVisible(open);
        any = any || open;
    }
    Item("miViewportAll")->setVisible(any);
    Item("dxbViewport")
        ->SetMenu(Item("dxbViewport")->menu(), any ? RibbonItem::Split : RibbonItem::NoDropDown);
    Item("dxbViewport")
        ->SetHint(any ? "Click Lower Part of Button to Select View Port" : "View Port");
}

void TfrmPontaraMain::BringViewportToFront(int number) {
    const auto found = FViewPorts.find(number);
    if (found == FViewPorts.end() || !found->second) return;
    found->second->raise();
    found->second->activateWindow();
}

void TfrmPontaraMain::BringViewportsToFront() {
    for (int number = 1; number <= kMostViewPorts; ++number) BringViewportToFront(number);
}

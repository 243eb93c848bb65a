#include "CommonExceptionsUnit.h"
#include "EntryNotice.h"
#include "LabelRows.h"
#include "NumberInput.h"
#include "PonMapFrm.h"
#include "PonMapSettingsFrm.h"
#include "Prompts.h"
#include "ShellServices.h"
#include "StoredText.h"
#include <QApplication>
#include <QWheelEvent>

// ---- mouse modes ----

// A tool works on the map, which a sheet may cover.
void TMapWnd::Uncover() {
    if (Main.FChildFormIsFullScreen && Main.DoGetCurFormType() != cwMap)
        Main.DoOpenPropertyForm(cwMap, -1, 0, true, fvSidePanel);
}

void TMapWnd::AddLinkClick() {
    Uncover();
    const eLineStat mode = MapPanel1->LineStat();
    const bool drawing = mode == lsAddLink || mode == lsAddLink2 || mode == lsAddLinkb;
    MapPanel1->SetLineStat(drawing ? lsReady : lsAddLink);
}

void TMapWnd::MoveNodeClick() {
    Uncover();
    const eLineStat mode = MapPanel1->LineStat();
    const bool leaves = mode == lsMove1 || mode == lsAddLink2 || mode == lsMove1b;
    MapPanel1->SetLineStat(leaves ? lsReady : lsMove1);
}

void TMapWnd::TranslateClick(bool pressed) {
    Uncover();
    MapPanel1->SetLineStat(pressed ? lsReady : lsTrans1);
}

void TMapWnd::StartAtNode(eLineStat mode) {
    if (const TCNode* node = SelectedNode()) MapPanel1->SetLineStat(mode, node->mCNodePoint);
}

void TMapWnd::ZoomWinClick() {
    Uncover();
    MapPanel1->SetLineStat(lsZoomBox1);
}

void TMapWnd::HandToolClick() {
    Uncover();
    MapPanel1->SetLineStat(MapPanel1->LineStat() != lsPan ? lsPan : lsReady);
}

// The next band frames a view port.
void TMapWnd::sbViewportClick() {
    MapPanel1->SetLineStat(lsReady);
    bAddToViewport = !bAddToViewport;
    if (bAddToViewport)
        Main.DoSetStatus("Drag a Rectangle around What to View.", clBlack);
    else
        Main.DoClearStatus();
}

// ---- view ----

void TMapWnd::ZoomToInt(int id) {
    if (const TCNode* node = Net().NetNode(id)) MapPanel1->ZoomCenter(node->mCNodePoint);
}

void TMapWnd::ZoomScaleClick() {
    AskForScale(*MapPanel1, Net().mIsMetric);
}

void AskForScale(TMapPanel6& panel, bool metric) {
    const int perInch = panel.GetScle() * 25;
    std::string text = std::to_string(perInch);
    if (metric) text = std::to_string(perInch / 10) + '.' + std::to_string(perInch % 10);
    const char* question = metric ? "Scale Map.  Enter Number of Meters per Inch"
                                  : "Scale Map.  Enter Number of Feet per Inch";
    if (!Prompts().Input("Pontara 10", question, text)) return;
    const auto typed = TypedNumber(ShownText(text), metric);
    if (!typed) return TellRefused(panel, ShownText(text));
    const int value =
        metric ? GeomStrToFixed(*typed, 1, 150, 36000) : GeomStrToFixed(*typed, 0, 50, 12000);
    panel.DoZoomScale(value / 25);
}

void TMapWnd::wheelEvent(QWheelEvent* event) {
    event->accept();
    MapPanel1->ZoomByWheel(*event);
}

// ---- windows for what is selected ----

void TMapWnd::Image1DblClick(bool linkName) {
    if (mapSel == msNode || mapSel == msMulti)
        IntPropsClick();
    else if (mapSel != msNone)
        LinkNameClick(linkName);
}

// What the map writes at the intersection is found in its sheet, too.
void TMapWnd::IntPropsClick() {
    Main.DoOpenPropertyForm(cwNodeEdit, mapSel == msNode ? -1 : 0, 0, true, fvSidePanel);
    GoToSetting(LabelRowOf(Net().mMapNodeInfoType).cell.settings);
}

void TMapWnd::GoToSetting(const std::vector<std::string>& settings, int movement) {
    // Where the node lacks the sheet that was asked for, another one is open now; without a node it
    // is the map.
    TChildForm* form = Main.ChildForm(Main.DoGetCurFormType());
    auto* sheet = dynamic_cast<IPropertySheet*>(form);
    if (!sheet) return;
    sheet->GoToSetting(mSelectedApproachId, movement, settings);
    cellOfLabel = form->focusWidget();
}

void TMapWnd::OpenForLink(eChildWindow kind) {
    Main.DoOpenPropertyForm(kind, FSelectedNodeId, mSelectedApproachId, true, fvSidePanel);
}

// A link's factor is kept at a signal: at the other end where this one has none.
bool TMapWnd::ShowCoordinatability() const {
    const int info = Net().mMapNodeInfoType;
    const TCNode* node = SelectedNode();
    if (!node || (info != giCFCurrent && info != giCFNatural)) return false;
    LinkPlace link{FSelectedNodeId, mSelectedApproachId};
    if (!node->IsSignal())
        link = {node->GetAdjacentNodeId(link.approach), node->GetReverseApproachId(link.approach)};
    return Main.Services().ShowCoordinatability(link, info == giCFNatural);
}

void TMapWnd::LinkNameClick(bool linkName) {
    if (FSelectedNodeId <= 0 || mSelectedApproachId <= 0 || ShowCoordinatability()) return;
    if (linkName) return OpenForLink(cwLane);
    if (mapSel == msDiagram) return DiagramSelect();
    if (mapSel == msSignal) return OpenForLink(cwPhase);
    if (mapSel == msDetector) return OpenDetector();
    const LabelCell& figure = LabelRowOf(Net().mMapNodeInfoType).cell;
    const bool isOfLink = figure.sheet != cwNone && figure.sheet != cwNodeEdit;
    OpenForLink(isOfLink ? figure.sheet : Main.DoGetUserFormType());
    if (isOfLink) GoToSetting(figure.settings);
}

void TMapWnd::OpenDetector() {
    OpenForLink(cwDetector);
    GoToSetting({"Detector " + std::to_string(rowSel + 1) + " Position"}, fSel);
}

void TMapWnd::DiagramSelect() {
    const LabelRow<eTextType>& diagram = DiagramRowOf(Net().mMapDiagramType);
    if (diagram.cell.sheet == cwNone) return;
    OpenForLink(diagram.cell.sheet);
    if (diagram.figure == ttSpeed) // its three rows are three settings, in this order
        GoToSetting({diagram.cell.settings.at(static_cast<std::size_t>(fSel - LN_LEFT_TURN))});
    else
        GoToSetting(diagram.cell.settings, fSel);
}

// ---- edits ----

void TMapWnd::Delete1Click() {
    if (mapSel == msNode || mapSel == msMulti)
        mDeleteNodeButtonClick();
    else
        mDeleteLinkButtonClick();
}

void TMapWnd::mDeleteNodeButtonClick() {
    if (FSelectedNodeId > 0)
        Net().DeleteNode(FSelectedNodeId, true);
    else if (imultiSels.Len() > 0)
        Net().DeleteMany(TIntegerValuesList(imultiSels)); // a copy: the selection ends on the way
}

void TMapWnd::mDeleteLinkButtonClick() {
    if (mapSel < msLink) return;
    MessagePrompt question{"Delete Link, are you sure?", mtConfirmation, mbYes | mbNo};
    if (Prompts().Message(question) == mrYes)
        Net().DeleteLink(FSelectedNodeId, mSelectedApproachId);
}

void TMapWnd::RemoveCurvature1Click() {
    ChangeSelectedLink(&TCApproach::AddRemoveCurve);
}

void TMapWnd::ChangeSelectedLink(const std::function<void(TCApproach&)>& change) {
    TCApproach* link = SelectedApproach();
    if (!link) return;
    const int id = FSelectedNodeId, neighbour = link->mAppSourceNodeId;
    Main.DoFrameSaveData();
    change(*link);
    if (const TCNode* node = Net().NetNode(id))
        Main.DoOpenPropertyForm(Main.DoGetCurFormType(), id,
                                node->FindApproachIdFromNode(neighbour), false, fvSidePanel);
}

void TMapWnd::InTransaction(void (SIM_NetworkTerrain::*change)(int, int)) {
    NetTrans trans(Net());
    (gNetworkTerrain.*change)(FSelectedNodeId, mSelectedApproachId);
    trans.end();
}

void TMapWnd::MapSetting() {
    if (TMapSettings(gNetworkTerrain, this).Show()) return;
    // classic colours and defaults hold from the click on their button
    InvalidateMapScenes(true, true);
    PaintMap();
}

// ---- menus ----

void TMapWnd::OpenForNode(eChildWindow kind) {
    Main.DoOpenPropertyForm(kind, -1, 0, true, fvFullScreen);
}

namespace {

// The node menu's sheets, each with the button that has its key.
struct SheetItem {
    const char *name, *caption, *button;
    eChildWindow kind;
};
constexpr SheetItem kSheetItems[] = {
    {"Lanes1", "&Lane Settings", "dxbLane", cwLane},
    {"Volumes1", "&Volume Settings", "dxbVolume", cwVolume},
    {"Timings1", "&Timing Settings", "dxbTiming", cwTiming},
    {"Phases1", "&Phasing Settings", "dxbPhase", cwPhase},
    {"SimulationOptions1", "Simulation Settings", "dxbSimulate", cwSimulate},
    {"DetectorOptions1", "Detector Settings", "dxbDetector", cwDetector},
    {"TimeSpace1", "Time-&Space Diagram", "dxbTimeSpace", cwTimeSpace}};

} // namespace

void TMapWnd::BuildMenus() {
    const auto add = [](QMenu& menu, const char* name, const QString& caption,
                        std::function<void()> command) {
        QAction* item =
            menu.addAction(caption, [command = std::move(command)] { Guarded(command); });
        item->setObjectName(name);
    };
    const auto line = [](QMenu& menu, const char* name) {
        menu.addSeparator()->setObjectName(name);
    };

    // the key is that of the ribbon's button
    const auto withKey = [this](const char* caption, const char* button) {
        return QString(caption) + '\t' + QString::fromStdString(Main.KeyOf(button));
    };

    for (const SheetItem& sheet : kSheetItems)
        add(NodePopup, sheet.name, withKey(sheet.caption, sheet.button),
            [this, kind = sheet.kind] { OpenForNode(kind); });
    line(NodePopup, "Seperator1");
    add(NodePopup, "Move1", withKey("&Move", "dxbMoveNode"), [this] {
        if (SelectedNode()) StartMove(FSelectedNodeId);
    });
    add(NodePopup, "Delete1", withKey("&Delete", "dxbDeleteNodeOrLink"),
        [this] { Delete1Click(); });

    add(LinkPopup, "TimeSpace2", withKey("Time-&Space Diagram", "dxbTimeSpace"),
        [this] { OpenForNode(cwTimeSpace); });
    add(LinkPopup, "Delete2", withKey("&Delete", "dxbDeleteNodeOrLink"),
        [this] { Delete1Click(); });
    add(LinkPopup, "RemoveCurvature1", "", [this] { RemoveCurvature1Click(); });
    line(LinkPopup, "N2");
    add(LinkPopup, "mStreetNamePositionMenue", "",
        [this] { InTransaction(&SIM_NetworkTerrain::SwitchStreetNameOverLink); });
    add(LinkPopup, "mMoveStreetNameMenu", "Move Street Name", [this] { MoveStreetNameClick(); });
    add(LinkPopup, "mHideStreetNameMenu", "",
        [this] { InTransaction(&SIM_NetworkTerrain::HideStreetName); });
    line(LinkPopup, "N1");
    add(LinkPopup, "mVolumeDiagramPositionMenu", "Switch Diagram Position",
        [this] { InTransaction(&SIM_NetworkTerrain::SwitchVolDiagramOverLink); });
    add(LinkPopup, "mMoveVolumeDiagramMenu", "Move Volume Diagram",
        [this] { MoveVolumeDiagramClick(); });
}

static QAction& MenuItem(const QMenu& menu, const char* name) {
    return *menu.findChild<QAction*>(name);
}

void TMapWnd::PrepareNodePopup() {
    const TCNode* node = SelectedNode();
    const bool intersection = mapSel == msNode && node && node->IsIntersection();
    for (const SheetItem& sheet : kSheetItems)
        MenuItem(NodePopup, sheet.name).setVisible(intersection);
    MenuItem(NodePopup, "Seperator1").setVisible(intersection);
    MenuItem(NodePopup, "Move1").setVisible(mapSel == msNode);
}

void TMapWnd::PrepareLinkPopup() {
    const TCApproach* link = SelectedApproach();
    if (!link) return;
    MenuItem(LinkPopup, "RemoveCurvature1")
        .setText(link->mApproachIsCurved ? "&Remove Curvature" : "&Add Curvature");
    MenuItem(LinkPopup, "mStreetNamePositionMenue")
        .setText(link->mStreetNameOverLink ? "&Street Name Down" : "&Street Name Up");
    MenuItem(LinkPopup, "mHideStreetNameMenu")
        .setText(link->GetApproachFlag(AF_HIDE_STREET_NAME) ? "&Show Street Name"
                                                            : "&Hide Street Name");
}

void TMapWnd::ShowPopup(eLineStat mode, QPoint pixel) {
    const QPoint at = MapPanel1->mapToGlobal(pixel);
    if (mapSel == msNode || mapSel == msMulti) {
        PrepareNodePopup();
        NodePopup.popup(at);
    } else if (mapSel != msNone) {
        PrepareLinkPopup();
        LinkPopup.popup(at);
    } else if (mode == lsReady) {
        HandToolClick();
    }
}

// ---- keys that are no command's ----

// After a click on a label its cell takes the keys, from the first one on that is not Del.
bool TMapWnd::event(QEvent* event) {
    if (event->type() != QEvent::ShortcutOverride || !cellOfLabel || !cellOfLabel->isVisible() ||
        MapPanel1->LineStat() != lsReady)
        return TChildForm::event(event);
    const auto& key = static_cast<const QKeyEvent&>(*event);
    const uint16_t code = KeyCodeOf(key);
    const bool isModifier = code == Key::None && key.text().isEmpty();
    if (isModifier || code == Key::Delete) return false;
    cellOfLabel->setFocus();
    return QApplication::sendEvent(cellOfLabel, event);
}

void TMapWnd::SideFormKeyDown(uint16_t& key, Shift shift) {
    const bool pages = key == Key::PageUp || key == Key::PageDown,
               arrows = key >= Key::Left && key <= Key::Down;
    if (pages || (arrows && shift == Qt::ControlModifier)) MapPanel1->CheckKeyDown(key, shift);
}

void TMapWnd::FormKeyDown(uint16_t& key, Shift shift) {
    MapPanel1->CheckKeyDown(key, shift);
    switch (key) {
    case Key::Enter:
        shift == Qt::ShiftModifier ? IntPropsClick() : Image1DblClick(true);
        key = Key::None;
        break;
    case Key::Space:
        if (shift == Qt::NoModifier) Main.InfoBtnClick(Main.Item("dxbNoInfo"));
        if (shift == Qt::ShiftModifier) Main.DiagramChange(Main.Item("dxbNoText"));
        [[fallthrough]];
    case Key::Escape:
        if (bAddToViewport) sbViewportClick();
        MapPanel1->SetLineStat(lsReady);
        break;
    case 'C':
        if (shift == Qt::ControlModifier) MapPanel1->SetLineStat(lsGunshot);
        break;
    default: break;
    }
}

void TMapWnd::FormKeyPress(char& character) {
    if (character >= 1 && character <= 27) {
        character = 0;
        return;
    }
    if (character >= '0' && character <= '9') {
        const TCNode* node = SelectedNode();
        if (const int neighbour = node ? node->GetAdjacentNodeId(character - '0') : 0)
            Main.DoOpenPropertyForm(Main.DoGetCurFormType(), neighbour, 0, true, fvUseCurrent);
        return;
    }
    // its volumes, where other selections get the volumes of all
    const bool nodeAlone = Main.DoGetCurrentI() > 0 && Main.DoGetCurrentD() == 0;
    if ((character == 'V' || character == 'v') && nodeAlone) {
        character = 0;
        Main.DoShowPropForm(cwVolume);
    }
}

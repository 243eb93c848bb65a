#pragma once
#include "Backgrounds.h"
#include "Event.h"
#include "PonMainWindow.h"
#include "PonMapPanelUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNetworkTerrain.h"
#include "PonPrintConUnit.h"
#include "PonVolDiagramUnit.h"
#include <memory>
#include <QMenu>
#include <QPointer>

class MoveNode;

enum eMapSel : uint8_t { msNone, msNode, msMulti, msLink, msDiagram, msSignal, msDetector };

// The map of the network that is being edited: it draws the network, keeps what is selected on it,
// and turns clicks, keys and commands into edits. Its code is divided by topic:
//   PonMapFrm.cpp           life, refresh after an edit, selection and its highlight
//   PonMapFrm_Paint.cpp     painting on the screen
//   PonMapFrm_Print.cpp     painting on paper
//   PonMapFrm_Mouse.cpp     what a click selects; the tools that edit are in tools/
//   PonMapFrm_Commands.cpp  commands, menus, keys
class TMapWnd : public TChildForm, public IMapWindow {
    Q_OBJECT
public:
    explicit TMapWnd(IMainWindow& main);
    ~TMapWnd() override;

    void UpdateUI() override;
    void FormPrepare(IMainWindow& main) override;
    std::string SetNodeApproachNetwork(int node, int approach, TSNetwork* network) override;
    void FormKeyDown(uint16_t& key, Shift shift) override;
    void FormKeyPress(char& character) override;

    // Selection
    void SetIMulti(const TIntegerValuesList& nodes) override;
    eMapSel Selection() const { return mapSel; }
    int SelectedNodeID() const { return FSelectedNodeId; }
    int SelectedApproachId() const { return mSelectedApproachId; }
    TCApproach* SelectedApproach() const;
    TLink* SelectedLink() const;
    Bez SelectedLinkGeometry() const;
    // and selects the link again, whose approach may have got another number
    void ChangeSelectedLink(const std::function<void(TCApproach&)>& change);
    Event<int> OnNodeID; // every time that a node was selected, also the same one, or 0
    void DrawSelectionHighlight(const WorldInfo& world);
    void ToggleSelectionHighlight();

    // Painting
    void InvalidateMapScenes(bool network, bool diagrams);
    void PaintMap();
    void PaintNetwork(TMapPanel6& panel); // the drawn network alone, in another window's view
    int TimesDrawn() const { return timesDrawn; } // tells whether the drawn network has changed
    Event<> OnPainted;

    // Printing
    void PrintMapWindow() override; // asks how first
    void PrintMap(const TPrintInfo& settings);
    void PreviewMap(QImage& page, const TPrintInfo& settings);
    // all but the device
    WorldInfo SetPrintMapping(const QPaintDevice& device, const TPrinterObject& printer) const;
    void PaintMapForPrint(QPainter& painter, PaintDevice& canvas, const WorldInfo& world,
                          const TPrinterObject& printer);
    QString GetMapCaption() const;
    QString GetMapDescription() const;

    // Commands
    void AddLinkClick() override;
    void MoveNodeClick() override;
    void TranslateClick(bool pressed) override;
    void HandToolClick() override;
    void ZoomWinClick() override;
    void ZoomAllClick() override { MapPanel1->ZoomAll(); }
    void ZoomInBtnClick() override { MapPanel1->ZoomInClick(); }
    void ZoomOutBtnClick() override { MapPanel1->ZoomOutClick(); }
    void ZoomScaleClick() override;
    void ZoomToInt(int node) override;
    void sbViewportClick() override;
    void MapSetting() override;
    void mDeleteNodeButtonClick() override;
    void mDeleteLinkButtonClick() override;
    void EndTool() override { MapPanel1->SetLineStat(lsReady); }
    void SideFormKeyDown(uint16_t& key, Shift shift) override;
    void Image1DblClick(bool linkName = false); // linkName: the property sheet of the link's lanes
    void IntPropsClick();
    void LinkNameClick(bool linkName);
    void DiagramSelect(); // the sheet and the cell that hold the diagram's value
    void Delete1Click();
    void RemoveCurvature1Click();
    void MoveStreetNameClick() { StartAtNode(lsMoveStreetName); }
    void MoveVolumeDiagramClick() { StartAtNode(lsMoveVolDiagram); }
    void StartMove(int node); // which follows the mouse to the next click

    using TChildForm::Main;
    TSNetwork& Net() const { return *Main.FLoadedNetwork; }
    TMapPanel6* const MapPanel1;
    SIM_NetworkTerrain& gNetworkTerrain; // the network's, as the map shows it

protected:
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    TCNode* SelectedNode() const { return Net().NetNode(FSelectedNodeId); }

    // Refresh
    void ShowStoredView();
    bool WidenExtents(const TCNode& node);
    bool ViewMissesNetwork() const;
    bool SelectionStands() const;

    // Selection
    void SelectNodeID(int node);
    void EndDragOfSelection();
    void Select(eMapSel kind, int node, int approach, int movement = LN_NONE, int lane = 0,
                int row = 0);
    void DrawSelection(const WorldInfo& world) const;
    void DrawNodeDisc(const WorldInfo& world, int node, int radius) const;
    void DrawSelectedLink(const WorldInfo& world) const;

    // Painting
    struct PaintedMap {
        QImage picture;   // without highlights
        PointInfo anchor; // the world point of pixel 0, 0 when the whole was painted last
        QPoint moved;     // by so many pixels since
        int scale = 0;
        bool isCurrent = false; // shows the scenes as they are
    };
    void RebuildScenes();
    void UpdateNetworkScene();
    std::array<const SIM_Scene*, 2> Scenes() const {
        return {mNetworkScene.get(), Net().mDiagramScene.get()};
    }
    void MeasureScenes(PaintDevice& device) const;
    void PaintPart(const QRect& part);
    bool IsFar(double unitsPerPixel) const { return unitsPerPixel > (Net().mIsMetric ? 30 : 10); }
    void PrepareBackgrounds(Backgrounds& read, const WorldInfo& world);
    void PaintBackgrounds(QPainter& painter, QPoint corner, QSize size) const;
    void PaintBand(const QRect& band, uchar* pixels) const;
    void PrintPage(QPainter& canvas, TPrinterObject& printer);
    void MovePicture(QPoint pixels);

    // Mouse
    void WirePanel();
    void MapPanel1MouseDown(eLineStat mode, Qt::MouseButton button, Shift shift, PointInfo point,
                            QPoint pixel);
    void SelectAt(Qt::MouseButton button, Shift shift, const PointInfo& point);
    bool GrabCurvePoint(const PointInfo& point);
    bool ClickLabel(const PointInfo& point, bool ctrl, Qt::MouseButton button);
    bool ClickDrawnObject(const PointInfo& point);
    void ClickNode(int node, bool ctrl);
    void ClickLink(int node, int approach);
    void ShowPopup(eLineStat mode, QPoint pixel);
    void MapPanel1CheckHotSpot(const PointInfo& point, eLineStat& mode, std::string& text) const;
    void MapPanel1SetStatus(eLineStat mode, const std::string& text, Colour colour, bool set);
    // 0 none, 1 beside the selected node, 2 beside its neighbour
    int CurvePointAt(const PointInfo& point) const;

    // Menus and tools
    void Uncover();
    void BuildMenus();
    void PrepareNodePopup();
    void PrepareLinkPopup();
    void StartAtNode(eLineStat mode); // the selected one
    void OpenForNode(eChildWindow kind);
    bool ShowCoordinatability() const;
    void OpenForLink(eChildWindow kind);
    void OpenDetector();
    // The cursor of the sheet in front goes to the first of these settings that it has.
    void GoToSetting(const std::vector<std::string>& settings, int movement = LN_THRU);
    void InTransaction(void (SIM_NetworkTerrain::*change)(int node, int approach));

    eMapSel mapSel = msNone;
    int FSelectedNodeId = 0, mSelectedApproachId = 0; // approach 0: the node alone
    int fSel = LN_NONE;                               // movement of a diagram or detector
    int lnSel = 0, rowSel = 0;                        // lane and number of a detector
    TIntegerValuesList imultiSels;
    QPointer<QWidget> cellOfLabel; // the cell that the last click on a label has opened

    const std::shared_ptr<MoveNode> moveNode;
    bool bAddToViewport = false; // the next band defines a view port

    std::unique_ptr<PartedScene> mNetworkScene; // none asks for a rebuild
    MapSettings sceneSettings;                  // with which it was drawn
    int timesDrawn = 0;                         // the network's scene, wholly or in part
    int sceneOfBuild = 0;                       // see DrawnNetwork::TimesBuilt
    bool refreshing = false;
    bool wasEmpty = true; // the network was, at the last refresh
    PaintedMap painted;
    Backgrounds backgrounds;

    QMenu NodePopup, LinkPopup;
};

extern TMapWnd* MapWnd; // there is one while the editor runs

// the drawn network counts in tenths of the network's unit
WorldInfo SceneWorld(const WorldInfo& world);
void AskForScale(TMapPanel6& panel, bool metric); // as a length per inch

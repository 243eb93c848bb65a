#pragma once
#include "IntegerValuesList.h"
#include "PonChildForm.h"
#include <QPainter>
#include <string>

class IShellServices;
class RibbonItem;
struct LineInfo;
struct PointInfo;
enum eGridInfo : uint8_t; // what the map writes at each node or link

// Scene colours are 0x00BBGGRR.
constexpr int32_t clBlack = 0x000000, clRed = 0x0000FF, clGreen = 0x008000, clBlue = 0xFF0000;

// The cell of the property sheets that the user is in: the sheets share it, so that changing the
// sheet stays in place.
struct TGridCell {
    int approach = 1;
    int laneGroup = 4;
    int row = 1;
    bool operator==(const TGridCell&) const = default;
};

// The main window as its working windows, the map and the sheets know it. The current approach is 0
// while the node itself is current; the current node is 0 while nothing or several nodes are
// selected.
class IMainWindow {
public:
    virtual ~IMainWindow() = default;

    virtual IShellServices& Services(); // what libraries above the caller's own do for it

    // Working windows. Node -1 stands for the current node and approach.
    virtual void DoOpenPropertyForm(eChildWindow kind, int node, int approach, bool saveFrame,
                                    TFormView view) = 0;
    // toggles side panel and full screen when it is in front
    virtual void DoShowPropForm(eChildWindow kind) = 0;
    virtual void DoSetCurFormType(eChildWindow kind) = 0;
    virtual eChildWindow DoGetCurFormType() const = 0;
    // the property sheet that the user chose last
    virtual eChildWindow DoGetUserFormType() const = 0;
    virtual TChildForm* ChildForm(eChildWindow kind) const = 0; // null until the window was made
    virtual void DoFrameSaveData() = 0;

    // Selection
    virtual int DoGetCurrentI() const = 0;
    virtual void DoSetCurrentI(int node) = 0;
    virtual int DoGetCurrentD() const = 0;
    virtual void DoSetCurrentD(int approach) = 0;
    virtual TGridCell DoGetCurrentCell() const = 0;
    virtual void DoSetCurrentCell(const TGridCell& cell) = 0;
    virtual void DoGetCurrentArt(std::string& arterial, std::string& zone) const = 0;
    virtual void DoGotoArt(const std::string& arterial, const std::string& zone) = 0;
    virtual void DoToggleInt(int node) = 0;
    // in any order, borders included
    virtual void DoSelectInts(const LineInfo& corners, bool add) = 0;
    // in the order of their selection
    virtual void DoCopyIntList(TIntegerValuesList& nodes) const = 0;

    // Status bar
    virtual void DoSetStatus(const std::string& text, int32_t colour) = 0;
    virtual void DoClearStatus() = 0;
    virtual void DoShowCoords(const PointInfo& point) = 0;
    virtual void DoClearCoords() = 0;
    virtual void DoShowcapMin(bool overCapacity, bool belowMinimum, bool conflict) = 0;

    // The shared strip of 24 x 24 icons: tens of the number are the row, units the column from 1.
    virtual void DoCopyPic(const QRect& place, QPainter& canvas, int icon, bool centre,
                           QPainter::CompositionMode mode) = 0;
    virtual void DoCopyPicColored(const QRect& place, QPainter& canvas, int icon, bool centre,
                                  int32_t colour, QPainter::CompositionMode mode) = 0;

    // Commands and what the map shows beside the network
    // "dxbAddLink"; an unknown name is an error
    virtual RibbonItem* Item(const std::string& name) const = 0;
    virtual std::string KeyOf(const std::string& /*command*/) const { return {}; } // "F3"
    virtual void InfoBtnClick(RibbonItem* item) = 0;
    virtual void DiagramChange(RibbonItem* item) = 0;
    virtual void GridInfoBtn(eGridInfo info) = 0;
    virtual void SetGridInfoBtns() = 0;
    virtual void DoAddToViewport(const LineInfo& corners) = 0;
    virtual void DoCheckViewportMenuStatus() = 0;

    // Network and files
    virtual std::string DoGetNetworkFileName() const = 0; // without folder and extension
    virtual std::string DoGetNetworkFilePath() const = 0;
    virtual bool DoNodeExists(int node) const = 0;
    virtual int DoFrameScaleFactor() const = 0;
    virtual void DoWriteRecentFiles(const std::string& file) = 0;
    virtual void DoDisableTimeTrackerButtons(bool fileTracking, bool global) = 0;
    virtual void DoUpdateUI() = 0;

    // the network being edited; never absent while the editor runs
    TSNetwork* FLoadedNetwork = nullptr;
    int16_t FFileType = 1; // the format in which the network is saved
    std::string FLastFolder;
    bool FChildFormIsFullScreen = false; // set by the window in front
    QWidget* ChildFormPanel = nullptr;   // holds the working windows
};

// What the main window's commands ask of the map window.
class IMapWindow : public IMultiNodeWindow {
public:
    virtual void AddLinkClick() = 0;
    virtual void MoveNodeClick() = 0;
    virtual void TranslateClick(bool pressed) = 0;
    virtual void HandToolClick() = 0;
    virtual void ZoomWinClick() = 0;
    virtual void ZoomAllClick() = 0;
    virtual void ZoomInBtnClick() = 0;
    virtual void ZoomOutBtnClick() = 0;
    virtual void ZoomScaleClick() = 0;
    virtual void ZoomToInt(int node) = 0;
    virtual void sbViewportClick() = 0;
    virtual void MapSetting() = 0;
    virtual void PrintMapWindow() = 0;
    virtual void mDeleteNodeButtonClick() = 0;
    virtual void mDeleteLinkButtonClick() = 0;
    virtual void EndTool() = 0;                                   // whatever the mouse was doing
    virtual void SideFormKeyDown(uint16_t& key, Shift shift) = 0; // keys that a side panel hands on
};

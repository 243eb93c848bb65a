#pragma once
#include "KeyCodes.h"
#include <QWidget>
#include <string>
#include <vector>

class IMainWindow;
class TIntegerValuesList;
class TSNetwork;

// The working windows of the main window, one in front at a time. Their order is that of the
// property sheets' type numbers, which settings and reports know too.
enum eChildWindow : uint8_t {
    cwNone,
    cwMap,
    cwLane,
    cwVolume,
    cwTiming,
    cwPhase,
    cwHCM2010AutoForm,
    cwHCM2010NodeForm,
    cwHCM2010PedForm,
    cwHCM2010PedNodeForm,
    cwHCM2010BicycleForm,
    cwHCM2010BicycleNodeForm,
    cwHCM2010RoundaboutPropertyForm,
    cwHCM2010RoundaboutNodeForm,
    cwHCM2010AWSCForm,
    cwHCM2010AWSCNodeForm,
    cwHCM2010AWSCLaneForm,
    cwHCM2010TWSCForm,
    cwHCM2010TWSCLaneForm,
    cwHCM2010TWSCPedForm,
    cwHCM6thAutoForm,
    cwHCM6thNodeForm,
    cwHCM6thPedForm,
    cwHCM6thPedNodeForm,
    cwHCM6thBicycleForm,
    cwHCM6thBicycleNodeForm,
    cwHCM6thRoundaboutPropertyForm,
    cwHCM6thRoundaboutNodeForm,
    cwHCM6thAWSCForm,
    cwHCM6thAWSCNodeForm,
    cwHCM6thAWSCLaneForm,
    cwHCM6thTWSCForm,
    cwHCM6thTWSCLaneForm,
    cwHCM6thTWSCPedForm,
    cwDXHCM6thAuto,
    cwVirtualController,
    cwOverlaps,
    cwSimulate,
    cwDetector,
    cwTimeSpace,
    cwNodeEdit,
    cwVolBalance,
    cwKinds // a new one goes before this number of them
};
static_assert(cwVolBalance == 41);

// How a window is opened: as the one in front is now, beside the map for one approach, or over the
// whole panel.
enum TFormView : uint8_t { fvUseCurrent, fvSidePanel, fvFullScreen };

enum TAlign : uint8_t { alNone, alClient }; // placed by its own size, or filling the panel

// A working window of the main window: a borderless part of its panel, made on first use, hidden
// until it is shown. The main window drives it in this order: FormPrepare when it comes to the
// front, SetNodeApproachNetwork when it is in front already and another node is chosen, UpdateUI
// after every change of the network, SaveData before anything that leaves or stores it.
class TChildForm : public QWidget {
    Q_OBJECT
public:
    explicit TChildForm(IMainWindow& main);

    virtual void UpdateUI() = 0;
    // reports its own kind through DoSetCurFormType
    virtual void FormPrepare(IMainWindow& main) = 0;
    // The answer is empty, or says why the node can't be shown.
    virtual std::string SetNodeApproachNetwork(int node, int approach, TSNetwork* network) = 0;
    // a handler that uses up the key sets it to Key::None
    virtual void FormKeyDown(uint16_t& key, Shift shift);
    virtual void FormKeyUp(uint16_t& key, Shift shift);
    virtual void FormKeyPress(char& character);
    virtual void SaveData(); // stores an edit that is still under way

    TAlign Align() const { return align; }
    void SetAlign(TAlign value); // alClient follows the panel's size from now on

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

    IMainWindow& Main;

private:
    TAlign align = alClient;
};

// What the main window asks of a property sheet beyond a child window.
class IPropertySheet {
public:
    virtual ~IPropertySheet() = default;
    virtual eChildWindow GetPropFormType() const = 0;
    virtual bool IsSettingUp() const = 0; // inside a bracket that fills the grid
    virtual int SetUpLevel() const = 0;   // how deep these brackets are nested
    virtual void SetSetUpLevel(int level) = 0;
    // the grid's selection follows the main window's current cell
    virtual void SetActiveCellToCurrent() = 0;
    // The cursor and the keyboard go to the first of these settings that the approach has, at this
    // movement if it can be. A setting is known by how its row's label begins.
    virtual void GoToSetting(int approach, int movement,
                             const std::vector<std::string>& settings) = 0;
    virtual int GetPropFormNodeId() const = 0;
    virtual void SetPropFormNodeId(int node) = 0;
};

// A window that can show several nodes at once (the map, the node sheet).
class IMultiNodeWindow {
public:
    virtual ~IMultiNodeWindow() = default;
    virtual void SetIMulti(const TIntegerValuesList& nodes) = 0;
};

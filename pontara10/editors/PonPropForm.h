#pragma once
#include "ApproachToolBar.h"
#include "PonChildForm.h"
#include "PonMainWindow.h"
#include "PonPropUnit.h"
#include <array>
#include <span>

class QGridLayout;
class QListWidget;
class TCLaneGroup;
class TCNode;

// Lanes of a movement, and whether its outermost ones also serve the movements beside it.
struct LanesAndSharing {
    int lanes = 0;
    bool right = false, left = false;
    bool operator==(const LanesAndSharing&) const = default;
};
// The movements with which one can share lanes.
struct ShareDirections {
    int right = 0, left = 0; // 0: none
};
// All choices of a movement in one list: no lanes, then for each number of lanes every way of sharing.
int CountLanesAndSharing(const ShareDirections& shares);
int EncodeLanesAndSharing(const ShareDirections& shares, const LanesAndSharing& choice);
LanesAndSharing DecodeLanesAndSharing(const ShareDirections& shares, int index);

// The base of every property sheet: a grid whose columns are the movements of a node, or of one of its approaches, and
// whose rows are settings. It fills itself from the network after every change; an edit goes to the network only.
class TPropForm : public TChildForm, public IPropertySheet {
public:
    explicit TPropForm(IMainWindow& main);

    virtual eChildWindow PropFormType() const = 0;
    virtual void UpdateData(); // sheets fill their own rows after this
    virtual void UpdateToolBar();

    void UpdateUI() override;
    void FormPrepare(IMainWindow& main) override;
    std::string SetNodeApproachNetwork(int node, int approach, TSNetwork* network) override;
    void FormKeyDown(uint16_t& key, Shift shift) override;
    void FormKeyPress(char& character) override;
    void SaveData() override;

    eChildWindow GetPropFormType() const override { return PropFormType(); }
    bool IsSettingUp() const override { return mPropSheet->IsSettingUp(); }
    int SetUpLevel() const override { return mPropSheet->SetUpLevel(); }
    void SetSetUpLevel(int level) override { mPropSheet->SetSetUpLevel(level); }
    void SetActiveCellToCurrent() override;
    int GetPropFormNodeId() const override { return mPropFormNodeId; }
    void SetPropFormNodeId(int node) override { mPropFormNodeId = node; }
    bool GetToAddUTurnsForGivenApproachID(int approach) const override;

    TPropSheet& GetPropSheet() const { return *mPropSheet; }
    void GotoD(int d); // 0 switches between side panel and full screen, 5 is the node's own sheet

    // The network's settings open at a double click; whoever has that dialog installs it.
    inline static std::function<void(TPropForm& owner, TSNetwork& network)> ShowNetworkSettings;

protected:
    virtual void SetupColumns(eChildWindow propType, TCNode& node);
    virtual void DataChanged(int col, int row, int value, const std::string& text);
    virtual void Revert(int col, int row, int value, const std::string& text); // posts kBackToComputed
    virtual void PropMouseClick(int col, int row, int button);
    virtual void PaintPic(QPainter& canvas, const QRect& place, int picture);
    virtual void ctlDblClick();
    virtual void DisplayTip(const std::string& tip);
    bool eventFilter(QObject* watched, QEvent* event) override;

    void SetCommonRows(); // 1 and 2, which every sheet of movements has
    void SetRows(std::span<const TRowInfo> rows, int first);
    void CellSelected(int col, int row);
    TCNode* Node() const; // null while no node is bound
    TCLaneGroup* LaneGroupOf(int col) const;
    ShareDirections SharesOf(int col) const;

    ApproachToolBar* Panel1;
    TPropSheet* mPropSheet;
    QGridLayout* mBody; // the grid at (1, 1); parts of a sheet may stand left of it and below
    TSNetwork* mPropFormNetwork = nullptr;
    int mPropFormNodeId = 0, mPropFormApproachId = 0;
    bool mPropFormError = false;         // the status bar holds an error of the sheet: no tips
    std::array<bool, 12> mToAddUTurns{}; // by approach: show the U-turn even without volume and lanes

private:
    void Post(const std::function<void()>& edit);
    void PasteBlock(const std::function<void()>& paste);
    bool ShowsMovement(eChildWindow propType, TCNode& node, int approach, int movement) const;
    void FitToPanel();
    void SetLanes(int col, int index);
    void OpenNeighbour(int approach, int direction);
    void ShowRealignList();
    void ListBoxDblClick();
    void DrawLanesAndSharingItem(QPainter& canvas, int col, int item, const QRect& place, bool selected) const;
    int ApproachAround(int steps) const;

    QListWidget* listBox1; // to rename an approach's direction
    int listBoxDir = 0;
    int mFills = 0; // how often the sheet has filled itself: an edit is followed by one refill
    bool mPasting = false;
};

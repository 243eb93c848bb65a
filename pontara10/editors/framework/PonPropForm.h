#pragma once
#include "ApproachToolBar.h"
#include "PonChildForm.h"
#include "PonMainWindow.h"
#include "SheetRow.h"
#include <array>

class QGridLayout;
class QListWidget;

// The base of every property sheet: a grid whose columns are the movements of a node, or of one of
// its approaches, and whose rows are settings. It fills itself from the network after every change;
// an edit goes to the network only. A sheet names its kind and lists its rows; one with other
// columns overrides SetupColumns and CellOf too.
class TPropForm : public TChildForm, public IPropertySheet {
public:
    // the class is named in error reports
    TPropForm(IMainWindow& main, std::string className, const std::string& title);

    virtual eChildWindow PropFormType() const = 0;
    virtual void UpdateData(); // Calculate, SetupColumns, Rows, the cells, Filled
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
    void GoToSetting(int approach, int movement, const std::vector<std::string>& settings) override;
    int GetPropFormNodeId() const override { return mPropFormNodeId; }
    void SetPropFormNodeId(int node) override { mPropFormNodeId = node; }

    TPropSheet& GetPropSheet() const { return *mPropSheet; }
    void SetLocalI(int node) { mPropFormNodeId = node; } // without a refill
    // 0 switches between side panel and full screen, 5 is the node's own sheet
    virtual void GotoD(int d);

protected:
    virtual void Calculate() {} // brings the results up to date that the rows show
    // asked at every refill, so they may depend on the node and on the columns
    virtual SheetRows Rows() const = 0;
    virtual void Filled() {} // what shows beside the grid follows
    void TakeWidthOfGrid();  // with its scroll bar, if it has one
    // the movements as a sheet of that kind has them
    virtual void SetupColumns(eChildWindow propType);
    virtual bool IsBound() const { return Node() != nullptr; }
    virtual bool AllowsEdit(int /*row*/) { return true; } // says why when it refuses
    virtual SheetCell CellOf(int col) const;
    // to the row's store
    virtual void DataChanged(int col, int row, int value, const std::string& text);
    virtual void Revert(int col, int row, int value, const std::string& text);
    virtual void PropMouseClick(int col, int row, int button);
    virtual void PaintPic(QPainter& canvas, const QRect& place, int picture);
    virtual void ctlDblClick();
    virtual void DisplayTip(const std::string& tip);
    bool eventFilter(QObject* watched, QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

    // The inner sheet becomes a part of this one, which owns, fills and saves it; it shows while
    // all approaches do.
    enum class Place { Left, Below };
    void Embed(TPropForm* inner, Place place);
    void UseNodeColours();
    const std::string& ClassName() const { return mClassName; }
    void SetColumns(const std::vector<TColInfo>& columns);
    void CellSelected(int col, int row);
    void FitToPanel();
    TCNode* Node() const;                 // null while no node is bound
    const SheetRow* RowAt(int row) const; // null for the header

    ApproachToolBar* Panel1;
    TPropSheet* mPropSheet;
    QGridLayout* mBody; // the grid at (1, 1); row 2 is for a sheet below it, rows 3 and on are free
    TPropForm* mOwnerSheet = nullptr; // of an embedded sheet
    TSNetwork* mPropFormNetwork = nullptr;
    int mPropFormNodeId = 0, mPropFormApproachId = 0;
    std::string mPropFormError; // stands in the status bar in place of tips
    std::string mRefusal;       // why there are no results to show; they are blank then
    // by approach: show the U-turn even without volume and lanes
    std::array<bool, 12> mToAddUTurns{};

private:
    bool SharesCursor() const { return !mOwnerSheet && !isWindow(); }
    int ColumnOf(int approach, int movement) const;
    void KeepColumn(int col);
    void Post(const std::function<void()>& edit);
    void ChangeBlock(const std::function<void()>& change);
    bool ShowsMovement(eChildWindow propType, TCNode& node, int approach, int movement) const;
    void SetupRows();
    void FillEmbedded();
    void TimingsSetFocus(const TPropForm& focused);
    void FocusNextGrid();
    bool GridHasFocus() const;
    bool IsInRange(int col, int row, int value) const;
    struct ShareDirections SharesOf(int col) const;
    void OpenNeighbour(int approach, int direction);
    void ShowRealignList();
    void ListBoxDblClick();
    void DrawLanesAndSharingItem(QPainter& canvas, int col, int item, const QRect& place,
                                 bool selected) const;
    int ApproachAround(int steps) const;

    const std::string mClassName;
    std::vector<TPropForm*> mEmbedded;
    SheetRows mRows;       // from row 1 on
    QListWidget* listBox1; // to rename an approach's direction
    int listBoxDir = 0;
    int mFills = 0; // how often the sheet has filled itself: an edit is followed by one refill
    bool mChangesBlock = false;
};

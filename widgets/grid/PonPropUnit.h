#pragma once
#include "Overridable.h"
#include "PaintDevice.h"
#include "PonStringGridUnit.h"

class TInplaceCombo;
class TInplaceEditD;
class TInplaceMemo;

enum class eRowType : uint8_t {
    riString,
    riNumber,
    riDecimal,
    riCombo,
    riOutput,
    riDisabled,
    riOverride,
    riOverDec,
    riComboEx,
    riPercentOK, // typed text is kept; "25%" is for the owner to convert and to limit
    riComboEdit,
    riComboDyn,
    riStringErr,
    riButton,
    riCheck,
    riLongString,
    riMemo,
    riColor
};

enum class eCellStat : uint8_t {
    csDisabled, // blank
    csNormal,
    csOutput,  // calculated, not to be edited
    csOverride // typed over a calculated value
};

using enum eRowType;
using enum eCellStat;

struct TRowInfo {
    eRowType RowType = riString;
    int lMin = 0, lMax = 0; // of the stored integer; the longest text; the number of choices
    int nDecimals = 0;      // implied ones of the stored integer
    std::vector<std::string> ComboValues{};
    std::vector<int> ComboEXChoices{}; // by column, for choices that the owner draws
    std::string RowTip{}, RowLabel{};
    bool bMinMaxRed = false; // ask whether a value is in range; an emptied cell is reverted
    int picNumb = -1;        // -2 is the lower half of the picture of the row above
    bool isCommand = false;  // what is typed here is carried out and doesn't stay in the cell
};

struct TColInfo {
    int mColApproachId = 0, mColDirection = 0;
    std::string mColLabel{};
    int mColPictureId = 0;
    int mColParameter = 0; // free for the sheet
};

enum class eInputMode : uint8_t { imNone, imCombo, imEdit, imMulti, imComboEx, imComboDyn };

using enum eInputMode;

using GridEvent = std::function<void(int col, int row, int value, const std::string& text)>;

// The grid of a property sheet: a row is a setting, a column a movement, and the row says how its
// cells are shown, edited and limited. What the user enters goes to the owner through one event;
// the owner stores it and fills the cells. Moving over a cell never changes it.
class TPropSheet : public TStringGrid2 {
public:
    explicit TPropSheet(QWidget* parent = nullptr);
    ~TPropSheet() override;

    // ---- filling ----
    void SetColInfo(TColInfo info, int col); // columns count from 1
    void SetRowInfo(TRowInfo info, int row);
    const TRowInfo& RowInfo(int row) const;
    int GetColApproachId(int col) const { return ColInfo(col).mColApproachId; }
    int GetColDirection(int col) const { return ColInfo(col).mColDirection; }
    int GetColParameter(int col) const { return ColInfo(col).mColParameter; }
    void SetCellLong(int col, int row, int value, eCellStat state);
    void SetCellOverridable(int col, int row, SIM_Overridable value);
    void SetCellString(int col, int row, const std::string& text, eCellStat state);
    int getCellLong(int col, int row) const;
    eCellStat CellState(int col, int row) const;
    void SettingUp(bool begin); // around every refill: editors, tips and posts wait for its end
    bool IsSettingUp() const { return nSetup > 0; }
    int SetUpLevel() const { return nSetup; }
    void SetSetUpLevel(int level) { nSetup = level; }
    void FitColumns(); // after a refill: no column is narrower than the default or than its texts,
                       // within reason
    void UpdateApproachCellSizes(); // after columns or widths have changed

    // ---- editing ----
    void PostInput();   // hands over what was typed; an untouched cell posts nothing
    void CancelInput(); // back to the stored text
    // Forgets what was typed; the refill that must follow opens the cell anew. For an owner that
    // turns to other data, of which the open cell may know nothing.
    void DropInput() { mInputMode = eInputMode::imNone; }
    void Reselect(); // ends a mouse capture that a modal dialog left over
    void SelectColor(int col, int row);
    void CopyBlock() const;
    void PasteBlock();
    eInputMode InputMode() const { return mInputMode; }
    QWidget* OpenControl() const;   // null in imNone and imMulti
    QColor SelectionColour() const; // pale: selected values keep their blue and red

    // ---- size and focus ----
    int ExternalHeight() const; // shows all rows without scrolling
    int ExternalWidth(int height) const;
    void SetPicHeight(int height);
    bool HasFocus() const;      // may take the focus, and its window is the active one
    void SetHasFocus(bool may); // of two grids side by side only one shows where the cursor is

    Colour CalcedCol = 0xFF0000, OveriddenCol = 0x0000FF; // blue and red
    Colour RowZeroCol = 13218688, EvenRowCol = 15062449;
    QWidget* ownerWnd = nullptr; // its activity decides HasFocus; null is the sheet's own window

    bool closedListCommits = true; // else a choice waits, as a typed text does
    // The columns are an intersection's movements, phases or legs: a block that is copied from one
    // to another with other ones stays with them.
    bool keepsMovements = false;

    GridEvent OnPostChange, OnRevert;
    std::function<void(int col, int row, int button)> OnMouseClick; // 0 left, 1 right, 2 middle
    std::function<void(QPainter& canvas, int col, int row, int item, const QRect& place,
                       bool selected)>
        OnDrawCell;
    std::function<void(int col, int row, std::vector<std::string>& choices)> OnGetStrings;
    std::function<bool(int col, int row, int value)> OnIsInRange;
    std::function<void(const QRect& place, QPainter& canvas, int picture)> OnCopyPic;
    std::function<void(const std::string& tip)> OnDisplayTip;
    std::function<void()> OnEnterGrid;
    // The choice that a typed character makes of the present one, where the owner draws them.
    std::function<std::optional<int>(int col, int row, int choice, char character)> OnChoiceKey;
    // Those characters: what the clipboard holds of such a choice.
    std::function<std::string(int col, int row, int choice)> OnChoiceText;
    // Called with the work of pasting or emptying a block, so that the owner can make one step of
    // it.
    std::function<void(const std::function<void()>& change)> OnChangeBlock;

    // ---- the grid's own steps ----
    bool KeyDown(uint16_t key, Shift shift) override;
    bool EditorAcceptsKey(char character) override;
    void MouseDown(QMouseEvent& event) override;
    void MouseUp(QMouseEvent& event) override;
    void SelectionMoved(const TGridRect& before) override;
    void ModifyScrollBar(TScrollBarKind bar, TScrollCode code, int position) override;

protected:
    void RevertInput();
    void PaintCell(QPainter& canvas, int col, int row, const QRect& place,
                   TGridDrawState state) override;
    void GetCellLook(int col, int row, TCellLook& look) override;
    void GetSelectedLook(TCellLook& look) const override;
    bool IsTabStopCell(int col, int row) override;
    TGridCoord NextTabCell(bool back) override;
    bool event(QEvent* event) override;
    void TopLeftMovedNotify(const TGridLayout& layout) override;
    void EnterGrid() override;
    void ExitGrid() override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool viewportEvent(QEvent* event) override; // a row's tip at its label
    void wheelEvent(QWheelEvent* event) override;

private:
    friend class TInplaceCombo;
    friend class TInplaceEditD;
    friend class TInplaceMemo;

    struct Stretch { // from a column's left edge to the edges of its approach's columns
        int left = 0, right = 0;
    };
    const TColInfo& ColInfo(int col) const;
    bool IsData(int col, int row) const { return col > 0 && row > 0; }
    bool IsEnabledCell(int col, int row) const;
    bool IsFolded(int row) const { return GetRowHeights(row) == 0; } // the user doesn't see it
    void SetCell(int col, int row, const std::string& text, eCellStat state, bool always);
    std::string CellText(int row, int value, eCellStat& state) const;

    void ShowInput(bool dropTyped = true);
    // the control that suits the cell, loaded; null when it takes none
    QWidget* PrepareInput(int col, int row);
    QWidget* PrepareCombo(TInplaceCombo& combo, const std::vector<std::string>& choices,
                          int choice);
    QWidget* PrepareEdit(int col, int row);
    std::string TypedText() const;
    void PlaceInput();
    void HideInputs(const QWidget* except);
    void FocusInput(QWidget* control);
    void DisplayTip();
    QRect LongStringCellRect(int col, int row) const;

    void EnterText(int col, int row, std::string text, const std::string& calculated);
    void PostValue(int col, int row, const std::string& text, int value);
    void Refuse(int col, int row, const std::string& typed);
    void Tell(int col, int row, const std::string& notice); // what became of an entry
    std::string CopiedText(int col, int row) const;
    QStringList ColumnIds() const;
    QList<int> OwnColumns() const;
    void PasteCell(int col, int row, const std::string& text);
    void EmptyBlock();
    void ChangeBlock(const std::function<void()>& change);
    std::optional<int> TypedChoice(int col, int row, const std::string& text) const;
    void PressCell(int col, int row); // Space or a click on a button, check box or colour
    bool SelectByHeader(TGridCoord cell);
    void MoveWithinRow(uint16_t key, Shift shift);

    int WidthOfTexts(int col) const;
    void PaintHeader(QPainter& canvas, int col, const QRect& place);
    void PaintLabel(QPainter& canvas, int row, const QRect& place);
    void PaintData(QPainter& canvas, int col, int row, const QRect& place);
    void PaintEdges(QPainter& canvas, int col, int row, const QRect& place);

    std::vector<TColInfo> mColInfos;
    std::vector<TRowInfo> mRowInfos;
    std::vector<std::vector<eCellStat>> mCellState; // by column
    std::vector<Stretch> mStringCellStretch;
    int mLongStringRow = 0;

    TInplaceEditD* FInplaceEdit;
    TInplaceMemo* FInplaceMemo;
    TInplaceCombo *FInplaceCombo, *FInplaceComboOD;
    eInputMode mInputMode = eInputMode::imNone;
    int inpCol = 0, inpRow = 0; // the cell of the open control
    std::string mOpenedText;    // what the control showed when it opened
    int mOpenedChoice = -1;
    std::string mCalcedVal; // the calculated value under edit; empty when it was overridden before
    QPoint mWheeledAt;      // where the pointer was when the wheel last moved the sheet

    int nSetup = 0, FPicHeight = 0;
    bool FHasFocus = true, bColor = true;
};

// A refill of cells, closed on every way out.
class TSheetSetUp {
public:
    explicit TSheetSetUp(TPropSheet& theSheet) : sheet(theSheet) { sheet.SettingUp(true); }
    ~TSheetSetUp() { sheet.SettingUp(false); }
    TSheetSetUp(const TSheetSetUp&) = delete;
    TSheetSetUp& operator=(const TSheetSetUp&) = delete;

private:
    TPropSheet& sheet;
};

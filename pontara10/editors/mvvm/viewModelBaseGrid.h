#pragma once
#include "MemoryTable.h"
#include "PonDirections.h"
#include "viewModelBase.h"

class QPainter;
class QRect;
class TCLaneGroup;
class TCNode;
class TSNetwork;
class TSSignal;

// A screen of lane groups as a table. Its words are the table's: a row is a record, one lane group;
// a column is a field, one setting. The grid (viewFramePropertyGrid.h) shows it turned, with the
// records side by side.

using GridValue = std::variant<std::monostate, bool, int64_t, double, std::string>;

struct TGridRow {
    int32_t fRowID = 0; // its place among the rows, and that of its cell in every column
    int32_t fApproachId = 0;
    DirectionEnum fDirection = LN_NONE;
    std::string fLabel{}; // "EBL"
    int32_t fPicIndex = 0;
    bool fVisible = false;
};

// What a column holds
struct tCategoryColumn {}; // nothing: a heading under which others fold
struct tStringColumn {};
struct tFloatColumn {
    std::string fFormatString; // "0.00"
};
struct tNumberColumn {};
struct tBooleanColumn {};
using GridColumnClass =
    std::variant<tCategoryColumn, tStringColumn, tFloatColumn, tNumberColumn, tBooleanColumn>;

enum class TColInputType : uint8_t { itNone, itCombo, itEdit, itCheck };

struct TGridColumn {
    struct TGridCell {
        bool fDisabled = false; // holds no value
        bool FIsDefault = true;
        std::string fSelectionList{}; // choices, with commas between them
    };

    std::string fName{}; // in the table
    std::string fLabel{}, fTip{};
    std::string fParent{}; // the name of the column under which it folds
    GridColumnClass fClass{};
    TColInputType fColInputType = TColInputType::itNone;
    bool fIsReadOnly = false, fIsDisabled = false, fIsBlue = false;
    bool fIsHeader = false;
    int32_t fColumnHeight = 0;    // of a header
    std::string fSelectionList{}; // for cells without one of their own
    std::vector<TGridCell> fCellList{};

    std::function<GridValue(TGridColumn& senderColumn, const TGridRow& senderRow, bool& aDefault)>
        OnGetData{};
    // The answer is empty, or a message for the user. With aDefault the value is not looked at.
    std::function<std::string(const TGridColumn& senderColumn, const TGridRow& senderRow,
                              GridValue aValue, bool aDefault)>
        OnSetData{};
    std::function<std::string(const TGridRow& senderRow)> OnGetComboList{};
    std::function<void(const TGridRow& senderRow, QPainter& aCanvas, const QRect& aRect)>
        OnDrawCell{};
    std::function<void(const TGridRow& senderRow, QPainter& aCanvas, int AIndex, const QRect& aRect,
                       bool selected)>
        OnDrawComboCell{};
    // The choice that a typed character makes of the present one, where they are drawn.
    std::function<std::optional<int>(const TGridRow& senderRow, int AIndex, char character)>
        OnComboKey{};
    std::function<std::string(const TGridRow& senderRow, int AIndex)>
        OnComboText{}; // those characters

    template <typename Class> bool Is() const { return std::holds_alternative<Class>(fClass); }
};

// The rows and columns. The grid's records are the visible rows.
struct TGridController {
    std::vector<TGridRow> fRowList;
    std::vector<TGridColumn> fColumnList; // the first is "Label", the rows' labels
    bool fDisableDataEvents = false;      // while the table is filled
    std::function<void(bool aFirstRun)> OnRefreshDataSet;

    int DoGetGridVisibileRowIndexForRecord(int iRecord) const; // both answer 0 beyond the end
    int DoGetGridFilteredRecordIndexFromRowList(int iRow) const;
    const TGridRow& DoGetGridVisibileRowForRecordIndex(int iRecord) const;
};

enum TFilterOperator { foEqual, foNotEqual };

class TviewModelBaseGrid : public TViewModelBase {
public:
    explicit TviewModelBaseGrid(std::string tableName)
        : fGridDataset(fDbConnection, std::move(tableName)) {}

    TSSignal* fNode() const; // looked up by its number, since an edit may replace it; null for none
    TCLaneGroup* GetLaneGroup(const TGridRow& senderRow) const;
    TGridRow* DoGetRowByApproachIDAndDirectionEnum(int aApproachID, DirectionEnum aDirection);
    int DoFollowGridRowDirectionToNearestNeighbor(const TCNode& aCurrentNode,
                                                  const TGridRow& aGridRow) const;

    // Makes the value one of the column's class; false, with the reason, when it was none.
    static bool DoValidateInputValue(const TGridColumn& senderColumn, GridValue& aValue,
                                     std::string& aResult);

    // the U-turn of its approach is in use
    static bool DoGetApproachUTurnShown(const TCLaneGroup& aLaneGroup);
    bool DoUserCTRLUToggle(const TGridRow& senderRow); // false when nothing changed

    std::string DoBuildGridDataFilterList() const; // leaves the hidden rows out
    void DoApplyFilterToGridDataset() { fGridDataset.SetFilter(DoBuildGridDataFilterList()); }
    void AddDatasetFilter(const std::string& aFieldName, int aValue, TFilterOperator aOperator);
    void RemoveDatasetFilter(const std::string& aFieldName, int aValue, TFilterOperator aOperator);

    TSNetwork* fNetwork = nullptr;
    int32_t fApproachID = 0; // 0: all
    // Approaches whose U-turn shows though it is not in use: the user asked for it, or edits it.
    std::set<int32_t> fAskedUTurns;
    // Why there are no results: the columns that only show are blank then, and it stays in the
    // status bar.
    std::string fRefusal;
    SqlConnection fDbConnection;
    MemoryTable fGridDataset;
    TGridController fGridController;

protected:
    void DoBuildGridCells();
    void DoRecreateTable();
    void DoFillTable(); // asks every column for the value of every row
};

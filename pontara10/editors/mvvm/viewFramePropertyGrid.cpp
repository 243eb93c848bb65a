#include "viewFramePropertyGrid.h"
#include "Arithmetic.h"
#include "CommonExceptionsUnit.h"
#include "NumberTexts.h"
#include "PonMainWindow.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "Prompts.h"
#include <ranges>

using enum TColInputType;

namespace {

constexpr int kValueWidth = 49, kLabelMargin = 10;
constexpr Colour GridEvenRows = 0xEDE2CD;
const QColor StyleBlue(Qt::blue), StyleIsNotDefault(Qt::red);

int DecimalsOf(const TGridColumn& column) {
    const auto* real = std::get_if<tFloatColumn>(&column.fClass);
    const std::size_t point = real ? real->fFormatString.find('.') : std::string::npos;
    return point == std::string::npos ? 0
                                      : static_cast<int>(real->fFormatString.size() - point - 1);
}

eRowType RowTypeOf(const TGridColumn& column) {
    if (column.fColInputType == itCheck) return riCheck;
    if (column.fIsReadOnly) return riOutput;
    if (column.fColInputType == itCombo) return column.OnDrawComboCell ? riComboEx : riComboDyn;
    // the number as typed: the model limits it
    return column.Is<tStringColumn>() ? riString : riPercentOK;
}

std::string TextOf(const TGridColumn& column, const SqlValue& value) {
    const double* real = std::get_if<double>(&value);
    return real ? FloatToStrFixed(DecimalsOf(column), *real) : SqlRow::ToText(value);
}

} // namespace

TFramePropertyGrid::TFramePropertyGrid(IMainWindow& main, QWidget* parent)
    : TPropSheet(parent), Main(main) {
    EvenRowCol = GridEvenRows;
    keepsMovements = true;
    SetDefaultColWidth(std::max(MulDiv(kValueWidth, logicalDpiX(), 96),
                                fontMetrics().horizontalAdvance("custom") + kLabelMargin));
    OnPostChange = [this](int col, int row, int value, const std::string& text) {
        Guarded([&] { Entered(col, row, value, text); });
    };
    OnRevert = [this](int col, int row, int, const std::string&) {
        Guarded([&] { Commit(col, row, {}, true); });
    };
    OnKeyDown = [this](uint16_t key, Shift) { // a list leaves it to the sheet
        if (key != Key::F12 || !OpenControl()) return false;
        RevertInput();
        return true;
    };
    OnGetStrings = [this](int col, int row, std::vector<std::string>& choices) {
        choices = ChoicesOf(col, row);
    };
    OnDrawCell = [this](QPainter& canvas, int col, int row, int item, const QRect& place,
                        bool selected) {
        if (IsRecord(col))
            ColumnAt(row).OnDrawComboCell(RecordAt(col), canvas, item, place, selected);
    };
    OnChoiceKey = [this](int col, int row, int choice, char character) -> std::optional<int> {
        if (!IsRecord(col) || !ColumnAt(row).OnComboKey) return std::nullopt;
        return ColumnAt(row).OnComboKey(RecordAt(col), choice, character);
    };
    OnChoiceText = [this](int col, int row, int choice) {
        if (!IsRecord(col) || !ColumnAt(row).OnComboText) return std::string();
        return ColumnAt(row).OnComboText(RecordAt(col), choice);
    };
    OnMouseClick = [this](int col, int row, int button) {
        if (button == 0) Guarded([&] { grHCM6thSettingsClick(col, row); });
    };
    OnDisplayTip = [this](const std::string& tip) {
        const std::string refusal = fviewModelBaseGrid ? fviewModelBaseGrid->fRefusal : "";
        refusal.empty() ? Main.DoSetStatus(tip, clBlack) : Main.DoSetStatus(refusal, clRed);
    };
    OnChangeBlock = [this](const std::function<void()>& change) {
        if (!fviewModelBaseGrid || !fviewModelBaseGrid->fNetwork) return;
        Guarded([&] {
            NetTrans whole(*fviewModelBaseGrid->fNetwork);
            change();
            whole.end();
        });
    };
}

void TFramePropertyGrid::InitFrame(TviewModelBaseGrid* aviewModelBaseGrid) {
    DropInput();
    if (fviewModelBaseGrid) fviewModelBaseGrid->fGridDataset.OnChanged = nullptr;
    fviewModelBaseGrid = aviewModelBaseGrid;
    if (fviewModelBaseGrid) fviewModelBaseGrid->fGridDataset.OnChanged = [this] { ShowDataset(); };
}

bool TFramePropertyGrid::IsRecord(int col) const {
    return fviewModelBaseGrid && col >= 1 &&
           col <= std::ssize(fviewModelBaseGrid->fGridDataset.Records());
}

const TGridRow& TFramePropertyGrid::RecordAt(int col) const {
    return fviewModelBaseGrid->fGridController.DoGetGridVisibileRowForRecordIndex(col - 1);
}

// ---- rows ----

bool TFramePropertyGrid::HasChildren(int row) const {
    return std::ranges::count(fviewModelBaseGrid->fGridController.fColumnList, ColumnAt(row).fName,
                              &TGridColumn::fParent) > 0;
}

TRowInfo TFramePropertyGrid::InfoOf(int row) const {
    constexpr int kLargest = 1'000'000'000, kLongestText = 255;
    const TGridColumn& column = ColumnAt(row);
    const char* fold = expandedRows.contains(column.fName) ? "- " : "+ ";
    const char* indent = column.fParent.empty() ? "    " : "    - ";
    const char* mark = HasChildren(row) ? fold : indent;
    TRowInfo info{.RowType = RowTypeOf(column),
                  .lMin = -kLargest,
                  .lMax = column.Is<tStringColumn>() ? kLongestText : kLargest,
                  .nDecimals = DecimalsOf(column),
                  .RowTip = column.fTip,
                  .RowLabel = mark + column.fLabel};
    info.bMinMaxRed = true; // an emptied cell takes its default
    if (info.RowType == riComboEx)
        for (int col = 0; col < ColCount(); ++col)
            info.ComboEXChoices.push_back(static_cast<int>(ChoicesOf(col, row).size()));
    return info;
}

std::vector<std::string> TFramePropertyGrid::ChoicesOf(int col, int row) const {
    if (!IsRecord(col)) return {};
    TGridColumn& column = ColumnAt(row);
    std::string& own = column.fCellList[RecordAt(col).fRowID].fSelectionList;
    if (column.OnGetComboList) own = column.OnGetComboList(RecordAt(col));
    std::vector<std::string> choices;
    for (const auto choice : std::views::split(own.empty() ? column.fSelectionList : own, ','))
        choices.emplace_back(choice.begin(), choice.end());
    return choices;
}

void TFramePropertyGrid::DoBuildGridFieldList() {
    expandedRows.clear();
    ShowDataset();
}

void TFramePropertyGrid::SetExpanded(int row, bool expanded) {
    PostInput();
    if (expanded)
        expandedRows.insert(ColumnAt(row).fName);
    else
        expandedRows.erase(ColumnAt(row).fName);
    ShowDataset();
}

// ---- filling ----

void TFramePropertyGrid::ShowDataset() {
    ++fills;
    const std::vector<SqlRow>& records = fviewModelBaseGrid->fGridDataset.Records();
    if (records.empty()) return; // the table is being built
    const TSheetSetUp setUp(*this);
    SetColCount(static_cast<int>(records.size()) + 1);
    SetRowCount(static_cast<int>(fviewModelBaseGrid->fGridController.fColumnList.size()));
    for (int col = 1; col < ColCount(); ++col)
        SetColInfo({RecordAt(col).fApproachId, RecordAt(col).fDirection}, col);
    SetCells(0, 0, ColumnAt(0).fLabel);
    if (ColumnAt(0).fIsHeader && ColumnAt(0).fColumnHeight > 0)
        SetRowHeights(0, ColumnAt(0).fColumnHeight);

    for (int row = 1; row < RowCount(); ++row) {
        const TGridColumn& column = ColumnAt(row);
        SetRowInfo(InfoOf(row), row);
        SetRowHeights(row, column.fParent.empty() || expandedRows.contains(column.fParent)
                               ? DefaultRowHeight()
                               : 0);
        const eCellStat filled = column.fIsReadOnly || column.fIsDisabled ? csOutput : csNormal;
        for (int col = 1; col < ColCount(); ++col)
            SetCellString(col, row, TextOf(column, records[col - 1][row]),
                          column.fCellList[RecordAt(col).fRowID].fDisabled ? csDisabled : filled);
    }
    FitColumns();
    // folded away: up to its heading
    while (Row() > 1 && GetRowHeights(Row()) == 0) SetRow(Row() - 1);
    SetParentFormSizeToMatchGrid();
}

void TFramePropertyGrid::SetParentFormSizeToMatchGrid() {
    QWidget* form = parentWidget();
    if (!fviewModelBaseGrid || fviewModelBaseGrid->fApproachID <= 0 || !form) return;
    const int above = y(),
              room = form->parentWidget() ? form->parentWidget()->height() : QWIDGETSIZE_MAX;
    const int height = std::min(ExternalHeight() + above, room);
    form->setGeometry(0, 0, ExternalWidth(height - above), height);
}

// ---- edits ----

void TFramePropertyGrid::Entered(int col, int row, int value, const std::string& text) {
    if (!IsRecord(col)) return;
    const TGridColumn& column = ColumnAt(row);
    if (text.empty()) return ShowDataset();
    if (column.Is<tBooleanColumn>()) return Commit(col, row, value != 0, false);
    Commit(col, row,
           column.Is<tStringColumn>() ? GridValue(text) : GridValue(StrToFloatLoose(text)), false);
}

// The network's own refresh usually refills the table; only an edit that changed nothing asks for
// it.
void TFramePropertyGrid::Commit(int col, int row, const GridValue& value, bool aDefault) {
    if (!IsRecord(col)) return;
    const TGridController& controller = fviewModelBaseGrid->fGridController;
    // copies, since a refresh may build rows and columns anew
    const TGridColumn column = ColumnAt(row);
    const TGridRow record = RecordAt(col);
    if (!column.OnSetData)
        return void(
            Prompts().Message({"Error. field " + column.fName + " has no event assigned to it."}));
    if (controller.fDisableDataEvents) return;
    // emptied it keeps its place
    if (record.fDirection == LN_U_TURN) fviewModelBaseGrid->fAskedUTurns.insert(record.fApproachId);
    const int before = fills;
    if (const std::string message = column.OnSetData(column, record, value, aDefault);
        !message.empty())
        Prompts().Message({message});
    if (fills == before && controller.OnRefreshDataSet) controller.OnRefreshDataSet(false);
}

// ---- keys and mouse ----

bool TFramePropertyGrid::KeyDown(uint16_t key, Shift shift) {
    if (!IsRecord(Col())) return TPropSheet::KeyDown(key, shift);
    if (key == 'U' && shift == Qt::ControlModifier) {
        Guarded([&] { DoToggleUTurnVisibility(); });
    } else if (key == Key::F12 && RowInfo(Row()).RowType == riCheck) {
        // it has no editor that would take the key
        if (CellState(Col(), Row()) == csNormal)
            Guarded([&] { Commit(Col(), Row(), getCellLong(Col(), Row()) != 0, true); });
    } else if (key == Key::Space && HasChildren(Row())) {
        SetExpanded(Row(), !expandedRows.contains(ColumnAt(Row()).fName));
    } else {
        return TPropSheet::KeyDown(key, shift);
    }
    return true;
}

void TFramePropertyGrid::DoToggleUTurnVisibility() {
    PostInput(); // the records move under what is being typed
    if (!IsRecord(Col()) || ColumnAt(Row()).Is<tCategoryColumn>()) return;
    const TGridRow& focused = RecordAt(Col());
    if (!fviewModelBaseGrid->DoUserCTRLUToggle(focused)) return;
    SetCol(std::min(fviewModelBaseGrid->fGridController.DoGetGridFilteredRecordIndexFromRowList(
                        focused.fRowID) +
                        1,
                    ColCount() - 1));
}

void TFramePropertyGrid::grHCM6thSettingsClick(int col, int row) {
    if (!fviewModelBaseGrid) return;
    if (row > 0 && HasChildren(row) && (col == 0 || ColumnAt(row).Is<tCategoryColumn>())) {
        FocusCellAt(std::max(col, 1), row, true);
        return SetExpanded(row, !expandedRows.contains(ColumnAt(row).fName));
    }
    if (row != 0 || !IsRecord(col) || RecordAt(col).fDirection == LN_NONE ||
        !fviewModelBaseGrid->fNode())
        return;
    const int next = fviewModelBaseGrid->DoFollowGridRowDirectionToNearestNeighbor(
        *fviewModelBaseGrid->fNode(), RecordAt(col));
    if (next > 0) Main.DoOpenPropertyForm(Main.DoGetCurFormType(), next, 0, true, fvFullScreen);
}

// ---- painting ----

void TFramePropertyGrid::GetCellLook(int col, int row, TCellLook& look) {
    int stripe = 0; // counts the rows on show
    for (int above = 1; above <= row; ++above) stripe += GetRowHeights(above) > 0;
    TPropSheet::GetCellLook(0, stripe, look);
    if (row == 0 || !IsRecord(col)) return;
    const TGridColumn& column = ColumnAt(row);
    if (column.fIsBlue) look.text = StyleBlue;
    if (!column.fCellList[RecordAt(col).fRowID].FIsDefault) look.text = StyleIsNotDefault;
}

void TFramePropertyGrid::PaintCell(QPainter& canvas, int col, int row, const QRect& place,
                                   TGridDrawState state) {
    if (IsRecord(col) && ColumnAt(row).OnDrawCell)
        ColumnAt(row).OnDrawCell(RecordAt(col), canvas, place);
    TPropSheet::PaintCell(canvas, col, row, place, state);
}

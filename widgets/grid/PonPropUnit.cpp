#include "PonPropUnit.h"
#include "Arithmetic.h"
#include "PonGrapHelpUnit.h"
#include "PonPropInputs.h"
#include "StoredText.h"
#include <QHelpEvent>
#include <QScreen>
#include <QStyle>
#include <QToolTip>

namespace {

constexpr int kRowHeight = 18;

} // namespace

TPropSheet::TPropSheet(QWidget* parent)
    : TStringGrid2(parent), FInplaceEdit(new TInplaceEditD(*this)),
      FInplaceMemo(new TInplaceMemo(*this)), FInplaceCombo(new TInplaceCombo(*this, false)),
      FInplaceComboOD(new TInplaceCombo(*this, true)) {
    SetOptions(
        {goFixedHorzLine, goHorzLine, goRangeSelect, goDrawFocusSelected, goTabs, goThumbTracking});
    setFrameShape(QFrame::Box);
    setLineWidth(1);
    SetDefaultRowHeight(std::max(kRowHeight, fontMetrics().height() + 3));
    bColor = !screen() || screen()->depth() > 15;
}

TPropSheet::~TPropSheet() = default;

// ---- descriptions ----

const TColInfo& TPropSheet::ColInfo(int col) const {
    static const TColInfo plain;
    if (col < 1) ThrowRangeError("column of a property sheet");
    if (col < static_cast<int>(mColInfos.size())) return mColInfos[col];
    if (col >= ColCount()) ThrowRangeError("column of a property sheet");
    return plain;
}

const TRowInfo& TPropSheet::RowInfo(int row) const {
    static const TRowInfo plain;
    if (row < 0) ThrowRangeError("row of a property sheet");
    return row < static_cast<int>(mRowInfos.size()) ? mRowInfos[row] : plain;
}

void TPropSheet::SetColInfo(TColInfo info, int col) {
    if (col < 1) ThrowRangeError("column of a property sheet");
    if (col >= static_cast<int>(mColInfos.size())) mColInfos.resize(col + 1);
    mColInfos[col] = std::move(info);
    InvalidateCell(col, 0);
}

void TPropSheet::SetRowInfo(TRowInfo info, int row) {
    if (row < 0) ThrowRangeError("row of a property sheet");
    if (row >= static_cast<int>(mRowInfos.size())) mRowInfos.resize(row + 1);
    mRowInfos[row] = std::move(info);
    InvalidateCell(0, row);
    // with the new choices
    if (row == inpRow && (mInputMode == imCombo || mInputMode == imComboEx)) ShowInput();
}

// ---- cells ----

eCellStat TPropSheet::CellState(int col, int row) const {
    const bool known = col >= 0 && row >= 0 && col < static_cast<int>(mCellState.size()) &&
                       row < static_cast<int>(mCellState[col].size());
    return known ? mCellState[col][row] : csDisabled;
}

std::string TPropSheet::CellText(int row, int value, eCellStat& state) const {
    const TRowInfo& info = RowInfo(row);
    eRowType type = info.RowType;
    if (state == csDisabled) type = riDisabled;
    if (state == csOutput) type = riOutput;
    switch (type) {
    case riNumber:
    case riCheck:
    case riColor:
    case riComboEx: return IntToAnsiStr(value);
    case riDecimal:
    case riPercentOK:
    case riOutput: return FixedToStr(value, info.nDecimals);
    case riCombo:
        return value >= 0 && value < std::ssize(info.ComboValues) ? info.ComboValues[value]
                                                                  : std::string();
    case riOverride:
    case riOverDec: {
        const SIM_Overridable stored = OverridableRaw(value);
        state = IsOverridden(stored) || state == csOverride ? csOverride : csNormal;
        return FixedToStr(OverridableValue(stored), info.nDecimals);
    }
    default: return {};
    }
}

void TPropSheet::SetCell(int col, int row, const std::string& text, eCellStat state, bool always) {
    if (col < 0 || row < 0) ThrowRangeError("cell of a property sheet");
    if (!always && GetCells(col, row) == text && CellState(col, row) == state) return;
    if (col >= static_cast<int>(mCellState.size())) mCellState.resize(col + 1);
    if (row >= static_cast<int>(mCellState[col].size()))
        mCellState[col].resize(row + 1, csDisabled);
    mCellState[col][row] = state;
    SetCells(col, row, text);
    if (OpenControl() && col == inpCol && row == inpRow) ShowInput();
}

void TPropSheet::SetCellLong(int col, int row, int value, eCellStat state) {
    const std::string text = CellText(row, value, state);
    SetCell(col, row, text, state, RowInfo(row).bMinMaxRed);
}

void TPropSheet::SetCellOverridable(int col, int row, SIM_Overridable value) {
    SetCellLong(col, row, OverridableRaw(value), csNormal);
}

void TPropSheet::SetCellString(int col, int row, const std::string& text, eCellStat state) {
    SetCell(col, row, text, state, false);
}

int TPropSheet::getCellLong(int col, int row) const {
    return StrToIntLoose(GetCells(col, row));
}

bool TPropSheet::IsEnabledCell(int col, int row) const {
    const eCellStat state = CellState(col, row);
    return IsData(col, row) && (state == csNormal || state == csOverride);
}

bool TPropSheet::IsTabStopCell(int col, int row) {
    const eRowType type = RowInfo(row).RowType;
    return IsEnabledCell(col, row) && type != riOutput && type != riDisabled;
}

// What is typed after the last setting must not land in the first.
TGridCoord TPropSheet::NextTabCell(bool back) {
    const TGridCoord here{Col(), Row()}, next = TStringGrid2::NextTabCell(back);
    const bool roundTheEnd = next.Y < here.Y || (next.Y == here.Y && next.X < here.X);
    return !back && roundTheEnd ? here : next;
}

void TPropSheet::SettingUp(bool begin) {
    nSetup += begin ? 1 : -1;
    if (nSetup != 0) return;
    ShowInput(false);
    if (isVisible()) DisplayTip();
    InvalidateAll();
}

// ---- widths ----

int TPropSheet::WidthOfTexts(int col) const {
    constexpr int kMargins = 8;
    constexpr std::size_t kAlwaysFits = 4; // characters
    const auto width = [&](const std::string& text) {
        return text.size() <= kAlwaysFits
                   ? 0
                   : fontMetrics().horizontalAdvance(ShownText(text)) + kMargins;
    };
    int widest = width(col == 0 ? GetCells(0, 0) : ColInfo(col).mColLabel);
    for (int row = 1; row < RowCount(); ++row) {
        const TRowInfo& info = RowInfo(row);
        if (col == 0)
            widest = std::max(widest, width(info.RowLabel) + (info.picNumb != -1 ? FPicHeight : 0));
        else if (info.RowType == riCombo || info.RowType == riComboDyn)
            widest = std::max(widest, width(GetCells(col, row)) + FInplaceCombo->ArrowWidth() -
                                          kMargins / 2);
        else if (info.RowType != riLongString && info.RowType != riMemo && info.RowType != riColor)
            widest = std::max(widest, width(GetCells(col, row)));
    }
    return widest;
}

void TPropSheet::FitColumns() {
    constexpr int kWidest = 220, kMargins = 10;
    const int labels = MulDiv(165, logicalDpiX(), 96);
    std::vector<int> widths(ColCount());
    for (int col = 0; col < ColCount(); ++col)
        widths[col] = col == 0 ? std::max(labels, WidthOfTexts(0))
                               : std::max(DefaultColWidth(), std::min(WidthOfTexts(col), kWidest));

    // The columns of an approach share the room that its street's name needs.
    for (int first = 1, end = 1; first < ColCount(); first = end) {
        int together = 0, needed = 0;
        while (end < ColCount() && GetColApproachId(end) == GetColApproachId(first))
            together += widths[end++];
        for (int row = 1; row < RowCount(); ++row)
            if (RowInfo(row).RowType == riLongString)
                needed = std::max(needed,
                                  fontMetrics().horizontalAdvance(ShownText(GetCells(first, row))) +
                                      kMargins);
        const int lacking = std::min(needed, kWidest) - together, count = end - first;
        for (int col = first; col < end && lacking > 0; ++col)
            widths[col] += (lacking + count - 1) / count;
    }
    for (int col = 0; col < ColCount(); ++col) SetColWidths(col, widths[col]);
    UpdateApproachCellSizes();
}

// ---- texts that span an approach ----

void TPropSheet::UpdateApproachCellSizes() {
    struct Span {
        int start = -1, end = 0;
    };
    std::map<int, Span> spans;
    int x = 0;
    for (int col = 1; col < ColCount(); ++col) {
        Span& span = spans[GetColApproachId(col)];
        if (span.start < 0) span.start = x;
        span.end = x += GetColWidths(col);
    }
    mStringCellStretch.assign(ColCount(), {});
    x = 0;
    for (int col = 1; col < ColCount(); x += GetColWidths(col++))
        mStringCellStretch[col] = {x - spans[GetColApproachId(col)].start,
                                   spans[GetColApproachId(col)].end - x};
    mLongStringRow = 0;
    for (int row = 1; row < RowCount(); ++row)
        if (RowInfo(row).RowType == riLongString) mLongStringRow = row;
}

QRect TPropSheet::LongStringCellRect(int col, int row) const {
    const TGridLayout layout = Layout();
    const auto down = layout.Rows.PieceOf(row, row);
    const auto across = layout.Cols.PieceOf(col, col);
    if (down.empty() || across.empty()) return {};
    const Stretch stretch =
        col < static_cast<int>(mStringCellStretch.size()) ? mStringCellStretch[col] : Stretch{};
    const int left = std::max(across.start - stretch.left, layout.Cols.FixedEnd);
    const int right = std::min(across.start + std::max(stretch.right, GetColWidths(col)),
                               layout.Cols.ClientExtent);
    return QRect(left, down.start, right - left, down.end - down.start);
}

// ---- size and focus ----

int TPropSheet::ExternalHeight() const {
    int height = GridLineWidth() + 2 * frameWidth();
    for (int row = 0; row < RowCount(); ++row)
        if (GetRowHeights(row) > 0) height += GetRowHeights(row) + GridLineWidth();
    return height;
}

int TPropSheet::ExternalWidth(int height) const {
    int width = 2 * frameWidth();
    for (int col = 0; col < ColCount(); ++col) width += GetColWidths(col);
    return height < ExternalHeight() ? width + style()->pixelMetric(QStyle::PM_ScrollBarExtent)
                                     : width;
}

void TPropSheet::SetPicHeight(int height) {
    FPicHeight = height;
    SetRowHeights(0, DefaultRowHeight() + height);
}

bool TPropSheet::HasFocus() const {
    return FHasFocus && (ownerWnd ? ownerWnd : this)->isActiveWindow();
}

void TPropSheet::SetHasFocus(bool may) {
    if (std::exchange(FHasFocus, may) == may) return;
    PlaceInput();
    InvalidateAll();
}

bool TPropSheet::viewportEvent(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return TStringGrid2::viewportEvent(event);
    const auto& help = static_cast<const QHelpEvent&>(*event);
    const TGridCoord cell = MouseCoord(help.x(), help.y());
    QToolTip::showText(help.globalPos(),
                       cell.X == 0 && cell.Y > 0 ? ShownText(RowInfo(cell.Y).RowTip) : QString(),
                       this);
    return true;
}

void TPropSheet::DisplayTip() {
    if (!IsSettingUp() && HasFocus() && OnDisplayTip) OnDisplayTip(RowInfo(Row()).RowTip);
}

void TPropSheet::EnterGrid() {
    TStringGrid2::EnterGrid();
    if (IsSettingUp()) return;
    if (QWidget* control = OpenControl())
        control->setFocus();
    else
        ShowInput();
    DisplayTip();
}

void TPropSheet::ExitGrid() {
    PostInput(); // what was typed is not lost when the user goes on in another window
    TStringGrid2::ExitGrid();
}

// A scroll bar that comes or goes covers or uncovers a part of the open cell.
void TPropSheet::resizeEvent(QResizeEvent* event) {
    TStringGrid2::resizeEvent(event);
    PlaceInput();
}

void TPropSheet::focusInEvent(QFocusEvent* event) {
    TStringGrid2::focusInEvent(event);
    if (QWidget* control = OpenControl(); control && !IsSettingUp()) control->setFocus();
}

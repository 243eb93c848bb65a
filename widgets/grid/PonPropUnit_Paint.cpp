#include "CellText.h"
#include "PonGrapHelpUnit.h"
#include "PonPropInputs.h"
#include "PonPropUnit.h"
#include "QPainterDevice.h"
#include "StoredText.h"

namespace {

constexpr int kInset = 3;      // pixels between a cell's edge and its text
constexpr int kIconWidth = 24; // of the pictures beside the labels
constexpr Colour kWhite = 0xFFFFFF, kSilver = 0xC0C0C0, kCream = 0xF0FBFF, kCheckFrame = 4210688,
                 kTick = 49152;
const QColor kGrey(0x80, 0x80, 0x80);

QColor Shown(Colour colour) {
    return QPainterDevice::ToColor(colour);
}

// A face that stands out of the sheet.
void PaintRaised(QPainter& canvas, const QRect& place, const QColor& face) {
    canvas.fillRect(place, face);
    const QColor light = face.lighter(125), dark = face.darker(145);
    canvas.fillRect(place.left(), place.top(), place.width(), 1, light);
    canvas.fillRect(place.left(), place.top(), 1, place.height(), light);
    canvas.fillRect(place.left(), place.bottom(), place.width(), 1, dark);
    canvas.fillRect(place.right(), place.top(), 1, place.height(), dark);
}

void PaintCheckBox(QPainter& canvas, const QRect& cell, int value) {
    const int top = cell.top() + 3, bottom = cell.bottom() - 2, half = (bottom - top) / 2;
    const QRect box(QPoint(cell.center().x() - half - 1, top),
                    QPoint(cell.center().x() + half + 1, bottom));
    canvas.fillRect(box, Qt::white);
    canvas.setPen(Shown(kCheckFrame));
    canvas.setBrush(Qt::NoBrush);
    canvas.drawRect(box.adjusted(0, 0, -1, -1));
    if (value > 1) return canvas.fillRect(box.adjusted(2, 2, -2, -2), kGrey);
    if (value == 0) return;
    canvas.save();
    canvas.setRenderHint(QPainter::Antialiasing);
    canvas.setPen(QPen(Shown(kTick), 2));
    const QPoint tick[] = {{box.left() + 2, box.top() + 5},
                           {box.left() + 5, box.bottom() - 4},
                           {box.right() - 3, box.top() + 3}};
    canvas.drawPolyline(tick, 3);
    canvas.restore();
}

} // namespace

void TPropSheet::GetCellLook(int col, int row, TCellLook& look) {
    if (!bColor)
        look.back = Shown(row == 0 || col == 0 ? kSilver : kWhite);
    else if (row == 0)
        look.back = Shown(RowZeroCol);
    else
        look.back = Shown(row % 2 == 1 ? kWhite : EvenRowCol);
    if (!IsData(col, row)) return;
    const TRowInfo& info = RowInfo(row);
    const eCellStat state = CellState(col, row);
    const bool typed = state == csOverride;
    if (state == csOutput || (state == csNormal && info.RowType == riOutput))
        look.text = Shown(CalcedCol);
    else if (info.RowType == riOverride || info.RowType == riOverDec)
        look.text = Shown(typed ? OveriddenCol : CalcedCol);
    else if (typed &&
             (info.RowType == riStringErr || info.RowType == riButton || info.RowType == riOutput))
        look.text = Shown(OveriddenCol);
    if (info.bMinMaxRed && state != csDisabled && OnIsInRange &&
        !OnIsInRange(col, row, StrToFixed(GetCells(col, row), info.nDecimals)))
        look.text = Shown(OveriddenCol);
}

QColor TPropSheet::SelectionColour() const {
    const QColor accent = palette().color(QPalette::Active, QPalette::Highlight);
    const auto pale = [](int channel) { return (channel + 2 * 255) / 3; };
    return {pale(accent.red()), pale(accent.green()), pale(accent.blue())};
}

void TPropSheet::GetSelectedLook(TCellLook& look) const {
    if (FHasFocus) look.back = SelectionColour();
}

void TPropSheet::PaintCell(QPainter& canvas, int col, int row, const QRect& place, TGridDrawState) {
    if (row == 0)
        PaintHeader(canvas, col, place);
    else if (col == 0)
        PaintLabel(canvas, row, place);
    else
        PaintData(canvas, col, row, place);
    PaintEdges(canvas, col, row, place);
    if (FHasFocus && IsData(col, row) && col == Col() && row == Row() && mInputMode == imNone)
        PaintCursorFrame(canvas, place, palette());
}

void TPropSheet::PaintHeader(QPainter& canvas, int col, const QRect& place) {
    if (col == 0) return DrawCellText(canvas, place, Qt::AlignCenter, GetCells(0, 0));
    const TColInfo& info = ColInfo(col);
    DrawCellText(canvas, place.adjusted(0, FPicHeight, 0, 0), Qt::AlignCenter, info.mColLabel);
    if (OnCopyPic && FPicHeight > 0)
        OnCopyPic(QRect(place.left(), place.top(), place.width(), FPicHeight), canvas,
                  info.mColPictureId);
}

void TPropSheet::PaintLabel(QPainter& canvas, int row, const QRect& place) {
    const TRowInfo& info = RowInfo(row);
    DrawCellText(canvas, place.adjusted(kInset, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter,
                 info.RowLabel);
    if (!OnCopyPic || info.picNumb == -1) return;
    QRect icon(place.right() + 1 - kIconWidth, place.top(), kIconWidth, place.height());
    const int above = GetRowHeights(row - 1) + GridLineWidth();
    if (info.picNumb >= 0) return OnCopyPic(icon, canvas, info.picNumb);
    if (info.picNumb != -2 || row < 2) return;
    // One picture for two rows: this row draws its lower half.
    canvas.save();
    canvas.setClipRect(place, Qt::IntersectClip);
    OnCopyPic(icon.adjusted(0, -above, 0, 0), canvas, RowInfo(row - 1).picNumb);
    canvas.restore();
}

void TPropSheet::PaintData(QPainter& canvas, int col, int row, const QRect& place) {
    const eRowType type = RowInfo(row).RowType;
    const std::string& text = GetCells(col, row);
    const bool disabled = CellState(col, row) == csDisabled;
    const QRect inner = place.adjusted(kInset, 0, -kInset, 0);
    if (type == riButton && !(disabled && text.empty())) {
        const QRect face = place.adjusted(1, 1, -1, -1);
        PaintRaised(canvas, face, disabled ? Shown(kCream) : palette().color(QPalette::Button));
        const bool typed = CellState(col, row) == csOverride;
        const QColor ink = typed ? Shown(OveriddenCol) : QColor(Qt::black);
        canvas.setPen(disabled ? kGrey : ink);
        DrawCellText(canvas, face.adjusted(kInset, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter,
                     text);
        return;
    }
    if (disabled) {
        canvas.fillRect(place.right() - 15, place.center().y(), 10, 1, kGrey);
        return;
    }
    switch (type) {
    case riComboEx:
        if (OnDrawCell) OnDrawCell(canvas, col, row, getCellLong(col, row), place, false);
        return;
    case riCheck: return PaintCheckBox(canvas, place, getCellLong(col, row));
    case riColor:
        return PaintRaised(canvas, place.adjusted(1, 1, -1, -1), Shown(getCellLong(col, row)));
    case riLongString: { // drawn by every column of the approach, each its own part
        const QRect whole = LongStringCellRect(col, row).adjusted(kInset, 0, -kInset, 0);
        const QString shown =
            canvas.fontMetrics().elidedText(ShownText(text), Qt::ElideRight, whole.width());
        canvas.save();
        canvas.setClipRect(place, Qt::IntersectClip);
        canvas.drawText(whole, Qt::AlignLeft | Qt::AlignVCenter, shown);
        canvas.restore();
        return;
    }
    case riMemo: return DrawCellText(canvas, inner, Qt::AlignLeft | Qt::AlignVCenter, text);
    default: return DrawCellText(canvas, inner, Qt::AlignRight | Qt::AlignVCenter, text);
    }
}

// Columns of one approach stand together within one frame.
void TPropSheet::PaintEdges(QPainter& canvas, int col, int row, const QRect& place) {
    const bool label = row == 0 || col == 0;
    const bool joined =
        col > 0 && col + 1 < ColCount() && GetColApproachId(col) == GetColApproachId(col + 1);
    if (!joined)
        canvas.fillRect(place.right(), place.top(), 1, place.height(),
                        label ? QColor(Qt::black) : kGrey);
    if (GridLineWidth() == 0)
        canvas.fillRect(place.left(), place.bottom(), place.width(), 1,
                        row == 0 ? QColor(Qt::black) : kGrey);
}

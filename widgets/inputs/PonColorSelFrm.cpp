#include "PonColorSelFrm.h"
#include "Arithmetic.h"
#include "ColourSwatch.h"
#include "KeyCodes.h"
#include "QPainterDevice.h"
#include "ScreenPlace.h"
#include <array>
#include <QKeyEvent>
#include <QMouseEvent>

namespace {

struct Shape {
    int columns, rows, width, height; // cells, and the pixels of one
};
constexpr Shape kShapes[] = {{8, 2, 24, 24}, {8, 6, 24, 24}, {13, 20, 18, 10}, {25, 42, 12, 8}};

// Colours here are written as red, green, blue.
constexpr uint32_t kSixteen[] = {0xFFFFFF, 0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF, 0x0000FF,
                                 0xFF00FF, 0x000000, 0x808080, 0x800000, 0x808000, 0x008000,
                                 0x008080, 0x000080, 0x800080, 0xC0C0C0};
constexpr uint32_t kFortyEight[] = {
    0xFFFFFF, 0xFFC0C0, 0xFFE0C0, 0xFFFFC0, 0xC0FFC0, 0xC0FFFF, 0xC0C0FF, 0xFFC0FF,
    0xE0E0E0, 0xFF8080, 0xFFC080, 0xFFFF80, 0x80FF80, 0x80FFFF, 0x8080FF, 0xFF80FF,
    0xC0C0C0, 0xFF0000, 0xFF8000, 0xFFFF00, 0x00FF00, 0x00FFFF, 0x0000FF, 0xFF00FF,
    0x808080, 0xC00000, 0xC04000, 0xC0C000, 0x00C000, 0x00C0C0, 0x0000C0, 0xC000C0,
    0x404040, 0x800000, 0x804000, 0x808000, 0x008000, 0x008080, 0x000080, 0x800080,
    0x000000, 0x400000, 0x402000, 0x404000, 0x004000, 0x004040, 0x000040, 0x400040};
constexpr uint32_t kHues[] = {0xFF0000, 0xFFBF00, 0xFFFF00, 0xBFFF00, 0x00FF00, 0x00FFBF, 0x00FFFF,
                              0x00BFFF, 0x0000FF, 0xBF00FF, 0xFF00FF, 0xFF00BF, 0xFF0000};

using Parts = std::array<int, 3>; // red, green, blue
constexpr Parts PartsOf(uint32_t rgb) {
    return {static_cast<int>(rgb >> 16 & 0xFF), static_cast<int>(rgb >> 8 & 0xFF),
            static_cast<int>(rgb & 0xFF)};
}
constexpr Colour Joined(const Parts& parts) {
    return parts[0] | parts[1] << 8 | parts[2] << 16;
}

// Rows lead from light to dark in bands; within a band each row is greyer than the one above.
int Shade(int part, int row, int band, int plainBand) {
    const int grey = row % band, level = row / band + 1;
    if (grey > 0) part = MulDiv(part, band - grey, band) + MulDiv(128, grey, band);
    if (level < plainBand) part += MulDiv(255 - part, plainBand - level, plainBand);
    if (level > plainBand) part -= MulDiv(part, level - plainBand, 4);
    return part;
}

int Distance(Colour a, Colour b) {
    int distance = 0;
    for (int shift = 0; shift < 24; shift += 8)
        distance += std::abs((a >> shift & 0xFF) - (b >> shift & 0xFF));
    return distance;
}

} // namespace

TColorSel::TColorSel(QWidget* parent) : QDialog(parent, Qt::Popup) {
    SetGridOrdering(GridOrdering);
}

void TColorSel::SetGridOrdering(TGridOrdering ordering) {
    GridOrdering = ordering;
    const Shape& shape = kShapes[ordering];
    nMaxCol = shape.columns;
    nMaxRow = shape.rows;
    ColW = shape.width;
    RowH = shape.height;
    setFixedSize(nMaxCol * ColW + 2, nMaxRow * RowH + 2);
}

Colour TColorSel::CellColour(int col, int row) const {
    if (GridOrdering == go8x2) return Joined(PartsOf(kSixteen[row * nMaxCol + col]));
    if (GridOrdering == go8x6) return Joined(PartsOf(kFortyEight[row * nMaxCol + col]));
    if (col == 0) {
        const int grey = MulDiv(255, nMaxRow - 1 - row, nMaxRow - 1);
        return Joined({grey, grey, grey});
    }
    const bool fine = GridOrdering == go25x48;
    Parts parts = PartsOf(kHues[fine ? (col + 1) / 2 - 1 : col - 1]);
    if (fine && col % 2 == 0) {
        const Parts next = PartsOf(kHues[(col + 3) / 2 - 1]);
        for (int i = 0; i < 3; ++i) parts[i] = (parts[i] + next[i]) / 2;
    }
    for (int& part : parts) part = fine ? Shade(part, row, 6, 4) : Shade(part, row, 4, 3);
    return Joined(parts);
}

void TColorSel::Preselect(Colour colour) {
    nRow = nCOl = 0;
    const bool palette = GridOrdering == go8x2 || GridOrdering == go8x6;
    int nearest = palette ? 1 : 384;
    for (int row = 0; row < nMaxRow && nearest > 0; ++row)
        for (int col = 0; col < nMaxCol && nearest > 0; ++col)
            if (const int distance = Distance(CellColour(col, row), colour); distance < nearest) {
                nearest = distance;
                nRow = row;
                nCOl = col;
            }
}

int TColorSel::Show(ColourSwatch& shape, TGridOrdering ordering) {
    Colour colour = shape.Value();
    if (!Show2(colour, ordering, shape.mapToGlobal(QPoint(shape.width(), 0)))) return Rejected;
    shape.SetValue(colour);
    return Accepted;
}

bool TColorSel::Show2(Colour& colour, TGridOrdering ordering, const QPoint& at) {
    SetGridOrdering(ordering);
    Preselect(colour);
    MoveWithinScreen(*this, at);
    if (exec() != Accepted) return false;
    colour = CellColour(nCOl, nRow);
    return true;
}

QRect TColorSel::CellPlace(int col, int row) const {
    return QRect(1 + col * ColW, 1 + row * RowH, ColW, RowH);
}

void TColorSel::paintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.fillRect(rect(), palette().color(QPalette::Window));
    const bool fine = GridOrdering == go25x48;
    const int usualBorder = fine ? 0 : 1, currentBorder = fine ? 2 : 3;
    const int shrink = GridOrdering == go8x2 || GridOrdering == go8x6 ? 1 : 0;
    for (int row = 0; row < nMaxRow; ++row)
        for (int col = 0; col < nMaxCol; ++col) {
            const bool current = row == nRow && col == nCOl;
            const int border = current ? currentBorder : usualBorder;
            const QRect place = CellPlace(col, row).adjusted(shrink, shrink, -shrink, -shrink);
            canvas.fillRect(place, Qt::black);
            canvas.fillRect(place.adjusted(border, border, -border, -border),
                            QPainterDevice::ToColor(CellColour(col, row)));
        }
}

void TColorSel::MoveTo(int col, int row) {
    const QRect before = CellPlace(nCOl, nRow);
    nCOl = std::clamp(col, 0, nMaxCol - 1);
    nRow = std::clamp(row, 0, nMaxRow - 1);
    update(before);
    update(CellPlace(nCOl, nRow));
}

void TColorSel::keyPressEvent(QKeyEvent* event) {
    if (ShiftOf(*event) != Qt::NoModifier) return;
    switch (KeyCodeOf(*event)) {
    case Key::Left: return MoveTo(nCOl - 1, nRow);
    case Key::Right: return MoveTo(nCOl + 1, nRow);
    case Key::Up: return MoveTo(nCOl, nRow - 1);
    case Key::Down: return MoveTo(nCOl, nRow + 1);
    case Key::Enter: return accept();
    case Key::Escape: return reject();
    default: return;
    }
}

void TColorSel::mousePressEvent(QMouseEvent* event) {
    const QPoint at = event->position().toPoint();
    if (!rect().contains(at)) return reject(); // a click elsewhere
    MoveTo((at.x() - 1) / ColW, (at.y() - 1) / RowH);
    accept();
}

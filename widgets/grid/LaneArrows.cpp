#include "LaneArrows.h"
#include <cmath>
#include <QPainter>
#include <QPainterPath>

namespace {

enum Arrow : unsigned {
    Left = 1,
    Through = 2,
    Right = 4,
    UTurn = 8,
    SharpLeft = 16, // the movement further to the left than a left turn, and its mirror image
    SharpRight = 32
};

// The arrows of the movement itself, and of those that share its lane. A left turn shares with the
// right turn, and that one with a U-turn, only where nothing lies between them.
struct SymbolLook {
    unsigned own, shared;
};
constexpr SymbolLook kLooks[] = {{Left, 0},
                                 {Through, 0},
                                 {Right, 0},
                                 {Left | Through, 0},
                                 {Through | Right, 0},
                                 {Left | Through | Right, 0},
                                 {Left, 0},
                                 {Through, 0},
                                 {Right, 0},
                                 {Left, Right},
                                 {Left, SharpLeft},
                                 {Right, SharpRight},
                                 {UTurn, 0},
                                 {Left, Right | SharpLeft},
                                 {Right, SharpLeft | SharpRight},
                                 {Right, SharpLeft}};

// A head whose tip lies at `tip`, pointing along (dx, dy).
void Head(QPainterPath& path, QPointF tip, double dx, double dy, double size) {
    const QPointF back(tip.x() - dx * size * 1.2, tip.y() - dy * size * 1.2),
        side(-dy * size, dx * size);
    path.moveTo(tip);
    path.lineTo(back + side);
    path.lineTo(back - side);
    path.closeSubpath();
}

void DrawArrows(QPainter& painter, const LaneSymbol& place, unsigned arrows, unsigned all,
                const QColor& colour) {
    const bool narrow = place.width <= 5;
    const double pen = narrow ? 1 : 2, head = narrow ? 2 : 3;
    // lines of one pixel run through its middle, those of two along an edge
    const double grid = narrow ? 0.5 : 0;
    const bool toLeft = all & (Left | SharpLeft), toRight = all & (Right | SharpRight);
    const double from = place.left, to = place.left + place.width;
    // An arrow that only turns stands at the far side of its cell and has the whole width to turn
    // in.
    double shaft = std::floor(place.left + place.width / 2.0) + grid;
    if (toLeft && !toRight && !(all & Through)) shaft = to - 2 + grid;
    if (toRight && !toLeft && !(all & Through)) shaft = from + 2 - grid;

    // One that also goes straight on stands aside, and its turn branches off well below the head.
    const bool branches = (all & Through) && (toLeft || toRight);
    if (branches && toLeft != toRight) shaft = toLeft ? to - 3 : from + 3;
    const double turnHeight = branches && !(all & (SharpLeft | SharpRight)) ? 9 : 6;

    QPainterPath lines, heads;
    const auto turn = [&](double tip, double height, double direction) {
        lines.moveTo(shaft, 16);
        lines.lineTo(shaft, height + 2);
        lines.quadTo(shaft, height, shaft + direction * 2, height);
        lines.lineTo(tip - direction * head, height);
        Head(heads, {tip, height}, direction, 0, head);
    };
    if (arrows & Through) {
        lines.moveTo(shaft, 16);
        lines.lineTo(shaft, 3);
        Head(heads, {shaft, 0}, 0, -1, head);
    }
    if (arrows & Left) turn(from, turnHeight + grid, -1);
    if (arrows & Right) turn(to, turnHeight + grid, 1);
    if (arrows & SharpLeft) turn(from, 12 + grid, -1);
    if (arrows & SharpRight) turn(to, 12 + grid, 1);
    if (arrows & UTurn) {
        const double up = to - 1, down = from + 3;
        lines.moveTo(up, 16);
        lines.lineTo(up, 4);
        lines.cubicTo(up, 0, down, 0, down, 4);
        lines.lineTo(down, 8);
        Head(heads, {down, 12}, 0, 1, head);
    }
    painter.strokePath(lines, QPen(colour, pen, Qt::SolidLine, Qt::FlatCap));
    painter.fillPath(heads, colour);
}

// The count of lanes that are too many to draw.
void DrawCount(QPainter& painter, const LaneSymbol& place, int count, const QColor& ink) {
    QFont font("Arial");
    font.setPixelSize(13);
    font.setBold(true);
    painter.setFont(font);
    painter.setPen(ink);
    painter.drawText(QRectF(place.left, 0, place.width, kLaneSymbolHeight), Qt::AlignCenter,
                     QString::number(count));
}

} // namespace

void DrawLaneArrows(QPainter& canvas, QPoint topRight, const MovementLanes& shown,
                    const QColor& ink) {
    const QColor faint = ink.lightness() < 128 ? QColor(130, 130, 130) : QColor(200, 200, 200);
    canvas.save();
    canvas.setRenderHint(QPainter::Antialiasing);
    canvas.translate(topRight);
    int right = 0;
    for (const int symbol :
         LaneSymbolsOf(shown.movement, shown.lanes, shown.sharedRight, shown.sharedLeft)) {
        const int width = kLaneSymbols[symbol].width;
        const LaneSymbol place{right - width, width};
        right -= width + 1;
        if (symbol >= std::ssize(kLooks)) {
            DrawCount(canvas, place, shown.lanes, ink);
            continue;
        }
        const auto [own, shared] = kLooks[symbol];
        DrawArrows(canvas, place, shared, own | shared, faint);
        DrawArrows(canvas, place, own, own | shared, ink);
    }
    canvas.restore();
}

#include "IconStrip.h"
#include "PonApproachIds.h"
#include <array>
#include <numbers>
#include <QPainterPath>

namespace {

constexpr double kRim = 9.5; // from the middle of an icon to where a leg begins

// Legs by compass position: clockwise from the south-east.
QPointF LegPoint(int approach, double distance) {
    // clockwise from east, y downward
    const double angle = (45 + 45 * ApproachCompassIndex(approach)) * std::numbers::pi / 180;
    return {std::cos(angle) * distance, std::sin(angle) * distance};
}

void ArrowHead(QPainter& painter, QPointF tip, QPointF from, double size) {
    const QLineF shaft(tip, from);
    for (const double turn : {-35.0, 35.0}) {
        QLineF barb = shaft;
        barb.setLength(size);
        barb.setAngle(shaft.angle() + turn);
        painter.drawLine(barb);
    }
}

void DrawTurn(QPainter& painter, int from, int to) {
    const int steps = ApproachStepsBetween(from, to);
    // a sharp turn needs longer legs to be read
    const double reach = steps == 1 || steps == 7 ? kRim * 1.35 : kRim;
    const QPointF entry = LegPoint(from, reach), exit = LegPoint(to, reach);
    if (from == to) { // round the middle and back beside the way in
        const QLineF in(entry, {0, 0});
        const QPointF side = QPointF(in.dy(), -in.dx()) / kRim * 3.5;
        QPainterPath way(entry - side);
        way.cubicTo(-entry * 0.5 - side, -entry * 0.5 + side, entry + side);
        painter.drawPath(way);
        ArrowHead(painter, entry + side, -entry * 0.2 + side, 5);
        return;
    }
    QPainterPath way(entry);
    way.lineTo(entry * 0.35);
    way.quadTo({0, 0}, exit * 0.35);
    way.lineTo(exit);
    painter.translate((entry + exit) * -0.4); // a turn fills one half only: to the middle with it
    painter.drawPath(way);
    ArrowHead(painter, exit, {0, 0}, 5.5);
}

void DrawLinkFlow(QPainter& painter, int approach, int what) {
    const QPointF start = LegPoint(approach, kRim), end = -start;
    const QPointF side = QPointF(start.y(), -start.x()) * 0.75;
    painter.drawLine(start, end);
    if (what == 110 || what == 120) ArrowHead(painter, end, start, 5.5);
    if (what == 120) painter.drawEllipse(start, 1.8, 1.8);
    if (what == 130) {
        painter.drawLine(side, {0, 0});
        ArrowHead(painter, {0, 0}, side, 4.5);
    }
    if (what == 140) {
        painter.drawLine({0, 0}, side);
        ArrowHead(painter, side, {0, 0}, 4.5);
    }
}

void DrawPedestrian(QPainter& painter) {
    painter.drawEllipse(QPointF(0, -8), 1.7, 1.7);
    painter.drawPolyline(QPolygonF{QPointF(-4, 9), QPointF(0, 2), QPointF(0, -4), QPointF(5, 0)});
    painter.drawPolyline(QPolygonF{QPointF(0, 2), QPointF(4, 9)});
    painter.drawLine(QPointF(0, -4), QPointF(-4, 0));
}

void DrawIcon(QPainter& painter, int icon) {
    // Steps clockwise from the way in to the way out, by the tens of the number.
    constexpr std::array<int, 11> kSteps = {4, 5, 6, 7, 3, 2, 1, 0, 7, 6, 5};
    const int approach = icon % 10, what = icon - approach;
    if (icon == 5) return DrawPedestrian(painter);
    if (icon == 15) return painter.drawRect(QRectF(-6, -6, 12, 12));
    if (icon == 35) return painter.drawEllipse(QPointF(0, 0), 7, 7);
    if (icon < 1 || approach == 0 || approach == kPedApproach) return;
    if (what >= 110)
        DrawLinkFlow(painter, approach, what);
    else
        DrawTurn(painter, approach,
                 RotateApproach(approach, kSteps[static_cast<std::size_t>(what / 10)]));
}

} // namespace

void DrawStripIcon(QPainter& canvas, const QRect& place, int icon, bool centre,
                   QPainter::CompositionMode mode, const QColor& ink) {
    canvas.save();
    // a printer knows only its own
    if (mode != canvas.compositionMode()) canvas.setCompositionMode(mode);
    canvas.setRenderHint(QPainter::Antialiasing);
    canvas.translate(place.left() + (centre ? place.width() : kStripIconSize) / 2,
                     place.top() + kStripIconSize / 2);
    canvas.setPen(QPen(ink, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    canvas.setBrush(Qt::NoBrush);
    DrawIcon(canvas, icon);
    canvas.restore();
}

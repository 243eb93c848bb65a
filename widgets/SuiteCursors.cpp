#include "SuiteCursors.h"
#include <QPainter>
#include <QPainterPath>
#include <QPixmap>

namespace {

constexpr int kSize = 32;

void Arrow(QPainterPath& path, QPointF from, QPointF to) {
    const QPointF along = (to - from) / std::hypot(to.x() - from.x(), to.y() - from.y()) * 4;
    const QPointF across(-along.y(), along.x());
    path.moveTo(from);
    path.lineTo(to);
    path.moveTo(to - along + across);
    path.lineTo(to);
    path.lineTo(to - along - across);
}

void Cross(QPainterPath& path) {
    path.moveTo(15.5, 7);
    path.lineTo(15.5, 24);
    path.moveTo(7, 15.5);
    path.lineTo(24, 15.5);
}

QPainterPath Shape(int number) {
    QPainterPath path;
    switch (number) {
    case crSplit:
        path.moveTo(15.5, 6);
        path.lineTo(15.5, 25);
        Arrow(path, {12, 15.5}, {4, 15.5});
        Arrow(path, {19, 15.5}, {27, 15.5});
        break;
    case crOffset:
        Arrow(path, {15.5, 15.5}, {4, 15.5});
        Arrow(path, {15.5, 15.5}, {27, 15.5});
        break;
    case crVertical:
        Arrow(path, {15.5, 15.5}, {15.5, 4});
        Arrow(path, {15.5, 15.5}, {15.5, 27});
        break;
    case crSwap:
        Arrow(path, {6, 12}, {25, 12});
        Arrow(path, {25, 20}, {6, 20});
        break;
    case crLocation:
        path.moveTo(15.5, 28);
        path.cubicTo(14, 21, 7, 19, 7, 12);
        path.cubicTo(7, 1, 24, 1, 24, 12);
        path.cubicTo(24, 19, 17, 21, 15.5, 28);
        path.addEllipse(QPointF(15.5, 12), 3, 3);
        break;
    case crDrawLink:
        Cross(path);
        path.moveTo(20, 28);
        path.lineTo(28, 20);
        break;
    case crPickNode:
        Cross(path);
        path.addEllipse(QPointF(24.5, 24.5), 3.5, 3.5);
        break;
    default: break;
    }
    return path;
}

} // namespace

QCursor SuiteCursor(int number) {
    const QPainterPath shape = Shape(number);
    if (shape.isEmpty()) return Qt::ArrowCursor;
    QPixmap picture(kSize, kSize);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const auto& [colour, width] :
         {std::pair{Qt::white, 4.5}, {Qt::black, 1.6}}) // seen on any ground
        painter.strokePath(shape, QPen(colour, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.end();
    return QCursor(picture, 15, number == crLocation ? 28 : 15);
}

#include "CommonExceptionsUnit.h"
#include "OverlayColours.h"
#include "PonMapPanelUnit.h"
#include <QApplication>
#include <QCursor>
#include <QMouseEvent>
#include <QPixmap>
#include <utility>

namespace {

// A fine cross with an open middle, and beside it what the click does: a plus, or four arrow heads.
QCursor DrawnCursor(bool adds) {
    constexpr int size = 32, hot = 11;
    QPixmap picture(size, size);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    const auto draw = [&](const QPen& pen) {
        painter.setPen(pen);
        for (const auto& [from, to] : {std::pair(0, 8), std::pair(14, 22)}) {
            painter.drawLine(from, hot, to, hot);
            painter.drawLine(hot, from, hot, to);
        }
        if (adds) {
            painter.drawLine(20, 25, 28, 25);
            painter.drawLine(24, 21, 24, 29);
        } else {
            for (const int side : {-1, 1}) {
                painter.drawPolyline(
                    QPolygon({{24 + side * 3, 23}, {24 + side * 5, 25}, {24 + side * 3, 27}}));
                painter.drawPolyline(
                    QPolygon({{22, 25 + side * 3}, {24, 25 + side * 5}, {26, 25 + side * 3}}));
            }
        }
    };
    draw(QPen(Qt::white, 3));
    draw(QPen(QColor(0x20, 0x28, 0x30), 1));
    painter.end();
    return QCursor(picture, hot, hot);
}

QCursor CursorFor(MapPointer pointer) {
    using enum MapPointer;
    switch (pointer) {
    case Add: {
        static const QCursor add = DrawnCursor(true);
        return add;
    }
    case Move: {
        static const QCursor move = DrawnCursor(false);
        return move;
    }
    case Cross: return Qt::CrossCursor;
    case Hand: return Qt::OpenHandCursor;
    case Drag: return Qt::ClosedHandCursor;
    case AllWays: return Qt::SizeAllCursor;
    case UpArrow: return Qt::UpArrowCursor;
    case Arrow: break;
    }
    return Qt::ArrowCursor;
}

} // namespace

void TMapPanel6::AddModes(const MapModes& added) {
    for (const MapMode& mode : added) modes[mode.mode] = mode;
}

void TMapPanel6::SetLineStat(eLineStat mode, const PointInfo& at) {
    ToggleHighlight();
    const eLineStat former = std::exchange(FLinestat, mode);
    std::string text;
    if (mode != lsReady && mode != lsHotSpot && mode != lsMoveDiagram && OnCheckHotSpot) {
        eLineStat ignored = mode;
        OnCheckHotSpot(at, ignored, true, text);
        text.clear();
    }
    const MapMode& entered = modes[mode];
    entered.tool->Begin(at);
    ToggleHighlight();
    if (entered.prompt)
        text = entered.prompt;
    else if (OnCheckHotSpot)
        OnCheckHotSpot(at, FLinestat, false, text);
    setCursor(CursorFor(Mode().pointer));
    if (OnSetStatus) OnSetStatus(FLinestat, text, 0, former != lsReady || FLinestat != lsReady);
}

// ---- what follows the mouse ----

void TMapPanel6::ToggleHighlight() {
    if (!Mode().tool->Draws() || mMapPanelScale <= 0) return;
    Mode().tool->Draw(MapCanvas(*this).world);
    FinishDraw();
}

void TMapPanel6::PaintHighlights(const WorldInfo& world) const {
    Mode().tool->Draw(world);
}

void TMapPanel6::DrawLineXOR2(const WorldInfo& world, const LineInfo& line, int width) const {
    PaintDevice& device = *world.mWorldOutputHandle;
    const PaintPen former = device.Pen();
    const double pixels = double(width) * world.mWorldToOutputMul / world.mWorldToOutputDiv * 0.875;
    device.SetPen({kOverlay, std::max(Round(pixels), 1), PenStyle::Solid, RasterOp::Xor});
    DrawWorldLine(world, line);
    device.SetPen(former);
}

void TMapPanel6::FollowMouse(const PointInfo& point, Shift shift) {
    ToggleHighlight();
    Mode().tool->Follow(point, shift);
    ToggleHighlight();
}

// ---- the mouse ----

MapClick TMapPanel6::ClickOf(const QMouseEvent& event) const {
    const QPoint pixel = event.position().toPoint();
    return {DPToLogPt(pixel), pixel, event.button(), event.modifiers(),
            (pixel - pressedAt).manhattanLength() >= QApplication::startDragDistance()};
}

void TMapPanel6::mousePressEvent(QMouseEvent* event) {
    Guarded([&] {
        pressedAt = event->position().toPoint();
        const MapClick click = ClickOf(*event);
        if (click.button == Qt::MiddleButton) return SetLineStat(lsPanDrag, click.point);
        if (Mode().tool->Draws()) FollowMouse(click.point, click.shift);
        Mode().tool->Press(click);
    });
}

void TMapPanel6::mouseMoveEvent(QMouseEvent* event) {
    if (mMapPanelScale <= 0) return;
    Guarded([&] {
        const PointInfo point = DPToLogPt(event->position().toPoint());
        if (Mode().lasts == Lasts::WhileHeld && event->buttons() == Qt::NoButton)
            SetLineStat(lsReady, point);
        FollowMouse(point, event->modifiers());
        if (OnShowCoords) OnShowCoords(point);
    });
}

void TMapPanel6::mouseReleaseEvent(QMouseEvent* event) {
    Guarded([&] {
        const MapClick click = ClickOf(*event);
        if (Mode().tool->Draws()) FollowMouse(click.point, click.shift);
        Mode().tool->Finish(click);
    });
}

void TMapPanel6::mouseDoubleClickEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return mousePressEvent(event);
    if (OnDblClick) Guarded(OnDblClick);
}

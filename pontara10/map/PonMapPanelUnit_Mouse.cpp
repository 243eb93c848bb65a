#include "CommonExceptionsUnit.h"
#include "PonMapPanelUnit.h"
#include <QApplication>
#include <QCursor>
#include <QMouseEvent>
#include <QPixmap>
#include <utility>

namespace {

enum Pointer : uint8_t { Arrow, Add, Move, Cross, Hand, Drag, AllWays, UpArrow };

// What moves with the mouse: the owner's highlight of it, or the panel's own box.
enum Follows : uint8_t { Nothing, Highlight, Box };

constexpr bool LastsWhileButtonIsHeld(eLineStat mode) {
    return mode == lsRubberBand || mode == lsRubberBand2 || mode == lsMoveDiagram ||
           mode == lsMovingDiagram || mode == lsPanDrag;
}

struct Mode {
    Pointer pointer;
    Follows follows;
    bool startsLine; // a line begins at the point where the mode is entered
    const char* prompt;
};

constexpr Mode kModes[] = {
    {Arrow, Nothing, false, nullptr},
    {Move, Nothing, false, "Select Intersection To Move."},
    {Move, Highlight, true, "Select New Location for intersection."},
    {Add, Nothing, false, "Select Location for new intersection."},
    {Add, Nothing, false, "Select Location to start links."},
    {Add, Highlight, true, ""},
    {Move, Nothing, false, "Select base point for translation."},
    {Add, Nothing, false, "Select Location to start links."},
    {Move, Nothing, false, "Select Intersection To Move."},
    {Cross, Nothing, false, "Select Upper Left Corner of Rectangle to View."},
    {Cross, Box, true, "Select Lower Right Corner of Rectangle to View."},
    {Cross, Box, true, "Drag mouse to select multiple intersections."},
    {Cross, Box, true, "Drag mouse to select multiple intersections."},
    {Hand, Nothing, false, nullptr},
    {Drag, Nothing, true, "Drag mouse to move or release to edit."},
    {Drag, Highlight, false, "Drag diagram to new location."},
    {Cross, Nothing, false, "Select point to center on.."},
    {AllWays, Highlight, false, "Move point to change link curvature"},
    {AllWays, Highlight, false, "Move point to change link curvature"},
    {AllWays, Nothing, false, nullptr},
    {Hand, Nothing, false, "Click to start dragging map."},
    {Hand, Nothing, true, "Drag mouse to move map."},
    {UpArrow, Highlight, true, "Select New Location for Street Name."},
    {UpArrow, Highlight, true, "Select New Location for Volume Diagram."},
    {Cross, Nothing, false, "Select Upper Left Corner of Development Area."},
    {Cross, Box, true, "Select Lower Right Corner of Development Area."},
};
static_assert(std::size(kModes) == lsDevBox2 + 1);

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

QCursor CursorFor(Pointer pointer) {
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

void TMapPanel6::ShowCursor() {
    setCursor(FLinestat == lsPanDrag ? QCursor(Qt::ClosedHandCursor)
                                     : CursorFor(kModes[FLinestat].pointer));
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
    const Mode& entered = kModes[mode];
    if (entered.startsLine) {
        CopyPointXY(mAddLineInfo.p1, at);
        CopyPointXY(mAddLineInfo.p2, at);
    } else if (entered.follows == Highlight) {
        CopyPointXY(mAddLineInfo.p2, at);
    }
    ToggleHighlight();
    if (mode == lsAddLink2) ReportLine();
    if (entered.prompt)
        text = entered.prompt;
    else if (OnCheckHotSpot)
        OnCheckHotSpot(at, FLinestat, false, text);
    ShowCursor();
    if (OnSetStatus) OnSetStatus(FLinestat, text, 0, former != lsReady || FLinestat != lsReady);
}

// ---- what follows the mouse ----

void TMapPanel6::DrawModeHighlight(const WorldInfo& world) {
    switch (kModes[FLinestat].follows) {
    case Highlight:
        if (OnXORHighLights) OnXORHighLights(world, FLinestat, mAddLineInfo);
        break;
    case Box: DrawZoomBox(world); break;
    case Nothing: break;
    }
}

void TMapPanel6::ToggleHighlight() {
    if (kModes[FLinestat].follows == Nothing || mMapPanelScale <= 0) return;
    MapCanvas canvas(*this);
    DrawModeHighlight(canvas.world);
    FinishDraw();
}

void TMapPanel6::PaintHighlights(const WorldInfo& world) {
    DrawModeHighlight(world);
}

void TMapPanel6::DrawZoomBox(const WorldInfo& world) const {
    const LineInfo& box = mAddLineInfo;
    const PointInfo corners[] = {
        {box.x1, box.y1}, {box.x2, box.y1}, {box.x2, box.y2}, {box.x1, box.y2}, {box.x1, box.y1}};
    LineInfo side;
    for (int i = 0; i < 4; ++i) {
        side.p1 = corners[i];
        side.p2 = corners[i + 1];
        DrawLineXOR2(world, side, 1);
    }
}

void TMapPanel6::DrawLineXOR2(const WorldInfo& world, const LineInfo& line, int width) const {
    PaintDevice& device = *world.mWorldOutputHandle;
    const PaintPen former = device.Pen();
    const double pixels = double(width) * world.mWorldToOutputMul / world.mWorldToOutputDiv * 0.875;
    device.SetPen({0, std::max(Round(pixels), 1), PenStyle::Solid, RasterOp::Invert});
    DrawWorldLine(world, line);
    device.SetPen(former);
}

// With Shift a new street runs along an axis or at 45 degrees, whichever is nearer.
void TMapPanel6::AdjustPoint() {
    if (!shiftDown) return;
    LineInfo& line = mAddLineInfo;
    CalcLineInfo(line);
    const int ax = std::abs(line.delX), ay = std::abs(line.delY);
    if (ax > 2 * int64_t{ay})
        line.y2 = line.y1;
    else if (ax > ay)
        line.x2 = line.x1 + (line.delX > 0 ? ay : -ay);
    else if (2 * int64_t{ax} > ay)
        line.y2 = line.y1 + (line.delY > 0 ? ax : -ax);
    else
        line.x2 = line.x1;
}

void TMapPanel6::FollowMouse(const PointInfo& point) {
    ToggleHighlight();
    CopyPointXY(mAddLineInfo.p2, point);
    if (FLinestat == lsAddLink2) AdjustPoint();
    ToggleHighlight();
}

void TMapPanel6::ReportLine() const {
    if (!OnLineStatus) return;
    WorldInfo world;
    SetWorldInfoToScreen(world);
    OnLineStatus(world, FLinestat, mAddLineInfo);
}

// ---- the mouse ----

void TMapPanel6::mousePressEvent(QMouseEvent* event) {
    Guarded([&] {
        const QPoint pixel = event->position().toPoint();
        PointInfo point = DPToLogPt(pixel);
        pressedAt = pixel;
        shiftDown = event->modifiers().testFlag(Qt::ShiftModifier);
        if (event->button() == Qt::MiddleButton) return SetLineStat(lsPanDrag, point);
        if (kModes[FLinestat].follows != Nothing) FollowMouse(point);
        if (FLinestat == lsAddLink2) CopyPointXY(point, mAddLineInfo.p2);
        switch (FLinestat) {
        case lsZoomBox1: return SetLineStat(lsZoomBox2, point);
        case lsZoomBox2: {
            const LineInfo box = mAddLineInfo;
            SetLineStat(lsReady, point);
            return DoZoomWindow(box);
        }
        case lsGunshot: SetLineStat(lsReady, point); return ZoomCenter(point);
        case lsPan: return SetLineStat(lsPanDrag, point);
        case lsDevBox1:
            SetLineStat(lsDevBox2, point);
            ptDev1 = point;
            return;
        case lsDevBox2:
            SetLineStat(lsReady, point);
            ptDev2 = point;
            return;
        default: break;
        }
        if (OnMouseDown) OnMouseDown(FLinestat, event->button(), event->modifiers(), point, pixel);
    });
}

void TMapPanel6::mouseMoveEvent(QMouseEvent* event) {
    if (mMapPanelScale <= 0) return;
    Guarded([&] {
        const PointInfo point = DPToLogPt(event->position().toPoint());
        shiftDown = event->modifiers().testFlag(Qt::ShiftModifier);
        // A window that opened in the middle of a drag got the release.
        if (LastsWhileButtonIsHeld(FLinestat) && event->buttons() == Qt::NoButton)
            SetLineStat(lsReady, point);
        if (kModes[FLinestat].follows != Nothing) {
            FollowMouse(point);
            if (FLinestat == lsAddLink2) ReportLine();
        } else if (FLinestat == lsMoveDiagram) {
            CopyPointXY(mAddLineInfo.p2, point);
            const auto moved = [this](int from, int to) {
                return std::abs(MulDiv(to - from, 4, mMapPanelScale)) > 2;
            };
            if (moved(mAddLineInfo.x1, mAddLineInfo.x2) || moved(mAddLineInfo.y1, mAddLineInfo.y2))
                SetLineStat(lsMovingDiagram, point);
        } else if (FLinestat == lsPanDrag) {
            SetScrollAbs(mAddLineInfo.x1 - point.x, mAddLineInfo.y1 - point.y);
        } else if (FLinestat == lsReady || FLinestat == lsHotSpot || FLinestat == lsCurvePoint) {
            SetLineStat(lsReady, point);
        }
        if (OnShowCoords) OnShowCoords(point);
    });
}

void TMapPanel6::mouseReleaseEvent(QMouseEvent* event) {
    Guarded([&] {
        const QPoint pixel = event->position().toPoint();
        const PointInfo point = DPToLogPt(pixel);
        if (kModes[FLinestat].follows != Nothing) FollowMouse(point);
        const LineInfo line = mAddLineInfo;
        switch (FLinestat) {
        case lsRubberBand:
        case lsRubberBand2:
            SetLineStat(lsReady, point);
            if (OnRubber) OnRubber(line, event->modifiers());
            break;
        case lsMoveDiagram:
            if (HotClick) HotClick();
            SetLineStat(lsReady, point);
            break;
        case lsMovingDiagram:
            if (OnMove) OnMove(line, event->modifiers());
            SetLineStat(lsReady, point);
            break;
        case lsSetCurve1:
        case lsSetCurve2: // whoever drags the handle drops it here; after a click it follows the
                          // mouse to the next one
            if (OnMouseDown &&
                (pixel - pressedAt).manhattanLength() >= QApplication::startDragDistance())
                OnMouseDown(FLinestat, event->button(), event->modifiers(), point, pixel);
            break;
        case lsPanDrag:
            SetLineStat(event->button() == Qt::LeftButton ? lsPan : lsReady, point);
            break;
        default: break;
        }
    });
}

void TMapPanel6::mouseDoubleClickEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return mousePressEvent(event);
    if (OnDblClick) Guarded(OnDblClick);
}

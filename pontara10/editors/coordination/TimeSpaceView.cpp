#include "TimeSpaceView.h"
#include "CommonExceptionsUnit.h"
#include "PonMainWindow.h"
#include "PonNodeSUnit.h"
#include "SuiteCursors.h"
#include <QMouseEvent>

namespace {

bool IsSwapMode(const QInputEvent& event) {
    return event.modifiers().testFlag(Qt::ControlModifier);
}

int ApproachAt(const TTSRowInfo& row, NamePick::Part part) { // 0: the node itself
    if (part == NamePick::Node) return 0;
    return part == NamePick::UpLink ? row.mUpApproachId : row.mDownApproachId;
}

} // namespace

TimeSpaceView::TimeSpaceView(IMainWindow& mainWindow, const TimeSpaceRows& shown)
    : main(mainWindow), rows(shown) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
}

void TimeSpaceView::paintEvent(QPaintEvent* event) {
    QPainter canvas(this);
    Guarded([&] {
        for (const QRect& part : event->region()) {
            canvas.setClipRect(part);
            TimeSpacePainter(canvas, rows, size(), vertScroll, TimeSpacePainter::Medium::Screen)
                .Draw(picked);
        }
    });
}

// ---- scrolling ----

void TimeSpaceView::ScrollBy(int pixels) {
    const int MaxVertScroll = std::max(rows.DiagramHeight() - Layout().diagram.height(), 0);
    const int before = std::exchange(vertScroll, std::clamp(vertScroll + pixels, 0, MaxVertScroll));
    if (vertScroll != before) update();
}

int TimeSpaceView::PageScrollStep() const {
    return std::max(Layout().diagram.height() - rows.ppi, rows.ppi);
}

void TimeSpaceView::resizeEvent(QResizeEvent*) {
    ScrollBy(0);
}

void TimeSpaceView::wheelEvent(QWheelEvent* event) {
    constexpr int kNotch = 120; // scrolls an inch; a touch pad sends parts of it
    ScrollBy(-event->angleDelta().y() * rows.ppi / kNotch);
    event->accept();
}

// ---- what lies under the mouse ----

TimeSpaceView::Target TimeSpaceView::TargetAt(QPoint point, bool swapMode) const {
    if (!Layout().diagram.contains(point)) return {};
    const std::optional<size_t> index = rows.RowAt(DiagramY(point));
    if (!index) return {Target::Scroll};
    const TTSRowInfo& row = rows.mTSRowInfoArray[*index];
    TSSignal* signal = rows.SignalOf(row);
    if (!signal) return {};
    if (const int phase = swapMode ? FindSwapPhase(*signal, row, TimeAt(point)) : 0; phase > 0)
        return {Target::Swap, signal, phase};
    if (const int phase =
            rows.net.TSPercent == tsMax ? FindSplitPhase(*signal, row, TimeAt(point)) : 0;
        phase > 0)
        return {Target::Split, signal, phase};
    return {signal->SPlan()->TimePlanControlTypeIsActuated() ? Target::Nothing : Target::Offset,
            signal};
}

std::optional<NamePick> TimeSpaceView::PickAt(QPoint point) const {
    constexpr int kSchematicWidth = 36, kNodeReach = 11;
    const QRect names = Layout().names;
    if (!names.contains(point) || point.x() <= names.right() - kSchematicWidth) return std::nullopt;
    std::optional<NamePick> link;
    for (size_t i = 0; i < rows.mTSRowInfoArray.size(); ++i) {
        const TTSRowInfo& row = rows.mTSRowInfoArray[i];
        const int below = DiagramY(point) - (row.mRowY + TimeSpaceRows::kBandHeight / 2);
        if (std::abs(below) <= kNodeReach) return NamePick{i, NamePick::Node};
        if (!link && below >= -row.mUpLinkPixels && below <= row.mDownLinkPixels)
            link = {i, below < 0 ? NamePick::UpLink : NamePick::DownLink};
    }
    return link;
}

void TimeSpaceView::ShowCursorAt(QPoint point, bool swapMode) {
    constexpr int kCursors[] = {0, crVertical, crSwap, crSplit, crOffset}; // by action
    if (!drag.Active()) setCursor(SuiteCursor(kCursors[TargetAt(point, swapMode).action]));
}

void TimeSpaceView::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Control)
        Guarded([this] { ShowCursorAt(mapFromGlobal(QCursor::pos()), true); });
    QWidget::keyPressEvent(event);
}

void TimeSpaceView::keyReleaseEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Control)
        Guarded([this] { ShowCursorAt(mapFromGlobal(QCursor::pos()), false); });
    QWidget::keyReleaseEvent(event);
}

// ---- pressing, dragging, releasing ----

void TimeSpaceView::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    Guarded([&] {
        drag.End(); // one whose release never came
        picked = PickAt(event->pos());
        if (picked)
            update(Layout().names);
        else
            PressDiagram(event->pos(), IsSwapMode(*event));
    });
}

void TimeSpaceView::PressDiagram(QPoint point, bool swapMode) {
    const Target target = TargetAt(point, swapMode);
    if (target.action == Target::Scroll) grabbedY = DiagramY(point);
    if (!target.signal) return;
    TSTimePlan& plan = *target.signal->SPlan();
    if (plan.mTimePlanIsLocked)
        return main.DoSetStatus("Timings locked, value can't be changed", clRed);
    dragged = &plan;
    if (target.action == Target::Swap) SwapLeadLag(plan, target.phase);
    if (target.action == Target::Offset) drag.BeginOffset(plan, TimeAt(point));
    if (target.action == Target::Split)
        drag.BeginSplit(plan, target.phase, TimeAt(point), PlanDrag::Axis::CycleClock);
}

// Green bands follow at once. Vehicles and delays need the recalculation that ends the drag.
void TimeSpaceView::DragTo(QPoint point) {
    constexpr int kOffsetTextBottom = 36; // below the band's top
    if (!drag.MoveTo(TimeAt(point))) return;
    const TimeSpaceLayout layout = Layout();
    const bool ofBands = sTSSetOpts::FromBits(rows.net.TSShowOptions).Has(ShowBand);
    if (ofBands) return update(layout.names | layout.diagram);
    for (const TTSRowInfo& row : rows.mTSRowInfoArray) {
        if (const TSSignal* signal = rows.SignalOf(row); !signal || signal->Plan() != dragged)
            continue;
        const int top = layout.diagram.top() + row.mRowY - vertScroll;
        update(layout.diagram.left(), top, layout.diagram.width(), TimeSpaceRows::kBandHeight);
        update(0, top, layout.names.width(), kOffsetTextBottom);
    }
}

void TimeSpaceView::mouseMoveEvent(QMouseEvent* event) {
    Guarded([&] {
        if (!event->buttons().testFlag(Qt::LeftButton)) grabbedY.reset();
        if (drag.Active())
            DragTo(event->pos());
        else if (grabbedY)
            ScrollBy(*grabbedY - DiagramY(event->pos()));
        else
            ShowCursorAt(event->pos(), IsSwapMode(*event));
    });
}

void TimeSpaceView::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    Guarded([&] {
        grabbedY.reset();
        DragTo(event->pos());
        drag.End();
        ShowCursorAt(event->pos(), IsSwapMode(*event));
        const std::optional<NamePick> pick = std::exchange(picked, std::nullopt);
        if (!pick || pick->row >= rows.mTSRowInfoArray.size()) return;
        update();
        const TTSRowInfo& row = rows.mTSRowInfoArray[pick->row];
        OnPicked(row.mRowNodeId, ApproachAt(row, pick->part));
    });
}

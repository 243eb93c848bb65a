#include "SplitPicBox.h"
#include "CommonExceptionsUnit.h"
#include "PonMainWindow.h"
#include "PonTimePlansUnit.h"
#include "SuiteCursors.h"
#include <QApplication>
#include <QMouseEvent>

SplitPicBox::SplitPicBox(IMainWindow& main, QWidget* parent)
    : QWidget(parent), Main(main), splitpic(font()) {
    setObjectName("SplitPicBox");
    setMouseTracking(true);
    SetTimePlan(nullptr);
}

void SplitPicBox::SetTimePlan(TSTimePlan* plan) {
    splitpic.SetTimePlan(plan);
    setFixedHeight(splitpic.Height() + 2);
    setToolTip(plan ? "Drag the end of a phase to change its split.\nCtrl+click a phase to swap "
                      "leading and lagging."
                    : "");
    update();
}

void SplitPicBox::paintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.fillRect(rect(), Qt::black);
    canvas.translate(0, 1);
    splitpic.PaintSplitPic(canvas, width());
}

void SplitPicBox::mousePressEvent(QMouseEvent* event) {
    bSwap = event->modifiers().testFlag(Qt::ControlModifier);
    Guarded([&] { MouseDown(event->button(), InPicture(event->position())); });
}

void SplitPicBox::mouseMoveEvent(QMouseEvent* event) {
    bSwap = event->modifiers().testFlag(Qt::ControlModifier);
    Guarded([&] {
        if (!event->buttons().testFlag(Qt::LeftButton)) drag.End(); // the release went astray
        MouseMove(InPicture(event->position()));
    });
}

void SplitPicBox::mouseReleaseEvent(QMouseEvent* event) {
    Guarded([&] {
        drag.MoveTo(splitpic.TimeAt(InPicture(event->position()).x(), width()));
        drag.End();
    });
}

void SplitPicBox::MouseDown(Qt::MouseButton button, QPoint at) {
    constexpr int32_t kDarkRed = 0x0014B2;
    if (drag.Active()) return;
    Main.DoFrameSaveData(); // what is being typed comes first, and may give the node another plan
    TSTimePlan* plan = splitpic.Plan();
    if (!plan) return;
    if (plan->mTimePlanIsLocked)
        return Main.DoSetStatus("Timings locked, timings can't be changed", kDarkRed);
    if (button != Qt::LeftButton) return;
    if (bSwap && SwapLeadLag(*plan, splitpic.PhaseAtPoint(at, width()))) return;
    if (const int node = splitpic.NodeAtPoint(at, width()))
        return Main.DoOpenPropertyForm(Main.DoGetCurFormType(), node, 0, true, fvFullScreen);
    if (const int phase = splitpic.PhaseEndingAt(at, width())) {
        drag.BeginSplit(*plan, phase, splitpic.TimeAt(at.x(), width()),
                        PlanDrag::Axis::FromFirstPhase);
        MouseMove(at);
    }
}

void SplitPicBox::MouseMove(QPoint at) {
    const TSTimePlan* plan = splitpic.Plan();
    if (drag.MoveTo(splitpic.TimeAt(at.x(), width()))) update();
    const int swapped = plan && bSwap ? splitpic.PhaseAtPoint(at, width()) : 0;
    if (drag.Active())
        setCursor(SuiteCursor(crSplit));
    else if (swapped > 0 && plan->SwappedPositionPhaseId(swapped) > 0)
        setCursor(SuiteCursor(crSwap));
    else if (splitpic.NodeAtPoint(at, width()) > 0)
        setCursor(Qt::PointingHandCursor);
    else
        setCursor(SuiteCursor(splitpic.PhaseEndingAt(at, width()) > 0 ? crSplit : 0));
}

// While the mouse is here, its shape follows the Ctrl key, whichever control has the keyboard.

void SplitPicBox::enterEvent(QEnterEvent*) {
    qApp->installEventFilter(this);
}

void SplitPicBox::leaveEvent(QEvent*) {
    qApp->removeEventFilter(this);
}

bool SplitPicBox::eventFilter(QObject*, QEvent* event) {
    const bool key = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    if (key && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Control)
        SwapDown(event->type() == QEvent::KeyPress);
    return false;
}

void SplitPicBox::SwapDown(bool down) {
    if (std::exchange(bSwap, down) != down && !drag.Active())
        MouseMove(InPicture(mapFromGlobal(QCursor::pos())));
}

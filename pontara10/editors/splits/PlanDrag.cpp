#include "PlanDrag.h"
#include "CommonExceptionsUnit.h"
#include "PonTimePlansUnit.h"
#include <QApplication>
#include <QKeyEvent>
#include <QWidget>

PlanDrag::PlanDrag(QWidget& widget) : holder(widget) {}

PlanDrag::~PlanDrag() noexcept {
    if (trans) trans->cancel(); // its window is going: nothing there is to be refreshed
}

void PlanDrag::Begin(TSTimePlan& dragged, int phase, int time) {
    plan = std::static_pointer_cast<TSTimePlan>(dragged.shared_from_this());
    referenceP = phase;
    referenceoffset = time;
    if (!trans) trans.emplace(plan->GetTimePlanNet());
    qApp->installEventFilter(this);
}

void PlanDrag::BeginSplit(TSTimePlan& dragged, int phase, int time, Axis timeAxis) {
    axis = timeAxis;
    referenceSplit = dragged.GetPhaseObject(phase)->mExtendedSplit;
    Begin(dragged, phase, time);
}

void PlanDrag::BeginOffset(TSTimePlan& dragged, int time) {
    Begin(dragged, 0, time);
}

bool PlanDrag::MoveTo(int time) {
    if (trans && !trans->isOpen()) End(); // an error has closed it
    return trans && (referenceP > 0 ? MoveSplit(time) : MoveOffset(time));
}

bool PlanDrag::MoveSplit(int time) {
    const bool clock = axis == Axis::CycleClock;
    const int before = plan->GetPhaseObject(referenceP)->maxSplit;
    const int wanted = time - referenceoffset + referenceSplit;
    const TSTimePlan::SplitLimits limits = plan->GetMinMaxSplit(referenceP);
    int split = clock ? wanted / 10 * 10 : (wanted + 5) / 10 * 10;
    split = std::min(std::max(split, clock ? limits.minBarrier : limits.min), limits.max);
    // A click changes nothing, also where the split isn't one of whole seconds.
    if (wanted == referenceSplit || split == referenceSplit) return false;
    plan->SetSingleSplit(referenceP, split, !clock);
    referenceoffset += split - referenceSplit;
    referenceSplit = split;
    return plan->GetPhaseObject(referenceP)->maxSplit != before;
}

bool PlanDrag::MoveOffset(int time) {
    const int change = (time - referenceoffset) / 10 * 10;
    plan->IncreaseTimePlanOffset(change, false);
    referenceoffset += change;
    return change != 0;
}

void PlanDrag::End() {
    if (!trans) return;
    qApp->removeEventFilter(this);
    NetTrans ending = std::move(*trans); // the refresh finds no drag any more
    trans.reset();
    plan.reset();
    referenceP = 0;
    holder.unsetCursor();
    if (ending.isOpen()) ending.end(efForceOut);
}

bool PlanDrag::eventFilter(QObject* watched, QEvent* event) {
    bool ends = false, swallowed = false;
    switch (event->type()) {
    case QEvent::ShortcutOverride: event->accept(); return true;
    case QEvent::KeyPress:
        ends = static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape;
        swallowed = true;
        break;
    case QEvent::Hide:
    case QEvent::UngrabMouse: ends = watched == &holder; break;
    case QEvent::WindowDeactivate:
    case QEvent::Close: ends = watched == holder.window(); break;
    case QEvent::MouseButtonPress:
        ends = watched->isWidgetType() && watched != &holder;
        break; // the release went astray
    default: break;
    }
    if (ends) Guarded([this] { End(); });
    return swallowed;
}

bool HasLeadLagPartner(const TCTimePlan& plan, int phase) {
    const int partner = phase > 0 ? plan.SwappedPositionPhaseId(phase) : 0;
    return partner > 0 && plan.GetCPhaseObject(partner);
}

bool SwapLeadLag(TSTimePlan& plan, int phase) {
    if (phase < 1 || !plan.GetPhaseObject(phase) || plan.SwappedPositionPhaseId(phase) <= 0)
        return false;
    plan.GetPhaseObject(phase)->SetPhaseData(!plan.GetLagging(phase), itLagging);
    return true;
}

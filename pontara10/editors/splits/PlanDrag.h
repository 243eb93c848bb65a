#pragma once
#include "PonNetworkUnit.h"
#include <optional>
#include <QObject>

class QWidget;
class TSTimePlan;

// The end of a split, or the offset of a plan, following the mouse in whole seconds. A drag is one
// transaction, so one step to undo and one recalculation, at its end. It ends by itself at Escape,
// when its widget hides or loses the mouse, and when its window is left; until then no key reaches
// anything else. Times are tenths of a second on the caller's axis.
class PlanDrag : public QObject {
public:
    explicit PlanDrag(QWidget& holder); // the widget that has the mouse; it outlives the drag
    ~PlanDrag() noexcept override;

    enum class Axis {
        FromFirstPhase, // the split diagram: the nearest second, and the plan keeps its offset
        CycleClock,     // the time-space diagram: full seconds, and the barrier is the least
    };
    void BeginSplit(TSTimePlan& plan, int phase, int time, Axis axis);
    void BeginOffset(TSTimePlan& plan, int time);
    bool MoveTo(int time); // whether the plan has changed
    void End();            // keeps what was dragged; nothing without a drag

    bool Active() const { return trans.has_value(); }
    int Phase() const { return referenceP; } // 0 while an offset is dragged

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Begin(TSTimePlan& dragged, int phase, int time);
    bool MoveSplit(int time);
    bool MoveOffset(int time);

    QWidget& holder;
    std::shared_ptr<TSTimePlan> plan;
    std::optional<NetTrans> trans;
    Axis axis = Axis::FromFirstPhase;
    // the phase, the time under the mouse, the split there
    int referenceP = 0, referenceoffset = 0, referenceSplit = 0;
};

bool HasLeadLagPartner(const TCTimePlan& plan, int phase);
bool SwapLeadLag(TSTimePlan& plan, int phase); // false for a phase without partner

#include "SignalizedEngine.h"
#include <cmath>

namespace {

// The order in which a left turn's protected phase and the opposing one run, as the fraction of the
// case number.
enum class Order { None = 0, LeadLead = 1, LeadLag = 2, LagLead = 3, LagLag = 4 };

float Within(float time, float green) {
    return std::min(std::max(0.0f, time), green);
}

// When one timer's left turn may move against the opposing through movement, and for how long the
// opposing queue lets it.
class PermittedPeriod {
public:
    PermittedPeriod(SignalizedEngine& engine, const TimerMovements& movements)
        : e(engine), m(movements), o(e.OpposingMovements(m.timer, m.L)),
          queue(e.OpposingQueueClears(o.throughTimer)) {}

    float Unblocked() { // s
        switch (m.mode) {
        case LeftMode::ProtectedPermitted:
            if (m.lanesL > 0) SetProtectedPermitted(m.phase, OrderOf(m.phase), 1);
            break;
        case LeftMode::Permitted:
            if (m.vL > 0)
                SetPermitted();
            else
                green = 0;
            break;
        case LeftMode::Protected:
        case LeftMode::Split: green = 0; break;
        case LeftMode::None:
            if (m.shared == 0)
                green = 0;
            else if (m.shared > 0 && m.lanesL == 0)
                SetSharedProtectedPermitted();
            break;
        case LeftMode::Unknown: break;
        }
        return unblocked;
    }

private:
    float Duration(int timer) const { return e.TimerDuration[timer]; }
    float Green(int timer) const { return e.TimerDuration[timer] - e.TimerIntergreen[timer]; }

    bool OpposingLeads() const { return e.PhaseSequence[o.left] == Sequence::Lead; }
    bool OpposingLags() const {
        return e.PhaseSequence[o.left] == Sequence::Lag ||
               e.PhaseLeftMode[o.left] == LeftMode::Permitted ||
               e.PhaseLeftMode[o.through] == LeftMode::Permitted;
    }
    Order OrderOf(int phase) const {
        const bool leads = e.PhaseSequence[phase] == Sequence::Lead;
        if (!leads && e.PhaseSequence[phase] != Sequence::Lag) return Order::None;
        if (OpposingLeads()) return leads ? Order::LeadLead : Order::LagLead;
        if (OpposingLags()) return leads ? Order::LeadLag : Order::LagLag;
        return Order::None;
    }
    void SetCase(float whole, Order order) {
        e.caseNo[m.timer] = float(std::floor(double(whole)) + 0.1 * int(order));
    }
    void Set(float permittedGreen, float free) {
        green = std::max(ShortestGreen, permittedGreen);
        unblocked = Within(free, green);
    }

    void SetDallas();
    void SetPermitted();
    void SetProtectedPermitted(int phase, Order order, float wholeCase);
    void SetSharedProtectedPermitted();

    SignalizedEngine& e;
    const TimerMovements m;
    const OpposingTraffic o;
    const float queue; // s, from the start of the opposing green
    const int own = o.ownThroughTimer, opposing = o.throughTimer, opposingLeft = o.leftTimer;
    const float lost = e.IntStartUpLostTimeN[m.L], extension = e.IntEndUseN[m.L];
    float& green = e.TimerPermEffGreen[m.timer];
    float& startLoss = e.TimerPermL1_LT[m.timer];
    float& endGain = e.TimerPermEU_LT[m.timer];
    float unblocked = 0;
};

// In Dallas phasing the left turn runs with the opposing through movement, whatever the order.
void PermittedPeriod::SetDallas() {
    green = e.EffectiveGreenOf(opposing, lost, extension);
    unblocked = e.PermittedServiceTime(m.timer, opposing, opposing, extension);
}

void PermittedPeriod::SetPermitted() {
    startLoss = lost;
    endGain = extension;
    const bool lags = e.PhaseSequence[o.left] == Sequence::Lag;
    if (!OpposingLeads() && !lags) {
        green = e.EffectiveGreenOf(own, lost, extension);
        unblocked = e.PermittedServiceTime(m.timer, opposing, own, extension);
        return;
    }
    SetCase(e.caseNo[m.timer], lags ? Order::LagLag : Order::LagLead);
    if (e.PhaseDallasN[m.phase] == 1) return SetDallas();
    if (lags) {
        const float shorter = std::min(Green(own), Green(opposing));
        green = shorter - lost + extension;
        unblocked = Within(shorter - queue + extension, green);
    } else {
        Set(Green(opposing) - Duration(opposingLeft) - lost + extension,
            Green(opposing) - std::max(queue, Duration(opposingLeft)) + extension);
    }
}

void PermittedPeriod::SetProtectedPermitted(int phase, Order order, float wholeCase) {
    if (order == Order::None) return;
    SetCase(wholeCase, order);
    startLoss = order == Order::LagLead || order == Order::LagLag ? lost : 0;
    endGain = order == Order::LagLead ? 0 : extension;
    if (order == Order::LeadLead && Green(m.timer) < Duration(opposingLeft))
        startLoss = std::min(
            lost, std::max(0.0f, Duration(opposingLeft) - Green(m.timer) + lost - extension));
    if (order == Order::LagLag)
        endGain = std::min(extension, std::max(0.0f, Duration(opposing) - Green(own)));
    if (e.PhaseDallasN[phase] == 1) return SetDallas();

    switch (order) {
    case Order::LeadLead: {
        const float end = Duration(opposing) - e.TimerIntergreen[own] + extension;
        // than the opposing left turn
        const float longer = Duration(m.timer) - Duration(opposingLeft);
        if (longer > 0)
            Set(end - startLoss, end - queue);
        else
            Set(Green(own) - startLoss + extension, std::min(end - queue, end + longer));
        break;
    }
    case Order::LeadLag: {
        const float left = Green(own) - Duration(o.protectedTimer) + extension;
        Set(left, left - queue);
        break;
    }
    case Order::LagLead:
        Set(Green(opposing) - Duration(opposingLeft) - lost,
            Green(opposing) - std::max(queue, Duration(opposingLeft)));
        break;
    case Order::LagLag: {
        const float shorter = std::min(Green(own), Green(opposing));
        green = shorter - lost + endGain;
        unblocked = Within(shorter - queue + endGain, green);
        break;
    }
    case Order::None: break;
    }
}

// Two leading left turns cannot both hold a lane that through vehicles stand in.
void PermittedPeriod::SetSharedProtectedPermitted() {
    const int phase = e.TimerPhaseAssign[o.protectedTimer][0];
    Order order = OrderOf(phase);
    if (order == Order::LeadLead) order = OpposingLags() ? Order::LeadLag : Order::None;
    SetProtectedPermitted(phase, order, e.caseNo[m.timer]);
}

} // namespace

void SignalizedEngine::SetPermittedLeftPeriods() {
    float unblocked[9] = {};
    for (int timer = 1; timer <= 8; ++timer)
        if (const TimerMovements m = MovementsOf(timer); m.HasLanes())
            unblocked[timer] = PermittedPeriod(*this, m).Unblocked();
    const auto orNone = [](float time) { return time < 1e-20f ? 0 : time; };
    for (int timer = 1; timer <= 8; ++timer)
        TimerPermServeTime[timer] =
            (orNone(TimerPermServeTime[timer]) + orNone(unblocked[timer])) * 0.5f;
}

// How long the through vehicles in a shared lane move freely before the first left turn stops to
// wait for a gap.
void SignalizedEngine::SetTimeToFirstBlockage() {
    for (int timer = 1; timer <= 8; ++timer) {
        const TimerMovements m = MovementsOf(timer);
        if (!m.HasLanes()) continue;
        const bool sharedLane = m.lanesL == 0 && m.lanesT > 0;
        float& time = TimerTimeToFirstBlk[timer];
        switch (m.mode) {
        case LeftMode::ProtectedPermitted:
        case LeftMode::Protected:
        case LeftMode::Split: time = 0; break;
        case LeftMode::Permitted:
            if (sharedLane)
                time = TimeToFirstBlockageOf(m);
            else if (m.lanesL > 0 && (m.lanesT > 0 || m.lanesR > 0))
                time = 0;
            break;
        case LeftMode::None:
            if (m.shared == 0)
                time = 0;
            else if (m.shared > 0 && sharedLane)
                time = TimeToFirstBlockageOf(m);
            break;
        case LeftMode::Unknown: break;
        }
    }
}

float SignalizedEngine::TimeToFirstBlockageOf(const TimerMovements& m) const {
    // A queue that leaves at saturation brings no more left turns into a cycle than usual.
    const double leftsPerCycle = double(IntOriginalVolumeN[m.L] * CycleLength / 3600);
    if (leftsPerCycle <= 0) return std::max(0.0f, EffectiveGreen(m.timer, m.T));

    const double green = std::max(0.0f, TimerPermEffGreen[m.timer]),
                 share = TimerPortionLeftsInsideLane[m.timer];
    const double untilFirstLeft =
        share > 0.001 ? 2 * (1 - std::pow(1 - share, 0.5 * green)) * (1 - share) / share : green;
    const double startLoss = TimerPermL1_LT[m.timer];
    const bool singleLane = int64_t{m.lanesL} + m.lanesT + m.lanesR == 1;
    const double free = singleLane ? std::exp(-0.86 * std::pow(leftsPerCycle, 0.629))
                                   : std::exp(-0.882 * std::pow(leftsPerCycle, 0.717));
    const double blocked =
        std::max(0.0, free * (startLoss + green - TimerPermEU_LT[m.timer]) - startLoss);
    return float(std::min(untilFirstLeft, blocked));
}

#include "SignalizedEngine.h"
#include <cmath>

namespace {
// The order in which a left turn's protected phase and the opposing one run, as the fraction of the case number.
enum class Order { Unsequenced = 0, LeadLead = 1, LeadLag = 2, LagLead = 3, LagLag = 4 };

float Within(float time, float green) {
    return std::min(std::max(0.0f, time), green);
}
float Average(float old, float now) {
    return ((old < 1e-20f ? 0 : old) + (now < 1e-20f ? 0 : now)) * 0.5f;
}
} // namespace

// When the permitted period of every left turn starts and ends against the opposing through movement.
void SignalizedEngine::SetPermittedLeftPeriods() {
    float unblocked[9] = {}; // s, the part of the permitted green after the opposing queue

    for (int t = 1; t <= 8; ++t) {
        const TimerMovements m = MovementsOf(t);
        if (!m.HasLanes()) continue;
        const OpposingTraffic o = OpposingMovements(t, m.L);
        const float lost = IntStartUpLostTimeN[m.L], extension = IntEndUseN[m.L];
        const float queue = OpposingQueueClears(o.throughTimer);
        const auto D = [&](int timer) { return TimerDuration[timer]; };
        const auto I = [&](int timer) { return TimerIntergreen[timer]; };
        const auto G = [&](int timer) { return D(timer) - I(timer); };
        const int own = o.ownThroughTimer, opposing = o.throughTimer, opposingLeft = o.leftTimer;
        float &green = TimerPermEffGreen[t], &startLoss = TimerPermL1_LT[t], &endGain = TimerPermEU_LT[t];

        const bool opposingPermitted =
            PhaseLeftMode[o.left] == LeftMode::Permitted || PhaseLeftMode[o.through] == LeftMode::Permitted;
        const bool opposingLags = PhaseSequence[o.left] == Sequence::Lag || opposingPermitted;
        const bool opposingLeads = PhaseSequence[o.left] == Sequence::Lead;
        const auto orderOf = [&](int phase) {
            if (PhaseSequence[phase] == Sequence::Lead)
                return opposingLeads ? Order::LeadLead : opposingLags ? Order::LeadLag : Order::Unsequenced;
            if (PhaseSequence[phase] == Sequence::Lag)
                return opposingLeads ? Order::LagLead : opposingLags ? Order::LagLag : Order::Unsequenced;
            return Order::Unsequenced;
        };
        // In Dallas phasing the permitted left turn runs with the opposing through movement, whatever the order.
        const auto dallas = [&] {
            green = EffectiveGreenOf(opposing, lost, extension);
            unblocked[t] = PermittedServiceTime(t, opposing, opposing, extension);
        };

        const auto protectedPermitted = [&](int phase, Order order) {
            startLoss = order == Order::LagLead || order == Order::LagLag ? lost : 0;
            endGain = order == Order::LagLead ? 0 : extension;
            if (order == Order::LeadLead && G(t) < D(opposingLeft))
                startLoss = std::min(lost, std::max(0.0f, D(opposingLeft) - G(t) + lost - extension));
            if (order == Order::LagLag) endGain = std::min(extension, std::max(0.0f, D(opposing) - G(own)));
            if (PhaseDallasN[phase] == 1) return dallas();

            const float shorter = std::min(G(own), G(opposing));
            switch (order) {
            case Order::LeadLead: {
                const float free = D(opposing) - queue - I(own) + extension;
                if (D(t) > D(opposingLeft)) {
                    green = std::max(ShortestGreen, D(opposing) - I(own) - startLoss + extension);
                    unblocked[t] = Within(free, green);
                } else {
                    green = EffectiveGreenOf(own, startLoss, extension);
                    unblocked[t] = Within(std::min(free, D(t) + D(opposing) - D(opposingLeft) - I(own) + extension), green);
                }
                break;
            }
            case Order::LeadLag:
                green = std::max(ShortestGreen, G(own) - D(o.protectedTimer) + extension);
                unblocked[t] = Within(G(own) - D(o.protectedTimer) - queue + extension, green);
                break;
            case Order::LagLead:
                green = std::max(ShortestGreen, G(opposing) - D(opposingLeft) - lost);
                unblocked[t] = Within(G(opposing) - std::max(queue, D(opposingLeft)), green);
                break;
            case Order::LagLag:
                green = shorter - lost + endGain;
                unblocked[t] = Within(shorter - queue + endGain, green);
                break;
            case Order::Unsequenced: break;
            }
        };
        const auto setCase = [&](float whole, Order order) { caseNo[t] = float(std::floor(double(whole)) + 0.1 * int(order)); };

        switch (m.mode) {
        case LeftMode::ProtectedPermitted: {
            const Order order = orderOf(m.phase);
            if (m.lanesL < 1 || order == Order::Unsequenced) break;
            setCase(1, order);
            protectedPermitted(m.phase, order);
            break;
        }
        case LeftMode::Protected:
        case LeftMode::Split: green = 0; break;
        case LeftMode::Permitted: {
            if (m.vL <= 0) {
                green = 0;
                break;
            }
            startLoss = lost;
            endGain = extension;
            const float shorter = std::min(G(own), G(opposing));
            if (PhaseSequence[o.left] == Sequence::Lead) {
                setCase(caseNo[t], Order::LagLead);
                if (PhaseDallasN[m.phase] == 1) {
                    dallas();
                } else {
                    green = std::max(ShortestGreen, G(opposing) - D(opposingLeft) - lost + extension);
                    unblocked[t] = Within(G(opposing) - std::max(queue, D(opposingLeft)) + extension, green);
                }
            } else if (PhaseSequence[o.left] == Sequence::Lag) {
                setCase(caseNo[t], Order::LagLag);
                if (PhaseDallasN[m.phase] == 1) {
                    dallas();
                } else {
                    green = shorter - lost + extension;
                    unblocked[t] = Within(shorter - queue + extension, green);
                }
            } else {
                green = EffectiveGreenOf(own, lost, extension);
                unblocked[t] = PermittedServiceTime(t, opposing, own, extension);
            }
            break;
        }
        case LeftMode::None:
            if (m.shared == 0) {
                green = 0;
            } else if (m.shared > 0 && m.lanesL == 0) {
                const int phase = TimerPhaseAssign[o.protectedTimer][0];
                // Two leading left turns cannot both hold a lane that through vehicles stand in.
                const bool leads = PhaseSequence[phase] == Sequence::Lead;
                const Order order = leads ? (opposingLags ? Order::LeadLag : Order::Unsequenced) : orderOf(phase);
                if (order == Order::Unsequenced) break;
                setCase(caseNo[t], order);
                protectedPermitted(phase, order);
            }
            break;
        case LeftMode::Unknown: break;
        }
    }
    for (int t = 1; t <= 8; ++t) TimerPermServeTime[t] = Average(TimerPermServeTime[t], unblocked[t]);
}

// How long the through vehicles in a shared lane move freely before the first left turn stops to wait for a gap.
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
    const double leftsPerCycle = double(m.vL * CycleLength / 3600);
    if (leftsPerCycle <= 0) return std::max(0.0f, EffectiveGreen(m.timer, m.T));

    const double green = std::max(0.0f, TimerPermEffGreen[m.timer]), share = TimerPortionLeftsInsideLane[m.timer];
    const double untilFirstLeft = share > 0.001 ? 2 * (1 - std::pow(1 - share, 0.5 * green)) * (1 - share) / share : green;
    const double startLoss = TimerPermL1_LT[m.timer];
    const bool singleLane = int64_t{m.lanesL} + m.lanesT + m.lanesR == 1;
    const double free =
        singleLane ? std::exp(-0.86 * std::pow(leftsPerCycle, 0.629)) : std::exp(-0.882 * std::pow(leftsPerCycle, 0.717));
    const double blocked = std::max(0.0, free * (startLoss + green - TimerPermEU_LT[m.timer]) - startLoss);
    return float(std::min(untilFirstLeft, blocked));
}

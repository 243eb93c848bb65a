#include "SignalizedEngine.h"
#include <cmath>

namespace {

// Vehicles follow one another in bunches.
struct Bunching {
    float headway; // s
    double factor;
};
Bunching BunchingOn(int lanes) {
    if (lanes <= 0) return {0, 0};
    if (lanes == 1) return {1.5f, 0.6};
    return {0.5f, lanes == 2 ? 0.5 : 0.8};
}

// The second timer of the other ring's half of the barrier, by timer
constexpr int kPartner[9] = {0, 6, 6, 8, 8, 2, 2, 4, 4};

} // namespace

ArrivalHeadways SignalizedEngine::SetArrivalHeadways() const {
    ArrivalHeadways a;
    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot) {
            const float v = TimerGroupVolume[timer][slot];
            const int lanes = TimerGroupLanes[timer][slot];
            if (!(v > 0)) continue;
            const auto [bunched, bunching] = BunchingOn(lanes);
            const float free = 1 - v * bunched / 3600;
            a.phi[timer][slot] = float(std::exp(-bunching * bunched * v / 3600));
            a.lambda[timer][slot] = free > 0 ? a.phi[timer][slot] * v / 3600 / free : 99;
            a.delta[timer][slot] = bunched;
            a.flow[timer][slot] = v / 3600;
        }

    float demand[9] = {}; // veh/h that can call the timer's phase
    for (int timer = 1; timer <= 8; ++timer) {
        a.phi[timer][0] = 1;
        const auto fold = [&](int other) {
            for (int slot = 1; slot <= 3; ++slot) {
                if (!(TimerGroupVolume[other][slot] > 0)) continue;
                a.delta[timer][0] += a.lambda[other][slot] * a.delta[other][slot];
                a.phi[timer][0] *= a.phi[other][slot];
                a.lambda[timer][0] += a.lambda[other][slot];
                a.flow[timer][0] += a.flow[other][slot];
            }
        };
        fold(timer);
        const TimerMovements m = MovementsOf(timer);
        if (timer % 2 == 0 && PhaseGapOutN[m.phase] == 1) fold(timer > 4 ? timer - 4 : timer + 4);
        if (a.lambda[timer][0] > 0) a.delta[timer][0] /= a.lambda[timer][0];

        if (m.T > 0 && m.R > 0)
            demand[timer] = m.vT + m.vR + (m.L > 0 ? m.vL : 0);
        else if (m.L > 0 && m.T == 0 && m.R == 0)
            demand[timer] = m.vL;
    }
    for (int timer = 1; timer <= 8; ++timer) {
        // With dual entry a phase also runs for a call in the other ring's half of the barrier.
        const int partner = kPartner[timer];
        const bool dualEntry = PhaseDualEntryN[TimerPhaseAssign[timer][0]] == 1;
        a.callFlow[timer] =
            (demand[timer] + (dualEntry ? demand[partner - 1] + demand[partner] : 0)) / 3600;
    }
    return a;
}

// The longest gap between detector calls that still extends the phase, averaged over the timer's
// lane groups.
void SignalizedEngine::MaxAllowableHeadways(const float (&slotFlows)[9][4]) {
    float weighted[9] = {}, weight[9] = {};
    for (int timer = 1; timer <= 8; ++timer) {
        const TimerMovements m = MovementsOf(timer);
        TimerMaxAllowHdwy[timer] = 0;
        if (!m.HasLanes()) continue;
        const float hL = DetectorHeadway(m.phase, m.L), hT = DetectorHeadway(m.phase, m.T),
                    hR = DetectorHeadway(m.phase, m.R);
        const float PL = TimerPortionLeftsInsideLane[timer],
                    PR = TimerPortionRightsOutsideLane[timer];
        const float q1 = slotFlows[timer][1], q2 = slotFlows[timer][2], q3 = slotFlows[timer][3];

        // Turning vehicles follow one another more slowly.
        const auto limited = [](float seconds) { return std::min(30.0f, std::max(0.0f, seconds)); };
        const auto byEquivalent = [&](float equivalent) {
            return limited((equivalent - 1) * 3600 / SatFlowRate);
        };
        const bool permitted =
            m.mode == LeftMode::Permitted || (m.mode == LeftMode::None && m.shared >= 1);
        const float leftEquivalent =
            LeftTurnEquivalency / (m.mode == LeftMode::Split ? PedBikeFactor(m.L) : 1);
        const float permittedFlow = TimerPermSatFlow[timer];
        float slowerL = 0;
        if (!permitted)
            slowerL = byEquivalent(leftEquivalent);
        else if (permittedFlow > 0)
            slowerL = limited(3600 / permittedFlow - FollowUpLeftTurnGap_excl);
        const float slowerR = byEquivalent(RightTurnEquivalency / PedBikeFactor(m.R));
        const auto turning = [&](float slower, int detected) {
            return IntDetectorLengthN[detected] > 1 ? slower : 0;
        };

        const float own1 = q1 * (hL + turning(slowerL, m.L)),
                    own3 = q3 * (hR + turning(slowerR, m.R));
        const float shared1 = q1 * PL * (hT + turning(slowerL, m.T)) + (1 - PL) * q1 * hT;
        const float shared3 = q3 * PR * (hT + turning(slowerR, m.T)) + (1 - PR) * q3 * hT;
        float &W = weighted[timer], &Q = weight[timer];

        if (m.mode == LeftMode::ProtectedPermitted || m.mode == LeftMode::Protected) {
            Q = q1;
            W = own1;
        } else if (m.mode == LeftMode::None && m.shared == 0) {
            if (m.lanesR < 0) continue;
            Q = q2 + q3;
            W = q2 * hT + (m.lanesR > 0 ? own3 : shared3);
        } else if (permitted || m.mode == LeftMode::Split) {
            const bool ownBoth = m.lanesL > 0 && m.lanesR > 0 && m.mode != LeftMode::None;
            const bool leftFits = m.lanesL == 0 || (m.lanesL > 0 && m.mode != LeftMode::None);
            if (!ownBoth && !(leftFits && m.lanesR >= 0 && m.lanesT > 0)) continue;
            Q = q1 + q2 + q3;
            if (m.lanesL == 0 && m.lanesR == 0 && m.lanesT == 1 && m.vL > 0 && m.vR > 0) {
                Q = q1; // one lane for all
                W = shared1 + q1 * PR * turning(slowerR, m.T);
            } else {
                W = (m.lanesL > 0 ? own1 : shared1) + q2 * hT + (m.lanesR > 0 ? own3 : shared3);
            }
        }
        TimerMaxAllowHdwy[timer] = Ratio(W, Q);
    }
    for (const int timer : {2, 4, 6, 8}) {
        if (PhaseGapOutN[TimerPhaseAssign[timer][0]] != 1) continue;
        const int partner = timer > 4 ? timer - 4 : timer + 4;
        TimerMaxAllowHdwy[timer] = weight[timer] > 0 ? Ratio(weighted[timer] + weighted[partner],
                                                             weight[timer] + weight[partner])
                                                     : 0;
    }
}

void SignalizedEngine::SetPhaseDurations(const ArrivalHeadways& arrivals) {
    float estimate[9] = {};
    for (int timer = 1; timer <= 8; ++timer)
        estimate[timer] = EstimatePhaseDuration(timer, arrivals);

    // Phases that gap out together extend each other, but not beyond the concurrent phase's longest
    // green.
    for (const int timer : {2, 4, 6, 8}) {
        const int phase = TimerPhaseAssign[timer][0],
                  concurrent = timer > 4 ? timer - 4 : timer + 4;
        const float(&lambda)[4] = arrivals.lambda[timer];
        if (!(TimerMaxAllowHdwy[timer] > 0 && lambda[0] > 0) || PhaseGapOutN[phase] != 1 ||
            PhaseRecall2MaxN[phase] == 1)
            continue;
        const float over = estimate[timer - 1] + estimate[timer] - TimerIntergreen[timer] -
                           (TimerMaxGreen[concurrent] + estimate[concurrent - 1]);
        if (over <= 0) continue;
        const float extension = TimerGreenExtension[timer],
                    own = (lambda[1] + lambda[2] + lambda[3]) / lambda[0];
        TimerGreenExtension[timer] =
            over <= extension ? extension - over + own * over : own * extension;
        estimate[timer] = std::max(0.0f, estimate[timer] - extension + TimerGreenExtension[timer]);
    }

    // Both rings reach a barrier together: the second phase of a ring takes what the first leaves.
    const auto barrier = [&](int first) {
        return std::max(estimate[first] + estimate[first + 1],
                        estimate[first + 4] + estimate[first + 5]);
    };
    const float barriers[2] = {barrier(1), barrier(3)};
    for (int timer = 1; timer <= 8; ++timer) {
        const int phase = TimerPhaseAssign[timer][0];
        const bool first = phase == 1 || phase == 2 || phase == 5 || phase == 6;
        const float together = barriers[first ? 0 : 1];
        float fitted = 0;
        if (phase > 0) fitted = timer % 2 ? estimate[timer] : together - estimate[timer - 1];
        const float old = TimerDuration[timer];
        TimerDuration[timer] = ((old < 1e-20f ? 0 : old) + (fitted < 1e-20f ? 0 : fitted)) * 0.5f;
    }

    const auto ringPart = [&](int timer) {
        return TimerDuration[timer] + TimerDuration[timer + 1];
    };
    CycleLength = std::max(ringPart(1), ringPart(5)) + std::max(ringPart(3), ringPart(7));
    if (IsActCoord == 1) SetCoordinatedCycle();
    BalanceBarrier(1);
    BalanceBarrier(3);
}

// The average duration of the timer's phase under actuated control, 0 when nothing runs it.
float SignalizedEngine::EstimatePhaseDuration(int timer, const ArrivalHeadways& arrivals) {
    const TimerMovements m = MovementsOf(timer);
    const int phase = m.phase;
    const bool evenPhase = phase > 0 && phase % 2 == 0;
    const bool minRecall = PhaseRecallOnN[phase] == 1, pedRecall = PhaseRecall2PedN[phase] == 1,
               maxRecall = PhaseRecall2MaxN[phase] == 1;
    const float intergreen = TimerIntergreen[timer], longest = TimerMaxGreen[timer];
    const float headway = TimerMaxAllowHdwy[timer], lambda = arrivals.lambda[timer][0];

    // The protected part of a left turn in a shared lane has no detector of its own.
    if (std::find(&TimerProtPermWithShared[1], &TimerProtPermWithShared[9], timer) !=
        &TimerProtPermWithShared[9])
        return minRecall ? intergreen + PhaseMinGreenN[phase] : 0;
    if (!(headway > 0 && lambda > 0)) {
        if (!maxRecall && !minRecall && !pedRecall) return 0;
        // a phase on recall runs in every cycle, with traffic or without
        TimerProbOfPhaseCall[timer] = 1;
        TimerProbMaxOut[timer] = 0;
        const float recalled = pedRecall ? PhasePedGreenN[phase] : PhaseMinGreenN[phase];
        return (maxRecall ? longest : recalled) + intergreen;
    }

    const double phi = arrivals.phi[timer][0], delta = arrivals.delta[timer][0],
                 v = arrivals.flow[timer][0];
    // a gap that ends the green
    const double ends = phi * std::exp(std::min(0.0, -(headway - delta) * lambda));
    const double extends = std::clamp(1 - ends, 0.0001, 0.9999);
    const double extending =
        phi < ends || ends >= 1
            ? delta
            : (delta + phi / lambda - ends * (headway + 1.0 / lambda)) / (1 - ends);

    float served = 0; // s, until the last queue at a detector has cleared
    float longer = 0; // s, by what is lost beyond the usual, as far as a queue needs it
    for (int slot = 1; slot <= 3; ++slot) {
        const int movement = TimerPhaseAssign[timer][slot];
        if (movement < 1 || !(IntDetectorLengthN[movement] > 0)) continue;
        const float clears = TimerQueClearTime[timer][slot], lost = IntStartUpLostTimeN[movement];
        served = std::max(served, lost + clears);
        // Who has come in the cycles without a call waits for this green as well.
        const float withOthers = Ratio(clears, CalledCycles[timer]);
        longer = std::max(longer, std::min(lost - IntEndUseN[movement], withOthers - clears));
    }
    TimerQueClearTime[timer][0] = served;

    const auto allExtend = [&](double calls) {
        const float probability = float(std::pow(extends, std::max(0.0, calls)));
        return probability <= 1e-20f ? 0 : probability;
    };
    TimerProbMaxOut[timer] = allExtend((longest - headway - served) / (extending + 0.00001));
    const float full = allExtend((longest - served) * v);
    const float extension = float(extends / (1 - extends) / v * extends * (1 - full));
    TimerGreenExtension[timer] = extension;

    double pedCall = 0;
    if (evenPhase) {
        float pedestrians = IntPedVolumeN[m.T];
        if (PhaseDualEntryN[phase] == 1) {
            const int first = (timer - 1) / 2 * 2 + 1, other = first > 4 ? first - 4 : first + 4;
            const int through = TimerPhaseAssign[other][2] + TimerPhaseAssign[other + 1][2];
            if (through <= 18) pedestrians += IntPedVolumeN[through];
        }
        pedCall = 1 - std::exp(double(-PortionPushingButton * pedestrians / 3600 * CycleLength));
    }
    const double vehicleCall = 1 - std::exp(double(-CycleLength * arrivals.callFlow[timer]));
    const double forVehicles = std::max(PhaseMinGreenN[phase], extension + served) + longer;
    const double forPedestrians = evenPhase ? PhasePedGreenN[phase] : 0;
    const double forBoth = std::max(forVehicles, forPedestrians);

    double green;
    float& called = TimerProbOfPhaseCall[timer];
    called = 1;
    if (minRecall) {
        green = forVehicles * (1 - pedCall) + forBoth * pedCall;
    } else if (pedRecall) {
        green = forPedestrians * (1 - vehicleCall) + forBoth * vehicleCall;
    } else if (maxRecall) {
        TimerProbMaxOut[timer] = 0;
        green = longest;
    } else {
        called = float((1 - vehicleCall) * pedCall + (1 - pedCall) * vehicleCall +
                       pedCall * vehicleCall);
        green = pedCall * forPedestrians * (1 - vehicleCall) +
                vehicleCall * forVehicles * (1 - pedCall) + vehicleCall * forBoth * pedCall;
    }
    CalledCycles[timer] = called;
    return std::min(float(green), longest) + intergreen;
}

// Adds to one of the two phases that a ring runs in a barrier: the one that the coordination refers
// to, else the second.
void SignalizedEngine::LengthenRing(int firstTimer, float seconds) {
    float &a = TimerDuration[firstTimer], &b = TimerDuration[firstTimer + 1];
    if (a == 0 && b == 0) return;
    // A lagging left turn leaves the first place to the through phase.
    const int phase = TimerPhaseAssign[firstTimer][0];
    const bool coordinated = phase > 0 && (RefPhase[0] == phase || RefPhase[1] == phase);
    const bool firstAlone = a != 0 && b == 0, both = a != 0 && b != 0;
    float& chosen = firstAlone || (both && coordinated) ? a : b;
    chosen = std::max(0.0f, chosen + seconds);
}

void SignalizedEngine::SetCoordinatedCycle() {
    const float missing = float(ActCoordCycleLength) - CycleLength;
    const int phase = RefPhase[0];
    if (missing != 0 && phase >= 1 && phase <= 8) {
        const int firstTimer = phase == 1 || phase == 2 || phase == 5 || phase == 6 ? 1 : 3;
        LengthenRing(firstTimer, missing);
        LengthenRing(firstTimer + 4, missing);
    }
    CycleLength = float(ActCoordCycleLength);
}

void SignalizedEngine::BalanceBarrier(int firstTimer) {
    const float ring1 = TimerDuration[firstTimer] + TimerDuration[firstTimer + 1];
    const float ring2 = TimerDuration[firstTimer + 4] + TimerDuration[firstTimer + 5];
    if (ring1 == ring2 || ring1 == 0 || ring2 == 0) return;
    LengthenRing(ring1 < ring2 ? firstTimer : firstTimer + 4, std::abs(ring1 - ring2));
}

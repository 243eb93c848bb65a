#include "timing/coord/Coordination.h"
#include "timing/detectors/Detectors.h"

// One controller runs both intersections of a diamond interchange; phases 9 to 16 are the movements
// between them.
namespace caldrin {

namespace {

using Phases = std::initializer_list<int>;

bool Among(int phase, Phases phases) {
    return std::ranges::count(phases, phase);
}

class Diamond {
public:
    explicit Diamond(Working& work)
        : work(work), coord(work.coord), ring1(work.rings.ringCurrentPhase[0]),
          ring2(work.rings.ringCurrentPhase[1]) {}

    // ---- changing over, which is safe only while certain phases time ----

    // A change leaves no omit behind when it is taken back, nor while a preempt needs the phases.
    void ChangeSequence() {
        if (work.preempt.preemptCoordState) return DiamondChangeClear();
        if (coord.diamondAwait5or9) return Await(coord.diamondAwait5or9, 5, 9);
        if (coord.diamondAwait1or13) return Await(coord.diamondAwait1or13, 1, 13);
        const int from = work.plan.diamondModeNow, to = work.plan.diamondModeLoaded;
        DiamondChangeClear();
        if (from == to || work.calls.manualControlEnable || AnyRingStopTime(work)) return;
        coord.diamondChangeActive = kOn;
        const bool safe = to == kSeparate || (from == kSeparate && to == kThreePhase)
                              ? EitherPhaseActive({1, 2, 3, 4, 5, 6, 7, 8}) &&
                                    !EitherPhaseActive({9, 10, 11, 12, 13, 14, 15, 16})
                              : EitherPhaseActive({1, 2, 5, 6});
        const bool blocked = AnySet(work.rings.ringNextPhase);
        if (safe && !blocked) return to == kFourPhase ? EnterFourPhase() : Switch();
        if (from != kFourPhase) std::ranges::fill(coord.diamondChangeOmit, kOn);
        for (const int ramp : {3, 4, 7, 8})
            if (to == kThreePhase) coord.diamondChangeOmit[ramp - 1] = kOn;
        // or the rings would rest
        if (from == kFourPhase || !safe)
            coord.diamondChangeCall[2 - 1] = coord.diamondChangeCall[6 - 1] = 1;
    }

    // ---- calls and omits of the sequence in effect ----

    void CallsAndOmits() {
        Clear(coord.diamondCall);
        Clear(coord.diamondOmit);
        if (work.plan.diamondModeNow == kFourPhase)
            FourPhaseCalls();
        else if (work.plan.diamondModeNow == kThreePhase)
            ThreePhaseCalls();
        else
            Omit({9, 10, 11, 12, 13, 14, 15, 16}, true);
        for (int p = 0; p < kPhases; ++p) {
            const bool omitted =
                work.calls.phaseOmit[p] || coord.diamondChangeOmit[p] || coord.diamondOmit[p];
            work.calls.phaseVehCall[p] =
                coord.diamondChangeCall[p] ||
                ((work.calls.phaseVehCall[p] || coord.diamondCall[p]) && !omitted);
        }
    }

    void ThreePhaseDetectors() {
        for (const int side :
             {0, 4}) { // the second intersection's numbers are the first one's plus 4
            const int left = 1 + side, through = 2 + side, rampA = 3 + side, rampB = 4 + side,
                      innerA = 9 + side, innerB = 10 + side;
            const bool atLeftTurn = Detects({left});
            if (!atLeftTurn && !Detects({innerA, innerB})) continue;
            Output(left).vehicleCall |= atLeftTurn && Green(through);
            Output(innerA).vehicleCall |= Green(rampA);
            Output(innerB).vehicleCall |= Green(rampB);
            const bool waiting =
                DetectorCall({rampA, rampB}) || (atLeftTurn && DetectorCall({through}));
            Extend(left, atLeftTurn && waiting);
            Extend(innerA, waiting);
            Extend(innerB, waiting);
        }
    }

    void FourPhaseDetectors() {
        const bool ring1Free = !Among(ring1, {1, 2}) && !DetectorCall({7, 8}),
                   ring2Free = !Among(ring2, {5, 6}) && !DetectorCall({3, 4});
        Output(6).vehicleCall |= Detects({1, 9, 10}) && ring1Free;
        Output(2).vehicleCall |= Detects({5, 13, 14}) && ring2Free;
        Extend(9, Detects({1, 9, 10}));
        Extend(13, Detects({5, 13, 14}));
        Extend(2, Detects({9, 10}) && DetectorCall({3, 4}));
        Extend(6, Detects({13, 14}) && DetectorCall({7, 8}));
        for (const auto& [detector, phase] : {std::pair{12, 12}, {16, 16}, {17, 11}, {18, 15}})
            Extend(phase, Detects({detector}));
    }

private:
    bool EitherPhaseActive(Phases phases) const {
        return std::ranges::any_of(
            phases, [this](int phase) { return Lists(work.rings.ringCurrentPhase, phase); });
    }

    void Switch() {
        work.plan.diamondModeNow = work.plan.diamondModeLoaded;
        DiamondChangeClear();
    }
    void DiamondChangeClear() {
        Clear(coord.diamondChangeOmit);
        Clear(coord.diamondChangeCall);
        coord.diamondChangeActive = 0;
    }
    void LeadTo(uint8_t& awaiting, int outer, int inner) {
        awaiting = coord.diamondChangeActive = kOn;
        for (int phase = 1; phase <= kPhases; ++phase)
            coord.diamondChangeOmit[phase - 1] = phase == outer || phase == inner ? 0 : kOn;
        coord.diamondChangeCall[inner - 1] = 1;
    }
    void Await(uint8_t& awaiting, int outer, int inner) {
        if (!EitherPhaseActive({outer, inner})) return LeadTo(awaiting, outer, inner);
        awaiting = 0;
        DiamondChangeClear(); // else fourteen phases would stay omitted for good
    }

    void EnterFourPhase() {
        work.plan.diamondModeNow = kFourPhase;
        EitherPhaseActive({5, 2}) ? LeadTo(coord.diamondAwait5or9, 5, 9)
                                  : LeadTo(coord.diamondAwait1or13, 1, 13);
    }

    bool Green(int phase) const { return work.io.phaseSignals[phase - 1].green; }
    bool Dark(int phase) const {
        return !Green(phase) && !work.io.phaseSignals[phase - 1].yellow &&
               !work.io.phaseSignals[phase - 1].red;
    }
    bool Called(Phases phases) const {
        return std::ranges::any_of(
            phases, [this](int phase) { return work.calls.phaseVehCall[phase - 1]; });
    }
    void Omit(Phases phases, bool when) {
        for (const int phase : phases) coord.diamondOmit[phase - 1] |= when;
    }
    void Call(Phases phases, bool when) {
        for (const int phase : phases) coord.diamondCall[phase - 1] |= when;
    }

    void FourPhaseCalls() {
        Omit({9}, !Green(5) || (Among(ring1, {3, 4}) && Called({6})));
        Omit({13}, !Green(1) || (Among(ring2, {7, 8}) && Called({2})));
        for (const int ramp : {3, 4, 7, 8}) Omit({ramp + 8}, !Green(ramp));
        Omit({10, 14}, true);
        // somebody waits at that intersection
        const bool first = Called({2, 3, 4}), second = Called({6, 7, 8});
        Call({1}, ring1 != 1 && (Among(ring1, {9, 11, 12}) || second));
        Call({5}, ring2 != 5 && (Among(ring2, {13, 15, 16}) || first));
        Call({2}, ring2 == 13 && !first);
        Call({6}, ring1 == 9 && !second);
        Call({9}, ring1 != 9 && ring2 == 5 && second);
        Call({13}, ring2 != 13 && ring1 == 1 && first);
        Call({11, 12}, ring2 != 6 && Called({6}));
        Call({15, 16}, ring1 != 2 && Called({2}));
    }

    void ThreePhaseCalls() {
        Omit({11, 12, 15, 16}, true);
        Omit({13}, Dark(3) || (Green(1) && Called({7})));
        Omit({14}, Dark(4) || (Green(1) && Called({8})));
        Omit({9}, Dark(7) || (Green(5) && Called({3})));
        Omit({10}, Dark(8) || (Green(5) && Called({4})));
        Call({1, 5}, (ring1 == 2 && Called({7, 8})) || (ring2 == 6 && Called({3, 4})));
        Call({10}, ring1 == 3 && Called({8}));
        Call({9}, ring1 == 4 && Called({7}));
        Call({14}, ring2 == 7 && Called({4}));
        Call({13}, ring2 == 8 && Called({3}));

        if (Among(ring1, {1, 2, 3, 9}))
            coord.interiorLatchA = coord.interiorLatchB = 0;
        else if (ring1 == 4 && ring2 == 8)
            coord.interiorLatchA = coord.interiorLatchB = 1;
        Omit({4}, coord.interiorLatchA && ring1 == 10 && Called({2, 3, 14, 6, 7}));
        Omit({8}, coord.interiorLatchB && ring2 == 14 && Called({2, 3, 10, 6, 7}));
        Call({5}, ring1 == 4 && ring2 == 14 && Called({2}) && !Called({8, 6}));
        Call({1}, ring1 == 10 && ring2 == 8 && Called({6}) && !Called({4, 2}));
    }

    PhaseDetectorOutput& Output(int phase) const {
        return work.detectors.phaseDetectorOutputs[phase - 1];
    }
    bool Detects(Phases detectors) const {
        return std::ranges::any_of(
            detectors, [this](int number) { return work.detectors.status[number - 1].callActive; });
    }
    bool DetectorCall(Phases phases) const {
        return std::ranges::any_of(phases, [this](int phase) { return Output(phase).vehicleCall; });
    }
    void Extend(int phase, bool when) { Output(phase).extension |= when && Green(phase); }

    Working& work;
    CoordState& coord;
    const int ring1, ring2; // their current phases
};

bool IsDiamond(const Controller& c) {
    return c.work.rings.sequenceMode == kDiamondSequenceMode;
}

} // namespace

void DiamondSequenceChange(Controller& c) {
    if (IsDiamond(c)) Diamond(c.work).ChangeSequence();
}

void DiamondCallsAndOmits(Controller& c) {
    if (IsDiamond(c)) Diamond(c.work).CallsAndOmits();
}

void DiamondDetectorCalls(Controller& c) {
    if (IsDiamond(c) && c.work.plan.diamondModeNow == kThreePhase)
        Diamond(c.work).ThreePhaseDetectors();
    if (IsDiamond(c) && c.work.plan.diamondModeNow == kFourPhase)
        Diamond(c.work).FourPhaseDetectors();
}

void DiamondLockPhases(Controller& c) {
    if (IsDiamond(c) && c.work.plan.diamondModeNow != kFourPhase) return;
    for (const auto& [detector, phase] : {std::pair{12, 6}, {16, 2}, {17, 6}, {18, 2}})
        c.work.detectors.status[detector - 1].lockPhase = IsDiamond(c) ? uint8_t(phase) : 0;
}

} // namespace caldrin

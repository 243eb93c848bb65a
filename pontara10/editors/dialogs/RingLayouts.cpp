#include "RingLayouts.h"
#include "PonNetworkUnit.h"
#include "PonTimePlanUnit.h"

namespace {

using Ring = IndexedArray<int16_t, 1, 4>;
using TwoRings = int16_t[4][2][4]; // the third and fourth ring are empty

constexpr TwoRings StandardRingBarrierLayout = {
    {{1, 2}, {5, 6}}, {{3, 4}, {7, 8}}, {{9, 10}, {13, 14}}, {{11, 12}, {15, 16}}};
constexpr TwoRings SequentialRingBarrierLayout = {
    {{1, 2, 5, 6}}, {{3, 4, 7, 8}}, {{9, 10, 13, 14}}, {{11, 12, 15, 16}}};
constexpr TwoRings kDiamond = {{{2, 4}, {16, 5}}, {{12, 1}, {6, 8}}};

template <typename Action> void ForEachPlace(Action action) {
    for (int barrier = 1; barrier <= 4; ++barrier)
        for (int ring = 1; ring <= 4; ++ring)
            for (int position = 1; position <= 4; ++position) action(barrier, ring, position);
}

int16_t PhaseOf(const TwoRings& table, int barrier, int ring, int position) {
    return ring <= 2 ? table[barrier - 1][ring - 1][position - 1] : int16_t{0};
}

int16_t StandardPhase(SequentialBarriers sequential, int barrier, int ring, int position) {
    const bool single = (barrier == 1 && sequential.first) || (barrier == 2 && sequential.second);
    return PhaseOf(single ? SequentialRingBarrierLayout : StandardRingBarrierLayout, barrier, ring,
                   position);
}

int Partner(int position) {
    return position % 2 == 1 ? position + 1 : position - 1;
}

int Filled(const Ring& ring) {
    return static_cast<int>(std::ranges::count_if(ring, [](int phase) { return phase > 0; }));
}

} // namespace

BarRingPosPhases DiamondRingBarrierLayout() {
    BarRingPosPhases layout{};
    ForEachPlace([&](int b, int r, int p) { layout[b][r][p] = PhaseOf(kDiamond, b, r, p); });
    return layout;
}

BarRingPosPhases ReadSequence(const BarRingPosPhases& typed) {
    BarRingPosPhases layout{};
    IndexedArray<bool, 1, kMaxPhaseId> used{};
    const auto goesOn = [&](int phase, int b, int r, int p) {
        const int before = b > 1 && p == 1 ? Filled(layout[b - 1][r]) : 0;
        return before > 0 && layout[b - 1][r][before] == phase;
    };
    ForEachPlace([&](int b, int r, int p) {
        const int16_t phase = typed[b][r][p];
        if (phase < 1 || phase > kMaxPhaseId || (used[phase] && !goesOn(phase, b, r, p))) return;
        used[phase] = true;
        layout[b][r][Filled(layout[b][r]) + 1] = phase;
    });
    return layout;
}

bool IsStandardLayout(const BarRingPosPhases& layout, SequentialBarriers sequential) {
    bool standard = true;
    ForEachPlace([&](int b, int r, int p) {
        const int phase = layout[b][r][p];
        standard &= phase == StandardPhase(sequential, b, r, p) ||
                    phase == StandardPhase(sequential, b, r, Partner(p));
    });
    return standard;
}

BarRingPosPhases MadeStandard(const BarRingPosPhases& layout, SequentialBarriers sequential) {
    BarRingPosPhases made{};
    ForEachPlace([&](int b, int r, int p) {
        const int16_t own = StandardPhase(sequential, b, r, p),
                      partner = StandardPhase(sequential, b, r, Partner(p));
        const bool swapped = layout[b][r][p] == partner && layout[b][r][Partner(p)] == own;
        made[b][r][p] = swapped ? partner : own;
    });
    return made;
}

void SetRingLayout(TCTimePlan& plan, const BarRingPosPhases& layout, sSequencePlan sequence) {
    if (plan.mTimePlaneBarRingPosPhases == layout && plan.SequencePlan == sequence.ToBits()) return;
    NetTrans trans(plan.GetTimePlanNet());
    plan.saveForUndo();
    plan.mTimePlaneBarRingPosPhases = layout;
    plan.SequencePlan = sequence.ToBits();
    plan.UpdRingBarrs();
    plan.AddToTimePlanChanges({dirSetPhases, dirStartsCycle});
    trans.end();
}

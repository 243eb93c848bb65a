// Plans: which of two phases runs first, as one more thing to optimise.
#include "PonErrorCheck.h"
#include "PonNetworkUnit.h"
#include "PonTimePlansUnit.h"

namespace {

// Visits the pairs of positions (1, 2) and (3, 4) of every ring; a ring ends at its first empty
// position.
template <typename Table, typename Action> void ForEachPair(const Table& table, Action action) {
    for (const auto& barrier : table)
        for (const auto& ring : barrier)
            for (const int position : {1, 3}) {
                if (ring[position] == 0 || ring[position + 1] == 0) break;
                action(ring[position], ring[position + 1]);
            }
}

} // namespace

bool TSTimePlan::IsImproveable(bool phasesOptimised, int& swappable, int& fixed) const {
    bool result = false;
    ForEachPair(mTimePlaneBarRingPosPhases, [&](int first, int second) {
        if (!GetPhaseObject(first) || !GetPhaseObject(second)) return;
        const bool canSwap = GetPhaseObject(first)->bSwappable;
        ++(canSwap ? swappable : fixed);
        if (!canSwap || !phasesOptimised) result = true;
    });
    return result;
}

bool TSTimePlan::IsOptable(bool phaseOrder) const {
    if (!TimePlanControlTypeIsActuated()) return true;
    int swappable = 0, fixed = 0;
    if (phaseOrder && mTimePlanNodeNumber > 1) IsImproveable(false, swappable, fixed);
    return swappable > 0;
}

void TSTimePlan::BuildSwapPhaseRecord(TTimePlanSwapPhaseRecord& record, bool phaseOrder,
                                      bool force) const {
    record = {};
    if (!phaseOrder && !force) return;
    ForEachPair(mDynamicBarrierRingPosPhases, [&](int first, int second) {
        const bool canSwap =
            GetPhaseObject(first)->bSwappable && GetPhaseObject(second)->bSwappable;
        if ((!canSwap && !force) || record.mSwapPhaseNumber >= TTimePlanSwapPhaseRecord::kMaxPairs)
            return;
        record.mSwapPhase1[record.mSwapPhaseNumber] = first;
        record.mSwapPhase2[record.mSwapPhaseNumber] = second;
        ++record.mSwapPhaseNumber;
    });
}

bool TSTimePlan::SwapToLLCombo(TTimePlanSwapPhaseRecord& record, int combination, bool recalculate,
                               uint32_t& phaseSet) {
    if (combination < 0 || combination >> TTimePlanSwapPhaseRecord::kMaxPairs != 0)
        ThrowRangeError("combination of phases");
    const int changes = record.mCurSwapPhaseBits ^ combination;
    std::optional<NetTrans> trans;
    if (recalculate) {
        trans.emplace(*mTimePlanNet);
        saveForUndo();
    }
    phaseSet = 0;
    for (int pair = 0; pair < record.mSwapPhaseNumber; ++pair) {
        const int first = record.mSwapPhase1[pair], second = record.mSwapPhase2[pair];
        if (changes >> pair & 1) SwapPhasePosition(first);
        if (combination >> pair & 1) phaseSet |= 1U << ((first % 2 == 0 ? first : second) - 1);
    }
    record.mCurSwapPhaseBits = combination;
    if (trans) {
        AddToTimePlanChanges(dirTiming);
        trans->end({efRecalc, efNoUpdate});
    } else if (changes != 0) {
        setDynPhases();
        SetCYcle();
    }
    return true;
}

void TSTimePlan::ReportPhaseChanges(uint32_t phaseSet, TErrorCheckBase& log) const {
    for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
        if ((phaseSet >> (phase - 1) & 1) == 0) continue;
        int node = mTimePlanNodesIds[1];
        const std::string place = "Node #" + std::to_string(node) +
                                  " Phase:" + std::to_string(phase) + " " + PhaseStr(phase, node);
        log.AddLog("Info", 0,
                   place + (GetLagging(phase) ? ", Change to a lagging phase."
                                              : ", Change to a leading phase."));
    }
}

#pragma once
#include "PonModelTypes.h"
#include <memory>
#include <optional>

// What a read keeps of one node until the whole file is known: phases can be given to lane groups
// only when the plan has a place for them.
struct TTempDat {
    // [approach][movement]
    template <typename T> using ByLaneGroup = IndexedArray<IndexedArray<T, 1, 6>, 1, 9>;

    TTempDat() {
        for (auto& approach : extendPhases)
            for (SIM_PhaseIdsBlock& block : approach) block[0] = kNotGiven;
    }
    static constexpr int kNotGiven = -1;

    // protected, permitted, extended by the detectors
    ByLaneGroup<SIM_PhaseIdsBlock> phases{}, permphases{}, extendPhases{};
    ByLaneGroup<int> switchPhase{};
    ByLaneGroup<bool> bGiven{}; // the file has a column for the movement
    SIM_PhaseIdsBlock mPedPhases{}, mHoldPhases{};
    bool bPedGiven = false, bHoldGiven = false;
    bool bDoPhases = false;    // the file holds phases of the node
    bool bLegsGiven = false;   // the file tells where each leg leads, so it knows them all
    bool bSharedGiven = false; // the file tells who shares lanes there
    int offset = 0;            // the plan's, from before the read

    // of the plan that begins with this node; none when the first is 0
    IndexedArray<int, 1, 4> refPhases{};
    bool bLock = false;                             // the plan's timings will be locked
    std::optional<SIM_ControlTypeEnum> controlType; // whatever the recalls of its phases make of it
};

class TTempDatTable {
public:
    TTempDat& Of(int node) {
        auto& entry = entries[node];
        if (!entry) entry = std::make_unique<TTempDat>();
        return *entry;
    }
    TTempDat* Find(int node) const { return entries[node].get(); }

    bool bSharedGiven = false; // of any node

private:
    IndexedArray<std::unique_ptr<TTempDat>, 1, kMaxNodeId> entries;
};

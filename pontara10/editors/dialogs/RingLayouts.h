#pragma once
#include "PonTimingBlocks.h"

class TCTimePlan;

// Layouts of phases in rings and barriers, as the designer edits them: [barrier][ring][position].

// The barriers whose four phases run one after the other in a single ring, not two by two.
struct SequentialBarriers {
    bool first = false, second = false; // 1-2-5-6 and 3-4-7-8
};

BarRingPosPhases DiamondRingBarrierLayout();

// Of what was typed the phases 1 to 32, each once, without gaps. The last phase of a ring may go on
// in the next barrier.
BarRingPosPhases ReadSequence(const BarRingPosPhases& typed);

// Leading and lagging phases may have changed places.
bool IsStandardLayout(const BarRingPosPhases& layout, SequentialBarriers sequential);
BarRingPosPhases MadeStandard(const BarRingPosPhases& layout, SequentialBarriers sequential);

// one step to undo
void SetRingLayout(TCTimePlan& plan, const BarRingPosPhases& layout, sSequencePlan sequence);

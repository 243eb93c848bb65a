#pragma once
#include "ApproachSlots.h"

class TSSignal;

// Whether a signal fits the signalised method: at most four legs on standard dual-ring phasing,
// with plausible speeds and clearances. The rules are tested in the order of the caller's method,
// and the first broken one gives the message.
//
// Right turns of a type that the engine lacks are converted. A user who agrees gets that as an edit
// with its undo step. Without a user, or once he has agreed, it lasts only as long as this object,
// and the network is afterwards what it was.
class NodeCompliance {
public:
    NodeCompliance(TSSignal* node, SignalCaller caller) : node(node), caller(caller) {}
    ~NodeCompliance();
    NodeCompliance(const NodeCompliance&) = delete;
    NodeCompliance& operator=(const NodeCompliance&) = delete;

    std::string Check(); // empty: it can be analysed, and `slots` shows it

    ApproachSlots slots;

private:
    struct Rules;

    TSSignal* node;
    SignalCaller caller;
    std::vector<std::pair<TCLaneGroup*, SIM_ControlPhaseIds>> phasesToPutBack;
};

// Both editions analyse a signal without its U-turns, once the user agrees. Vehicles per hour.
int UTurnsLeftOut(const TCNode& signal);

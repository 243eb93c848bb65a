#pragma once
#include "AllWaySupport.h"
#include "TwoWaySupport.h"

// One run of a stop-control engine on a node, for sheets, reports and the map. It needs no window,
// and its records may outlive the node. Either there is the computed record, or `refusal` says why
// not.
template <class E> struct StopAnalysis {
    std::shared_ptr<const HCM6th_AWSC_IN> allWay;
    std::shared_ptr<const HCM6th_TWSC_IN> twoWay;
    std::string refusal; // the method's or the engine's words; empty for a node without lanes, or
                         // not of the kind asked for
    std::string warning; // of the all-way engine, beside its results
    int inputs = 0; // the movements of an all-way stop, the lanes of a two-way stop; 0 where the
                    // engine had nothing to do

    static StopAnalysis RunAllWay(TCNode& node);
    static StopAnalysis RunTwoWay(TCNode& node);
    static StopAnalysis Run(TCNode& node); // the one that fits its signs
};

enum class HcmNodeKind { None, Signal, AllWayStop, TwoWayStop, Roundabout };
HcmNodeKind HCM6thNodeKind(const TCNode& node); // which method applies; the same in HCM 2010

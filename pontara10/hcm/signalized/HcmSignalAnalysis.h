#pragma once
#include "SignalReading.h"
#include "SignalResults.h"
#include <exception>
#include <functional>
#include <memory>

// The analysis of one signal: is it compliant, read it, compute, hang the results on the node
// (SignalResults<E>::Of).
//
// It changes the network only where a user who is present agrees. With a message or an exception
// the node keeps its former results. Nothing is shared between analyses, so one may start while
// another waits for an answer.
//
// An object is an analysis in steps, for who has many signals to analyse: Compute, which takes the
// longest, may run beside that of others. The network must stay as it is from the first step to the
// last, and the parameters belong to it as long.
template <class E> class HcmSignalAnalysis {
public:
    using Parameters = SignalParameters<E>;
    using Engine = std::function<bool(Parameters&)>; // computes in place; false: failed

    // `result` is empty after a success, else the message of the step that stopped it; showing that
    // is the caller's business. With bShowErr a user is present and may be asked.
    static void PerformComputation(TSSignal* currentNode, bool bShowErr, std::string& result);

    // The same for a caller with parameters and an engine of its own.
    static std::string Run(TSSignal* node, SignalCaller caller, Parameters& parameters,
                           const Engine& engine);

    static void ClearParameters(Parameters& parameters);

    HcmSignalAnalysis(TSSignal& node, SignalCaller caller, Parameters& parameters);
    void Compute();
    std::string Finish(); // the message, as of Run; throws what went wrong in any step

private:
    static std::string Read(TSSignal* node, SignalCaller caller, Parameters& parameters,
                            ApproachSlots& slots);
    static std::unique_ptr<SignalResults<E>> ResultsOf(const SignalReading<E>& reading);
    // none: the computation has failed
    static std::string Keep(const SignalReading<E>& reading,
                            std::unique_ptr<SignalResults<E>> results);
    template <typename Step> void Try(Step step);

    TSSignal& node;
    const SignalCaller caller;
    Parameters& parameters;
    ApproachSlots slots;
    std::string message;
    std::unique_ptr<SignalResults<E>> results;
    std::exception_ptr failure;
};

template <class E> struct SignalParseData {
    // all readers, up to the first message
    static std::string ReadPontaraInput(const SignalReading<E>& reading);
    static void ReadActuatedCoordinationInput(const SignalReading<E>& reading);

    // The movement that a lane group was in the node's last successful analysis, -1 for none.
    static int GetCurrentLocalIndex(const TSSignal* node, const TCLaneGroup* group);
};

using SignalHCM2010Support = HcmSignalAnalysis<Hcm2010>;
using SignalHCM6thSupport = HcmSignalAnalysis<Hcm6th>;
using SignalHCM2010SupportParseData = SignalParseData<Hcm2010>;
using SignalHCM6thSupportParseData = SignalParseData<Hcm6th>;

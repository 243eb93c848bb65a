#include "StopAnalysis.h"
#include "HcmEngines.h"
#include "LongRefusals.h"
#include "PonNodeUnit.h"

template <class E> StopAnalysis<E> StopAnalysis<E>::RunAllWay(TCNode& node) {
    constexpr int kWithWarning = 1, kRefused = 2;
    StopAnalysis analysis;
    if (!AllWaySupport::IsCurrentIntersectionAllWayStop(node)) return analysis;
    if (std::ranges::any_of(node.mApproachs,
                            [](const auto& leg) { return leg && HasTrafficWithoutLanes(*leg); })) {
        analysis.refusal = std::string(E::shortName) + kTrafficWithoutLanes;
        return analysis;
    }
    std::unique_ptr<HCM6th_AWSC_IN> record;
    analysis.inputs = AllWaySupport::InitializeIntersectionData(node, record);
    if (analysis.inputs == 0) return analysis;
    record->IntersectionInformation.lenghtOfAnalysisPeriod = node.GetNodeNet().mAnalysisPeriodMins;
    const HcmEngines& engines = ProgramHcmEngines();
    const int answer = (E::is6th ? engines.allWayStop6th : engines.allWayStop2010)(record.get());
    if (answer == kRefused) {
        analysis.refusal = WholeRefusal(record->errorMessage.view());
        return analysis;
    }
    if (answer == kWithWarning) analysis.warning = record->errorMessage.view();
    analysis.allWay = std::move(record);
    return analysis;
}

template <class E> StopAnalysis<E> StopAnalysis<E>::RunTwoWay(TCNode& node) {
    constexpr int kRefused = 1;
    StopAnalysis analysis;
    analysis.refusal = TwoWaySupport<E>::IsCurrentIntersectionTwoWayStop(node);
    if (!analysis.refusal.empty()) return analysis;
    std::unique_ptr<HCM6th_TWSC_IN> record;
    analysis.inputs = TwoWaySupport<E>::InitializeIntersectionData(&node, record);
    const int answer = TwoWaySupport<E>::CallTwoWayStopDLL(node, *record, analysis.inputs);
    if (answer == kRefused)
        analysis.refusal = WholeRefusal(record->errorMessage.view());
    else if (answer >= 0)
        analysis.twoWay = std::move(record);
    return analysis;
}

template <class E> StopAnalysis<E> StopAnalysis<E>::Run(TCNode& node) {
    return node.IsUnsig() && AllWaySupport::IsCurrentIntersectionAllWayStop(node) ? RunAllWay(node)
                                                                                  : RunTwoWay(node);
}

template struct StopAnalysis<Hcm2010>;
template struct StopAnalysis<Hcm6th>;

HcmNodeKind HCM6thNodeKind(const TCNode& node) {
    if (node.IsSignal()) return HcmNodeKind::Signal;
    if (!node.IsIntersection()) return HcmNodeKind::None;
    if (node.mUnsigNodeType == CIRCLE_CONTROLLER_TYPE) return HcmNodeKind::Roundabout;
    if (AllWayHCM6thSupport::IsCurrentIntersectionAllWayStop(node)) return HcmNodeKind::AllWayStop;
    return TwoWayHCM6thSupport::IsCurrentIntersectionTwoWayStop(node).empty()
               ? HcmNodeKind::TwoWayStop
               : HcmNodeKind::None;
}

#include "HcmSignalAnalysis.h"
#include "GeneralInputs.h"
#include "Hcm6thComponent.h"
#include "HcmEngines.h"
#include "LanesAndVolumes.h"
#include "NodeCompliance.h"
#include "PhaseSettings.h"
#include "PonApproachIds.h"
#include "PonNodeSUnit.h"
#include "Serializer.h"
#include "SignalFieldCopy.h"
#include "TrafficInputs.h"

namespace {

constexpr SignalWording kComputationFailed{"HCM 2010 error occurred during computation.",
                                           "HCM 6th Edition error occurred during computation."};

bool ComputeResults(T_HCM_SIGNAL_IN& record) {
    const auto isNumber = [](float delay) { return std::isfinite(delay); };
    return ProgramHcmEngines().signalized2010(&record) != kEngineFailed &&
           std::ranges::all_of(record.IntApproachDelay[1], isNumber);
}

bool ComputeResults(T_HCM6th_SIGNAL_IN& object) {
    if (!CoHCM6thInterface::IsReplaced()) return ComputeHcm6thInPlace(object);
    TJSONSerializer serializer(&object, T_HCM6th_SIGNAL_IN::Description());
    const std::string answer =
        CoHCM6thInterface::Create()->ComputeJSON(serializer.DoSerializeObject());
    return serializer.DoDeSerializeObject(answer);
}

// The engine passes over traffic that fits none of its lane groups, such as a left turn with a
// phase of its own in a shared lane. The delays would then look sound and be too low.
template <class E> std::string CheckTrafficIsCounted(const SignalReading<E>& reading) {
    constexpr SignalWording kUnsupported{
        "HCM 2010 methodology does not support the lanes and phasing of approach ",
        "HCM 6th Edition methodology does not support the lanes and phasing of approach "};
    const auto& computed = reading.parameters;
    if (computed.CycleLength[1] == 0) return {}; // an answer without results
    for (const int k : kLocalApproaches) {
        const TCApproach* approach = reading.slots.ColumnApproaches[k];
        if (!approach) continue;
        float entered = 0;
        for (const int movement : {LeftMovement(k), ThruMovement(k), RightMovement(k)}) {
            entered += computed.IntVolumeN[1][movement];
            if constexpr (E::is6th) entered += computed.IntUnsigVolumeN[1][movement];
        }
        const float roundingSlack = 1 + entered / 100;
        if (computed.IntApproachVolume[1][ThruMovement(k)] < entered - roundingSlack)
            return std::string(kUnsupported.For(reading.caller.method)) +
                   kApproachNames.at(static_cast<std::size_t>(approach->mApproachId)) + ".";
    }
    return {};
}

void SetToOne(std::initializer_list<float (*)[19]> factors) {
    for (const auto rows : factors)
        for (const int row : {0, 1}) std::ranges::fill(rows[row], 1.0F);
}

} // namespace

template <class E>
void HcmSignalAnalysis<E>::PerformComputation(TSSignal* currentNode, bool bShowErr,
                                              std::string& result) {
    const auto parameters = std::make_unique<Parameters>();
    result = Run(currentNode, {kMethodOf<E>, bShowErr ? UserIs::Present : UserIs::Absent},
                 *parameters, [](Parameters& filled) { return ComputeResults(filled); });
}

template <class E>
std::string HcmSignalAnalysis<E>::Run(TSSignal* node, SignalCaller caller, Parameters& parameters,
                                      const Engine& engine) {
    ApproachSlots slots;
    if (std::string message = Read(node, caller, parameters, slots); !message.empty())
        return message;
    const SignalReading<E> reading{*node, slots, caller, parameters};
    return Keep(reading, engine(parameters) ? ResultsOf(reading) : nullptr);
}

template <class E>
HcmSignalAnalysis<E>::HcmSignalAnalysis(TSSignal& signal, SignalCaller who, Parameters& space)
    : node(signal), caller(who), parameters(space) {
    Try([this] { message = Read(&node, caller, parameters, slots); });
}

template <class E> void HcmSignalAnalysis<E>::Compute() {
    if (!message.empty() || failure) return;
    Try([this] {
        if (ComputeResults(parameters)) results = ResultsOf({node, slots, caller, parameters});
    });
}

template <class E> template <typename Step> void HcmSignalAnalysis<E>::Try(Step step) {
    try {
        step();
    } catch (...) { failure = std::current_exception(); }
}

template <class E> std::string HcmSignalAnalysis<E>::Finish() {
    if (failure) std::rethrow_exception(failure);
    if (!message.empty()) return message;
    return Keep({node, slots, caller, parameters}, std::move(results));
}

template <class E>
std::string HcmSignalAnalysis<E>::Read(TSSignal* node, SignalCaller caller, Parameters& parameters,
                                       ApproachSlots& slots) {
    NodeCompliance compliance(node, caller);
    if (std::string message = compliance.Check(); !message.empty()) return message;
    ClearParameters(parameters);
    std::string message =
        SignalParseData<E>::ReadPontaraInput({*node, compliance.slots, caller, parameters});
    slots = std::move(compliance.slots);
    return message;
}

template <class E>
std::string HcmSignalAnalysis<E>::Keep(const SignalReading<E>& reading,
                                       std::unique_ptr<SignalResults<E>> results) {
    if (!results) return kComputationFailed.For(reading.caller.method);
    if (std::string message = CheckTrafficIsCounted(reading); !message.empty()) return message;
    SignalResults<E>::Install(reading.node, std::move(results));
    return {};
}

template <class E> void HcmSignalAnalysis<E>::ClearParameters(Parameters& parameters) {
    parameters = {};
    SetToOne({parameters.IntPedBikeSatFlowAdjN, parameters.IntParkBusSatFlowAdjN,
              parameters.IntLaneGradeHVAreaFactorsN});
    if constexpr (E::is6th) {
        SetToOne({parameters.IntMidSegCapFactorN, parameters.IntSpillbackFactorN});
        parameters.MultiPeriod = parameters.NbrIntersections = 1;
        parameters.iChapt = 18;
    } else {
        SetToOne({parameters.IntLaneUseFactorN});
    }
}

template <class E>
std::unique_ptr<SignalResults<E>> HcmSignalAnalysis<E>::ResultsOf(const SignalReading<E>& reading) {
    const Parameters& from = reading.parameters;
    auto results = std::make_unique<SignalResults<E>>();
    results->mColumnApproach = reading.slots.Ids();
    results->mCountedWith = reading.slots.CountedWith;
#define COPY_KEY(type, name, dimensions) CopyAnalysed(results->name, from.name);
    HCM_SIGNAL_KEYS(COPY_KEY, HCM_KEY_IGNORED, HCM_KEY_IGNORED, HCM_KEY_IGNORED)
    if constexpr (E::is6th) {
        HCM_SIGNAL_KEYS(HCM_KEY_IGNORED, COPY_KEY, HCM_KEY_IGNORED, HCM_KEY_IGNORED)
    } else {
        results->FollowUpLeftTurnGap_shrd = from.FollowUpLeftTurnGap_shrd;
    }
#undef COPY_KEY
    CopyAnalysed(results->PhaseIntergreenN, from.PhaseIntergreenN);
    if (reading.caller.method != SignalMethod::Hcm6th)
        results->IsIntersectionGeometryInClockwiseOrientation =
            from.IsIntersectionGeometryInClockwiseOrientation;
    return results;
}

// ---- reading ----

template <class E>
std::string SignalParseData<E>::ReadPontaraInput(const SignalReading<E>& reading) {
    if (std::string message = LanesAndVolumes<E>::GetLanesAndVolumes(reading); !message.empty())
        return message;
    GeneralInputs<E>::GetGeneralInputs(reading);
    if (std::string message = PhaseSettings<E>::GetPhaseSettings(reading); !message.empty())
        return message;
    TrafficCharacteristics<E>::GetTrafficCharacteristics(reading);
    ApproachCharacteristics<E>::GetApproachCharacteristics(reading);
    CalibrationParameters<E>::GetCalibrationParameters(reading);
    ReadActuatedCoordinationInput(reading);
    return {};
}

template <class E>
void SignalParseData<E>::ReadActuatedCoordinationInput(const SignalReading<E>& reading) {
    auto& in = reading.parameters;
    const auto& plan = static_cast<const TSTimePlan&>(*reading.node.Plan());
    const bool coordinated = reading.node.GetControlType() == ACT_COORDINATED_CONTROLLER_TYPE;
    in.IsActCoord = coordinated;
    in.ActCoordCycleLength = coordinated ? Round(plan.mTimePlanCycle / 10.0) : 0;
    in.RefPhase[0] = in.RefPhase[1] = -1;
    if (!coordinated) return;
    // The engine looks in ring 1 for the barrier that gets the cycle's spare time.
    const auto& inUse = plan.dynRefPhase;
    in.RefPhase[0] = inUse[1] > 0 ? inUse[1] : inUse[2];
    in.RefPhase[1] = inUse[2];
}

template <class E>
int SignalParseData<E>::GetCurrentLocalIndex(const TSSignal* node, const TCLaneGroup* group) {
    return node ? SignalResults<E>::Of(*node).Slots(*node).GetCurrentLocalIndex(group) : -1;
}

template class HcmSignalAnalysis<Hcm2010>;
template class HcmSignalAnalysis<Hcm6th>;
template struct SignalParseData<Hcm2010>;
template struct SignalParseData<Hcm6th>;

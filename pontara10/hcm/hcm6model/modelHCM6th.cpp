#include "modelHCM6th.h"
#include "Hcm6thComponent.h"
#include "HcmSignalAnalysis.h"
#include "NodeCompliance.h"
#include "PonNodeSUnit.h"

THCM6thModel::THCM6thModel()
    : oHcm6thParameters(std::make_unique<THCM6thParameters>()),
      HCm6thLib(CoHCM6thInterface::IsReplaced() ? CoHCM6thInterface::Create() : nullptr) {}

THCM6thModel::~THCM6thModel() = default;

std::string THCM6thModel::SetNode(TSSignal* Value, bool aPromptUserForModifications) {
    network = Value ? &Value->GetNodeNet() : nullptr;
    nodeId = Value ? Value->mNodeId : 0;
    fLastError.clear();
    const UserIs user = aPromptUserForModifications ? UserIs::Present : UserIs::Absent;
    fLastError = Value ? DoAnalyseNode(*Value, user) : "Invalid Node.";
    if (!fLastError.empty()) network = nullptr;
    return fLastError;
}

TSSignal* THCM6thModel::GetNode() const {
    return network ? AsSignal(network->NetNode(nodeId)) : nullptr;
}

bool THCM6thModel::IsNodeCompliant(TSSignal* oNode, std::string& aResult, bool aPromptUser) {
    aResult = NodeCompliance(oNode, {SignalMethod::Hcm6thModel,
                                     aPromptUser ? UserIs::Present : UserIs::Absent})
                  .Check();
    return aResult.empty();
}

std::string THCM6thModel::DoAnalyseNode(TSSignal& node, UserIs user) {
    return SignalHCM6thSupport::Run(
        &node, {SignalMethod::Hcm6thModel, user}, *oHcm6thParameters, [this](T_HCM6th_SIGNAL_IN&) {
            if (!HCm6thLib) return ComputeHcm6thInPlace(*oHcm6thParameters);
            return oHcm6thParameters->FromJSON(HCm6thLib->ComputeJSON(oHcm6thParameters->ToJSON()));
        });
}

std::string THCM6thModel::DoGetErrorMsg() const {
    constexpr std::pair<const char*, const char*> kSteps[] = {
        {"100", "Lanes and Volume error"},         {"103", "General Inputs error"},
        {"106", "Phase Settings error"},           {"109", "Traffic Characteristics error"},
        {"112", "Approach Characteristics error"}, {"115", "Calibration Parameters error"},
        {"118", "Actuated Coordinated error"}};
    for (const auto& [code, text] : kSteps)
        if (fLastError == code) return text;
    return {};
}

double THCM6thModel::GetIntersectionDelay() const {
    const TSSignal* node = GetNode();
    return node ? SIM_HCM6th::Of(*node).NodeDelay() : 0;
}

std::string THCM6thModel::GetIntersectionLOS() const {
    return SIM_HCM6th::LOSByDelay(static_cast<float>(GetIntersectionDelay()));
}

TCLaneGroup* THCM6thModel::DoGetParseData_GetCurrentLaneGroup(int currentPhaseIndex,
                                                              bool flagPhaseSettings) const {
    const TSSignal* node = GetNode();
    return node ? SIM_HCM6th::Of(*node).Slots(*node).GetCurrentLaneGroup(currentPhaseIndex,
                                                                         flagPhaseSettings)
                : nullptr;
}

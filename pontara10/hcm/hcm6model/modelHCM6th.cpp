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

std::string THCM6thModel::DoAnalyseNode(TSSignal& node, UserIs user) {
    return SignalHCM6thSupport::Run(
        &node, {SignalMethod::Hcm6thModel, user}, *oHcm6thParameters, [this](T_HCM6th_SIGNAL_IN&) {
            if (!HCm6thLib) return ComputeHcm6thInPlace(*oHcm6thParameters);
            return oHcm6thParameters->FromJSON(HCm6thLib->ComputeJSON(oHcm6thParameters->ToJSON()));
        });
}

double THCM6thModel::GetIntersectionDelay() const {
    const TSSignal* node = GetNode();
    return node ? SIM_HCM6th::Of(*node).NodeDelay() : 0;
}

#pragma once
#include "controllerHCM6th.h"
#include "PonModelBase.h"
#include "SignalResults.h"

class _HCM6thInterface;
struct THCM6thParameters;

// The HCM 6th analysis of one signal at a time, for its settings view and the map's node labels. It
// remembers the node by its number, so the node may go; its network must outlive the binding.
class THCM6thModel : public TModelBase {
public:
    THCM6thModel();
    ~THCM6thModel() override;

    // Analyses the node and binds to it. With a message the model is unbound and the node keeps its
    // former results.
    std::string SetNode(TSSignal* Value, bool aPromptUserForModifications);
    TSSignal* GetNode() const;
    double GetIntersectionDelay() const; // of the bound node, 0 without one

    std::string fLastError;
    THCM6thController oHCM6thController;

private:
    std::string DoAnalyseNode(TSSignal& node, UserIs user);

    std::unique_ptr<THCM6thParameters> oHcm6thParameters;
    std::unique_ptr<_HCM6thInterface> HCm6thLib; // none: our own component, without texts
    TCNetwork* network = nullptr;
    int nodeId = 0;
};

#pragma once
#include "PonChildForm.h"

class TSSignal;

// A view that is one of the main window's working windows, and makes its own view-model.
class TviewPontaraChildBaseForm : public TChildForm {
public:
    using TChildForm::TChildForm;

    virtual eChildWindow PropFormType() const = 0;
    void UpdateUI() override {}
    void FormPrepare(IMainWindow&) override {}
    std::string SetNodeApproachNetwork(int node_id, int approach_id, TSNetwork* network) override;
    void SetPropFormNodeId(int node) { fNodeID = node; } // 0 when another file is opened

protected:
    TSSignal* fNode() const; // null while none is bound, or when it is no signal any more

    TSNetwork* fNetwork = nullptr;
    int32_t fNodeID = 0, fApproachID = 0;
};

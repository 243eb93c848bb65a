#pragma once
#include "PonPropForm.h"

// What only the simulation needs to know of a node's lanes and links.
class TSimulateWnd : public TPropForm {
public:
    explicit TSimulateWnd(IMainWindow& main)
        : TPropForm(main, "TSimulateWnd", "SIMULATION SETTINGS") {}
    eChildWindow PropFormType() const override { return cwSimulate; }
    void UpdateData() override;

protected:
    SheetRows Rows() const override;
};

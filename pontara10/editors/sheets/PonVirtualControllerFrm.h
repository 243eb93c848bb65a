#pragma once
#include "PonPropForm.h"

class TOverlapWnd;

// The signal heads of a virtual controller with the channels that drive them, above its overlap
// sheet. It always shows the whole controller.
class TmVirtControllerForm : public TPropForm {
public:
    explicit TmVirtControllerForm(IMainWindow& main);
    eChildWindow PropFormType() const override { return cwVirtualController; }
    std::string SetNodeApproachNetwork(int node, int approach, TSNetwork* network) override;

    TOverlapWnd* const mPhaseOverlapsWnd;

protected:
    void SetupColumns(eChildWindow propType) override;
    SheetCell CellOf(int col) const override { return {*mPropFormNetwork, Node(), col}; }
    SheetRows Rows() const override;
    void Filled() override;
};

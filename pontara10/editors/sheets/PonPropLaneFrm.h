#pragma once
#include "PonPropForm.h"

// Lanes, streets and saturation flows of a node's movements.
class TPropLaneWnd : public TPropForm {
public:
    explicit TPropLaneWnd(IMainWindow& main);
    eChildWindow PropFormType() const override { return cwLane; }
    void UpdateData() override;

protected:
    SheetRows Rows() const override;
};

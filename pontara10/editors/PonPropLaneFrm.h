#pragma once
#include "PonPropForm.h"

class TCApproach;

// Lanes, streets and saturation flows of a node's movements.
class TPropLaneWnd : public TPropForm {
public:
    explicit TPropLaneWnd(IMainWindow& main);
    eChildWindow PropFormType() const override { return cwLane; }
    void UpdateData() override;

protected:
    void DataChanged(int col, int row, int value, const std::string& text) override;

private:
    void SetUnitRows(bool metric);
    void FillStreet(int col, const TCNode& node, const TCApproach& approach, bool main);
    void FillMovement(int col, const TCApproach& approach, const TCLaneGroup* group, int movement);
    void FillTurns(int col, const TCNode& node, const TCApproach& approach, const TCLaneGroup* group, int movement);
    void SetStreetName(TCApproach& approach, const std::string& name);

    bool bMetric = false; // the units for which the rows were built
};

// Gives name and speed of this approach to the whole street, both ways.
void PropagateAlongArterial(TCNode& node, int approach);

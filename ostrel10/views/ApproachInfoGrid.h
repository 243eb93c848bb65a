#pragma once
#include "SIM_Grid.h"

namespace ostrel {

enum ApproachRow {
    arInclude = 1,
    arName,
    arMajor,
    arPlatooning,
    arCoordSignal,
    arDistance,
    arRefuge,
    arSpeedLimit,
    arSpeed85,
    arMovementTitles,
    arMovements,
    arLanes,
    arGrowth,
    arRailCrossing // these have a cell for each movement
};

// The eight approaches side by side, three columns each: left, through, right.
class ApproachInfoGrid : public SIM_Grid {
public:
    ApproachInfoGrid(CGridCtrl& control, COstrelDoc& document);

    void ShowOnly(const std::vector<ApproachRow>& rows);
    void ClearCells() override;
    bool Update(const Intersection* intersection) override;
    int SetValue(Intersection& intersection, int row, int col) override;

private:
    void Setup();
    void ShadeRows(int col, int row, TCellLook& look) const;
    std::string TextOf(Approach& approach, int row, int turn) const;
};

} // namespace ostrel

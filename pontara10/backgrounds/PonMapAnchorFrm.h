#pragma once
#include "PonPoints.h"
#include "SuiteDialog.h"

class TRangeEdit;
class TSNetwork;

// Asks for the point of the network that lies at the reference pin of the map tiles.
class TSIM_SetMapAnchorWnd : public SuiteDialog {
public:
    TSIM_SetMapAnchorWnd(QWidget* owner, TSNetwork& aNet);

    bool Show(PointInfo2D& anchor); // false leaves it as it was

private:
    void ShowPoint(int x, int y);

    TRangeEdit *mWorldXEdit, *mWorldYEdit; // tenths of the network's unit
};

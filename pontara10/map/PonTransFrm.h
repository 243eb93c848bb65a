#pragma once
#include "PonPoints.h"
#include "SuiteDialog.h"

class QLineEdit;
class TCNetwork;

// Moves a base point to other coordinates, stretches and turns the map about it.
struct MapTransformation {
    PointInfo oldBase, newBase;
    double rotation = 0; // degrees, clockwise
    double scale = 1;

    void TransformPoint(PointInfo& point) const; // RangeError beyond the world's limits
};

// One step that can be undone; backgrounds are removed. False, and nothing has changed, when a
// point would leave the world.
bool TransformNetwork(TCNetwork& net, const MapTransformation& transformation);

class Ttransfrm : public SuiteDialog {
public:
    Ttransfrm(TCNetwork& net, const PointInfo& base, QWidget* owner);
    void Show(); // until it is closed; "OK" transforms
    MapTransformation Read() const;

private:
    TCNetwork& net;
    QLineEdit *OldX, *OldY, *NewX, *NewY, *ScaleEdt, *RotateEdt;
};

#pragma once
#include "PonUnsignalUnit.h"

// An intersection with signals.
class TSignalized : public TIntersection {
public:
    TSignalized(SIM_NetworkTerrain& terrain, int node) : TIntersection(terrain, node, DrawnKind::Signalised) {}

    void UpdateNodeSignalsBoxes() {}
    void DrawNodeSignalsArms(SIM_Scene&, bool /*print*/) {}
    bool PointOnSignal(const PointInfo&, int /*approach*/) const { return false; }
};

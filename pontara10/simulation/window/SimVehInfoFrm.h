#pragma once
#include "InfoBoxList.h"
#include "SimVehicleUnit.h"

namespace quillon {

// A vehicle: two columns of six values.
class TVehInfoBox : public TInfoBoxRow {
public:
    TVehInfoBox(int id, const SIM_NetworkTerrain& world) : vehID(id), terrain(world) {}

    void DrawBox(QPainter& canv, const QRect& rect) const override;
    bool IsChild(eObType ot, int id) const override { return ot == otVeh && id == vehID; }
    int GetHeight(int def) const override;

    using Texts = std::array<std::string, 12>; // the left column, then the right one
    static Texts ValuesOf(int id, const TVehStat& stat, const std::string& type, bool metric);
    Texts Values() const; // only "NA" for a vehicle that is not on a lane

private:
    int32_t vehID;
    const SIM_NetworkTerrain& terrain;
};

} // namespace quillon

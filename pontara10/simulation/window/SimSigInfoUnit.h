#pragma once
#include "InfoBoxList.h"
#include "SimSignalControllerUnit.h"

namespace quillon {

// A signal's controller: its clock, its calls and the active phase of each ring; of a real
// controller, its channels.
class TSigInfo : public TInfoBoxRow {
public:
    TSigInfo(int id, const SIM_NetworkTerrain& world) : nodeID(id), terrain(world) {}

    void DrawBox(QPainter& canv, const QRect& rect) const override;
    bool IsChild(eObType ot, int id) const override { return ot == otAct && id == nodeID; }
    int GetHeight(int h) const override { return UsesFourRows() ? h + 70 : h; }

    static std::string CycleText(const TActStat& stat);
    static std::string CallsText(uint32_t calls, int firstPhase); // eight phases
    // phase, movements, time, min, max, recall, gap, pedestrians
    using RingTexts = std::array<std::string, 8>;
    static RingTexts RingRow(const TActStat& stat, int ring);

private:
    bool UsesFourRows() const;

    int32_t nodeID;
    const SIM_NetworkTerrain& terrain;
};

} // namespace quillon

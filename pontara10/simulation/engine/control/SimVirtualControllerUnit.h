#pragma once
#include "PonVirtualControllerUnit.h"
#include "SimActuateUnit.h"

namespace quillon {

// Stands for a controller outside the program. Nothing connects one, and dark heads would let
// nobody pass: so the plan is timed as an actuated one, and the channels show that.
class TVirtualController : public TActuatedController, public VirtualControllerHeads {
public:
    TVirtualController(SimContext& context, const TCNode& node);

    bool GoesByPhases() const override { return true; }
    void GetSigStat(TActStat& state, int node) const override;
    void SetControllerTime(int32_t time) override;
    void IncrementControllerTime() override;
    // the timing's, and the channels'
    void WriteControllerHistoryRecord(TTrafHistoryManager& history, bool b3d) const override;
    void ReadControllerHistoryRecord(SIM_HistoryRecordType tag,
                                     std::span<const uint8_t> bytes) override;

private:
    void FillChannels();
};

} // namespace quillon

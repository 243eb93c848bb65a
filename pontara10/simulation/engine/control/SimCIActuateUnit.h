#pragma once
#include "ActuatedCIData.h"
#include "SimActuateUnit.h"

namespace quillon {

// A real controller in a test box runs the signals: it gets the calls of every tick, and phase p
// shows what its channel p shows. None of the actuated controller's timing runs.
class TActuatedCI : public TActuatedController {
public:
    static constexpr int kLongestDuration = 30000; // ticks

    // Starts the port's thread. Null, with a line in the log, when there can be none.
    static std::shared_ptr<TActuatedCI> Create(SimContext& context, const TCNode& node, int port,
                                               int type, int map);
    // which outlives it
    TActuatedCI(SimContext& context, const TCNode& node, TActuatedCIData& block);
    ~TActuatedCI() override; // ends the thread

    SIM_SignalIndicationEnum GetIndicationForLights(int phase, int& duration,
                                                    bool& isNext) const override;
    bool ControllerPedestrianWalkSignal(int phase) const override;
    void GetSigStat(TActStat& state, int node) const override;
    void SetControllerTime(int32_t) override { mTicksWithoutAnswer = mTicksOnlyRed = 0; }
    void IncrementControllerTime() override;
    void WriteControllerHistoryRecord(TTrafHistoryManager& history, bool b3d) const override;
    void ReadControllerHistoryRecord(SIM_HistoryRecordType tag,
                                     std::span<const uint8_t> bytes) override;
    bool UsesTestBox() const override { return true; }

    bool CallsPlaced(const LaneDetectInfo& lane) const override;
    bool PlaceDetectorCall(const LaneDetectInfo& lane, int detector) override;
    void PedCall(int phase) override;
    void UpdateControlDetectors() override;

private:
    struct Input {
        bool pedestrianCall = false, detectorCall = false;
    };
    bool IsCalled(int input) const {
        return mControllerDetectors.Holds(input) && mControllerDetectors[input].detectorCall;
    }
    int ChannelState(int channel) const; // red for one that the box doesn't have
    void ReportSilence();
    void ReportOnlyRed();

    TActuatedCIData mActuatedCIData{}; // calls and channels of this tick
    // since the channel changed
    IndexedArray<int32_t, 1, kBoxChannels> mActuatedControllerPhaseClocks{};
    IndexedArray<Input, 1, 64> mControllerDetectors{};
    TActuatedCIData& mExternalCIData;
    TActuatedCIData mPrevActuatedCIData{};
    int mTicksWithoutAnswer = 0, mTicksOnlyRed = 0;
};

// The walk signals of the phases 2, 4, 6 and 8 are on the channels 13 to 16.
constexpr int WalkChannel(int phase) {
    return phase <= 8 && phase % 2 == 0 ? 12 + phase / 2 : phase;
}

} // namespace quillon

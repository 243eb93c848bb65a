#pragma once
#include "PonSignalControllerUnit.h"
#include "PonVirtualControllerDataUnit.h"
#include <algorithm>
#include <array>

// A controller outside the program. The editor keeps what the user says about its outputs, and their last known states.
class TVirtualController : public TActuatedCI {
public:
    explicit TVirtualController(const TCNode& node) : TActuatedCI(node), mVirtualControllerNodeId(node.mNodeId) {}

    std::string WriteVirtualController(const std::filesystem::path& network) const {
        return mVirtualControllerData.WriteVirtualControllerData(network, mVirtualControllerNodeId);
    }
    bool ReadVirtualController(const std::filesystem::path& network) {
        return mVirtualControllerData.ReadVirtualControllerData(network, mVirtualControllerNodeId);
    }

    virtual int32_t InitTOLVAR() { return -1; } // connects it
    // What the controller shows; nothing as long as none is connected.
    virtual bool GetHeadChannelValues(int /*head*/, SIM_SignalBoxValues& /*shown*/) const { return false; }
    virtual bool GetCrosswalkChannelValue(int /*approach*/, uint8_t& /*shown*/) const { return false; }

    void WriteControllerHistoryRecord(TTrafHistoryManager& history, bool for3d) const override {
        if (for3d) return;
        SIM_CIControllerRecord record{.node = Narrow<int16_t>(mVirtualControllerNodeId)};
        std::ranges::copy(mVirtualControllerChannelState, record.channels);
        history.AddRecord(record);
    }
    void ReadControllerHistoryRecord(SIM_HistoryRecordType tag, std::span<const uint8_t> bytes) override {
        if (SIM_CIControllerRecord record; tag == SIM_CI_CONTROLLER_RECORD && TakeRecord(bytes, record))
            std::ranges::copy(record.channels, mVirtualControllerChannelState.begin());
    }

    const int32_t mVirtualControllerNodeId; // names the file
    SIM_VirtualControllerData mVirtualControllerData;
    std::array<uint8_t, 16> mVirtualControllerChannelState{};
};

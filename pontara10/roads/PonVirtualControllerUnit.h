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

    // The tag, the node in two bytes, then a state for each channel.
    void WriteControllerHistoryRecord(TTrafHistoryManager& history, bool for3d) const override {
        if (for3d) return;
        std::array<uint8_t, kStatesAt + kChannels> record{SIM_CI_CONTROLLER_RECORD,
                                                          static_cast<uint8_t>(mVirtualControllerNodeId),
                                                          static_cast<uint8_t>(mVirtualControllerNodeId >> 8)};
        std::ranges::copy(mVirtualControllerChannelState, record.begin() + kStatesAt);
        history.AddRecord(record, SIM_CI_CONTROLLER_RECORD);
    }
    void ReadControllerHistoryRecord(SIM_HistoryRecordType tag, std::span<const uint8_t> record) override {
        if (tag == SIM_CI_CONTROLLER_RECORD && record.size() >= kStatesAt + kChannels)
            std::ranges::copy(record.subspan(kStatesAt, kChannels), mVirtualControllerChannelState.begin());
    }

    const int32_t mVirtualControllerNodeId; // names the file
    SIM_VirtualControllerData mVirtualControllerData;
    static constexpr size_t kChannels = 16, kStatesAt = 3;
    std::array<uint8_t, kChannels> mVirtualControllerChannelState{};
};

#pragma once
#include "PonSignalControllerUnit.h"
#include "PonVirtualControllerDataUnit.h"
#include <array>

// The outputs of a controller outside the program: what the user says about them, and their last
// known states.
class VirtualControllerHeads {
public:
    explicit VirtualControllerHeads(int node) : mVirtualControllerNodeId(node) {}
    virtual ~VirtualControllerHeads() = default;

    std::string WriteVirtualController(const std::filesystem::path& network) const {
        return mVirtualControllerData.WriteVirtualControllerData(network, mVirtualControllerNodeId);
    }
    bool ReadVirtualController(const std::filesystem::path& network) {
        return mVirtualControllerData.ReadVirtualControllerData(network, mVirtualControllerNodeId);
    }

    virtual int32_t InitTOLVAR() { return -1; } // connects it
    // the plan is timed in its place, the crosswalks too
    virtual bool GoesByPhases() const { return false; }
    virtual bool GetCrosswalkChannelValue(int /*approach*/, uint8_t& /*shown*/) const {
        return false;
    }

    const int32_t mVirtualControllerNodeId; // names the file
    SIM_VirtualControllerData mVirtualControllerData;
    std::array<uint8_t, 16> mVirtualControllerChannelState{};
};

// The editor's, which runs nothing.
class TVirtualController : public TActuatedCI, public VirtualControllerHeads {
public:
    explicit TVirtualController(const TCNode& node)
        : TActuatedCI(node), VirtualControllerHeads(node.mNodeId) {
        mVirtualHeads = this;
    }
};

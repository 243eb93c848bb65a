#pragma once
#include "PonSignalControllerUnit.h"
#include "PonVirtualControllerDataUnit.h"

// A controller outside the program. The editor only keeps what the user says about its outputs.
class TVirtualController : public TActuatedController {
public:
    explicit TVirtualController(const TCNode& node) : TActuatedController(node), mVirtualControllerNodeId(node.mNodeId) {}

    std::string WriteVirtualController(const std::filesystem::path& network) const {
        return mVirtualControllerData.WriteVirtualControllerData(network, mVirtualControllerNodeId);
    }
    bool ReadVirtualController(const std::filesystem::path& network) {
        return mVirtualControllerData.ReadVirtualControllerData(network, mVirtualControllerNodeId);
    }

    const int32_t mVirtualControllerNodeId; // names the file
    SIM_VirtualControllerData mVirtualControllerData;
};

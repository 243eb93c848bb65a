#pragma once
#include "ControllerWrapper.h"
#include <mutex>
#include <vector>

namespace tolvar {

struct DataCall {
    int code, index = 0, subIndex = 0, spare1 = 0, spare2 = 0;
    unsigned value = 0;
};

// The controllers of a host by their ids, in the order of their making, and the network between
// them. One lock covers each whole call, so any thread may call. What has no controller answers -1.
class ControllerTable {
public:
    explicit ControllerTable(ControllerFactory make = MakeController) : make(std::move(make)) {}

    // it is stepped along with the host's first controller
    void AddConfigured(int id, const Device& device);
    int Remove(int id);

    // See Tolvar.h
    int InitControl(int id, int type, uint32_t address, int udpPort);
    int GetData(int id, const DataCall& call);
    int SetData(int id, const DataCall& call);
    int GetStruct(int id, int code, void* buffer, int length);
    int SetStruct(int id, int code, void* buffer);

    uint32_t Address(int id) const; // kNoAddress for an unknown id
    std::vector<std::pair<int, Device>> Devices() const;

private:
    struct ControllerEntry {
        ControllerWrapper wrapper;
        int id;
        bool mActive = false;     // takes part in the first controller's steps
        bool mConfigured = false; // came from the configuration file
        bool mNeedsReset = false; // before the next write
        bool mRunning = true;     // takes configuration codes
    };
    enum class Origin { Host, Configuration };

    ControllerEntry& Insert(int id, const Device& device, Origin origin);
    ControllerEntry* Find(int id);
    EmulatorHost* Controller(int id);
    ControllerEntry& After(const ControllerEntry& entry); // the first one after the last
    int NextId(int id);
    void Broadcast(const ControllerEntry& first, const DataCall& call);
    int Write(const ControllerEntry& entry, const DataCall& call);
    void RouteDatagram(const ControllerEntry& sender);

    const ControllerFactory make;
    mutable std::mutex lock;
    std::vector<ControllerEntry> entries;
    int firstId = -1;
};

} // namespace tolvar

#pragma once
#include "SharedMemoryBlock.h"
#include "TestboxExchange.h"
#include <map>
#include <mutex>
#include <optional>
#include <thread>

namespace tessel {

// The slots of a process's test boxes, each with the thread that serves it. Its end waits for them
// all.
class TestboxPorts {
public:
    TActuatedCIData& Start(int port, int node, int typ, int map); // see start_tessel_interface

private:
    static constexpr int kSlots = 255; // of the shared block; slot 0 is never used
    static bool HasSlot(int port) { return port >= 1 && port < kSlots; }
    TestboxSlot& Slot(int port);

    std::mutex lock;
    SharedMemoryBlock block{"TestboxGlobal"};
    std::map<int, TestboxSlot> privateSlots; // for what the block can't hold
    std::optional<IoMapFile> maps;           // read at the first start
    std::map<int, std::jthread> threads;     // last, so that they end first
};

} // namespace tessel

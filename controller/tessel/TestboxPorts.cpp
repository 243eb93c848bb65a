#include "TestboxPorts.h"

namespace tessel {
namespace {

void TestboxThread(std::stop_token stop, TActuatedCIData* shared,
                   std::unique_ptr<TestboxExchange> exchange) {
    while (ReadShared(shared->thread_Active) && !stop.stop_requested()) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        exchange->SendTestboxFrame();
        exchange->ReceiveTestboxFrame();
    }
    exchange.reset(); // gives the port back
    WriteShared(shared->active, 0);
}

} // namespace

TActuatedCIData& TestboxPorts::Start(int port, int node, int typ, int map) {
    const std::lock_guard hold(lock);
    threads.erase(port); // ends and waits for an earlier one
    TestboxSlot& slot = Slot(port);
    TActuatedCIData& shared = slot.shared;
    shared.port = port;
    shared.id = slot.mNodeCopy = node;
    shared.typ = typ;
    shared.map = map;
    shared.active = shared.thread_Active = HasSlot(port);
    // until the box says something else
    for (uint8_t& channel : shared.mChannelsState) WriteShared(channel, kChannelRed);
    if (!HasSlot(port)) return shared;

    try {
        if (!maps) ReadIoMapFile(maps.emplace());
        threads[port] =
            std::jthread(TestboxThread, &shared, std::make_unique<TestboxExchange>(slot, *maps));
    } catch (const std::exception&) { shared.active = shared.thread_Active = 0; }
    return shared;
}

TestboxSlot& TestboxPorts::Slot(int port) {
    if (HasSlot(port) && block.Open(kSlots * sizeof(TestboxSlot)))
        return static_cast<TestboxSlot*>(block.View())[port];
    return privateSlots[port];
}

} // namespace tessel

#include "PanelServer.h"
#include <atomic>
#include <cstdio>

namespace tolvar {

PanelServer::PanelServer(ControllerTable& table) : table(table) {
    try {
        if (block.Open(sizeof(PanelExchange)))
            thread = std::thread(&PanelServer::PollSharedMemory, this);
    } catch (const std::system_error&) { // no panel
    }
}

PanelServer::~PanelServer() {
    Stop();
    if (thread.joinable()) thread.join();
}

void PanelServer::Stop() {
    const std::lock_guard hold(lock);
    running = false;
    stopped.notify_one();
}

void PanelServer::PollSharedMemory() {
    constexpr std::chrono::milliseconds kCycle(50);
    for (;;) {
        if (currentId == -1)
            currentId = table.GetData(0, {kCodeNextId});
        else
            Serve(*static_cast<PanelExchange*>(block.View()));

        std::unique_lock hold(lock);
        if (stopped.wait_for(hold, kCycle, [this] { return !running; })) return;
    }
}

// The command is cleared last: a viewer that sees it gone also sees the controller that it has
// asked for.
void PanelServer::Serve(PanelExchange& exchange) {
    const std::atomic_ref sharedCommand(exchange.mCommand);
    const int32_t command = sharedCommand;
    if (command == PanelExchange::kNextController)
        currentId = table.GetData(currentId, {kCodeNextId});
    else if (command != 0)
        table.SetData(currentId, {.code = kCodePanelKey, .value = unsigned(command)});

    table.GetStruct(currentId, kCodeScreen, &exchange.mScreen, sizeof exchange.mScreen);
    std::snprintf(exchange.mAddressText, sizeof exchange.mAddressText, "%s",
                  AddressText(table.Address(currentId)).c_str());
    std::atomic_ref(exchange.mCurrentId).store(currentId);
    if (command != 0) sharedCommand = 0;
}

} // namespace tolvar

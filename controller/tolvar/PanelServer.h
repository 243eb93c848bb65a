#pragma once
#include "ControllerTable.h"
#include "SharedMemoryBlock.h"
#include "Tolvar.h"
#include <condition_variable>
#include <thread>

namespace tolvar {

// A thread that shows one controller's front panel in the shared PanelExchange and takes a viewer's
// keys. When the block or the thread can't be had, there is no panel and all else works.
class PanelServer {
public:
    explicit PanelServer(ControllerTable& table); // which outlives it
    ~PanelServer();                               // waits for the thread

    void Stop(); // does not

private:
    void PollSharedMemory();
    void Serve(PanelExchange& exchange);

    ControllerTable& table;
    SharedMemoryBlock block{PanelExchange::kBlockName};
    int currentId = -1;
    std::mutex lock;
    std::condition_variable stopped;
    bool running = true;
    std::thread thread;
};

} // namespace tolvar

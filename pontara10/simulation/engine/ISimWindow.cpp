#include "ISimWindow.h"
#include "PonDXFUnit.h"
#include "Tessel.h"
#include <chrono>
#include <thread>

namespace quillon {

void ISimWindow::UpdatePaintMap(std::unique_ptr<SIM_Scene>) {}

bool ISimWindow::TestBoxReady(int32_t time) {
    return testbox_ready(time, 1) == 1;
}

uint32_t ISimWindow::TickCount() const {
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    return static_cast<uint32_t>(
        std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
}

void ISimWindow::Sleep(int milliseconds) {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

} // namespace quillon

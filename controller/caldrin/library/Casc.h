#pragma once
#include "EmulatorHost.h"
#include <memory>

namespace caldrin {
class ControllerInstance;
}

// One emulated actuated signal controller. Copies drive the same controller, which lives as long as
// any of them.
class Casc final : public EmulatorHost {
public:
    Casc();
    Casc(const Casc&);
    Casc& operator=(const Casc&);
    ~Casc();

    void vcInitControl(char* name, uint8_t ioType) override; // a second call makes a new controller
    void vcGetScreen(BRENIX_SCREEN* screen) override;
    void vcGetUdpioTx(BRENIX_UDPIO* datagram) override;
    void vcReset() override;
    void vcRunAll() override;
    void vcSetUdpioRx(BRENIX_UDPIO* datagram) override;
    int TOLVARgetData(int id, int code, int index1, int index2, int spare1, int spare2,
                      unsigned value) override;
    int TOLVARsetData(int id, int code, int index1, int index2, int spare1, int spare2,
                      unsigned value) override;
    int TOLVARgetStruct(int id, int code, void* buffer, int length) override;
    int TOLVARsetStruct(int id, int code, void* buffer, int length) override;

private:
    std::shared_ptr<caldrin::ControllerInstance> instance;
    char name[32] = {};
    uint8_t ioType = 0;
};

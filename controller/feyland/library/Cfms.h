#pragma once
#include "EmulatorHost.h"
#include <memory>

namespace feyland {
class FmsInstance;
}

// One emulated field management station. Copies drive the same station, which lives as long as any
// of them.
class Cfms final : public EmulatorHost {
public:
    Cfms();
    Cfms(const Cfms&);
    Cfms& operator=(const Cfms&);
    ~Cfms();

    void vcInitControl(char* name, uint8_t type) override; // a second call makes a new station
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
    std::shared_ptr<feyland::FmsInstance> instance;
    char name[32] = {};
    uint8_t type = 0;
};

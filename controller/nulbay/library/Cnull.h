#pragma once
#include "EmulatorHost.h"

// A controller that answers nothing: a blank screen, no datagram, -1 for all data.
class Cnull final : public EmulatorHost {
public:
    Cnull();

    void vcInitControl(char*, uint8_t) override {}
    void vcGetScreen(BRENIX_SCREEN* screen) override;
    void vcGetUdpioTx(BRENIX_UDPIO* datagram) override;
    void vcReset() override {}
    void vcRunAll() override {}
    void vcSetUdpioRx(BRENIX_UDPIO*) override {}
    int TOLVARgetData(int, int, int, int, int, int, unsigned) override { return -1; }
    int TOLVARsetData(int, int, int, int, int, int, unsigned) override { return -1; }
    int TOLVARgetStruct(int, int, void*, int) override { return -1; }
    int TOLVARsetStruct(int, int, void*, int) override { return -1; }
};

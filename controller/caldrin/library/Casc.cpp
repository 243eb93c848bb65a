#include "Casc.h"
#include "host/ControllerInstance.h"
#include <cstdio>

using caldrin::Controller;
using firmware::HostCall;

// Not inline: hosts import them.
Casc::Casc() = default;
Casc::Casc(const Casc&) = default;
Casc& Casc::operator=(const Casc&) = default;
Casc::~Casc() = default;

void Casc::vcInitControl(char* newName, uint8_t newIoType) {
    if (!newName) return;
    try {
        instance = std::make_shared<Controller>(newName);
    } catch (const std::exception&) {
        instance.reset();
        return;
    }
    std::printf("asc init with %s fio type %d\n", newName, newIoType);
    std::snprintf(name, sizeof name, "%s", newName);
    ioType = newIoType;
}

void Casc::vcGetScreen(BRENIX_SCREEN* screen) {
    if (screen) HostCall(instance.get(), [&](Controller& c) { c.GetScreen(*screen); });
}

void Casc::vcGetUdpioTx(BRENIX_UDPIO* datagram) {
    if (datagram) HostCall(instance.get(), [&](Controller& c) { c.GetUdpTx(*datagram); });
}

void Casc::vcReset() {
    HostCall(instance.get(), [](Controller& c) { c.Reset(); });
}

void Casc::vcRunAll() {
    HostCall(instance.get(), [](Controller& c) { c.Run(); });
}

void Casc::vcSetUdpioRx(BRENIX_UDPIO* datagram) {
    if (datagram) HostCall(instance.get(), [&](Controller& c) { c.SetUdpRx(*datagram); });
}

int Casc::TOLVARgetData(int, int code, int index, int, int, int, unsigned) {
    return HostCall(instance.get(), [&](Controller& c) { return c.GetData(code, index); });
}

int Casc::TOLVARsetData(int, int code, int index1, int index2, int, int, unsigned value) {
    return HostCall(instance.get(),
                    [&](Controller& c) { return c.SetData(code, index1, index2, value); });
}

int Casc::TOLVARgetStruct(int, int, void*, int) {
    return 0;
}

int Casc::TOLVARsetStruct(int, int, void*, int) {
    return 0;
}

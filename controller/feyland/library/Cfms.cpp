#include "Cfms.h"
#include "host/FmsInstance.h"
#include <cstdio>

using feyland::Station;
using firmware::HostCall;

// Not inline: hosts import them.
Cfms::Cfms() = default;
Cfms::Cfms(const Cfms&) = default;
Cfms& Cfms::operator=(const Cfms&) = default;
Cfms::~Cfms() = default;

void Cfms::vcInitControl(char* newName, uint8_t newType) {
    if (!newName) return;
    try {
        instance = std::make_shared<Station>(newName);
    } catch (const std::exception&) {
        instance.reset();
        return;
    }
    std::printf("fms init with %s %c\n", newName, newType);
    std::snprintf(name, sizeof name, "%s", newName);
    type = newType;
}

void Cfms::vcGetScreen(BRENIX_SCREEN* screen) {
    if (screen) HostCall(instance.get(), [&](Station& s) { s.GetScreen(*screen); });
}

void Cfms::vcGetUdpioTx(BRENIX_UDPIO* datagram) {
    if (datagram) HostCall(instance.get(), [&](Station& s) { s.GetUdpTx(*datagram); });
}

void Cfms::vcReset() {
    HostCall(instance.get(), [](Station& s) { s.Reset(); });
}

void Cfms::vcRunAll() {
    HostCall(instance.get(), [](Station& s) { s.Run(); });
}

void Cfms::vcSetUdpioRx(BRENIX_UDPIO* datagram) {
    if (datagram) HostCall(instance.get(), [&](Station& s) { s.SetUdpRx(*datagram); });
}

int Cfms::TOLVARgetData(int, int code, int index, int, int, int, unsigned) {
    return HostCall(instance.get(), [&](Station& s) { return s.GetData(code, index); });
}

int Cfms::TOLVARsetData(int, int code, int index1, int index2, int, int, unsigned value) {
    return HostCall(instance.get(),
                    [&](Station& s) { return s.SetData(code, index1, index2, value); });
}

int Cfms::TOLVARgetStruct(int, int, void*, int) {
    return 0;
}

int Cfms::TOLVARsetStruct(int, int, void*, int) {
    return 0;
}

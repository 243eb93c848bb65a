#include "ControllerWrapper.h"
#include "Casc.h"
#include "Cfms.h"
#include "Cnull.h"
#include <arpa/inet.h>
#include <cstdio>

namespace tolvar {

std::shared_ptr<EmulatorHost> MakeController(int typeIndex) {
    switch (typeIndex) {
    case kAscDevice: return std::make_shared<Casc>();
    case kSsmDevice: return std::make_shared<Cfms>();
    case kNullDevice: return std::make_shared<Cnull>();
    default: return nullptr;
    }
}

uint32_t AddressOfText(const std::string& dotted) {
    return ::inet_addr(dotted.c_str());
}

std::string AddressText(uint32_t address) {
    char text[INET_ADDRSTRLEN];
    return ::inet_ntop(AF_INET, &address, text, sizeof text);
}

ControllerWrapper::ControllerWrapper(const Device& device, const ControllerFactory& make)
    : Device(device), mController(make(mTypeIndex)) {
    constexpr uint8_t kIoType = 2;
    std::printf("We have a %s named %s, db %s, port %d adr %08x\n", DeviceTypeNames[mTypeIndex],
                mName.c_str(), mDatabase.c_str(), mUdpPort, mAddress);
    if (mController) mController->vcInitControl(mDatabase.data(), kIoType);
}

} // namespace tolvar

#pragma once
#include "EmulatorHost.h"
#include <array>
#include <functional>
#include <memory>
#include <string>

namespace tolvar {

constexpr std::array<const char*, 16> DeviceTypeNames = {
    "unknown",    "asc", "ramp", "dms", "tss",           "ess",  "global", "cctv",
    "cctvSwitch", "dcm", "ssm",  "scp", "networkCamera", "elms", "null",   "unknown"};
// places in that table
enum DeviceType { kAscDevice = 1, kSsmDevice = 10, kNullDevice = 14, kUnknownDevice = 15 };

// Addresses are IPv4, in network byte order.
constexpr uint32_t kNoAddress = 0xFFFFFFFF;
uint32_t AddressOfText(const std::string& dotted); // kNoAddress when it is none
std::string AddressText(uint32_t address);

struct Device {
    int mTypeIndex = 0;
    std::string mName, mDatabase;
    uint32_t mAddress = 0;
    int mUdpPort = 0; // only kept: datagrams find their way by the address alone
};

// Null for a type without an emulator. Unlike unique_ptr, shared_ptr deletes the object as what it
// is.
std::shared_ptr<EmulatorHost> MakeController(int typeIndex);
using ControllerFactory = std::function<decltype(MakeController)>;

// A device with its emulated controller, if its type has one.
struct ControllerWrapper : Device {
    // says so on standard output
    ControllerWrapper(const Device& device, const ControllerFactory& make);

    std::shared_ptr<EmulatorHost> mController;
};

} // namespace tolvar

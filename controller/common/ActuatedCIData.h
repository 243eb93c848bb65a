#pragma once
#include <atomic>
#include <cstddef>
#include <cstdint>

enum ChannelState : uint8_t { kChannelGreen, kChannelYellow, kChannelRed };
constexpr int kBoxChannels = 16; // that a test box reports

// What a simulation and the thread of a test box tell each other about one real controller. There
// is no lock: each field has one writer, and both sides go through ReadShared and WriteShared.
// Channel and input n stand at n - 1.
struct TActuatedCIData {
    int32_t port, id;      // serial port from 1; node
    int32_t typ, map;      // 1 and 2 are the controller types of the I/O map file, any other goes
                           // unmapped; 0 to 10
    int32_t active;        // the box has answered the last frame
    int32_t thread_Active; // the simulation ends the thread with 0
    uint8_t mChannelsState[64];
    uint8_t phaseCall[64], pedCall[64]; // the simulation's; 8 pedestrian calls reach the box
};
static_assert(sizeof(TActuatedCIData) == 216 && offsetof(TActuatedCIData, mChannelsState) == 24 &&
              offsetof(TActuatedCIData, phaseCall) == 88 &&
              offsetof(TActuatedCIData, pedCall) == 152);

template <class T> T ReadShared(T& field) {
    return std::atomic_ref(field).load(std::memory_order_acquire);
}
template <class T> void WriteShared(T& field, std::type_identity_t<T> value) {
    std::atomic_ref(field).store(value, std::memory_order_release);
}

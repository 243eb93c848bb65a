#pragma once
#include "FirmwareBasics.h"
#include <string_view>

// Where a real unit turns to its hardware or its operating system. The emulation has neither: the
// answers are fixed.
namespace firmware {

inline int RtcInit(int) {
    return 0;
}
inline int RtcWrite() {
    return 0;
}
inline uint32_t GetProcessIdentity() {
    return 1;
}
inline int OpenDataModuleHook(std::string_view /*name*/) { // the module is part of the unit's state
    return 0;
}
template <class Handler> void InstallEventHandler(Handler) {} // no event ever comes
inline int CreateAlarm(int /*event*/, int /*period*/) {
    return 0;
}
inline int QueueSetName(std::span<char, 16> queueName, std::string_view name) {
    queueName[name.copy(queueName.data(), queueName.size() - 1)] = 0;
    return 0;
}
inline void QueueLock(int /*queue*/) {} // a unit has one thread
inline void QueueUnlock(int /*queue*/) {}
inline int ProcessStub(uint32_t /*process*/, int /*event*/) {
    return 0;
}
inline int StatusLightHook(bool /*lit*/) {
    return 0;
}
inline int TerminalBytesReady(uint32_t /*port*/) {
    return 0;
}
inline int TerminalRead(uint32_t /*port*/, uint8_t& /*typed*/) {
    return 0;
}
inline int MediumWrite(ConstBytes) { // there is no medium
    return 1;
}
inline int MediumRead(Bytes) {
    return 1;
}
inline int FlushFiles() {
    return 0;
}
inline void TimingStub() {}
inline void PanelStub() {}
inline void LogOutputHook(uint8_t) {}

} // namespace firmware

#pragma once
#include "FirmwareBasics.h"

// Where a real unit turns to its hardware or its operating system. The emulation has neither: the answers are fixed.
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
inline int MediumWrite(ConstBytes) {
    return 1;
} // there is no medium
inline int MediumRead(Bytes) {
    return 1;
}
inline int FlushFiles() {
    return 0;
}
inline void TimingStub() {}
inline void LogOutputHook(uint8_t) {}

} // namespace firmware

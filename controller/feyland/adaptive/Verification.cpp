#include "adaptive/SectionMaster.h"

namespace feyland {
namespace {

constexpr int kHour = 3600, kClockTolerance = 8; // seconds
constexpr int kLongestFreeCycle = 30;            // an SSL that reports no more is not coordinated

enum class Verdict { InStep, NotYet, Failed };

// An SSL that knows no daylight saving is taken as it is.
void CheckClock(SectionMaster& master, SslRecord& record) {
    const auto behindBy = [&](int seconds) {
        return std::abs(int64_t(master.now) - record.controllerTime - seconds) < kClockTolerance;
    };
    const auto log = [&](const char* text) {
        master.Log(
            text, {.data = record.controllerTime, .time = master.now, .sslIndex = record.sslIndex});
    };
    record.timeAdjust = behindBy(kHour) ? kHour : 0;
    record.controllerTime += record.timeAdjust;
    if (record.timeAdjust) log("SG_SL_VerifyStatus: ssl time adjust");
    if (!behindBy(0))
        log("SG_SL_VerifyStatus: ssl time outside of window, controller time in data");
}

Verdict SG_SL_VerifyStatus(SectionMaster& master, Ssl ssl) {
    SslRecord& record = ssl.record;
    const auto fault = [&](SslError error, const char* text, uint32_t data,
                           Verdict verdict = Verdict::Failed) {
        master.Log(text, {.data = data, .sslIndex = record.sslIndex});
        master.Fail(ssl, error);
        return verdict;
    };
    const auto mismatch = [&](Verdict verdict) {
        const uint32_t indexes = uint32_t(record.configEcho) << 24 | record.configSeq << 16 |
                                 record.patternEcho << 8 | record.patternIndex;
        return fault(kIndexMismatch, "SG_SL_VerifyStatus: index did not match", indexes, verdict);
    };
    CheckClock(master, record);
    const bool awaitsCommands = record.statusFlags & kReadyForCommands;
    if (awaitsCommands) record.ready = 1;

    if (record.configEcho != record.configSeq || record.setupEcho != record.setupSeq)
        return mismatch(Verdict::Failed);
    if (awaitsCommands && record.patternActive)
        return fault(kCommandNotRunning, "SG_SL_VerifyStatus: ssl not running an active command",
                     record.statusFlags);
    if (record.reportedCycle <= kLongestFreeCycle || record.controllerTime == 0 ||
        record.reportedCoordPhase == 0)
        return fault(kNotCoordinated, "SG_SL_VerifyStatus: not in coord", record.reportedCycle);
    if (record.statusFlags & kSslFaults)
        return fault(kStatusError, "SG_SL_VerifyStatus: ssl sending back a status error",
                     record.statusFlags);
    if (!record.patternActive && !awaitsCommands) return Verdict::NotYet;
    if (record.patternActive && record.patternEcho != record.patternIndex)
        return mismatch(Verdict::NotYet);
    if (!(record.statusFlags & kNotInStep)) return Verdict::InStep;
    master.Log("SG_SL_VerifyStatus: ssl not in sync",
               {.data = record.statusFlags, .time = master.now, .sslIndex = record.sslIndex});
    return Verdict::NotYet;
}

// The one path whose coordinated phases all SSLs report.
bool SelectPath(SectionMaster& master) {
    int fitting = 0, last = 0;
    for (int path = 1; path <= kPaths; ++path) {
        const auto onPath = [&](Ssl ssl) {
            return ssl.record.reportedCoordPhase == ssl.config.coordPhase[path - 1];
        };
        if (std::ranges::all_of(master.Listed(), onPath)) ++fitting, last = path;
    }
    master.context.activePath = uint8_t(fitting == 1 ? last : 0);
    if (fitting != 1) master.Fail(kNoSinglePath);
    return fitting == 1;
}

} // namespace

SsmState SG_SM_VerifyStatus(SectionMaster& master) {
    bool verified = true;
    master.context.inStep = 1;
    for (const Ssl ssl : master.Listed()) {
        const Verdict verdict = SG_SL_VerifyStatus(master, ssl);
        if (!ssl.record.ready || verdict == Verdict::NotYet) master.context.inStep = 0;
        if (verdict != Verdict::Failed) continue;
        master.Log("SG_SM_VerifyStatus: ssl failed verification",
                   {.ssmIndex = master.section, .sslIndex = ssl.record.sslIndex});
        master.Fail(kVerificationFailed);
        verified = false;
    }
    if (verified && SelectPath(master)) return SG_STATE_BUILDCMDPATTERN;
    master.Log("SG_SM_VerifyStatus: ssm verify fail", {.ssmIndex = master.section});
    return SG_STATE_FAIL;
}

} // namespace feyland

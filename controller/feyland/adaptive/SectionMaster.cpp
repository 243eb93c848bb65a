#include "adaptive/SectionMaster.h"
#include "adaptive/Adaptive.h"
#include "adaptive/HistoryRecords.h"

namespace feyland {
namespace {

constexpr int kLongestTick = 2; // seconds between two runs, beyond which the clock has jumped
constexpr int kDataRunsBetweenPolls = 10, kDataPollsBetweenRecords = 10;

constexpr const char* kStateNames[] = {
    "SG_STATE_INIT",
    "SG_STATE_FAIL",
    "SG_STATE_CMDSETUP",
    "  SG_STATE_POLLCONFIG",
    "    SG_STATE_POLLSTATUS",
    "      SG_STATE_VERIFYSTATUS",
    "            SG_STATE_WAITPLANCALC",
    "              SG_STATE_PLANCALC",
    "          SG_STATE_CMDPATTERN",
    "SG_STATE_RESET",
    "        SG_STATE_BUILDCMDPATTERN",
};

uint8_t CurrentMode(const SectionMaster& master) {
    const uint8_t configured = master.ssmConfig.ssmMode;
    const uint8_t mode = configured == kByTimeOfDay
                             ? master.station.work.sections.control[master.section].adaptiveMode
                             : configured;
    return mode >= kProgression && mode <= kCriticalMovement ? mode : uint8_t(kAdaptiveOff);
}

void SG_SM_Init(SectionMaster& master) {
    SsmContext& context = master.context;
    const uint8_t lastError = context.lastError;
    const ErrorMoment errorMoment = context.errorMoment;
    SslErrors errors[kSslsOfSection];
    std::ranges::transform(context.ssl, errors, &SslRecord::errors);
    Clear(context);
    context.lastError = lastError;
    context.errorMoment = errorMoment;
    for (int index = 0; index < kSslsOfSection; ++index) context.ssl[index].errors = errors[index];

    context.ssmIndex = uint8_t(master.section);
    Copy(context.sslList, master.ssmConfig.sslNum);
    if (master.Listed().empty()) {
        master.Fail(kEmptyList);
        context.state = SG_STATE_RESET;
        return;
    }
    for (const Ssl ssl : master.Listed()) ssl.record.sslIndex = uint8_t(master.IndexOf(ssl));
    context.lastTick = master.now;
    context.mode = CurrentMode(master);
    context.state = SG_STATE_INIT;
}

bool ConfigurationHolds(SectionMaster& master) {
    SsmContext& context = master.context;
    if (!std::ranges::equal(context.sslList, master.ssmConfig.sslNum)) {
        master.Fail(kListChanged);
        return false;
    }
    if (std::abs(int64_t(master.now) - context.lastTick) > kLongestTick) return false;
    if (context.mode == kAdaptiveOff || context.mode != CurrentMode(master)) return false;
    context.lastTick = master.now;
    return true;
}

SsmState CollectData(SectionMaster& master) {
    SsmContext& context = master.context;
    if (context.dataTicks++ <= kDataRunsBetweenPolls) return SG_STATE_COLLECTDATA;
    context.dataTicks = 0;
    if (++context.dataPolls > kDataPollsBetweenRecords) {
        context.dataPolls = 0;
        for (const Ssl ssl : master.Listed()) WriteHistoryRecords(master.station, ssl.record);
    }
    return SG_STATE_POLLSTATUS;
}

SsmState RunState(SectionMaster& master) {
    switch (const auto state = SsmState(master.context.state)) {
    case SG_STATE_INIT: return SG_STATE_CMDSETUP;
    case SG_STATE_CMDSETUP: return SG_SM_MessageExchange(master, state, SG_STATE_POLLCONFIG);
    case SG_STATE_POLLCONFIG: return SG_SM_MessageExchange(master, state, SG_STATE_POLLSTATUS);
    case SG_STATE_POLLSTATUS: return SG_SM_MessageExchange(master, state, SG_STATE_VERIFYSTATUS);
    case SG_STATE_VERIFYSTATUS:
        return master.ssmConfig.ssmMode == kDataCollection ? SG_STATE_COLLECTDATA
                                                           : SG_SM_VerifyStatus(master);
    case SG_STATE_BUILDCMDPATTERN: return SG_SM_SendPattern(master);
    case SG_STATE_CMDPATTERN: return SG_SM_MessageExchange(master, state, SG_STATE_WAITPLANCALC);
    case SG_STATE_WAITPLANCALC: return SG_SM_OkayToCalcNextPlan(master);
    case SG_STATE_PLANCALC: return SG_SM_CalcNextPlan(master);
    case SG_STATE_COLLECTDATA: return CollectData(master);
    case SG_STATE_FAIL:
        master.Log(
            "SG_SM_Task: FAIL state, data is lastError",
            {.data = master.context.lastError, .time = master.now, .ssmIndex = master.section});
        return SG_STATE_RESET;
    default: return SG_STATE_RESET;
    }
}

void SG_SM_Task(SectionMaster& master) {
    SsmContext& context = master.context;
    master.station.SyslogSend(kLogAlert, "<%d>SG_SM_Task: %-50s          SSM %1i     TIME %8i",
                              context.state < std::size(kStateNames) ? kStateNames[context.state]
                                                                     : "default",
                              master.section + 1, int(master.now));
    // Data collection outlasts a changed list or clock, but not its own mode: switched off, it
    // would begin to command.
    const bool collecting =
        context.mode == kDataCollection && CurrentMode(master) == kDataCollection;
    const bool goesOn = collecting || ConfigurationHolds(master);
    context.state = goesOn ? RunState(master) : SG_STATE_RESET;
}

void SG_Init(Station& station) {
    Clear(station.work.adaptive.areas);
    for (int section = 0; section < kSections; ++section) {
        SectionMaster master(station, section);
        SsmContext& context = master.context;
        const std::pair kept(context.lastError, context.errorMoment);
        Clear(context);
        SG_SM_Init(master);
        std::tie(context.lastError, context.errorMoment) = kept;
    }
}

void SG_Run(Station& station) {
    SectionMaster master(station, 0);
    SG_SM_Task(master);
    if (master.context.state == SG_STATE_RESET) SG_SM_Init(master);
}

} // namespace

SectionMaster::SectionMaster(Station& station, int section)
    : station(station), section(section), context(station.work.adaptive.context[section]),
      ssmConfig(station.db.adaptive.ssm[section]), now(station.frame.clock.localSeconds) {}

void SectionMaster::Log(const char* text, const Figures& figures) const {
    station.SyslogSend(kLogAlert, "<%d>%s [data %i][time %i][ssmIndex %i][sslIndex %i]", text,
                       int(figures.data), int(figures.time), figures.ssmIndex, figures.sslIndex);
}

ErrorMoment SectionMaster::Moment() const {
    const DateTime local = SecondsToDateTime(now);
    return {now, local.hour, local.minute};
}

SsmState SectionMaster::Fail(SsmError error) {
    context.lastError = error;
    context.errorMoment = Moment();
    for (SslRecord& record : context.ssl) record.errors.ssmErrorCopy = error;
    return SG_STATE_FAIL;
}

void SectionMaster::Fail(Ssl ssl, SslError error) {
    ssl.record.errors.sslError = error;
    ssl.record.errors.moment = Moment();
}

PathOfSsl ActivePath(const SectionMaster& master, Ssl ssl) {
    const unsigned path = master.context.activePath - 1u;
    if (path >= std::size(ssl.config.coordPhase)) return {};
    return {.coordPhase =
                ssl.config.coordPhase[path] <= kSslPhases ? ssl.config.coordPhase[path] : 0,
            .upstreamInt = ssl.config.upstreamInt[path],
            .maxStartReduce = ssl.config.maxStartReduce[path],
            .maxStartIncrease = ssl.config.maxStartIncrease[path]};
}

void FMSadaptiveInit(Station& station) {
    SG_Init(station);
}

void FMSadaptiveStep(Station& station) {
    if (station.db.systemEnable) SG_Run(station);
}

} // namespace feyland

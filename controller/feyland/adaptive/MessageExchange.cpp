#include "adaptive/HistoryRecords.h"
#include "adaptive/SectionMaster.h"
#include "adaptive/SslMessages.h"
#include "sections/Sections.h"

namespace feyland {
namespace {

constexpr uint8_t kRunsForAnswer = 5;

template <class Content> Content ContentOf(const SslMessage& message) {
    Content content;
    std::memcpy(&content, message.content, sizeof content);
    return content;
}

template <class Content> void SetContent(SslMessage& message, const Content& content) {
    Clear(message.content);
    std::memcpy(message.content, &content, sizeof content);
    message.length = sizeof content;
}

void MakeDetectorSetup(SectionMaster& master, Ssl ssl) {
    SslRecord& record = ssl.record;
    std::ranges::copy(BytesOf(ssl.config.greenUtilDets), record.sentGreenDets);
    std::ranges::copy(BytesOf(ssl.config.arrivalDets), record.sentArrivalDets);
    DetectorSetupContent setup{.msgSeq = ++record.msgSeq,
                               .setupSeq = ++record.setupSeq,
                               .maxUtilization = ssl.config.maxUtilization};
    Copy(setup.greenUtilDets, record.sentGreenDets);
    Copy(setup.arrivalDets, record.sentArrivalDets);
    SetContent(master.AreaOf(ssl).command, setup);
}

void SG_SL_MakePatternCommand(SectionMaster& master, Ssl ssl) {
    SslRecord& record = ssl.record;
    PatternCommandContent command{.msgSeq = ++record.msgSeq,
                                  .patternIndex = ++record.patternIndex,
                                  .cycleLength = record.pattern.activeCycleLength,
                                  .offset = record.pattern.activeOffset,
                                  .implementTime =
                                      record.pattern.activeStartTime - record.timeAdjust};
    Copy(command.splits, record.pattern.splits);
    SetContent(master.AreaOf(ssl).command, command);
    master.Log("SG_SL_MakePatternCommand: Pattern created, data is pattern index",
               {.data = record.patternIndex, .sslIndex = record.sslIndex});
    record.sentPattern = record.pattern;
    record.pattern.sentPatternIndex = record.patternIndex;
    WriteHistoryRecords(master.station, record);
}

void ReadConfiguration(SectionMaster& master, Ssl ssl) {
    const auto content = ContentOf<SslConfigurationContent>(master.AreaOf(ssl).configuration);
    if (std::exchange(ssl.record.configSeq, content.configSeq) != content.configSeq)
        Copy(ssl.record.minSplit, content.minSplit);
}

void SG_SL_DecodeArrivals(SslRecord& record) {
    if (std::exchange(record.lastArrivalSeq, record.arrivalSeq) == record.arrivalSeq) return;
    for (unsigned age = 0; age < kArrivalSamples; ++age) {
        const unsigned at = (record.arrivalNewest - age) % kArrivalSamples;
        record.arrivalVolume[age] = record.packedVolume[at / 4] >> at % 4 * 2 & 3;
        record.arrivalOccupancy[age] = record.packedOccupancy[at / 4] >> at % 4 * 2 & 3;
    }
    record.arrivalCount =
        uint8_t(unsigned(record.arrivalNewest - record.arrivalOldest) % kArrivalSamples);
    record.arrivalNew = 1;
}

void SG_SL_SmoothGreenUtil(SectionMaster& master, Ssl ssl) {
    SslRecord& record = ssl.record;
    auto& smoothed = record.smoothedGreenUtil;
    const int share = std::min<int>(ssl.config.detSmooth, 100); // of the new sample, percent
    if (std::ranges::equal(record.sampleSeq, record.lastSampleSeq)) return;
    for (int phase = 0; phase < kSslPhases; ++phase) {
        if (std::exchange(record.lastSampleSeq[phase], record.sampleSeq[phase]) ==
            record.sampleSeq[phase])
            continue;
        smoothed[phase] = uint8_t(
            (record.rawGreenUtil[phase] * share + smoothed[phase] * (100 - share) + 50) / 100);
        master.station.SyslogSend(kLogAlert, "<%d> RAWSAMP,%i,%i,%i,%i,%i", record.sslIndex + 1,
                                  phase + 1, int(master.now), smoothed[phase],
                                  record.rawGreenUtil[phase]);
    }
    master.station.SyslogSend(
        kLogAlert, "<%d> %i SmoothGreenUtil: %3i %3i %3i %3i %3i %3i %3i %3i    time: %8i",
        record.sslIndex + 1, smoothed[0], smoothed[1], smoothed[2], smoothed[3], smoothed[4],
        smoothed[5], smoothed[6], smoothed[7], int(master.now));
}

void ReadStatus(SectionMaster& master, Ssl ssl) {
    SslRecord& record = ssl.record;
    const auto status = ContentOf<SslStatusContent>(master.AreaOf(ssl).status);
    if (std::exchange(record.statusSeq, status.statusSeq) == status.statusSeq) return;
    record.configEcho = status.configEcho;
    record.patternEcho = status.patternEcho;
    record.setupEcho = status.setupEcho;
    record.statusFlags = status.statusFlags;
    record.reportedCoordPhase = status.reportedCoordPhase;
    record.controllerTime = status.controllerTime;
    record.reportedCycle = status.reportedCycle;
    record.cycleTimer = status.cycleTimer;
    record.statusByte13 = status.statusByte13;
    for (int phase = 0; phase < kSslPhases; ++phase) {
        record.phaseTopBits[phase] = status.sample[phase] >> 6;
        record.sampleSeq[phase] = status.sample[phase] & 0x3F;
    }
    Copy(record.rawGreenUtil, status.rawGreenUtil);
    record.arrivalSeq = status.arrivalSeq;
    record.arrivalOldest = status.arrivalOldest;
    record.arrivalNewest = status.arrivalNewest;
    Copy(record.packedVolume, status.packedVolume);
    Copy(record.packedOccupancy, status.packedOccupancy);
    SG_SL_DecodeArrivals(record);
    SG_SL_SmoothGreenUtil(master, ssl);
}

struct PollType {
    SsmState type;
    SslMessage SslArea::*part;
    CommandSlotNumber slot;
    SslError failure;
    void (*build)(SectionMaster&, Ssl) = nullptr;
    void (*read)(SectionMaster&, Ssl) = nullptr;
};
constexpr PollType kPollTypes[] = {
    {SG_STATE_CMDSETUP, &SslArea::command, kAdaptiveCommandSlot, kDetectorSetupFailed,
     MakeDetectorSetup},
    {SG_STATE_POLLCONFIG, &SslArea::configuration, kAdaptiveConfigSlot, kConfigPollFailed, nullptr,
     ReadConfiguration},
    {SG_STATE_POLLSTATUS, &SslArea::status, kAdaptiveStatusSlot, kStatusPollFailed, nullptr,
     ReadStatus},
    {SG_STATE_CMDPATTERN, &SslArea::command, kAdaptiveCommandSlot, kPatternCommandFailed,
     SG_SL_MakePatternCommand},
};

const PollType* PollOf(SsmState type) {
    const PollType* poll = std::ranges::find(kPollTypes, type, &PollType::type);
    return poll != std::end(kPollTypes) ? poll : nullptr;
}

enum class Progress { Done, Pending, Failed };

Progress SG_SL_MessageSetState(SectionMaster& master, Ssl ssl, SsmState type) {
    const int sslIndex = ssl.record.sslIndex;
    const auto failed = [&](SslError error) {
        master.Fail(ssl, error);
        return Progress::Failed;
    };
    const PollType* poll = PollOf(type);
    if (!poll) {
        master.Log("SG_SL_MessageSetState: undefined poll type, data is type",
                   {.data = type, .sslIndex = sslIndex});
        return failed(kUndefinedPollType);
    }
    SslArea& area = master.AreaOf(ssl);
    switch (uint8_t& state = (area.*poll->part).state) {
    case kExchangeIdle:
        state = kExchangeRequested;
        area.retries = kRunsForAnswer;
        if (poll->build) poll->build(master, ssl);
        return Progress::Pending;
    case kExchangeRequested:
    case kExchangeSent:
        if (area.retries == 0) return failed(kRetriesSpent);
        --area.retries;
        if (state == kExchangeRequested)
            FMStriggerCommand(master.station, master.section, poll->slot);
        return Progress::Pending;
    case kExchangeAnswered:
        if (poll->read) poll->read(master, ssl);
        return Progress::Done;
    case kExchangeRefused:
        master.Log("SG_SL_MessageExchange: polling failure",
                   {.ssmIndex = master.section, .sslIndex = sslIndex});
        return failed(poll->failure);
    default:
        master.Log("SG_SL_MessageSetState: undefined poll status, data is status",
                   {.data = state, .sslIndex = sslIndex});
        return failed(poll->failure);
    }
}

} // namespace

SsmState SG_SM_MessageExchange(SectionMaster& master, SsmState type, SsmState next) {
    Progress worst = Progress::Done;
    SectionMaster::Figures figures{.ssmIndex = master.section};
    for (const Ssl ssl : master.Listed()) {
        const Progress progress = SG_SL_MessageSetState(master, ssl, type);
        figures.sslIndex = ssl.record.sslIndex;
        if (progress == Progress::Failed)
            master.Log("SG_SM_MessageExchange: ssl returned error on mesg exchange", figures);
        worst = std::max(worst, progress);
    }
    if (worst == Progress::Pending) return type;
    if (const PollType* poll = PollOf(type))
        for (const Ssl ssl : master.Listed())
            (master.AreaOf(ssl).*poll->part).state = kExchangeIdle;
    if (worst == Progress::Failed) {
        master.Log("SG_SM_MessageExchange: state came back from ssl as failed", figures);
        master.Fail(kExchangeFailed);
    }
    return next;
}

} // namespace feyland

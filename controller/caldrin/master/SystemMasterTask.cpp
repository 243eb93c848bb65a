#include "host/Routines.h"
#include "master/SystemMaster.h"

namespace caldrin {
namespace {

// By SeriesKind.
constexpr std::string_view kRequestedObject[] = {
    "",          "4.2.1.4.14", "4.2.6.3.1", "",          "",          "4.2.1.4.10",
    "4.2.1.3.9", "4.2.1.3.8",  "4.2.1.3.7", "4.2.1.3.5", "4.2.6.4.7", "4.2.1.4.13"};

void CountTimersDown(Controller& c) {
    MasterState& master = c.work.master;
    PollingState& polling = master.polling;
    const BcdTime& now = c.frame.clock.clockBcd;
    if (std::exchange(master.secondSeen, now.second) != now.second) {
        CountDown(polling.tx.txReplySeconds);
        CountDown(polling.sampleDelaySeconds);
    }
    if (std::exchange(master.minuteSeen, now.minute) == now.minute) return;
    for (uint8_t* minutes : {&master.timeSyncMinutes, &polling.patternResendMinutes,
                             &polling.retryMinutes, &polling.sampleMinutes,
                             &master.responsive.holdMinutes, &master.responsive.evaluationMinutes})
        CountDown(*minutes);
}

bool PrepareLocalRequest(Controller& c, int local) {
    PollingState& polling = c.work.master.polling;
    const uint8_t kind = polling.tx.masterRequestKind;
    const uint16_t address = c.db.master.localTable[local].address;
    uint8_t& commState = polling.localCommState[local];
    if (address == 0) commState = kNoLocal;
    if (address == 0 || commState == kLocalFailed ||
        (kind == kTimeRequest && address == c.work.now.comm.controllerAddress))
        return false;
    if (commState == kNoLocal) commState = kLocalGood;
    PrepareRequest(c, local, NemaOid(kRequestedObject[kind % std::size(kRequestedObject)]) + 0,
                   c.work.master.selection.systemPatternCommand);
    return true;
}

void ContinueSeries(Controller& c, int fromLocal) {
    for (int local = fromLocal; local < kLocals; ++local)
        if (PrepareLocalRequest(c, local)) return;
    c.work.master.polling.tx = {};
}

void StartRelay(PollingState& polling) {
    polling.interrupted =
        std::exchange(polling.tx, {.masterRequestKind = kRelayRequest, .txState = kTxReady});
}

void RecordEventCount(Controller& c, int local, uint32_t count) {
    PollingState& polling = c.work.master.polling;
    if (polling.eventCountKnown[local] && polling.eventCount[local] == count) return;
    polling.reportAddress[local] = c.db.master.localTable[local].address;
    polling.eventCount[local] = count;
    polling.eventCountKnown[local] = polling.reportPending = kOn;
}

void HandleAnswer(Controller& c) {
    PollingState& polling = c.work.master.polling;
    Transceiver& tx = polling.tx;
    if (polling.relayPending && tx.masterRequestKind != kRelayRequest && tx.txState != kTxSent)
        return StartRelay(polling);
    if (tx.txState != kTxAnswered && tx.txState != kTxFailed) return;
    const bool answered = tx.txState == kTxAnswered;
    if (!answered && polling.failedRequestCount < 255) ++polling.failedRequestCount;
    if (tx.masterRequestKind == kDetectorRequest) return HandleDetectorAnswer(c, answered);
    if (tx.masterRequestKind == kRelayRequest) {
        polling.relayPending = 0;
        tx = polling.interrupted;
        return;
    }
    const int local = tx.local % kLocals;
    uint8_t& commState = polling.localCommState[local];
    commState =
        answered ? uint8_t(kLocalGood) : uint8_t(std::min<int>(commState + 1, kLocalFailed));
    if (answered && tx.masterRequestKind == kEventCountRequest)
        RecordEventCount(c, local, tx.value);
    ContinueSeries(c, local + 1);
}

void MasterRetryPass(Controller& c) {
    constexpr uint8_t kOnTrial = 6;
    PollingState& polling = c.work.master.polling;
    TrafficResponsiveState& responsive = c.work.master.responsive;
    polling.retryMinutes = 15;
    for (int local = 0; local < kLocals; ++local)
        if (c.db.master.localTable[local].address && polling.localCommState[local] >= kLocalFailed)
            polling.localCommState[local] = kLocalOnTrial;
    for (int detector = 0; detector < kSystemDetectors; ++detector)
        if (std::exchange(responsive.detectorSource[detector], kFirstSource) != kFirstSource)
            responsive.detectorStatus[detector] = kOnTrial;
}

void MasterScheduler(Controller& c) {
    MasterState& master = c.work.master;
    PollingState& polling = master.polling;
    if (polling.relayPending) {
        StartRelay(polling);
    } else if (master.timeSyncMinutes == 0) {
        master.timeSyncMinutes = 5;
        polling.nextStatusKind = kFirstStatusRequest;
        StartRequestSeries(c, kTimeRequest);
    } else if (const auto kind = SeriesKind(polling.nextStatusKind)) {
        polling.nextStatusKind = kind < kLastStatusRequest ? kind + 1 : 0;
        StartRequestSeries(c, kind);
    } else if (polling.samplePending && polling.sampleDelaySeconds == 0) {
        polling.samplePending = 0;
        StartPollCycle(c);
    } else if (polling.patternResendMinutes == 0) {
        polling.patternResendMinutes = 2;
        StartRequestSeries(c, kPatternRequest);
    } else if (polling.retryMinutes == 0) {
        MasterRetryPass(c);
    }
}

// What follows a poll cycle, a step a run.
void MasterUploadStep(Controller& c) {
    uint8_t& step = c.work.master.responsive.uploadStep;
    if (step == 2) ComputeTrafficResponsive(c);
    if (step == 3) SelectSystemCommands(c);
    if (step == 4) {
        SelectSystemPattern(c);
        StartRequestSeries(c, kPatternRequest);
    }
    step = step < 5 ? step + 1 : 0;
}

void RunMaster(Controller& c) {
    MasterState& master = c.work.master;
    PollingState& polling = master.polling;
    if (polling.reportPending && master.relayHoldTenths == 0 &&
        master.modem.dialRequestState != kTxReady) {
        Copy(master.modem.report, polling.reportAddress);
        master.modem.dialRequestState = kTxReady;
        polling.reportPending = 0;
    }
    if (polling.sampleMinutes == 0) {
        polling.sampleMinutes = c.db.master.sampleIntervalMinutes;
        polling.sampleDelaySeconds = c.db.master.masterEnable == 1 ? 28 : 8;
        polling.samplePending = kOn;
    }
    if (polling.tx.masterRequestKind) {
        HandleAnswer(c);
    } else if (master.responsive.uploadStep) {
        MasterUploadStep(c);
    } else if (std::exchange(master.timeBase.patternRequested, 0)) {
        SelectSystemPattern(c);
        polling.patternResendMinutes = 0;
    } else {
        MasterScheduler(c);
    }
    MonitorLocals(c);
    SystemAlarmMonitor(c);
}

void StopMaster(Controller& c) {
    c.queues.QueueSetMode(MASTERQUEUE, 0);
    c.queues.QueueMoveAll(MASTERQUEUE, FreeQueue);
    c.work.master.polling.tx = {};
    c.work.master.responsive.pollCycleStatus = 0;
}

} // namespace

bool IsMaster(const Controller& c) {
    const uint8_t mode = c.work.now.unit.systemMasterMode;
    return c.db.master.masterEnable && (mode == 0 || mode == 3);
}

void StartRequestSeries(Controller& c, SeriesKind kind) {
    c.work.master.polling.tx.masterRequestKind = kind;
    ContinueSeries(c, 0);
}

void MasterReset(Controller& c) {
    MasterState& master = c.work.master;
    master.polling = {.retryMinutes = 15, .sampleMinutes = c.db.master.sampleIntervalMinutes};
    master.responsive = {.holdMinutes = c.db.master.trpHoldMinutes};
    master.selection = {};
    master.modem.dialRequestState = master.modem.dialOutState = 0;
    master.relayHoldTenths = 0;
    SelectSystemPattern(c);
    c.queues.QueueSetMode(MASTERQUEUE, 1);
}

void SystemMasterTask(Controller& c) {
    MasterState& master = c.work.master;
    const bool isMaster = IsMaster(c);
    CountTimersDown(c);
    if (isMaster && master.wasMaster) {
        ModemDialer(c);
        DialOutTask(c);
        MasterTransceiver(c);
        RunMaster(c);
    } else if (isMaster) {
        MasterReset(c);
    } else if (master.wasMaster) {
        StopMaster(c);
    }
    master.wasMaster = isMaster;
    MasterStatusSnapshot(c);
}

} // namespace caldrin

#include "host/Routines.h"
#include "host/Tasks.h"
#include <ctime>

namespace feyland {
namespace {

void ReportQueuesReady(Station& s) {
    const std::time_t local = s.frame.clock.localSeconds;
    std::tm fields;
    char text[32];
    if (gmtime_r(&local, &fields) && asctime_r(&fields, text))
        s.SyslogSend(kLogInfo, "<%d>All queues ready %s ===================", text);
}

void CheckMinute(Station& s) {
    s.SyslogSend(kLogInfo, "<%d>Action OID FMScurOID = %d", s.work.sections.timeBase.FMScurOID);
    ExchangeState& exchange = s.work.exchange;
    if (exchange.msgInUse || exchange.msgGotResponse)
        s.SyslogSend(kLogNotice, "<%d>msgInUse = %d, msgGotResponse = %d", exchange.msgInUse,
                     exchange.msgGotResponse);
    exchange.msgInUse = exchange.msgGotResponse = 0;

    uint32_t& minutesBehind = s.work.unit.minutesBehind;
    if (CheckQueuesReady(s)) {
        ReportQueuesReady(s);
        minutesBehind = 0;
    } else if (++minutesBehind > 2) {
        s.SyslogSend(kLogCritical,
                     "<%d>FMS is more than two minutes behind in processing messages");
    }
}

void DecideAndCommand(Station& s) {
    uint8_t& action = s.work.sections.timeBase.FMScurOID;
    action = FMStimebaseAction(s);
    FMSsectionsUpdate(s, action);
    if (FMSminuteDue(s)) CheckMinute(s);
    if (s.work.unit.minutesBehind == 0) FMScommand(s);
}

void TakeMessages(Station& s) {
    FMShdlcInputAll(s);
    FMSudpIO(s);
    FMSresponseTask(s);
}

void RunStationLogic(Station& s) {
    FMSclockSeconds(s);
    const bool newSecond = FMSdueFlags(s);
    if (newSecond) DecideAndCommand(s);
    FMSsslDown(s);
    TakeMessages(s);
    if (FMSminuteDue(s)) {
        FMSclearUnassigned(s);
        FMSofflineCheck(s);
    }
    if (!newSecond) return;
    FMSsensorUpdate(s);
    FMSalgorithmPeriod(s);
    FMSadaptiveStep(s);
    FMSstatusSnapshot(s);
}

} // namespace

void FMSstationTask(Station& s) {
    // A station at rest takes its messages too: else the agent would hear nothing, and stale
    // requests would be carried out at the next start.
    if (s.work.unit.runActive)
        RunStationLogic(s);
    else
        TakeMessages(s);
    FMSfileRequest(s);
    s.tasks.TaskComplete();
}

void FMSstationStartup(Station& s) {
    FMSstartupReset(s);
    FMSruntimeReset(s);
    s.SyslogSend(kLogInfo, "<%d>Dbase Size is %d", kStationAreaSize);
    FMSsectionsUpdate(s, FMStimebaseAction(s));
}

bool CheckQueuesReady(Station& s) {
    if (s.queues[FreeQueue].count >= kPoolSize / 2) return true;
    s.SyslogSend(kLogError, "<%d>Queues are not empty but expected to be");
    return false;
}

} // namespace feyland

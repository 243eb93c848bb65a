#pragma once
#include "host/ControllerInstance.h"

// The steps of SystemMasterTask. The master commands up to 32 local controllers as their SNMP
// manager, one request at a time.
namespace caldrin {

enum SeriesKind : uint8_t {
    kNoSeries,
    kPatternRequest,
    kTimeRequest,
    kDetectorRequest,
    kRelayRequest,
    kFirstStatusRequest, // the status objects, one kind each
    kEventCountRequest = 10,
    kLastStatusRequest,
};
enum TxState : uint8_t { kTxIdle, kTxReady, kTxSent, kTxAnswered, kTxFailed, kTxRetry = 6 };
// 1-7: failures in a row
enum LocalCommState : uint8_t {
    kLocalGood = 0,
    kLocalFailed = 8,
    kLocalOnTrial = 9,
    kNoLocal = 10
};
enum DetectorSource : uint8_t { kFirstSource, kSecondSource, kSubstitutes, kNoSource };
enum CommandSource : uint8_t { kManualSource = 1, kSystemSource, kTimeBaseSource };

bool IsMaster(const Controller& c);

// Requests
void StartRequestSeries(Controller& c, SeriesKind kind); // to every local in turn
void PrepareRequest(Controller& c, int local, const Oid& name, uint32_t value = 0);
void MasterTransceiver(Controller& c);

// System detectors and traffic-responsive selection
void StartPollCycle(Controller& c);
void HandleDetectorAnswer(Controller& c, bool answered);
void ComputeTrafficResponsive(Controller& c);
void SelectSystemCommands(Controller& c); // the fallbacks for failures

// The system's pattern
void LoadTrpPlanRecord(Controller& c);
void SelectSystemPattern(Controller& c);
void MasterStatusSnapshot(Controller& c);

// The report to the central system, over the relay port
void DialOutTask(Controller& c);
void ModemDialer(Controller& c);

// Alarms
enum AlarmPoint {
    kManyFailuresAlarm = 0,
    kLocalAlarm = 4,
    kLogFillingAlarm,
    kLogFullAlarm,
    kOffScheduleAlarm,
    kFirstDetectorAlarm = 24
};
inline int AlarmLogLength(const AlarmLog& log) { // octets
    return int(sizeof log.header + sizeof(EventRecord) * log.alarmLogCount);
}
void MonitorLocals(Controller& c);
void SystemAlarmMonitor(Controller& c);

} // namespace caldrin

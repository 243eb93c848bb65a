#pragma once
#include "database/MasterRecords.h"
#include "ScheduleSearch.h"
#include "snmp/SnmpObject.h"

namespace caldrin {

// The series of requests in hand, and its one request under way.
struct Transceiver {
    uint8_t masterRequestKind; // kNoSeries: none is busy
    uint8_t local;             // from 0
    uint8_t txState, txRetries, txReplySeconds;
    Oid name;
    uint32_t value; // to be set, or as answered
};

struct PollingState {
    Transceiver tx, interrupted; // by a relay
    uint8_t localCommState[kLocals];
    uint8_t nextStatusKind; // of the chain that follows a time broadcast
    uint8_t patternResendMinutes, retryMinutes, sampleMinutes, sampleDelaySeconds, samplePending;
    uint8_t eventCountKnown[kLocals], reportPending, failedRequestCount;
    uint32_t eventCount[kLocals];
    Le16 reportAddress[kLocals];
    uint8_t relayPending;
    MessageBuffer relayMessage;
};

struct TrafficResponsiveState {
    uint8_t detectorSource[kSystemDetectors], detectorStatus[kSystemDetectors];
    DetectorFigures smoothed[kSystemDetectors];
    uint32_t groupSum[3], groupWeight[3];
    uint8_t pollDetectorIndex, pollOccupancyPhase, sampleResultVolume, uploadStep;
    uint8_t pollCycleStatus; // 1: a cycle was completed; 2: low limits apply
    uint8_t groupValue[3], compositeVolume, directionalFigure, offsetFigure, cycleLevel, splitLevel,
        offsetLevel;
    uint8_t matrixPattern, secondMatrixPattern, cycleOverride, secondOverride, holdMinutes;
    SystemCommand systemCommand;
    uint8_t fallbackInForce, failedLocals, failedDetectors, evaluationMinutes;
};

struct SystemSelection {
    uint8_t patternSourcePattern, thirdOctet, selectedOffset, selectedSecond;
    uint8_t systemPatternSource, offsetSource, planSource, sourcePriority;
    uint8_t systemPatternCommand, systemPatternMode, cycleIndex, offsetIndex, splitNumber,
        offsetAdjust;
    uint8_t activeSystemPlan;
    SystemPlanRecord plan;
};

struct ModemState {
    uint8_t modemRequest, modemResult, modemState, modemStep, modemRetries;
    uint8_t dialRequestState, dialOutState; // the first is a TxState
    Le16 report[kLocals];
};

struct SystemAlarmState {
    uint8_t alarmPoint[kAlarmPoints], alarmLogged[kAlarmPoints], alarmAttribute[kAlarmPoints];
    uint8_t localCursor, previousLocalState[kLocals], detectorCursor, alarmCursor;
    uint8_t systemLogCount;
    EventRecord systemLog[50];
};

struct SystemTimeBaseState {
    ScheduleSearch search;
    uint8_t tbEventFound, tbEventIndex, tbAction, tbPrevAction, patternRequested;
    SystemAction currentSystemAction;
};

// The controller as master of a closed-loop system.
struct MasterState {
    uint8_t wasMaster, timeSyncMinutes, minuteSeen, secondSeen;
    uint16_t relayHoldTenths;
    PollingState polling;
    TrafficResponsiveState responsive;
    SystemSelection selection;
    ModemState modem;
    SystemAlarmState alarms;
    SystemTimeBaseState timeBase;
    uint8_t statusBlock[194]; // area 6 of the memory window
};

} // namespace caldrin

#pragma once
#include "database/DatabaseRecords.h"
#include "snmp/SnmpAgent.h"

namespace caldrin {

enum VerifyStatus : uint8_t { kVerifying = 1, kVerifiedWithFault = 2, kVerifiedWithoutFault = 3 };

struct SnmpState {
    AgentState agent;
    char sysDescr[16], moduleNode[2], moduleMake[16], moduleModel[4], moduleVersion[4],
        controllerBaseStandards[68];
    uint8_t baseStandardsLength;
    uint8_t nothing[4]; // what objects read that nobody fills

    uint8_t blockGetControl[12], blockErrorStatus;

    uint8_t dbVerifyStatus, dbVerifyError[1 + 28]; // a length, then the text
    uint8_t verifyStep, verifyCountdown;

    // The terminal pass-through.
    uint8_t terminalOpen, terminalGreeted, terminalRepeat, terminalReads;
    uint8_t terminalAnswer[3 + 255];
};

} // namespace caldrin

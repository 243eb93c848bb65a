#pragma once
#include "database/DatabaseRecords.h"

namespace caldrin {

// Input function codes; of a numbered row of functions, the first.
enum InputFunction : uint16_t {
    kInVehCall = 1,
    kInVehChange = 65,
    kInPedCall = 129,
    kInHold = 137,
    kInPedOmit = 145,
    kInPhaseOmit = 153,
    kInR1ForceOff = 161,
    kInR1StopTime,
    kInR1InhibitMax,
    kInR1RedRest,
    kInR1PedRecycle,
    kInR1Max2,
    kInR1OmitRedClear,
    kInNonActuated1,
    kInR2ForceOff,
    kInR2StopTime,
    kInR2InhibitMax,
    kInR2RedRest,
    kInR2PedRecycle,
    kInR2Max2,
    kInR2OmitRedClear,
    kInNonActuated2,
    kInExtStart,
    kInIntervalAdvance,
    kInDoorOpen,
    kInMinRecall,
    kInManualControlEnable,
    kInModeBit,
    kInTestA = 185,
    kInTestB,
    kInTestC,
    kInWalkRestModifier,
    kInFree = 190,
    kInFlash,
    kInAlarm,
    kInPreempt = 198,
    kInCabinetFlash = 206,
    kInCompStopTime,
    kInLocalFlash,
    kInTbcInput,
    kInDimEnable,
    kInAutoFlash,
    kInAltSequence,
    kInPlan = 216,
    kInAddressBit = 220,
    kInOffset = 225,
    kIn33xFlashSense = 228,
    kIn33xCmuStop,
    kInLogic,
    kInImageDumpTrigger = 253,
    kInFalse,
    kInTrue,
    kInPedCall9,
    kInHold9 = 264,
    kInPedOmit9 = 272,
    kInPhaseOmit9 = 280,
    kInAlarm7 = 288,
    kInPedExtend = 298,
    kInLcu = 306,
    kInLowPriority = 310,
    kInLowPriorityInhibit = 314,
    kInputFunctions = 318,
};

// Output function codes, likewise.
enum OutputFunction : uint16_t {
    kOutRed = 1,
    kOutYellow = 25,
    kOutGreen = 49,
    kOutCheck = 73,
    kOutNext = 81,
    kOutPhaseOn = 89,
    kOutRingStatus = 97,
    kOutSpecial = 103,
    kOutFaultMonitor = 111,
    kOutVoltageMonitor,
    kOutFlashLogic,
    kOutWatchdog,
    kOutNotUsed,
    kOutPreempt,
    kOutAuxOrPreempt = 122,
    kOutLoadSwitchFlash = 124,
    kOutAux,
    kOutFreeCoord = 128,
    kOutTimePlan,
    kOutOffset = 133,
    kOutAutoFlash = 136,
    kOutPreemptActive,
    kOutAudiblePed = 140,
    kOutCheck9 = 150,
    kOutNext9 = 158,
    kOutPhaseOn9 = 166,
    kOutQueueJumpPending = 180,
    kOutQueueJumpActive = 184,
    kOutUcfFlash = 200,
    kOutPreemptInterval,
    kOutLogic = 230,
    kOutFalse = 254,
    kOutTrue,
    kOutputFunctions,
};

// The function code of each pin, by I/O type.
struct IoMaps {
    uint16_t inputType1[64], inputType2[120], inputType219[112];
    uint16_t outputType1[64], outputType2[104], outputType219[128];
};
struct IoLogicState {
    uint8_t logicResult, logicResultPrev;
    uint16_t logicDelay, logicExtend; // tenths
};

struct DetectorInput {
    uint8_t state, pulse, faults;
    uint8_t stampedState;
    uint16_t stamp; // of its last change, in milliseconds; it wraps
};
struct PhaseSignal {
    uint8_t red, yellow, green, pedClear, walk, dontWalk;
};
struct ChannelDrive {
    uint8_t red, redAlternate, yellow, yellowAlternate, green, greenAlternate;
};

// The cabinet's inputs and outputs.
struct FieldIoState {
    uint8_t input[kInputFunctions]; // by code; the detectors' are the two tables below
    uint8_t output[kOutputFunctions];
    DetectorInput detectorInputs[kDetectors];
    uint8_t pedDetectorInputs[kPedDetectors];
    uint8_t ioMapRebuildRequest, ioCommCount, cabinetFlashCause, watchdogOutput;
    uint8_t ioInputType, ioOutputSent, ioCommFault, ioStatusBits, ioStatusReported, cmuStopCount,
        cabinetFlashCausePrev;
    uint8_t manualControlArmed, manualControlAdvancePrev, flashInputSelected, flashNoticeSent;
    uint16_t ioCommFaultCount;
    // What the devices on a cabinet's serial bus report. The emulated cabinet has none.
    uint16_t ioDeviceErrors[17]; // eight terminal units, eight detector units, the monitor
    uint8_t mmuPermissives[15];  // a bit for each pair of channels: (1, 2), (1, 3) .. (15, 16)
    uint16_t manualControlTimer; // seconds
    IoMaps maps;
    IoLogicState logic[20];

    PhaseSignal phaseSignals[kPhases];
    ChannelDrive channelDrive[kChannels];
    uint32_t channelGreens, channelYellows, channelReds; // a bit for each channel
    uint8_t localFlashLatched, dimmingActive, flashHalf;
    // tenths
    uint8_t greenFlashTimer[kChannels], greenFlashCycle[kChannels], pedClearFlashCycle[kChannels];
};

} // namespace caldrin

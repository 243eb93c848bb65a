#pragma once
#include "PonHistoryUnit.h"
#include "PonNodeUnit.h"
#include <iosfwd>

struct LaneDetectInfo;
struct TActStat; // the state of a running controller, for who shows it

enum SIM_SignalIndicationEnum { INDICATION_GREEN, INDICATION_YELLOW, INDICATION_RED, INDICATION_BLANK_RED, INDICATION_NA };

// What runs the signals of one timing plan, shared by the plan's drawn nodes. The editor shows signals at rest, so its
// controllers know their plan and give fixed answers; a simulation's come through ITerrainHooks::MakeController and
// answer for the moment.
class TSignalController {
public:
    explicit TSignalController(const TCNode& node) : mControllerTimePlan(node.GetTimePlan()) {}
    virtual ~TSignalController() = default;

    virtual bool ControllerPedestrianWalkSignal(int /*phase*/) const { return false; }
    virtual SIM_SignalIndicationEnum GetIndicationForLights(int /*phase*/, int& /*duration*/, bool& /*isNext*/) const {
        return INDICATION_NA;
    }
    virtual void SetControllerTime(int32_t) {}
    virtual void IncrementControllerTime() {}
    virtual void SetOverlap(int /*phase*/, int /*otherPhase*/) {} // both serve one movement
    virtual void BeginInterval(bool /*clear*/) {}
    virtual void EndInterval() {}
    virtual void GetSigStat(TActStat& /*state*/, int /*node*/) const {}
    virtual void WriteStats(std::ostream&) const {}
    virtual void ReadStats(std::istream&, int /*run*/) {}
    virtual void AverageRuns(int /*runs*/) {}
    virtual void WriteControllerHistoryRecord(TTrafHistoryManager& /*history*/, bool /*for3d*/) const {}
    virtual void ReadControllerHistoryRecord(SIM_HistoryRecordType /*tag*/, std::span<const uint8_t> /*record*/) {}

    const std::weak_ptr<TCTimePlan> mControllerTimePlan;
};

class TPretimedController : public TSignalController {
public:
    using TSignalController::TSignalController;
    bool ControllerPedestrianWalkSignal(int) const override { return true; }
    SIM_SignalIndicationEnum GetIndicationForLights(int, int&, bool&) const override { return INDICATION_GREEN; }
};

class TActuatedController : public TSignalController {
public:
    using TSignalController::TSignalController;
    virtual void PedCall(int /*phase*/) {}
    // Of a vehicle on a lane's detector. Where the calls are in force already, as always in the editor, nobody need look.
    virtual bool CallsPlaced(const LaneDetectInfo&) const { return true; }
    virtual bool PlaceDetectorCall(const LaneDetectInfo& lane, int /*detector*/) { return CallsPlaced(lane); }
};

// With an interface to a real controller.
class TActuatedCI : public TActuatedController {
public:
    using TActuatedController::TActuatedController;
    virtual void UpdateControlDetectors() {}
};

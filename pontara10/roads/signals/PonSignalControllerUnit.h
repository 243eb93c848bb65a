#pragma once
#include "PonNodeUnit.h"

class VirtualControllerHeads;

enum SIM_SignalIndicationEnum {
    INDICATION_GREEN,
    INDICATION_YELLOW,
    INDICATION_RED,
    INDICATION_BLANK_RED,
    INDICATION_NA
};

// What runs the signals of one timing plan, shared by the plan's drawn nodes. The editor shows
// signals at rest, so its controllers know their plan and give fixed answers; a simulation's come
// through ITerrainHooks::MakeController and answer for the moment.
class TSignalController {
public:
    explicit TSignalController(const TCNode& node) : mControllerTimePlan(node.GetTimePlan()) {}
    virtual ~TSignalController() = default;
    TSignalController(const TSignalController&) = delete;
    TSignalController& operator=(const TSignalController&) = delete;

    virtual bool ControllerPedestrianWalkSignal(int /*phase*/) const { return false; }
    virtual SIM_SignalIndicationEnum GetIndicationForLights(int /*phase*/, int& /*duration*/,
                                                            bool& /*isNext*/) const {
        return INDICATION_NA;
    }
    virtual void SetControllerTime(int32_t) {}
    virtual void SetOverlap(int /*phase*/, int /*otherPhase*/) {} // both serve one movement

    std::weak_ptr<TCTimePlan> mControllerTimePlan;
    // of a controller outside the program, which holds them
    VirtualControllerHeads* mVirtualHeads = nullptr;
};

class TPretimedController : public TSignalController {
public:
    using TSignalController::TSignalController;
    bool ControllerPedestrianWalkSignal(int) const override { return true; }
    SIM_SignalIndicationEnum GetIndicationForLights(int, int&, bool&) const override {
        return INDICATION_GREEN;
    }
};

class TActuatedController : public TSignalController {
public:
    using TSignalController::TSignalController;
};

// With an interface to a real controller.
class TActuatedCI : public TActuatedController {
public:
    using TActuatedController::TActuatedController;
};

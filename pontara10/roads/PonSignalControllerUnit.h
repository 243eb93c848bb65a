#pragma once
#include "PonNodeUnit.h"

// What runs the signals of one timing plan, shared by the plan's drawn nodes. The editor shows signals at rest, so its
// controllers know their plan and give fixed answers; a simulation's come through ITerrainHooks::MakeController.
class TSignalController {
public:
    explicit TSignalController(const TCNode& node) : mControllerTimePlan(node.GetTimePlan()) {}
    virtual ~TSignalController() = default;

    virtual bool ControllerPedestrianWalkSignal(int /*phase*/) const { return false; }
    virtual void SetControllerTime(int32_t) {}
    virtual void SetOverlap(int /*phase*/, int /*otherPhase*/) {} // both serve one movement

    const std::weak_ptr<TCTimePlan> mControllerTimePlan;
};

class TPretimedController : public TSignalController {
public:
    using TSignalController::TSignalController;
    bool ControllerPedestrianWalkSignal(int) const override { return true; }
};

class TActuatedController : public TSignalController {
public:
    using TSignalController::TSignalController;
};

#include "monitor/Monitors.h"
#include "panel/Panel.h"

namespace caldrin {
namespace {

constexpr uint8_t kPlanReloadSeconds = 5;

class ControllerPanel final : public PanelEngine {
public:
    explicit ControllerPanel(Controller& c)
        : PanelEngine(c, c.work.panel.engine, ControllerScreens()), c(c), settings(c.work.now.unit),
          keypad(c.work.panel) {}

private:
    uint16_t FirstMenu() const override {
        return settings.systemMasterMode == 0 || settings.systemMasterMode == 3
                   ? kMainMenuWithMaster
                   : kMainMenu;
    }
    std::span<const AccessCodeRecord> AccessCodes() const override { return c.db.accessCodeTable; }
    bool RunTimerOn() const override { return settings.unitRunEnable; }
    uint8_t TimeoutMinutes() const override { return settings.panelTimeoutMinutes; }
    bool BeepOff() const override { return settings.panelBeepOff; }
    void Changed() override { c.work.plan.planReloadCountdown = kPlanReloadSeconds; }
    void PlaceCall(int phase, bool call) override {
        keypad.panelPhaseCalls[phase - 1] = call ? kOn : 0;
    }
    void ClearCalls() override { Clear(keypad.panelPhaseCalls); }
    void MenusLeft() override {
        Clear(keypad.panelVehicleCalls);
        Clear(keypad.panelPedCalls);
        Clear(keypad.panelPreemptCalls);
    }

    Controller& c;
    const UnitRecord& settings;
    FrontPanelState& keypad;
};

} // namespace

void PanelStartUp(Controller&) {
    ControllerScreens(); // made now: nothing is allocated later
}

void PanelTask(Controller& c) {
    ComputeOperatingModes(c);
    ControllerPanel(c).Run();
    c.tasks.TaskComplete();
}

} // namespace caldrin

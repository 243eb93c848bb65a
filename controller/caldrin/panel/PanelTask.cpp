#include "monitor/Monitors.h"
#include "panel/Panel.h"

namespace caldrin {
namespace {

constexpr uint16_t kMainMenu = 1, kMainMenuWithMaster = 23;

class ControllerPanel final : public PanelEngine {
public:
    explicit ControllerPanel(Controller& c) : PanelEngine(c, c.work.panel.engine, ControllerScreens()), c(c) {}

private:
    uint16_t FirstMenu() const override {
        const uint8_t mode = c.work.now.unit.systemMasterMode;
        return mode == 0 || mode == 3 ? kMainMenuWithMaster : kMainMenu;
    }
    bool HasAccessCodes() const override { return AnyAccessCode(c.db); }
    uint8_t TimeoutMinutes() const override { return c.work.now.unit.panelTimeoutMinutes; }
    bool BeepOff() const override { return c.work.now.unit.panelBeepOff; }
    void Stored() override { c.work.plan.planReloadCountdown = 5; }
    void PlaceCall(int phase, bool call) override { c.work.panel.panelPhaseCalls[phase - 1] = call ? kOn : 0; }
    void ClearCalls() override { Clear(c.work.panel.panelPhaseCalls); }
    void MenusLeft() override { c.work.panel.loggedIn = 0; }

    void SoftKey(uint8_t action) override {
        switch (action) {
        case kToggleStatusView: c.work.panel.edit.statusView ^= 1; break;
        case kClearIoMessageCounters: c.work.io.ioCommFaultCount = 0; break;
        case kClearCommCounters: c.instance.datagramsIn = c.instance.datagramsOut = c.instance.datagramsDropped = 0; break;
        case kCopyPermissivesFromMmu: CopyPermissivesFromMmu(); break;
        }
    }

    // No monitor answers in the emulated cabinet, so its list permits no pair.
    void CopyPermissivesFromMmu() {
        if (state.accessLevel < kEntryLevel) return void(RefuseAccess());
        std::fill_n(c.db.monitorPermissives, 15, 0);
        c.database.DatabaseNoteChange(kWholeDatabaseChanged);
        RequestPaint(Paint::Screen);
    }

    Controller& c;
};

void CopyProgramRecords(ControllerDatabase& db, uint8_t kind, int from, int to) {
    if (kind == kCopyPhase) db.phase[to] = db.phase[from];
    if (kind == kCopyDayPlan) db.dayPlan[to] = db.dayPlan[from];
    if (kind != kCopyDetector) return;
    db.vehicleDetector[to] = db.vehicleDetector[from];
    db.enhancedDetector[to] = db.enhancedDetector[from];
}

} // namespace

void PanelStartUp(Controller&) {
    ControllerScreens(); // made now: nothing is allocated later
}

void PanelTask(Controller& c) {
    ComputeOperatingModes(c);
    ControllerPanel(c).Run();
    c.tasks.TaskComplete();
}

bool AnyAccessCode(const ControllerDatabase& db) {
    return std::ranges::any_of(db.accessCodeTable, [](const AccessCodeRecord& user) { return user.code != 0; });
}

bool RunTimerIsOff(PanelEngine& panel) {
    if (!Of(panel).work.now.unit.unitRunEnable) return true;
    panel.DropEntry();
    return panel.PanelWarningBox(WarningBox::RunTimerOn);
}

bool CheckMinimumYellow(PanelEngine& panel) {
    constexpr uint8_t kShortestYellow = 30;
    if (Of(panel).work.now.unit.allowShortYellow || panel.state.pending.pendingValue[0] >= kShortestYellow) return true;
    panel.DropEntry();
    return panel.PanelWarningBox(WarningBox::YellowTooShort);
}

bool OpenRecordScreen(PanelEngine& panel, uint16_t screen) {
    PanelState& state = panel.state;
    std::snprintf(state.headingText, sizeof state.headingText, "%-2d", state.pending.pendingValue[0] + 1);
    panel.PanelCommitPending();
    state.savedRecordIndex = state.tableIndex;
    panel.OpenScreen(screen);
    return true;
}

bool RestoreRecordIndex(PanelEngine& panel) {
    panel.state.tableIndex = panel.state.savedRecordIndex;
    return true;
}

bool StoreCopySource(PanelEngine& panel) {
    panel.PanelCommitPending();
    EditArea(panel).copyTo = 0;
    return true;
}

bool StoreCopyTarget(PanelEngine& panel) {
    panel.PanelCommitPending();
    const PanelEditArea& edit = EditArea(panel);
    if (!edit.copyFrom || !edit.copyTo) return false;
    CopyProgramRecords(Of(panel).db, edit.copyKind, edit.copyFrom - 1, edit.copyTo - 1);
    Of(panel).database.DatabaseNoteChange(kConfigurationChanged);
    Of(panel).work.plan.planReloadCountdown = 5;
    return true;
}

} // namespace caldrin

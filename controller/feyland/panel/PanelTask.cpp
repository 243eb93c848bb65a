#include "database/Presets.h"
#include "database/StationDefaults.h"
#include "panel/Screens.h"
#include "sections/Sections.h"

namespace feyland {
namespace {

class StationPanel final : public PanelEngine {
public:
    explicit StationPanel(Station& s)
        : PanelEngine(s, s.work.panel.engine, StationScreens()), s(s) {}

private:
    uint16_t FirstMenu() const override {
        return s.work.unit.operatingMode == kAdaptiveOperatingMode ? kAdaptiveMainMenu : kMainMenu;
    }
    std::span<const AccessCodeRecord> AccessCodes() const override { return s.db.accessCodeTable; }
    uint8_t TimeoutMinutes() const override { return s.work.unit.panelTimeOut; }
    bool PrefixKey(uint8_t key) override {
        if (key == 'C' && state.terminalFlag) PanelControl(s.display, kBacklightOff);
        return key == 'C';
    }
    void Changed() override { s.NoteChange(); }

    Station& s;
};

} // namespace

void PanelStartUp(Station&) {
    StationScreens(); // made now: no step allocates
}

void PanelTask(Station& s) {
    StationPanel(s).Run();
    s.tasks.TaskComplete();
}

bool StationInitDatabase(PanelEngine& panel) {
    const auto preset = DatabasePreset(Of(panel).work.panel.databasePreset);
    if (preset == kNoAction) return false;
    if (preset != kFullClear && !MayChangeSettings(panel)) return false;
    LoadDatabasePreset(Of(panel), preset);
    if (preset == kFullMaster) panel.RequestTone(Tone::Stored);
    CompleteInitialization(panel);
    return false;
}

void InitDatabaseByFile(Station& s, uint8_t preset) {
    StationPanel panel(s);
    s.work.panel.databasePreset = preset;
    const int32_t operatorsLevel = std::exchange(panel.state.accessLevel, kLevelWithoutCodes);
    StationInitDatabase(panel);
    panel.state.accessLevel = operatorsLevel;
}

bool ResetCommStatus(PanelEngine& panel) {
    Station& s = Of(panel);
    for (int intersection = 0; intersection < kIntersections; ++intersection) {
        s.work.sections.counters[intersection] = {};
        s.work.sections.intersection[intersection].commStatus = kNotAttempted;
        if (const int section = SectionOf(s, intersection); section != kNoSection)
            for (const auto slot : {kTimeSlot, kStatusSlot, kDetectorSlot})
                FMStriggerCommand(s, section, slot);
    }
    return true;
}

} // namespace feyland

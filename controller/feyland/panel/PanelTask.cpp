#include "database/Presets.h"
#include "database/StationDefaults.h"
#include "panel/Screens.h"
#include "sections/Sections.h"

namespace feyland {
namespace {

class StationPanel final : public PanelEngine {
public:
    explicit StationPanel(Station& s) : PanelEngine(s, s.work.panel.engine, StationScreens()), s(s) {}

private:
    uint16_t FirstMenu() const override {
        return s.work.unit.operatingMode == kAdaptiveOperatingMode ? kAdaptiveMainMenu : kMainMenu;
    }
    bool HasAccessCodes() const override { return AnyAccessCode(s.db); }
    uint8_t TimeoutMinutes() const override { return s.work.unit.panelTimeOut; }
    void BacklightKey() override {
        if (state.terminalFlag) PanelControl(s.display, kBacklightOff);
    }
    void Stored() override { s.NoteChange(); }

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

bool AnyAccessCode(const StationDatabase& db) {
    return std::ranges::any_of(db.accessCodeTable, [](const AccessCodeRecord& user) { return user.code != 0; });
}

bool StationInitDatabase(PanelEngine& panel) {
    const auto preset = DatabasePreset(Of(panel).work.panel.databasePreset);
    if (preset == kNoAction) return false;
    if (preset != kFullClear && panel.state.accessLevel < kEntryLevel) return panel.RefuseAccess();
    LoadDatabasePreset(Of(panel), preset);
    if (preset == kFullMaster) panel.RequestTone(Tone::Stored);
    panel.PanelPrintAt(0, 4, "        Initialization Complete        ");
    panel.PanelPrintAt(9, 5, "                              ");
    panel.PanelPrintAt(9, 7, "ESC-Continue            ");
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
            for (const auto slot : {kTimeSlot, kStatusSlot, kDetectorSlot}) FMStriggerCommand(s, section, slot);
    }
    return true;
}

} // namespace feyland

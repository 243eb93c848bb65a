#include "database/Presets.h"
#include "panel/Panel.h"

namespace feyland {
namespace {

constexpr uint16_t kMainMenu = 1, kAdaptiveMainMenu = 200;

class StationPanel final : public PanelEngine {
public:
    explicit StationPanel(Station& s) : PanelEngine(s, s.work.panel.engine, StationScreens()), s(s) {}

private:
    uint16_t FirstMenu() const override { return s.work.unit.operatingMode == 1 ? kAdaptiveMainMenu : kMainMenu; }
    bool HasAccessCodes() const override { return AnyAccessCode(s.db); }
    uint8_t TimeoutMinutes() const override { return s.work.unit.panelTimeOut; }

    Station& s;
};

} // namespace

void PanelStartUp(Station&) {}

void PanelTask(Station&) {}

const PanelContent& StationScreens() {
    static const PanelContent content;
    return content;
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

} // namespace feyland

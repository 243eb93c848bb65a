#include "database/Presets.h"
#include "database/StationDefaults.h"

namespace feyland {
namespace {

void LoadFullDefaults(Station& s, uint8_t operatingMode) {
    s.database.DatabaseClear();
    s.work.unit.operatingMode = operatingMode;
    FMSdatabaseDefault(s);
    SetAgentDefaults(s);
}

// What a master has beyond the full defaults, which set the serial ports and the async channels
// already.
void SetMasterSettings(StationDatabase& db) {
    constexpr uint8_t kAsyncLine3 = 3, kSP5S = 5, kSP3S = 3;
    for (PatternExtension& pattern : db.patternExtension) pattern.longWay = 17;
    db.portFunction[kFlashNoticePort].asyncLine = kAsyncLine3;
    db.syncChannel[0].hardwarePort = kSP5S;
    db.syncChannel[1].hardwarePort = kSP3S;
}

} // namespace

void LoadDatabasePreset(Station& s, DatabasePreset preset) {
    switch (preset) {
    case kNoAction: return;
    case kFullClear: s.database.DatabaseClear(); break;
    case kFullMaster:
        LoadFullDefaults(s, 0);
        SetMasterSettings(s.db);
        break;
    case kFullAdapt: LoadFullDefaults(s, kAdaptiveOperatingMode); break;
    case kSmallObjects: FMSmsgDefsDefault(s, MessageForm::Short); break;
    case kStandardObjects: FMSmsgDefsDefault(s, MessageForm::Standard); break;
    }
    s.database.DatabaseNoteChange(kWholeDatabaseChanged);
}

} // namespace feyland

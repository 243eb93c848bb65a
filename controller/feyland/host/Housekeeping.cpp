#include "host/Routines.h"
#include "host/Tasks.h"

namespace feyland {
namespace {

void CopyPortsOnce(const StationDatabase& db, PortSettings& ports) {
    for (size_t port = 0; port < std::size(db.portParms); ++port)
        ports.serialPort[port] = {db.portParms[port].baud, db.portParms[port].fcm};
    Copy(ports.asyncChannel, db.asyncChannel);
    for (size_t line = 0; line < std::size(db.syncChannel); ++line)
        ports.syncChannel[line] = {db.syncChannel[line].hardwarePort};
}

} // namespace

void FMSapplySettings(Station& s) {
    const StationDatabase& db = s.db;
    UnitState& unit = s.work.unit;
    unit.holdTime = db.holdTime;
    unit.panelTimeOut = db.panelTimeOut;
    unit.runActive = db.run;
    unit.operatingMode = db.operatingMode;

    DataModule& layer = s.state.module;
    std::ranges::fill(layer.lineAddresses, DataModule::LineAddresses{db.generalParms.stationID,
                                                                     db.generalParms.masterID});
    layer.groupID = db.generalParms.groupID;
    if (!std::exchange(unit.portsCopied, kOn)) CopyPortsOnce(db, layer.portSettings);
    Copy(layer.portSettings.portFunction, db.portFunction);
    std::ranges::transform(db.network, layer.portSettings.ip, [](const NetworkRecord& record) {
        return IpRecord{record.address, record.mask, record.broadcast, record.gateway, record.port};
    });
}

void FMSsettingsRefresh(Station& s) {
    FMSapplySettings(s);
    s.tasks.Finish();
}

void FMSminuteTimers(Station& s) {
    constexpr uint8_t kForEver = 255; // of the last timer
    UnitState& unit = s.work.unit;
    if (++unit.callCount > 9) {
        unit.callCount = 0;
        CountDown(unit.centralContactCountdown);
    }
    const BcdTime& now = s.frame.clock.clockBcd;
    if (std::exchange(unit.minuteSeen, now.minute) == now.minute) return;
    if (s.db.clockSaving) {
        s.db.savedClock = now;
        s.database.DatabaseNoteChange(kLogChanged);
    }
    const std::span timers(unit.minuteTimer);
    for (uint8_t& timer : timers.first(timers.size() - (timers.back() == kForEver)))
        CountDown(timer);
}

} // namespace feyland

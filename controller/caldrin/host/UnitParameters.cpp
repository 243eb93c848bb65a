#include "host/Routines.h"

namespace caldrin {

void LoadUnitParameters(Controller& c) {
    RunningSettings& now = c.work.now;
    const ControllerDatabase& db = c.db;
    now.unit = db.unit;
    Copy(now.ringControlSet, db.ringControlSet);
    Copy(now.monitorPermissives, db.monitorPermissives);
    Copy(now.monitorChannelMap, db.monitorChannelMap);
    now.detectorSettings = db.detectorSettings;
    now.coordModes = db.coordModes;
    if (now.coordModes.coordForceMode != 2) now.coordModes.coordForceMode = 3;
    now.coordOptions = db.coordOptions;
    now.syncReference = db.timebaseAscPatternSync;
    now.monitorSettings = db.monitorSettings;
    now.ioModes = db.ioModes;
    Copy(now.channelParams, db.channel);
    now.overlapSettings = db.overlapSettings;
    Copy(now.overlap, db.overlap);
    Copy(now.overlapConflicts, db.overlapConflicts);
    now.flash = db.flash;
    now.comm = db.comm;
    now.eventSettings = db.eventSettings;
    Copy(now.eventLogEnableMask, db.eventLogEnableMask);
    Copy(now.eventUploadMask, db.eventUploadMask);
    now.manualCommand = db.master.manualCommand;
    now.fallback = db.master.fallback;

    PortSettings& ports = c.state.module.portSettings;
    if (!std::exchange(now.portsApplied, kOn)) ports = db.ports;
    ports.ip[0] = db.ports.ip[0];
}

void LoadPortParameters(Controller& c) {
    Copy(c.work.now.port1, c.db.port1);
}

} // namespace caldrin

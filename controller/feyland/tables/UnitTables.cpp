#include "panel/Panel.h"
#include "tables/Tables.h"

// The station itself and its ports.
namespace feyland {

using namespace elements;

// clang-format off
namespace {

Element PresetSelection() {
    Element element = Name("database", "Database Selection", WORK(panel.databasePreset), kPresetNames).ByPrefix();
    element.text = "NOACTION"; // the file offers the choice; it shows no stored one
    element.action = InitDatabaseByFile;
    return element;
}

} // namespace

const Table& RetryTimesTable() {
    static const Table table{
        .root = "retryTimes",
        .records = {{{kHardwarePorts, sizeof(RetryTimes)}}},
        .groups = {{.name = "retryEntries", .repeated = kFirstIndex, .count = kEnet0 + 1, .elements = {
            RecordLabel("interface", "Interface", kFirstIndex, kPortNames).Carrying(kIndex1),
            Number("timeout", "Timeout", DB(retryTimes[0].timeout)).ByPrefix(),
            Number("retries", "Retries", DB(retryTimes[0].retries), 0, 6).ByPrefix(),
        }}},
    };
    return table;
}

const Table& PortParmsTable() {
    static const Table table{
        .root = "portParms",
        .records = {{{8, sizeof(PortParms)}}},
        .groups = {{.name = "portParmEntries", .repeated = kFirstIndex, .elements = {
            RecordNumber("interface", "/SP#", kFirstIndex).Carrying(kIndex1).Unread(),
            Name("baud", "baud", DB(portParms[0].baud), "1200|2400|4800|9600|19.2|38.4").ByPrefix(),
            Number("fcm", "Flow Control Mode", DB(portParms[0].fcm), 1, 6).ByPrefix(),
        }}},
    };
    return table;
}

const Table& SyncBackupRunTable() {
    static const Table table{
        .root = "syncBackupRun",
        .groups = {{.name = "syncRunBackupEntry", .elements = {
            Name("run", "Run System", DB(run), kSwitchNames).ByPrefix(),
            Number("backupTime", "BackupTime(sec)", DB(backupTime), 0, 65535).ByPrefix(),
            Number("reSync", "System ReSync(min)", DB(reSync), 0, 65535).ByPrefix(),
        }}},
    };
    return table;
}

const Table& GeneralParmsTable() {
    static const Table table{
        .root = "generalParms",
        .groups = {{.name = "generalParmsEntries", .elements = {
            Number("stationID", "Station ID", DB(generalParms.stationID), 0, 9999).ByPrefix(),
            Number("groupID", "Group ID", DB(generalParms.groupID), 0, 9999).ByPrefix(),
            Number("masterID", "Master ID", DB(generalParms.masterID), 0, 9999).ByPrefix(),
        }}},
    };
    return table;
}

const Table& LoadDatabaseTable() {
    static const Table table{
        .root = "loadDatabase",
        .groups = {{.name = "loadDatabaseEntries", .elements = {PresetSelection()}}},
    };
    return table;
}
// clang-format on

} // namespace feyland

#include "tables/Tables.h"

// Sections, their intersections, and what they are commanded.
namespace feyland {

using namespace elements;

// clang-format off
const Table& SectionSetupTable() {
    static const Table table{
        .root = "sectionSetup",
        .records = {{{kSections, sizeof(SectionSetup)}}},
        .groups = {{.name = "section", .repeated = kFirstIndex, .clearsBinding = true, .elements = {
            RecordNumber("sectionNumber", "Section Num", kFirstIndex),
            Address("sectionAddress", "IP Address", DB(sectionSetup[0].sectionAddress)),
            Text("sectionDescription", "Section Name", DB(sectionSetup[0].sectionDescription.length), 64),
        }}},
    };
    return table;
}

const Table& IntersectionSetupTable() {
#define FIELD(member) DB(intersectionSetup[0].member)
    static const Table table{
        .root = "intersectionSetup",
        .records = {{{kIntersections, sizeof(IntersectionSetup)}}},
        .groups = {{.name = "intersection", .repeated = kFirstIndex, .clearsBinding = true, .elements = {
            RecordNumber("intersectionNumber", "Intersection Num", kFirstIndex),
            Address("intersectionAddress", "IP Address", FIELD(intersectionAddress)),
            Number("intersectionSection", "Section", FIELD(intersectionSection), 0, kSections),
            Number("stationID", "Station ID", FIELD(stationID), 0, 9999),
            Name("ifType", "Interface", FIELD(ifType), kTransportNames),
            Name("ifPhysAddress", "Hardware Port", FIELD(ifPhysAddress), kPortNames),
            Number("udpPort", "UDP Port", FIELD(udpPort), 0, 65535),
            Text("intersectionDescription", "Intersection Name", FIELD(intersectionDescription.length), 64),
        }}},
    };
#undef FIELD
    return table;
}

const Table& ControlModeTable() {
#define FIELD(member) DB(controlMode[0].member)
    const auto caption = [](const char* name, const char* text) { return Label(name, nullptr, text).Carrying(kSection); };
    static const Table table{
        .root = "controlMode",
        .requested = kFirstIndex,
        .records = {{{kSections, sizeof(ControlMode)}}},
        .groups = {
            {.name = "manualMode", .elements = {
                caption("Operation", "Manual"),
                Name("manualOperationEnable", "Mode", FIELD(manualOperationEnable), kEnableNames),
                Number("manualOperation", "Pattern", FIELD(manualOperation)),
                Name("manualSpecFunctEnable", "SF Mode", FIELD(manualSpecFunctEnable), kEnableNames),
                Name("manualSpecFunct%d", "SF %d", FIELD(manualSpecFunct), kSwitchNames).Bits(8),
            }},
            {.name = "centralMode", .elements = {
                caption("Mode", "Central"),
                Name("centralOperationEnable", "Central Mode", FIELD(centralOperationEnable), kEnableNames),
                Number("centralOperation", "Central Pattern", FIELD(centralOperation)),
                Name("centralSpecFunctEnable", "Central SF Mode", FIELD(centralSpecFunctEnable), kEnableNames),
                Name("centralSpecFunct%d", "CenSF %d", FIELD(centralSpecFunct), kSwitchNames).Bits(8),
            }},
            Spacer(),
            {.name = "ssmSystemSyncControlEnable", .elements = {
                caption("sync", "System Sync"),
                Name("ssmSystemSyncControlEnable", "Sync Enable", FIELD(ssmSystemSyncControlEnable), kEnableNames),
            }},
            {.name = "minIntersectionsActive", .elements = {
                caption("numInts", "Min Ints Active"),
                Number("minIntersectionsActive", "Min Ints Active", FIELD(minIntersectionsActive), 0, kIntersections),
            }},
            {.name = "intersectionFailTime", .elements = {
                caption("failTime", "Time To Fail"),
                Number("intersectionFailTime", "Int Fail Time", FIELD(intersectionFailTime), 0, 65535),
            }},
        },
    };
#undef FIELD
    return table;
}

const Table& CommandSetupTable() {
#define FIELD(member) DB(commandSetup[0][0].member)
    constexpr ValueNameList kMessages =
        "|GloblTime|SyncCntrl|PatnCntrl|SFControl|SSLStatus|DetVol/Oc|AdaptStat|AdaptConf|AdaptCmnd";
    static const Table table{
        .root = "commandSetup",
        .requested = kFirstIndex,
        .records = {{{kSections, sizeof StationDatabase::commandSetup[0]}, {kCommandSlots, sizeof(CommandSlot)}}},
        .groups = {{.name = "command", .repeated = kSecondIndex, .clearsBinding = true, .elements = {
            RecordNumber("commandNumber", "Command Num", kSecondIndex).Carrying(kSection),
            Number("commandIntersection", "Cmd Dest(0,254,255)", FIELD(commandIntersection)),
            Name("commandMsgDefNumber", "Command Type", FIELD(commandMsgDefNumber), kMessages),
            Number("commandFrequency", "Freq(1..15)", FIELD(commandFrequency), 1, 15),
            Name("commandOpCode", "Operation", FIELD(commandOpCode), "|snmpGet|snmpSet|stmpGet|stmpSet|stmpSNR"),
            Name("commandTransProtocol", nullptr, FIELD(commandTransProtocol), kTransportNames).Unwritten(),
        }}},
    };
#undef FIELD
    return table;
}

const Table& PatternCycleLengthTable() {
    static const Table table{
        .root = "patternCycleLength",
        .requested = kFirstIndex,
        .records = {{{kSections, sizeof StationDatabase::pattern[0]}, {kPatterns, sizeof(PatternEntry)}}},
        .groups = {{.name = "pattern", .repeated = kSecondIndex, .clearsBinding = true, .elements = {
            RecordNumber("patternNumber", "Pattern Num", kSecondIndex).Carrying(kSection),
            Number("patternLength", "Cycle Length", DB(pattern[0][0].patternLength)),
        }}},
    };
    return table;
}
// clang-format on

} // namespace feyland

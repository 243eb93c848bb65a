#pragma once
#include "EnumSet.h"
#include "IndexedArray.h"
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The columns and tag lines that data files know. Files find columns by their names, so a name
// never changes.

enum TTableType : uint8_t {
    ttVolume,
    ttLane,
    ttTiming,
    ttPhasing,
    ttLayout,
    ttTimofday,
    ttNode,
    ttLink,
    ttTimingPlan,
    ttNetwork,
    ttPoints,
    ttSignals,
    ttSAP,
    ttSAP3D,
    ttArrows,
    ttBulbs,
    ttDetect,
    ttPaths,
};
using TTableSet = EnumSet<TTableType>;

// Every column: its member, its name, the tables that know it, the tables that always have it, its
// width in files of fixed columns, and whether it stands on the right there.
// clang-format off
#define MOVEMENT_FIELDS(_, to) \
    _(fa##to##U, #to "U", kCounts, kNone, 5, true) _(fa##to##L2, #to "L2", kCounts, kNone, 5, true) \
    _(fa##to##L, #to "L", kCounts, kNone, 5, true) _(fa##to##T, #to "T", kCounts, kNone, 5, true) \
    _(fa##to##R, #to "R", kCounts, kNone, 5, true) _(fa##to##R2, #to "R2", kCounts, kNone, 5, true) \
    _(fa##to##PD, #to "PD", ttVolume, kNone, 5, true) _(fa##to##BS, #to "BS", ttVolume, kNone, 5, true)

#define PHASE_FIELD(_, letter, phase, used, required) _(fa##letter##phase, #letter #phase, used, required, 5, true)
#define PHASE_FIELDS(_, letter, used) \
    PHASE_FIELD(_, letter, 1, used, used) PHASE_FIELD(_, letter, 2, used, used) \
    PHASE_FIELD(_, letter, 3, used, used) PHASE_FIELD(_, letter, 4, used, used) \
    PHASE_FIELD(_, letter, 5, used, used) PHASE_FIELD(_, letter, 6, used, used) \
    PHASE_FIELD(_, letter, 7, used, used) PHASE_FIELD(_, letter, 8, used, used) \
    PHASE_FIELD(_, letter, 9, used, kNone) PHASE_FIELD(_, letter, 10, used, kNone) \
    PHASE_FIELD(_, letter, 11, used, kNone) PHASE_FIELD(_, letter, 12, used, kNone) \
    PHASE_FIELD(_, letter, 13, used, kNone) PHASE_FIELD(_, letter, 14, used, kNone) \
    PHASE_FIELD(_, letter, 15, used, kNone) PHASE_FIELD(_, letter, 16, used, kNone) \
    PHASE_FIELD(_, letter, 17, used, kNone) PHASE_FIELD(_, letter, 18, used, kNone) \
    PHASE_FIELD(_, letter, 19, used, kNone) PHASE_FIELD(_, letter, 20, used, kNone) \
    PHASE_FIELD(_, letter, 21, used, kNone) PHASE_FIELD(_, letter, 22, used, kNone) \
    PHASE_FIELD(_, letter, 23, used, kNone) PHASE_FIELD(_, letter, 24, used, kNone) \
    PHASE_FIELD(_, letter, 25, used, kNone) PHASE_FIELD(_, letter, 26, used, kNone) \
    PHASE_FIELD(_, letter, 27, used, kNone) PHASE_FIELD(_, letter, 28, used, kNone) \
    PHASE_FIELD(_, letter, 29, used, kNone) PHASE_FIELD(_, letter, 30, used, kNone) \
    PHASE_FIELD(_, letter, 31, used, kNone) PHASE_FIELD(_, letter, 32, used, kNone)

#define DATA_FIELDS(_) \
    _(faComment, "COMMENT", ttVolume, kNone, 20, false) \
    _(faDATE, "DATE", ttVolume, kNone, 10, false) \
    _(faTime, "TIME", ttVolume, kNone, 5, true) \
    _(faPlanID, "PLANID", kPlans, ttTimofday, 10, false) \
    _(faRecordName, "RECORDNAME", kRecordNamed, kNone, 16, false) \
    _(faIntID, "INTID", kNodeKeyed, kAlwaysWithNode, 6, true) \
    MOVEMENT_FIELDS(_, NB) MOVEMENT_FIELDS(_, SB) MOVEMENT_FIELDS(_, EB) MOVEMENT_FIELDS(_, WB) \
    MOVEMENT_FIELDS(_, NE) MOVEMENT_FIELDS(_, NW) MOVEMENT_FIELDS(_, SE) MOVEMENT_FIELDS(_, SW) \
    PHASE_FIELDS(_, S, ttTiming) \
    _(faCL, "CL", ttTiming, ttTiming, 5, true) \
    _(faOff, "OFF", ttTiming, ttTiming, 5, true) \
    _(faLd, "LD", ttTiming, ttTiming, 8, true) \
    _(faREF, "REF", ttTiming, ttTiming, 5, true) \
    _(faClr, "CLR", ttTiming, ttTiming, 5, true) \
    _(faRefPhase, "REFPH", ttTiming, kNone, 6, true) \
    PHASE_FIELDS(_, D, ttPhasing) \
    _(faStart, "START", ttTimofday, ttTimofday, 6, true) \
    _(faEnd, "END", ttTimofday, ttTimofday, 6, true) \
    _(faDays, "SMTWTFSH", ttTimofday, ttTimofday, 9, false) \
    _(faData0, "DATA", kSettings, kSettings, 20, false) \
    _(faIntName, "INTNAME", ttLayout, kNone, 20, false) \
    _(faNodeType, "TYPE", kPlaces, kPlaces, 5, true) \
    _(faX, "X", kPlaces, kPlaces, 10, true) \
    _(faY, "Y", kPlaces, kPlaces, 10, true) \
    _(faZ, "Z", kPlaces, kPlaces, 10, true) \
    _(faDescription, "DESCRIPTION", ttNode, ttNode, 30, false) \
    _(faCBD, "CBD", ttNode, ttNode, 5, true) \
    _(faNInt, "NID", ttLayout, ttLayout, 5, true) _(faSInt, "SID", ttLayout, ttLayout, 5, true) \
    _(faEInt, "EID", ttLayout, ttLayout, 5, true) _(faWInt, "WID", ttLayout, ttLayout, 5, true) \
    _(faNEInt, "NEID", ttLayout, kNone, 5, true) _(faNWInt, "NWID", ttLayout, kNone, 5, true) \
    _(faSEInt, "SEID", ttLayout, kNone, 5, true) _(faSWInt, "SWID", ttLayout, kNone, 5, true) \
    _(faNName, "NNAME", ttLayout, kNone, 20, false) _(faSName, "SNAME", ttLayout, kNone, 20, false) \
    _(faEName, "ENAME", ttLayout, kNone, 20, false) _(faWName, "WNAME", ttLayout, kNone, 20, false) \
    _(faNEName, "NENAME", ttLayout, kNone, 20, false) _(faNWName, "NWNAME", ttLayout, kNone, 20, false) \
    _(faSEName, "SENAME", ttLayout, kNone, 20, false) _(faSWName, "SWNAME", ttLayout, kNone, 20, false) \
    _(faNB, "NB", ttLink, ttLink, 5, false) _(faSB, "SB", ttLink, ttLink, 5, false) \
    _(FAEB, "EB", ttLink, ttLink, 5, false) _(FAWB, "WB", ttLink, ttLink, 5, false) \
    _(faNE, "NE", ttLink, kNone, 5, false) _(faNW, "NW", ttLink, kNone, 5, false) \
    _(faSE, "SE", ttLink, kNone, 5, false) _(faSW, "SW", ttLink, kNone, 5, false) \
    _(faInsideRadius, "Inside Radius", ttNode, kPlaces, 10, true) \
    _(faOutsideRadius, "Outside Radius", ttNode, kPlaces, 10, true) \
    _(faRoundaboutLanes, "Roundabout Lanes", ttNode, kPlaces, 10, true) \
    _(faCircleSpeed, "Circle Speed", ttNode, kPlaces, 10, true) \
    _(faPedMovement, "PED", ttLane, kNone, 5, true) \
    _(faHoldMovement, "HOLD", ttLane, kNone, 5, true) \
    _(faNote, "NOTE", ttTiming, ttTiming, 5, false) \
    _(faRunDate, "RUNDATE", ttTiming, ttTiming, 8, true) \
    _(faRunTime, "RUNTIME", ttTiming, ttTiming, 8, true) \
    _(faWeight, "WEIGHT", ttTiming, ttTiming, 128, true)

#define FIELD_MEMBER(member, ...) member,
enum SIM_FieldEnum { DATA_FIELDS(FIELD_MEMBER) faSneakersPerCycle /* names no column */ };
#undef FIELD_MEMBER
// clang-format on

struct TMasterFieldDefn {
    std::string_view name;
    TTableSet tUsed;  // the tables in which it is known
    TTableSet tReqd;  // the tables that are never written without it
    int length;       // characters, in files of fixed columns
    bool bRt;         // right-aligned there
    bool ofRunsAlone; // NOTE to WEIGHT: a timing table has them only while an optimisation writes
                      // its runs
};
extern const IndexedArray<TMasterFieldDefn, faComment, faWeight> MasterFields;

// What a line outside a table may say of the records that follow.
enum eTagType : uint8_t { ttInt, ttTime, ttDate, ttComment, ttPlanID, ttRecName, ttDuration };
struct TTagDef {
    std::string_view mTagDefTagStr;
    eTagType ttype;
    TTableSet tUsed;
    bool bAfter; // the value stands before the tag
    int length;  // of the value
};
extern const IndexedArray<TTagDef, 1, 10> TagDefs;
struct TitleTag {
    eTagType type;
    std::string value;
    bool begins; // the line begins with it
};
std::vector<TitleTag> TagsIn(const std::string& line, TTableType kind);

int MasterFieldNamed(std::string_view name); // -1 for none

// The column of a phase, a movement, a leg. Legs are named by where their traffic goes: that of the
// north leg is southbound.
SIM_FieldEnum SplitFieldOfPhase(int phase);
SIM_FieldEnum PhasingFieldOfPhase(int phase);
// movements 7 and 8: pedestrians, bicycles; approaches 10, 11: PED, HOLD
SIM_FieldEnum MovementField(int approach, int movement);
SIM_FieldEnum LinkField(int approach);
SIM_FieldEnum LegNameField(int approach);
SIM_FieldEnum LegIdField(int approach);

std::optional<double> AnsiTextToDate(std::string_view text); // in any usual order
int AnsiTextToDateInt(std::string_view text);                // its day, -1 for what is no date
std::string DateToFileText(int day);                         // MM/DD/YYYY in every region
int DateFromFileName(const std::filesystem::path& file);     // "V160315.csv"; -1 for none
int NumberFromFileName(const std::filesystem::path& file);   // "TMC12.vol" is 12

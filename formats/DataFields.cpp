#include "DataFields.h"
#include "CodePageText.h"
#include "Dates.h"
#include "NumberTexts.h"
#include <cmath>

namespace {

constexpr TTableSet kNone;
constexpr TTableSet kCounts{ttVolume, ttLane};
constexpr TTableSet kPlans{ttTiming, ttTimofday};
constexpr TTableSet kPlaces{ttLayout, ttNode};
constexpr TTableSet kSettings{ttTimingPlan, ttNetwork};
constexpr TTableSet kRecordNamed{ttLane, ttPhasing, ttLink, ttTimingPlan, ttNetwork};
constexpr TTableSet kNodeKeyed{ttVolume,   ttLane, ttTiming, ttPhasing,   ttLayout,
                               ttTimofday, ttNode, ttLink,   ttTimingPlan};
constexpr TTableSet kAlwaysWithNode{ttLayout, ttTimofday, ttNode, ttLink, ttTimingPlan};
constexpr TTableSet kTagged{ttVolume, ttLane, ttTiming, ttPhasing};

} // namespace

#define FIELD_ENTRY(member, name, used, required, length, right)                                   \
    {name, used, required, length, right, member >= faNote},
const IndexedArray<TMasterFieldDefn, faComment, faWeight> MasterFields{
    {{DATA_FIELDS(FIELD_ENTRY)}}};
#undef FIELD_ENTRY

const IndexedArray<TTagDef, 1, 10> TagDefs{{{
    {"REFERENCE # ", ttInt, kTagged, false, 5},
    {"INTID:", ttInt, kTagged, false, 5},
    {"DATE:", ttDate, ttVolume, false, 10},
    {"/", ttDate, ttVolume, false, 10}, // inside its value
    {"TIME:", ttTime, ttVolume, false, 20},
    {"COLLECTED BY:", ttComment, ttVolume, false, 20},
    {"RECORDNAME:", ttRecName, {ttLane, ttPhasing}, false, 16},
    {"PLANID:", ttPlanID, ttTiming, false, 10},
    {"DURATION:", ttDuration, ttVolume, false, 5},
    {" MINUTE", ttDuration, ttVolume, true, 5},
}}};

namespace {

constexpr char kDigits[] = "0123456789";

std::string NumberAtEnd(std::string_view text) {
    const std::string trimmed = Trim(text);
    return trimmed.substr(trimmed.find_last_not_of(kDigits) + 1);
}

// A number, a date or a time ends with its cell, as in "Time: 07:00,60 Minute Counts", and no
// number is cut at the length.
std::string NumberIn(std::string_view line, std::size_t length) {
    length = std::max(length, line.find_first_not_of(kDigits, length - 1));
    std::string_view value = line.substr(0, length);
    value.remove_prefix(std::min(value.find_first_not_of(" :,;\t"), value.size()));
    return Trim(value.substr(0, value.find_first_of(",;\t")));
}

// "Tuesday, March 14, 2023" ends with its year, any other date with its cell.
std::string DateIn(std::string_view line, std::size_t length) {
    constexpr std::size_t kLongest = 30;
    const std::string_view text =
        line.substr(std::min(line.find_first_not_of(" :,;\t\""), line.size()));
    for (std::size_t blank = text.find(" 20"); blank < kLongest;
         blank = text.find(" 20", blank + 1)) {
        const std::string_view date = text.substr(0, blank + 5);
        if (date.find_last_not_of(kDigits) == date.size() - 5 && ReadDateText(date))
            return std::string(date);
    }
    return NumberIn(line, length);
}

std::string ValueOf(const TTagDef& tag, std::string_view line, std::size_t found) {
    const auto length = static_cast<std::size_t>(tag.length);
    if (tag.bAfter) return NumberAtEnd(line.substr(0, found));
    if (tag.mTagDefTagStr == "/") { // "03/15/2016" ends with the digits behind its second slash
        line.remove_prefix(line.substr(0, found).find_last_not_of(kDigits) + 1);
        const std::size_t second = line.find('/', line.find('/') + 1);
        return std::string(line.substr(0, line.find_first_not_of(kDigits, second + 1)));
    }
    // "Print Date: March 28, 2023" tells nothing of the counts.
    const bool beginsCell = found == 0 || line.find_first_of("\",;\t", found - 1) == found - 1;
    line.remove_prefix(found + tag.mTagDefTagStr.size());
    const bool isText = tag.ttype == ttComment || tag.ttype == ttPlanID || tag.ttype == ttRecName;
    if (isText) return Trim(line.substr(0, length));
    return tag.ttype == ttDate && beginsCell ? DateIn(line, length) : NumberIn(line, length);
}

} // namespace

std::vector<TitleTag> TagsIn(const std::string& line, TTableType kind) {
    const std::string upper = UpperCase(line);
    std::vector<TitleTag> tags;
    for (const TTagDef& tag : TagDefs) {
        const std::size_t found =
            tag.tUsed.Has(kind) ? upper.find(tag.mTagDefTagStr) : std::string::npos;
        if (found == std::string::npos) continue;
        const std::string value = ValueOf(tag, line, found);
        tags.push_back({tag.ttype, value, found == (tag.bAfter ? value.size() : 0)});
    }
    return tags;
}

int MasterFieldNamed(std::string_view name) {
    for (int field = faComment; field <= faWeight; ++field)
        if (SameText(MasterFields[field].name, name)) return field;
    return -1;
}

namespace {

SIM_FieldEnum Field(int number) {
    return static_cast<SIM_FieldEnum>(number);
}

// By approach 1 to 9: traffic to the north-east, north, north-west, ...; the centre is nobody's.
template <typename Fields> SIM_FieldEnum ByApproach(int approach, const Fields& fields) {
    return fields[approach >= 1 && approach <= 9 ? approach : 9];
}
using ApproachFields = IndexedArray<SIM_FieldEnum, 1, 9>;

} // namespace

SIM_FieldEnum SplitFieldOfPhase(int phase) {
    return Field(faS1 + phase - 1);
}
SIM_FieldEnum PhasingFieldOfPhase(int phase) {
    return Field(faD1 + phase - 1);
}

SIM_FieldEnum MovementField(int approach, int movement) {
    constexpr ApproachFields fields{
        {faNEU, faNBU, faNWU, faEBU, faSWU, faWBU, faSEU, faSBU, faSWU}};
    if (approach >= 10) return approach == 10 ? faPedMovement : faHoldMovement;
    return Field(ByApproach(approach, fields) + movement - 1);
}
SIM_FieldEnum LinkField(int approach) {
    constexpr ApproachFields fields{{faNE, faNB, faNW, FAEB, faSW, FAWB, faSE, faSB, faSW}};
    return ByApproach(approach, fields);
}
SIM_FieldEnum LegNameField(int approach) {
    constexpr ApproachFields fields{
        {faSWName, faSName, faSEName, faWName, faSWName, faEName, faNWName, faNName, faNEName}};
    return approach < 1 || approach > 9 ? faSWName : fields[approach];
}
SIM_FieldEnum LegIdField(int approach) {
    constexpr ApproachFields fields{
        {faSWInt, faSInt, faSEInt, faWInt, faSWInt, faEInt, faNWInt, faNInt, faNEInt}};
    return approach < 1 || approach > 9 ? faSWInt : fields[approach];
}

// ---- dates and numbers ----

std::optional<double> AnsiTextToDate(std::string_view text) {
    return ReadDateText(text);
}

int AnsiTextToDateInt(std::string_view text) {
    const auto date = AnsiTextToDate(text);
    return date ? static_cast<int>(std::floor(*date)) : -1;
}

std::string DateToFileText(int day) {
    return DateToDisplayText(false, day);
}

int DateFromFileName(const std::filesystem::path& file) {
    const std::string name = file.filename().string();
    // YYMMDD
    const int day = name.size() > 1 ? StrToIntLoose(std::string_view(name).substr(1, 6)) : 0;
    if (day <= 0) return -1;
    return static_cast<int>(
        EncodeDateTime({(day < 500000 ? 2000 : 1900) + day / 10000, day / 100 % 100, day % 100}));
}

int NumberFromFileName(const std::filesystem::path& file) {
    const std::string name = file.filename().string(), stem = name.substr(0, name.find('.'));
    return stem.size() > 3 ? StrToIntLoose(std::string_view(stem).substr(3)) : 0;
}

// Data files: what a filter selects, tag lines, reading and scanning.
#include "PonTextDataUnit.h"
#include "ClockTimes.h"
#include "CodePageText.h"
#include "CommonExceptionsUnit.h"
#include "NetworkFileFormats.h"
#include "NumberTexts.h"
#include "PonNetworkUnit.h"
#include <chrono>

TSmartTextFile::TSmartTextFile(TCNetwork& network, TTableType kind)
    : net(network), tableType(kind) {}

void TSmartTextFile::LogData(const std::string& text) const {
    net.Host().Log("Data", text);
}

void TSmartTextFile::LogOnce(const std::string& text) {
    if (logged.insert(text).second) LogData(text);
}

void TSmartTextFile::SetFilter(const TTextFilter& value) {
    filter = value;
    recNames = filter.recNames;
    mNodeIsSelected.reset();
    if (filter.bAddInts) mNodeIsSelected.set();
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (net.NetNode(id) && net.IsIntInScope(id, filter.curZone, filter.curI) && VInScope(id))
            mNodeIsSelected.set(static_cast<std::size_t>(id));
}

// ---- groups ----

void TSmartTextFile::clearHeaderVars() {
    bFields = false;
    mFieldUseLevel.fill(0);
    IntidCur = mSmartTextFileCurRecord = durationCur = 0;
    dateCur = timeCur = -1;
    planIDCur.clear();
    commentCur.clear();
}

void TSmartTextFile::ResetGroup(int node, int day) {
    clearHeaderVars();
    IntidCur = node;
    dateCur = day;
}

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

std::string ValueOf(const TTagDef& tag, std::string_view line, std::size_t found) {
    const auto length = static_cast<std::size_t>(tag.length);
    if (tag.bAfter) return NumberAtEnd(line.substr(0, found));
    if (tag.mTagDefTagStr == "/") { // "03/15/2016" ends with the digits behind its second slash
        line.remove_prefix(line.substr(0, found).find_last_not_of(kDigits) + 1);
        const std::size_t second = line.find('/', line.find('/') + 1);
        return std::string(line.substr(0, line.find_first_not_of(kDigits, second + 1)));
    }
    line.remove_prefix(found + tag.mTagDefTagStr.size());
    const bool isText = tag.ttype == ttComment || tag.ttype == ttPlanID || tag.ttype == ttRecName;
    return isText ? Trim(line.substr(0, length)) : NumberIn(line, length);
}

} // namespace

void TSmartTextFile::ParseTagLine(const std::string& line) {
    const std::string upper = UpperCase(line);
    for (const TTagDef& tag : TagDefs) {
        const std::size_t found =
            tag.tUsed.Has(tableType) ? upper.find(tag.mTagDefTagStr) : std::string::npos;
        if (found != std::string::npos) StoreTag(tag.ttype, ValueOf(tag, line, found));
    }
}

void TSmartTextFile::StoreTag(eTagType type, const std::string& value) {
    switch (type) {
    case ttInt:
        IntidCur = StrToIntLoose(value);
        groupBy += grpByInt;
        break;
    case ttTime:
        timeCur = HHMMStrToMinutes(value);
        groupBy += grpByInt;
        break;
    case ttDate:
        if (const int day = AnsiTextToDateInt(value); day >= 0) { // a title may hold a "/" as well
            dateCur = day;
            groupBy += grpByDate;
        }
        break;
    case ttComment:
        commentCur = value;
        groupBy += grpByComment;
        break;
    case ttPlanID:
        planIDCur = value;
        groupBy += grpByPlan;
        break;
    case ttRecName:
        mSmartTextFileCurRecord = RecordNamed(value);
        if (mSmartTextFileCurRecord == 0) mSmartTextFileCurRecord = -1;
        groupBy += grpByRec;
        break;
    case ttDuration:
        durationCur = StrToIntLoose(value);
        groupBy += grpByDuration;
        break;
    }
}

namespace {

eDayWeek DayOfWeek(int day) {
    return static_cast<eDayWeek>((day % 7 + 6) % 7); // day 1 was a Sunday
}
bool IsWithin(int value, int first, int last) {
    return value >= first && value <= last;
}

} // namespace

bool TSmartTextFile::DayPassesFilter(int day) const {
    return day >= 0 && (filter.date1 < 0 || IsWithin(day, filter.date1, filter.date2)) &&
           (filter.dow.Empty() || filter.dow.Has(DayOfWeek(day)));
}

bool TSmartTextFile::MayHoldCountsOf(int day) const {
    return DayPassesFilter(day) || (filter.time2 > kMinutesPerDay && DayPassesFilter(day - 1));
}

void TSmartTextFile::CountFromWindowsDay(int& day, int& minutes) const {
    if (minutes < 0 || minutes >= filter.time1 || minutes + kMinutesPerDay >= filter.time2) return;
    minutes += kMinutesPerDay;
    if (day > 0) --day;
}

// The filter's end does not count any more, unless it is its begin as well: one moment.
bool TSmartTextFile::TimePassesFilter(int minutes) const {
    return filter.time1 < 0 ||
           IsWithin(minutes, filter.time1, std::max(filter.time1, filter.time2 - 1));
}

void TSmartTextFile::UpdateGroupScope() {
    const bool otherPlan =
        !planIDCur.empty() && !filter.planID.empty() && planIDCur != filter.planID;
    int day = dateCur, time = timeCur;
    CountFromWindowsDay(day, time);
    const bool otherTime = time >= 0 && !TimePassesFilter(time);
    const bool otherDay = day > 0 && !(time >= 0 ? DayPassesFilter(day) : MayHoldCountsOf(day));
    const bool otherDuration =
        durationCur > 0 && filter.duration > 0 && durationCur != filter.duration;
    const bool otherComment = !filter.comment.empty() && filter.comment != commentCur;
    const bool otherNode = IntidCur != 0 && !IsSelected(IntidCur);
    const bool otherRecord = mSmartTextFileCurRecord == -1;
    grpInScope = !(otherPlan || otherTime || otherDay || otherDuration || otherComment ||
                   otherNode || otherRecord);
}

// ---- the current line ----

const std::string& TSmartTextFile::GetFieldFA(SIM_FieldEnum field) const {
    static const std::string none;
    return HasField(field) ? GetFieldData(mFieldUseLevel[field]) : none;
}
int TSmartTextFile::GetFieldIntFA(SIM_FieldEnum field) const {
    return StrToIntLoose(GetFieldFA(field));
}
int TSmartTextFile::GetFieldDecFA(SIM_FieldEnum field, int decimals) const {
    return StrToFixed(GetFieldFA(field), decimals);
}

// What would end the value or the line becomes a point.
void TSmartTextFile::SetFieldFA(SIM_FieldEnum field, std::string text) {
    if (!HasField(field)) return;
    for (char& c : text)
        if (c == ',' || c == '"' || c == '\r' || c == '\n') c = '.';
    SetFieldData(mFieldUseLevel[field], text);
}
void TSmartTextFile::SetFieldIntFA(SIM_FieldEnum field, int value) {
    SetFieldFA(field, std::to_string(value));
}
void TSmartTextFile::SetFieldInt10FA(SIM_FieldEnum field, int tenths) {
    SetFieldFA(field, TenthsToStr(tenths));
}

int TSmartTextFile::RecordNode() const {
    return HasField(faIntID) ? GetFieldIntFA(faIntID) : IntidCur;
}

int TSmartTextFile::CurrentRecord() const {
    if (mSmartTextFileCurRecord != 0) return std::max(mSmartTextFileCurRecord, 0);
    return RecordNamed(GetFieldFA(faRecordName));
}

// Tag lines and columns of a fixed width hold only the beginning of a longer name.
int TSmartTextFile::RecordNamed(const std::string& name) const {
    const auto width = static_cast<std::size_t>(MasterFields[faRecordName].length);
    const auto isMeant = [&](const std::string& known) {
        return SameText(known, name) ||
               (name.size() == width && SameText(known.substr(0, width), name));
    };
    const auto found = std::ranges::find_if(recNames, isMeant);
    return found == recNames.end() ? 0 : static_cast<int>(found - recNames.begin()) + 1;
}

bool TSmartTextFile::VHoldsCounts() const {
    constexpr std::string_view kOfLaneGroups[] = {"Volume", "Peds", "Bicycles"};
    return tableType == ttVolume ||
           (tableType == ttLane && std::ranges::count(kOfLaneGroups, GetFieldFA(faRecordName)) > 0);
}

// ---- reading ----

// `text` gets the plan or the date by which the record was judged.
bool TSmartTextFile::RecordIsInScope(int node, std::string& text) {
    if (!IsSelected(node)) return false;
    if (planIDCur.empty() && !filter.planID.empty()) {
        text = GetFieldFA(faPlanID);
        if (text != filter.planID) return false;
    }
    int day = dateCur, time = timeCur;
    if (time < 0 && filter.time1 >= 0) {
        if (HasField(faTime))
            time = HHMMStrToMinutes(GetFieldFA(faTime));
        else
            LogOnce("Time not specified");
    }
    const bool limitsDays = filter.date1 >= 0 || !filter.dow.Empty();
    const bool hasOwnDay = day <= 0 && limitsDays && HasField(faDATE);
    if (hasOwnDay) {
        text = GetFieldFA(faDATE);
        day = AnsiTextToDateInt(text);
    } else if (day <= 0 && filter.date1 >= 0) {
        LogOnce("Date not specified");
    }
    CountFromWindowsDay(day, time);
    if (time >= 0 && !TimePassesFilter(time)) return false;
    return (day <= 0 && !hasOwnDay) || DayPassesFilter(day);
}

void TSmartTextFile::ReadData(const std::filesystem::path& file, int node, int day) {
    const std::string name = FromDisplay(file.string());
    if (!OpenRead(file)) return LogData(trouble);
    const BusyHost busy(net.Host(), "");
    recsDone = 0;
    logged.clear();
    trouble = "No line of \"" + name + "\" names the columns of a table that is known here.";
    try {
        ResetGroup(node, day);
        while (!Eof()) {
            switch (ReadLine()) {
            case lkBlank: ResetGroup(node, day); break;
            case lkHeader:
                bFields = true;
                trouble.clear();
                UpdateGroupScope();
                break;
            case lkText: ParseTagLine(GetCurLine()); break;
            case lkRecord:
                if (!grpInScope) break;
                const int id = RecordNode();
                if (id == 0 && HasField(faIntID)) { // this line alone lacks it
                    if (nPass == 1)
                        LogData("IntID not specified in line " + std::to_string(LineNumber()) +
                                ": " + GetCurLine());
                    break;
                }
                if (id == 0) {
                    LogData("IntID not specified");
                    Close();
                    return;
                }
                if (std::string text; RecordIsInScope(id, text)) ProcessRecord(id, text);
            }
        }
        Close();
        if (!trouble.empty()) LogData(trouble);
    } catch (std::exception& error) {
        Close();
        RaisePreparedException(error, "TSmartTextFile.ReadData (" + name + ", " +
                                          std::to_string(node) + ", " + std::to_string(day) +
                                          " ) ");
    }
}

void TSmartTextFile::ReadSection() {
    recsDone = 0;
    logged.clear();
    clearHeaderVars();
    posStat = psHeader;
    try {
        while (!Eof()) {
            switch (ReadLine()) {
            case lkBlank: return;
            case lkHeader: bFields = true; break;
            case lkText: ParseTagLine(GetCurLine()); break;
            case lkRecord: ProcessSectionRecord();
            }
        }
    } catch (std::exception& error) { RaisePreparedException(error, "TSmartTextFile.ReadSection"); }
}

// A line that can't be used is left out and reported; the others count.
void TSmartTextFile::ProcessSectionRecord() {
    int node = 0;
    if (MasterFields[faIntID].tUsed.Has(tableType)) {
        node = RecordNode();
        if (node == 0) return LogData("IntID not specified");
        if (!IsSelected(node)) {
            const std::string id = sectionName() + " Node #" + std::to_string(node);
            if (node < 1 || node > kMaxNodeId)
                LogOnce(id + " is no node number, its lines are skipped.");
            else if (!net.NetNode(node))
                LogOnce(id + " does not exist, its lines are skipped.");
            return;
        }
    }
    ProcessRecord(node, "");
}

void TSmartTextFile::ProcessRecord(int node, const std::string& text) {
    valueLeftOut = false;
    VProcessReadRecord(node, text);
    if (valueLeftOut)
        LogData("Line " + std::to_string(LineNumber()) +
                " holds a value that is not possible, which is left out: " + GetCurLine());
}

bool TSmartTextFile::ScanData() {
    using namespace std::chrono;
    const auto begin = steady_clock::now();
    recsDone = 0;
    try {
        while (!Eof() && steady_clock::now() - begin <= milliseconds(100)) {
            switch (ReadLine()) {
            case lkBlank: clearHeaderVars(); break;
            case lkHeader:
                bFields = true;
                VScanAddHeaders();
                break;
            case lkRecord: VScanAddRecord(); break;
            case lkText: ParseTagLine(GetCurLine());
            }
        }
    } catch (const std::exception&) { // the next slice goes on behind the line
    }
    return Eof();
}

// Data files: what a filter selects, tag lines, reading and scanning.
#include "PonTextDataUnit.h"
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
    IntidCur = mSmartTextFileCurRecord = 0;
    planIDCur.clear();
}

// A blank line may also stand between a table and its title.
void TSmartTextFile::EndTable() {
    if (bFields) clearHeaderVars();
}

void TSmartTextFile::ParseTagLine(const std::string& line) {
    // Above it stand the descriptions of nodes, which may look like tags.
    if (SameText(line, sectionName())) clearHeaderVars();
    for (const auto& [type, value, begins] : TagsIn(line, tableType)) StoreTag(type, value);
}

void TSmartTextFile::StoreTag(eTagType type, const std::string& value) {
    switch (type) {
    case ttInt:
        IntidCur = StrToIntLoose(value);
        groupBy += grpByInt;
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
    case ttTime:
    case ttDate:
    case ttComment:
    case ttDuration: break; // of counts alone, which CountFile reads
    }
}

bool TSmartTextFile::GroupIsInScope() const {
    const bool otherPlan =
        !planIDCur.empty() && !filter.planID.empty() && !SameText(planIDCur, filter.planID);
    const bool otherNode = IntidCur != 0 && !IsSelected(IntidCur);
    const bool otherRecord = mSmartTextFileCurRecord == -1;
    return !(otherPlan || otherNode || otherRecord);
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

int TSmartTextFile::FilledCells() const {
    return static_cast<int>(std::count_if(flds.begin(), flds.begin() + nFlds,
                                          [](auto& column) { return !column.curData.empty(); }));
}

bool TSmartTextFile::MayBeRecord() {
    const int id = FindField("INTID");
    return id > 0 && ReadRecord() == lkRecord && IsSelected(StrToIntLoose(flds[id].curData)) &&
           FilledCells() > 1;
}

int TSmartTextFile::RecordNode() const {
    const std::string& id = GetFieldFA(faIntID);
    if (id.empty()) return IntidCur;
    // "2 signals planned for 2028" alone in its row is a remark.
    return id.find(' ') != std::string::npos && FilledCells() == 1 ? 0 : StrToIntLoose(id);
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

// Most kinds have records with a name and an intersection.
bool TSmartTextFile::VNamesTable() const {
    return TTextFile::VNamesTable() &&
           std::any_of(flds.begin(), flds.begin() + nFlds, [](const TTextField& column) {
               return column.known && column.name != "RECORDNAME" && column.name != "INTID";
           });
}

// `plan` gets the one by which the record was judged.
bool TSmartTextFile::RecordIsInScope(int node, std::string& plan) const {
    if (!IsSelected(node)) return false;
    if (!planIDCur.empty() || filter.planID.empty()) return true;
    plan = GetFieldFA(faPlanID);
    return SameText(plan, filter.planID);
}

void TSmartTextFile::ReadData(const std::filesystem::path& file) {
    const std::string name = FromDisplay(file.string());
    if (!OpenRead(file)) return LogData(trouble);
    const BusyHost busy(net.Host(), "");
    recsDone = 0;
    logged.clear();
    trouble = NoTableText();
    int blankLine = 0; // below the last table
    try {
        clearHeaderVars();
        while (!Eof()) {
            switch (ReadLine()) {
            case lkBlank:
                if (bFields) blankLine = LineNumber();
                EndTable();
                break;
            case lkHeader:
                bFields = true;
                trouble.clear();
                grpInScope = GroupIsInScope();
                break;
            case lkText:
                ParseTagLine(GetCurLine());
                if (GetCurLine().find("INTID") != std::string::npos)
                    blankLine = 0; // of another kind
                if (nPass > 1 || blankLine == 0 || !MayBeRecord()) break;
                LogData("Line " + std::to_string(std::exchange(blankLine, 0)) +
                        " is blank, which ends the table: records below it are read only if the "
                        "names of the columns stand there again.");
                break;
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
                if (std::string plan; RecordIsInScope(id, plan)) ProcessRecord(id, plan);
            }
        }
        Close();
        if (!trouble.empty()) LogData(trouble);
    } catch (std::exception& error) {
        Close();
        RaisePreparedException(error, "TSmartTextFile.ReadData (" + name + ") ");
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
            else if (tableType == ttLane)
                LogOnce(id + " is no intersection, its lines are skipped.");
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
            case lkBlank: EndTable(); break;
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

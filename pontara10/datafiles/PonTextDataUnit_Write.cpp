// Data files: the columns of a table, and writing.
#include "CodePageText.h"
#include "CommonExceptionsUnit.h"
#include "FileLock.h"
#include "PonNetworkUnit.h"
#include "PonTextDataUnit.h"

// ---- columns ----

bool TSmartTextFile::Knows(SIM_FieldEnum field) const {
    const TMasterFieldDefn& known = MasterFields[field];
    return known.tUsed.Has(tableType) && (mWriteTiming || !known.ofRunsAlone);
}

int TSmartTextFile::FieldNamed(const std::string& name) const {
    const int field = MasterFieldNamed(name);
    return field >= 0 && Knows(static_cast<SIM_FieldEnum>(field)) ? field : -1;
}

bool TSmartTextFile::VFindFieldInfo(const std::string& name, int k) {
    if (k == 1) mFieldUseLevel.fill(0); // also those of a title that looked like names
    const int field = FieldNamed(name);
    if (field < 0) return false;
    mFieldUseLevel[field] = k;
    flds[k].length = MasterFields[field].length;
    flds[k].bRightAlign = MasterFields[field].bRt;
    return true;
}

void TSmartTextFile::FlagRequiredFields() {
    for (int field = faComment; field <= faWeight; ++field)
        if (MasterFields[field].tReqd.Has(tableType) && Knows(static_cast<SIM_FieldEnum>(field)))
            Use(static_cast<SIM_FieldEnum>(field));
}

void TSmartTextFile::AddColumn(const TTextField& column) {
    if (nFlds == kMostFields) return;
    const int start = nFlds == 0 ? 1 : flds[nFlds].start + flds[nFlds].length;
    flds[++nFlds] = {column.name, start, column.length, column.bRightAlign, ""};
}

// The used fields in their order; columns that only the source's maker knows follow the
// intersection's number, and those that repeat one come last.
void TSmartTextFile::AssignColumns(const TTextFile* source) {
    const auto addOthers = [&](bool repeated) {
        for (int k = 1; source && k <= source->FieldCount(); ++k)
            if (const TTextField& column = source->Field(k);
                !column.known && (FieldNamed(column.name) >= 0) == repeated)
                AddColumn(column);
    };
    ClearFieldList();
    for (int field = faComment; field <= faWeight; ++field) {
        if (mFieldUseLevel[field] != 0) {
            const TMasterFieldDefn& known = MasterFields[field];
            AddColumn({std::string(known.name), 1, known.length, known.bRt, ""});
            mFieldUseLevel[field] = nFlds;
        }
        if (field == faIntID) addOthers(false);
    }
    addOthers(true);
}

void TSmartTextFile::KeepColumns(const TTextFile& source) {
    ClearFieldList();
    for (int k = 1; k <= source.FieldCount(); ++k) {
        flds[++nFlds] = source.Field(k);
        if (flds[k].known) mFieldUseLevel[MasterFieldNamed(flds[k].name)] = k;
    }
}

// ---- writing ----

void TSmartTextFile::BeginWriting(int node) {
    intBitmapDone.reset();
    recNamesDone.assign(recNames.size() + 1, false);
    recordDone.clear();
    groupBy = {};
    recsDone = 0;
    logged.clear();
    clearHeaderVars();
    IntidCur = node;
}

void TSmartTextFile::AddHeader(int node, int record) {
    WriteString(vGetDescription());
    if (groupBy.Has(grpByComment)) WriteString("Collected By: " + filter.comment);
    if (groupBy.Has(grpByDate)) WriteString("Date: " + DateToFileText(filter.date1));
    if (groupBy.Has(grpByDuration)) WriteString(std::to_string(filter.duration) + " Minute Counts");
    if (groupBy.Has(grpByRec) && record > 0)
        WriteString("RecordName: " + recNames[static_cast<std::size_t>(record - 1)]);
    if (groupBy.Has(grpByPlan)) WriteString("PlanID: " + filter.planID);
    if (groupBy.Has(grpByInt)) WriteString("IntID: " + std::to_string(node));
    grpInScope = true;
    mFieldUseLevel.fill(0);
    FlagRequiredFields();
    VAddFields(node);
    AssignColumns(nullptr);
    WriteHeaderLine();
}

void TSmartTextFile::AddGroup(int node, int only, int record) {
    if (node == 0) {
        for (int id = 1; id <= kMaxNodeId; ++id)
            if (IsSelected(id) && (only <= 0 || id == only)) AddGroup(id, only, record);
        return;
    }
    if (!IsSelected(node) || (only > 0 && node != only)) return;
    if (record == 0 && MasterFields[faRecordName].tUsed.Has(tableType)) {
        for (int name = 1; name <= static_cast<int>(recNames.size()); ++name)
            AddGroup(node, only, name);
        recNamesDone[0] = true;
        return;
    }
    // an earlier group of the file may hold it already
    if (recordDone.insert({node, record}).second) {
        ClearFields();
        VAddRecord(node, record);
    }
    intBitmapDone.set(static_cast<std::size_t>(node));
    recNamesDone[static_cast<std::size_t>(std::max(record, 0))] = true;
}

void TSmartTextFile::WriteSection() {
    try {
        BeginWriting(0);
        WriteString(sectionName());
        AddHeader(0, 0);
        AddGroup(0, 0, 0);
        WriteString("");
    } catch (std::exception& error) {
        RaisePreparedException(error, "TSmartTextFile.WriteSection");
    }
}

// ---- new records in an old file ----

namespace {

// The hold on a file from before its records are read until they are written again with new ones:
// whoever did the same meanwhile would lose his. Making the file is part of it.
class HeldFile {
public:
    explicit HeldFile(std::filesystem::path target) : file(std::move(target)) {
        std::error_code ignored;
        const bool existed = std::filesystem::exists(file, ignored);
        lock.WaitFor(file, std::chrono::seconds(5));
        isNew = !existed && lock.IsHeld() && std::filesystem::is_empty(file, ignored);
    }
    ~HeldFile() {
        std::error_code ignored;
        if (isNew && std::filesystem::is_empty(file, ignored))
            std::filesystem::remove(file, ignored);
    }
    bool IsOthers() const { return lock.IsOthers(); }
    bool IsNewFile() const { return isNew; }

private:
    const std::filesystem::path file;
    FileLock lock;
    bool isNew = false;
};

bool IsSeparator(char c) {
    return c == ',' || c == ';' || c == '\t';
}

// The program's own begin in the fourth cell. A table of others stays where it is: behind a new one
// its rows would be taken for records of that. A sentence with commas is in quotes.
bool MayHoldCounts(std::string_view line) {
    return std::ranges::count_if(line, IsSeparator) > 2 && !line.starts_with('"');
}

// Between records, such as "PM,,,wet". Names of columns hardly leave two empty side by side, but
// for headings such as "North,,,South", below which others follow.
bool IsLabel(std::string_view line) {
    line.remove_prefix(std::min(line.find_first_not_of(",;\t"), line.size()));
    return std::search_n(line.begin(), line.end(), 3, true, [](char c, bool separates) {
               return IsSeparator(c) == separates;
           }) != line.end();
}

} // namespace

bool TSmartTextFile::WriteData(const std::filesystem::path& file, int node, sGroupBy groups) {
    const std::string name = FromDisplay(file.string());
    const std::string temporary =
        FromDisplay(std::filesystem::path(file).replace_extension(".~dt").string());
    const std::unique_ptr<TTextFile> old = VOldFile();
    const HeldFile held(file);
    if (held.IsOthers()) {
        LogData("File " + name + " is in use, try again");
        return false;
    }
    std::error_code problem;
    const bool exists = !held.IsNewFile() && std::filesystem::exists(file, problem);
    if ((exists || problem) && !old->OpenRenewed(file)) {
        LogData(old->Trouble());
        return false;
    }
    if (!OpenWrite(file)) {
        net.Host().Log("Error", "Could not create temporary file " + temporary);
        return false;
    }
    try {
        BeginWriting(node);
        std::string notes;
        if (exists)
            notes = UpdateGroups(*old, node);
        else
            VGetSectionStyle();
        groupBy += groups;
        AddMissingGroups(node);
        strm->content += notes;
    } catch (std::exception& error) {
        strm.reset(); // the old file stays
        Close();
        RaisePreparedException(error, "TSmartTextFile.WriteData");
    }
    if (Close()) return true;
    net.Host().Log("Error", "Temporary File " + temporary + " can not be renamed to " + name + "!");
    return false;
}

std::unique_ptr<TTextFile> TSmartTextFile::VOldFile() const {
    auto old = std::make_unique<TSmartTextFile>(net, tableType);
    old->mWriteTiming = mWriteTiming;
    return old;
}

std::string TSmartTextFile::UpdateGroups(TTextFile& old, int only) {
    constexpr std::size_t kNone = std::string::npos;
    int kind = lkBlank;
    bool hasCounts = false, isOtherTable = false;
    std::size_t notes = kNone; // where they begin
    while (!old.Eof()) {
        const bool isBelowRecord = std::exchange(kind, old.ReadLine()) == lkRecord;
        if (kind == lkHeader || kind == lkRecord) notes = kNone;
        switch (kind) {
        case lkText: // a remark below or between the records of counts
            if (isBelowRecord) EndGroup(only);
            isOtherTable = isOtherTable || MayHoldCounts(old.GetCurLine());
            if (isOtherTable && !isBelowRecord && !takesRecords && !IsLabel(old.GetCurLine()))
                KeepColumns(old); // its cells stay in their places
            notes = isOtherTable || !hasCounts ? kNone : std::min(notes, strm->content.size());
            ParseTagLine(old.GetCurLine());
            WriteString(old.GetCurLine());
            break;
        case lkSeparator: WriteString(old.GetCurLine()); break;
        case lkHeader:
            hasCounts = VHoldsCounts() && old.HasCells();
            isOtherTable = false;
            CopyHeader(old);
            break;
        case lkRecord:
            ClearFields();
            VCopyRecord(old);
            if (!grpInScope || !IsRenewed(old, only)) WriteLine();
            break;
        case lkBlank:
            isOtherTable = false;
            EndGroup(only);
            ClearFields();
            old.CopyFieldsTo(*this); // a remark may stand beside the table
            cellsBehind.empty() ? WriteString("") : WriteLine();
            EndTable();
            if (!bFields && only > 0) IntidCur = only;
        }
    }
    if (bFields) {
        EndGroup(only);
        WriteString("");
    }
    if (notes == kNone) return {};
    const std::string text = strm->content.substr(notes);
    strm->content.resize(notes);
    return text;
}

void TSmartTextFile::CopyHeader(const TTextFile& old) {
    bFields = true;
    grpInScope = VTableIsInScope(old);
    bCSV = old.HasCells();
    mFieldUseLevel.fill(0);
    for (int k = 1; k <= old.FieldCount(); ++k)
        if (old.Field(k).known)
            Use(static_cast<SIM_FieldEnum>(MasterFieldNamed(old.Field(k).name)));
    const auto present = mFieldUseLevel;
    takesRecords = grpInScope && VTakesRecords(old) && (IntidCur == 0 || IsSelected(IntidCur));
    if (takesRecords) {
        FlagRequiredFields();
        VAddFields(IntidCur);
    }
    // Columns of a fixed width may be too narrow for new records.
    if (mFieldUseLevel == present && (bCSV || !takesRecords))
        KeepColumns(old);
    else
        AssignColumns(&old);
    WriteHeaderLine();
}

bool TSmartTextFile::VTableIsInScope(const TTextFile& /*old*/) {
    return GroupIsInScope();
}

// Whether the copied record is one of those that the group gets anew.
bool TSmartTextFile::IsRenewed(const TTextFile& old, int only) const {
    const int node = VRecordNode(old);
    if (node == 0) LogData("IntID not specified");
    return IsSelected(node) && (only <= 0 || node == only) && VIsRenewed(old);
}

// What a record leaves empty is said in front of its table.
bool TSmartTextFile::VIsRenewed(const TTextFile& /*old*/) const {
    const std::string& plan = GetFieldFA(faPlanID);
    if (!filter.planID.empty() && !SameText(plan.empty() ? planIDCur : plan, filter.planID))
        return false;
    return !HasField(faRecordName) || RecordNamed(GetFieldFA(faRecordName)) != 0;
}

void TSmartTextFile::EndGroup(int only) {
    if (std::exchange(takesRecords, false) && bFields)
        AddGroup(IntidCur, only, mSmartTextFileCurRecord);
}

void TSmartTextFile::AddMissingGroups(int only) {
    const auto add = [&](int node, int record) {
        if (!strm->content.empty() && !strm->content.ends_with("\r\n\r\n")) WriteString("");
        AddHeader(node, record);
        AddGroup(node, only, record);
        WriteString("");
    };
    if (groupBy.Has(grpByInt)) {
        for (int id = 1; id <= kMaxNodeId; ++id)
            if (IsSelected(id) && (only <= 0 || id == only) &&
                !intBitmapDone[static_cast<std::size_t>(id)])
                add(id, 0);
    } else if (groupBy.Has(grpByRec)) {
        for (int record = 1; record <= static_cast<int>(recNames.size()); ++record)
            if (!recNamesDone[static_cast<std::size_t>(record)]) add(0, record);
    } else if (!recNamesDone[0]) {
        add(0, 0);
    }
}

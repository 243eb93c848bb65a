#pragma once
#include "DataFields.h"
#include "PonModelTypes.h"
#include "PonTextFileUnit.h"
#include <bitset>
#include <set>
#include <vector>

class TCNetwork;

enum eGroupBy { grpByComment, grpByDate, grpByTime, grpByInt, grpByRec, grpByPlan, grpByDuration };
using sGroupBy = EnumSet<eGroupBy, uint8_t>;

enum eDayWeek { Sun, Mon, Tue, Wed, Thu, Fri, Sat };
using sDayWeek = EnumSet<eDayWeek, uint8_t>;

// What a read or a write concerns. Days are counted from 30 December 1899, times are minutes after
// midnight.
struct TTextFilter {
    int curI = 0;                  // one intersection; 0 for those of the zone
    std::string curZone = "%any%"; // or names, separated by commas
    std::string planID;            // empty for any
    bool bAddInts = false;         // nodes that don't exist yet count as well
    sDayWeek dow;                  // empty for any
    std::vector<std::string> recNames;
    int date1 = -1, date2 = -1; // both included; -1 for no limit
    // The second one excluded. It may lie on the next day: those counts belong to the day before.
    int time1 = -1, time2 = -1;
    int duration = 0; // of a count, minutes; 0 for any
    std::string comment;
};

// Is told what a file holds while it is scanned.
class IScanSink {
public:
    virtual ~IScanSink() = default;
    virtual void AddComment(const std::string& text) = 0;
};

// A data file of the program: tables of records about intersections. Lines in front of a table may
// say to which date, time, plan, intersection or record name all of its records belong: they form a
// group. Each kind of file is a subclass that knows what its records mean.
class TSmartTextFile : public TTextFile {
public:
    TSmartTextFile(TCNetwork& network, TTableType kind);

    void SetFilter(const TTextFilter& value);
    void ReadData(const std::filesystem::path& file);
    void ReadSection(); // one table from where the file stands
    // Puts the network's records in the place of those that the filter selects. Everything else in
    // the file stays, columns and lines that nobody knows included.
    bool WriteData(const std::filesystem::path& file, int node = 0, sGroupBy groups = {});
    void WriteSection(); // one table, whole
    bool ScanData();     // a tenth of a second of it; true at the file's end

    void AddHeader(int node, int record);
    void clearHeaderVars();

    // The current line by column. Without that column texts are empty, numbers 0, and setting does
    // nothing.
    bool HasField(SIM_FieldEnum field) const { return mFieldUseLevel[field] != 0; }
    const std::string& GetFieldFA(SIM_FieldEnum field) const;
    int GetFieldIntFA(SIM_FieldEnum field) const;
    int GetFieldDecFA(SIM_FieldEnum field, int decimals) const;
    void SetFieldFA(SIM_FieldEnum field, std::string text);
    void SetFieldIntFA(SIM_FieldEnum field, int value);
    void SetFieldInt10FA(SIM_FieldEnum field, int tenths);

    bool VFindFieldInfo(const std::string& name, int k) override;
    bool VNamesTable() const override;
    bool VHoldsCounts() const override;
    virtual std::string vGetDescription() const { return ""; }
    virtual bool VInScope(int /*node*/) const { return false; } // has data of this kind
    // node and only: 0 for all; record: 0 for all
    virtual void AddGroup(int node, int only, int record);
    virtual void VAddFields(int /*node*/) {} // names further columns by Use; node 0 for all
    virtual void VAddRecord(int /*node*/, int /*record*/) {} // sets the values and writes the line
    virtual void VGetSectionStyle() {}                       // how a new file is grouped
    virtual void VProcessReadRecord(int /*node*/, const std::string& /*text*/) {}
    // How the file reads that is written anew, whether the table that it has begun may hold records
    // that make room for new ones and take these, and of the record that it has read last, its node
    // and whether it makes room for one.
    virtual std::unique_ptr<TTextFile> VOldFile() const;
    virtual bool VTableIsInScope(const TTextFile& old);
    virtual bool VTakesRecords(const TTextFile& /*old*/) const { return true; }
    virtual void VCopyRecord(const TTextFile& old) { old.CopyFieldsTo(*this); }
    virtual int VRecordNode(const TTextFile& /*old*/) const { return RecordNode(); }
    virtual bool VIsRenewed(const TTextFile& old) const;
    virtual void VScanAddHeaders() {}
    virtual void VScanAddRecord() {}

    int recsDone = 0;              // by the last operation
    IScanSink* scanSink = nullptr; // of VScanAdd...
    int nPass = 1;                 // where the same lines are read twice
    bool mWriteTiming = false; // an optimisation writes its runs: timing tables say more of each

protected:
    void Use(SIM_FieldEnum field) { mFieldUseLevel[field] = 1; }
    // Whether `node` gives fields to the heading of `only`'s group, or of all (0)
    bool IsInHeading(int node, int only) const {
        return only == 0 ? IsSelected(node) : node == only;
    }
    bool IsSelected(int node) const {
        return node >= 1 && node <= kMaxNodeId && mNodeIsSelected[static_cast<size_t>(node)];
    }
    // the group's record name or the line's, from 1; 0 for one that is not in use
    int CurrentRecord() const;
    void LogData(const std::string& text) const;
    void LogOnce(const std::string& text);

    // Stores one value of the record. What no field can hold is left out, and the line is reported.
    template <typename Store> void TakeValue(Store store) {
        try {
            store();
        } catch (const ArithmeticError&) { valueLeftOut = true; }
    }

    TCNetwork& net;
    const TTableType tableType;
    TTextFilter filter;
    std::vector<std::string> recNames; // in use; counted from 1 elsewhere
    IndexedArray<int, faComment, faWeight> mFieldUseLevel{};
    bool bFields = false;      // the group has named its columns
    bool grpInScope = false;   // of the filter
    bool takesRecords = false; // the copied table
    sGroupBy groupBy;
    // Of the current group
    int IntidCur = 0;
    std::string planIDCur;
    int mSmartTextFileCurRecord = 0; // -1: its record name is not in use

private:
    void EndTable();
    void ParseTagLine(const std::string& line);
    void StoreTag(eTagType type, const std::string& value);
    bool GroupIsInScope() const;
    bool RecordIsInScope(int node, std::string& plan) const;
    int RecordNode() const; // 0 for none
    int FilledCells() const;
    bool MayBeRecord(); // of the table above: the line, which stands below a blank one
    void ProcessSectionRecord();
    void ProcessRecord(int node, const std::string& text);
    int RecordNamed(const std::string& name) const; // from 1; 0 for one that is not in use

    // Columns
    bool Knows(SIM_FieldEnum field) const;
    int FieldNamed(const std::string& name) const; // -1 for none that this kind of table knows
    void FlagRequiredFields();
    void AssignColumns(const TTextFile* source);
    void KeepColumns(const TTextFile& source);
    void AddColumn(const TTextField& column);

    // Writing
    void BeginWriting(int node);
    std::string UpdateGroups(TTextFile& old, int only); // the notes below the last table of counts
    void CopyHeader(const TTextFile& old);
    bool IsRenewed(const TTextFile& old, int only) const;
    void EndGroup(int only);
    void AddMissingGroups(int only);

    std::bitset<kMaxNodeId + 1> mNodeIsSelected, intBitmapDone;
    std::vector<bool> recNamesDone;           // 0: a group without a record name
    std::set<std::pair<int, int>> recordDone; // node and record name
    std::set<std::string> logged;
    bool valueLeftOut = false;
};

#pragma once
#include "IndexedArray.h"
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

class SafeFileWriter;

enum TTextMode { tmClosed, tmOpenRead, tmOpenWrite };
enum ePosStat {
    psHeader, // outside a table: the next line may name its columns
    psData,
};
enum eLineKind {
    lkBlank,     // ends the table
    lkHeader,    // names the columns of the records that follow
    lkRecord,    // has set their values
    lkSeparator, // "=====" between records
    lkText,      // a title or a tag outside a table
};

struct TTextField {
    std::string name;
    int start = 1, length = 0; // characters, in files of fixed columns
    bool bRightAlign = true;
    std::string curData; // on the current line
    bool known = false;  // to this kind of table; a name that stands there twice counts once
};

// A text file of tables: a line that names the columns, then the records, until a blank line. Files
// named ".csv" separate the values by commas, all others give each column its place on the line.
// Texts are bytes of code page 1252. Spreadsheets of other regions separate by semicolons or tabs,
// and some files have separators under any name, which is read as well.
//
// A file is read whole when it is opened and replaced whole when it is closed: nobody sees half of
// it, and what fails leaves the old one.
class TTextFile {
public:
    static constexpr int kMostFields = 99;

    TTextFile();
    virtual ~TTextFile(); // drops what was written and not closed
    TTextFile(const TTextFile&) = delete;
    TTextFile& operator=(const TTextFile&) = delete;

    bool OpenRead(const std::filesystem::path& name);
    // to write its lines anew; refuses what holds more than text, as a workbook does
    bool OpenRenewed(const std::filesystem::path& name);
    // Why the last file that was to be read or continued gave nothing, for its user; empty if it
    // did, or if nobody knows.
    const std::string& Trouble() const { return trouble; }
    std::string NoTableText() const; // of a file whose columns nobody knows
    // The layout is that of the final name, under which the file appears when it is closed.
    bool OpenWrite(const std::filesystem::path& finalName) { return Open(finalName, false); }
    bool OpenAppend(const std::filesystem::path& finalName) { return Open(finalName, true); }
    bool Close(); // false when the file could not be written
    // goes on in the other's file, which stays the other's to close
    void AdoptFile(const TTextFile& other);
    bool Eof() const;

    virtual int ReadLine(); // an eLineKind
    const std::string& GetCurLine() const { return curLine; }
    int LineNumber() const; // of the line last read

    bool HasCells() const { return bCSV; } // the current table has separators
    int FieldCount() const { return nFlds; }
    const TTextField& Field(int k) const { return flds[k]; }
    int FindField(std::string_view name) const; // 0 for none
    const std::string& GetFieldData(int k) const { return flds[k].curData; }
    void CopyFieldsTo(TTextFile& other) const;

    void ClearFieldList() { nFlds = 0; }
    void ClearFields();
    void SetFieldData(int k, const std::string& text) { flds[k].curData = text; }
    void WriteHeaderLine();
    void WriteLine();
    void WriteString(std::string_view text);

    // Whether the name is a column of this kind of table; it may set the column's width and side.
    virtual bool VFindFieldInfo(const std::string& name, int k);
    // Whether the names that have just been found are those of a table of this kind.
    virtual bool VNamesTable() const;
    // Whether the line, which names no columns, is another record of the table above it.
    virtual bool VGoesOn() { return false; }
    // Whether the current line holds counts, or stands in front of a table of counts.
    virtual bool VHoldsCounts() const { return false; }
    virtual std::string sectionName() const { return "[Other]"; }

protected:
    struct Stream {
        std::string content;
        std::size_t position = 0;        // of the next line
        char separator = ',';            // of the current table
        std::optional<bool> hasDayFirst; // as its dates tell
        int line = 0;
        std::unique_ptr<SafeFileWriter> target;
    };

    std::filesystem::path filename;
    IndexedArray<TTextField, 1, kMostFields> flds;
    TTextMode mode = tmClosed;
    ePosStat posStat = psHeader;
    bool bCSV = false;
    std::string curLine, trouble;
    std::string cellsBehind;      // the last column, where somebody has remarked something
    std::shared_ptr<Stream> strm; // shared with the sections of a file
    int nFlds = 0;

    // Takes the line's names as columns, or leaves the columns as they are.
    bool ReadColumnNames();
    int ReadRecord();
    int ReadText(); // in the form of the program's own titles

private:
    bool Open(const std::filesystem::path& finalName, bool append);
    bool IsText(std::string_view content);
    std::string ReadRawLine();
    void TakeCells();
    void TakeWords();
    void MakePlain();
    void WriteFields(std::string TTextField::*text, std::string_view behind = {});
};

#pragma once
#include "IndexedArray.h"
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// How a row is set off from the one above it.
enum TLineFormat : uint8_t {
    lfNone,
    lfSpace,
    lfLine,
    lfLineBold,
    lf10Space,
    lf50Space,
    lfNewSection,
    lfNewSection1,
    lfNewSection2,
    lfNoShade
};

// One block of a report, put together before it is drawn: rows of text, filled column by column. To
// fill a column, walk down the rows of a section and add one cell to each; StartColumn then ends
// the column in every row. A row number beyond 199 or a section beyond 6 is a RangeError.
class SIM_ReportRows {
public:
    static constexpr int kRows = 200;
    static constexpr char kColumnEnd = 6; // a tab separates within a column

    SIM_ReportRows() { Clear(); }
    virtual ~SIM_ReportRows() = default;

    void Clear();
    int UsedRows() const { return mUsedRows; }
    int CurRow() const { return mCurRow; }
    const std::string& Row(int row) const { return mRowStrings[row]; }
    int SectionTop(int section) const { return mSectionTopRows[section]; }
    // the row after its last
    int SectionBottom(int section) const { return mSectionBottomRows[section]; }

    void SetCurFirstRow() { mCurRow = 0; }
    void SetCurAfterLastRow() { mCurRow = mUsedRows; }
    virtual void NoColumnHeader();  // the next section is the first one, and a body already
    virtual void StartNewSection(); // at the current row
    void SetSectionBottom() { mSectionBottomRows[mCurSection] = mUsedRows; }
    void ToSectionTopRow() { mCurRow = mSectionTopRows[mCurSection]; }
    void ToSectionBottomRow() { mCurRow = mSectionBottomRows[mCurSection]; }
    void SkipRows(int n);

    void AddTabs() { AddToSection('\t'); }
    void AddTabs6() { AddToSection(kColumnEnd); }
    void FinishFirstColumn() { AddTabs6(); }
    void StartColumn() { AddTabs6(); }

    void AppendToRow(int row, std::string_view text) { mRowStrings[row] += text; }
    void AddRowString(std::string_view text); // a cell of the current row, then on to the next row
    void AddRowInteger(int32_t value, int decimals);
    void AddRowFloat(int decimals, double x);
    void AddRowFloatErr(int decimals, double x); // "Err" for 9999
    void AddRowFloat1Decimal(int32_t tenths);

    // just before the row's first cell
    void AddCurRowFormat(TLineFormat format) { mLineFormat[mCurRow] = format; }
    void SetRowFormat(int row, TLineFormat format) { mLineFormat[row] = format; }
    TLineFormat RowFormat(int row) const { return mLineFormat[row]; }

    std::string title; // printed above the rows

private:
    void AddToSection(char c);

    IndexedArray<std::string, 0, kRows - 1> mRowStrings;
    IndexedArray<TLineFormat, 0, kRows - 1> mLineFormat;
    IndexedArray<int32_t, 1, 6> mSectionTopRows, mSectionBottomRows;
    int mUsedRows = 0, mCurRow = 0, mCurSection = 1;
};

#include "PonReportRows.h"
#include "NumberTexts.h"

void SIM_ReportRows::Clear() {
    mRowStrings.fill({});
    mLineFormat.fill(lfNone);
    mSectionTopRows.fill(0);
    mSectionBottomRows.fill(0);
    mUsedRows = mCurRow = 0;
    mCurSection = 1;
}

void SIM_ReportRows::NoColumnHeader() {
    mCurSection = 0;
    mSectionTopRows[1] = -1;
}

void SIM_ReportRows::StartNewSection() {
    mSectionTopRows[mCurSection + 1] = mCurRow;
    ++mCurSection;
}

void SIM_ReportRows::SkipRows(int n) {
    mCurRow += n;
    mUsedRows = std::max(mUsedRows, mCurRow);
}

void SIM_ReportRows::AddToSection(char c) {
    for (int row = mSectionTopRows[mCurSection]; row < mSectionBottomRows[mCurSection]; ++row)
        mRowStrings[row] += c;
}

void SIM_ReportRows::AddRowString(std::string_view text) {
    AppendToRow(mCurRow, text);
    SkipRows(1);
}

void SIM_ReportRows::AddRowInteger(int32_t value, int decimals) {
    AddRowString(FixedToStr(value, decimals));
}
void SIM_ReportRows::AddRowFloat(int decimals, double x) {
    AddRowString(FloatToStrFixed(decimals, x));
}
void SIM_ReportRows::AddRowFloatErr(int decimals, double x) {
    AddRowString(FloatToStrErr(decimals, x));
}
void SIM_ReportRows::AddRowFloat1Decimal(int32_t tenths) {
    AddRowString(TenthsToStr(tenths));
}

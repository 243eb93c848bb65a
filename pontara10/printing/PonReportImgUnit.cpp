#include "PonReportImgUnit.h"
#include "Arithmetic.h"

// A row without cells may be longer than the paper is wide.
static std::vector<std::string> LinesOf(const std::string& row, TPrintContext& pc) {
    constexpr char kSeparators[] = {'\t', SIM_ReportRows::kColumnEnd, 0};
    if (pc.TextOnly() || row.find_first_of(kSeparators) != std::string::npos) return {row};
    return pc.LinesWithin(pc.mPrintContextWidth, row);
}

static bool IsHeading(TLineFormat format) {
    return format == lfNewSection || format == lfNewSection1 || format == lfNewSection2;
}

void TReportImage::clear() {
    columns.clear();
    title.clear();
    Clear();
    AddCurRowFormat(lfNewSection);
}

void TReportImage::NoColumnHeader() {
    SIM_ReportRows::NoColumnHeader();
    SetRowFormat(0, lfNone);
}

void TReportImage::StartNewSection() {
    SIM_ReportRows::StartNewSection();
    AddCurRowFormat(lfNewSection);
}

void TReportImage::AddLine(std::string_view text, TLineFormat format) {
    SetCurAfterLastRow();
    if (format != lfNone) AddCurRowFormat(format);
    AddRowString(text);
}

int TReportImage::ReportHeightInLines(const TPrintContext&) const {
    double lines = UsedRows() + 2;
    for (int r = 0; r < UsedRows(); ++r) {
        const TLineFormat format = RowFormat(r);
        if (format == lfSpace) lines += 1;
        if (format == lf10Space) lines += 0.1;
        if (format == lf50Space || format == lfNewSection || format == lfNewSection1) lines += 0.5;
    }
    return Round(lines + 0.4);
}

void TReportImage::PrintRule(TPrintContext& pc, int percentBelow) const {
    if (rf->graphOptions.Has(goHLines))
        pc.DrawLine(pc.mPageCurY, 0, pc.mPrintContextWidth, 1, percentBelow);
}

void TReportImage::PrintReportLine(TPrintContext& pc, eRptAlign alignment, int r, int leftCol) {
    const TLineFormat format = RowFormat(r);
    const bool heading = IsHeading(format);
    const bool setOff = format == lfNewSection || format == lfNewSection1;
    const int line = pc.mPrintContextTextHeight;

    if (pc.TextOnly() && (setOff || format == lfSpace)) pc.PrintLine("", eRptAlign::left);
    if (format == lfSpace) pc.mPageCurY += line;
    if (format == lf10Space) pc.mPageCurY += line / 10;
    if (format == lf50Space || setOff) pc.mPageCurY += line / 2;
    if (format == lfLine) PrintRule(pc, 10);

    const bool striped = format != lfNoShade && r % 2 == 0 && alignment != eRptAlign::bottom;
    for (const std::string& text : LinesOf(Row(r), pc)) {
        if (rf->graphOptions.Has(goShading) && (heading || striped))
            pc.ShadeLine(rf->shadeColors[heading ? 0 : 1]);
        pc.PrintLine(text, alignment, leftCol);
    }
    if (heading && format != lfNewSection1) PrintRule(pc, 10);
}

void TReportImage::PrintTitle(TPrintContext& pc) const {
    if (title.empty()) return;
    pc.SelectFont(*rf, kTitleFont);
    pc.PrintLine(title, eRptAlign::left);
    pc.SelectFont(*rf, kBodyFont);
    PrintRule(pc, 30);
}

// The heading that is repeated above a row that begins a page: that of the block which is broken.
int TReportImage::HeadingAbove(int r) const {
    int heading = r;
    while (heading > 0 && !IsHeading(RowFormat(heading))) --heading;
    if (heading == r) return 0; // no block is broken
    return RowFormat(heading) == lfNewSection2 ? heading - 1 : heading;
}

// One group of columns, from a row to the end of the page. Answers the first row that is left over.
int TReportImage::PrintPass(TPrintContext& pc, int start, int leftCol) {
    PrintTitle(pc);
    if (start < SectionBottom(1) && HasHeaderRow()) {
        PicHeadings(pc, leftCol);
        const int heading = HeadingAbove(start), second = heading + 1;
        PrintReportLine(pc, eRptAlign::tabbed, heading, leftCol);
        if (second < start && RowFormat(second) == lfNewSection2)
            PrintReportLine(pc, eRptAlign::tabbed, second, leftCol);
    }
    const int end = leftCol == 0 ? UsedRows() : std::min(UsedRows(), SectionBottom(1) + 1);
    for (int r = start; r < end; ++r) {
        if (r > start && pc.NeedNewPage()) { // one row is printed however low the page is
            pc.StartNewPage();
            return r;
        }
        PrintReportLine(pc, eRptAlign::tabbed, r, leftCol);
    }
    return end;
}

void TReportImage::Render(TPrintContext& pc, const ReportLook& a_rf) {
    rf = &a_rf;
    pc.SelectFont(*rf, kBodyFont);
    const int height = ReportHeightInLines(pc), count = static_cast<int>(columns.size());
    const int perPass = std::max(pc.NumbColumns(), 1), wideRows = SectionBottom(1);
    pc.NewPageForLines(height * (std::max(count - 1, 0) / perPass + 1));

    int next = HasHeaderRow() ? 1 : 0;
    do {
        const int start = next;
        if (start > 0) pc.NewPageForLines(height - start + 4);
        next = PrintPass(pc, start, 0);
        for (int leftCol = perPass; leftCol < count && start < wideRows; leftCol += perPass) {
            if (pc.mPageCurY > 0) pc.mPageCurY += pc.mPrintContextTextHeight;
            pc.NewPageForLines(wideRows + 3);
            PrintPass(pc, start, leftCol);
        }
    } while (next < UsedRows());
    pc.PrintLine("", eRptAlign::bottom);
    rf = nullptr;
}

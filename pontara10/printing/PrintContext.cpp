#include "Arithmetic.h"
#include "PonReportRows.h"
#include "PrintContext_Lettering.h"
#include "Printer.h"
#include "StoredText.h"
#include <QGlyphRun>

namespace {
constexpr int kMostTabs = 51;
// of the pictures: the pages are the same whatever screen is attached
constexpr int kScreenPixelsPerInch = 96;
} // namespace

TPrintContext::TPrintContext() = default;
TPrintContext::~TPrintContext() = default;

// ---- start and end ----

void TPrintContext::SetPreview(QPainter& canvas, int page) {
    mOutputCanvas = &canvas;
    mIsPreview = true;
    mCurPreviewPage = page;
}

void TPrintContext::SetLook(const ReportLook& look) {
    headers = look.header;
    fonts = look;
    bNoPic = look.Display == rptNoPic;
}

void TPrintContext::SetHeaderVars(const HeaderVariables& network, int page1, bool a_bHLines) {
    variables = network;
    networkMacros = NetworkMacros(network);
    rptPage1 = page1;
    bHLines = a_bHLines;
}

void TPrintContext::SetHeaderVarsST(bool bFirst, const HeaderVariables& network) {
    const HeaderMacros macros = NetworkMacros(network);
    if (bFirst) networkMacros = macros;
    for (std::size_t i = 0; i < networkMacros.size(); ++i)
        if (networkMacros[i] != macros[i]) networkMacros[i].value = "Multiple";
}

void TPrintContext::LayOutPage() {
    constexpr int dots = PrinterChoice::dotsPerInch;
    const QSize sheet = ChosenPrinter().Dots();
    SetPrintLayout({kScreenPixelsPerInch, kScreenPixelsPerInch},
                   {{dots, dots}, {sheet.width(), sheet.height()}, {0, 0}});
    mOutputPixelsPerLogInch = mPrinterPixelsPerLogInch;

    const bool portrait = mPrinterPixelsSize.x < 10 * dots;
    leftMargin = portrait ? Round(0.75 * dots) : dots;
    topMargin = dots;
    mPrintContextWidth = mPrinterPixelsSize.x - 2 * leftMargin;
    mPrintContextHeight = mPrinterPixelsSize.y - Round(2.25 * dots);
    static_cast<ReportPosition&>(*this) = {};
    StdTabs();
}

bool TPrintContext::StartReport() {
    LayOutPage();
    if (mPrintContextWidth < mOutputPixelsPerLogInch.x ||
        mPrintContextHeight < mOutputPixelsPerLogInch.y / 2)
        throw EPrinter(
            "The paper is too small for a report. Choose another one with \"Print Setup\".");
    if (!mIsPreview) {
        const std::filesystem::path& file = variables.filename;
        job = PrintJob::Begin(QString::fromStdString(file.stem().string()) + " - Report",
                              file.parent_path());
        if (!job) return false;
        mOutputCanvas = &job->Canvas();
    }
    mOutputCanvas->setRenderHint(QPainter::Antialiasing);
    mOutputCanvas->setPen(Qt::black);
    return true;
}

void TPrintContext::FinishReport() {
    mOutputCanvas = nullptr;
    if (job) std::exchange(job, nullptr)->Finish();
}

// ---- pages ----

void TPrintContext::NewPageForLines(int linesNeeded) {
    if (linesNeeded > 0 &&
        (mPrintContextHeight - mPageCurY) / mPrintContextTextHeight >= linesNeeded)
        return;
    if (mPageCurY == 0) return;
    bNeedsHeader = true;
    ++mCurOutputPage;
    mPageCurY = 0;
}

void TPrintContext::StartNewPage() {
    if (mPageCurY > 0) NewPageForLines(0);
}

void TPrintContext::SetTitle(const std::string& newTitle) {
    if (newTitle != reportTitle) StartNewPage();
    reportTitle = newTitle;
}

void TPrintContext::SetTitle2(const std::string& newTitle) {
    if (newTitle != reportTitle2) StartNewPage();
    reportTitle2 = newTitle;
}

// A sheet is taken when something is first drawn on it.
QPainter* TPrintContext::Canvas() {
    if (job)
        for (; sheetsTaken < mCurOutputPage; ++sheetsTaken) job->NewPage();
    return AllowToPrint() ? mOutputCanvas : nullptr;
}

// ---- header and footer ----

QString TPrintContext::ExpandHeaderMacros(const std::string& head) const {
    HeaderMacros macros = networkMacros;
    macros.insert(macros.begin(),
                  {{"%report_title%", ShownText(reportTitle)},
                   {"%page%", QString::number(qint64{mCurOutputPage} + rptPage1 - 1)}});
    macros.push_back({"%report_title2%", ShownText(reportTitle2)});
    return ExpandMacros(ShownText(head), macros, Qt::CaseInsensitive);
}

// The texts `first` and the next at the two ends of a line; neither runs into the other.
void TPrintContext::PrintHeaderLine(int y, std::size_t first, ReportFont leftFont,
                                    ReportFont rightFont) {
    const QString left = ExpandHeaderMacros(headers[first]).trimmed(),
                  right = ExpandHeaderMacros(headers[first + 1]).trimmed();
    SelectFont(fonts, leftFont);
    const Lettering& leftLetters = CurrentLettering();
    SelectFont(fonts, rightFont);
    const Lettering& rightLetters = CurrentLettering();

    const double between = left.isEmpty() || right.isEmpty() ? 0 : mOutputPixelsPerLogInch.x / 8.0;
    const double room = mPrintContextWidth - between;
    const double rightRoom =
        std::min(rightLetters.Width(right), std::max(room / 2, room - leftLetters.Width(left)));
    leftLetters.WriteWithin(*Canvas(), QPointF(leftMargin, topMargin + y), Lettering::Anchor::Left,
                            left, room - rightRoom);
    rightLetters.WriteWithin(*Canvas(), QPointF(leftMargin + mPrintContextWidth, topMargin + y),
                             Lettering::Anchor::Right, right, rightRoom);
}

void TPrintContext::PrintHeader() {
    bNeedsHeader = false;
    if (!Canvas()) return;
    const std::string name = curName;
    const int size = cursize, style = curstyle;

    SelectFont(fonts, kTitleFont);
    const int titleHeight = mPrintContextTextHeight, lastLine = Round(-titleHeight * 1.5);
    const bool twoLines = !headers[2].empty() || !headers[3].empty();
    PrintHeaderLine(twoLines ? Round(-titleHeight * 2.5) : lastLine, 0, kTitleFont, kTitleFont);
    if (twoLines) PrintHeaderLine(lastLine, 2, kTitleFont, kBodyFont);
    if (bHLines)
        for (const int y : {lastLine + titleHeight, mPrintContextHeight})
            DrawLine(y, 0, mPrintContextWidth, 2, 0);

    const int footer = mPrintContextHeight + Round(0.1 * mOutputPixelsPerLogInch.y);
    PrintHeaderLine(footer, 4, kBodyFont, kBodyFont);
    PrintHeaderLine(footer + mPrintContextTextHeight, 6, kBodyFont, kBodyFont);
    SetCharFormat(name, size, style);
}

// ---- lines ----

void TPrintContext::PrintLine(std::string_view txt, eRptAlign align, int firstCol) {
    if (NeedNewPage() && align != eRptAlign::bottom) StartNewPage();
    if (bNeedsHeader) PrintHeader();
    if (QPainter* canvas = Canvas()) {
        const auto write = [&](int x, Lettering::Anchor anchor) {
            CurrentLettering().WriteWithin(*canvas, QPointF(leftMargin + x, mPageCurY + topMargin),
                                           anchor, ShownText(txt), mPrintContextWidth);
        };
        switch (align) {
        case eRptAlign::left: write(0, Lettering::Anchor::Left); break;
        case eRptAlign::right: write(mPrintContextWidth, Lettering::Anchor::Right); break;
        case eRptAlign::center: write(mPrintContextWidth / 2, Lettering::Anchor::Centre); break;
        case eRptAlign::tabbed: PrintCells(txt, firstCol); break;
        case eRptAlign::bottom: break;
        }
    }
    mPageCurY += mPrintContextTextHeight;
}

void TPrintContext::PrintCells(std::string_view txt, int firstCol) {
    constexpr char kSeparators[] = {'\t', SIM_ReportRows::kColumnEnd, 0};
    constexpr int kLabelCells = 2; // the label, and the empty cell behind it
    Lettering& lettering = CurrentLettering();
    Lettering::Anchor anchor = Lettering::Anchor::Left;
    std::size_t stopsUsed = 0;
    int x = 0;
    double written = 0; // where the last text ends
    const double gap = lettering.Width(std::string_view(" "));
    for (int cell = 0;; ++cell) {
        const std::size_t end = txt.find_first_of(kSeparators);
        if (cell < kLabelCells || cell >= firstCol + kLabelCells) {
            const std::string_view text = txt.substr(0, end);
            const QPointF top(leftMargin + x, mPageCurY + topMargin);
            if (anchor == Lettering::Anchor::Right)
                lettering.WriteCondensed(*Canvas(), top, text, x - written - gap);
            else
                lettering.Write(*Canvas(), top, anchor, text);
            if (!text.empty())
                written = anchor == Lettering::Anchor::Right ? x : x + lettering.Width(text);
            if (stopsUsed == tabPos.size()) return;
            x = tabPos[stopsUsed++];
        }
        if (end == std::string_view::npos) return;
        anchor = txt[end] == '\t' ? Lettering::Anchor::Left : Lettering::Anchor::Right;
        if (anchor == Lettering::Anchor::Left && stopsUsed == tabPos.size()) return;
        txt.remove_prefix(end + 1);
    }
}

// ---- tab stops ----

// The width is cut into equal parts; stops stand at the end of part `first` and of those after it.
void TPrintContext::SetEvenTabs(int count, int first, int parts) {
    tabPos.clear();
    for (int i = 0; i < std::min(count, kMostTabs); ++i)
        tabPos.push_back(MulDiv(mPrintContextWidth, first + i, parts));
}

void TPrintContext::StdTabs(TabSet set) {
    constexpr int kLabelParts = 3;
    const double inches = static_cast<double>(mPrintContextWidth) / mOutputPixelsPerLogInch.x;
    const int onNarrowPaper = set == TabSet::TwoWayStop ? 17 : 13;
    const int stops = inches >= 8.5 ? Round(2 * inches) - 2 : onNarrowPaper;
    SetEvenTabs(stops, kLabelParts, stops + kLabelParts - 1);
}

void TPrintContext::Tabs10() {
    SetEvenTabs(10, 1, 10);
}

void TPrintContext::WideTabs() {
    SetEvenTabs(8, 3, 10);
}

void TPrintContext::SetTabs(std::span<const int> a_tabList) {
    tabPos.clear();
    for (const int tenths : a_tabList)
        tabPos.push_back(MulDiv(tenths, mOutputPixelsPerLogInch.x, 10));
}

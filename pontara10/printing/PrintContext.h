#pragma once
#include "PonPrintConUnit.h"
#include "PonReportFormat.h"
#include <map>
#include <span>

class PrintJob;

// bottom: an empty line that never breaks the page
enum class eRptAlign { left, right, center, tabbed, bottom };

// A picture as large as it would be on a screen. It is drawn with lines, in pixels of that screen,
// so it prints sharp.
struct ReportPicture {
    QSize size;
    std::function<void(QPainter&)> draw;
};

// How far a report has got. A preview keeps it, to go on from there without laying out the pages
// before.
struct ReportPosition {
    int mCurOutputPage = 1;
    int mPageCurY = 0; // from the top of the body; negative in the header
    bool bNeedsHeader = true;
    std::string reportTitle, reportTitle2;
    std::vector<int> tabPos; // from the left margin
    std::string curName;     // the font, as given to SetCharFormat
    int cursize = 0, curstyle = 0;
    int mPrintContextTextHeight = 1;
};

// Lays the lines of a report out on pages: breaks, headers and footers, tab stops, rules and
// shading. Positions are dots of the printer. A preview lays out the same pages and draws one of
// them.
//
//      +-----------------------------+
//      |   title              text   |   the header is printed with a page's first line,
//      |   =======================   |   so no report ends with an empty page
//      |   label     | c0 | c1 | c2  |   a tabbed line: cells end at tab stops
//      |   =======================   |
//      |   text             Page 1   |
//      +-----------------------------+
class TPrintContext : public TPrinterObject, public ReportPosition {
public:
    enum class TabSet { Usual, TwoWayStop };        // 12 or 16 columns
    enum class Band { Whole, Upper, Lower };        // of a bar
    enum class AfterPicture { SameLine, NextLine }; // where the report goes on

    TPrintContext();
    ~TPrintContext() override; // a report that was not finished is given up

    // ---- before the start ----
    // the canvas counts in dots and must outlive the report
    void SetPreview(QPainter& canvas, int page);
    // its page texts, their fonts, and whether there are pictures
    void SetLook(const ReportLook& look);
    void SetHeaderVars(const HeaderVariables& network, int page1, bool a_bHLines);
    // For a report on several networks: what differs from the first one's becomes "Multiple".
    void SetHeaderVarsST(bool bFirst, const HeaderVariables& network);

    virtual bool StartReport(); // false: the user cancelled, or the file can't be made
    virtual void FinishReport();

    // ---- pages ----
    bool AllowToPrint() const { return !mIsPreview || mCurOutputPage == mCurPreviewPage; }
    bool IsPastPreviewPage() const { return mIsPreview && mCurOutputPage > mCurPreviewPage; }
    virtual bool DoesBitmaps() const { return !bNoPic; }
    virtual bool TextOnly() const { return false; }
    virtual bool NeedNewPage() const {
        return mPageCurY + mPrintContextTextHeight > mPrintContextHeight;
    }
    virtual void NewPageForLines(int linesNeeded); // 0: in any case, unless the page is empty
    virtual void StartNewPage();
    virtual void SetTitle(const std::string& newTitle); // another title begins another page
    void SetTitle2(const std::string& newTitle);
    QString ExpandHeaderMacros(const std::string& head) const;

    // ---- lines ----
    // pts: twentieths of a point; negative for the height of the characters, positive for that of
    // the line.
    void SetCharFormat(const std::string& name, int pts, int style);
    void SelectFont(const ReportLook& look, ReportFont n);
    // Broken between words to be no wider, in dots of the selected font.
    std::vector<std::string> LinesWithin(int width, std::string_view txt);
    // In a tabbed line a tab begins a cell at the next stop, character 6 one that ends at it. The
    // first `firstCol` data columns are left out.
    virtual void PrintLine(std::string_view txt, eRptAlign align, int firstCol = 0);
    virtual int NumbColumns() const { return static_cast<int>(tabPos.size()) - 1; }
    void StdTabs(TabSet set = TabSet::Usual);
    void Tabs10();
    void WideTabs();
    void SetTabs(std::span<const int> a_tabList); // tenths of an inch

    // ---- drawing; a text file has none of it ----
    // wid: points; then down by hei percent of a line
    void DrawLine(int y, int l, int r, int wid, int hei);
    void ShadeLine(Colour col, int wid = 0); // behind the line that comes next
    // Between two places in hundredths of an inch, `wid` dots high, above the current line.
    void DrawRect(int x1, int x2, int wid, Colour clr, Band yPos);
    // hundredths of an inch, tenths of a second
    void DrawScale(int sclLeft, int sclWidth, int sclTime);
    // At the left margin for column 0, else at the end of that column.
    void PrintContextBitmap(int col, const ReportPicture& bmp, AfterPicture after);

    int mPrintContextWidth = 0, mPrintContextHeight = 0; // of the body
    int leftMargin = 0, topMargin = 0;
    DevicePoint mOutputPixelsPerLogInch;

protected:
    virtual void PrintHeader();
    void LayOutPage();

    PageTexts headers;

private:
    class Lettering;
    QPainter* Canvas(); // null where nothing is drawn
    Lettering& CurrentLettering();
    void PrintCells(std::string_view txt, int firstCol);
    void PrintHeaderLine(int y, std::size_t first, ReportFont leftFont, ReportFont rightFont);
    void SetEvenTabs(int count, int first, int parts);

    std::unique_ptr<PrintJob> job;
    QPainter* mOutputCanvas = nullptr;
    bool mIsPreview = false, bHLines = true, bNoPic = false;
    int mCurPreviewPage = 1, rptPage1 = 1, sheetsTaken = 1;
    ReportLook fonts; // of header and footer
    HeaderMacros networkMacros;
    std::map<std::tuple<std::string, int, int>, std::unique_ptr<Lettering>> letterings;
};

#include "PonFileContextUnit.h"
#include "ActivityLog.h"
#include "Errors.h"
#include "PonReportRows.h"
#include "StoredText.h"

bool TFileContext::StartReport() {
    LayOutPage();
    if (!F.emplace(filename).Failed()) return true;
    AddToActivityLog("Report",
                     "Can't create report text file \"" + FromDisplay(filename.string()) + "\"!");
    return false;
}

void TFileContext::FinishReport() {
    if (bPageStored) Footer();
    F->Write(page);
    if (!F->Commit()) throw EInOutError(FromDisplay(F->Error()));
}

void TFileContext::NewPageForLines(int linesNeeded) {
    if (linesNeeded > 0) return;
    if (bPageStored) Footer();
    WriteLine("\f");
    F->Write(std::exchange(page, {}));
    ++mCurOutputPage;
    bPageStored = false;
}

void TFileContext::StartNewPage() {
    if (bPageStored) NewPageForLines(0);
}

void TFileContext::SetTitle(const std::string& newTitle) {
    StartNewPage();
    reportTitle = newTitle;
}

void TFileContext::PrintLine(std::string_view txt, eRptAlign, int) {
    constexpr std::size_t kLabelWidth = 22;
    if (!std::exchange(bPageStored, true)) PrintHeader();
    std::string line(txt);
    std::ranges::replace(line, SIM_ReportRows::kColumnEnd, '\t');
    if (const std::size_t label = line.find('\t'); label < kLabelWidth)
        line.insert(label, kLabelWidth - label, ' ');
    WriteLine(line);
}

void TFileContext::PrintHeader() {
    WritePageTexts(0);
    WritePageTexts(2);
    WriteLine("");
}

void TFileContext::Footer() {
    WriteLine("");
    WritePageTexts(4);
    WritePageTexts(6);
}

void TFileContext::WritePageTexts(std::size_t first) {
    QString line = ExpandHeaderMacros(headers[first]);
    if (!headers[first + 1].empty()) line += '\t' + ExpandHeaderMacros(headers[first + 1]);
    if (!line.isEmpty()) WriteLine(StoredText(line));
}

void TFileContext::WriteLine(std::string_view line) {
    page.append(line).append("\r\n");
}

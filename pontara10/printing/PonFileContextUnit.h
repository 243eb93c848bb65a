#pragma once
#include "PrintContext.h"
#include "SafeFileWriter.h"
#include <optional>

// A report as a text file: cells apart by tabs, pages by a form feed, no pictures. Pages never
// break for lack of room. An older file of the name stays until the report is finished.
class TFileContext : public TPrintContext {
public:
    explicit TFileContext(std::filesystem::path a_fileName) : filename(std::move(a_fileName)) {}

    bool StartReport() override;
    void FinishReport() override; // EInOutError when the file could not be written

    bool DoesBitmaps() const override { return false; }
    bool TextOnly() const override { return true; }
    bool NeedNewPage() const override { return false; }
    int NumbColumns() const override { return 99; }
    void NewPageForLines(int linesNeeded) override;
    void StartNewPage() override;
    void SetTitle(const std::string& newTitle) override; // a new page even for the same one
    void PrintLine(std::string_view txt, eRptAlign align, int ncol) override;

protected:
    void PrintHeader() override;

private:
    void Footer();
    void WritePageTexts(std::size_t first);
    void WriteLine(std::string_view line);

    std::filesystem::path filename;
    std::optional<SafeFileWriter> F;
    std::string page;         // not yet handed to the file
    bool bPageStored = false; // the page has a line, and so a header
};

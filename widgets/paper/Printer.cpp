#include "Printer.h"
#include "CodePageText.h"
#include "Folders.h"
#include "Prompts.h"
#include "RegionalFormats.h"
#include "SafeFileWriter.h"
#include "StoredText.h"
#include "SuiteApplication.h"
#include <QBuffer>
#include <QPdfWriter>
#include <QPrinter>

namespace {

QPageLayout WholeSheet(const QPageSize& size,
                       QPageLayout::Orientation orientation = QPageLayout::Portrait) {
    QPageLayout layout(size, orientation, {});
    layout.setMode(QPageLayout::FullPageMode);
    return layout;
}

class PrinterJob : public PrintJob {
public:
    PrinterJob(const QString& title, const PrinterChoice& choice)
        : printer(std::make_unique<QPrinter>(QPrinterInfo::printerInfo(choice.name),
                                             QPrinter::HighResolution)) {
        if (printer->printerName() != choice.name) // Qt takes another one where this has gone
            Fail(choice.name, "does not answer. Choose another one with \"Print Setup\".");
        printer->setResolution(PrinterChoice::dotsPerInch);
        printer->setFullPage(true);
        printer->setDocName(title);
        // Not as one layout: that is refused where its margins are narrower than the printer's.
        if (!printer->setPageSize(choice.page.pageSize()) ||
            !printer->setPageOrientation(choice.page.orientation()) ||
            !painter->begin(printer.get()))
            Fail(choice.name, kRefused);
    }
    // Qt can't abort: it prints what there is as soon as the painter ends. So this one is kept.
    ~PrinterJob() override {
        using Document = std::pair<std::unique_ptr<QPrinter>, std::unique_ptr<QPainter>>;
        static auto& givenUp = *new std::vector<Document>;
        if (painter->isActive()) givenUp.emplace_back(std::move(printer), std::move(painter));
    }
    void NewPage() override {
        if (!printer->newPage()) Fail(printer->printerName(), kRefused);
    }
    void Finish() override {
        if (!painter->end() || printer->printerState() == QPrinter::Error)
            Fail(printer->printerName(), kRefused);
    }

private:
    static constexpr const char* kRefused = "did not take the printout.";

    [[noreturn]] static void Fail(const QString& name, const char* what) {
        throw EPrinter("The printer \"" + StoredText(name) + "\" " + what);
    }

    std::unique_ptr<QPrinter> printer;
};

class PdfJob : public PrintJob {
public:
    PdfJob(const QString& title, const std::filesystem::path& path, const PrinterChoice& choice)
        : file(path) {
        if (file.Failed() || !pages.open(QIODevice::WriteOnly)) Fail();
        writer.setResolution(PrinterChoice::dotsPerInch);
        writer.setPageLayout(choice.page);
        writer.setTitle(title);
        writer.setCreator(QString::fromStdString(ThisProgram().title));
        if (!painter->begin(&writer)) Fail();
    }
    ~PdfJob() override {
        if (painter->isActive()) painter->end();
    }
    void NewPage() override { writer.newPage(); }
    void Finish() override {
        painter->end();
        const QByteArray& pdf = pages.data();
        if (!file.Write(pdf.constData(), static_cast<std::size_t>(pdf.size())) || !file.Commit())
            Fail();
    }

private:
    [[noreturn]] void Fail() const {
        throw EPrinter("The printout can't be saved. " + FromDisplay(file.Error()));
    }

    SafeFileWriter file;
    QBuffer pages;
    QPdfWriter writer{&pages};
};

std::optional<std::filesystem::path> AskForPdfFile(const QString& title,
                                                   const std::filesystem::path& folder) {
    FilePrompt prompt;
    prompt.caption = "Save Printout As";
    prompt.folder = folder.empty() ? GetDefaultDocumentsFolder() : folder;
    prompt.name = title.toStdString() + ".pdf";
    prompt.filters = {{"PDF files (*.pdf)", {"*.pdf"}}};
    prompt.defaultExtension = "pdf";
    return Prompts().SaveFile(prompt);
}

} // namespace

PrinterChoice ChoiceFor(const QPrinterInfo& printer) {
    QPageSize size = printer.defaultPageSize();
    if (!size.isValid()) size = QPageSize(Regional().metric ? QPageSize::A4 : QPageSize::Letter);
    return {printer.printerName(), !printer.isNull(), WholeSheet(size)};
}

PrinterChoice& ChosenPrinter() {
    static PrinterChoice choice = ChoiceFor(QPrinterInfo::defaultPrinter());
    return choice;
}

std::unique_ptr<PrintJob> PrintJob::Begin(const QString& title,
                                          const std::filesystem::path& folder) {
    PrinterChoice& choice = ChosenPrinter();
    if (!choice.askedFor) { // perhaps there is a printer by now
        choice.name = QPrinterInfo::defaultPrinterName();
        choice.askedFor = !choice.name.isEmpty();
    }
    if (!choice.name.isEmpty()) return std::make_unique<PrinterJob>(title, choice);
    if (!choice.askedFor) {
        if (!QPrinterInfo::availablePrinterNames().isEmpty())
            throw EPrinter(
                "This computer has no default printer. Choose one with \"Print Setup\".");
        const char* question =
            "There is no printer on this computer. Save the printout as a PDF file?";
        if (Prompts().Message({question, mtConfirmation, mbYes | mbNo}) != mrYes) return nullptr;
    }
    const auto file = AskForPdfFile(title, folder);
    return file ? std::make_unique<PdfJob>(title, *file, choice) : nullptr;
}

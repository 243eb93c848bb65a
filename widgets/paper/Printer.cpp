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
        : printer(QPrinterInfo::printerInfo(choice.name), QPrinter::HighResolution) {
        printer.setResolution(PrinterChoice::dotsPerInch);
        printer.setPageLayout(choice.page);
        printer.setDocName(title);
        if (printer.outputFormat() != QPrinter::NativeFormat || !painter.begin(&printer))
            throw EPrinter("The printer \"" + StoredText(choice.name) +
                           "\" does not answer. Choose another one with \"Print Setup\".");
    }
    ~PrinterJob() override {
        if (!painter.isActive()) return;
        printer.abort();
        painter.end();
    }
    void NewPage() override { printer.newPage(); }
    void Finish() override {
        if (!painter.end() || printer.printerState() == QPrinter::Error)
            throw EPrinter("The printer \"" + StoredText(printer.printerName()) +
                           "\" did not take the printout.");
    }

private:
    QPrinter printer;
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
        if (!painter.begin(&writer)) Fail();
    }
    ~PdfJob() override {
        if (painter.isActive()) painter.end();
    }
    void NewPage() override { writer.newPage(); }
    void Finish() override {
        painter.end();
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

QString PrinterChoice::Summary() const {
    return (name.isEmpty() ? "PDF file" : name) + ", " + page.pageSize().name() +
           (page.orientation() == QPageLayout::Landscape ? ", landscape" : ", portrait");
}

PrinterChoice ChoiceFor(const QPrinterInfo& printer) {
    if (printer.isNull())
        return {{},
                false,
                WholeSheet(QPageSize(Regional().metric ? QPageSize::A4 : QPageSize::Letter))};
    const QPageSize size = printer.defaultPageSize();
    return {printer.printerName(), true,
            WholeSheet(size.isValid() ? size : QPageSize(QPageSize::Letter))};
}

PrinterChoice& ChosenPrinter() {
    static PrinterChoice choice{{}, false, {}};
    if (choice.askedFor) return choice;
    const QPrinterInfo printer = QPrinterInfo::defaultPrinter(); // perhaps there is one by now
    if (!printer.isNull() || !choice.page.isValid()) choice = ChoiceFor(printer);
    return choice;
}

std::unique_ptr<PrintJob> PrintJob::Begin(const QString& title,
                                          const std::filesystem::path& folder) {
    PrinterChoice& choice = ChosenPrinter();
    if (!choice.name.isEmpty()) return std::make_unique<PrinterJob>(title, choice);
    if (!choice.askedFor) {
        const char* question =
            "There is no printer on this computer. Save the printout as a PDF file?";
        if (Prompts().Message({question, mtConfirmation, mbYes | mbNo}) != mrYes) return nullptr;
    }
    const auto file = AskForPdfFile(title, folder);
    return file ? std::make_unique<PdfJob>(title, *file, choice) : nullptr;
}

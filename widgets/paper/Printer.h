#pragma once
#include "Errors.h"
#include <filesystem>
#include <memory>
#include <QPageLayout>
#include <QPainter>
#include <QPrinterInfo>

class QWidget;

PON_ERROR_CLASS(EPrinter, TPonError); // its message is for the user

// Where printouts go, and on what paper: one choice for the whole program, kept while it runs. It
// begins with the system's own printer. The margins are the printouts' own, so that the whole sheet
// counts here.
struct PrinterChoice {
    static constexpr int dotsPerInch = 600; // whatever the printer's own resolution is

    QString name;         // of the system's printer; empty: a PDF file
    bool askedFor = true; // false: a PDF file because there is no default printer
    QPageLayout page;

    QSize Dots() const { return page.fullRectPixels(dotsPerInch).size(); }
};
PrinterChoice& ChosenPrinter();
// with the paper that it is set to; a PDF file for none
PrinterChoice ChoiceFor(const QPrinterInfo& printer);

bool ShowPrinterSetup(QWidget* owner); // false: cancelled

// One document of any number of pages, 600 dots to the inch. Until Finish nothing is printed, and
// no file replaced.
class PrintJob {
public:
    // A PDF file is asked for first, offered in the folder under the title; none: the user
    // cancelled.
    static std::unique_ptr<PrintJob> Begin(const QString& title,
                                           const std::filesystem::path& folder);

    virtual ~PrintJob() = default; // without Finish the document is given up
    QPainter& Canvas() { return *painter; }
    virtual void NewPage() = 0;
    virtual void Finish() = 0;

protected:
    std::unique_ptr<QPainter> painter = std::make_unique<QPainter>();
};

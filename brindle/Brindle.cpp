#include "Brindle.h"
#include "BandedPreview.h"
#include "CommonExceptionsUnit.h"
#include "FormPosition.h"
#include "ReportTemplate.h"
#include "StoredText.h"
#include "SuiteApplication.h"
#include "SystemRegion.h"
#include "WindowPrompts.h"
#include <QApplication>
#include <QMainWindow>
#include <QPointer>
#include <QShowEvent>

namespace fs = std::filesystem;

namespace brindle {
namespace {

constexpr const char* kPlace = "Report Viewer";
constexpr int kWidthOfCommands = 690; // below it the buttons and the page number are cut

QWidget* MainWindow() {
    for (QWidget* window : QApplication::topLevelWidgets())
        if (qobject_cast<QMainWindow*>(window)) return window;
    return nullptr;
}

struct PdfFile {
    fs::path folder;
    std::string name;
} offered;

class CReportViewerWnd : public BandedPreview {
public:
    CReportViewerWnd(ReportRun pages, const PdfFile& pdf, QSize size)
        : BandedPreview(MainWindow(), std::move(pages), QString::fromStdString(pdf.name),
                        pdf.folder) {
        setWindowTitle(kPlace);
        setAttribute(Qt::WA_DeleteOnClose);
        setModal(false);
        setMinimumWidth(kWidthOfCommands);
        resize(size);
        if (parentWidget()) move(parentWidget()->geometry().center() - rect().center());
        LoadFormPosition(*this, kPlace);
        SetZoom(ZOOM_TO_WIDTH);
    }

protected:
    void hideEvent(QHideEvent* event) override { // also by Escape
        if (!event->spontaneous()) SaveFormPosition(*this, kPlace);
        BandedPreview::hideEvent(event);
    }
    void showEvent(QShowEvent* event) override {
        BandedPreview::showEvent(event);
        if (!event->spontaneous()) ShowEnd(1, false);
    }
    // the window opens small, and the page grows with it
    void resizeEvent(QResizeEvent* event) override {
        BandedPreview::resizeEvent(event);
        if (isVisible() && (Zoom() == ZOOM_TO_WIDTH || Zoom() == ZOOM_TO_HEIGHT)) SetZoom(Zoom());
    }
};

QPointer<CReportViewerWnd> viewer;

ReportRun PageOfFailure(const std::string& why) {
    ReportRun run;
    run.Prepare(
        ReportLayout::Parse(
            "summary\nrow bold size=16 | The report can't be shown.\ngap 8\nrow size=13 | [Why]"),
        {.variables = {{"Why", ShownText(why)}}});
    return run;
}

// Of the first template that can be read; else a page that says why the first could not.
ReportRun Pages(std::initializer_list<fs::path> templates) {
    std::string why;
    for (const fs::path& file : templates) {
        try {
            return PrepareReport(file);
        } catch (const ReportLayoutError& error) {
            if (why.empty()) why = error.Message;
        }
    }
    return PageOfFailure(why);
}

// The library has a copy of the suite's services to itself, which its host has not set up.
void SetUpServices() {
    static WindowPrompts prompts;
    SetPrompts(&prompts);
    SetExceptionWindow([](const TPontaraException& e, TExceptionLevel) {
        Prompts().Message({e.sExceptionMessage, mtError});
    });
    SetThisProgram(
        {.title = QApplication::applicationName().toStdString(), .settingsFile = "brindle.ini"});
    AdoptSystemRegion();
}

void Show(std::initializer_list<fs::path> templates, QSize size) {
    if (viewer && viewer->isVisible()) return;
    SetUpServices();
    PdfFile pdf = offered;
    if (pdf.name.empty()) pdf.name = templates.begin()->stem().string();
    viewer = new CReportViewerWnd(Pages(templates), pdf, size);
    viewer->show();
}

} // namespace
} // namespace brindle

void CreateBrindle(char* path) {
    Guarded([&] { brindle::Show({path ? path : "", "Error_Report.rpt"}, {300, 400}); });
}

void OpenBrindle(char* path, bool) {
    Guarded([&] { brindle::Show({path ? path : ""}, {600, 400}); });
}

void OfferPdf(char* folder, char* name) {
    Guarded([&] { brindle::offered = {folder, name}; });
}

void CloseBrindle() {
    if (brindle::viewer) brindle::viewer->close();
}

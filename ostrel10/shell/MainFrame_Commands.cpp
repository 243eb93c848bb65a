#include "CommonExceptionsUnit.h"
#include "CountImports.h"
#include "EditCommands.h"
#include "IntersectionView.h"
#include "MainFrame.h"
#include "MultipleReportDlg.h"
#include "OstrelApp.h"
#include "PictureStore.h"
#include "TabFrame.h"
#include "TextBoxes.h"
#include <QApplication>
#include <QComboBox>
#include <QMenuBar>
#include <QProgressBar>
#include <QStatusBar>
#include <QToolBar>

namespace ostrel {

struct CMainFrame::CommandRow {
    const char *name, *text, *keys, *icon, *prompt;
    std::function<void()> run;
    std::function<bool()> enabled{};
    bool actsOnFocus = false; // the others first store what is being typed
};

std::vector<CMainFrame::CommandRow> CMainFrame::CommandRows() {
    const auto withIntersection = [this] { return document.GetCurrentIntersection() != nullptr; };
    const auto onDocument = [this](void (*command)(COstrelDoc&, QWidget*)) {
        return [this, command] { command(document, this); };
    };
    const auto can = [this](EditCommand command) {
        return [this, command] { return CanEdit(focusWidget(), command); };
    };
    const auto change = [this](EditCommand command) {
        return [this, command] {
            const BatchEdit edit(document);
            Edit(focusWidget(), command);
            StoreWhatIsTyped(*this);
        };
    };
    return {
        {"OnFileNew", "&New", "Ctrl+N", "new", "Create a new study", [this] { files.OnFileNew(); }},
        {"OnFileOpen", "&Open...", "Ctrl+O", "open", "Open an existing study",
         [this] { files.OnFileOpen(); }},
        {"OnFileSave", "&Save", "Ctrl+S", "save", "Save the study", [this] { files.OnFileSave(); },
         [this] { return document.IsModified() || IsBeingTypedIn(focusWidget()); }},
        {"OnFileSaveAs", "Save &As...", "", "save-as", "Save the study with a new name",
         [this] { files.OnFileSaveAs(); }},
        {"OnPrintAllReports", "Print All Reports..", "Ctrl+R", "create-report",
         "Print All Ostrel Reports", [this] { printer->WriteCumulativeReports(); },
         withIntersection},
        {"OnFilePrint", "&Print...", "Ctrl+P", "print-window",
         "Print the report of the page in front",
         [this] { tabFrame->ViewInFront()->OnFilePrint(); }, withIntersection},
        {"OnExit", "E&xit", "", "", "Quit the program; offers to save the study",
         [this] { close(); }},
        {"OnEditUndo", "&Undo", "Ctrl+Z; Alt+Backspace", "undo", "Undo the last change",
         [] { GetUndoManager().Undo(); }, [] { return GetUndoManager().CanUndo(); }},
        {"OnEditCut", "Cu&t", "Ctrl+X; Shift+Del", "cut",
         "Cut the selection and put it on the clipboard", change(EditCommand::Cut),
         can(EditCommand::Cut), true},
        {"OnEditCopy", "&Copy", "Ctrl+C; Ctrl+Ins", "copy", "Copy the selection to the clipboard",
         [this] { Edit(focusWidget(), EditCommand::Copy); }, can(EditCommand::Copy), true},
        {"OnEditPaste", "&Paste", "Ctrl+V; Shift+Ins", "paste", "Insert the clipboard's contents",
         change(EditCommand::Paste), can(EditCommand::Paste), true},
        {"OnImportLayout", "Layout...", "", "", "Import intersections from a layout file",
         onDocument(OnImportLayout)},
        {"OnImportVolumes", "Volumes...", "", "", "Import 15-minute turning counts",
         onDocument(OnImportVolumes)},
        {"OnImportCombined", "Combined File...", "", "",
         "Import a network with one hour of volumes", onDocument(OnImportCombined)},
        {"OnImportVolFiles", "VOL file(s)...", "", "",
         "Import counts for the selected intersection", onDocument(OnImportVolFiles)},
        {"OnExportCombined", "KTDF Combined File...", "", "",
         "Export the intersections with the volumes of a period", onDocument(OnExportCombined)},
        {"OnMultipleReports", "Multiple-Intersection Reports...", "", "",
         "Print one report over several intersections", [this] { OnMultipleReports(); }},
        {"OnUserGuide", "User Guide\tF1", "", "user-guide", "Open the user guide",
         COstrelApp::OnUserGuide},
        {"OnUserGuideKey", "", "F1", "", "", COstrelApp::OnUserGuideKey},
        {"OnNextPane", "", "F6; Shift+F6", "", "", [this] { OnNextPane(); }},
        {"OnAddIntersection", "Add Intersection", "", "intersection-add", "Add a new intersection",
         onDocument(OnAddIntersection)},
        {"OnDeleteIntersection", "Delete Intersection", "", "intersection-delete",
         "Delete selected intersection", onDocument(OnDeleteIntersection), withIntersection},
        {"OnEditIntersection", "Edit Intersection", "", "intersection-edit",
         "Edit selected intersection", onDocument(OnEditIntersection), withIntersection}};
}

QAction* CMainFrame::Command(const char* name) const {
    return findChild<QAction*>(name, Qt::FindDirectChildrenOnly);
}

void CMainFrame::CreateCommands() {
    for (const CommandRow& row : CommandRows()) {
        QAction* action = addAction(Picture(row.icon), row.text);
        action->setObjectName(row.name);
        action->setStatusTip(row.prompt);
        if (*row.keys) {
            action->setShortcuts(QKeySequence::listFromString(row.keys));
            action->setToolTip(action->toolTip().remove("..") + " [" +
                               action->shortcut().toString() + "]");
        }
        if (row.enabled) enablings.emplace_back(action, row.enabled);
        connect(action, &QAction::triggered, this, [this, row] {
            Guarded([&] {
                if (!row.actsOnFocus) StoreWhatIsTyped(*this);
                row.run();
            });
        });
    }
    // What can be cut and pasted follows the focus, the selection and the clipboard, and these tell
    // nobody.
    auto* watch = new QTimer(this);
    connect(watch, &QTimer::timeout, this, [this] {
        if (isActiveWindow()) UpdateCommands();
    });
    watch->start(200);
    connect(qApp, &QApplication::focusChanged, this, [this] { UpdateCommands(); });
}

void CMainFrame::UpdateCommands() {
    for (const auto& [action, enabled] : enablings) action->setEnabled(enabled());
}

template <typename Bar>
static void AddCommands(const CMainFrame& frame, Bar* bar,
                        std::initializer_list<const char*> names) {
    for (const char* name : names) {
        if (*name == '-')
            bar->addSeparator();
        else
            bar->addAction(frame.Command(name));
    }
}

void CMainFrame::CreateMenus() {
    QMenu* file = menuBar()->addMenu("&File");
    AddCommands(*this, file,
                {"OnFileNew", "OnFileOpen", "OnFileSave", "OnFileSaveAs", "-", "OnPrintAllReports",
                 "OnFilePrint", "-"});
    for (int entry = 0; entry < StudyFiles::kRecentFiles; ++entry) {
        QAction* recent = recentFiles.emplace_back(file->addAction("Recent File"));
        connect(recent, &QAction::triggered, this,
                [this, recent] { OnOpenCombinedFile(recent->data().toString().toStdString()); });
    }
    AddCommands(*this, file, {"-", "OnExit"});
    connect(file, &QMenu::aboutToShow, this, [this] { UpdateRecentFiles(); });

    AddCommands(*this, menuBar()->addMenu("&Edit"),
                {"OnEditUndo", "-", "OnEditCut", "OnEditCopy", "OnEditPaste"});

    QMenu* transfer = menuBar()->addMenu("&Transfer");
    QMenu* imports = transfer->addMenu("Import");
    AddCommands(*this, imports->addMenu("KTDF"),
                {"OnImportLayout", "OnImportVolumes", "OnImportCombined"});
    AddCommands(*this, imports, {"OnImportVolFiles"});
    AddCommands(*this, transfer->addMenu("Export"), {"OnExportCombined"});

    QMenu* view = menuBar()->addMenu("&View");
    AddCommands(*this, view, {"OnMultipleReports", "-"});
    for (const auto& [text, bar] :
         {std::pair<const char*, QWidget*>{"&Toolbar", toolBar}, {"&Status Bar", statusBar()}}) {
        QAction* shown = view->addAction(text);
        shown->setCheckable(true);
        shown->setChecked(true);
        connect(shown, &QAction::toggled, bar, &QWidget::setVisible);
    }
    AddCommands(*this, menuBar()->addMenu("&Help"), {"OnUserGuide"});
}

void CMainFrame::UpdateRecentFiles() {
    const std::vector<std::string> paths = files.RecentFiles();
    for (size_t entry = 0; entry < recentFiles.size(); ++entry) {
        const QString path = entry < paths.size() ? QString::fromStdString(paths[entry]) : "";
        QAction* recent = recentFiles[entry];
        recent->setText(path.isEmpty() ? "Recent File"
                                       : QString("&%1 ").arg(entry + 1) +
                                             path.section('/', -1).replace("&", "&&"));
        recent->setData(path);
        recent->setStatusTip(path);
        recent->setEnabled(!path.isEmpty());
        recent->setVisible(entry == 0 || !path.isEmpty());
    }
}

void CMainFrame::CreateToolBar() {
    toolBar = addToolBar("Toolbar");
    toolBar->setIconSize({20, 20});
    toolBar->toggleViewAction()->setVisible(false);
    AddCommands(*this, toolBar,
                {"OnFileNew", "OnFileOpen", "OnFileSave", "-", "OnAddIntersection",
                 "OnDeleteIntersection", "OnEditIntersection", "-", "OnEditCut", "OnEditCopy",
                 "OnEditPaste", "-", "OnFilePrint", "OnPrintAllReports", "-"});
    standardCombo = new QComboBox;
    standardCombo->setToolTip("The standard by which the warrants are judged");
    standardCombo->setMinimumWidth(135);
    standardCombo->setFocusPolicy(Qt::TabFocus); // after a click the keys stay where they were
    for (const StandardName& standard : kStandardNames)
        standardCombo->addItem(standard.name, standard.mode);
    toolBar->addWidget(standardCombo);
    connect(standardCombo, &QComboBox::activated, this,
            [this] { Guarded([this] { OnStandardChanged(); }); });
}

// The document follows the study's standard, so that undoing this brings the old one back.
void CMainFrame::OnStandardChanged() {
    StoreWhatIsTyped(*this);
    const int32_t mode = standardCombo->currentData().toInt();
    if (mode != GetWarrantRuleSetMode()) document.GetStudy()->MUTCDMode.Set(mode);
}

void CMainFrame::OnMultipleReports() {
    MultipleReportDlg dialog(document, this);
    if (dialog.exec() != QDialog::Accepted) return;
    Report& report = *dialog.selectedReport;
    document.FinishAnalysis();
    StartProgress("Creating Report", ReportPrinter::StepsOfAnIntersection(report) *
                                         static_cast<int>(dialog.selectedIntersections.size()));
    const Subscription steps = report.SubscribeToRuleSet([this] { OnAnalysisStep(); });
    printer->PrintReport(report, dialog.selectedIntersections);
    OnAnalysisFinished();
}

void CMainFrame::OnNextPane() {
    QWidget* pane = intersectionView->isAncestorOf(focusWidget()) ? tabFrame : intersectionView;
    for (QWidget* control : pane->findChildren<QWidget*>())
        if (control->isVisible() && control->isEnabled() && control->focusPolicy() & Qt::TabFocus)
            return control->setFocus(Qt::TabFocusReason);
}

} // namespace ostrel

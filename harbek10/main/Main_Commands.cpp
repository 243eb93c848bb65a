#include "ConfigAlt.h"
#include "ConfigPhase.h"
#include "CsvForm.h"
#include "CustReport.h"
#include "Driveway.h"
#include "Folders.h"
#include "ICConfig.h"
#include "LandUse.h"
#include "Main.h"
#include "Note.h"
#include "PassBy.h"
#include "Processes.h"
#include "VerSource.h"
#include <QtWidgets>

namespace harbek {
namespace {

constexpr const char* kHelpFile = "Harbek 10 User Guide.pdf";
constexpr int kToPhases = 1, kToLandUseLists = 2, kWholeTree = 3; // levels that are open

void OpenUserGuide() {
    std::error_code ignored;
    for (const std::filesystem::path& folder :
         {std::filesystem::current_path(ignored), ProgramFolder()})
        if (std::filesystem::exists(folder / kHelpFile, ignored) &&
            OpenWithSystem((folder / kHelpFile).string()))
            return;
    Inform(std::string("File [ ") + kHelpFile + " ] could not be located.");
}

} // namespace

// ---- menus ----

QAction* TfrmMain::AddItem(QMenu* menu, const QString& caption, const Command& command,
                           const QString& hint) {
    QAction* item = menu->addAction(caption, this, [command] { Perform(command); });
    item->setToolTip(hint);
    return item;
}

void TfrmMain::MakeFileMenu() {
    const auto thenSetUp = [this](std::function<bool()> replace) {
        return [this, replace] {
            replace() ? DoSetupForm() : DoUpdateForm();
        }; // a save on the way may have named the file
    };
    const auto thenUpdate = [this](bool (SingleDocument::*save)()) {
        return [this, save] {
            if ((files.document.*save)()) DoUpdateForm();
        };
    };
    const auto newProject = [this] {
        const bool made = files.New();
        if (!dmData.FProject.ProjectOpen) close();
        return made;
    };
    QMenu* menu = menuBar()->addMenu("&File");
    AddItem(menu, "&New", thenSetUp(newProject), "Create a new project.")
        ->setShortcut(QKeySequence::New);
    AddItem(menu, "&Open", thenSetUp([this] { return files.document.Open(); }),
            "Open an existing project from file.")
        ->setShortcut(QKeySequence::Open);
    projectItems << AddItem(menu, "&Save", thenUpdate(&SingleDocument::Save),
                            "Save current project to file.");
    projectItems.back()->setShortcut(QKeySequence::Save);
    projectItems << AddItem(menu, "Save &As ....", thenUpdate(&SingleDocument::SaveAs),
                            "Save current project into a new filename.");
    QAction* afterRecent = menu->addSeparator();
    AddItem(menu, "E&xit", [this] { close(); });
    connect(menu, &QMenu::aboutToShow, this,
            [this, menu, afterRecent] { ListRecentFiles(menu, afterRecent); });
}

void TfrmMain::ListRecentFiles(QMenu* menu, QAction* before) {
    menu->setToolTipsVisible(HintsShown());
    qDeleteAll(std::exchange(recentItems, {}));
    for (const std::string& file : files.document.Recent().Files()) {
        if (recentItems.isEmpty()) recentItems << menu->addSeparator();
        recentItems << AddItem(menu, Shown(file).replace("&", "&&"), [this, file] {
            files.document.Open(file) ? DoSetupForm() : DoUpdateForm();
        });
    }
    menu->insertActions(before, recentItems);
}

void TfrmMain::MakeOptionsMenu() {
    QMenu* menu = menuBar()->addMenu("&Options");
    projectItems << menu->menuAction();
    AddItem(menu, "Alternatives", [this] { ConfigureAlternatives(); });
    AddItem(menu, "Phases", [this] { ConfigurePhases(); });
    AddItem(menu, "Internal Capture Settings", [this] {
        TfrmICConfig(this, dmData, dmData.FProject.CurrentAlt).exec();
        Recompute();
    });
    AddItem(menu, "Pass-By Settings", [this] {
        EditPassBy(dmData.FProject.CurrentLand);
    })->setVisible(false);
    AddItem(menu, "Driveway Distribution", [this] { TfrmDriveway(this, dmData).exec(); });
    menu->addSeparator();
    AddItem(menu, "Custom Rate Version Source", [this] { TfrmVerSource(this, dmData).exec(); });
    AddItem(menu, "Import Custom Rates", [this] {
        files.ImportCustomRates();
        Recompute();
    });
    AddItem(menu, "Export Custom Rates", [this] { files.ExportCustomRates(); });
    menu->addSeparator();
    AddItem(menu, "Export to CSV", [this] { TfrmCSV(this, dmData).exec(); });
}

void TfrmMain::MakeReportsMenu() {
    QMenu* menu = menuBar()->addMenu("&Reports");
    projectItems << menu->menuAction();
    AddItem(menu, "Summary Reports", [this] { SummaryReports(ResultLevel::Alternative); });
    AddItem(menu, "Land Use Detail Report", [this] {
        if (dmData.DoNumberLUinAlternative(dmData.FProject.CurrentAlt) == 0)
            return Inform("No Land Uses are in current alternative for report.");
        Report([this](TfrmReports& reports) {
            return reports.DoLUDetailReport(dmData.DoCreateProjectLandUseList());
        });
    });
    AddItem(menu, "Internal Capture Report", [this] { CaptureReport(CurrentAlternative()); });
    AddItem(menu, "Driveway Report", [this] { DrivewayReport(CurrentAlternative()); });
    AddItem(menu, "Project Note Report", [this] {
        if (dmData.DoNumberNotesInProject() == 0)
            return Inform("There are currently no notes in this project.");
        Report(&TfrmReports::DoNoteReport);
    });
    AddItem(menu, "Internal Capture Settings Report", [this] { Report(&TfrmReports::DoICReport); });
    AddItem(menu, "IC Proximity/Occupancy Report", [this] {
        Report([this](TfrmReports& reports) {
            return reports.DoProxOccReport(dmData.FProject.CurrentAlt);
        });
    });
}

void TfrmMain::MakeHelpMenu() {
    QMenu* menu = menuBar()->addMenu("&Help");
    AddItem(menu, "User Guide", OpenUserGuide)->setShortcut(Qt::Key_F1);
    QAction* hints = menu->addAction("Show Hints");
    hints->setCheckable(true);
    hints->setChecked(HintsShown());
    connect(hints, &QAction::toggled, ShowHints);
}

std::unique_ptr<QMenu> TfrmMain::MenuOf(const TreeNode& node) {
    auto menu = std::make_unique<QMenu>(this);
    const auto add = [&](const QString& caption, const Command& command) {
        AddItem(menu.get(), caption, command);
    };
    const Command notes = [this, node] { EditNotes({node.alternative, node.phase, node.landUse}); };
    const Command capture = [this, node] { CaptureReport(node.Covered()); };
    const Command driveways = [this, node] { DrivewayReport(node.Covered()); };
    switch (node.kind) {
    case NodeKind::Alternative:
        add("Configure Alternatives", [this] { ConfigureAlternatives(); });
        add("Alternative Summary Report", [this] { SummaryReports(ResultLevel::Alternative); });
        add("Alternative Driveway Report", driveways);
        add("Internal Capture Report", capture);
        add("Notes", notes);
        break;
    case NodeKind::Phase:
        add("Add Land Use", [this] { AddLandUse(); });
        add("Configure Phases", [this] { ConfigurePhases(); });
        add("Phase Summary Report", [this] { SummaryReports(ResultLevel::Phase); });
        add("Phase Driveway Report", driveways);
        add("Internal Capture Report", capture);
        add("Notes", notes);
        break;
    case NodeKind::LandUses: add("Add Land Use", [this] { AddLandUse(); }); break;
    case NodeKind::LandUse:
        add("Edit Land Use", [this, node] { EditLandUse(node); });
        add("Edit Pass-By Values", [this, node] { EditPassBy(node.landUse); });
        add("Copy Land Use", [this, node] { CopyLandUse(node); });
        add("Delete Land Use", [this, node] { DeleteLandUse(node); });
        add("Notes", notes);
        add("Land Use Detail Report", [this, id = node.landUse] {
            Report([&](TfrmReports& reports) {
                return reports.DoLUDetailReport({{id, dmData.DoGetLandUseName(id)}});
            });
        });
        break;
    case NodeKind::PhaseCapture:
    case NodeKind::AlternativeCapture: add("Internal Capture Report", capture); break;
    case NodeKind::PhaseTime:
    case NodeKind::PhaseTimes:
        add("Time Specific Land Use Report (Phase)", [this, node] { TimeReport(node); });
        break;
    case NodeKind::AlternativeTime:
    case NodeKind::AlternativeTimes:
        add("Time Specific Land Use Report (Alternative)", [this, node] { TimeReport(node); });
        break;
    case NodeKind::CaptureThroughPhase: break;
    }
    return menu;
}

// ---- edits ----

void TfrmMain::ConfigureAlternatives() {
    TfrmConfigAlt(this, dmData).exec();
    Rebuild(kToPhases, {{NodeKind::Alternative, dmData.FProject.CurrentAlt}});
}

void TfrmMain::ConfigurePhases() {
    const Id alt = dmData.FProject.CurrentAlt;
    TfrmConfigPhase(this, dmData).exec();
    Rebuild(kToPhases,
            {{NodeKind::Phase, alt, dmData.FProject.CurrentPhase}, {NodeKind::Alternative, alt}});
}

void TfrmMain::AddLandUse() {
    const Id alt = dmData.FProject.CurrentAlt, phase = dmData.FProject.CurrentPhase;
    TfrmLandUse(this, dmData, 0).exec();
    Rebuild(kToLandUseLists, {{NodeKind::LandUses, alt, phase}, {NodeKind::Phase, alt, phase}});
}

void TfrmMain::EditLandUse(const TreeNode& node) {
    TfrmLandUse(this, dmData, node.landUse).exec();
    Rebuild(kToLandUseLists, {node});
}

void TfrmMain::CopyLandUse(TreeNode node) {
    node.landUse = dmData.DoCopyLandUse(node.landUse);
    if (node.landUse == 0) return;
    Rebuild(kWholeTree, {node});
    EditLandUse(node);
}

void TfrmMain::DeleteLandUse(const TreeNode& node) {
    if (Confirm("Deleting Land Use .... Are you sure?")) dmData.DoDeleteLandUse(node.landUse);
    Rebuild(kToLandUseLists, {{NodeKind::LandUses, node.alternative, node.phase},
                              {NodeKind::Phase, node.alternative, node.phase}});
}

void TfrmMain::EditPassBy(Id landUse) {
    TfrmPassBy(this, dmData, landUse).exec();
    Recompute();
}

void TfrmMain::EditNotes(NotePlace about) {
    TfrmNote(this, dmData, about).exec();
}

// ---- reports ----

void TfrmMain::SummaryReports(ResultLevel scope) {
    TfrmCustReport(this, dmData, scope).exec();
}

void TfrmMain::CaptureReport(const Scope& scope) {
    Report([&](TfrmReports& reports) { return reports.DoIntCaptureReport(scope); });
}

void TfrmMain::DrivewayReport(Scope scope) {
    if (scope.level == ResultLevel::Phase) {
        if (dmData.DoGetDrivewayList(scope.alt, scope.phs).empty())
            return Inform("No driveways are in current phase for report.");
    } else {
        if (dmData.DoNumberDrivewaysInAlternative(scope.alt) == 0)
            return Inform("No driveways are in current alternative for report.");
        scope.phs = dmData.DoGetFinalPhase(scope.alt);
    }
    Report([&](TfrmReports& reports) { return reports.DoDrive1Report(scope); });
}

void TfrmMain::TimeReport(const TreeNode& node) {
    Report([&](TfrmReports& reports) {
        return node.time.dow != 0 ? reports.DoCustReport(node.Covered(), {node.time})
                                  : reports.DoMultiTime(node.Covered());
    });
}

} // namespace harbek

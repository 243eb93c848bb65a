#include "Main.h"
#include "EditProject.h"
#include "PictureStore.h"
#include "ScreenPlace.h"
#include <QtWidgets>

namespace harbek {

TfrmMain::TfrmMain(TdmData& module)
    : files(module, this), Tree(new ProjectTree(module)), results(new ResultView(module)),
      dmData(module), habits(*this, "frmMain") {
    results->setToolTip("Result Panel - Display of results based on selected information.");
    auto* splitter = new QSplitter;
    splitter->setChildrenCollapsible(false);
    splitter->addWidget(TreePanel());
    splitter->addWidget(results);
    splitter->setStretchFactor(1, 1);
    splitter->setSizes({290, 700});
    setCentralWidget(new QWidget);
    auto* rows = new QVBoxLayout(centralWidget());
    rows->addWidget(ProjectPanel());
    rows->addWidget(splitter, 1);
    MakeStatusBar();
    MakeFileMenu();
    MakeOptionsMenu();
    MakeReportsMenu();
    MakeHelpMenu();
    setWindowTitle("Harbek 10");
    const QRect desktop = screen()->availableGeometry();
    setMinimumSize(QSize(750, 600).boundedTo(desktop.size() * 0.8));
    PlaceOnDesktop(*this,
                   QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, {995, 630}, desktop));

    connect(Tree, &QTreeWidget::currentItemChanged, this,
            [this] { Perform([this] { TreeChange(); }); });
    Tree->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(Tree, &QWidget::customContextMenuRequested, this, [this](QPoint at) {
        if (QTreeWidgetItem* item = Tree->itemAt(at)) Tree->setCurrentItem(item);
        const auto menu = Tree->Current() ? MenuOf(*Tree->Current()) : nullptr;
        if (menu && !menu->isEmpty()) menu->exec(Tree->viewport()->mapToGlobal(at));
    });
}

TfrmMain::~TfrmMain() {
    Tree->disconnect(this);
}

QPushButton* TfrmMain::Button(const QString& caption, const QString& hint, const Command& command) {
    auto* button = new QPushButton(caption);
    button->setToolTip(hint);
    connect(button, &QPushButton::clicked, this, [command] { Perform(command); });
    return button;
}

QWidget* TfrmMain::ProjectPanel() {
    auto* panel = new QFrame;
    panel->setFrameShape(QFrame::StyledPanel);
    panel->setToolTip("Project Panel - Display of current project information.");
    auto* grid = new QGridLayout(panel);
    for (int i = 0; const char* caption : {"Project Name:", "Description:", "Analyst:",
                                           "Open Date:", "Analysis Date:", "Data Version:"}) {
        particulars[i] = i == 0 ? Heading() : PlainLabel();
        particulars[i]->setSizePolicy(i < 3 ? QSizePolicy::Ignored : QSizePolicy::Preferred,
                                      QSizePolicy::Preferred);
        auto* label = new QLabel(caption);
        label->setForegroundRole(QPalette::PlaceholderText);
        grid->addWidget(label, i % 3, i / 3 * 2);
        grid->addWidget(particulars[i], i % 3, i / 3 * 2 + 1);
        ++i;
    }
    QPushButton* note = Button("", "Edit Project Note", [this] { EditNotes({}); });
    note->setIcon(Picture("note"));
    auto* buttons = new QGridLayout;
    buttons->addWidget(note, 0, 0);
    buttons->addWidget(Button("Project Information", "Edit Project information.",
                              [this] {
                                  if (TfrmEditProject(this, dmData).exec()) Recompute();
                              }),
                       0, 1);
    buttons->addWidget(Button("Add Land Use", "Add Land Use to current Alternative and Phase",
                              [this] { AddLandUse(); }),
                       1, 0, 1, 2);
    grid->addLayout(buttons, 0, 5, 3, 1);
    grid->setColumnStretch(1, 1);
    grid->setColumnMinimumWidth(4, 12);
    return panel;
}

QWidget* TfrmMain::TreePanel() {
    auto* levels = new QHBoxLayout;
    levels->setSpacing(2);
    for (int level = 0; const char* caption : {"Alternative", "Phase", "Land Use", "All"}) {
        QPushButton* button =
            Button(caption, QString("Adjust tree view to level %1.").arg(level + 1), [this, level] {
                if (level == 0)
                    Tree->DoFindItem({NodeKind::Alternative, dmData.FProject.CurrentAlt});
                Tree->OpenLevels(level);
            });
        button->setStyleSheet("padding:4px 2px;min-width:0");
        levels->addWidget(button, 1);
        ++level;
    }
    auto* panel = new QWidget;
    panel->setToolTip("Tree Panel - Display of project configuration in tree format.");
    auto* rows = new QVBoxLayout(panel);
    rows->setContentsMargins({});
    rows->addLayout(levels);
    rows->addWidget(Tree);
    return panel;
}

void TfrmMain::MakeStatusBar() {
    QLabel *today = PlainLabel(DateText(Today())), *spare = PlainLabel();
    spare->setFixedWidth(80);
    for (QLabel* panel : {statusAlternative, statusPhase, today}) {
        panel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        panel->setIndent(8);
        statusBar()->addPermanentWidget(panel, 1);
    }
    statusBar()->addPermanentWidget(spare);
    statusBar()->setToolTip("Status Bar - Shows current alternative and phase selected.");
    auto* clock = new QTimer(this);
    connect(clock, &QTimer::timeout, today, [today] { today->setText(DateText(Today())); });
    clock->start(1000);
}

// ---- from start to end ----

void TfrmMain::Start(const std::vector<std::string>& arguments) {
    files.Start(StartArgument(arguments));
    DoSetupForm();
}

bool TfrmMain::SaveWork() {
    if (!files.document.SaveModified()) return false;
    files.StoreCustomRates();
    return true;
}

void TfrmMain::closeEvent(QCloseEvent* event) {
    event->ignore();
    if (SaveWork()) event->accept();
}

// ---- what is shown ----

void TfrmMain::DoSetupForm() {
    TProject& project = dmData.FProject;
    centralWidget()->setEnabled(project.ProjectOpen);
    for (QAction* item : projectItems) item->setEnabled(project.ProjectOpen);
    if (!project.ProjectOpen) return;
    project.CurrentAlt = dmData.DoGetInitialAlternative(project.ProjectID);
    project.CurrentPhase = dmData.DoGetInitialPhase(project.CurrentAlt);
    results->cbICTime->clear(); // another project begins with the first time
    results->FillCaptureLists();
    DoUpdateForm();
    Rebuild(1, {{NodeKind::Alternative, project.CurrentAlt}});
    Tree->setFocus();
}

void TfrmMain::DoUpdateForm() {
    const TProject& project = dmData.FProject;
    setWindowTitle(project.FileName.empty()
                       ? "Harbek 10"
                       : "Harbek 10 - " + Shown(project.FileName.string()).toLower());
    DoUpdateProject();
    statusAlternative->setText(Shown(dmData.DoGetAlternativeName(project.CurrentAlt)));
    statusPhase->setText(Shown(dmData.DoGetPhaseName(project.CurrentPhase)));
}

void TfrmMain::DoUpdateProject() {
    const TProject& project = dmData.FProject;
    const QStringList texts{
        Shown(project.Name),        Shown(project.Description),
        Shown(project.Analyst),     DateText(project.OpenDate),
        DateText(project.AnalDate), Shown(dmData.DoGetVersionName(project.DataVersion))};
    for (int i = 0; i < texts.size(); ++i) particulars[i]->setText(texts[i]);
}

void TfrmMain::TreeChange() {
    const auto node = Tree->Current();
    if (!node) return;
    TProject& project = dmData.FProject;
    project.CurrentAlt = node->alternative;
    project.CurrentPhase =
        node->phase != 0 ? node->phase : dmData.DoGetInitialPhase(node->alternative);
    project.CurrentLand = node->landUse;
    DoUpdateForm();
    results->Show(*node);
}

void TfrmMain::Rebuild(int openLevels, std::initializer_list<TreeNode> wanted) {
    results->Clear();
    Tree->DoBuildTree(openLevels);
    if (std::ranges::none_of(wanted,
                             [this](const TreeNode& node) { return Tree->DoFindItem(node); }))
        Tree->setCurrentItem(Tree->topLevelItem(0));
}

void TfrmMain::Recompute() {
    const TimeSlot shown = results->cbPeriod->Chosen();
    results->FillCaptureLists();
    TreeChange();
    results->KeepTime(shown);
}

} // namespace harbek

#include "MainFrm.h"
#include "ColourSchemes.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "LockKeyPanes.h"
#include "Profile.h"
#include "Quillon3D.h"
#include "ViewerFiles.h"
#include <QApplication>
#include <QCloseEvent>

namespace orvik {

namespace fs = std::filesystem;

namespace {

constexpr char kTitle[] = "Orvik 10";

DocumentTexts Texts() {
    return {.untitled = "Scene",
            .missingFile = "File is not found:\n%1",
            .open = {.caption = "Orvik", .filters = {{"Orvik Files (*.s3d)", {"*.s3d"}}, {"Orvik Scenery File", {"*.s3x"}}}},
            .save = {.filters = {{"Orvik 10 Scenes (*.s3x)", {"*.s3x"}}}, .defaultExtension = "s3x"}};
}

} // namespace

MainFrame::MainFrame()
    : panels{*new NavPanel(this), *new VcrPanel(this), *new TourPanel(this), *new ModelPanel(this), *new VehicleInfoPanel(this)},
      view(std::make_unique<Quillon3DView>(panels, this)),
      files(view->GetDocument(), Texts(), RecentFileList(Settings(kSettingsFile), "Recent File List", "File", 16)),
      address(kTitle, [this](const ProgramMessage& message) { return OnOpenFromSimulation(message); }),
      mRibbonBar(new Ribbon(RibbonSchemeOf(kColourSchemes[kStartScheme]))), status(new QLabel) {
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(mRibbonBar);
    rows->addWidget(view.get(), 1);
    rows->addWidget(CreateStatusBar());
    CreateCommands();
    CreateRibbonBar();
    CreateBackstage();
    CreateClassicFileMenu();
    ApplyOptions({.mSchemeIndex = kStartScheme});
    resize(1280, 860);

    address.onRaise = [this] {
        setWindowState(windowState() & ~Qt::WindowMinimized);
        raise();
        activateWindow();
    };
    address.onClose = [this] { close(); };
    Listen(files.Renamed, [this] { FollowDocument(); });
    Listen(view->FrameShown, [this] { UpdateCommands(); });
    Listen(view->StatusTextChanged, [this](const QString& text) {
        status->setText(text);
        status->repaint(); // a long opening keeps the event loop waiting
    });
    FollowDocument();
}

MainFrame::~MainFrame() {
    backstage->removeEventFilter(this);
    delete recentPage;
    view->StopActivities();
}

void MainFrame::Start(const fs::path& file) {
    showMaximized();
    view->StartRenderThread();
    view->setFocus();
    if (!file.empty()) OpenDocumentFile(file);
}

RibbonItem* MainFrame::AddCommand(const char* name, const char* caption, const char* picture, std::function<void()> action,
                                  std::function<bool()> enabled) {
    auto* item = new RibbonItem(name, caption, picture, this);
    connect(item, &QAction::triggered, this, [this, action] {
        Guarded(action);
        UpdateCommands();
    });
    if (enabled) updateRules.emplace_back(item, std::move(enabled));
    addAction(item);
    return item;
}

void MainFrame::CreateCommands() {
    using enum Quillon3DView::Activity;
    Quillon3DView* v = view.get();
    const auto open = [v] { return v->GetDocument().IsOpen(); };
    const auto idle = [v] { return v->CanStartActivity(); };
    const auto during = [v](Quillon3DView::Activity activity) {
        return [v, activity] { return v->CurrentActivity() == activity; };
    };
    const auto click = [](QAbstractButton* button) { return [button] { button->click(); }; };
    categories = {
        {"&File",
         {AddCommand("open", "&Open...", "open", [this] { OnFileOpen(); }),
          AddCommand(
              "save", "&Save", "save", [this] { files.Save(); }, open),
          AddCommand(
              "close", "&Close", "close", [this] { files.New(); }, open),
          AddCommand(
              "import", "Import Models", "model-import", [v] { v->OnImportScenery(); }, open),
          AddCommand("exit", "E&xit", "close", [this] { close(); })}},
        {"&Animate",
         {AddCommand(
              "start", "Start\tF5", "playback-play", [v] { v->SetSpeed(1); }, [=] { return open() && v->Speed() == 0; }),
          AddCommand(
              "pause", "Pause\tF2", "playback-stop", [v] { v->SetSpeed(0); }, [v] { return v->Speed() != 0; }),
          AddCommand(
              "recordTour", "Record Tour", "tour-record", [v] { v->OnRecordTour(); }, idle),
          AddCommand(
              "pauseRecord", "Pause Record\tF", "tour-pause", [v] { v->OnPauseRecord(); }, during(RecordingTour)),
          AddCommand(
              "endRecordTour", "End Record Tour", "tour-stop", [v] { v->OnEndRecordTour(); }, during(RecordingTour)),
          AddCommand(
              "playTour", "Play Tour", "tour-play", [v] { v->OnPlayTour(); }, idle),
          AddCommand(
              "endPlayTour", "End Play Tour", "tour-stop", [v] { v->OnEndPlayTour(); }, during(PlayingTour)),
          AddCommand(
              "video", "Generate AVI\tCtrl+G", "record-video", [v] { v->OnGenerateVideo(); }, idle),
          AddCommand("repeat", "Repeat\tCtrl+T", "playback-repeat", click(panels.playback.repeat), open),
          AddCommand("haze", "Add Haze", "background", click(panels.models.haze), open),
          AddCommand("shadows", "Show shadows", "model-add", click(panels.models.shadows), open),
          AddCommand(
              "toolbar", "Toolbar", "view-ports", [this] { view->EnablePanels(!panels.playback.isEnabled()); }, open)}}};
    AddCommand("new", "New", "new", [this] { files.New(); })->setShortcut(QKeySequence("Ctrl+N"));
    AddCommand(
        "saveAs", "Save As", "save-as", [this] { files.SaveAs(); }, open);
    AddCommand("options", "&Customize Quick Access Toolbar...", "", [this] { ShowOptions(); });
    Command("new")->SetHint("Create a new document");
    Command("open")->SetHint("Open an existing document");
    Command("open")->setShortcut(QKeySequence("Ctrl+O"));
    Command("save")->setShortcut(QKeySequence("Ctrl+S"));
}

void MainFrame::UpdateCommands() {
    for (const auto& [item, enabled] : updateRules) item->setEnabled(enabled());
    const bool paused = view->CurrentActivity() == Quillon3DView::Activity::RecordingTour && !view->IsFilming();
    Command("pauseRecord")->setText(paused ? "Resume record\tF" : "Pause record\tF");
}

void MainFrame::CreateRibbonBar() {
    mRibbonBar->setObjectName("The Ribbon");
    RibbonPage* home = mRibbonBar->AddTab("Home");
    home->AddGroup("View")->AddWidget(&panels.navigation, true);
    home->AddGroup("Playback")->AddWidget(&panels.playback, true);
    home->AddGroup("Tours")->AddWidget(&panels.tours, true);
    home->AddGroup("Vehicle Info")->AddWidget(&panels.vehicle, true);
    panels.vehicle.hide();
    mRibbonBar->AddTab("Models")->AddGroup("Models")->AddWidget(&panels.models, true);
    RibbonGroup* help = mRibbonBar->AddTab("Help")->AddGroup("Help");
    help->Add(AddCommand("help", "Help", "help", Quillon3DApp::OnHelpPage), RibbonButton::Large);
    help->Add(AddCommand("guide", "User Guide", "user-guide", Quillon3DApp::OnUserGuidePage), RibbonButton::Large);
    help->Add(AddCommand("videos", "JIT videos", "videos", Quillon3DApp::OnTrainingVideos), RibbonButton::Large);

    for (const CommandCategory& category : categories)
        for (RibbonItem* command : category.commands) mRibbonBar->QuickBar().Add(command, false);
    mRibbonBar->setContextMenuPolicy(Qt::ActionsContextMenu);
    mRibbonBar->addAction(Command("options"));
}

void MainFrame::CreateBackstage() {
    backstage = new Backstage(mRibbonBar->Scheme(), this);
    recentPage = new RecentPage(files.Recent(), mRibbonBar->Scheme(), [this](const std::string& file) {
        if (!backstage->isVisible()) return; // the second click of a double one
        backstage->hide();
        OpenDocumentFile(file);
    });
    for (const char* name : {"save", "saveAs", "open"}) backstage->AddCommand(Command(name));
    backstage->AddPage("Recent", recentPage);
    backstage->AddSeparator();
    backstage->AddCommand(Command("exit"));
    backstage->installEventFilter(this);
}

void MainFrame::CreateClassicFileMenu() {
    classicMenu = new QMenu(this);
    connect(classicMenu, &QMenu::aboutToShow, this, [this] {
        classicMenu->clear();
        for (const char* name : {"open", "save", "close", "import"}) classicMenu->addAction(Command(name));
        classicMenu->addSeparator();
        const std::vector<std::string> recent = recentPage->Files();
        for (const fs::path file : recent)
            classicMenu->addAction(QString::fromStdString(file.filename()).replace("&", "&&"),
                                   [this, file] { OpenDocumentFile(file); });
        if (recent.empty()) classicMenu->addAction("Recent File")->setEnabled(false);
        classicMenu->addSeparator();
        classicMenu->addAction(Command("exit"));
    });
}

QWidget* MainFrame::CreateStatusBar() {
    auto* bar = new QStatusBar;
    bar->setSizeGripEnabled(false);
    bar->setContentsMargins(8, 0, 8, 0);
    auto* hint = new QLabel("Hold shift-key and click to move buildings and scenery");
    for (QLabel* pane : {status, hint}) {
        pane->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        bar->addWidget(pane, 1);
    }
    bar->addPermanentWidget(new LockKeyPanes);
    return bar;
}

// The scene is a window of its own, which would lie over the File view.
bool MainFrame::eventFilter(QObject* watched, QEvent* event) {
    if (watched == backstage && (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent)) {
        const bool covered = event->type() == QEvent::ShowToParent;
        view->setVisible(!covered);
        setMinimumSize(covered ? QSize(500, 400) : QSize(0, 0));
        if (!covered) view->setFocus();
    }
    return false;
}

bool MainFrame::event(QEvent* event) {
    if (event->type() == QEvent::WindowActivate) view->ResumeRendering();
    if (event->type() == QEvent::WindowDeactivate) view->PauseRendering();
    if (event->type() == QEvent::WindowBlocked) status->setText("Idle");
    return QWidget::event(event);
}

void MainFrame::closeEvent(QCloseEvent* event) {
    event->setAccepted(files.SaveModified());
    if (!event->isAccepted()) return;
    view->StopActivities();
    view->ModelPreview().hide();
}

void MainFrame::OnFileOpen() {
    files.Texts().open.folder = files.Recent().Files().empty() ? ProgramFolder() / "Sample Files" : "";
    files.Open();
    FollowDocument();
}

bool MainFrame::OpenDocumentFile(const fs::path& file) {
    const bool opened = files.Open(file);
    FollowDocument();
    return opened;
}

void MainFrame::FollowDocument() {
    const bool open = view->GetDocument().IsOpen();
    if (!open && !files.Path().empty()) return files.SetPath({}); // a failed opening has closed the former one
    const std::string title = std::string(kTitle) + " - " + files.Title();
    setWindowTitle(QString::fromStdString(title));
    address.SetTitle(title);
    view->EnablePanels(open);
    UpdateCommands();
}

int MainFrame::OnOpenFromSimulation(const ProgramMessage& message) {
    if (message.number != kOpenNetworkMessage || QApplication::activeModalWidget()) return 0;
    message.Answer(1);
    const fs::path named = message.text;
    const bool isNetwork = HasExtension(named, ".pon") || HasExtension(named, ".sim") || HasExtension(named, ".po7");
    backstage->hide();
    OpenDocumentFile(isNetwork ? WithExtension(named, ".s3d") : named);
    return 1;
}

void MainFrame::ShowOptions() {
    options.quickCommands = mRibbonBar->QuickBar().ShownItems();
    OptionsSheet sheet(this, options, categories);
    if (sheet.exec() == QDialog::Accepted) ApplyOptions(sheet.Options());
}

void MainFrame::ApplyOptions(const FrameOptions& wanted) {
    const FrameOptions former = std::exchange(options, wanted);
    if (wanted.mSchemeIndex != former.mSchemeIndex) SetColorScheme(wanted.mSchemeIndex);
    delete std::exchange(keyTips, wanted.mKeyboardTips ? new KeyTips(*mRibbonBar) : nullptr);
    mRibbonBar->QuickBar().SetShownItems(wanted.quickCommands);
    if (wanted.ribbonCommands == former.ribbonCommands) return;

    if (customTab) mRibbonBar->RemoveTab(std::exchange(customTab, nullptr));
    for (const CommandCategory& category : categories) {
        RibbonGroup* group = nullptr;
        for (RibbonItem* command : category.commands) {
            if (!wanted.ribbonCommands.contains(command->objectName())) continue;
            if (!customTab) customTab = mRibbonBar->AddTab("Custom");
            if (!group) group = customTab->AddGroup(QString(category.name).remove('&'));
            group->Add(command, RibbonButton::Large);
        }
    }
}

void MainFrame::SetColorScheme(int index) {
    options.mSchemeIndex = index == kSystemScheme ? 0 : index;
    const ColourScheme& scheme = kColourSchemes[options.mSchemeIndex];
    mRibbonBar->SetScheme(RibbonSchemeOf(scheme));
    backstage->SetScheme(mRibbonBar->Scheme());
    if (scheme.classicFileMenu)
        mRibbonBar->SetFileButton("File", classicMenu);
    else
        mRibbonBar->SetFileButton("File", [this] { backstage->Open(); });
    mRibbonBar->BandButtons().front()->setToolTip("Click here to see everything you can do with your document");
}

} // namespace orvik

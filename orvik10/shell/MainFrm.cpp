#include "MainFrm.h"
#include "ColourSchemes.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "LockKeyPanes.h"
#include "Printer.h"
#include "Profile.h"
#include "Quillon3D.h"
#include "TextBoxes.h"
#include "ViewerFiles.h"
#include <QApplication>
#include <QCloseEvent>

namespace orvik {

namespace fs = std::filesystem;

namespace {

constexpr char kTitle[] = "Orvik 10", kRecordedAnew[] = " (recorded anew since it was opened)";

DocumentTexts Texts() {
    return {
        .untitled = "Scene",
        .missingFile = "File is not found:\n%1",
        .open = {.caption = "Orvik",
                 .filters = {{"Orvik Files (*.s3d)", {"*.s3d"}},
                             {"Orvik Scenery File", {"*.s3x"}}}},
        .save = {.filters = {{"Orvik 10 Scenes (*.s3x)", {"*.s3x"}}}, .defaultExtension = "s3x"}};
}

} // namespace

MainFrame::MainFrame()
    : panels{*new NavPanel(this), *new VcrPanel(this), *new TourPanel(this), *new ModelPanel(this),
             *new VehicleInfoPanel(this)},
      view(std::make_unique<Quillon3DView>(panels, this)),
      files(view->GetDocument(), Texts(),
            RecentFileList(Settings(kSettingsFile), "Recent File List", "File", 16)),
      address(kTitle,
              [this](const ProgramMessage& message) { return OnOpenFromSimulation(message); }),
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
    ApplyOptions({.mColorScheme = kStartScheme});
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

RibbonItem* MainFrame::AddCommand(CommandInfo info) {
    auto* item = new RibbonItem(info.name, info.caption, info.picture, this);
    item->setShortcut(QKeySequence(info.shortcut));
    item->setCheckable(bool(info.ticked));
    item->SetHint(info.hint);
    connect(item, &QAction::triggered, this, [this, action = info.action] {
        StoreWhatIsTyped(*this);
        Guarded(action);
        UpdateCommands();
    });
    addAction(item);
    commands.emplace_back(item, std::move(info));
    return item;
}

void MainFrame::CreateCommands() {
    for (const auto& [name, rows] :
         {std::pair{"&File", FileCommands()}, {"&Animate", AnimateCommands()}}) {
        categories.push_back({name});
        for (const CommandInfo& row : rows) categories.back().commands.push_back(AddCommand(row));
    }
    AddCommand(
        {"new", "New", "new", [this] { files.New(); }, {}, {}, "Ctrl+N", "Create a new document"});
    AddCommand({"saveAs", "Save As", "save-as", [this] { files.SaveAs(); }});
    AddCommand({"print", "Print", "print-window", [this] { OnFilePrint(); }, {}, {}, "Ctrl+P"});
    AddCommand({"options", "&Customize Quick Access Toolbar...", "", [this] { ShowOptions(); }});
}

std::vector<MainFrame::CommandInfo> MainFrame::FileCommands() {
    return {{"open",
             "&Open...",
             "open",
             [this] { OnFileOpen(); },
             {},
             {},
             "Ctrl+O",
             "Open an existing document"},
            {"save", "&Save", "save", [this] { files.Save(); }, {}, {}, "Ctrl+S"},
            {"close", "&Close", "close", [this] { files.New(); }},
            {"import", "Import Models", "model-import", [this] { view->OnImportScenery(); }},
            {"exit", "E&xit", "close", [this] { close(); }}};
}

// The keys in these captions are the scene's own.
std::vector<MainFrame::CommandInfo> MainFrame::AnimateCommands() {
    using enum Quillon3DView::Activity;
    const auto idle = [this] { return view->CanStartActivity(); };
    const auto recording = [this] { return view->CurrentActivity() == RecordingTour; };
    const auto touring = [this] { return view->CurrentActivity() == PlayingTour; };
    const auto standing = [this] { return view->Speed() == 0; };
    const auto tick = [](const char* name, const char* caption, const char* picture,
                         QCheckBox* box) {
        return CommandInfo{name,    caption,
                           picture, [box] { box->toggle(); },
                           {},      [box] { return box->isChecked(); }};
    };
    return {
        {"start", "Start                 F5", "playback-play", [this] { view->SetSpeed(1); },
         standing},
        {"pause", "Pause               F2", "playback-stop", [this] { view->SetSpeed(0); },
         std::not_fn(standing)},
        {"recordTour", "Record Tour", "tour-record", [this] { view->OnRecordTour(); }, idle},
        {"pauseRecord", "Pause Record\tF", "tour-pause", [this] { view->OnPauseRecord(); },
         recording},
        {"endRecordTour", "End Record Tour   ", "tour-stop", [this] { view->OnEndRecordTour(); },
         recording},
        {"playTour", "Play Tour", "tour-play", [this] { view->OnPlayTour(); }, idle},
        {"endPlayTour", "End Play Tour", "tour-stop", [this] { view->OnEndPlayTour(); }, touring},
        {"video", "Generate AVI   Ctrl+G", "record-video", [this] { view->OnGenerateVideo(); },
         idle},
        {"repeat", "Repeat             Ctrl+T", "playback-repeat",
         [this] { panels.playback.ToggleRepeat(); }},
        tick("haze", "Add Haze", "background", panels.models.haze),
        tick("shadows", "Show shadows", "model-add", panels.models.shadows),
        {"toolbar", "Toolbar", "view-ports",
         [this] { SetPanelsEnabled(!panels.playback.isEnabled()); }}};
}

void MainFrame::UpdateCommands() {
    for (const auto& [item, info] : commands) {
        if (info.enabled) item->setEnabled(info.enabled());
        if (info.ticked) item->setChecked(info.ticked());
    }
    const bool paused =
        view->CurrentActivity() == Quillon3DView::Activity::RecordingTour && !view->IsFilming();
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
    help->Add(AddCommand({"help", "Help", "help", Quillon3DApp::OnHelpPage}), RibbonButton::Large);
    help->Add(AddCommand({"guide", "User Guide", "user-guide", Quillon3DApp::OnUserGuidePage}),
              RibbonButton::Large);
    help->Add(AddCommand({"videos", "JIT videos", "videos", Quillon3DApp::OnTrainingVideos}),
              RibbonButton::Large);

    for (const CommandCategory& category : categories)
        for (RibbonItem* command : category.commands) mRibbonBar->QuickBar().Add(command, false);
    mRibbonBar->setContextMenuPolicy(Qt::ActionsContextMenu);
    mRibbonBar->addAction(Command("options"));
}

void MainFrame::CreateBackstage() {
    backstage = new Backstage(mRibbonBar->Scheme(), this);
    recentPage =
        new RecentPage(files.Recent(), mRibbonBar->Scheme(), [this](const std::string& file) {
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
        for (const char* name : {"open", "save", "close", "import"})
            classicMenu->addAction(Command(name));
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
    if (watched == backstage &&
        (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent)) {
        const bool covered = event->type() == QEvent::ShowToParent;
        view->setVisible(!covered);
        setMinimumSize(covered ? QSize(500, 400) : QSize(0, 0));
        if (!covered) view->setFocus();
    }
    return false;
}

bool MainFrame::event(QEvent* event) {
    if (event->type() == QEvent::WindowActivate || event->type() == QEvent::WindowDeactivate) {
        event->type() == QEvent::WindowActivate ? view->ResumeRendering() : view->PauseRendering();
        if (view->GetDocument().IsRecordedAnew()) FollowDocument();
        UpdateCommands();
    }
    if (event->type() == QEvent::WindowBlocked) status->setText("Idle");
    return QWidget::event(event);
}

bool MainFrame::SaveModified() {
    StoreWhatIsTyped(*this);
    return files.SaveModified();
}

void MainFrame::closeEvent(QCloseEvent* event) {
    event->setAccepted(SaveModified());
    if (!event->isAccepted()) return;
    view->StopActivities();
    view->ModelPreview().HidePreview();
}

void MainFrame::OnFileOpen() {
    files.Texts().open.folder =
        files.Recent().Files().empty() ? ProgramFolder() / "Sample Files" : "";
    if (files.Open()) SetPanelsEnabled(true);
    FollowDocument();
}

// The view has nothing of its own to put on the page.
void MainFrame::OnFilePrint() {
    if (!ShowPrinterSetup(this)) return;
    try {
        const fs::path folder =
            files.Path().empty() ? GetDefaultDocumentsFolder() : files.Path().parent_path();
        if (const auto job =
                PrintJob::Begin(QString::fromStdString(WithExtension(files.Title(), "")), folder))
            job->Finish();
    } catch (const EPrinter& failure) { Prompts().Message({failure.Message, mtError}); }
}

void MainFrame::SetPanelsEnabled(bool enabled) {
    view->EnablePanels(enabled);
}

bool MainFrame::OpenDocumentFile(const fs::path& file) {
    const bool opened = files.Open(file);
    SetPanelsEnabled(true);
    FollowDocument();
    return opened;
}

void MainFrame::FollowDocument() {
    // A failed opening has closed the former one.
    if (!view->GetDocument().IsOpen() && !files.Path().empty()) return files.SetPath({});
    const std::string title = std::string(kTitle) + " - " + files.Title() +
                              (view->GetDocument().IsRecordedAnew() ? kRecordedAnew : "");
    setWindowTitle(QString::fromStdString(title));
    address.SetTitle(title);
    UpdateCommands();
}

int MainFrame::OnOpenFromSimulation(const ProgramMessage& message) {
    if (message.number != kOpenNetworkMessage || QApplication::activeModalWidget()) return 0;
    message.Answer(1);
    const fs::path named = message.text;
    const bool isNetwork =
        HasExtension(named, ".pon") || HasExtension(named, ".sim") || HasExtension(named, ".po7");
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
    if (wanted.mColorScheme != former.mColorScheme) SetColorScheme(wanted.mColorScheme);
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
    options.mColorScheme = index == kSystemScheme ? 0 : index;
    const ColourScheme& scheme = kColourSchemes[options.mColorScheme];
    mRibbonBar->SetScheme(RibbonSchemeOf(scheme));
    backstage->SetScheme(mRibbonBar->Scheme());
    if (scheme.classicFileMenu)
        mRibbonBar->SetFileButton("File", classicMenu);
    else
        mRibbonBar->SetFileButton("File", [this] { backstage->Open(); });
    mRibbonBar->BandButtons().front()->setToolTip(
        "Click here to see everything you can do with your document");
}

} // namespace orvik

#include "PonMainFrm.h"
#include "CommonExceptionsUnit.h"
#include "CommonMetricLogging.h"
#include "Folders.h"
#include "FormPosition.h"
#include "KeyTips.h"
#include "PonWaitLoaderUnit.h"
#include "Processes.h"
#include "RecentFiles.h"
#include "RecentFilesPage.h"
#include "RibbonLayout.h"
#include "ScreenPlace.h"
#include "StartUp.h"
#include "TrafficImpactCommands.h"
#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QCloseEvent>
#include <QDateTime>
#include <QElapsedTimer>
#include <QScreen>
#include <QVBoxLayout>

namespace {
constexpr const char* kRibbonSection = "Ribbon"; // of the settings
constexpr int kAutosavePeriod = 120'000;         // milliseconds
} // namespace

TfrmPontaraMain::TfrmPontaraMain(QWidget* parent)
    : QWidget(parent), commands(this), ribbon(new Ribbon(RibbonScheme::Green(), this)),
      BottomPanel(new StatusPanel(ribbon->Scheme(), this)),
      backstage(new Backstage(ribbon->Scheme(), this)) {
    FLoadedNetwork = &network;
    network.clear();
    ChildFormPanel = new QWidget(this);
    setWindowTitle("Pontara 10");
    SetLeastSize(*this, {805, 500});
    resize(QSize(1403, 779).boundedTo(screen()->availableSize()));

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(0);
    rows->addWidget(ribbon);
    rows->addWidget(ChildFormPanel, 1);
    rows->addWidget(BottomPanel);
    BuildRibbon();
    BuildNodeLabel();
    timingExchange.emplace(*this);
    trafficImpact = std::make_unique<TrafficImpactCommands>(*this, *BottomPanel);
    ConnectCommands();
    BuildBackstage();
    BuildTimeTracker();
    ChildFormPanel->installEventFilter(this);
    qApp->installEventFilter(this);
    new KeyTips(*ribbon); // the filter that comes last is asked first: a tip's letter is no command
                          // of the map

    connect(&Timer1, &QTimer::timeout, this, [this] { Guarded([this] { network.Autosave(); }); });
    Timer1.start(kAutosavePeriod);
    connect(&tmrConcurrentUserCheck, &QTimer::timeout, this,
            [this] { Guarded([this] { SampleInstances(); }); });
    tmrConcurrentUserCheck.start(1000);
    connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this,
            [this] { Guarded([this] { AppIdle(); }); });
    MVVMOverlayController.RegisterModels(
        {{.ModelID = mdlNetwork,
          .GetSingletonObject = [this]() -> TModelBase& { return network; }}});
    MVVMOverlayController.SetUpdateUICallback([this] { DoUpdateUI(); });
    MVVMOverlayController.OnViewDocked = [this] { PlaceOverlayView(); };
    // new exchange files are looked for once after the start
    MVVMOverlayController.AddToUpdateUIChanges(mdlATMSIntegration);
    SetAfterException([this] { AfterException(); });
    DoCheckViewportMenuStatus();
    UpdateRibbonState();
}

TfrmPontaraMain::~TfrmPontaraMain() {
    SetAfterException({});
    MVVMOverlayController.FreeViews();
    MVVMOverlayController.SetUpdateUICallback({});
    MVVMOverlayController.OnViewDocked = nullptr;
    // The working windows speak to the main window until their end, so they end before its fields
    // do. View ports draw with the map and go first.
    for (const auto& [number, view] : FViewPorts) delete view.data();
    delete ChildFormPanel;
}

void TfrmPontaraMain::BuildRibbon() {
    ribbon->SetFileButton("File", [this] { backstage->Open(); });
    RibbonPage* page = nullptr;
    for (const GroupInfo& info : RibbonGroups()) {
        if (!page || page->Caption() != info.tab) page = ribbon->AddTab(info.tab);
        RibbonGroup* group = page->AddGroup(info.caption);
        group->SetRare(info.rare);
        for (const GroupEntry& entry : info.entries) group->Add(Item(entry.item), entry.look);
        if (info.launcher) group->SetLauncher(Item(info.launcher));
    }
    for (const QuickItem& quick : QuickItems())
        ribbon->QuickBar().Add(Item(quick.item), quick.shown);
    ribbon->QuickBar().MayCustomize = [this] { return FCurrentFormType == cwMap; };
    ribbon->SetLayout(QString::fromStdString(Settings().ReadString(kRibbonSection, "Layout")));
    connect(ribbon, &Ribbon::LayoutChanged, this, [this] {
        Settings().WriteString(kRibbonSection, "Layout", ribbon->Layout().toStdString());
    });
}

void TfrmPontaraMain::BuildBackstage() {
    auto* open = new RecentFilesPage(FRecentDocumentsController, ribbon->Scheme());
    connect(open, &RecentFilesPage::FileChosen, this,
            [this](const QString& file) { Guarded([&] { OpenNetworkFile(file.toStdString()); }); });
    connect(open, &RecentFilesPage::BrowseFrom, this, [this](const QString& folder) {
        Guarded([&] { OpenNetworkDialog(false, folder.toStdString()); });
    });
    backstage->AddCommand(Item("miNew"));
    backstage->AddPage("Open", open);
    for (const char* name : {"dxbSave", "dxbSaveAs", "dxbSavePart", "dxbMergeFile"})
        backstage->AddCommand(Item(name));
    backstage->AddSeparator();
    for (const char* name : {"dxbCreateReport", "dxbPrintWindow"})
        backstage->AddCommand(Item(name));
    backstage->AddSeparator();
    backstage->AddCommand(Item("miExit"));
    FillRecentDocuments();
}

void TfrmPontaraMain::FillRecentDocuments() {
    const std::vector<std::string> files = ReadRecentFiles(Settings());
    for (auto file = files.rbegin(); file != files.rend(); ++file)
        FRecentDocumentsController.Add(*file); // the latest ends on top
}

void TfrmPontaraMain::DoWriteRecentFiles(const std::string& file) {
    PutOnTopOfRecentFiles(Settings(), file);
    FillRecentDocuments();
    FRecentDocumentsController.SetCurrentFileName(network.NetworkFileName.empty() ? file
                                                                                  : NetworkFile());
}

// The work of a broken run comes first, then the file that was asked for, then the one of the last
// run.
void TfrmPontaraMain::OpenFirstNetwork(const std::string& file) {
    if (network.CheckRecovery()) {
        UpdateCaption();
        if (!NetworkFile().empty()) FLastFolder = network.NetworkFileName.parent_path().string();
        return;
    }
    const std::string first = file.empty() ? Settings().ReadString("Files60", "Current")
                                           : std::filesystem::absolute(file).string();
    if (first.empty() || !LoadNetwork(first)) ShowEmptyNetwork();
}

// The desktop maximizes a window after it has appeared; the map fits its network into the final
// size.
static void WaitForSize(const QWidget& window) {
    constexpr int kPatience = 500; // milliseconds
    QElapsedTimer waiting;
    waiting.start();
    while (window.isMaximized() &&
           window.width() < window.screen()->availableGeometry().width() - 50 &&
           waiting.elapsed() < kPatience)
        QApplication::processEvents(QEventLoop::ExcludeUserInputEvents, 20);
}

void TfrmPontaraMain::Start(const std::string& file,
                            const std::function<void(const TProgressInfo&)>& OnProgressCallback) {
    const auto step = [&OnProgressCallback](int position) {
        if (OnProgressCallback) OnProgressCallback({"", position, 10});
    };
    ApplyToolbarFix();
    step(6);
    UpdateCaption();
    FLastFolder = GetDefaultDocumentsFolder().string();
    step(7);
    LoadFormPosition(*this, "Position60", FirstSize::Maximized);
    CreateProcessTIAFolder();
    show();
    WaitForSize(*this);
    step(8);
    DoOpenPropertyForm(cwMap, 0, 0, false, fvSidePanel);
    step(9);
    Guarded([&] { OpenFirstNetwork(file); });
    step(10);
}

// An error never leaves an edit open, nor the hourglass on.
void TfrmPontaraMain::AfterException() {
    while (QApplication::overrideCursor()) QApplication::restoreOverrideCursor();
    network.EndTrans(efForceOut);
}

std::string CaptionFor(const std::string& file, bool heldForWriting) {
    if (file.empty()) return "Pontara 10";
    return "Pontara 10 - " + ShortenedPath(file, heldForWriting ? 100 : 50) +
           (heldForWriting ? "" : " (read-only)");
}

std::string TfrmPontaraMain::NetworkFile() const {
    return network.NetworkFileName.string();
}

void TfrmPontaraMain::UpdateCaption() {
    const std::string file = NetworkFile();
    setWindowTitle(QString::fromStdString(CaptionFor(file, network.SDWIsLocked())));
    if (!file.empty()) DoWriteRecentFiles(file);
}

// A property sheet that still fills its grid while nothing is going on has lost count.
void TfrmPontaraMain::AppIdle() {
    for (TChildForm* form : FChildForms) {
        auto* sheet = dynamic_cast<IPropertySheet*>(form);
        if (!sheet || !sheet->IsSettingUp()) continue;
        const int level = sheet->SetUpLevel();
        sheet->SetSetUpLevel(0);
        TPonError error(
            "Error in PropForm: PropFormType: " + std::to_string(sheet->GetPropFormType()) +
            " SetupLevel: " + std::to_string(level));
        RaisePreparedException(error, "TfrmPontaraMain.AppIdle");
    }
}

void TfrmPontaraMain::SampleInstances() {
    const std::string count = std::to_string(CountProcessesByName("Pontara10"));
    if (!slProcessTimeList.empty()) {
        const std::string& last = slProcessTimeList.back();
        if (last.substr(last.find('|') + 1) == count) return;
    }
    slProcessTimeList.push_back(
        QDateTime::currentDateTime().toString("MM/dd/yyyy HH:mm:ss").toStdString() + "|" + count);
}

void TfrmPontaraMain::closeEvent(QCloseEvent* event) {
    if (!AskSaveChanges(false)) {
        event->ignore();
        return;
    }
    TWaitLoader::GetInstance().WaitForTask();
    network.ClearAutoSave();
    RemoveProcessTIAFolder();
    std::error_code ignored;
    std::filesystem::remove(TCNetwork::SideSettingsPath({}), ignored);
    timeTracker.DoCloseTimeTracker();
    DoHideChildWindows();
    SaveFormPosition(*this, "Position60");
    Settings().WriteString("Files60", "Current", NetworkFile());
    LogUse();
    event->accept();
}

void TfrmPontaraMain::LogUse() const {
    std::string samples;
    for (const std::string& sample : slProcessTimeList)
        samples += (samples.empty() ? "\"" : ",\"") + sample + '"';
    LogUsageMetric(0, "ConcurrentUsers", samples, "None");
    LogTimeOpen("PontaraOpenFor", dtDateTimeOpened);
}

bool TfrmPontaraMain::eventFilter(QObject* watched, QEvent* event) {
    if (watched == ChildFormPanel && event->type() == QEvent::Resize) {
        PlaceOverlayView();
        UpdateNodeLabel();
    }
    if ((watched == pnlNode || watched == pnlIntersection) &&
        event->type() == QEvent::MouseButtonRelease)
        Item("dxbIntSel")->trigger();

    const bool keyEvent = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    if (event->type() == QEvent::KeyPress && watched == QApplication::focusWidget() &&
        QApplication::activeModalWidget() && static_cast<QKeyEvent*>(event)->key() == Qt::Key_F1) {
        Guarded([this] { ShowUserGuide(); });
        return true;
    }
    if (!keyEvent || !isActiveWindow() || QApplication::activePopupWidget() ||
        backstage->isVisible())
        return QWidget::eventFilter(watched, event);
    // A key passes through the focused widget first and climbs from there; the main window looks at
    // it once, before.
    const QWidget* focused = QApplication::focusWidget();
    if (watched != (focused ? focused : this)) return QWidget::eventFilter(watched, event);

    const auto* key = static_cast<QKeyEvent*>(event);
    uint16_t code = KeyCodeOf(*key);
    const uint16_t formerCode = code;
    const QByteArray text = key->text().toLatin1();
    char character = text.isEmpty() ? '\0' : text[0];
    const char formerCharacter = character;
    Guarded([&] {
        if (event->type() == QEvent::KeyRelease) {
            FormKeyUp(code, ShiftOf(*key));
            return;
        }
        if (code != Key::None) FormKeyDown(code, ShiftOf(*key));
        if ((code != Key::None || formerCode == Key::None) && character) FormKeyPress(character);
    });
    return code != formerCode || character != formerCharacter;
}

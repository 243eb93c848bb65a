#include "Backstage.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "HelpPages.h"
#include "PlaybackBar.h"
#include "RecentFilesPage.h"
#include "Ribbon.h"
#include "SimCIOptsFrm.h"
#include "SimMainFrm.h"
#include "SimParamsFrm.h"
#include "SimSettings.h"
#include <QApplication>
#include <QKeyEvent>

namespace quillon {

namespace {

enum Trait : uint8_t {
    Check,          // stays down while what it stands for is on
    WithoutNetwork, // can be used when none is open
    RunsOn,         // the scheduler goes on working behind its dialog
    RoutedKey       // FormKeyDown answers its key
};

struct Entry {
    const char* item; // null: the playback bar
    RibbonButton::Look look = RibbonButton::Large;
};
struct Group {
    const char *tab, *caption;
    std::vector<Entry> entries;
};
constexpr auto Small = RibbonButton::Small;

const Group kGroups[] = {
    {"Home",
     "Zoom",
     {{"dxbHand", Small},
      {"dxbZoomIn", Small},
      {"dxbZoomOut", Small},
      {"dxbZoomAll", Small},
      {"dxbZoomWin", Small},
      {"dxbZoomScale", Small},
      {"dxbIntSel"}}},
    {"Home",
     "Record Simulation",
     {{"dxbRecord"},
      {"dxbSimPlay"},
      {"dxbRuns", Small},
      {"dxbErase", Small},
      {"dxbRecord3d", Small}}},
    {"Home", "Playback", {{nullptr}}},
    {"Transfer",
     "Record Video",
     {{"dxbOrvik"},
      {"dxbVideoSettings"},
      {"dxbRecordVideo"},
      {"dxbStopRecording"},
      {"mVideoRecorderButton"},
      {"dxbSSAM"},
      {"dxbCID"}}},
    {"Options",
     "Options",
     {{"dxbContinuous"}, {"dxbErrorCheck"}, {"dxbStatics"}, {"dxbMapSettings"}}},
    {"Calibration",
     "Calibration",
     {{"dxbIntervals"}, {"dxbDrivers"}, {"dxbVehicles"}, {"dxbDataOptions"}}},
    {"Reports", "Reports", {{"dxbCreateReports"}, {"dxbPrintWindow"}}},
    {"Help", "Help", {{"dxbHelp"}, {"dxbUserGuide"}, {"dxbJITVideos"}}}};

constexpr std::pair<const char*, bool> kQuickItems[] = {
    {"dxbOpen", true},     {"dxbRecord", false},      {"dxbStatics", false},
    {"dxbZoomAll", false}, {"dxbPrintWindow", false}, {"dxbCreateReports", false}};

// With Shift a digit's key gives another character, which one depends on the keyboard.
uint16_t DigitKey(const QKeyEvent& event) {
    constexpr std::pair<int, char> kShifted[] = {{Qt::Key_Exclam, '1'},   {Qt::Key_At, '2'},
                                                 {Qt::Key_QuoteDbl, '2'}, {Qt::Key_Dollar, '4'},
                                                 {Qt::Key_Asterisk, '8'}, {Qt::Key_ParenLeft, '8'}};
    const auto* found = std::ranges::find(kShifted, event.key(), &std::pair<int, char>::first);
    return ShiftOf(event) == Qt::ShiftModifier && found != std::end(kShifted) ? found->second
                                                                              : Key::None;
}

} // namespace

struct TQL7FrameWnd::Command {
    const char *name, *caption, *picture, *key, *hint;
    std::function<void(TQL7FrameWnd&)> run;
    EnumSet<Trait> traits{};
};

std::span<const TQL7FrameWnd::Command> TQL7FrameWnd::Commands() {
    using Window = TQL7FrameWnd;
    const auto parameters = [](int page) {
        return [page](Window& window) { window.ShowParameters(page); };
    };
    const auto onPanel = [](void (TMapPanel6::*command)()) {
        return [command](Window& window) { (window.MapPanel1->*command)(); };
    };
    const auto plain = [](void (*command)()) { return [command](Window&) { command(); }; };
    // clang-format off
    static const Command commands[] = {
        {"dxbOpen", "&Open File", "open", "Ctrl+O", "Simulate another network", &Window::OpenBtnClick, {WithoutNetwork, RunsOn}},
        {"dxbClose", "Close", "close", "", "Close the simulation", &Window::close, {WithoutNetwork, RunsOn}},

        {"dxbHand", "Drag Map", "drag-map", "", "Move the map with the mouse; a right click does the same",
         &Window::DragMapClick, Check},
        {"dxbZoomIn", "Zoom In", "zoom-in", "PgDown", "Show less of the map, larger", onPanel(&TMapPanel6::ZoomInClick), RoutedKey},
        {"dxbZoomOut", "Zoom Out", "zoom-out", "PgUp", "Show more of the map, smaller", onPanel(&TMapPanel6::ZoomOutClick), RoutedKey},
        {"dxbZoomAll", "Zoom All", "zoom-all", "Home", "Show the whole network", onPanel(&TMapPanel6::ZoomAll), RoutedKey},
        {"dxbZoomWin", "Zoom Window", "zoom-window", "W", "Draw a frame around what the map should show",
         [](Window& window) { window.MapPanel1->SetLineStat(lsZoomBox1); }, {Check, RoutedKey}},
        {"dxbZoomScale", "Zoom Scale", "zoom-scale", "S", "Set the scale as a length per inch",
         &Window::ZoomScaleClick, {RunsOn, RoutedKey}},
        {"dxbIntSel", "Select Intersection", "select-intersection", "F8", "Go to an intersection by its name or number",
         &Window::SelectIntersectionClick, RunsOn},

        {"dxbRecord", "Record", "record", "Ctrl+E", "Simulate all intervals as fast as possible, and count their statistics",
         &Window::RecordBtnClick},
        {"dxbSimPlay", "SimPlay", "simulation", "F5", "Simulate on from here at the speed of playback", &Window::SyncPlayClick},
        {"dxbRuns", "Multiple Runs", "multiple-runs", "Ctrl+M", "Record several runs, each with other random numbers",
         &Window::RecordMultiClick},
        {"dxbErase", "Erase History", "delete", "Ctrl+D", "Drop what has been recorded", &Window::EraseBtnClick},
        {"dxbRecord3d", "Record 3D File", "view-3d", "", "While recording, also write the file for the 3D viewer",
         &Window::Record3dClick, {Check, WithoutNetwork}},
        {"dxbSSAM", "SSAM Export", "export", "", "While recording, also write the vehicles' trajectories",
         &Window::SSAMExportClick, Check},

        {"dxbOrvik", "Open Orvik", "view-3d", "", "Play the recording in three dimensions", &Window::DazUzorClick, WithoutNetwork},
        {"dxbVideoSettings", "Video Settings", "video-settings", "", "Choose the file and the frame rate for Record Video",
         &Window::VideoSettingsClick, WithoutNetwork},
        {"dxbRecordVideo", "Record Video", "record-video", "", "Record Video", &Window::RecordVideoClick, {Check, WithoutNetwork}},
        {"dxbStopRecording", "Sto&p Recording", "stop", "F2", "Finish the video",
         &Window::StopRecordingClick, {WithoutNetwork, RoutedKey}},
        {"mVideoRecorderButton", "Video Recorder", "videos", "", "Turn the recording into a video, frame by frame",
         &Window::mVideoRecorderButtonClick},
        {"dxbCID", "&CID", "central-system", "", "Let real controllers run signals",
         [](Window& window) { window.scheduler.StopScheduler(); TCIOptions(&window, window.scheduler).Show(); }},

        {"dxbContinuous", "Continuous", "continuous", "", "At the end of the recording, play it again from its start",
         &Window::ContinuousPlay1Click, {Check, WithoutNetwork}},
        {"dxbErrorCheck", "Coding Error Check", "error-check", "", "Search the network for what makes a simulation fail",
         &Window::CheckForErrors},
        {"dxbStatics", "&Static Graphics", "link-results", "", "Colour the lanes by what was measured on them",
         &Window::StaticGraphicsClick, RunsOn},
        {"dxbMapSettings", "&Map Settings", "map-settings", "", "What the map shows, and in which colours",
         &Window::MapSettingsClick, RunsOn},

        {"dxbIntervals", "&Intervals && Volumes", "intervals", "Ctrl+T", "How long a run takes, and how its volumes are adjusted",
         parameters(TParamWnd::Intervals)},
        {"dxbDrivers", "&Drivers", "drivers", "", "How the ten types of drivers behave", parameters(TParamWnd::Drivers)},
        {"dxbVehicles", "&Vehicles", "vehicles", "", "The ten types of vehicles", parameters(TParamWnd::Vehicles)},
        {"dxbDataOptions", "KTDF Options", "read-volumes", "", "Take volumes and timings out of data files",
         parameters(TParamWnd::DataSht)},

        {"dxbCreateReports", "Create Reports", "create-report", "Ctrl+R", "Report what was measured", &Window::CreateReports},
        {"dxbPrintWindow", "Print Window", "print-window", "Ctrl+P", "Print what the map shows", &Window::PrintMapWindow},

        {"dxbHelp", "Help", "help", "", "Open the help page", plain(OpenHelpPage), {WithoutNetwork, RunsOn}},
        {"dxbUserGuide", "&User Guide", "user-guide", "F1", "Open the user guide", plain(OpenUserGuide), {WithoutNetwork, RunsOn}},
        {"dxbJITVideos", "JIT Videos", "videos", "", "Short training videos", plain(OpenTrainingVideos), {WithoutNetwork, RunsOn}}};
    // clang-format on
    return commands;
}

void TQL7FrameWnd::BuildCommands() {
    for (const Command& command : Commands()) {
        RibbonItem* item = items[command.name] =
            new RibbonItem(command.name, command.caption, command.picture, this);
        item->setCheckable(command.traits.Has(Check));
        command.traits.Has(RoutedKey) ? item->SetKeyName(command.key)
                                      : item->setShortcut(QKeySequence(command.key));
        item->SetHint(command.hint);
        addAction(item);
        connect(item, &QAction::triggered, this, [this, &command] {
            Guarded([&] {
                std::optional<Hold> hold;
                if (!command.traits.Has(RunsOn)) hold.emplace(*this);
                command.run(*this);
            });
            UpdateCommands(); // a click has toggled the button; what it shows is the state
        });
    }
}

void TQL7FrameWnd::BuildRibbon() {
    Ribbon* ribbon = dxRibbonMain = new Ribbon(RibbonScheme::Blue(), this);
    ribbon->SetFileButton("File", [this] { QuillonRibbonBackstageView->Open(); });
    RibbonPage* page = nullptr;
    for (const Group& info : kGroups) {
        if (!page || page->Caption() != info.tab) page = ribbon->AddTab(info.tab);
        RibbonGroup* group = page->AddGroup(info.caption);
        for (const Entry& entry : info.entries) {
            if (entry.item)
                group->Add(Item(entry.item), entry.look);
            else
                group->AddWidget(dxPlaybackTab, true);
        }
    }
    for (const auto& [name, shown] : kQuickItems) ribbon->QuickBar().Add(Item(name), shown);
    ribbon->SetLayout(QString::fromStdString(Settings().ReadString(kRibbonSection, "Layout")));
    connect(ribbon, &Ribbon::LayoutChanged, this, [ribbon] {
        Settings().WriteString(kRibbonSection, "Layout", ribbon->Layout().toStdString());
    });
}

void TQL7FrameWnd::BuildBackstage() {
    Backstage* backstage = QuillonRibbonBackstageView = new Backstage(dxRibbonMain->Scheme(), this);
    auto* open = new RecentFilesPage(FRecentDocumentsController, dxRibbonMain->Scheme());
    connect(open, &RecentFilesPage::FileChosen, this, [this, backstage](const QString& file) {
        backstage->hide();
        Guarded([&] { OpenNetworkFile(file.toStdString(), Update::Rebuild); });
    });
    connect(open, &RecentFilesPage::BrowseFrom, this, [this, backstage](const QString& folder) {
        backstage->hide();
        Guarded([&] { folder.isEmpty() ? OpenBtnClick() : BrowseFrom(folder.toStdString()); });
    });
    backstage->AddPage("Open", open);
    for (const char* name : {"dxbCreateReports", "dxbPrintWindow"})
        backstage->AddCommand(Item(name));
    backstage->AddSeparator();
    backstage->AddCommand(Item("dxbClose"));
    FillRecentFiles();
}

void TQL7FrameWnd::UpdateCommands() {
    for (const Command& command : Commands())
        Item(command.name)
            ->setEnabled(scheduler.mFileIsReady || command.traits.Has(WithoutNetwork));
    dxPlaybackTab->setEnabled(scheduler.mFileIsReady);
    const eLineStat mouse = MapPanel1->LineStat();
    Item("dxbHand")->SetDown(mouse == lsPan || mouse == lsPanDrag);
    Item("dxbZoomWin")->SetDown(mouse == lsZoomBox1 || mouse == lsZoomBox2);
    Item("dxbContinuous")->SetDown(mContinuousPlay);
    Item("dxbRecord3d")->SetDown(scheduler.mToRecord3d);
    Item("dxbSSAM")->SetDown(scheduler.mWriteVehTrajectoryFile);
    ShowVideoButton();
}

void TQL7FrameWnd::ShowParameters(int page) {
    TParamWnd(this, scheduler).Show(static_cast<TParamWnd::Page>(page));
}

// ---- keys: the window sees them before its controls ----

void TQL7FrameWnd::Steer(const std::function<void()>& control) {
    if (!scheduler.mFileIsReady || holds > 0) return;
    const Hold hold(*this);
    Guarded(control);
}

bool TQL7FrameWnd::eventFilter(QObject* watched, QEvent* event) {
    if (watched == mapArea && event->type() == QEvent::Resize) FormResize();
    if (event->type() != QEvent::KeyPress || watched != (focusWidget() ? focusWidget() : this) ||
        QApplication::activePopupWidget() || QuillonRibbonBackstageView->isVisible())
        return QWidget::eventFilter(watched, event);

    const auto& key = static_cast<const QKeyEvent&>(*event);
    const QByteArray text = key.text().toLatin1();
    bool used = false;
    Guarded([&] {
        used = FormKeyDown(DigitKey(key) ? DigitKey(key) : KeyCodeOf(key), ShiftOf(key)) ||
               (!text.isEmpty() && FormKeyPress(text[0]));
    });
    return used;
}

bool TQL7FrameWnd::FormKeyDown(uint16_t key, Shift shift) {
    if (key == Key::None || !scheduler.mFileIsReady) return false;
    MapPanel1->CheckKeyDown(key, shift);
    switch (key) {
    case Key::None: break;
    case Key::Escape: MapPanel1->SetLineStat(lsReady); break;
    case Key::F2: Item("dxbStopRecording")->trigger(); [[fallthrough]];
    case '0': Steer([this] { scheduler.StopScheduler(); }); break;
    case '1':
    case '2':
    case '4':
    case '8': {
        const int doublings = std::countr_zero(static_cast<unsigned>(key - '0'));
        if (shift == Qt::NoModifier)
            Steer([=, this] { SetPlaySpeed(PlaybackBar::kRealTime + doublings); });
        if (shift == Qt::ShiftModifier)
            Steer([=, this] { SetPlaySpeed(PlaybackBar::kRealTimeBackwards - doublings); });
        break;
    }
    case 'C':
        if (shift == Qt::ControlModifier) MapPanel1->SetLineStat(lsGunshot);
        break;
    case 'S':
        if (shift == Qt::NoModifier) Item("dxbZoomScale")->trigger();
        break;
    case 'W': Item("dxbZoomWin")->trigger(); break;
    case Key::F6: Steer([this] { CutRecording(); }); break;
    default: return false;
    }
    return true;
}

bool TQL7FrameWnd::FormKeyPress(char character) {
    switch (character) {
    case '+':
    case '=': Steer([this] { FrameAdvClick(); }); break;
    case '-':
    case '_': Steer([this] { FrameBackClick(); }); break;
    case ',':
    case '<': Steer([this] { RewindClick(); }); break;
    case '.':
    case '>': Steer([this] { FFClick(); }); break;
    case '`': Steer([this] { scheduler.StopScheduler(); }); break;
    default: return false;
    }
    return true;
}

} // namespace quillon

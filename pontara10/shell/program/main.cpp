#include "CommonExceptionsUnit.h"
#include "CommonMetricLogging.h"
#include "Folders.h"
#include "HcmEngines.h"
#include "PonMainFrm.h"
#include "PonSplashFrm.h"
#include "ProgramWindows.h"
#include "SimMainFrm.h"
#include "StartUp.h"
#include "SuiteApplication.h"
#include <QMessageBox>

namespace {

// A program without its engines would fail in the middle of somebody's analysis.
bool EnginesArePresent() {
    try {
        ProgramHcmEngines();
        return true;
    } catch (const EFileOpenError& error) {
        QMessageBox::critical(nullptr, QApplication::applicationName(),
                              QString::fromStdString(error.Message));
        return false;
    }
}

const ProgramIdentity kSimulation{.name = "Quillon", .title = "Quillon 10", .icon = "simulation"};

int RunSimulation(const std::string& file) {
    const auto opened = std::chrono::steady_clock::now();
    auto* splash = new TfrmSplash; // ends itself
    splash->ShowProgressBar(false);
    splash->SetImage(TfrmSplash::imgQuillon);
    splash->show();
    splash->repaint();

    quillon::TQL7FrameWnd window;
    ProgramWindows windows(&window);
    windows.onQuit = [&window] { window.close(); };
    // There is nothing to ask: recordings and videos are finished when the window closes.
    windows.SaveWorkBy([] { return true; });
    Guarded([&] { window.Start(file); });
    splash->raise();
    splash->DoRequestFree();
    const int result = QApplication::exec();
    LogTimeOpen("QuillonOpenFor", opened);
    return result;
}

} // namespace

int main(int argc, char** argv) {
    const bool simulation =
        ReadCommandLine(std::vector<std::string>(argv + 1, argv + argc)).simulation;
    // takes its own words away
    SuiteApplication application(argc, argv, simulation ? kSimulation : ProgramIdentity{});
    StartValues start = ReadCommandLine(std::vector<std::string>(argv + 1, argv + argc));
    if (start.usageLogging && LogCacheIsFull(SuiteDataFolder() / "LogCache"))
        start.usageLogging = false;
    SetUsageLogging(start.usageLogging);
    if (start.usageLogging) Guarded(StartHelperProgram);
    if (simulation) return RunSimulation(start.fileName);
    if (!EnginesArePresent()) return 1;

    auto* splash = new TfrmSplash; // ends itself
    splash->show();
    splash->repaint();

    TfrmPontaraMain window;
    ProgramWindows windows(&window);
    windows.onSaveAs = [&window] { window.Item("dxbSaveAs")->trigger(); };
    windows.onQuit = [&window] { window.close(); };
    windows.KeepWorkBy([&window] {
        Guarded([&window] { window.DoFrameSaveData(); });
        window.FLoadedNetwork->Autosave();
    });
    Guarded([&] {
        window.Start(start.fileName,
                     [splash](const TProgressInfo& info) { splash->UpdateProgressBar(info); });
    });
    splash->raise();
    splash->DoRequestFree();
    return QApplication::exec();
}

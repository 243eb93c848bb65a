#include "CommonExceptionsUnit.h"
#include "CommonMetricLogging.h"
#include "EditorWindows.h"
#include "Folders.h"
#include "HcmEngines.h"
#include "PonMainFrm.h"
#include "PonMapFrm.h"
#include "PonSplashFrm.h"
#include "PonTimeSpaceDiagramFrm.h"
#include "ProgramWindows.h"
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
        QMessageBox::critical(nullptr, QApplication::applicationName(), QString::fromStdString(error.Message));
        return false;
    }
}

} // namespace

int main(int argc, char** argv) {
    SuiteApplication application(argc, argv, ProgramIdentity{});
    StartValues start = ReadCommandLine(std::vector<std::string>(argv + 1, argv + argc));
    if (start.usageLogging && LogCacheIsFull(SuiteDataFolder() / "LogCache")) start.usageLogging = false;
    SetUsageLogging(start.usageLogging);
    if (start.usageLogging) Guarded(StartHelperProgram);
    if (start.simulation) {
        WindowPrompts().Message({"The traffic simulation is not part of this version.", mtInformation, mbOK, "Quillon 10"});
        return 1;
    }
    if (!EnginesArePresent()) return 1;

    auto* splash = new TfrmSplash; // ends itself
    splash->show();
    splash->repaint();

    RegisterChildWindow<TMapWnd>(cwMap);
    RegisterEditorWindows();
    RegisterChildWindow<TTimeSpaceWnd>(cwTimeSpace);
    TfrmPontaraMain window;
    ProgramWindows windows(&window);
    windows.onSaveAs = [&window] { window.Item("dxbSaveAs")->trigger(); };
    windows.onQuit = [&window] { window.close(); };
    windows.onExit = [&window] {
        window.FLoadedNetwork->Autosave(); // offered again at the next start
        QApplication::exit(1);
    };
    Guarded([&] { window.Start(start.fileName, [splash](const TProgressInfo& info) { splash->UpdateProgressBar(info); }); });
    splash->raise();
    splash->DoRequestFree();
    return QApplication::exec();
}

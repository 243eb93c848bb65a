#include "OstrelApp.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "MainFrame.h"
#include "Processes.h"
#include "ProgramWindows.h"

namespace ostrel {
namespace {

constexpr const char* kSplash = "OstrelSplashMain";
constexpr int kSplashMilliseconds = 5000;

bool OpenUserGuide() {
    std::error_code ignored;
    for (const std::filesystem::path& folder : {ProgramFolder(), ProgramFolder() / ".."})
        if (const auto guide = folder / "Ostrel 10 User Guide.pdf"; exists(guide, ignored))
            return OpenWithSystem(guide.string());
    return false;
}

void CloseSplash() {
    if (const auto splash = FindWindowByTitle(kSplash)) CloseWindow(*splash);
}

} // namespace

COstrelApp::COstrelApp(int& argc, char** argv)
    : SuiteApplication(argc, argv,
                       {.name = "Ostrel",
                        .title = "Ostrel 10",
                        .settingsFile = "ostrel10.ini",
                        .icon = "ostrel",
                        .decimals = DecimalSign::OfTheRegion}) {}

int COstrelApp::Run() {
    StartProgram(ProgramFolder() / "OstrelSplash");
    QTimer::singleShot(kSplashMilliseconds, this, CloseSplash);
    // where the main program looks
    Settings().WriteString("Ostrel10", "ProgPath", applicationFilePath().toStdString());

    CMainFrame frame;
    ProgramWindows windows(&frame);
    windows.onSaveAs = [&frame] { frame.Command("OnFileSaveAs")->trigger(); };
    windows.onQuit = [&frame] { frame.close(); };
    windows.KeepWorkBy([&frame] { frame.KeepWork(); });
    frame.show();
    processEvents();
    if (const auto splash = FindWindowByTitle(kSplash)) RaiseWindow(*splash);
    Guarded([&frame] {
        const std::filesystem::path file = FirstFileArgument(arguments());
        file.empty() ? frame.Files().OfferRecovery() : frame.Files().Open(file);
    });
    const int result = exec();
    CloseSplash();
    return result;
}

void COstrelApp::OnUserGuide() {
    if (!OpenUserGuide())
        Prompts().Message({.text = "Could not find Ostrel manual.", .type = mtWarning});
}

void COstrelApp::OnUserGuideKey() {
    OpenUserGuide();
}

} // namespace ostrel

#include "CommonExceptionsUnit.h"
#include "MainFrm.h"
#include "Profile.h"
#include "ProgramWindows.h"
#include "SuiteApplication.h"

int main(int argc, char** argv) {
    const SuiteApplication application(argc, argv, {"Orvik", "Orvik10", orvik::kSettingsFile, "orvik"});
    orvik::MainFrame frame;
    ProgramWindows windows(&frame);
    windows.onQuit = windows.onExit = [&frame] { frame.close(); };
    Guarded([&] { frame.Start(FirstFileArgument(QApplication::arguments())); });
    return QApplication::exec();
}

#include "ProgramWindows.h"
#include "SuiteApplication.h"
#include "VantorWindow.h"

int main(int argc, char** argv) {
    SuiteApplication application(argc, argv,
                                 {.name = "Vantor",
                                  .title = "Vantor",
                                  .settingsFile = "vantor.ini",
                                  .icon = "central-system"});
    vantor::VantorWindow window;
    ProgramWindows windows(&window);
    windows.SaveWorkBy([&window] { return window.MayExit(); });
    window.ioPage->Load();
    window.exec();
}

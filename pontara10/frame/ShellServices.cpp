#include "ShellServices.h"
#include "PonMainWindow.h"

IShellServices& IMainWindow::Services() {
    static IShellServices none;
    return none;
}

#include "SplashMain.h"
#include "SuiteApplication.h"

int main(int argc, char** argv) {
    SuiteApplication application(
        argc, argv,
        {.name = "Ostrel", .title = "Ostrel 10", .settingsFile = "ostrel10.ini", .icon = "ostrel"});
    ostrel::TfrmSplashMain splash;
    splash.onFadedOut = [] { QApplication::exit(); };
    splash.show();
    return QApplication::exec();
}

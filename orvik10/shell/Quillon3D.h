#pragma once
#include "MainFrm.h"
#include "ProgramWindows.h"
#include "SuiteApplication.h"

namespace orvik {

// The viewer as a program: one main frame with its document and view.
class Quillon3DApp : public SuiteApplication {
public:
    Quillon3DApp(int& argc, char** argv);

    void InitInstance(); // opens the file that the command line names; switches mean nothing

    // Their addresses are settings of the suite.
    static void OnHelpPage();
    static void OnUserGuidePage();
    static void OnTrainingVideos();

private:
    MainFrame frame;
    ProgramWindows windows{&frame};
};

} // namespace orvik

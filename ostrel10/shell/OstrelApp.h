#pragma once
#include "SuiteApplication.h"

namespace ostrel {

// The warrant program from its start to its end.
class COstrelApp : public SuiteApplication {
public:
    COstrelApp(int& argc, char** argv);
    int Run(); // opens the study that the command line names, if any

    static void OnUserGuide();
    static void OnUserGuideKey(); // keeps quiet when there is none
};

} // namespace ostrel

#include "Quillon3D.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "Processes.h"
#include "Profile.h"
#include "ProgramInfo.h"
#include "ViewerFiles.h"

namespace orvik {

static void ShowWebPage(const char* section, const std::string& ending = "") {
    const std::string address = Settings().ReadString(section, "Address");
    if (address.empty()) return Tell(AddressNotSet(section, kSettingsFile));
    OpenWithSystem(address + ending);
}

Quillon3DApp::Quillon3DApp(int& argc, char** argv)
    : SuiteApplication(argc, argv,
                       {"Orvik", "Orvik10", kSettingsFile, "orvik", DecimalSign::OfTheRegion}) {
    windows.onQuit = [this] { frame.close(); };
    windows.SaveWorkBy([this] { return frame.SaveModified(); });
}

void Quillon3DApp::InitInstance() {
    Guarded([this] { frame.Start(FirstFileArgument(arguments())); });
}

void Quillon3DApp::OnHelpPage() {
    ShowWebPage("Help");
}

void Quillon3DApp::OnUserGuidePage() {
    ShowWebPage("UserGuide", "/orvik1002userguide.html/");
}

void Quillon3DApp::OnTrainingVideos() {
    ShowWebPage("Videos");
}

} // namespace orvik

#include "HelpPages.h"
#include "Folders.h"
#include "Processes.h"
#include "ProgramInfo.h"
#include "Prompts.h"

static void ShowWebPage(const std::string& section, const std::string& address) {
    if (!OpenWithSystem(address)) Prompts().Message({AddressNotSet(section, "pontara10.ini")});
}

void OpenHelpPage() {
    ShowWebPage("Help", Settings().ReadString("Help", "Address"));
}

void OpenTrainingVideos() {
    ShowWebPage("Videos", Settings().ReadString("Videos", "Address"));
}

void OpenUserGuide() {
    const std::string address = GetUserGuideUrl();
    if (!address.empty() && OpenWithSystem(address)) return;
    if (!OpenWithSystem((ProgramFolder() / "Pontara 10 User Guide.pdf").string()))
        ShowWebPage("UserGuide", address);
}

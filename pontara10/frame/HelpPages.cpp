#include "HelpPages.h"
#include "Folders.h"
#include "Processes.h"
#include "ProgramInfo.h"
#include "Prompts.h"

static void ShowWebPage(const std::string& what, const std::string& address) {
    if (!OpenWithSystem(address))
        Prompts().Message({"The address of the " + what + " has not been set on this computer."});
}

void OpenHelpPage() {
    ShowWebPage("help page", Settings().ReadString("Help", "Address"));
}

void OpenTrainingVideos() {
    ShowWebPage("training videos", Settings().ReadString("Videos", "Address"));
}

void OpenUserGuide() {
    const std::string address = GetUserGuideUrl();
    if (!address.empty() && OpenWithSystem(address)) return;
    if (!OpenWithSystem((ProgramFolder() / "Pontara 10 User Guide.pdf").string()))
        ShowWebPage("user guide", address);
}

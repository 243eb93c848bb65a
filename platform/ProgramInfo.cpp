#include "ProgramInfo.h"
#include "Folders.h"
#include "NumberTexts.h"

std::string GetUserGuideUrl() {
    const std::string address = Settings().ReadString("UserGuide", "Address");
    if (address.empty()) return "";
    return address + "/pontara" + IntToStrZeroPad(kMajorVersion, 2) +
           IntToStrZeroPad(kMinorVersion, 2) + "userguide.html";
}

std::string AddressNotSet(const std::string& section, const std::string& settingsFile) {
    return "The address of this page has not been set on this computer. Enter it as \"Address\" in "
           "the section [" +
           section + "] of " + settingsFile + " in your configuration folder.";
}

#include "ProgramInfo.h"
#include "Folders.h"
#include "NumberTexts.h"

std::string GetUserGuideUrl() {
    const std::string address = Settings().ReadString("UserGuide", "Address");
    if (address.empty()) return "";
    return address + "/pontara" + IntToStrZeroPad(kMajorVersion, 2) +
           IntToStrZeroPad(kMinorVersion, 2) + "userguide.html";
}

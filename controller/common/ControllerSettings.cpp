#include "ControllerSettings.h"
#include <algorithm>
#include <cstdlib>

IniFile ControllerSettings() {
    const char* configuration = std::getenv("XDG_CONFIG_HOME");
    const char* home = std::getenv("HOME");
    std::filesystem::path folder;
    if (configuration && *configuration == '/')
        folder = configuration;
    else if (home)
        folder = std::filesystem::path(home) / ".config";
    else
        return {};
    return IniFile(folder / "Kestrova" / "controllers.ini");
}

BuiltInCommunities BuiltInCommunities::Read() {
    const IniFile settings = ControllerSettings();
    return {.admin = settings.ReadString("Communities", "Admin", "centralkeeper"),
            .user = settings.ReadString("Communities", "User", "public"),
            .master = settings.ReadString("Communities", "Master", "public")};
}

BuiltInPanelCodes BuiltInPanelCodes::Read() {
    const IniFile settings = ControllerSettings();
    const auto code = [&](const char* key, const char* builtIn) {
        return uint16_t(
            std::clamp(std::strtol(settings.ReadString("Panel", key, builtIn).c_str(), nullptr, 10),
                       0L, 9999L));
    };
    return {code("RemovalCode", "6483"), {code("User1Code", "0"), code("User2Code", "0")}};
}

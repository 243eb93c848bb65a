#include "ControllerSettings.h"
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

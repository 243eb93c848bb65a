#pragma once
#include "IniFile.h"
#include <string>

// "controllers.ini" in the suite's configuration folder.
IniFile ControllerSettings();

// The community names that the firmware brings along: section "Communities", keys "Admin", "User" and "Master".
struct BuiltInCommunities {
    std::string admin, user; // of a database set to its defaults
    std::string master;      // in the requests of a system master

    static BuiltInCommunities Read();
};

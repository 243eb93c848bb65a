#pragma once
#include "IniFile.h"
#include <string>

// "controllers.ini" in the suite's configuration folder.
IniFile ControllerSettings();

// The community names that the firmware brings along: section "Communities", keys "Admin", "User"
// and "Master".
struct BuiltInCommunities {
    std::string admin, user; // of a database set to its defaults
    std::string master;      // in the requests of a system master

    static BuiltInCommunities Read();
};

// The codes of the front panel, 0-9999: section "Panel", keys "RemovalCode", "User1Code" and
// "User2Code".
struct BuiltInPanelCodes {
    uint16_t removalCode;  // confirms the removal of the software
    uint16_t userCodes[2]; // of the two users that the agency presets set up; 0: none

    static BuiltInPanelCodes Read();
};

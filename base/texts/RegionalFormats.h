#pragma once
#include <string>

// How the user's region writes dates and times. Numbers are written with "." and "," everywhere and
// are not part of it. The programs fill it once at start-up and ignore later changes of the
// system's settings.
struct RegionalFormats {
    // d, dd, M, MM, MMM, yy, yyyy; anything else stands for itself
    std::string shortDate = "MM/dd/yyyy";
    std::string timeSeparator = ":";
    std::string amText = "am", pmText = "pm";
    bool metric = false;
};

const RegionalFormats& Regional();
// years get four digits, missing designators become "am" and "pm"
void SetRegional(RegionalFormats formats);

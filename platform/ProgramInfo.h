#pragma once
#include <string>

constexpr int kMajorVersion = 10, kMinorVersion = 2;
constexpr const char* kProgramBuild = "10.2.0.42";

// The page of the user guide for this version; empty until the setting "Address" of the section
// "UserGuide" says where the guide stands.
std::string GetUserGuideUrl();

// For a page whose address no setting gives: where to enter it.
std::string AddressNotSet(const std::string& section, const std::string& settingsFile);

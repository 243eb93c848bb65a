#pragma once
#include <string>

// What the viewer remembers for its user. A text has 127 characters at most: a longer one is not
// written, and reads as empty.
namespace orvik {

constexpr char kSettingsFile[] = "orvik10.ini";

std::string ReadProfileText(const std::string& name);
bool WriteProfileText(const std::string& name, const std::string& text);
int ReadProfileNumber(const std::string& name); // 0 when there is none
void WriteProfileNumber(const std::string& name, int number);
bool ReadProfileYesNo(const std::string& name);
void WriteProfileYesNo(const std::string& name, bool yes);

void RememberLastFile(const std::string& path);

} // namespace orvik

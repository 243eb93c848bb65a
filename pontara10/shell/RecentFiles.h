#pragma once
#include "IniFile.h"
#include <string>
#include <vector>

// The six network files that were last opened or saved, the latest first.
constexpr int kRecentFiles = 6;
std::vector<std::string> ReadRecentFiles(const IniFile& settings);
void PutOnTopOfRecentFiles(IniFile& settings, const std::string& file);

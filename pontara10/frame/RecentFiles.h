#pragma once
#include "IniFile.h"
#include <string>
#include <vector>

// The six network files that were last opened or saved, the latest first. Each main window has its
// own section of the settings.
constexpr int kRecentFiles = 6;
constexpr const char* kEditorsFiles = "Files60";
std::vector<std::string> ReadRecentFiles(IniFile& settings, const char* section = kEditorsFiles);
void PutOnTopOfRecentFiles(IniFile& settings, const std::string& file,
                           const char* section = kEditorsFiles);

// For a window's title: of a longer path only so many characters stay, the first nine and the last
// ones.
std::string ShortenedPath(const std::string& file, int limit);

#pragma once
#include "IniFile.h"
#include <string>
#include <vector>

// The files that a program last opened or saved, the latest first. They live in its settings alone,
// as the values prefix + "1" to prefix + length of one section, so that two running copies of the
// program share them. Paths are UTF-8; two that differ in case only are the same entry.
class RecentFileList {
public:
    RecentFileList(IniFile& settings, std::string section, std::string prefix, int length)
        : settings(settings), section(std::move(section)), prefix(std::move(prefix)),
          length(length) {}

    std::vector<std::string> Files() const; // without the free entries
    void PutOnTop(const std::string& file);
    void Remove(const std::string& file);

private:
    std::vector<std::string> Without(const std::string& file) const;
    void Write(std::vector<std::string> files);

    IniFile& settings;
    std::string section, prefix;
    int length;
};

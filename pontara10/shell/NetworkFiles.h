#pragma once
#include "PonNetworkUnit.h"
#include "Prompts.h"
#include <filesystem>

// The kinds of file in the editor's dialogs, and names that follow from a network's name.

std::vector<FileFilter> OpenFilters();
constexpr int kOpenNetwork = 0, kOpenCombined = 1; // first choices among them

struct SaveType {
    const char* description;
    const char* extension;
    TCNetwork::FileFormat format;
};
std::span<const SaveType> SaveTypes();
constexpr int kSaveNetwork = 0, kSaveCombined = 5;
std::vector<FileFilter> SaveFilters();

// "pon", without regard to case
bool HasExtension(const std::filesystem::path& file, const char* extension);
// With the extension of the kind of file that was chosen; a name like "Main St. 5" has none yet.
std::filesystem::path WithExtension(std::filesystem::path file, const char* extension);
// The first free name "net-P01.pon" for a part of a network.
std::filesystem::path PartFileName(const std::filesystem::path& network);

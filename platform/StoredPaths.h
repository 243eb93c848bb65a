#pragma once
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

class IniFile;

// How settings name other files: in the code page, or in UTF-8 where that lacks a letter.
//
// What lies in the settings' folder, below it or beside it is told by the way from there, as
// "/jobs/Elm/./Counts/May.csv" or "/jobs/Elm/Model/./../Counts/May.csv". So a project that has been
// copied, renamed or mailed goes on with its own files. Where the way leads to none, the path
// counts as a whole.

// For settings in `folder`. A file that was not found keeps the way that it had.
std::string StoredPath(const std::filesystem::path& file, const std::filesystem::path& folder);

// For one that isn't found, and for texts that are in UTF-8 anyway
std::filesystem::path PathAsWritten(std::string_view stored);

// The file that a stored path means, in any case and with either slash; last, one to which its end
// leads from `folder`. Empty when none of these exists.
std::filesystem::path ResolveStoredPath(std::string_view stored,
                                        const std::filesystem::path& folder);

// The same for a file that may be yet to be written, or a pattern of names ("V*.CSV"). As long as
// the folder is there in which it was chosen, it is not looked for by its end.
std::filesystem::path PlaceOfStored(std::string_view stored, const std::filesystem::path& folder);

// After these sections have come from the folder `former`, so that their paths mean the same files.
// A key that holds one has "File" in its name, or is "VolDir".
void RetellPaths(IniFile& settings, const std::vector<std::string>& sections,
                 const std::filesystem::path& former);

// The files of a folder that a name with one "*" matches, in any case; by name, without hidden
// ones.
std::vector<std::filesystem::path> FilesMatching(const std::filesystem::path& mask);

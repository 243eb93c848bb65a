#pragma once
#include <filesystem>
#include <string_view>

// Where a test finds the repository's files and what the build has made. No test is compiled with
// such a path in it, so that all checkouts share one compiler cache.
std::filesystem::path SourceFolder();
std::filesystem::path BuiltProgramsFolder(); // programs, shared libraries and their data

inline std::filesystem::path SampleFile(std::string_view name) {
    return SourceFolder() / "resources/samples" / name;
}

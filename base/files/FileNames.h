#pragma once
#include <cstdint>
#include <filesystem>

// The name under which the former version of a file is kept: a.pon, a.~on, a.#on; a.po7, a.~o7,
// a.#o7; a.bak, a.ba2.
std::filesystem::path BackupFileName(const std::filesystem::path& file);

uint64_t GetFileSize64(const std::filesystem::path& file); // 0 when there is none

int CountFilesInFolder(const std::filesystem::path& folder); // hidden files count, folders don't

#pragma once
#include <filesystem>
#include <string>

namespace orvik {

bool FileExists(const std::filesystem::path& file); // a file that can be read
void DeleteFileIfExists(const std::filesystem::path& file);
// what follows the ":" of its first line, or the whole line
std::string ReadHeaderValue(const std::filesystem::path& file);

// ".s3d", in any letter case
bool HasExtension(const std::filesystem::path& file, std::string_view extension);
std::filesystem::path WithExtension(std::filesystem::path file, std::string_view extension);

// a message box; the text is UTF-8, as paths are
void Tell(const std::string& text, const std::string& caption = "");

} // namespace orvik

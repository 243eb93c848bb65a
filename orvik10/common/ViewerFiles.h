#pragma once
#include <filesystem>
#include <string>

namespace orvik {

bool FileExists(const std::filesystem::path& file); // a file that can be read
void DeleteFileIfExists(const std::filesystem::path& file);
std::string ReadHeaderValue(
    const std::filesystem::path& file); // what follows the ":" of its first line, or the whole line

bool HasExtension(const std::filesystem::path& file,
                  std::string_view extension); // ".s3d", in any letter case
std::filesystem::path WithExtension(std::filesystem::path file, std::string_view extension);

void Tell(const std::string& text,
          const std::string& caption = ""); // a message box; the text is UTF-8, as paths are

} // namespace orvik

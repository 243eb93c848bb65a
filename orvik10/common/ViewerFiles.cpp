#include "ViewerFiles.h"
#include "CodePageText.h"
#include "Prompts.h"
#include <fstream>

namespace orvik {

bool FileExists(const std::filesystem::path& file) {
    std::error_code ignored;
    return is_regular_file(file, ignored) && std::ifstream(file).is_open();
}

void DeleteFileIfExists(const std::filesystem::path& file) {
    std::error_code ignored;
    if (FileExists(file)) remove(file, ignored);
}

std::string ReadHeaderValue(const std::filesystem::path& file) {
    std::string line;
    if (FileExists(file)) std::getline(std::ifstream(file), line);
    if (line.ends_with('\r')) line.pop_back();
    return line.substr(line.find(':') + 1);
}

bool HasExtension(const std::filesystem::path& file, std::string_view extension) {
    return SameText(file.extension().string(), extension);
}

std::filesystem::path WithExtension(std::filesystem::path file, std::string_view extension) {
    return file.replace_extension(extension);
}

void Tell(const std::string& text, const std::string& caption) {
    Prompts().Message({FromDisplay(text), mtWarning, mbOK, caption.empty() ? "Orvik10" : caption});
}

} // namespace orvik

#pragma once
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>

// For paths that must be short: requests to a station hold 80 bytes, names of sockets 107, and
// titles of windows shorten them.
inline std::filesystem::path ShortPlace() {
    constexpr std::size_t kShort = 35;
    std::filesystem::path place = std::filesystem::temp_directory_path();
    return place.native().size() < kShort ? place : "/tmp";
}

// A folder of the test's own, gone with it.
class TemporaryFolder {
public:
    explicit TemporaryFolder(
        const std::filesystem::path& place = std::filesystem::temp_directory_path()) {
        std::string pattern = (place / "test.XXXXXX").string();
        path = ::mkdtemp(pattern.data());
    }
    ~TemporaryFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    std::filesystem::path operator/(std::string_view name) const { return path / name; }
    std::filesystem::path path;
};

inline std::string FileContent(const std::filesystem::path& file) {
    std::stringstream text;
    text << std::ifstream(file, std::ios::binary).rdbuf();
    return text.str();
}

inline void PutFile(const std::filesystem::path& file, std::string_view content) {
    std::filesystem::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary)
        .write(content.data(), static_cast<std::streamsize>(content.size()));
}

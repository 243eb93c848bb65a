#pragma once
#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <string_view>

// Replaces a file that its user owns only when everything is on the disk: writes a temporary file
// beside it, checks every write and the close, then renames. Whatever goes wrong leaves the old
// file as it was; Error() says what.
class SafeFileWriter {
public:
    explicit SafeFileWriter(std::filesystem::path target);
    ~SafeFileWriter(); // without a successful Commit nothing remains
    SafeFileWriter(const SafeFileWriter&) = delete;
    SafeFileWriter& operator=(const SafeFileWriter&) = delete;

    bool Write(const void* bytes, std::size_t count);
    bool Write(std::string_view text) { return Write(text.data(), text.size()); }
    bool MoveTo(int64_t position); // there the next bytes go
    // under this name the replaced file lives on
    bool Commit(const std::filesystem::path& formerVersion = {});

    bool Failed() const { return !error.empty(); }
    const std::string& Error() const { return error; }
    const std::filesystem::path& TemporaryPath() const { return temporary; }

private:
    bool Fail(const std::string& step);
    bool KeepFormerVersion(const std::filesystem::path& name);

    std::filesystem::path target, temporary;
    std::string error;
    int file = -1;
};

// On a Windows share a file that somebody has open steps aside while it is replaced. If the writer
// is killed in that moment, this puts it back, as the next writer does.
void PutBackAfterKill(const std::filesystem::path& target);

// Whether a file may be changed, or made where there is none.
bool MayWrite(const std::filesystem::path& file);

// Makes an empty file where nothing has that name. In a folder that is everybody's, such as the
// temporary one, no link that somebody else has put there leads it into another file.
bool MakeNewFile(const std::filesystem::path& file);

// A whole file in one call. The answer is empty on success, else the reason.
std::string ReplaceFile(const std::filesystem::path& target, std::string_view content);
std::string ReadWholeFile(const std::filesystem::path& file); // empty when it can't be read

#include "SafeFileWriter.h"
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <random>
#include <sstream>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {
fs::path TemporaryNameBeside(const fs::path& file) {
    constexpr std::string_view kLetters = "abcdefghijklmnopqrstuvwxyz0123456789";
    std::random_device random;
    std::string name = "." + file.filename().string() + ".";
    for (int i = 0; i < 6; ++i) name += kLetters[random() % kLetters.size()];
    return file.parent_path() / name;
}
} // namespace

SafeFileWriter::SafeFileWriter(fs::path path) : target(std::move(path)) {
    // A link keeps pointing at its file: what it names is replaced, not the link.
    std::error_code ignored;
    if (fs::is_symlink(target, ignored)) {
        const fs::path real = fs::weakly_canonical(target, ignored);
        if (!ignored && !real.empty()) target = real;
    }
    // A file without permission to write is refused, although the folder would let it be replaced.
    if (fs::exists(target, ignored) && ::access(target.c_str(), W_OK) != 0) {
        Fail("open");
        return;
    }
    struct stat old {};
    const bool existed = ::stat(target.c_str(), &old) == 0;
    fs::path name;
    do {
        name = TemporaryNameBeside(target);
        file = ::open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, existed ? 0600 : 0666);
    } while (file < 0 && errno == EEXIST);
    if (file < 0) {
        Fail("create");
        return;
    }
    temporary = name;
    if (existed) ::fchmod(file, old.st_mode & 07777);
}

SafeFileWriter::~SafeFileWriter() {
    if (file >= 0) ::close(file);
    if (!temporary.empty()) ::unlink(temporary.c_str());
}

bool SafeFileWriter::Fail(const std::string& step) {
    if (error.empty()) error = "Can't " + step + " " + target.string() + ": " + std::strerror(errno);
    return false;
}

bool SafeFileWriter::Write(const void* bytes, std::size_t count) {
    if (Failed() || file < 0) return false;
    const char* at = static_cast<const char*>(bytes);
    while (count > 0) {
        const ssize_t written = ::write(file, at, count);
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return Fail("write");
        at += written;
        count -= static_cast<std::size_t>(written);
    }
    return true;
}

// A second name for the old file rather than a new one: at no moment is there no file under its own name.
bool SafeFileWriter::KeepFormerVersion(const fs::path& name) {
    std::error_code problem;
    if (!fs::exists(target, problem)) return true;
    const fs::path kept = temporary.string() + "~";
    fs::create_hard_link(target, kept, problem);
    if (problem) fs::copy_file(target, kept, problem); // a disk without links
    if (!problem) fs::rename(kept, name, problem);
    if (!problem) return true;
    errno = problem.value();
    Fail("keep the former version of");
    fs::remove(kept, problem);
    return false;
}

bool SafeFileWriter::Commit(const fs::path& formerVersion) {
    if (Failed() || file < 0) return false;
    const bool flushed = ::fsync(file) == 0;
    if (!flushed) Fail("write");
    const bool closed = ::close(file) == 0;
    file = -1;
    if (!flushed) return false;
    if (!closed) return Fail("write");
    if (!formerVersion.empty() && !KeepFormerVersion(formerVersion)) return false;
    if (::rename(temporary.c_str(), target.c_str()) != 0) return Fail("replace");
    temporary.clear();
    return true;
}

std::string ReplaceFile(const fs::path& target, std::string_view content) {
    SafeFileWriter writer(target);
    writer.Write(content);
    writer.Commit();
    return writer.Error();
}

std::string ReadWholeFile(const fs::path& file) {
    std::stringstream text;
    text << std::ifstream(file, std::ios::binary).rdbuf();
    return text.str();
}

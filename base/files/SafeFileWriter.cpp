#include "SafeFileWriter.h"
#include "WindowsShare.h"
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <sstream>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace fs = std::filesystem;

namespace {

// Beside a temporary file, what it is about to replace.
fs::path FormerBeside(const fs::path& temporary) {
    return temporary.string() + "~";
}

bool LockUnderName(int file, const fs::path& name, bool onShare) {
    struct stat opened {
    }, named{};
    return LockHandle(file, onShare) && ::fstat(file, &opened) == 0 &&
           ::lstat(name.c_str(), &named) == 0 && opened.st_ino == named.st_ino;
}

// A writer holds its temporary file locked, so one that can be locked was left by a program that
// was killed. If that was while the target stepped aside, the target is put back first.
void RemoveWhenAbandoned(const fs::path& name, const fs::path& target) {
    const bool onShare = IsOnWindowsShare(name);
    const int file =
        ::open(name.c_str(), (onShare ? O_WRONLY : O_RDONLY) | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (file < 0) return;
    const fs::path former = FormerBeside(name);
    const auto isPutBack = [&] { // and has replaced nothing, where the disk can tell
        return ::renameat2(AT_FDCWD, former.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) ==
                   0 ||
               (errno == EINVAL && ::rename(former.c_str(), target.c_str()) == 0);
    };
    if (LockUnderName(file, name, onShare) &&
        (!IsThere(former) || IsThere(target) || isPutBack())) {
        ::unlink(former.c_str());
        ::unlink(name.c_str());
    }
    ::close(file);
}

// As much of a long name as leaves room for what the temporary ones add, cut between two letters.
std::string Beginning(std::string name) {
    constexpr std::size_t kLongestName = 230;
    const auto isInsideLetter = [](char c) { return (c & 0xC0) == 0x80; };
    if (name.size() <= kLongestName) return name;
    std::size_t end = kLongestName;
    while (end > 0 && isInsideLetter(name[end])) --end;
    return name.substr(0, end);
}

// A server keeps what has stepped aside under that name until its last viewer is closed.
bool IsFree(const fs::path& former) {
    ::unlink(former.c_str());
    return !IsThere(former);
}

// Other than fs::copy_file it needs no disk with permissions.
bool CopyFile(const fs::path& from, const fs::path& to) {
    if (!MakeNewFile(to)) return false; // the name may still be another one of `from`
    std::ifstream source(from, std::ios::binary);
    std::ofstream copy(to, std::ios::binary);
    const bool isEmpty = source.peek() == std::ifstream::traits_type::eof();
    std::error_code ignored;
    fs::permissions(to, fs::status(from, ignored).permissions(), ignored);
    return source.is_open() && (isEmpty || copy << source.rdbuf()) && copy.flush();
}

fs::path TemporaryName(const fs::path& target, int number) {
    return target.parent_path() /
           ("." + Beginning(target.filename().string()) + ".saving" + std::to_string(number));
}

int CreateTemporary(const fs::path& target, mode_t mode, fs::path& name) {
    const bool onShare = IsOnWindowsShare(target);
    for (int number = 1;; ++number) {
        name = TemporaryName(target, number);
        RemoveWhenAbandoned(name, target);
        const int file = ::open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
        if (file < 0 && errno == EEXIST) continue;
        if (file < 0) return file;
        errno = 0;
        const bool locked = LockUnderName(file, name, onShare);
        const bool diskHasNoLocks = errno != 0 && !IsHeldByOthers(errno) && errno != ENOENT;
        const bool isOurs = locked || diskHasNoLocks; // else another writer took it for abandoned
        const fs::path former = FormerBeside(name);
        if (isOurs && (!onShare || (IsFree(former) && IsFree(FormerBeside(former))))) return file;
        if (isOurs) ::unlink(name.c_str());
        ::close(file);
    }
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
    if (fs::exists(target, ignored) && !MayWrite(target)) {
        Fail("open");
        return;
    }
    struct stat old {};
    const bool existed = ::stat(target.c_str(), &old) == 0;
    fs::path name;
    file = CreateTemporary(target, existed ? 0600 : 0666, name);
    if (file < 0) {
        Fail("create");
        return;
    }
    temporary = name;
    if (existed) ::fchmod(file, old.st_mode & 07777);
}

SafeFileWriter::~SafeFileWriter() {
    // while the name is still ours; with a file that could not return from aside it waits for the
    // next writer
    if (!temporary.empty() && !IsThere(FormerBeside(temporary))) ::unlink(temporary.c_str());
    if (file >= 0) ::close(file);
}

bool SafeFileWriter::Fail(const std::string& step) {
    if (error.empty())
        error = "Can't " + step + " " + target.string() + ": " + std::strerror(errno);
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

bool SafeFileWriter::MoveTo(int64_t position) {
    return !Failed() && (::lseek(file, position, SEEK_SET) == position || Fail("write"));
}

// A second name for the old file rather than a new one: at no moment is there no file under its own
// name.
bool SafeFileWriter::KeepFormerVersion(const fs::path& name) {
    std::error_code problem;
    if (!fs::exists(target, problem)) return true;
    const fs::path kept = FormerBeside(temporary);
    const bool isKept =
        ::link(target.c_str(), kept.c_str()) == 0 || CopyFile(target, kept); // a disk without links
    const bool done = isKept && PutInPlace(kept, name);
    if (!done) Fail("keep the former version of");
    ::unlink(kept.c_str()); // still there, too, where `name` was the same file already
    return done;
}

bool SafeFileWriter::Commit(const fs::path& formerVersion) {
    if (Failed() || file < 0) return false;
    if (::fsync(file) != 0) return Fail("write");
    // keeps the lock beyond the close, whose result counts
    const int locked = ::fcntl(file, F_DUPFD_CLOEXEC, 0);
    if (::close(std::exchange(file, locked)) != 0) return Fail("write");
    if (!formerVersion.empty() && !KeepFormerVersion(formerVersion)) return false;
    if (!PutInPlace(temporary, target)) return Fail("replace");
    temporary.clear();
    if (file >= 0) ::close(std::exchange(file, -1));
    return true;
}

void PutBackAfterKill(const fs::path& target) {
    constexpr int kMostWriters = 5;
    for (int number = 1; number <= kMostWriters && !IsThere(target); ++number)
        RemoveWhenAbandoned(TemporaryName(target, number), target);
}

bool MayWrite(const fs::path& file) {
    std::error_code ignored;
    if (fs::exists(file, ignored)) return ::access(file.c_str(), W_OK) == 0;
    return ::access(fs::absolute(file, ignored).parent_path().c_str(), W_OK) == 0;
}

bool MakeNewFile(const fs::path& file) {
    std::FILE* made = std::fopen(file.c_str(), "wbx");
    if (made) std::fclose(made);
    return made;
}

std::string ReplaceFile(const fs::path& target, std::string_view content) {
    SafeFileWriter writer(target);
    writer.Write(content);
    writer.Commit();
    return writer.Error();
}

std::string ReadWholeFile(const fs::path& file) {
    std::error_code ignored;
    if (!fs::is_regular_file(file, ignored)) return {}; // a pipe or a device may never end
    std::stringstream text;
    text << std::ifstream(file, std::ios::binary).rdbuf();
    return text.str();
}

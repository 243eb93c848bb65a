#include "FileLock.h"
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <utility>

using namespace std::chrono_literals;

namespace {
// The file may have been replaced between opening and locking it; then the lock lies on one that
// nobody sees any more.
bool StillNamed(int handle, const std::filesystem::path& file) {
    struct stat held {
    }, named{};
    return ::fstat(handle, &held) == 0 && ::stat(file.c_str(), &named) == 0 &&
           held.st_ino == named.st_ino && held.st_dev == named.st_dev;
}
} // namespace

FileLock::FileLock(FileLock&& other) noexcept : handle(std::exchange(other.handle, -1)) {}

FileLock& FileLock::operator=(FileLock&& other) noexcept {
    std::swap(handle, other.handle);
    return *this;
}

void FileLock::Release() {
    if (handle >= 0) ::close(handle);
    handle = -1;
}

bool FileLock::Take(const std::filesystem::path& file, bool create,
                    std::chrono::milliseconds patience) {
    Release();
    const auto deadline = std::chrono::steady_clock::now() + patience;
    for (;;) {
        handle = ::open(file.c_str(), O_RDWR | O_CLOEXEC | (create ? O_CREAT : 0), 0666);
        if (handle < 0) return false;
        const bool locked =
            ::flock(handle, LOCK_EX | LOCK_NB) == 0 || errno == EOPNOTSUPP || errno == ENOLCK;
        if (locked && StillNamed(handle, file)) return true;
        Release();
        if (!locked && std::chrono::steady_clock::now() >= deadline) return false;
        if (!locked) std::this_thread::sleep_for(5ms);
    }
}

#include "WindowsShare.h"
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

bool Rename(const fs::path& from, const fs::path& to) {
    return ::rename(from.c_str(), to.c_str()) == 0;
}

// Nobody gets a lease on a file that somebody else has open.
bool IsOpenElsewhere(const fs::path& file) {
    const int handle = ::open(file.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (handle < 0) return errno != ENOENT;
    ::fcntl(handle, F_SETSIG, SIGURG); // who opens it now would end this program by another signal
    const bool isLeased = ::fcntl(handle, F_SETLEASE, F_WRLCK) == 0;
    ::close(handle);
    return !isLeased;
}

} // namespace

bool IsOnWindowsShare(const fs::path& file) {
    constexpr unsigned kSmb = 0x517B, kCifs = 0xFF534D42, kSmb2 = 0xFE534D42;
    const fs::path folder = file.has_parent_path() ? file.parent_path() : ".";
    struct statfs disk {};
    if (::statfs(file.c_str(), &disk) != 0 && ::statfs(folder.c_str(), &disk) != 0) return false;
    const auto kind = static_cast<unsigned>(disk.f_type);
    return kind == kSmb || kind == kCifs || kind == kSmb2;
}

bool IsThere(const fs::path& file) {
    struct statx facts {};
    return ::statx(AT_FDCWD, file.c_str(), AT_STATX_FORCE_SYNC, STATX_INO, &facts) == 0 ||
           errno != ENOENT;
}

bool LockHandle(int handle, bool onShare) {
    if (!onShare) return ::flock(handle, LOCK_EX | LOCK_NB) == 0;
    struct flock behindTheEnd {};
    behindTheEnd.l_type = F_WRLCK;
    behindTheEnd.l_whence = SEEK_SET;
    behindTheEnd.l_start = off_t{1} << 62;
    behindTheEnd.l_len = 1;
    if (::fcntl(handle, F_OFD_SETLK, &behindTheEnd) == 0) return true;
    return errno == EBADF && ::flock(handle, LOCK_EX | LOCK_NB) == 0; // it can only read
}

bool IsHeldByOthers(int reason) {
    return reason == EWOULDBLOCK || reason == EACCES;
}

int EnterAlone(const fs::path& file) {
    std::error_code ignored;
    const std::string path = fs::weakly_canonical(file, ignored).string();
    const std::string name = "Kestrova lock " + std::to_string(std::hash<std::string>()(path));
    sockaddr_un address{}; // a name that begins with 0 is no file, and goes with its program
    address.sun_family = AF_UNIX;
    name.copy(address.sun_path + 1, sizeof address.sun_path - 1);
    const int gate = ::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (::bind(gate, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return gate;
    ::close(gate);
    return -1;
}

bool PutInPlace(const fs::path& file, const fs::path& target) {
    std::error_code ignored;
    if (!IsOnWindowsShare(target) || fs::is_directory(target, ignored))
        return Rename(file, target); // which refuses a folder
    const fs::path aside = file.string() + "~";
    if (IsOpenElsewhere(target)) {
        if (!Rename(target, aside)) return false;
        if (Rename(file, target)) {
            ::unlink(aside.c_str());
            return true;
        }
        const int reason = errno;
        Rename(aside, target);
        errno = reason;
        return false;
    }
    // Somebody may open it this very moment. Then it is gone when he closes it, and this one has
    // to follow.
    const auto deadline = std::chrono::steady_clock::now() + 3s;
    while (!Rename(file, target)) {
        const int reason = errno;
        if (std::chrono::steady_clock::now() >= deadline) {
            ::link(file.c_str(), aside.c_str());
            errno = reason;
            return false;
        }
        std::this_thread::sleep_for(10ms);
    }
    return true;
}

#include "FileLock.h"
#include "SafeFileWriter.h"
#include "WindowsShare.h"
#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <utility>

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

int Open(const fs::path& file, int how) {
    return ::open(file.c_str(), how | O_CLOEXEC, 0666);
}

// Opens an empty file beside the other, for everybody. It stays, since another program may be about
// to lock it. Where the server lets its maker alone write it, it is enough to read it for those who
// may write the other file: whoever can't may lock nobody out.
int OpenBeside(const fs::path& file, const fs::path& carrier) {
    const int beside = Open(carrier, O_RDWR | O_CREAT | O_NOFOLLOW);
    if (beside >= 0) ::fchmod(beside, 0666);
    if (beside >= 0 || errno != EACCES) return beside;
    const int own = Open(file, O_RDWR);
    if (own < 0 && errno != ENOENT) return -1;
    if (own >= 0) ::close(own);
    return Open(carrier, O_RDONLY | O_NOFOLLOW);
}

// Opens what carries the lock: the file itself, on a share another one beside it.
int OpenCarrier(const fs::path& file, bool create, bool onShare, fs::path& carrier) {
    carrier = file.parent_path() / (".~" + file.filename().string() + ".lock");
    if (const int beside = onShare ? OpenBeside(file, carrier) : -1; beside >= 0) return beside;
    carrier = file;
    const int creating = create ? O_CREAT : 0, handle = Open(file, O_RDWR | creating);
    // through GNOME's file manager nothing is opened for reading and writing at once
    const bool mayOnlyBeRead = handle < 0 && errno == EOPNOTSUPP && MayWrite(file);
    return mayOnlyBeRead ? Open(file, O_RDONLY | creating) : handle;
}

// The file may have been replaced between opening and locking it; then the lock lies on one that
// nobody sees any more.
bool StillNamed(int handle, const fs::path& file) {
    struct stat held {
    }, named{};
    return ::fstat(handle, &held) == 0 && ::stat(file.c_str(), &named) == 0 &&
           held.st_ino == named.st_ino && held.st_dev == named.st_dev;
}

} // namespace

FileLock::FileLock(FileLock&& other) noexcept
    : handle(std::exchange(other.handle, -1)), gate(std::exchange(other.gate, -1)) {}

FileLock& FileLock::operator=(FileLock&& other) noexcept {
    std::swap(handle, other.handle);
    std::swap(gate, other.gate);
    return *this;
}

void FileLock::Release() {
    for (int* held : {&handle, &gate})
        if (*held >= 0) ::close(std::exchange(*held, -1));
}

bool FileLock::Take(const fs::path& file, bool create, std::chrono::milliseconds patience) {
    Release();
    isOthers = false;
    std::error_code ignored;
    const bool onShare = IsOnWindowsShare(file);
    if (onShare) PutBackAfterKill(file);
    if (onShare && (!MayWrite(file) || (!create && !IsThere(file)))) return false;
    const auto deadline = std::chrono::steady_clock::now() + patience;
    const auto pause = onShare ? 30ms : 5ms; // each question goes to the server
    for (;;) {
        if (onShare) gate = EnterAlone(file);
        isOthers = onShare && gate < 0;
        if (!isOthers) {
            fs::path carrier;
            handle = OpenCarrier(file, create, onShare, carrier);
            // through GNOME's file manager it is missing for a moment while somebody replaces it
            const bool isReplaced = handle < 0 && errno == ENOENT && create &&
                                    IsThere(fs::absolute(file, ignored).parent_path());
            if (handle < 0 && !isReplaced) break;
            const bool locked = !isReplaced && (LockHandle(handle, onShare) ||
                                                errno == EOPNOTSUPP || errno == ENOLCK);
            isOthers = isReplaced || (!locked && IsHeldByOthers(errno));
            if (locked && StillNamed(handle, carrier)) break;
            Release();
            if (locked) continue;
        }
        if (std::chrono::steady_clock::now() >= deadline) return false;
        std::this_thread::sleep_for(pause);
    }
    if (handle >= 0 && onShare) PutBackAfterKill(file); // where its last holder was killed
    // Whoever reads it now gets what the last holder has written, not what is remembered.
    if (handle >= 0 && (!onShare || IsThere(file) || !create || MakeNewFile(file))) return true;
    isOthers = handle >= 0 && errno == EEXIST; // just made, and not seen here yet
    Release();
    return false;
}

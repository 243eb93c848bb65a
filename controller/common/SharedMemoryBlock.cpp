#include "SharedMemoryBlock.h"
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// The file outlives its programs. So each holds a shared lock, and who can have it alone wipes what
// the last ones left.
bool Hold(int handle, size_t bytes) {
    struct stat status;
    if (::fstat(handle, &status) != 0 || status.st_uid != ::geteuid()) return false;
    if (::flock(handle, LOCK_EX | LOCK_NB) == 0 && ::ftruncate(handle, 0) != 0) return false;
    while (::flock(handle, LOCK_SH) != 0)
        if (errno != EINTR) return false;
    return ::posix_fallocate(handle, 0, off_t(bytes)) == 0;
}

} // namespace

SharedMemoryBlock::~SharedMemoryBlock() {
    if (!view) return;
    ::munmap(view, size);
    ::close(handle);
}

bool SharedMemoryBlock::Open(size_t bytes) {
    if (view) return true;
    handle = OpenMapping();
    if (handle < 0) return false;
    void* mapped = Hold(handle, bytes)
                       ? ::mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_SHARED, handle, 0)
                       : MAP_FAILED;
    if (mapped == MAP_FAILED) {
        ::close(handle);
        return false;
    }
    view = mapped;
    size = bytes;
    return true;
}

int SharedMemoryBlock::OpenMapping() const {
    const std::string name = "/" + mappingName;
    if (const char* session = std::getenv("XDG_RUNTIME_DIR"); session && *session == '/')
        return ::open((session + name).c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    return ::shm_open(name.c_str(), O_RDWR | O_CREAT, 0600);
}

#pragma once
#include <cstddef>
#include <string>
#include <string_view>

// Memory that all programs of one user's session see under one name. It is the file "mapFile<name>"
// in the session's folder (XDG_RUNTIME_DIR), or without one the system's shared memory of that
// name. Whoever opens it while nobody holds it finds zeros.
class SharedMemoryBlock {
public:
    explicit SharedMemoryBlock(std::string_view name)
        : mappingName("mapFile" + std::string(name)) {}
    ~SharedMemoryBlock();
    SharedMemoryBlock(const SharedMemoryBlock&) = delete;
    SharedMemoryBlock& operator=(const SharedMemoryBlock&) = delete;

    bool Open(size_t bytes); // false also when it is another user's; an open block stays as it is
    void* View() const { return view; } // null while it is not open

private:
    int OpenMapping() const;

    const std::string mappingName;
    int handle = -1;
    void* view = nullptr;
    size_t size = 0;
};

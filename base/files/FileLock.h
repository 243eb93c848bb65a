#pragma once
#include <chrono>
#include <filesystem>

// A hold on a file that nobody else gets meanwhile, neither another program nor another lock of
// this one. It ends with its object or with the program, however that ends. Reading the file stays
// free. A file that is replaced (as every safe save does) is a new file: take the lock again
// afterwards.
//
// On a Windows share an empty file beside it is locked, such as ".~Town.pon.lock", and stays there.
class FileLock {
public:
    FileLock() = default;
    ~FileLock() { Release(); }
    FileLock(FileLock&& other) noexcept;
    FileLock& operator=(FileLock&& other) noexcept;

    // False when somebody holds the file or it can't be opened for writing; it is not created.
    bool TryLock(const std::filesystem::path& file) { return Take(file, false, {}); }
    // Waits for others to let go, and creates the file when it is missing.
    bool WaitFor(const std::filesystem::path& file, std::chrono::milliseconds patience) {
        return Take(file, true, patience);
    }
    void Release();

    bool IsHeld() const { return handle >= 0; }
    // why it is not held: somebody else has it. False where the file may only be read.
    bool IsOthers() const { return isOthers; }

private:
    bool Take(const std::filesystem::path& file, bool create, std::chrono::milliseconds patience);

    int handle = -1, gate = -1; // the gate of a file on a share
    bool isOthers = false;
};

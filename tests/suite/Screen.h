#pragma once
#include <chrono>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

// Waits until `reached` holds; false when a minute has not been enough.
bool Eventually(const std::function<bool()>& reached);

// A program that runs as a process of its own. It is killed if it still runs when this object goes.
class RunningProgram {
public:
    // `environment` holds "NAME=value" entries that are added to the test's own.
    RunningProgram(std::vector<std::string> command, const std::vector<std::string>& environment,
                   const std::filesystem::path& workingFolder);
    ~RunningProgram();
    RunningProgram(const RunningProgram&) = delete;
    RunningProgram& operator=(const RunningProgram&) = delete;

    bool HasEnded();
    // its exit code, or 128 and the signal that ended it; none if it goes on
    std::optional<int> WaitForEnd();

private:
    int mProcess;
    std::optional<int> mResult;
};

// An X server without a monitor and without a window manager, whose part the test plays.
class VirtualScreen {
public:
    VirtualScreen();
    ~VirtualScreen();

    const std::string& Name() const { return mName; } // for DISPLAY
    std::vector<std::string> Titles() const;          // of the windows that are shown
    void Close(const std::string& partOfTitle); // as a click on the window's close button does
    void Press(const std::string& keys);        // "alt+n"

private:
    struct Shown {
        unsigned long window;
        std::string title;
    };
    std::vector<Shown> Windows() const;

    std::optional<RunningProgram> mServer;
    std::string mName;
    struct _XDisplay* mDisplay = nullptr;
};

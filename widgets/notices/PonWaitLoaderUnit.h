#pragma once
#include <atomic>
#include <functional>
#include <future>
#include <string>

class QWidget;

// Runs one long procedure on another thread while the windows stay painted but take no input. After
// a second a moving picture says so. The procedure must not touch any window.
class TWaitLoader {
public:
    static TWaitLoader& GetInstance();

    // Returns when the procedure has ended, and throws what it threw. `mainForm` is disabled
    // meanwhile; the picture stands in `parentForm`. A second call meanwhile throws, and leaves the
    // first alone.
    void WaitForProcedure(const std::function<void()>& procedure, QWidget& parentForm,
                          QWidget& mainForm, const std::string& exceptionModule = {});
    void WaitForTask() const; // before the program ends; returns at once when none runs

    std::atomic<bool> FTaskRunning = false;

private:
    std::shared_future<void> FTask;
    bool IsWaiting = false;
};

#pragma once
#include <functional>
#include <thread>

// Asks the timing exchange once whether it holds files that the user has not seen. That may take a
// while, so it has a thread and an exchange object of its own. A failure counts as "none". Its end
// waits for the thread.
class TATMSNotificationThread {
public:
    // called on that thread, when the answer stands
    explicit TATMSNotificationThread(std::function<void()> onEnd);

    bool FNewFilesAvailable = false;

private:
    std::jthread thread;
};

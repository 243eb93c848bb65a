#pragma once
#include "SimSchedulerUnit.h"
#include <atomic>
#include <mutex>
#include <thread>

namespace quillon {

// Records runs of a scheduler's network beside it, one after the other: on a thread of its own,
// with a copy of the network, and traffic and a file of its own. It asks nobody anything.
class SideRun : private ISimWindow, private ISimHost {
public:
    explicit SideRun(const TScheduler& recorder); // as its network stands now
    ~SideRun() override;                          // a run that is not whole leaves no file

    void Begin(int number);
    bool IsAtWork() const { return !idle; }
    int Run() const { return run; }
    bool LacksMemory() const { return scheduler.mLacksMemory; } // once it is no longer at work
    TCountInfo Counts() const;                                  // about a second old

    // For when it is no longer at work: why the run is not whole, if so. What else it had to say
    // goes into the log.
    std::optional<std::string> End(const SimContext& log);

private:
    void Work(const std::stop_token& stop);
    void Record(const std::stop_token& stop);
    void Log(const std::string& kind, const std::string& text) override;
    void UpdateStatus() override;

    std::vector<std::pair<std::string, std::string>> said;
    mutable std::mutex guard;
    TCountInfo counts;
    std::atomic<bool> idle = true;
    int run = 0;
    TSNetwork net{*this};
    TScheduler scheduler{net, *this};
    std::jthread thread;
};

} // namespace quillon

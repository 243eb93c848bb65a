#pragma once
#include <algorithm>
#include <cstdint>
#include <limits>
#include <string>

struct TProgressInfo {
    std::string ProgressMessage;
    int CurrentPosition = 0, MaxPosition = 100;
};

// To whom long work reports, and whom it asks whether to go on. This one shows nothing and never
// cancels.
class IProgress {
public:
    virtual ~IProgress() = default;

    virtual void SetTitle(const std::string&) {}
    virtual void SetLabel(int, const std::string&) {} // lines 1 to 4
    virtual void SetTopProgressBar(const TProgressInfo&) {}
    virtual void SetBottomProgressBar(const TProgressInfo&) {}
    // top and bottom bar, -1 for a bottom bar that stays as it is
    virtual void SetPercent(int, int) {}
    virtual void SetNumberOfProgressBarsShown(int) {}
    virtual void HideCancelButton() {}
    virtual bool CheckForCancel() { return false; }

    void UpdateDelay(int32_t score) { // line 3 shows the lowest score so far
        if (score >= minDelay) return;
        minDelay = score;
        SetLabel(3, "Network Minimum Delay Score = " + std::to_string(score));
    }
    int32_t minDelay = std::numeric_limits<int32_t>::max();
};

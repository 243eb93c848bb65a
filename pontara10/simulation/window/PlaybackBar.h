#pragma once
#include <functional>
#include <QWidget>
#include <span>

class QComboBox;
class QLabel;
class QSlider;
class QToolButton;

namespace quillon {

// The controls of playback. They tell what the user wants and show what they are told; showing
// raises no event.
class PlaybackBar : public QWidget {
public:
    // In the speed selector, where each step doubles the speed
    static constexpr int kRealTimeBackwards = 3, kStop = 5, kRealTime = 7;
    static int MillisecondsATick(int index);

    PlaybackBar();

    struct Times {
        int32_t start, now, finish;
    };
    void ShowTime(const Times& times);
    void ShowSpeed(int index);
    void ShowRuns(std::span<const int> runs, int current); // run 0 is always there
    bool IsPlaying() const { return FPlaying; }

    std::function<void()> onRewind, onFrameBack, onPlayPause, onFrameForward, onFastForward;
    std::function<void(int index)> onSpeed;
    std::function<void(int run)> onRun;
    std::function<void(int32_t ticksFromStart)> onSeek;

    QSlider* const TimeCtl; // a step is a slice
    QLabel *const MinTime, *const MaxTime, *const TimeDisplay;
    QComboBox *const cboSpeed, *const runSelector;
    QToolButton* dxbPlayPause = nullptr;

private:
    QToolButton* Button(const char* picture, const char* hint, const std::function<void()>& event);
    void SetPlayButton(bool playing);

    bool FPlaying = false;
};

} // namespace quillon

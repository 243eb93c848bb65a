#pragma once
#include "Controls.h"
#include <QComboBox>

namespace orvik {

QString FormatTime(int milliseconds); // "7:00:00A"

// Its middle stands for a stop; the thumb's colour tells backward, stopped and forward.
class PlayBackSlider : public Slider {
public:
    using Slider::Slider;

protected:
    void paintEvent(QPaintEvent* event) override;
};

// Time, speed and play mode. Times are milliseconds after midnight; a speed is a multiple of real
// time.
class VcrPanel : public SIM_Panel {
public:
    enum PLAYMODE { Backward, Stopped, Forward };

    explicit VcrPanel(QWidget* parent = nullptr);

    void SetTimeRange(int start, int end);
    void SetCurrentTime(int time);
    void SetPlaySpeed(int step);               // tells SpeedChanged, too
    void SetPlayModes(int flags, int current); // 1 Scene, 2 Ride, 4 Track
    void ToggleRepeat();                       // as a click does, even while the panel is disabled
    bool Repeats() const { return repeat->State() == 1; }

    Event1<int> TimeSelected, PlayToggled;
    Event2<PLAYMODE, int> SpeedChanged;
    Event0 SceneModeSelected, RideModeSelected, TrackModeSelected, RepeatToggled;

    Slider* const timeSlider;
    PlayBackSlider* const speedSlider;
    QLabel *const startTime, *const currentTime, *const endTime, *const speedLabel;
    BitmapButton *const play, *const repeat;
    QComboBox* const modes;

protected:
    void timerEvent(QTimerEvent*) override;

private:
    void AddSkipButton(int left, const char* tip, const char* picture, std::function<int()> target);
    void SelectTime(int time);

    int pendingMode = 0; // picked in the list, and told with the next tick
};

} // namespace orvik

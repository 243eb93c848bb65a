#pragma once
#include "Controls.h"

namespace orvik {

// Buttons to press and hold: each asks for its move ten times a second.
class NavPanel : public SIM_Panel {
public:
    explicit NavPanel(QWidget* parent = nullptr) : NavPanel(Subject::Camera, parent) {}

    void RepeatHeldButtons(); // what every tick of the timer does

    Event0 ZoomAllRequested, PanForwardRequested, PanBackwardRequested, PanLeftRequested,
        PanRightRequested, ZoomInRequested, ZoomOutRequested, RotateClockwiseRequested,
        RotateCounterClockwiseRequested, TiltUpRequested, TiltDownRequested;

protected:
    enum class Subject { Camera, Object };
    NavPanel(Subject subject, QWidget* parent);
    void timerEvent(QTimerEvent*) override { RepeatHeldButtons(); }

    std::vector<std::pair<BitmapButton*, Event0*>> buttons; // in the order in which they act
};

class ObjectNavPanel : public NavPanel {
public:
    explicit ObjectNavPanel(QWidget* parent);
    void EnableControls(bool enable);
};

} // namespace orvik

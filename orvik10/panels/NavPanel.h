#pragma once
#include "Controls.h"
#include <QBasicTimer>

namespace orvik {

// Each button asks for its move when it is pressed, and ten times a second while it is held.
class NavPanel : public SIM_Panel {
public:
    explicit NavPanel(QWidget* parent = nullptr) : NavPanel(Subject::Camera, parent) {}

    Event0 ZoomAllRequested, PanForwardRequested, PanBackwardRequested, PanLeftRequested,
        PanRightRequested, ZoomInRequested, ZoomOutRequested, RotateClockwiseRequested,
        RotateCounterClockwiseRequested, TiltUpRequested, TiltDownRequested;

protected:
    enum class Subject { Camera, Object };
    NavPanel(Subject subject, QWidget* parent);
    void timerEvent(QTimerEvent*) override;

    std::vector<std::pair<BitmapButton*, Event0*>> buttons; // in the order in which they act

private:
    QBasicTimer repeat;
};

class ObjectNavPanel : public NavPanel {
public:
    explicit ObjectNavPanel(QWidget* parent);
    void EnableControls(bool enable);
};

} // namespace orvik

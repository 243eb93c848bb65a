#include "NavPanel.h"

namespace orvik {

namespace {

constexpr int kCell = 25, kRepeatMillis = 100;
constexpr QPoint kNotShown{-1, -1};

struct NavButton {
    const char *tip, *picture;
    Event0 NavPanel::*event;
    QPoint cameraCell, objectCell;
};
constexpr NavButton kButtons[] = {
    {"Zoom all", "zoom-all", &NavPanel::ZoomAllRequested, {3, 0}, kNotShown},
    {"Pan forward", "pan-forward", &NavPanel::PanForwardRequested, {4, 0}, {2, 0}},
    {"Pan left", "pan-left", &NavPanel::PanLeftRequested, {3, 1}, {1, 1}},
    {"Pan backward", "pan-backward", &NavPanel::PanBackwardRequested, {4, 1}, {2, 1}},
    {"Pan right", "pan-right", &NavPanel::PanRightRequested, {5, 1}, {3, 1}},
    {"Rotate CCW", "rotate-ccw", &NavPanel::RotateCounterClockwiseRequested, {0, 0}, {0, 0}},
    {"Rotate CW", "rotate-cw", &NavPanel::RotateClockwiseRequested, {0, 1}, {0, 1}},
    {"Zoom in", "zoom-in", &NavPanel::ZoomInRequested, {2, 0}, {4, 0}},
    {"Zoom out", "zoom-out", &NavPanel::ZoomOutRequested, {2, 1}, {4, 1}},
    {"Tilt up", "tilt-up", &NavPanel::TiltUpRequested, {1, 0}, kNotShown},
    {"Tilt down", "tilt-down", &NavPanel::TiltDownRequested, {1, 1}, kNotShown},
};

} // namespace

NavPanel::NavPanel(Subject subject, QWidget* parent) : SIM_Panel({150, 60}, parent) {
    const QPoint corner(0, subject == Subject::Camera ? 7 : 0);
    for (const NavButton& row : kButtons) {
        const QPoint cell = subject == Subject::Camera ? row.cameraCell : row.objectCell;
        if (cell == kNotShown) continue;
        auto* button = new BitmapButton(this, {corner + cell * kCell, QSize(kCell, kCell)}, row.tip,
                                        row.picture);
        Event0& event = this->*row.event;
        Listen(button->MouseDown, [this, &event] {
            repeat.start(kRepeatMillis, this);
            event.Fire();
        });
        buttons.emplace_back(button, &event);
    }
}

void NavPanel::timerEvent(QTimerEvent*) {
    for (const auto& [button, event] : buttons)
        if (button->isDown()) event->Fire();
}

ObjectNavPanel::ObjectNavPanel(QWidget* parent) : NavPanel(Subject::Object, parent) {
    setEnabled(true);
    EnableControls(false);
}

void ObjectNavPanel::EnableControls(bool enable) {
    for (const auto& [button, event] : buttons) button->setEnabled(enable);
}

} // namespace orvik

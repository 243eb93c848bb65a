#include "ScreenPlace.h"
#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

namespace {

constexpr int kTitleBar = 32; // pixels; the real one is not known before the window shows

QRect RoomFor(const QWidget& window, const QRect& screen) {
    return window.windowType() == Qt::Popup ? screen : screen.adjusted(0, kTitleBar, 0, 0);
}

QRect MovedInto(const QRect& room, QRect place) {
    place.moveTo(std::max(std::min(place.x(), room.right() + 1 - place.width()), room.left()),
                 std::max(std::min(place.y(), room.bottom() + 1 - place.height()), room.top()));
    return place;
}

} // namespace

void MoveWithinScreen(QWidget& window, const QPoint& corner) {
    const QScreen* screen = QGuiApplication::screenAt(corner);
    const QRect room = RoomFor(window, (screen ? screen : window.screen())->availableGeometry());
    window.move(MovedInto(room, {corner, window.size()}).topLeft());
}

void KeepTitleBarInSight(QWidget& window) {
    const QRect room = RoomFor(window, window.screen()->availableGeometry());
    if (window.isWindow() && window.geometry().top() < room.top())
        MoveWithinScreen(window, window.geometry().topLeft());
}

void PlaceOnDesktop(QWidget& window, const QRect& place) {
    const QRect room = RoomFor(window, window.screen()->availableVirtualGeometry());
    window.setGeometry(MovedInto(room, {place.topLeft(), place.size().boundedTo(room.size())}));
}

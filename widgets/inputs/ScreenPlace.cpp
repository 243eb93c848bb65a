#include "ScreenPlace.h"
#include <QGuiApplication>
#include <QScreen>
#include <QStyle>
#include <QWidget>

void MoveWithinScreen(QWidget& window, const QPoint& corner) {
    const QScreen* screen = QGuiApplication::screenAt(corner);
    QRect room = (screen ? screen : window.screen())->availableGeometry();
    if (window.windowType() != Qt::Popup) // its frame is not known before it shows
        room.setHeight(room.height() - window.style()->pixelMetric(QStyle::PM_TitleBarHeight));
    window.move(std::max(std::min(corner.x(), room.right() + 1 - window.width()), room.left()),
                std::max(std::min(corner.y(), room.bottom() + 1 - window.height()), room.top()));
}

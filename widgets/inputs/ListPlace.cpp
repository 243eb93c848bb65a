#include "ListPlace.h"
#include "KeyCodes.h"
#include "PonGridUnit.h"
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QWindow>

namespace {

// The box or the cell that dropped a list, or the days of a month, on the screen.
QRect OwnerOfList(const QWidget& list) {
    const QWidget* owner = list.isWindow() ? list.parentWidget() : nullptr;
    if (const auto* grid = dynamic_cast<const TCustomGrid2*>(owner))
        return grid->CellRect(grid->Col(), grid->Row())
            .translated(grid->viewport()->mapToGlobal(QPoint()));
    const bool isBox =
        qobject_cast<const QComboBox*>(owner) || qobject_cast<const QAbstractSpinBox*>(owner);
    return isBox ? owner->rect().translated(owner->mapToGlobal(QPoint())) : QRect();
}

// Some desktops keep such a click to themselves.
bool GoesBesideList(QWidget& list, QMouseEvent& press) {
    const QPoint at = press.globalPosition().toPoint();
    const QRect owner = OwnerOfList(list);
    if (owner.isNull() || owner.contains(at) || list.geometry().contains(at)) return false;
    list.setAttribute(Qt::WA_NoMouseReplay);   // where the desktop doesn't
    static_cast<QObject&>(list).event(&press); // closes it
    const QWidget* below = QApplication::widgetAt(at);
    if (below && below->window() == list.parentWidget()->window())
        PressAt(*below->window(), press.globalPosition(), press.button(), press);
    return true;
}

// Closed or open, it is searched by typing.
bool IsList(const QWidget& widget) {
    const auto* list = qobject_cast<const QComboBox*>(&widget);
    if (!list) list = qobject_cast<const QComboBox*>(widget.window()->parentWidget());
    return list && !list->isEditable();
}

bool TurnsByWheel(const QWidget& widget) {
    return qobject_cast<const QComboBox*>(&widget) ||
           qobject_cast<const QAbstractSpinBox*>(&widget);
}

class ListPlace : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (!watched->isWidgetType()) return false;
        auto& widget = static_cast<QWidget&>(*watched);
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            return GoesBesideList(widget, static_cast<QMouseEvent&>(*event));
        case QEvent::KeyPress:
            return IsList(widget) && BelongsToName(widget, static_cast<QKeyEvent&>(*event));
        case QEvent::Polish:
            if (TurnsByWheel(widget) && widget.focusPolicy() == Qt::WheelFocus)
                widget.setFocusPolicy(Qt::StrongFocus);
            return false;
        case QEvent::Wheel:
            if (!TurnsByWheel(widget) || widget.hasFocus()) return false;
            event->ignore(); // it goes on to what is around
            return true;
        default: return false;
        }
    }

private:
    // By itself a blank opens a list, or chooses there.
    bool BelongsToName(QWidget& list, const QKeyEvent& key) {
        const bool isBlank = key.key() == Qt::Key_Space,
                   goesOn = sinceLetter.isValid() &&
                            !sinceLetter.hasExpired(QApplication::keyboardInputInterval());
        TypesCharacter(key) && (goesOn || !isBlank) ? sinceLetter.start()
                                                    : sinceLetter.invalidate();
        if (!isBlank || !sinceLetter.isValid()) return false;
        QKeyEvent letter(QEvent::KeyPress, Qt::Key_unknown, {}, " ");
        QApplication::sendEvent(&list, &letter);
        return true;
    }

    QElapsedTimer sinceLetter;
};

} // namespace

void KeepListsInPlace(QApplication& application) {
    application.installEventFilter(new ListPlace(&application));
}

void PressAt(QWidget& window, const QPointF& onScreen, Qt::MouseButton button,
             const QMouseEvent& mouse) {
    QWindow* handle = window.windowHandle();
    QMouseEvent press(QEvent::MouseButtonPress, handle->mapFromGlobal(onScreen), onScreen, button,
                      mouse.buttons(), mouse.modifiers(), mouse.pointingDevice());
    press.setTimestamp(mouse.timestamp());
    QApplication::sendEvent(handle, &press);
}

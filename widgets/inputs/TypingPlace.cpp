#include "TypingPlace.h"
#include "PonGridUnit.h"
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPointer>
#include <QRegularExpression>
#include <QStyleHints>
#include <QWindow>

namespace {

// A number, a date or a cell, which are mostly typed anew. In a name one corrects a word.
bool HoldsOneValue(const QLineEdit& box) {
    static const QRegularExpression letter("\\pL");
    const QWidget* around = box.parentWidget();
    const QWidget* table = around ? around->parentWidget() : nullptr;
    return !box.text().contains(letter) || qobject_cast<const QAbstractSpinBox*>(around) ||
           qobject_cast<const QAbstractItemView*>(table) ||
           dynamic_cast<const TCustomGrid2*>(table);
}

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
    if (!below || below->window() != list.parentWidget()->window()) return true;
    QWindow* window = below->window()->windowHandle();
    QMouseEvent again(press.type(), window->mapFromGlobal(press.globalPosition()),
                      press.globalPosition(), press.button(), press.buttons(), press.modifiers(),
                      press.pointingDevice());
    again.setTimestamp(press.timestamp());
    QApplication::sendEvent(window, &again);
    return true;
}

class TypingPlace : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* watched, QEvent* event) override {
        switch (event->type()) {
        case QEvent::FocusIn:
            if (static_cast<QFocusEvent&>(*event).reason() == Qt::MouseFocusReason) byClick = false;
            return false;
        case QEvent::KeyPress: byClick = false; return false;
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick: return Press(*watched, static_cast<QMouseEvent&>(*event));
        case QEvent::MouseButtonRelease:
            return Release(*watched, static_cast<QMouseEvent&>(*event));
        default: return false;
        }
    }

private:
    bool Press(QObject& watched, QMouseEvent& press) {
        auto* box = qobject_cast<QLineEdit*>(&watched);
        if (!box)
            return watched.isWidgetType() && GoesBesideList(static_cast<QWidget&>(watched), press);
        const bool twice = press.type() == QEvent::MouseButtonDblClick;
        const bool stays = !byClick && box->selectedText() == box->text();
        const bool selects = press.button() == Qt::LeftButton && HoldsOneValue(*box) &&
                             (twice || IsQuick(press) || stays);
        selecting = selects ? box : nullptr;
        pressedAt = press.globalPosition();
        return selecting && twice && Select(press);
    }

    bool Release(QObject& watched, QMouseEvent& release) {
        releasedAt = release.globalPosition();
        releaseTime = release.timestamp();
        byClick = true;
        const bool dragged = (releasedAt - pressedAt).manhattanLength() >=
                             QGuiApplication::styleHints()->startDragDistance();
        return selecting == &watched && !dragged && Select(release);
    }

    bool Select(QMouseEvent& click) {
        const QPointer<QLineEdit> box = selecting;
        static_cast<QObject&>(*box).event(&click); // may open a dialog
        if (box) box->selectAll();
        return true;
    }

    bool IsQuick(const QMouseEvent& press) const {
        const QStyleHints& hints = *QGuiApplication::styleHints();
        return press.timestamp() - releaseTime < quint64(hints.mouseDoubleClickInterval()) &&
               (press.globalPosition() - releasedAt).manhattanLength() <=
                   hints.mouseDoubleClickDistance();
    }

    QPointer<QLineEdit> selecting; // by the present click
    QPointF pressedAt, releasedAt;
    quint64 releaseTime = 0;
    bool byClick = false; // a text is selected now by an earlier one
};

} // namespace

void KeepTypingInPlace(QApplication& application) {
    application.installEventFilter(new TypingPlace(&application));
}

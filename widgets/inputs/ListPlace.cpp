#include "ListPlace.h"
#include "KeyCodes.h"
#include "PonGridUnit.h"
#include "PonPropInputs.h"
#include "ScreenPlace.h"
#include "WheelNotch.h"
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QPointer>
#include <QRegularExpression>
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
QComboBox* ListOf(QWidget& widget) {
    auto* list = qobject_cast<QComboBox*>(&widget);
    if (!list) list = qobject_cast<QComboBox*>(widget.window()->parentWidget());
    return list && !list->isEditable() ? list : nullptr;
}

// What has been typed into the list in use.
struct {
    QString text;
    QElapsedTimer since;
    bool GoesOn() const {
        return since.isValid() && !since.hasExpired(QApplication::keyboardInputInterval());
    }
} typed;

void Choose(QComboBox& list, int entry) {
    if (list.view()->isVisible())
        return list.view()->setCurrentIndex(list.model()->index(entry, list.modelColumn()));
    if (entry == list.currentIndex()) return;
    list.setCurrentIndex(entry);
    Q_EMIT list.activated(entry);
    Q_EMIT list.textActivated(list.currentText());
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
        case QEvent::KeyPress: {
            QComboBox* list = ListOf(widget);
            return list && IsSearched(*list, widget, static_cast<QKeyEvent&>(*event));
        }
        case QEvent::Polish:
            if (TurnsByWheel(widget) && widget.focusPolicy() == Qt::WheelFocus)
                widget.setFocusPolicy(Qt::StrongFocus);
            return false;
        case QEvent::FocusIn: EndWheelTurn(); return false;
        case QEvent::Wheel:
            if (!TurnsByWheel(widget)) return false;
            if (widget.hasFocus()) return IsPartOfNotch(widget, static_cast<QWheelEvent&>(*event));
            event->ignore(); // it goes on to what is around
            return true;
        default: return false;
        }
    }

private:
    // A list would take it for a whole one. Numbers sum up by themselves, and so does a sheet's
    // cell, since it may scroll the sheet.
    static bool IsPartOfNotch(const QWidget& widget, const QWheelEvent& event) {
        const bool isTurned = qobject_cast<const QComboBox*>(&widget) &&
                              !dynamic_cast<const TInplaceCombo*>(&widget) && !ScrollsPage(widget);
        return isTurned && WheelNotch(event, widget) == 0;
    }
    static bool IsSearched(QComboBox& list, QWidget& widget, const QKeyEvent& key) {
        if (!TypesCharacter(key)) {
            if (KeyCodeOf(key) != Key::None) EndSearch(); // a lone Shift goes on
            return false;
        }
        if (key.key() == Qt::Key_Space) { // by itself it opens a list, or chooses there
            if (!typed.GoesOn()) return false;
            QKeyEvent letter(QEvent::KeyPress, Qt::Key_unknown, {}, " ");
            return QApplication::sendEvent(&widget, &letter);
        }
        if (dynamic_cast<const TInplaceCombo*>(&list)) return false; // searches by itself
        Choose(list, SearchList(list, key.text()));
        return true;
    }
};

} // namespace

void KeepListsInPlace(QApplication& application) {
    constexpr int kPause = 1000; // ms; after 400, as Qt has it, a slow "Max" is "M", "a" and "x"
    QApplication::setKeyboardInputInterval(kPause);
    static QPointer<QObject> place; // one alone: two would both sum up the steps of a notch
    if (!place) application.installEventFilter(place = new ListPlace(&application));
}

void EndSearch() {
    typed.since.invalidate();
}

int SearchList(QComboBox& list, const QString& character) {
    if (list.count() == 0) return -1;
    const bool isOpen = list.view()->isVisible();
    const int present = isOpen ? list.view()->currentIndex().row() : list.currentIndex();
    if (!typed.GoesOn()) typed.text.clear();
    typed.since.start();
    const bool isMark = !character.front().isLetterOrNumber();
    if (isMark && list.findText(character, Qt::MatchContains) < 0) return present;
    typed.text += character;
    // "2" is "2 - EBT" or "2: Main", but not "2+6"
    const bool isNumber = typed.text.front().isDigit();
    const QString whole =
        '^' + QRegularExpression::escape(typed.text) + (isNumber ? "([ :]|$)" : "$");
    if (const int entry = list.findText(whole, Qt::MatchRegularExpression); entry >= 0)
        return entry;

    // a letter by itself, also typed again, means the next entry
    const bool again = typed.text.count(character) == typed.text.size();
    const int start = again ? (present + 1) % list.count() : std::max(present, 0);
    const bool isDouble = list.findText(typed.text, Qt::MatchStartsWith) >= 0; // "11th Street"
    const QModelIndexList found = list.model()->match(
        list.model()->index(start, list.modelColumn()), Qt::DisplayRole,
        again && !isDouble ? character : typed.text, 1, Qt::MatchStartsWith | Qt::MatchWrap);
    return found.isEmpty() ? present : found.front().row();
}

void PressAt(QWidget& window, const QPointF& onScreen, Qt::MouseButton button,
             const QMouseEvent& mouse) {
    QWindow* handle = window.windowHandle();
    QMouseEvent press(QEvent::MouseButtonPress, handle->mapFromGlobal(onScreen), onScreen, button,
                      mouse.buttons(), mouse.modifiers(), mouse.pointingDevice());
    press.setTimestamp(mouse.timestamp());
    QApplication::sendEvent(handle, &press);
}

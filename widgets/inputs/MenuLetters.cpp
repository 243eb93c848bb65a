#include "MenuLetters.h"
#include <algorithm>
#include <QApplication>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMenuBar>
#include <utility>

namespace {

QMenuBar* MenuBarInFront() {
    const auto* window = qobject_cast<QMainWindow*>(QApplication::activeWindow());
    return window ? qobject_cast<QMenuBar*>(window->menuWidget()) : nullptr;
}

bool IsMenuLetter(const QKeyEvent& key) {
    const QMenuBar* bar = MenuBarInFront();
    const QKeySequence withAlt(Qt::ALT | Qt::Key(key.key()));
    return bar && std::ranges::any_of(bar->actions(), [&](const QAction* menu) {
               return QKeySequence::mnemonic(menu->text()) == withAlt;
           });
}

// Holds the release of a lone Alt back, by which the menu bar would take the keys.
class MenuLetters : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* watched, QEvent* event) override {
        const auto type = event->type();
        if (type == QEvent::MouseButtonPress || type == QEvent::WindowDeactivate ||
            type == QEvent::Shortcut)
            altIsDown = holdsRelease = false;
        if (!watched->isWindowType() || (type != QEvent::KeyPress && type != QEvent::KeyRelease))
            return false;
        const auto& key = static_cast<QKeyEvent&>(*event);
        const bool isAlt = key.key() == Qt::Key_Alt;
        if (type == QEvent::KeyRelease) {
            if (!isAlt || !std::exchange(altIsDown, false)) return false;
            holdsRelease = !didHold; // a second Alt takes the first back
            return true;
        }
        didHold = std::exchange(holdsRelease, false);
        const QMenuBar* bar = MenuBarInFront();
        altIsDown = isAlt && key.modifiers() == Qt::AltModifier && bar && !bar->hasFocus() &&
                    !QApplication::activePopupWidget();
        if (altIsDown) qApp->installEventFilter(this); // before the bar's own, which comes with Alt
        if (didHold && IsMenuLetter(key)) PressAlt(*watched);
        return false;
    }

private:
    static void PressAlt(QObject& window) { // with what was down before each, as from a keyboard
        QKeyEvent press(QEvent::ShortcutOverride, Qt::Key_Alt, Qt::NoModifier),
            release(QEvent::KeyRelease, Qt::Key_Alt, Qt::AltModifier);
        for (QKeyEvent* event : {&press, &release}) QApplication::sendEvent(&window, event);
    }

    bool altIsDown = false, holdsRelease = false; // and no other key has come since
    bool didHold = false;                         // when the last key was pressed
};

} // namespace

void OpenMenusByLetters(QApplication& application) {
    application.installEventFilter(new MenuLetters(&application));
}

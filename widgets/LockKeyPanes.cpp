#include "LockKeyPanes.h"
#include <QApplication>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>

namespace {

struct Lock {
    const char* text;
    Qt::Key key;
    quint32 modifier; // the window system's; it has none for Scroll Lock
};
constexpr Lock kLocks[] = {{"CAP", Qt::Key_CapsLock, 0x02},
                           {"NUM", Qt::Key_NumLock, 0x10},
                           {"SCRL", Qt::Key_ScrollLock, 0}};

} // namespace

LockKeyPanes::LockKeyPanes(QWidget* parent) : QWidget(parent) {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    for (size_t lock = 0; lock < panes.size(); ++lock) {
        row->addWidget(panes[lock] = new QLabel(kLocks[lock].text));
        panes[lock]->setEnabled(false);
    }
    qApp->installEventFilter(this);
}

bool LockKeyPanes::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::KeyPress || !watched->isWindowType()) return false;
    const auto* key = static_cast<QKeyEvent*>(event);
    for (size_t lock = 0; lock < panes.size(); ++lock) {
        const quint32 modifier = kLocks[lock].modifier;
        const bool before = modifier ? key->nativeModifiers() & modifier : panes[lock]->isEnabled();
        panes[lock]->setEnabled(before != (key->key() == kLocks[lock].key && !key->isAutoRepeat()));
    }
    return false;
}

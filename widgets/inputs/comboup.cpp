#include "comboup.h"
#include <QAbstractItemView>

void TComboUp::hidePopup() {
    const bool open = view()->isVisible();
    QComboBox::hidePopup();
    if (!open) return;
    // The choice is taken over only after the list has gone.
    QMetaObject::invokeMethod(
        this,
        [this] {
            if (OnCloseUp) OnCloseUp();
        },
        Qt::QueuedConnection);
}

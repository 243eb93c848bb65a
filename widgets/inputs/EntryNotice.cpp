#include "EntryNotice.h"
#include <QApplication>
#include <QElapsedTimer>
#include <QEvent>
#include <QLabel>
#include <QPointer>
#include <QScreen>
#include <QTimer>

namespace {

constexpr const char* kName = "EntryNotice";        // in the suite's style, too
constexpr int kTimeToRead = 1500, kLongest = 10000; // milliseconds

// A tooltip would end as soon as the focus goes to the next box.
class EntryNotice : public QLabel {
public:
    EntryNotice(QWidget& box, const QString& text, const QRect& cell)
        : QLabel(box.window(), Qt::ToolTip | Qt::WindowTransparentForInput), box(&box),
          page(box.parentWidget()) {
        setObjectName(kName);
        setAttribute(Qt::WA_ShowWithoutActivating);
        const QRect screen = box.screen()->availableGeometry();
        setTextFormat(Qt::PlainText); // a pasted one may be a page of a website
        setText(fontMetrics().elidedText(text.simplified(), Qt::ElideMiddle, screen.width() / 2));
        adjustSize();
        const QPoint above = box.mapToGlobal(cell.topLeft()) - QPoint(0, height() + 2);
        move(
            std::clamp(above.x(), screen.left(), std::max(screen.right() - width(), screen.left())),
            std::max(above.y(), screen.top()));
        told.start();
        qApp->installEventFilter(this);
        QTimer::singleShot(0, this, [this] {
            if (page && !page->isVisible()) return deleteLater();
            setVisible(parentWidget()->isActiveWindow());
        });
        QTimer::singleShot(kLongest, this, &QObject::deleteLater);
    }

    bool IsNew() const { return !read && !told.hasExpired(kTimeToRead); }
    void SetRead() { read = true; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        const bool isKey = event->type() == QEvent::KeyPress,
                   goesOn = isKey || event->type() == QEvent::MouseButtonPress;
        const bool pageCloses = watched == page && event->type() == QEvent::Hide;
        if ((goesOn && !IsNew()) || (isKey && watched == box) || pageCloses) deleteLater();
        if (watched == parent()) { // not over other windows
            if (event->type() == QEvent::WindowActivate) show();
            if (event->type() == QEvent::WindowDeactivate || event->type() == QEvent::Hide) hide();
        }
        return false;
    }

private:
    const QPointer<QWidget> box, page; // the box of a table's cell goes with its text
    QElapsedTimer told{};
    bool read = false;
};

EntryNotice* NoticeIn(const QWidget& window) {
    return static_cast<EntryNotice*>(window.findChild<QLabel*>(kName, Qt::FindDirectChildrenOnly));
}

} // namespace

void TellOfEntry(QWidget& box, const QString& notice, const QRect& cell) {
    QApplication::beep();
    delete NoticeIn(*box.window());
    new EntryNotice(box, notice, cell);
}

void TellRefused(QWidget& box, const QString& typed, const QRect& cell) {
    TellOfEntry(box, '"' + typed + "\" was not taken.", cell);
}

bool IsToBeRead(const QWidget& window) {
    EntryNotice* notice = NoticeIn(window);
    const bool isNew = notice && notice->IsNew();
    if (isNew) notice->SetRead();
    return isNew;
}

#include "EntryNotice.h"
#include <QApplication>
#include <QElapsedTimer>
#include <QEvent>
#include <QLabel>
#include <QPointer>
#include <QTimer>

namespace {

constexpr const char* kName = "EntryNotice";        // in the suite's style, too
constexpr int kTimeToRead = 1500, kLongest = 10000; // milliseconds

// A tooltip would end as soon as the focus goes to the next box, and a window of its own would take
// the clicks that are meant for the boxes below.
class EntryNotice : public QLabel {
public:
    EntryNotice(QWidget& box, const QString& text, const QRect& cell)
        : QLabel(box.window()), box(&box), page(box.parentWidget()) {
        setObjectName(kName);
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setTextFormat(Qt::PlainText); // a pasted one may be a page of a website
        const int room = parentWidget()->width();
        setText(fontMetrics().elidedText(text.simplified(), Qt::ElideMiddle, 2 * room));
        setWordWrap(sizeHint().width() > room);
        wordWrap() ? resize(room, heightForWidth(room)) : adjustSize();
        const QRect entry = cell.isNull() ? box.rect() : cell;
        const QPoint corner = box.mapTo(parentWidget(), entry.topLeft());
        const int above = corner.y() - height() - 2,
                  below = std::min(corner.y() + entry.height() + 2,
                                   parentWidget()->height() - height());
        move(std::clamp(corner.x(), 0, room - width()), above >= 0 ? above : below);
        told.start();
        qApp->installEventFilter(this);
        QTimer::singleShot(kLongest, this, &QObject::deleteLater);
        show();
    }

    bool IsNew() const { return !read && !told.hasExpired(kTimeToRead); }
    void SetRead() { read = true; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        const bool isKey = event->type() == QEvent::KeyPress,
                   goesOn = isKey || event->type() == QEvent::MouseButtonPress;
        const bool pageCloses = watched == page && event->type() == QEvent::Hide;
        if ((goesOn && !IsNew()) || (isKey && watched == box) || pageCloses) deleteLater();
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
    const QWidget* page = box.parentWidget();
    if (!page || page->isVisible()) new EntryNotice(box, notice, cell);
}

void TellWhileTyping(QWidget& box, const QString& notice) {
    delete NoticeIn(*box.window());
    (new EntryNotice(box, notice, {}))->SetRead();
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

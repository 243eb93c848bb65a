#include "NumberInput.h"
#include "StoredText.h"
#include "SuiteApplication.h"
#include "TypedNumbers.h"
#include <QApplication>
#include <QElapsedTimer>
#include <QFocusEvent>
#include <QLineEdit>
#include <QLocale>
#include <QPointer>
#include <QPushButton>
#include <QTimer>
#include <QToolTip>

// Numbers are shown in Western digits everywhere, and so is their point.
static QChar RegionPoint() {
    return QLocale().decimalPoint() == "," ? ',' : '.';
}

QChar ShownPoint() {
    return ThisProgram().decimals == DecimalSign::Point ? '.' : RegionPoint();
}

QString ShownNumber(double value, int decimals) {
    QString text = QString::number(value, 'f', decimals);
    if (text.toDouble() == 0) text.remove('-');
    return text.replace('.', ShownPoint());
}

std::optional<std::string> TypedNumber(const QString& typed, int decimals) {
    return PlainNumber(StoredText(typed),
                       {decimals, ShownPoint().toLatin1(), RegionPoint().toLatin1()});
}

void KeepReadable(QLineEdit& edit, std::function<std::optional<QString>(const QString&)> read) {
    QObject::connect(&edit, &QLineEdit::editingFinished, &edit, [&edit, read = std::move(read)] {
        if (!edit.isModified()) return;
        if (const auto plain = read(edit.text().trimmed())) {
            edit.setText(*plain); // from here on nothing before can be undone
            edit.setModified(true);
        } else {
            QApplication::beep();
            TellBelow(edit, '"' + edit.text() + "\" can't be read.");
            while (edit.isUndoAvailable()) edit.undo();
        }
    });
}

bool ChangesBox(const QFocusEvent& event) {
    return event.reason() != Qt::ActiveWindowFocusReason && event.reason() != Qt::PopupFocusReason;
}

namespace {

// What a box has said since its user went from it straight to a button.
struct Told {
    QPointer<QWidget> window; // the box of a table's cell is gone by then
    QPoint below;
    QString text;
    QElapsedTimer since{};
} told;

void Show(const Told& said) {
    QTimer::singleShot(0, said.window, [said] { // a change of focus closes every tip
        if (!qobject_cast<QPushButton*>(QApplication::focusWidget())) told = {};
        if (said.window->isVisible()) QToolTip::showText(said.below, said.text, said.window);
    });
}

} // namespace

void TellBelow(QWidget& box, const QString& text) {
    told = {box.window(), box.mapToGlobal(box.rect().bottomLeft()), text};
    told.since.start();
    Show(told);
}

bool TellAgainIn(const QWidget& window) {
    constexpr int kTimeToRead = 1500; // milliseconds
    const Told said = std::exchange(told, {});
    if (said.window != &window || said.since.hasExpired(kTimeToRead)) return false;
    Show(said);
    return true;
}

void KeepNumberIn(QLineEdit& edit, int decimals) {
    KeepReadable(edit, [decimals](const QString& typed) -> std::optional<QString> {
        const auto number = TypedNumber(typed, decimals);
        if (!number) return std::nullopt;
        const QString text = QString::fromStdString(*number);
        const auto point = text.indexOf('.');
        const bool fits = point < 0 || text.size() - point - 1 <= decimals;
        return fits ? text : QString::number(text.toDouble(), 'f', decimals);
    });
}

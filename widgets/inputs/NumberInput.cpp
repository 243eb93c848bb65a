#include "NumberInput.h"
#include "EntryNotice.h"
#include "StoredText.h"
#include "SuiteApplication.h"
#include "TypedNumbers.h"
#include "TypingPlace.h"
#include <QFocusEvent>
#include <QLineEdit>
#include <QLocale>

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
    KeepOneValueIn(edit);
    QObject::connect(&edit, &QLineEdit::editingFinished, &edit, [&edit, read = std::move(read)] {
        if (!edit.isModified()) return;
        if (const auto plain = read(edit.text().trimmed())) {
            edit.setText(*plain); // from here on nothing before can be undone
            edit.setModified(true);
        } else {
            TellRefused(edit, edit.text());
            while (edit.isUndoAvailable()) edit.undo();
        }
    });
}

bool ChangesBox(const QFocusEvent& event) {
    return event.reason() != Qt::ActiveWindowFocusReason && event.reason() != Qt::PopupFocusReason;
}

void KeepNumberIn(QLineEdit& edit, int decimals, double least, double most) {
    KeepReadable(edit, [=, &edit](const QString& typed) -> std::optional<QString> {
        const auto number = TypedNumber(typed, decimals);
        if (!number) return std::nullopt;
        const QString text = QString::fromStdString(*number);
        if (const double value = text.toDouble(); value < least || value > most) {
            const QString limit = QString::number(std::clamp(value, least, most));
            TellOfEntry(edit, "Out of range: " + limit + " was taken.");
            return limit;
        }
        const auto point = text.indexOf('.');
        const bool fits = point < 0 || text.size() - point - 1 <= decimals;
        return fits ? text : QString::number(text.toDouble(), 'f', decimals);
    });
}

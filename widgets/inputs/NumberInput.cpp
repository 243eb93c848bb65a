#include "NumberInput.h"
#include "StoredText.h"
#include "TypedNumbers.h"
#include <QApplication>
#include <QLineEdit>
#include <QLocale>

std::optional<std::string> TypedNumber(const QString& typed, int decimals, QChar shownPoint) {
    const QChar regionPoint = QLocale().decimalPoint().front();
    return PlainNumber(StoredText(typed),
                       {decimals, shownPoint.toLatin1(), regionPoint.toLatin1()});
}

void KeepNumberIn(QLineEdit& edit, int decimals) {
    QObject::connect(&edit, &QLineEdit::editingFinished, &edit, [&edit, decimals] {
        if (const auto number = TypedNumber(edit.text(), decimals))
            return edit.setText(ShownText(*number)); // from here on nothing before can be undone
        QApplication::beep();
        while (edit.isUndoAvailable()) edit.undo();
    });
}

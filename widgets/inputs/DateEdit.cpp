#include "DateEdit.h"
#include <QKeyEvent>
#include <QLineEdit>

void DateEdit::keyPressEvent(QKeyEvent* event) {
    const QChar key = event->text().isEmpty() ? QChar() : event->text().front();
    if (key.isNull() && event->modifiers() != Qt::NoModifier)
        return QDateEdit::keyPressEvent(event); // Shift, on the way to "/"
    if (std::exchange(movedOn, false) && key.isPunct())
        return; // the separator would pass over a whole section
    if (key.isDigit() && lineEdit()->selectedText() == text()) setSelectedSection(sectionAt(0));
    const int section = currentSectionIndex();
    QDateEdit::keyPressEvent(event);
    movedOn = key.isDigit() && currentSectionIndex() != section;
}

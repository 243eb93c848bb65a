#include "DateEdit.h"
#include "ClockTimes.h"
#include "Dates.h"
#include "NumberInput.h"
#include "StoredText.h"
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>
#include <QTimer>

// Left alone, the picker reads its text field by field while it is being typed.
void MomentEdit::TakeTextsWhole() {
    lineEdit()->disconnect(this);
    lineEdit()->setValidator(nullptr);
}

void MomentEdit::Take() {
    const QString typed = text();
    if (typed == textFromDateTime(dateTime())) return;
    const QDateTime read = Read(typed);
    if (read.isValid() && read >= minimumDateTime() && read <= maximumDateTime())
        setDateTime(read);
    else
        QApplication::beep();
    lineEdit()->setText(textFromDateTime(dateTime()));
}

// The field under the cursor goes up or down.
void MomentEdit::stepBy(int steps) {
    const int cursor = lineEdit()->cursorPosition();
    Take();
    static const QRegularExpression kMarks("[^\\w]+");
    const auto field = lineEdit()->text().left(cursor).count(kMarks);
    setCurrentSectionIndex(std::min(static_cast<int>(field), sectionCount() - 1));
    QDateTimeEdit::stepBy(steps);
}

void MomentEdit::keyPressEvent(QKeyEvent* event) {
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter: Take(); [[fallthrough]];
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
    case Qt::Key_F4: return QDateTimeEdit::keyPressEvent(event);
    default: lineEdit()->event(event);
    }
}

void MomentEdit::focusInEvent(QFocusEvent* event) {
    QDateTimeEdit::focusInEvent(event);
    selectAll();
    QTimer::singleShot(0, this, [this, entered = text()] { // a click would end the selection
        if (hasFocus() && text() == entered) selectAll();
    });
}

void MomentEdit::focusOutEvent(QFocusEvent* event) {
    Take();
    QDateTimeEdit::focusOutEvent(event);
}

bool MomentEdit::focusNextPrevChild(bool next) {
    return QWidget::focusNextPrevChild(next);
}

namespace {

// "Saturday, June 6, 2026" has the numbers 6, 6 and 2026.
QString WithoutNames(QString text, const QLocale& region) {
    for (const auto length : {QLocale::LongFormat, QLocale::ShortFormat}) {
        for (int day = 1; day <= 7; ++day)
            text.remove(region.dayName(day, length), Qt::CaseInsensitive);
        for (int month = 1; month <= 12; ++month)
            text.replace(region.monthName(month, length), QString::number(month),
                         Qt::CaseInsensitive);
    }
    return text;
}

} // namespace

QDateTime DateEdit::Read(const QString& typed) const {
    static const QRegularExpression kWeekday("d{3,4}"), kMarks("[\\s,./-]+"),
        kUndivided("^(\\d\\d)(\\d\\d)(\\d{4})$");
    const QString format = displayFormat().remove(kWeekday).replace("MMM", "M");
    const QStringList fields = WithoutNames(typed, locale())
                                   .replace(kUndivided, "\\1/\\2/\\3")
                                   .split(kMarks, Qt::SkipEmptyParts);
    const auto date = ReadShownDate(StoredText(fields.join('/')), StoredText(format));
    if (!date) return {};
    const DateFields read = DecodeDateTime(*date);
    return QDate(read.year, read.month, read.day).startOfDay();
}

QDateTime TimeEdit::Read(const QString& typed) const {
    const auto minutes = TypedTime(StoredText(typed));
    return minutes ? QDateTime(date(), QTime(0, 0).addSecs(*minutes * 60)) : QDateTime();
}

void KeepDateIn(QLineEdit& edit) {
    KeepReadable(edit, [](const QString& typed) -> std::optional<QString> {
        const auto day = ReadShownDate(StoredText(typed), "MM/dd/yyyy");
        if (!day) return std::nullopt;
        return ShownText(DateToDisplayText(false, *day));
    });
}

void KeepTimeIn(QLineEdit& edit, std::string (*show)(int32_t minutes)) {
    KeepReadable(edit, [show](const QString& typed) -> std::optional<QString> {
        const auto minutes = TypedTime(StoredText(typed));
        if (minutes) return ShownText(show(*minutes));
        return typed.isEmpty() ? std::optional(typed) : std::nullopt;
    });
}

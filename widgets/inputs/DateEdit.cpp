#include "DateEdit.h"
#include "ClockTimes.h"
#include "Dates.h"
#include "EntryNotice.h"
#include "NumberInput.h"
#include "StoredText.h"
#include "TypingPlace.h"
#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>
#include <QStyleOption>

// Left alone, the picker reads its text field by field while it is being typed.
void MomentEdit::TakeTextsWhole() {
    lineEdit()->disconnect(this);
    lineEdit()->setValidator(nullptr);
    KeepOneValueIn(*lineEdit());
    connect(this, &QDateTimeEdit::dateTimeChanged, this, [this] {
        if (lineEdit()->hasSelectedText()) selectAll(); // not as many letters as of the former day
    });
}

void MomentEdit::Take() {
    const QString typed = text();
    if (typed == textFromDateTime(dateTime())) return;
    const QDateTime read = Read(typed);
    if (read.isValid() && read >= minimumDateTime() && read <= maximumDateTime())
        setDateTime(read);
    else
        TellRefused(*this, typed);
    lineEdit()->setText(textFromDateTime(dateTime()));
}

// The picker isn't told where the cursor is, and would always turn its first field.
QDateTimeEdit::Section MomentEdit::FieldAt(int cursor) {
    for (int field = sectionCount() - 1; field > 0; --field) {
        setCurrentSectionIndex(field); // puts the cursor before it
        if (lineEdit()->cursorPosition() <= cursor) return sectionAt(field);
    }
    return sectionAt(0);
}

void MomentEdit::stepBy(int steps) {
    const QLineEdit& box = *lineEdit();
    const int cursor = box.hasSelectedText() ? box.selectionStart() : box.cursorPosition();
    Take();
    const auto field = FieldAt(cursor);
    QDateTime later = dateTime();
    switch (field) {
    case YearSection: later = later.addYears(steps); break;
    case MonthSection: later = later.addMonths(steps); break;
    case HourSection: later.setTime(later.time().addSecs(steps * 3600)); break;
    case MinuteSection: later.setTime(later.time().addSecs(steps * 60)); break;
    case AmPmSection: later.setTime(later.time().addSecs(steps * 12 * 3600)); break;
    default: later = later.addDays(steps);
    }
    setDateTime(later);
    lineEdit()->setCursorPosition(cursor);
}

QAbstractSpinBox::StepEnabled MomentEdit::stepEnabled() const {
    return isReadOnly() ? StepNone : StepUpEnabled | StepDownEnabled;
}

void MomentEdit::keyPressEvent(QKeyEvent* event) {
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_F4: Take(); [[fallthrough]]; // opens the calendar
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown: return QDateTimeEdit::keyPressEvent(event);
    default: lineEdit()->event(event);
    }
}

void MomentEdit::mousePressEvent(QMouseEvent* event) {
    if (calendarPopup()) {
        QStyleOptionComboBox box;
        box.initFrom(this);
        box.editable = true;
        // The picker would take the frame for an arrow that adds a day.
        if (style()->hitTestComplexControl(QStyle::CC_ComboBox, &box, event->position().toPoint(),
                                           this) != QStyle::SC_ComboBoxArrow)
            return;
        Take(); // the calendar opens with what was typed
    }
    QDateTimeEdit::mousePressEvent(event);
}

void MomentEdit::focusInEvent(QFocusEvent* event) {
    QDateTimeEdit::focusInEvent(event);
    if (ChangesBox(*event)) selectAll();
}

void MomentEdit::focusOutEvent(QFocusEvent* event) {
    if (!ChangesBox(*event)) { // the picker would read what is half typed
        lineEdit()->event(event);
        return;
    }
    Take();
    QDateTimeEdit::focusOutEvent(event);
}

bool MomentEdit::focusNextPrevChild(bool next) {
    return QWidget::focusNextPrevChild(next);
}

namespace {

QString WithWesternDigits(const QString& text) {
    std::u32string letters = text.toStdU32String();
    for (char32_t& letter : letters)
        if (const int digit = QChar::digitValue(letter); digit >= 0) letter = U'0' + digit;
    return QString::fromStdU32String(letters);
}

QStringList NumbersIn(const QString& text) {
    static const QRegularExpression kOthers("\\D+");
    return text.split(kOthers, Qt::SkipEmptyParts);
}

// "Saturday, June 6, 2026" has the fields "Jun", 6 and 2026: a month's name tells their order.
QStringList FieldsIn(const QString& typed, const QLocale& region) {
    const QString text = WithWesternDigits(typed);
    for (const auto length : {QLocale::LongFormat, QLocale::ShortFormat})
        for (int month = 1; month <= 12; ++month) {
            const QString name = region.monthName(month, length);
            if (!text.contains(name, Qt::CaseInsensitive)) continue;
            const QRegularExpression word("(?<![\\pL\\d])" + QRegularExpression::escape(name) +
                                              "(?!\\pL)",
                                          QRegularExpression::CaseInsensitiveOption);
            const QRegularExpressionMatch found = word.match(text);
            if (found.hasMatch())
                return NumbersIn(text.left(found.capturedStart())) +
                       QStringList(QLocale::c().monthName(month, QLocale::ShortFormat)) +
                       NumbersIn(text.mid(found.capturedEnd()));
        }
    return NumbersIn(text);
}

} // namespace

QDateTime DateEdit::Read(const QString& typed) const {
    static const QRegularExpression kWeekday("d{3,4}"), kUndivided("^(\\d\\d)(\\d\\d)(\\d{4})$");
    const QString format = displayFormat().remove(kWeekday).replace("MMM", "M");
    const QString fields = FieldsIn(typed, locale()).join('/').replace(kUndivided, "\\1/\\2/\\3");
    const auto date = ReadShownDate(StoredText(fields), StoredText(format));
    if (!date) return {};
    const DateFields read = DecodeDateTime(*date);
    return QDate(read.year, read.month, read.day).startOfDay();
}

QDateTime TimeEdit::Read(const QString& typed) const {
    const auto minutes = TypedTime(StoredText(WithWesternDigits(typed)));
    return minutes ? QDateTime(date(), QTime(0, 0).addSecs(*minutes * 60)) : QDateTime();
}

void KeepDateIn(QLineEdit& edit) {
    KeepReadable(edit, [](const QString& typed) -> std::optional<QString> {
        const auto day = ReadShownDate(StoredText(typed), "MM/dd/yyyy");
        if (!day) return std::nullopt;
        return ShownText(DateToDisplayText(false, *day));
    });
}

void KeepTimeIn(QLineEdit& edit, std::string (*show)(int32_t minutes),
                std::optional<int32_t> (*read)(std::string_view typed)) {
    KeepReadable(edit, [show, read](const QString& typed) -> std::optional<QString> {
        const auto minutes = read(StoredText(typed));
        if (minutes) return ShownText(show(*minutes));
        return typed.isEmpty() ? std::optional(typed) : std::nullopt;
    });
}

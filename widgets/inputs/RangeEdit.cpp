#include "RangeEdit.h"
#include "EntryNotice.h"
#include "KeyCodes.h"
#include "NumberInput.h"
#include "NumberTexts.h"
#include "StoredText.h"
#include "TypingPlace.h"
#include <QKeyEvent>

TRangeEdit::TRangeEdit(QWidget* parent) : QLineEdit(parent) {
    KeepOneValueIn(*this);
    connect(this, &QLineEdit::textChanged, this, [this] { ShowColour(); });
}

void TRangeEdit::SetRange(int minimum, int maximum) {
    FMinimum = minimum;
    FMaximum = maximum;
    ShowColour();
}

void TRangeEdit::SetDecimal(int decimals) {
    FDecimal = decimals;
    ShowColour();
}

void TRangeEdit::SetDefaultValue(int value) {
    FDefaultValue = value;
    ShowColour();
}

std::optional<int> TRangeEdit::Typed() const {
    const auto number = TypedNumber(text(), FDecimal);
    return number ? std::optional(StrToFixed(*number, FDecimal)) : std::nullopt;
}

int TRangeEdit::GetValue() const {
    return Typed().value_or(FValue);
}

void TRangeEdit::SetValue(int value) {
    FValue = value;
    setText(ShownText(FixedToStr(value, FDecimal)));
}

int TRangeEdit::OutputValue() const {
    if (HasDefault() && text().isEmpty()) return FDefaultValue;
    return std::max(FMinimum, std::min(GetValue(), FMaximum));
}

void TRangeEdit::ShowColour() {
    const int value = GetValue();
    QColor colour = Qt::black;
    if (HasDefault()) colour = value == FDefaultValue ? Qt::blue : Qt::red;
    if (value < FMinimum || value > FMaximum) colour = QColor(0xC0, 0xC0, 0xC0);
    QPalette changed = palette();
    changed.setColor(QPalette::Text, colour);
    setPalette(changed);
}

void TRangeEdit::limitToRange() {
    if (text() == "multiple") return; // several objects with different values
    if (text().isEmpty() && HasDefault()) SetValue(FDefaultValue);
    const int typed = GetValue(), limited = OutputValue();
    const QString entry = text();
    const bool isNumber = Typed().has_value();
    SetValue(limited);
    if (!isNumber)
        TellOfEntry(*this, QString("\"%1\" is not a number: %2 was kept.").arg(entry, text()));
    else if (limited != typed)
        TellOfEntry(*this, QString("Out of range: %1 was taken.").arg(text()));
}

void TRangeEdit::keyPressEvent(QKeyEvent* event) {
    if (KeyCodeOf(*event) == Key::F12 && HasDefault()) SetValue(FDefaultValue);
    QLineEdit::keyPressEvent(event);
}

void TRangeEdit::focusOutEvent(QFocusEvent* event) {
    if (ChangesBox(*event)) limitToRange();
    QLineEdit::focusOutEvent(event);
}

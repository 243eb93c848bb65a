#include "FloatEdit.h"
#include "CommonExceptionsUnit.h"
#include "EntryNotice.h"
#include "NumberInput.h"
#include "TypingPlace.h"
#include <cmath>
#include <QApplication>
#include <QKeyEvent>
#include <QTimer>

TFloatEdit::TFloatEdit(QWidget* parent) : QLineEdit(parent), Fdec(ShownPoint()) {
    KeepOneValueIn(*this);
    setAlignment(Qt::AlignRight);
    SetValue(0);
}

TFloatEdit::TFloatEdit(int digits, double min, double max, QWidget* parent) : TFloatEdit(parent) {
    SetDigits(digits);
    SetMax(max);
    SetMin(min);
}

double TFloatEdit::Rounded(double value) const {
    const double power = std::pow(10.0, Fdigits);
    return std::nearbyint(value * power) / power;
}

std::optional<double> TFloatEdit::Typed() const {
    const auto typed = TypedNumber(text(), Fdigits);
    return typed ? std::optional(QString::fromStdString(*typed).toDouble()) : std::nullopt;
}

double TFloatEdit::GetValue() {
    if (text().isEmpty() || text() == "-") setText("0");
    return std::min(std::max(Typed().value_or(Foldval), Fmin), Fmax);
}

void TFloatEdit::SetValue(double value) {
    if (value > Fmax) value = Fmax;
    if (!(value >= Fmin)) value = Fmin;
    setText(ShownNumber(value, Fdigits));
}

void TFloatEdit::SetDigits(int digits) {
    if (digits == Fdigits) return;
    Fdigits = std::clamp(digits, 0, 18);
    SetValue(GetValue());
}

void TFloatEdit::SetMin(double bound) {
    if (bound == Fmin) return;
    Fmin = Rounded(bound);
    SetValue(GetValue());
}

void TFloatEdit::SetMax(double bound) {
    if (bound == Fmax) return;
    Fmax = Rounded(bound);
    SetValue(GetValue());
}

void TFloatEdit::focusInEvent(QFocusEvent* event) {
    QLineEdit::focusInEvent(event);
    if (ChangesBox(*event))
        Guarded([this] { DoEnter(); });
    else
        Foldval = Typed().value_or(Foldval);
}

void TFloatEdit::focusOutEvent(QFocusEvent* event) {
    if (ChangesBox(*event)) Guarded([this] { DoExit(); });
    QLineEdit::focusOutEvent(event);
}

void TFloatEdit::DoEnter() {
    Foldval = GetValue();
    selectAll();
    OnEnter.Fire();
}

bool TFloatEdit::Check() {
    if (text().isEmpty() || text() == "-") setText("0");
    const auto number = Typed();
    if (number && Rounded(*number) >= Fmin && Rounded(*number) <= Fmax) return true;
    TellOfEntry(*this, QString("Please enter a number from %1 to %2.")
                           .arg(ShownNumber(Fmin, Fdigits), ShownNumber(Fmax, Fdigits)));
    SetValue(Foldval);
    return false;
}

void TFloatEdit::DoExit() {
    if (Check()) {
        OnExit.Fire();
        return SetValue(Rounded(GetValue()));
    }
    QTimer::singleShot(0, this, [this] { // a change of focus can't be refused, only taken back
        if (isVisible()) setFocus();
    });
}

void TFloatEdit::keyPressEvent(QKeyEvent* event) {
    const QString typed = event->text();
    if (typed.isEmpty() || event->key() == Qt::Key_Delete ||
        event->modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        return QLineEdit::keyPressEvent(event);
    Guarded([&] {
        if (event->key() == Qt::Key_Escape) {
            SetValue(Foldval);
            selectAll();
        }
        OnKeyPress.Fire(typed.front().toLatin1());
        if (typed.front().unicode() < 32 || KeyPress(typed.front()))
            QLineEdit::keyPressEvent(event);
    });
}

bool TFloatEdit::KeyPress(QChar key) {
    static const QString kPoints = ".,", kKeys = "0123456789+-' " + kPoints;
    if (isReadOnly()) return false;
    if (!kKeys.contains(key)) {
        QApplication::beep();
        return false;
    }
    const int start = hasSelectedText() ? selectionStart() : cursorPosition();
    const QString kept = text().remove(start, selectionLength());
    if (key == '-' && (kept.contains('-') || Fmin > 0 || start > 0)) return false;

    const QString next = QString(kept).insert(start, key); // is rounded when the box is left
    const bool opensDecimals = Fdigits > 0 && next.size() == 1 && kPoints.contains(key);
    if (next != "-" && !opensDecimals) return true;
    selectAll();
    insert(next == "-" ? QString("-0") : QString("0") + key + "0");
    setSelection(static_cast<int>(text().size()) - 1, 1);
    return false;
}

#pragma once
#include "Event.h"
#include <optional>
#include <QLineEdit>

// A text box for one number between two bounds, shown with a fixed count of decimals and the
// region's decimal separator. It takes only the keys of numbers. When the box is left with what is
// no number or out of bounds, it says so, takes back the value that it had when it was entered, and
// keeps the focus; Escape brings that value back too.
class TFloatEdit : public QLineEdit {
public:
    explicit TFloatEdit(QWidget* parent = nullptr);
    TFloatEdit(int digits, double min, double max, QWidget* parent = nullptr);

    double GetValue();                   // within the bounds; an empty text becomes "0"
    std::optional<double> Typed() const; // as it stands; none for what is no number
    void SetValue(double value);
    bool Check(); // false: what was typed has been refused, and the former value is back
    int Digits() const { return Fdigits; }
    void SetDigits(int digits); // 0 to 18
    double Min() const { return Fmin; }
    double Max() const { return Fmax; }
    void SetMin(double bound); // the bounds are rounded to the decimals
    void SetMax(double bound);

    Event<> OnEnter;        // after the value has been noted and the text selected
    Event<> OnExit;         // for what is not refused, before it is rounded
    Event<char> OnKeyPress; // for every character, also one that is then discarded

protected:
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void DoEnter();
    void DoExit();
    bool KeyPress(QChar key); // true: the character goes into the text
    double Rounded(double value) const;

    int Fdigits = 1;
    double Fmin = 0, Fmax = 99999999.9, Foldval = 0;
    QChar Fdec;
};

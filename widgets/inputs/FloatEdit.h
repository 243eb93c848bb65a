#pragma once
#include "Event.h"
#include <optional>
#include <QLineEdit>

// A text box for one number between two bounds, shown with a fixed count of decimals and the
// region's decimal separator. It takes only the keys that keep its text a number. A text out of
// bounds becomes the nearer bound when the box is left, and the box keeps the focus; Escape brings
// back the value that it had when it was entered.
class TFloatEdit : public QLineEdit {
public:
    explicit TFloatEdit(QWidget* parent = nullptr);
    TFloatEdit(int digits, double min, double max, QWidget* parent = nullptr);

    double GetValue(); // within the bounds; an empty text becomes "0"
    void SetValue(double value);
    int Digits() const { return Fdigits; }
    void SetDigits(int digits); // 0 to 18
    double Min() const { return Fmin; }
    double Max() const { return Fmax; }
    void SetMin(double bound); // the bounds are rounded to the decimals
    void SetMax(double bound);

    Event<> OnEnter;        // after the value has been noted and the text selected
    Event<> OnExit;         // before the text is checked: it sees the number as typed
    Event<char> OnKeyPress; // for every character, also one that is then discarded

protected:
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void DoEnter();
    void DoExit();
    bool KeyPress(QChar key); // true: the character goes into the text
    void Refuse(double instead);
    double Rounded(double value) const;
    std::optional<double> Parsed() const;

    int Fdigits = 1;
    double Fmin = 0, Fmax = 99999999.9, Foldval = 0;
    QChar Fdec;
};

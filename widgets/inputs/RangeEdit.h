#pragma once
#include <optional>
#include <QLineEdit>

// An edit box for a number that is stored as an integer with implied decimals and held to a range.
// A default, where there is one, comes back with F12; the colour tells whether the value is the
// default (blue), typed (red) or out of range (silver).
class TRangeEdit : public QLineEdit {
public:
    static constexpr int kNoDefault = -999;

    explicit TRangeEdit(QWidget* parent = nullptr);

    int Minimum() const { return FMinimum; }
    int Maximum() const { return FMaximum; }
    int Decimal() const { return FDecimal; }
    int DefaultValue() const { return FDefaultValue; }
    void SetRange(int minimum, int maximum);
    void SetDecimal(int decimals);
    void SetDefaultValue(int value);

    int GetValue() const; // as typed, whatever the range; the last one for what is no number
    void SetValue(int value);
    int OutputValue() const; // within the range; an empty text is the default
    void limitToRange();     // shows the value as it counts; also done when the focus leaves

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    bool HasDefault() const { return FDefaultValue != kNoDefault; }
    void ShowColour();
    std::optional<int> Typed() const;

    int FValue = 0; // the last one that was set or taken
    int FMinimum = 0, FMaximum = 0, FDecimal = 0, FDefaultValue = kNoDefault;
};

#pragma once
#include "ClockTimes.h"
#include <cstdint>
#include <QDateTimeEdit>
#include <string>

// A picker for a date or a time into which one types as on paper: the whole of it, with any of the
// usual marks. Once left it shows what it took, or beeps and shows its former value again.
class MomentEdit : public QDateTimeEdit {
public:
    void stepBy(int steps) override; // turns the field under the cursor

protected:
    template <typename Value> explicit MomentEdit(Value value) : QDateTimeEdit(value) {
        TakeTextsWhole();
    }
    virtual QDateTime Read(const QString& typed) const = 0; // invalid for what is none

    StepEnabled stepEnabled() const override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void TakeTextsWhole();
    void Take();
    Section FieldAt(int cursor);
};

class DateEdit : public MomentEdit {
public:
    explicit DateEdit(QDate date = QDate::currentDate()) : MomentEdit(date) {}

protected:
    QDateTime Read(const QString& typed) const override;
};

class TimeEdit : public MomentEdit {
public:
    explicit TimeEdit(QTime time = {0, 0}) : MomentEdit(time) {}

protected:
    QDateTime Read(const QString& typed) const override;
};

// Make a text box one for a date, shown as 12/31/2026 in every region, or for a time of day, where
// `read` may be `TypedEndTime`.
void KeepDateIn(QLineEdit& edit);
void KeepTimeIn(QLineEdit& edit, std::string (*show)(int32_t minutes), // empty: none
                std::optional<int32_t> (*read)(std::string_view typed) = TypedTime);

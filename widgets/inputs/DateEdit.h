#pragma once
#include <QDateEdit>

// A date picker that takes a date as people type it, with its separators: "06/01/2028" and
// "6/1/2028" alike.
class DateEdit : public QDateEdit {
public:
    using QDateEdit::QDateEdit;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    bool movedOn = false; // the last key filled a section, and the next one was entered
};

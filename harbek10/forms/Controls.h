#pragma once
#include "DateEdit.h"
#include "SqlGrid.h"
#include "TripTypes.h"
#include <QComboBox>

class QHBoxLayout;
class QLabel;

// The small things that the program's windows are made of. Texts are UTF-8.
namespace harbek {

inline QString Shown(const std::string& text) {
    return QString::fromStdString(text);
}
QString NumberText(double value); // as short as it can be, with the region's separator
QString DateText(TDateTime date); // in the region's short form

void Inform(const std::string& text);
void Refuse(const std::string& text);
bool Confirm(const std::string& question);     // Yes or No
bool ConfirmLoss(const std::string& question); // the same, where Enter answers No

// Runs a command; an error of the database, a file or the arithmetic is shown with its text. False
// when it failed.
bool Perform(const std::function<void()>& command) noexcept;

// A drop-down list whose items carry ids.
class NameBox : public QComboBox {
public:
    using QComboBox::QComboBox;

    void Fill(const NamedList& items);                       // selects none
    void Fill(const NamedList& items, Id wanted);            // selects that one, else the first
    bool Select(Id id);                                      // none when it is not listed
    Id Chosen() const { return currentData().toLongLong(); } // 0 without a selection
};

// A drop-down list of days and periods.
class TimeBox : public QComboBox {
public:
    using QComboBox::QComboBox;

    // selects that one, else the first
    void Fill(std::vector<TimePeriod> periods, TimeSlot wanted = {});
    TimeSlot Chosen() const {
        return currentIndex() >= 0 ? TimeSlot(FTime[currentIndex()]) : TimeSlot{};
    }

private:
    std::vector<TimePeriod> FTime;
};

class DateBox : public DateEdit {
public:
    explicit DateBox(TDateTime day = Today());
    TDateTime Day() const;
    void SetDay(TDateTime day); // without a signal
};

NamedList NamesOf(const Rows& listed); // of rows with "ID" and "Name"
NamedList Headed(const Named& first, NamedList rest);

QLineEdit* TextBox(int length, const std::string& text = "");
QLabel* PlainLabel(const QString& text = {}); // never reads its text as markup
QLabel* Heading(const QString& text = {});
// a null stands for the room that is left
QHBoxLayout* InRow(std::initializer_list<QWidget*> controls);

// ---- columns of a grid; without a share they fit their texts ----
SqlColumn Words(const std::string& field, const QString& title, double share = 0);
SqlColumn Figure(const std::string& field, const QString& title, double share = 0); // centred
SqlColumn Entry(const std::string& field, const QString& title, double share, int decimals,
                double min, double max);
SqlColumn Tick(const std::string& field, const QString& title, double share = 0);
SqlCellLook RedWhenTicked(const SqlRow& row, const SqlColumn& column);

} // namespace harbek

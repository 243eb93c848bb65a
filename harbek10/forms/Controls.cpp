#include "Controls.h"
#include "CodePageText.h"
#include "CommonExceptionsUnit.h"
#include "GeneralNumber.h"
#include "NumberInput.h"
#include "Prompts.h"
#include "RegionalFormats.h"
#include <QtWidgets>

namespace harbek {

QString NumberText(double value) {
    return Shown(General(value)).replace('.', ShownPoint());
}

QString DateText(TDateTime date) {
    return Shown(DateToDisplayText(true, date));
}

void Inform(const std::string& text) {
    Prompts().Message({FromDisplay(text)});
}

void Refuse(const std::string& text) {
    Prompts().Message({FromDisplay(text), mtError});
}

bool Confirm(const std::string& question) {
    return Prompts().Message({FromDisplay(question), mtConfirmation, mbYes | mbNo}) == mrYes;
}

bool ConfirmLoss(const std::string& question) {
    return Prompts().Message({.text = FromDisplay(question),
                              .type = mtConfirmation,
                              .buttons = mbYes | mbNo,
                              .defaultResult = mrNo}) == mrYes;
}

bool Perform(const std::function<void()>& command) noexcept {
    bool done = false;
    Guarded([&] {
        try {
            command();
            done = true;
        } catch (const TPonError& error) { Refuse(error.Message); }
    });
    return done;
}

// ---- lists and dates ----

void NameBox::Fill(const NamedList& items) {
    clear();
    for (const Named& item : items) addItem(Shown(item.name), static_cast<qlonglong>(item.id));
    setCurrentIndex(-1);
}

void NameBox::Fill(const NamedList& items, Id wanted) {
    Fill(items);
    if (!Select(wanted)) setCurrentIndex(0);
}

bool NameBox::Select(Id id) {
    setCurrentIndex(findData(static_cast<qlonglong>(id)));
    return currentIndex() >= 0;
}

void TimeBox::Fill(std::vector<TimePeriod> periods, TimeSlot wanted) {
    clear();
    FTime = std::move(periods);
    for (const TimePeriod& time : FTime) {
        addItem(Shown(time.name));
        if (time == wanted) setCurrentIndex(count() - 1);
    }
}

DateBox::DateBox(TDateTime day) {
    setDisplayFormat(Shown(Regional().shortDate)); // as DateText
    setCalendarPopup(true);
    setKeyboardTracking(false);
    SetDay(day);
}

TDateTime DateBox::Day() const {
    return EncodeDateTime({date().year(), date().month(), date().day()});
}

void DateBox::SetDay(TDateTime day) {
    const QSignalBlocker quiet(this);
    const DateFields fields = DecodeDateTime(day);
    setDate({fields.year, fields.month, fields.day});
}

NamedList NamesOf(const Rows& listed) {
    NamedList names;
    for (const SqlRow& row : listed) names.push_back({row.Int("ID"), row.Text("Name")});
    return names;
}

NamedList Headed(const Named& first, NamedList rest) {
    rest.insert(rest.begin(), first);
    return rest;
}

// ---- texts and rows ----

QLineEdit* TextBox(int length, const std::string& text) {
    auto* box = new QLineEdit;
    // what a file brought is never cut
    box->setMaxLength(std::max<int>(length, Shown(text).size()));
    box->setText(Shown(text));
    return box;
}

QLabel* PlainLabel(const QString& text) {
    auto* label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    return label;
}

QLabel* Heading(const QString& text) {
    QLabel* label = PlainLabel(text);
    QFont bold = label->font();
    bold.setBold(true);
    label->setFont(bold);
    return label;
}

QHBoxLayout* InRow(std::initializer_list<QWidget*> controls) {
    auto* row = new QHBoxLayout;
    for (QWidget* control : controls) control ? row->addWidget(control) : row->addStretch(1);
    return row;
}

// ---- columns ----

SqlColumn Words(const std::string& field, const QString& title, double share) {
    return {field, title, share};
}

SqlColumn Figure(const std::string& field, const QString& title, double share) {
    return {.field = field,
            .title = title,
            .share = share,
            .alignment = Qt::AlignHCenter,
            .text = [field](const SqlRow& row) {
                return std::holds_alternative<double>(row[field]) ? NumberText(row.Real(field))
                                                                  : Shown(row.Text(field));
            }};
}

SqlColumn Entry(const std::string& field, const QString& title, double share, int decimals,
                double min, double max) {
    return {field,
            title,
            share,
            Qt::AlignHCenter,
            decimals > 0 ? SqlColumn::Kind::Real : SqlColumn::Kind::Whole,
            true,
            false,
            decimals,
            min,
            max};
}

SqlColumn Tick(const std::string& field, const QString& title, double share) {
    return {field, title, share, Qt::AlignHCenter, SqlColumn::Kind::Check, true};
}

SqlCellLook RedWhenTicked(const SqlRow& row, const SqlColumn& column) {
    return column.kind == SqlColumn::Kind::Check && row.Int(column.field) ? SqlCellLook{Qt::red}
                                                                          : SqlCellLook{};
}

} // namespace harbek

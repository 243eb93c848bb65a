#pragma once
#include "EntryNotices.h"
#include "PasteKey.h"
#include "PonPropUnit.h"
#include "RangeEdit.h"
#include "SuiteApplication.h"
#include <cmath>
#include <gtest/gtest.h>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QLineEdit>
#include <QLocale>
#include <QPointer>
#include <QStackedWidget>
#include <QTableView>
#include <QTabWidget>
#include <QTest>

// What people type and paste into boxes for numbers, and all that they can mean by it; nothing:
// every box refuses it.
struct TypedText {
    const char* typed;
    std::vector<double> meanings;
};

inline const std::vector<TypedText>& TypedTexts() {
    static const std::vector<TypedText> texts = {
        {"7", {7}},
        {" 7 ", {7}},
        {"+7", {7}},
        {"-2,25", {-2.25}},
        {"0,925", {0.925}},
        {"0.925", {0.925}},
        {",5", {0.5}},
        {".5", {0.5}},
        {"5.", {5}},
        {"12,5", {12.5}},
        {"12.5", {12.5}},
        {"69,95", {69.95}},
        {"1250", {1250}},
        {"1 250", {1250}},
        {"1'250", {1250}},
        {"1\u00A0250", {1250}},
        {"1\u202F250", {1250}},
        {"1\u2019250", {1250}},
        {"1.250,5", {1250.5}},
        {"1,250.5", {1250.5}},
        {"1.250.000", {1250000}},
        {"1.051", {1.051, 1051}},
        {"1,051", {1.051, 1051}},
        {"2.5.5", {}},
        {"600+50", {}},
        {"12 50", {}},
        {"--5", {-5}}, // where the second sign can't be typed
        {"3-", {}},
        {"12,5,", {}},
        {"1,250.000.000", {}},
        {"?", {}},
    };
    return texts;
}

constexpr QLocale::Language kTypingLanguages[] = {QLocale::English, QLocale::German,
                                                  QLocale::French, QLocale::Turkish};

// Speaks another language for a while, as a program does that is started in it.
class SpokenLanguage {
public:
    explicit SpokenLanguage(QLocale::Language language, DecimalSign decimals = DecimalSign::Point) {
        QLocale::setDefault(language);
        SetThisProgram({.decimals = decimals});
    }
    ~SpokenLanguage() {
        QLocale::setDefault(formerLanguage);
        SetThisProgram(formerProgram);
    }

private:
    const QLocale formerLanguage;
    const ProgramIdentity formerProgram = ThisProgram();
};

// Whether a field that showed `before` may show `after` once it has been left: what was typed, to
// its decimals or its nearer limit, or `before` again.
inline bool IsWhatWasTyped(const TypedText& text, const QString& before, const QString& after,
                           double least = -HUGE_VAL, double most = HUGE_VAL) {
    const bool atALimit = after == "0" || after == "9999.99"; // of the emission factors
    if (after == before || atALimit) return true;
    bool plain = false;
    const double shown = QString(after).remove('%').replace(',', '.').toDouble(&plain);
    const auto decimals =
        after.contains('.') || after.contains(',')
            ? after.size() - 1 - std::max(after.lastIndexOf('.'), after.lastIndexOf(','))
            : 0;
    const double half = 0.5000001 * std::pow(10, -static_cast<double>(decimals));
    return plain && std::ranges::any_of(text.meanings, [&](double meant) {
               return std::abs(std::clamp(meant, least, most) - shown) <= half;
           });
}

inline void TypeOrPaste(QWidget& target, const char* text) {
    const QString typed = QString::fromUtf8(text);
    if (typed == QString::fromLatin1(typed.toLatin1())) return QTest::keyClicks(&target, typed);
    QApplication::clipboard()->setText(typed); // nobody has a key for it
    PressPaste(target);
}

// Types everything into the first cell of each row for numbers, each text in another language than
// the one before and than in the row before.
inline void HoldToTheLaw(TPropSheet& sheet) {
    for (int row = 1; row < sheet.RowCount(); ++row)
        for (std::size_t turn = row; const TypedText& text : TypedTexts()) {
            const SpokenLanguage spoken(kTypingLanguages[turn++ % std::size(kTypingLanguages)]);
            const TRowInfo info = sheet.RowInfo(row);
            const auto type = info.RowType;
            if (type != riNumber && type != riDecimal && type != riOverride && type != riOverDec)
                break;
            sheet.setFocus();
            sheet.FocusCellAt(1, row, true);
            if (sheet.InputMode() != imEdit || sheet.Col() != 1 || sheet.Row() != row) break;
            const std::string before = sheet.GetCells(1, row);
            TypeOrPaste(*QApplication::focusWidget(), text.typed);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
            EXPECT_TRUE(Told().ends_with(sheet.GetCells(1, row) + " was taken.") ||
                        IsWhatWasTyped(text, before.c_str(), sheet.GetCells(1, row).c_str()))
                << info.RowLabel << ": " << text.typed << " became " << sheet.GetCells(1, row)
                << ", from " << before;
        }
}

// The same for each column of a table.
inline void HoldToTheLaw(QTableView& table) {
    for (int column = 0; column < table.model()->columnCount(); ++column)
        for (const TypedText& text : TypedTexts()) {
            const QModelIndex cell = table.model()->index(0, column);
            if (!(cell.flags() & Qt::ItemIsEditable) || table.isColumnHidden(column)) break;
            const QString before = cell.data().toString();
            table.setCurrentIndex(cell);
            table.edit(cell);
            auto* editor = qobject_cast<QLineEdit*>(table.indexWidget(cell));
            if (!editor) break;
            editor->selectAll();
            TypeOrPaste(*editor, text.typed);
            QTest::keyClick(editor, Qt::Key_Return);
            const QString after = table.model()->index(0, column).data().toString();
            EXPECT_TRUE(after == text.typed || IsWhatWasTyped(text, before, after))
                << "column " << column << ": " << text.typed << " became " << after.toStdString()
                << ", from " << before.toStdString();
        }
}

// The boxes of a window in which one can type, on all its pages.
class TypedFields {
public:
    explicit TypedFields(QWidget& window) : window(window) {
        for (QLineEdit* box : window.findChildren<QLineEdit*>())
            if (BringToFront(*box)) boxes.push_back(box);
    }

    // Types everything into every box and table, and `last` into the boxes at the end.
    void HoldToTheLaw(const TypedText& last) {
        const QWidgetList all = window.findChildren<QWidget*>();
        const std::vector<QPointer<QWidget>> present(all.begin(), all.end()); // notices may go
        for (const QPointer<QWidget>& table : present) {
            if (!table || !BringToFront(*table)) continue;
            if (auto* sheet = dynamic_cast<TPropSheet*>(table.get())) ::HoldToTheLaw(*sheet);
            if (auto* view = qobject_cast<QTableView*>(table.get())) ::HoldToTheLaw(*view);
        }
        for (QLineEdit* box : boxes) {
            SCOPED_TRACE(Name(*box));
            if (TakesOtherThings(*box)) continue;
            for (const TypedText& text : TypedTexts()) Try(*box, text);
            Try(*box, last);
        }
    }
    QStringList Texts() const {
        QStringList texts;
        for (const QLineEdit* box : boxes) texts << Name(*box).c_str() + (": " + box->text());
        return texts;
    }

private:
    static bool BringToFront(QWidget& field) {
        for (QWidget* page = &field; page; page = page->parentWidget())
            if (auto* pages = qobject_cast<QStackedWidget*>(page->parentWidget())) {
                auto* tabs = qobject_cast<QTabWidget*>(pages->parentWidget());
                tabs ? tabs->setCurrentWidget(page) : pages->setCurrentWidget(page);
            }
        const auto* box = qobject_cast<QLineEdit*>(&field);
        const bool isDate = qobject_cast<QDateTimeEdit*>(field.parentWidget()) != nullptr;
        const bool isCell = box && dynamic_cast<TPropSheet*>(box->parentWidget()->parentWidget());
        return field.isVisible() && field.isEnabled() && !(box && box->isReadOnly()) && !isDate &&
               !isCell;
    }
    static std::string Name(const QLineEdit& box) {
        const QPoint at = box.mapTo(box.window(), QPoint());
        return "box at " + std::to_string(at.x()) + "," + std::to_string(at.y());
    }
    static QString Enter(QLineEdit& box, const char* text) { // and leaves it; what the box took
        QWidget* keys = box.focusProxy() ? box.focusProxy() : &box;
        keys->setFocus();
        box.selectAll();
        TypeOrPaste(*keys, text);
        QString taken = box.text();
        keys->clearFocus();
        QApplication::processEvents(); // some take the focus back
        return taken;
    }
    static bool TakesOtherThings(QLineEdit& box) { // names, or dates and times
        const QString before = box.text();
        for (const char* other : {"word", "7:15", "6/1/2028"}) Enter(box, other);
        if (box.text() == before) return false;
        box.setText(before);
        return true;
    }
    static void Try(QLineEdit& box, const TypedText& text) {
        if (!BringToFront(box)) return;
        const QString before = box.text(), typed = QString::fromUtf8(text.typed);
        const QString taken = Enter(box, text.typed);
        const bool isFull = taken.size() < typed.size() && typed.startsWith(taken);
        if (isFull || box.text() == typed) return; // whether it is stored, the next look will tell
        double least = -HUGE_VAL, most = HUGE_VAL;
        if (const auto* range = dynamic_cast<TRangeEdit*>(&box)) {
            const double unit = std::pow(10, range->Decimal());
            least = range->Minimum() / unit;
            most = range->Maximum() / unit;
        }
        EXPECT_TRUE(IsWhatWasTyped(text, before, box.text(), least, most))
            << text.typed << " became " << box.text().toStdString() << ", from "
            << before.toStdString();
    }

    QWidget& window;
    std::vector<QLineEdit*> boxes;
};

#include "NumberInput.h"
#include "StoredText.h"
#include "SuiteApplication.h"
#include "TypedNumbers.h"
#include <QApplication>
#include <QLineEdit>
#include <QLocale>
#include <QPointer>
#include <QPushButton>
#include <QTimer>
#include <QToolTip>

// Numbers are shown in Western digits everywhere, and so is their point.
static QChar RegionPoint() {
    return QLocale().decimalPoint() == "," ? ',' : '.';
}

QChar ShownPoint() {
    return ThisProgram().decimals == DecimalSign::Point ? '.' : RegionPoint();
}

QString ShownNumber(double value, int decimals) {
    QString text = QString::number(value, 'f', decimals);
    if (text.toDouble() == 0) text.remove('-');
    return text.replace('.', ShownPoint());
}

std::optional<std::string> TypedNumber(const QString& typed, int decimals) {
    return PlainNumber(StoredText(typed),
                       {decimals, ShownPoint().toLatin1(), RegionPoint().toLatin1()});
}

void KeepReadable(QLineEdit& edit, std::function<std::optional<QString>(const QString&)> read) {
    QObject::connect(&edit, &QLineEdit::editingFinished, &edit, [&edit, read = std::move(read)] {
        if (!edit.isModified()) return;
        if (const auto plain = read(edit.text().trimmed())) {
            edit.setText(*plain); // from here on nothing before can be undone
            edit.setModified(true);
        } else {
            QApplication::beep();
            TellBelow(edit, '"' + edit.text() + "\" can't be read.");
            while (edit.isUndoAvailable()) edit.undo();
        }
    });
}

namespace {

// What a box has said since its user went from it straight to a button.
struct Told {
    QPointer<QWidget> window; // the box of a table's cell is gone by then
    QPoint below;
    QString text;
} told;

void Show(const Told& said) {
    QTimer::singleShot(0, said.window, [said] { // a change of focus closes every tip
        if (!qobject_cast<QPushButton*>(QApplication::focusWidget())) told = {};
        if (said.window->isVisible()) QToolTip::showText(said.below, said.text, said.window);
    });
}

} // namespace

void TellBelow(QWidget& box, const QString& text) {
    told = {box.window(), box.mapToGlobal(box.rect().bottomLeft()), text};
    Show(told);
}

bool TellAgainIn(const QWidget& window) {
    const Told said = std::exchange(told, {});
    if (said.window != &window) return false;
    Show(said);
    return true;
}

void SelectAllByTwoClicks(QLineEdit& edit) {
    class TwoClicks : public QObject {
    public:
        explicit TwoClicks(QLineEdit& box) : QObject(&box), edit(box) {}
        bool eventFilter(QObject*, QEvent* event) override {
            const bool twoClicks = event->type() == QEvent::MouseButtonDblClick;
            if (twoClicks) edit.selectAll();
            return twoClicks;
        }

    private:
        QLineEdit& edit;
    };
    edit.installEventFilter(new TwoClicks(edit));
}

void KeepNumberIn(QLineEdit& edit, int decimals) {
    SelectAllByTwoClicks(edit);
    KeepReadable(edit, [decimals](const QString& typed) -> std::optional<QString> {
        const auto number = TypedNumber(typed, decimals);
        if (!number) return std::nullopt;
        const QString text = QString::fromStdString(*number);
        const auto point = text.indexOf('.');
        const bool fits = point < 0 || text.size() - point - 1 <= decimals;
        return fits ? text : QString::number(text.toDouble(), 'f', decimals);
    });
}

#include "TextBoxes.h"
#include "EntryNotice.h"
#include "StoredText.h"
#include "SuiteApplication.h"
#include <algorithm>
#include <QEvent>
#include <QFileDialog>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRegularExpression>

namespace {

const QRegularExpression kLineBreaks("[\\r\\n\\x{2028}\\x{2029}]+"),
    kBetweenNumbers("(?<=\\d)" + kLineBreaks.pattern() + "(?=\\d)"); // a blank would join them

// Only a paste brings line breaks into a box of one line. It is taken back and repeated without;
// what the text had before stays.
void LeaveOutLineBreaks(QLineEdit& box) {
    const QString edited = box.text();
    if (!edited.contains(kLineBreaks) || box.isRedoAvailable()) return;
    const int end = box.cursorPosition();
    QSignalBlocker quiet(box);
    box.undo();
    const int start = box.hasSelectedText() ? box.selectionStart() : box.cursorPosition();
    const QString added = edited.mid(start, std::max(end - start, 0));
    if (added.contains(kLineBreaks)) {
        quiet.unblock();
        box.insert(added.trimmed().replace(kBetweenNumbers, ", ").replace(kLineBreaks, " "));
    } else {
        while (box.isRedoAvailable()) box.redo();
    }
}

void NameWhatFilesLack(QWidget& box, const QString& text) {
    QString lacking;
    for (const QChar letter : text)
        if (letter != '?' && StoredText(letter) == "?" && !lacking.contains(letter))
            lacking += letter;
    if (lacking.isEmpty()) return;
    TellWhileTyping(
        box, QString("Files hold Western letters only: \"%1\" is stored as \"?\".").arg(lacking));
}

class TextBoxes : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() != QEvent::Polish) return false;
        if (auto* line = qobject_cast<QLineEdit*>(watched))
            connect(line, &QLineEdit::textEdited, line, [line] {
                LeaveOutLineBreaks(*line);
                const bool isFileName = qobject_cast<QFileDialog*>(line->window());
                if (!isFileName && KeepsWesternLetters()) NameWhatFilesLack(*line, line->text());
            });
        if (auto* lines = qobject_cast<QPlainTextEdit*>(watched))
            connect(lines, &QPlainTextEdit::textChanged, lines, [lines] {
                if (lines->hasFocus() && !lines->isReadOnly() && KeepsWesternLetters())
                    NameWhatFilesLack(*lines, lines->toPlainText());
            });
        return false;
    }

private:
    static bool KeepsWesternLetters() { return ThisProgram().texts == TextStore::WesternLetters; }
};

} // namespace

void WatchTextBoxes(QApplication& application) {
    application.installEventFilter(new TextBoxes(&application));
}

#include "TextBoxes.h"
#include "EntryNotice.h"
#include "NumberInput.h"
#include "StoredText.h"
#include "SuiteApplication.h"
#include <algorithm>
#include <QAction>
#include <QClipboard>
#include <QFileDialog>
#include <QFocusEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QPointer>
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
    if (ThisProgram().texts != TextStore::WesternLetters) return;
    QString lacking;
    for (const QChar letter : text)
        if (letter != '?' && StoredText(letter) == "?" && !lacking.contains(letter))
            lacking += letter;
    if (lacking.isEmpty()) return;
    TellWhileTyping(
        box, QString("Files hold Western letters only: \"%1\" is stored as \"?\".").arg(lacking));
}

void PasteAsByKeys(const QMenu& menu) {
    auto* box = qobject_cast<QLineEdit*>(menu.parentWidget());
    if (!box) return;
    for (QAction* action : menu.actions()) {
        if (!action->text().startsWith(QLineEdit::tr("&Paste"))) continue;
        action->disconnect(box);
        QObject::connect(action, &QAction::triggered, box, [box] {
            QKeyEvent key(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier, QChar(0x16));
            QApplication::sendEvent(box, &key);
        });
    }
}

// The box learns that it has lost the keyboard, so that its cursor stops blinking, but tells nobody
// that its text is complete.
bool StaysInBox(QWidget& widget, QFocusEvent& covered) {
    QLineEdit* box = TextBoxOf(widget);
    if (!box) return false;
    // A list of proposals leaves the box its keyboard, and waits for its answer.
    const QWidget* list = QApplication::activePopupWidget();
    if (list && list->focusProxy() == box) return false;
    const QSignalBlocker quiet(widget), quietBox(box);
    static_cast<QObject&>(widget).event(&covered);
    return true;
}

bool HasNothingToTakeBack(const QObject& box, const QKeyEvent& key) {
    const bool undo = key.matches(QKeySequence::Undo), redo = key.matches(QKeySequence::Redo);
    if (const auto* line = qobject_cast<const QLineEdit*>(&box))
        return (undo && !line->isUndoAvailable()) || (redo && !line->isRedoAvailable());
    const auto* lines = qobject_cast<const QPlainTextEdit*>(&box);
    return lines && ((undo && !lines->document()->isUndoAvailable()) ||
                     (redo && !lines->document()->isRedoAvailable()));
}

bool IsEmpty(QClipboard::Mode clipboard) {
    const QMimeData* copied = QApplication::clipboard()->mimeData(clipboard);
    return !copied || copied->formats().isEmpty();
}

// Nothing has been copied yet, or the program from which it came is closed. A box of several lines
// would read the first format where there is none, and end the program; one of a single line would
// lose what is marked, as the number of a cell.
bool PastesNothing(const QObject& box, const QKeyEvent& key) {
    const bool isBox =
        qobject_cast<const QPlainTextEdit*>(&box) || qobject_cast<const QLineEdit*>(&box);
    if (!isBox || !key.matches(QKeySequence::Paste)) return false;
    const bool selection =
        key.key() == Qt::Key_Insert && key.modifiers() == (Qt::ControlModifier | Qt::ShiftModifier);
    return IsEmpty(selection ? QClipboard::Selection : QClipboard::Clipboard);
}

// The wheel pastes at its release. Its press would mark the text of a cell.
bool PastesNothing(const QObject& page, const QMouseEvent& wheel) {
    return wheel.button() == Qt::MiddleButton &&
           qobject_cast<const QPlainTextEdit*>(page.parent()) && IsEmpty(QClipboard::Selection);
}

class TextBoxes : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* watched, QEvent* event) override {
        switch (event->type()) {
        case QEvent::Polish: Prepare(*watched); return false;
        case QEvent::ShortcutOverride:
            if (!HasNothingToTakeBack(*watched, static_cast<QKeyEvent&>(*event))) return false;
            event->ignore();
            return true;
        case QEvent::KeyPress: return PastesNothing(*watched, static_cast<QKeyEvent&>(*event));
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseButtonRelease:
            return PastesNothing(*watched, static_cast<QMouseEvent&>(*event));
        case QEvent::FocusOut: {
            auto& left = static_cast<QFocusEvent&>(*event);
            return watched->isWidgetType() && !ChangesBox(left) &&
                   StaysInBox(static_cast<QWidget&>(*watched), left);
        }
        default: return false;
        }
    }

private:
    static void Prepare(QObject& widget) {
        if (const auto* menu = qobject_cast<QMenu*>(&widget)) PasteAsByKeys(*menu);
        if (auto* line = qobject_cast<QLineEdit*>(&widget))
            connect(line, &QLineEdit::textEdited, line, [line] {
                LeaveOutLineBreaks(*line);
                const bool isFileName = qobject_cast<QFileDialog*>(line->window());
                if (!isFileName) NameWhatFilesLack(*line, line->text());
            });
        if (auto* lines = qobject_cast<QPlainTextEdit*>(&widget))
            connect(lines, &QPlainTextEdit::textChanged, lines, [lines] {
                if (lines->hasFocus() && !lines->isReadOnly())
                    NameWhatFilesLack(*lines, lines->toPlainText());
            });
    }
};

} // namespace

void WatchTextBoxes(QApplication& application) {
    application.installEventFilter(new TextBoxes(&application));
}

void StoreWhatIsTyped(QWidget& window) {
    const QPointer<QWidget> box = window.focusWidget();
    if (!box) return;
    if (box->hasFocus()) {
        box->clearFocus();
    } else { // another window is in front, so the box has lost the focus already
        QFocusEvent left(QEvent::FocusOut);
        QApplication::sendEvent(box, &left);
    }
    if (box && box->isVisible() && !window.focusWidget()) box->setFocus();
}

QLineEdit* TextBoxOf(QObject& focused) {
    auto* box = qobject_cast<QLineEdit*>(&focused);
    return box ? box : focused.findChild<QLineEdit*>({}, Qt::FindDirectChildrenOnly);
}

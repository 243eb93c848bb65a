#include "TypingPlace.h"
#include "NumberInput.h"
#include "TextBoxes.h"
#include <optional>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPointer>
#include <QStyleHints>
#include <QValidator>

namespace {

constexpr const char* kOneValue = "holdsOneValue";

struct Selection {
    int start, length;
};

Selection SelectionOf(const QLineEdit& box) {
    if (!box.hasSelectedText()) return {box.cursorPosition(), 0};
    return {box.selectionStart(), box.selectionLength()};
}

bool IsOneValue(const QLineEdit& box) { // a validator is the system's own way to say it
    return box.validator() || box.property(kOneValue).toBool();
}

class TypingPlace : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* watched, QEvent* event) override {
        auto* box = qobject_cast<QLineEdit*>(watched);
        switch (event->type()) {
        case QEvent::FocusIn:
        case QEvent::FocusOut:
            if (QLineEdit* focused = TextBoxOf(*watched)) {
                covered = ChangesBox(static_cast<QFocusEvent&>(*event)) ? nullptr : focused;
                if (!covered) entered = focused->text();
            }
            break;
        case QEvent::KeyPress:
        case QEvent::MouseMove:
            if (covered && covered->hasFocus()) covered = nullptr;
            break;
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            if (box) Press(*box, static_cast<QMouseEvent&>(*event));
            break;
        case QEvent::MouseButtonRelease:
            if (box) Release(*box, static_cast<QMouseEvent&>(*event));
            break;
        default: break;
        }
        return false;
    }

private:
    void Press(const QLineEdit& box, const QMouseEvent& press) {
        const bool comesBack = std::exchange(covered, nullptr) == &box;
        const bool isTyped = box.isModified() && box.text() != entered;
        const bool twice = press.type() == QEvent::MouseButtonDblClick;
        pressedAt = press.globalPosition();
        afterClick.reset();
        if (press.button() != Qt::LeftButton) return;
        if (comesBack)
            afterClick = SelectionOf(box);
        else if (IsOneValue(box) && (twice || !isTyped))
            afterClick = Selection{0, box.maxLength()}; // of what the click may fill in
    }

    void Release(QLineEdit& box, const QMouseEvent& release) {
        const bool dragged =
            box.hasSelectedText() && (release.globalPosition() - pressedAt).manhattanLength() >
                                         QGuiApplication::styleHints()->mouseDoubleClickDistance();
        const auto selection = std::exchange(afterClick, std::nullopt);
        if (selection && !dragged) box.setSelection(selection->start, selection->length);
    }

    QString entered;             // what the box held when the user came to it
    QPointer<QLineEdit> covered; // by another window, and its user has done nothing since
    std::optional<Selection> afterClick;
    QPointF pressedAt;
};

} // namespace

void KeepTypingInPlace(QApplication& application) {
    application.installEventFilter(new TypingPlace(&application));
}

void KeepOneValueIn(QLineEdit& box) {
    box.setProperty(kOneValue, true);
}

void LetTypeChoice(QComboBox& list) {
    list.setEditable(true);
    list.setInsertPolicy(QComboBox::NoInsert);
    list.setCompleter(nullptr);
    KeepOneValueIn(*list.lineEdit());
}

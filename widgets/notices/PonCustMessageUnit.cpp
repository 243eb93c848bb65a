#include "PonCustMessageUnit.h"
#include "PictureStore.h"
#include "StoredText.h"
#include <QCheckBox>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QScreen>

namespace {

struct TypeLook {
    const char* caption;
    const char* picture;
};
TypeLook LookOf(MessageType type) {
    switch (type) {
    case mtWarning: return {"Warning", "message-warning"};
    case mtError: return {"Error", "message-error"};
    case mtInformation: return {"Information", "message-information"};
    case mtConfirmation: return {"Confirm", "message-question"};
    default: return {"", ""};
    }
}

} // namespace

TMessageForm::TMessageForm(const MessagePrompt& prompt, QWidget* parent)
    : SuiteDialog(parent), buttons(prompt.buttons) {
    const TypeLook look = LookOf(prompt.type);
    setWindowTitle(*look.caption ? look.caption : QGuiApplication::applicationName());
    if (!prompt.caption.empty()) setWindowTitle(ShownText(prompt.caption));

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(16, 16, 16, 12);
    rows->setSpacing(16);
    rows->setSizeConstraint(QLayout::SetFixedSize);

    rows->addLayout(TextRow(prompt, look.picture));
    rows->addLayout(ButtonRow(prompt));
    SetDefaultResult(prompt.defaultResult != mrNone ? prompt.defaultResult
                                                    : DefaultResult(prompt.buttons));
    if (prompt.dontAskAgain) {
        dontAsk = new QCheckBox("Do not ask again.");
        rows->addWidget(dontAsk, 0, Qt::AlignHCenter);
    }
    if (prompt.top >= 0 || prompt.left >= 0) {
        const QPoint centred =
            screen()->availableGeometry().center() - QRect(QPoint(), sizeHint()).center();
        move(prompt.left >= 0 ? prompt.left : centred.x(),
             prompt.top >= 0 ? prompt.top : centred.y());
    }
}

QLayout* TMessageForm::TextRow(const MessagePrompt& prompt, const char* picture) const {
    auto* message = new QHBoxLayout;
    message->setSpacing(14);
    if (*picture) {
        auto* icon = new QLabel;
        icon->setPixmap(Picture(picture).pixmap(QSize(32, 32), devicePixelRatioF()));
        message->addWidget(icon, 0, Qt::AlignTop);
    }
    auto* text = new QLabel(ShownText(prompt.text));
    text->setTextFormat(Qt::PlainText); // names in it may look like markup
    text->setTextInteractionFlags(Qt::TextSelectableByMouse);
    const int widest = screen()->availableGeometry().width() / 2;
    text->setMinimumHeight(32);
    text->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    if (text->sizeHint().width() > widest) {
        text->setWordWrap(true);
        text->setFixedWidth(widest);
    }
    message->addWidget(text, 1);
    return message;
}

QLayout* TMessageForm::ButtonRow(const MessagePrompt& prompt) {
    auto* row = new QHBoxLayout;
    row->setSpacing(8);
    row->addStretch();
    std::size_t shown = 0;
    for (const MessageButton& button : kMessageButtons) {
        if (!(prompt.buttons & button.bit)) continue;
        auto* control = new QPushButton(
            shown < prompt.captions.size() ? ShownText(prompt.captions[shown]) : button.caption);
        ++shown;
        control->setAutoDefault(false);
        control->setMinimumWidth(84);
        control->setProperty("result", button.result);
        if (button.bit == mbHelp)
            connect(control, &QPushButton::clicked, this, &TMessageForm::HelpRequested);
        else
            connect(control, &QPushButton::clicked, this,
                    [this, result = button.result] { done(result); });
        row->addWidget(control);
    }
    row->addStretch();
    return row;
}

void TMessageForm::SetDefaultResult(int result) {
    for (QPushButton* button : findChildren<QPushButton*>()) {
        button->setDefault(button->property("result") == result);
        if (button->isDefault()) button->setFocus();
    }
}

void TMessageForm::keyPressEvent(QKeyEvent* event) {
    const QKeySequence pressed(Qt::ALT | static_cast<Qt::Key>(event->key()));
    if (event->modifiers() == Qt::NoModifier && !event->isAutoRepeat())
        for (QPushButton* button : findChildren<QPushButton*>())
            if (!button->shortcut().isEmpty() && button->shortcut() == pressed)
                return button->click();
    QDialog::keyPressEvent(event);
}

bool TMessageForm::DontAskAgain() const {
    return dontAsk && dontAsk->isChecked();
}

void TMessageForm::reject() {
    done(CancelResult(buttons));
}

#pragma once
#include "Prompts.h"
#include "SuiteDialog.h"

class QCheckBox;

// A message with its buttons and, when asked for, the box "Do not ask again.". Esc and the close
// box press the cancel button; exec answers the button's result.
class TMessageForm : public SuiteDialog {
    Q_OBJECT
public:
    explicit TMessageForm(const MessagePrompt& prompt, QWidget* parent = nullptr);
    void SetDefaultResult(int result); // of the button that Enter presses
    bool DontAskAgain() const;
    void reject() override;

Q_SIGNALS:
    void HelpRequested();

protected:
    // a button's underlined letter presses it without Alt, too
    void keyPressEvent(QKeyEvent* event) override;

private:
    QLayout* TextRow(const MessagePrompt& prompt, const char* picture) const;
    QLayout* ButtonRow(const MessagePrompt& prompt);

    unsigned buttons;
    QCheckBox* dontAsk = nullptr;
};

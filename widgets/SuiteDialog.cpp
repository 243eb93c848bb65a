#include "SuiteDialog.h"
#include "CommonExceptionsUnit.h"
#include "EntryNotice.h"
#include "ScreenPlace.h"
#include "TextBoxes.h"
#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QFocusEvent>
#include <QPushButton>

SuiteDialog::SuiteDialog(QWidget* owner, Qt::WindowFlags flags) : QDialog(owner, flags) {}

SuiteDialog::SuiteDialog(QWidget* owner, const QString& title) : QDialog(owner) {
    setWindowTitle(title);
}

void SuiteDialog::setVisible(bool visible) {
    const bool opens = visible && !isVisible();
    if (!visible && isVisible()) // shown again, it stands where the user left it
        for (const Qt::WidgetAttribute chosen : {Qt::WA_Moved, Qt::WA_Resized})
            setAttribute(chosen);
    if (visible)
        for (QPushButton* button : findChildren<QPushButton*>())
            if (!qobject_cast<QDialogButtonBox*>(button->parentWidget()))
                button->setAutoDefault(false);
    if (visible) ScrollWhatIsTooLarge(*this);
    QDialog::setVisible(visible);
    if (visible) KeepInSight(*this);
    if (!opens) return;

    // What is typed first takes the place of the first box's text, as if Tab had led there.
    if (!focusWidget()) focusNextChild(); // the desktop brings the focus later
    QFocusEvent byTab(QEvent::FocusIn, Qt::TabFocusReason);
    if (focusWidget()) QCoreApplication::sendEvent(focusWidget(), &byTab);
}

QDialogButtonBox* SuiteDialog::OkCancelButtons(const QString& ok, const QString& cancel) {
    auto* buttons = new QDialogButtonBox(this);
    if (!ok.isEmpty()) okButton = buttons->addButton(ok, QDialogButtonBox::AcceptRole);
    if (!cancel.isEmpty()) cancelButton = buttons->addButton(cancel, QDialogButtonBox::RejectRole);
    if (QPushButton* first = okButton ? okButton : cancelButton) first->setDefault(true);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] {
        okButton->setFocus(); // Enter leaves it in a box, which has to check its text first
        if (!IsToBeRead(*this)) Guarded([this] { accept(); });
    });
    connect(buttons, &QDialogButtonBox::rejected, this, [this] { Guarded([this] { reject(); }); });
    return buttons;
}

QPushButton* SuiteDialog::CommandButton(const QString& caption, const QString& tip,
                                        std::function<void()> command) {
    auto* button = new QPushButton(caption, this);
    button->setToolTip(tip);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this,
            [command = std::move(command)] { Guarded(command); });
    return button;
}

bool SuiteDialog::EntriesStand() {
    StoreWhatIsTyped(*this); // Enter runs a command while its user is still in a box
    return !IsToBeRead(*this);
}

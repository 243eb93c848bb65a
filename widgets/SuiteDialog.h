#pragma once
#include <functional>
#include <QDialog>

class QDialogButtonBox;
class QPushButton;

// The base of every dialog of the suite.
//
// Enter presses the default button, whichever other button was clicked last; only a button of the
// closing row takes Enter while it has the focus. Layouts get the suite's margins and spacing from
// its style: set none of your own.
//
//     auto* rows = new QVBoxLayout(this);
//     rows->addWidget(...);
//     rows->addWidget(OkCancelButtons());
class SuiteDialog : public QDialog {
public:
    explicit SuiteDialog(QWidget* owner = nullptr, Qt::WindowFlags flags = {});
    SuiteDialog(QWidget* owner, const QString& title);

    void setVisible(bool visible) override;

protected:
    // The closing row: the first button is the default and calls accept(), the second reject(). An
    // empty caption leaves its button out. To check the entries first, override accept(). Where a
    // box has just changed an entry, the first button says so and has to be pressed again.
    QDialogButtonBox* OkCancelButtons(const QString& ok = "&OK", const QString& cancel = "&Cancel");
    // A button for the caller's layout. Its command runs guarded.
    QPushButton* CommandButton(const QString& caption, const QString& tip,
                               std::function<void()> command);
    // A command that acts on what the boxes hold asks this first. False: a box has just changed or
    // refused its entry, and the user gives the command again once he has read why.
    bool EntriesStand();

    QPushButton *okButton = nullptr, *cancelButton = nullptr; // of OkCancelButtons
};

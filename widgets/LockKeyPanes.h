#pragma once
#include <array>
#include <QWidget>

class QLabel;

// "CAP", "NUM" and "SCRL" for a status bar, each lit while its key is locked. Only key events tell
// of the locks, so the panes are dark until the first key is pressed in the program.
class LockKeyPanes : public QWidget {
public:
    explicit LockKeyPanes(QWidget* parent = nullptr);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    std::array<QLabel*, 3> panes;
};

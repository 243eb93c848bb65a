#include "PonProgressWindow.h"
#include "StoredText.h"
#include <QApplication>
#include <QVBoxLayout>

TProgressWindow::TProgressWindow(QWidget* owner)
    : SuiteDialog(owner, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint |
                             Qt::WindowCloseButtonHint) {
    auto* rows = new QVBoxLayout(this);
    rows->setSizeConstraint(QLayout::SetFixedSize);
    const auto bar = [] {
        auto* gauge = new QProgressBar;
        gauge->setRange(0, 100);
        gauge->setFixedHeight(18);
        return gauge;
    };
    Gauge1 = bar();
    Gauge2 = bar();
    for (QLabel*& label : Labels) {
        label = new QLabel;
        label->setMinimumWidth(273);
    }
    btnCancel = new QPushButton("Cancel");
    rows->addWidget(Labels[0]);
    rows->addWidget(Labels[1]);
    rows->addWidget(Gauge1);
    rows->addWidget(Gauge2);
    rows->addWidget(Labels[2]);
    rows->addWidget(Labels[3]);
    rows->addWidget(btnCancel, 0, Qt::AlignHCenter);
    Gauge2->hide();
    connect(btnCancel, &QPushButton::clicked, this, [this] { frmResult = 2; });
}

TProgressWindow::~TProgressWindow() {
    if (isVisible()) hide(); // gives the owner back to its user
}

void TProgressWindow::SetTitle(const std::string& title) {
    setWindowTitle(ShownText(title));
}

void TProgressWindow::SetLabel(int line, const std::string& text) {
    if (line >= 1 && line <= 4) Labels[line - 1]->setText(ShownText(text));
}

// The work holds the event loop, so the window lets waiting events through. Its owner is disabled:
// no command can start.
void TProgressWindow::Step() {
    QCoreApplication::processEvents();
    if (isVisible()) raise();
}

void TProgressWindow::SetTopProgressBar(const TProgressInfo& info) {
    Gauge1->setMaximum(info.MaxPosition);
    Gauge1->setValue(info.CurrentPosition);
    SetLabel(2, info.ProgressMessage);
    Step();
}

void TProgressWindow::SetBottomProgressBar(const TProgressInfo& info) {
    Gauge2->setMaximum(info.MaxPosition);
    Gauge2->setValue(info.CurrentPosition);
    Step();
}

void TProgressWindow::SetPercent(int top, int bottom) {
    Gauge1->setValue(std::min(top, 100));
    if (bottom >= 0) {
        Gauge2->show();
        Gauge2->setValue(std::min(bottom, 100));
    }
    raise();
}

void TProgressWindow::SetNumberOfProgressBarsShown(int count) {
    if (count == 1 || count == 2) Gauge2->setVisible(count == 2);
}

void TProgressWindow::HideCancelButton() {
    btnCancel->hide();
}

bool TProgressWindow::CheckForCancel() {
    QCoreApplication::processEvents();
    return !isVisible() || frmResult == 2;
}

void TProgressWindow::showEvent(QShowEvent* event) {
    frmResult = 0;
    if (parentWidget()) {
        focused = parentWidget()->window()->focusWidget();
        parentWidget()->window()->setEnabled(false);
    }
    setEnabled(true); // a window is disabled along with its owner
    QDialog::showEvent(event);
}

void TProgressWindow::hideEvent(QHideEvent* event) {
    QDialog::hideEvent(event);
    if (!parentWidget()) return;
    parentWidget()->window()->setEnabled(true);
    parentWidget()->window()->activateWindow();
    if (focused) focused->setFocus();
}

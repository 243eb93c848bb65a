#include "ProgressDialog.h"
#include <QPushButton>
#include <QVBoxLayout>

namespace orvik {

ProgressDialog::ProgressDialog(QWidget* owner)
    : SuiteDialog(owner, Qt::Tool | Qt::WindowStaysOnTopHint), bar(new QProgressBar) {
    setWindowTitle("Generating digital video");
    setAttribute(Qt::WA_ShowWithoutActivating);
    QPalette colours = bar->palette();
    colours.setColor(QPalette::Highlight, QColor(26, 211, 100));
    bar->setPalette(colours);
    bar->setMinimumWidth(325);
    bar->setTextVisible(false);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(bar);
    rows->addWidget(CommandButton("Stop", "Ends the video here", [this] { reject(); }), 0,
                    Qt::AlignHCenter);
}

// Below the title bars of both.
void ProgressDialog::showEvent(QShowEvent* event) {
    const int titleBar = style()->pixelMetric(QStyle::PM_TitleBarHeight);
    if (parentWidget()) move(parentWidget()->window()->mapToGlobal(QPoint(0, titleBar)));
    SuiteDialog::showEvent(event);
}

void ProgressDialog::Start(int total) {
    total = std::max(total, 1);
    unitsPerStep = (total - 1) / 100 + 1;
    bar->setRange(0, total / unitsPerStep + 1);
    bar->setValue(0);
    count = 0;
    cancelled = false;
}

void ProgressDialog::Advance(int units) {
    count += units;
    bar->setValue(int(std::clamp<int64_t>(count / unitsPerStep, 0, bar->maximum() - 1)));
}

void ProgressDialog::done(int result) {
    Cancel();
    SuiteDialog::done(result);
}

} // namespace orvik

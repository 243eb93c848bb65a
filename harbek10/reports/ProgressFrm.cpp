#include "ProgressFrm.h"
#include "Arithmetic.h"
#include <QtWidgets>

namespace harbek {

TfrmProgress::Line::Line(int barHeight) : label(new QLabel), bar(new QProgressBar) {
    bar->setFixedSize(313, barHeight);
    bar->setValue(0);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addWidget(label);
    rows->addWidget(bar);
}

void TfrmProgress::Line::SetTitle(const QString& text) {
    label->setText(text);
    label->repaint();
}

void TfrmProgress::Line::SetMaxCount(int steps) {
    FMaxCount = steps;
    SetPosition(0);
}

void TfrmProgress::Line::SetPosition(int step) {
    bar->setValue(FMaxCount > 0 ? Round(step * 100.0 / FMaxCount) : 0);
    bar->repaint();
}

void TfrmProgress::Line::SetMarquee(bool endless) {
    bar->setMaximum(endless ? 0 : 100);
    bar->repaint();
}

int TfrmProgress::Line::Percent() const {
    return bar->value();
}

TfrmProgress::TfrmProgress(QWidget* owner)
    : QWidget(owner, Qt::Tool | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint) {
    setWindowTitle("Pontara Processing");
    setAttribute(Qt::WA_ShowWithoutActivating);
    setPalette(QPalette(palette().color(QPalette::Button), Qt::white));
    Main->setStyleSheet("QProgressBar{text-align:center}QProgressBar::chunk{background:#22b259}");
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(10, 10, 10, 10);
    rows->setSizeConstraint(QLayout::SetFixedSize);
    rows->addWidget(Main);
    rows->addWidget(Detail);
}

void TfrmProgress::SetDetailVisible(bool visible) {
    Detail->SetTitle({});
    Detail->setVisible(visible);
    adjustSize();
    move(screen()->availableGeometry().bottomRight() - QPoint(frameSize().width() + 20, frameSize().height() + 10));
    raise();
}

void TfrmProgress::ShowProgress(bool aShowDetail) {
    const bool painted = KeepVisible && Detail->isVisible();
    Main->SetPosition(0);
    Main->SetTitle({});
    SetDetailVisible(aShowDetail);
    show();
    if (!painted) QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

void TfrmProgress::EndProgress() {
    if (!KeepVisible) hide();
}

} // namespace harbek

#include "ProgressFrm.h"
#include "Arithmetic.h"
#include <QtWidgets>

namespace harbek {

TfrmProgress::Line::Line(int barHeight) : label(new QLabel), bar(new QProgressBar) {
    bar->setFixedSize(313, barHeight);
    bar->setValue(0);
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

TfrmProgress::TfrmProgress(QWidget* owner)
    : QWidget(owner,
              Qt::Tool | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint) {
    setWindowTitle("Pontara Processing");
    setAttribute(Qt::WA_ShowWithoutActivating);
    setPalette(QPalette(palette().color(QPalette::Button), Qt::white));
    main.bar->setStyleSheet(
        "QProgressBar{text-align:center}QProgressBar::chunk{background:#22b259}");
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(10, 10, 10, 10);
    rows->setSizeConstraint(QLayout::SetFixedSize);
    for (QWidget* part : QWidgetList{main.label, main.bar, detail.label, detail.bar})
        rows->addWidget(part);
}

void TfrmProgress::SetDetailVisible(bool visible) {
    SetDetailTitle({});
    detail.label->setVisible(visible);
    detail.bar->setVisible(visible);
    adjustSize();
    move(screen()->availableGeometry().bottomRight() -
         QPoint(frameSize().width() + 20, frameSize().height() + 10));
    raise();
}

void TfrmProgress::ShowProgress(bool aShowDetail) {
    const bool painted = KeepVisible && detail.bar->isVisible();
    SetPosition(0);
    SetTitle({});
    SetDetailVisible(aShowDetail);
    show();
    if (!painted) QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

void TfrmProgress::EndProgress() {
    if (!KeepVisible) hide();
}

} // namespace harbek

#include "viewFrameDrawerPanel.h"
#include <QLayout>
#include <QMouseEvent>
#include <QPainter>

namespace {
constexpr int kHandleWidth = 11, kTickMilliseconds = 10;
constexpr int kArrowOffset = 9; // of the two arrows from the middle
const QColor kHandleColour(241, 241, 241), kArrowColour(0x60, 0x68, 0x70);
} // namespace

TframeDrawerPanel::TframeDrawerPanel(QWidget* owner) : QWidget(owner), FParentForm(owner) {
    setFixedWidth(kHandleWidth);
    setCursor(Qt::PointingHandCursor);
    setToolTip("Slide the panel shut or open");
    animationTimer.setInterval(kTickMilliseconds);
    connect(&animationTimer, &QTimer::timeout, this, [this] { animationTimerTimer(); });
}

void TframeDrawerPanel::imgExpandClick() {
    FSpeed = 1;
    FExpandedWidth = std::max(FExpandedWidth, FParentForm->width());
    FContractedWidth = width();
    if (QLayout* content = FParentForm->layout())
        content->setSizeConstraint(QLayout::SetNoConstraint);
    FParentForm->setMinimumWidth(0);
    animationTimer.start();
}

void TframeDrawerPanel::animationTimerTimer() {
    QRect place = FParentForm->geometry();
    const int remaining =
        FContracted ? FExpandedWidth - place.width() : place.width() - FContractedWidth;
    if (remaining <= 0) {
        FSpeed = 1;
        FContracted = !FContracted;
        animationTimer.stop();
    } else {
        const int growth = std::min(FSpeed, remaining) * (FContracted ? 1 : -1);
        FParentForm->setGeometry(FAnimateFromLeft ? place.adjusted(0, 0, growth, 0)
                                                  : place.adjusted(-growth, 0, 0, 0));
        FSpeed = std::min(2 * FSpeed, FExpandedWidth);
    }
    update();
}

// The arrows point the way that a click moves the handle.
void TframeDrawerPanel::paintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.fillRect(rect(), kHandleColour);
    canvas.fillRect(FAnimateFromLeft ? width() - 1 : 0, 0, 1, height(),
                    palette().color(QPalette::Mid));
    canvas.setRenderHint(QPainter::Antialiasing);
    canvas.setPen(QPen(kArrowColour, 1.5));
    const double x = width() / 2.0, tip = FContracted == FAnimateFromLeft ? 2 : -2;
    for (const int y : {height() / 2 - kArrowOffset, height() / 2 + kArrowOffset})
        canvas.drawPolyline(
            QPolygonF({{x - tip, y - 4.0}, {x + tip, y + 0.0}, {x - tip, y + 4.0}}));
}

void TframeDrawerPanel::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) imgExpandClick();
}

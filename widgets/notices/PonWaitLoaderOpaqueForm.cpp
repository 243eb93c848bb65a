#include "PonWaitLoaderOpaqueForm.h"
#include <QPainter>

TfrmOpaqueWaitWindow::TfrmOpaqueWaitWindow(QWidget& parentForm) : QWidget(&parentForm) {
    hide();
    setFixedSize(400, 200);
    setAccessibleName("Please Wait");
    connect(&animationTimer, &QTimer::timeout, this, [this] {
        FAnimationPosition = FAnimationPosition % 4 + 1;
        update();
    });
}

void TfrmOpaqueWaitWindow::ShowInMiddle() {
    constexpr int kAboveMiddle = 50, kPicturePeriod = 500;
    move((parentWidget()->width() - width()) / 2,
         std::max((parentWidget()->height() - height()) / 2 - kAboveMiddle, 0));
    show();
    raise();
    animationTimer.start(kPicturePeriod);
}

void TfrmOpaqueWaitWindow::paintEvent(QPaintEvent*) {
    const QColor lamps[] = {{0xE0, 0x3A, 0x2A}, {0xFE, 0xAC, 0x0D}, {0x00, 0xB2, 0x59}},
                 dark(0x55, 0x5B, 0x62);
    constexpr int kLitLamp[] = {2, 1, 0, -1}; // green, yellow, red, none
    constexpr int kRadius = 22, kStep = 58;
    const QPointF middle = QRectF(rect()).center();
    QPainter canvas(this);
    canvas.setRenderHint(QPainter::Antialiasing);
    canvas.setPen(Qt::NoPen);
    canvas.setBrush(QColor(0x2B, 0x30, 0x36));
    canvas.drawRoundedRect(QRectF(middle - QPointF(96, 36), middle + QPointF(96, 36)), 18, 18);
    for (int lamp = 0; lamp < 3; ++lamp) {
        canvas.setBrush(lamp == kLitLamp[FAnimationPosition - 1] ? lamps[lamp] : dark);
        canvas.drawEllipse(middle + QPointF((lamp - 1) * kStep, 0), kRadius, kRadius);
    }
}

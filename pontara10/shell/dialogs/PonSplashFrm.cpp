#include "PonSplashFrm.h"
#include "ProgramInfo.h"
#include "RibbonScheme.h"
#include <QApplication>
#include <QDialog>
#include <QPainter>
#include <QPainterPath>
#include <QScreen>
#include <QTimer>

namespace {

constexpr int kWidth = 644, kPictureHeight = 328, kBarHeight = 14, kGap = 3;

// A town's streets from above: the motif of both programs.
void DrawStreets(QPainter& painter, const QColor& street, const QColor& marking) {
    const QPointF routes[][4] = {
        {{250, -20}, {300, 120}, {430, 160}, {680, 60}},
        {{300, 360}, {340, 220}, {480, 180}, {680, 250}},
        {{420, -20}, {440, 100}, {400, 240}, {470, 360}},
        {{560, -20}, {540, 120}, {590, 220}, {560, 360}},
    };
    for (const bool line : {false, true})
        for (const auto& route : routes) {
            QPainterPath path(route[0]);
            path.cubicTo(route[1], route[2], route[3]);
            QPen pen(line ? marking : street, line ? 1.4 : 22, Qt::SolidLine, Qt::FlatCap);
            if (line) pen.setDashPattern({7, 7});
            painter.strokePath(path, pen);
        }
}

void DrawSignal(QPainter& painter, QPointF at) {
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0x18, 0x22, 0x28));
    painter.drawRoundedRect(QRectF(at, QSizeF(30, 78)), 8, 8);
    const QColor lamps[] = {{0x5a, 0x2a, 0x2c}, {0x5c, 0x4c, 0x22}, {0x3c, 0xd6, 0x85}};
    for (int i = 0; i < 3; ++i) {
        painter.setBrush(lamps[i]);
        painter.drawEllipse(at + QPointF(15, 16 + 23 * i), 8.5, 8.5);
    }
}

} // namespace

TfrmSplash::TfrmSplash()
    : QWidget(nullptr, Qt::SplashScreen | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint),
      pb(new QProgressBar(this)) {
    setWindowTitle("Splash");
    setFixedSize(kWidth, kPictureHeight + kBarHeight + kGap);
    pb->setTextVisible(false);
    pb->setGeometry(0, kPictureHeight + kGap, kWidth, kBarHeight);
    pb->setStyleSheet("QProgressBar{background:white;border:1px solid "
                      "#22b259}QProgressBar::chunk{background:#22b259}");
    if (const QScreen* screen = QApplication::primaryScreen())
        move(screen->availableGeometry().center() - rect().center());
    qApp->installEventFilter(this);
    QTimer::singleShot(kMinimumDisplay, this, [this] {
        FMinimumDisplayTimeReached = true;
        Finish();
    });
}

void TfrmSplash::SetImage(Picture picture) {
    image = picture;
    update();
}

void TfrmSplash::ShowProgressBar(bool shown) {
    pb->setVisible(shown);
    setFixedHeight(kPictureHeight + (shown ? kBarHeight + kGap : 0));
}

void TfrmSplash::UpdateProgressBar(const TProgressInfo& info) {
    pb->setMaximum(info.MaxPosition);
    pb->setValue(info.CurrentPosition);
    repaint(); // painted at once, without letting the user into a window that is still being built
}

void TfrmSplash::DoRequestFree() {
    freeRequested = true;
    Finish();
}

bool TfrmSplash::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Show && qobject_cast<QDialog*>(watched)) hide();
    return QWidget::eventFilter(watched, event);
}

void TfrmSplash::Finish() {
    if (!freeRequested || !FMinimumDisplayTimeReached) return;
    close();
    deleteLater();
}

void TfrmSplash::paintEvent(QPaintEvent*) {
    const RibbonScheme scheme = image == imgPontara ? RibbonScheme::Green() : RibbonScheme::Blue();
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setClipRect(0, 0, kWidth, kPictureHeight);
    QLinearGradient ground(0, 0, kWidth, kPictureHeight);
    ground.setColorAt(0, scheme.accent.darker(125));
    ground.setColorAt(1, scheme.accentHover);
    painter.fillRect(0, 0, kWidth, kPictureHeight, ground);
    QColor street = scheme.accent.darker(150), marking = Qt::white;
    street.setAlpha(150);
    marking.setAlpha(150);
    DrawStreets(painter, street, marking);
    DrawSignal(painter, {40, 44});

    QFont name = font();
    name.setPixelSize(54);
    name.setWeight(QFont::DemiBold);
    painter.setFont(name);
    painter.setPen(Qt::white);
    painter.drawText(QPointF(38, 206), image == imgPontara ? "Pontara 10" : "Quillon 10");
    QFont small = font();
    small.setPixelSize(16);
    painter.setFont(small);
    painter.drawText(QPointF(41, 236), image == imgPontara ? "Signal timing and traffic analysis"
                                                           : "Traffic simulation");
    small.setPixelSize(12);
    painter.setFont(small);
    painter.drawText(QPointF(41, 300), QString("Version %1").arg(kProgramBuild));
}

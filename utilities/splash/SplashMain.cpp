#include "SplashMain.h"
#include "PictureStore.h"
#include "ProgramInfo.h"
#include <QCloseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QScreen>

namespace ostrel {
namespace {
constexpr const char* kCaption = "OstrelSplashMain";
constexpr int kOpaque = 255, kStep = 5;
} // namespace

TfrmSplashMain::TfrmSplashMain()
    : QWidget(nullptr, Qt::FramelessWindowHint),
      address(kCaption, [](const ProgramMessage&) { return 0; }) {
    setWindowTitle(kCaption);
    setFixedSize(644, 328);
    setWindowOpacity(0);
    move(screen()->geometry().center() - rect().center());
    address.onClose = [this] { FadeOut(); };
    address.onRaise = [this] { raise(); };
    for (QTimer* timer : {&timerFade, &timerFadeOut}) {
        timer->setTimerType(Qt::PreciseTimer);
        timer->setInterval(10);
    }
    connect(&timerFade, &QTimer::timeout, this, [this] { Fade(kStep); });
    connect(&timerFadeOut, &QTimer::timeout, this, [this] { Fade(-kStep); });
    connect(&timerTerminate, &QTimer::timeout, this, [this] { FadeOut(); });
    timerTerminate.start(30000);
}

void TfrmSplashMain::showEvent(QShowEvent*) {
    if (!timerFade.isActive() && !timerFadeOut.isActive()) timerFade.start();
}

void TfrmSplashMain::closeEvent(QCloseEvent* event) {
    event->ignore();
    FadeOut();
}

void TfrmSplashMain::FadeOut() {
    timerFade.stop();
    if (!timerFadeOut.isActive()) timerFadeOut.start();
}

void TfrmSplashMain::Fade(int step) {
    alpha = std::clamp(alpha + step, 0, kOpaque);
    setWindowOpacity(static_cast<double>(alpha) / kOpaque);
    if (alpha == kOpaque) timerFade.stop();
    if (alpha > 0) return;
    timerFadeOut.stop();
    if (onFadedOut) onFadedOut();
}

// A warrant's curve with hours above and below it, behind the program's name.
void TfrmSplashMain::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(rect(), QColor(0x1d, 0x3a, 0x5f));
    QPainterPath curve({380, 60});
    curve.quadTo({450, 260}, {620, 270});
    painter.strokePath(curve, QPen(QColor(0x7f, 0xa6, 0xd6), 3));
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0x3c, 0xd6, 0x85));
    for (const QPoint hour :
         {QPoint(470, 110), QPoint(510, 160), QPoint(548, 128), QPoint(585, 196)})
        painter.drawEllipse(hour, 6, 6);
    painter.setBrush(QColor(0xe2, 0x57, 0x4c));
    for (const QPoint hour : {QPoint(398, 216), QPoint(436, 252), QPoint(492, 276)})
        painter.drawEllipse(hour, 5, 5);

    Picture("ostrel").paint(&painter, {44, 60, 72, 72});
    const auto write = [&](int baseline, int pixels, QFont::Weight weight, const QString& text) {
        QFont letters = font();
        letters.setPixelSize(pixels);
        letters.setWeight(weight);
        painter.setFont(letters);
        painter.drawText(46, baseline, text);
    };
    painter.setPen(Qt::white);
    write(196, 48, QFont::DemiBold, "Ostrel 10");
    painter.setPen(QColor(0xc9, 0xd9, 0xee));
    write(228, 17, QFont::Normal, "Signal and all-way stop warrants");
    write(296, 12, QFont::Normal, QString("Version ") + kProgramBuild);
}

} // namespace ostrel

#include "Splash.h"
#include "PictureStore.h"
#include "ProgramInfo.h"
#include <QtWidgets>

namespace harbek {

TfrmSplash::TfrmSplash()
    : QWidget(nullptr, Qt::SplashScreen | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint) {
    setAttribute(Qt::WA_QuitOnClose, false);
    setFixedSize(643, 328);
    move(screen()->availableGeometry().center() - rect().center());
    qApp->installEventFilter(this);
    QTimer::singleShot(2000, this, &QWidget::close);
}

bool TfrmSplash::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Show && qobject_cast<QDialog*>(watched)) hide();
    return false;
}

void TfrmSplash::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    QLinearGradient ground(rect().topLeft(), rect().bottomRight());
    ground.setColorAt(0, QColor(0x11, 0x47, 0x55));
    ground.setColorAt(1, QColor(0x1f, 0x86, 0x96));
    painter.fillRect(rect(), ground);
    Picture("harbek").paint(&painter, {410, 68, 192, 192});
    painter.setPen(Qt::white);
    const auto write = [&](int baseline, int size, QFont::Weight weight, const QString& text) {
        QFont lettering = font();
        lettering.setPixelSize(size);
        lettering.setWeight(weight);
        painter.setFont(lettering);
        painter.drawText(40, baseline, text);
    };
    write(176, 54, QFont::DemiBold, "Harbek 10");
    write(206, 16, QFont::Normal, "Trip generation");
    write(300, 12, QFont::Normal, QString("Version %1").arg(kProgramBuild));
}

} // namespace harbek

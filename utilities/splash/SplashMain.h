#pragma once
#include "ProgramMessages.h"
#include <QTimer>
#include <QWidget>

namespace ostrel {

// The warrant program's start picture. It fades in, and out when it is asked to close or after 30
// seconds. Other programs find it as "OstrelSplashMain" from its construction on.
class TfrmSplashMain : public QWidget {
public:
    TfrmSplashMain();

    int Alpha() const { return alpha; } // 0 to 255
    std::function<void()> onFadedOut;
    QTimer timerFade, timerFadeOut, timerTerminate;

protected:
    void showEvent(QShowEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void Fade(int step);
    void FadeOut();

    int alpha = 0;
    ProgramWindow address;
};

} // namespace ostrel

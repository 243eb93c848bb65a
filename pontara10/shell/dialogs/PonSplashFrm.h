#pragma once
#include "Progress.h"
#include <QProgressBar>
#include <QWidget>

// Greets while the main window is being built, and stays at least three seconds. It gives way to
// the first question or warning, which it would cover.
class TfrmSplash : public QWidget {
    Q_OBJECT
public:
    enum Picture { imgPontara, imgQuillon };

    TfrmSplash();

    void SetImage(Picture picture);
    void ShowProgressBar(bool shown);
    void UpdateProgressBar(const TProgressInfo& info);
    void DoRequestFree(); // closes and deletes itself when its time has come

    static constexpr int kMinimumDisplay = 3000; // milliseconds

protected:
    void paintEvent(QPaintEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Finish();

    Picture image = imgPontara;
    QProgressBar* pb;
    bool FMinimumDisplayTimeReached = false, freeRequested = false;
};

#pragma once
#include <QTimer>
#include <QWidget>

// The handle at the edge of an overlay view: a click slides the view shut to the handle's own
// width, the next one opens it.
class TframeDrawerPanel : public QWidget {
public:
    // the view that slides; it puts the handle into its layout
    explicit TframeDrawerPanel(QWidget* owner);

    void imgExpandClick();
    void animationTimerTimer();
    bool IsSliding() const { return animationTimer.isActive(); }

    bool FAnimateFromLeft = false; // else the view's right edge stays in place

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    QWidget* const FParentForm;
    QTimer animationTimer;
    int FSpeed = 1; // pixels a tick
    bool FContracted = false;
    int FExpandedWidth = 0, FContractedWidth = 0;
};

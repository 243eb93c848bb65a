#pragma once
#include <QTimer>
#include <QWidget>

// A traffic light that goes through its colours while the user waits; hidden at first.
class TfrmOpaqueWaitWindow : public QWidget {
public:
    explicit TfrmOpaqueWaitWindow(QWidget& parentForm);
    void ShowInMiddle();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QTimer animationTimer;
    int FAnimationPosition = 1; // 1 to 4
};

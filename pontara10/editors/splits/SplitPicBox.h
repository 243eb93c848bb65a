#pragma once
#include "PlanDrag.h"
#include "PonSplitPicUnit.h"
#include <QWidget>

class IMainWindow;

// The split diagram on the screen, as high as its rings need. The end of a phase can be dragged;
// with Ctrl a click swaps a phase with its lead/lag partner; a click on an icon goes to that
// signal.
class SplitPicBox : public QWidget {
public:
    SplitPicBox(IMainWindow& main, QWidget* parent);

    void SetTimePlan(TSTimePlan* plan); // after every change of the network; may be null
    void EndDrag() { drag.End(); }
    const TSplitPic& Picture() const { return splitpic; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void MouseDown(Qt::MouseButton button, QPoint at);
    void MouseMove(QPoint at);
    void SwapDown(bool down);
    // below the line that parts it from the grid
    QPoint InPicture(QPointF at) const { return at.toPoint() - QPoint(0, 1); }

    IMainWindow& Main;
    TSplitPic splitpic;
    PlanDrag drag{*this};
    bool bSwap = false;
};

#pragma once
#include "PlanDrag.h"
#include "TimeSpacePainter.h"
#include <QWidget>

class IMainWindow;

// The picture of a time-space diagram with its panels, and what the mouse does in it: on a signal's
// band it drags the offset or the end of a split, or with Ctrl swaps a leading and a lagging phase;
// elsewhere it scrolls; in the name panel it picks a node or link. The rows must outlive it.
class TimeSpaceView : public QWidget {
public:
    TimeSpaceView(IMainWindow& mainWindow, const TimeSpaceRows& shown);

    TimeSpaceLayout Layout() const { return {size(), rows.net}; }
    int VertScroll() const { return vertScroll; }
    void ScrollBy(int pixels); // as far as there are rows; 0 after they have changed
    int PageScrollStep() const;

    std::function<void(int node, int approach)> OnPicked; // approach 0: the node

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;

private:
    // What a press at a point of the diagram would do.
    struct Target {
        enum Action { Nothing, Scroll, Swap, Split, Offset } action = Nothing;
        TSSignal* signal = nullptr;
        int phase = 0;
    };
    Target TargetAt(QPoint point, bool swapMode) const;
    std::optional<NamePick> PickAt(QPoint point) const;
    int TimeAt(QPoint point) const { return rows.TimeAt(point.x() - Layout().diagram.left()); }
    int DiagramY(QPoint point) const {
        return point.y() - TimeSpaceLayout::kHeaderHeight + vertScroll;
    }
    void ShowCursorAt(QPoint point, bool swapMode);
    void PressDiagram(QPoint point, bool swapMode);
    void DragTo(QPoint point);

    IMainWindow& main;
    const TimeSpaceRows& rows;
    int vertScroll = 0;
    PlanDrag drag{*this};
    const TCTimePlan* dragged = nullptr; // only compared
    std::optional<int> grabbedY;         // of the diagram, while it is dragged up and down
    std::optional<NamePick> picked;
};

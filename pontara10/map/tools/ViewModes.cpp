#include "MapModes.h"
#include "PonMapPanelUnit.h"

namespace {

// Looks for a hot spot wherever the mouse goes. Clicks are the owner's.
class LookAround : public MapTool {
public:
    using MapTool::MapTool;
    void Follow(const PointInfo& mouse, Shift) override { panel.SetLineStat(lsReady, mouse); }
};

// A click that begins another mode where it falls.
class FirstClick : public MapTool {
public:
    FirstClick(TMapPanel6& panel, eLineStat next) : MapTool(panel), next(next) {}
    void Press(const MapClick& click) override { panel.SetLineStat(next, click.point); }

private:
    const eLineStat next;
};

class CentreView : public MapTool {
public:
    using MapTool::MapTool;
    void Press(const MapClick& click) override {
        panel.SetLineStat(lsReady, click.point);
        panel.ZoomCenter(click.point);
    }
};

// Keeps the point of the map that was grabbed under the mouse.
class DragView : public MapTool {
public:
    using MapTool::MapTool;
    void Follow(const PointInfo& mouse, Shift) override {
        panel.SetScrollAbs(line.x1 - mouse.x, line.y1 - mouse.y);
    }
    void Finish(const MapClick& click) override {
        panel.SetLineStat(click.button == Qt::LeftButton ? lsPan : lsReady, click.point);
    }
};

class DragBox : public MapTool {
public:
    using MapTool::MapTool;
    // Whoever drags the frame ends it here; after a click it follows the mouse to the next one.
    void Finish(const MapClick& click) override {
        if (click.dragged) Press(click);
    }
    bool Draws() const override { return true; }
    void Draw(const WorldInfo& world) const override {
        const PointInfo corners[] = {{line.x1, line.y1},
                                     {line.x2, line.y1},
                                     {line.x2, line.y2},
                                     {line.x1, line.y2},
                                     {line.x1, line.y1}};
        LineInfo side;
        for (int i = 0; i < 4; ++i) {
            side.p1 = corners[i];
            side.p2 = corners[i + 1];
            panel.DrawLineXOR2(world, side, 1);
        }
    }
};

class ZoomBox : public DragBox {
public:
    using DragBox::DragBox;
    void Press(const MapClick& click) override {
        panel.SetLineStat(lsReady, click.point);
        panel.DoZoomWindow(line);
    }
};

class RubberBand : public DragBox {
public:
    using DragBox::DragBox;
    void Finish(const MapClick& click) override {
        panel.SetLineStat(lsReady, click.point);
        if (panel.OnRubber) panel.OnRubber(line, click.shift);
    }
};

class PickArea : public DragBox {
public:
    using DragBox::DragBox;
    void Begin(const PointInfo& at) override {
        DragBox::Begin(at);
        panel.ptDev1 = at;
    }
    void Press(const MapClick& click) override {
        panel.SetLineStat(lsReady, click.point);
        panel.ptDev2 = click.point;
    }
};

// A diagram that is released where it was pressed was clicked.
class GrabDiagram : public MapTool {
public:
    using MapTool::MapTool;
    void Follow(const PointInfo& mouse, Shift) override {
        const auto moved = [this](int from, int to) {
            return std::abs(MulDiv(to - from, 4, panel.GetScle())) > 2;
        };
        if (moved(line.x1, mouse.x) || moved(line.y1, mouse.y))
            panel.SetLineStat(lsMovingDiagram, line.p1);
    }
    void Finish(const MapClick& click) override {
        if (panel.HotClick) panel.HotClick();
        panel.SetLineStat(lsReady, click.point);
    }
};

class MoveDiagram : public MapTool {
public:
    using MapTool::MapTool;
    void Finish(const MapClick& click) override {
        CopyPointXY(line.p2, click.point);
        if (panel.OnMove) panel.OnMove(line, click.shift);
        panel.SetLineStat(lsReady, click.point);
    }
};

} // namespace

MapModes ViewModes(TMapPanel6& panel) {
    using enum MapPointer;
    const auto looks = std::make_shared<LookAround>(panel);
    const auto band = std::make_shared<RubberBand>(panel);
    const auto then = [&](eLineStat next) { return std::make_shared<FirstClick>(panel, next); };
    const char* const bandPrompt = "Drag mouse to select multiple intersections.";
    return {
        {lsReady, Arrow, nullptr, looks},
        {lsHotSpot, Hand, nullptr, looks},
        {lsCurvePoint, AllWays, nullptr, looks},
        {lsZoomBox1, Cross, "Select Upper Left Corner of Rectangle to View.", then(lsZoomBox2)},
        {lsZoomBox2, Cross, "Select Lower Right Corner of Rectangle to View.",
         std::make_shared<ZoomBox>(panel)},
        {lsRubberBand, Cross, bandPrompt, band, Lasts::WhileHeld},
        {lsRubberBand2, Cross, bandPrompt, band, Lasts::WhileHeld},
        {lsMoveDiagram, Drag, "Drag mouse to move or release to edit.",
         std::make_shared<GrabDiagram>(panel), Lasts::WhileHeld},
        {lsMovingDiagram, Drag, "Drag diagram to new location.",
         std::make_shared<MoveDiagram>(panel), Lasts::WhileHeld},
        {lsGunshot, Cross, "Select point to center on..", std::make_shared<CentreView>(panel)},
        {lsPan, Hand, "Click to start dragging map.", then(lsPanDrag)},
        {lsPanDrag, Drag, "Drag mouse to move map.", std::make_shared<DragView>(panel),
         Lasts::WhileHeld},
        {lsDevBox1, Cross, "Select Upper Left Corner of Development Area.", then(lsDevBox2)},
        {lsDevBox2, Cross, "Select Lower Right Corner of Development Area.",
         std::make_shared<PickArea>(panel)},
    };
}

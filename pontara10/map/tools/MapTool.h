#pragma once
#include "IntegerGeometry.h"
#include "KeyCodes.h"
#include <QPoint>

class TMapPanel6;

// A button that goes down or up on a map.
struct MapClick {
    PointInfo point; // in the network's units
    QPoint pixel;
    Qt::MouseButton button;
    Shift shift;
    bool dragged = false; // released away from where it was pressed
};

// What the mouse does on a map in one of its modes, and all that must be remembered meanwhile. The
// panel calls the tool of its current mode; the tool ends the mode by TMapPanel6::SetLineStat.
class MapTool {
public:
    explicit MapTool(TMapPanel6& panel) : panel(panel) {}
    MapTool(const MapTool&) = delete;
    MapTool& operator=(const MapTool&) = delete;
    virtual ~MapTool() = default;

    virtual void Begin(const PointInfo& at);   // the mode is entered
    virtual void Press(const MapClick& click); // left alone, it goes to the map's owner
    virtual void Follow(const PointInfo& mouse, Shift shift);
    virtual void Finish(const MapClick&) {} // a button was released

    // A tool that draws follows the mouse to every click, too. It draws by inverting the picture:
    // the panel has it draw the same again before anything changes.
    virtual bool Draws() const { return false; }
    virtual void Draw(const WorldInfo&) const {}

protected:
    TMapPanel6& panel;
    LineInfo line; // from where the mode began to the mouse
};

#pragma once
#include "MapTool.h"

class TMapWnd;
class TSNetwork;

// A tool that changes the network of a map window, by clicks of the left button.
class EditTool : public MapTool {
public:
    explicit EditTool(TMapWnd& map);
    void Press(const MapClick& click) final {
        if (click.button == Qt::LeftButton) Click(click.point, click.shift);
    }

protected:
    virtual void Click(const PointInfo& point, Shift shift) = 0;

    // A street joins a node at its middle, and another street at a round place.
    PointInfo Snapped(const PointInfo& point) const;
    void DrawStreet(const WorldInfo& world, const LineInfo& street) const;
    int StreetPixels(const WorldInfo& world) const;

    TMapWnd& map;
    TSNetwork& net;
};

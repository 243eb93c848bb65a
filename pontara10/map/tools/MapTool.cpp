#include "MapTool.h"
#include "PonMapPanelUnit.h"

void MapTool::Begin(const PointInfo& at) {
    CopyPointXY(line.p1, at);
    CopyPointXY(line.p2, at);
}

void MapTool::Press(const MapClick& click) {
    if (panel.OnMouseDown)
        panel.OnMouseDown(panel.LineStat(), click.button, click.shift, click.point, click.pixel);
}

void MapTool::Follow(const PointInfo& mouse, Shift) {
    CopyPointXY(line.p2, mouse);
}

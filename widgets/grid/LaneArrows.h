#pragma once
#include "LanePictures.h"
#include <QColor>
#include <QPoint>

class QPainter;

struct MovementLanes {
    DirectionEnum movement;
    int lanes;
    // the outermost lane also serves the next movement
    bool sharedRight = false, sharedLeft = false;
};

// An arrow for each lane, kLaneSymbolHeight high, from this corner leftward. They are lines, sharp
// at any resolution.
void DrawLaneArrows(QPainter& canvas, QPoint topRight, const MovementLanes& shown,
                    const QColor& ink = Qt::black);

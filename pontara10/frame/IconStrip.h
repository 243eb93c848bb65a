#pragma once
#include <QImage>
#include <QPainter>

// The small pictures that sheets, diagrams and reports share: 24 x 24, lines without a ground. A
// number is an approach (1 to 9) plus what the picture shows of it:
//
//     0  through                  40  bear left       110  the whole link
//    10, 100  bear right          50  left            120  what comes from upstream
//    20, 90   right               60  sharp left      130  what joins midblock
//    30, 80   sharp right         70  U-turn          140  what leaves midblock
//
// Alone stand 5 for pedestrians, 15 for hold and 35 for a phase without movement.
constexpr int kStripIconSize = 24;
constexpr QColor kStripInk(0x20, 0x28, 0x30);

// At the upper left of the place, or in the middle of its width.
void DrawStripIcon(QPainter& canvas, const QRect& place, int icon, bool centre,
                   QPainter::CompositionMode mode, const QColor& ink = kStripInk);

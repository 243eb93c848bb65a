#pragma once
#include <QImage>
#include <QPainter>

// The small pictures that sheets, diagrams and reports share: 24 x 24, lines without a ground. A
// number is an approach (1 to 9) plus what the picture shows of it:
//   0 through, 10 and 100 bear right, 20 and 90 right, 30 and 80 sharp right, 40 bear left, 50
//   left, 60 sharp left, 70 U-turn; 110 the whole link, 120 what comes from upstream, 130 what
//   joins midblock, 140 what leaves midblock. 5 pedestrians, 15 hold, 35 a phase without movement.
constexpr int kStripIconSize = 24;
constexpr QColor kStripInk(0x20, 0x28, 0x30);

// At the upper left of the place, or in the middle of its width.
void DrawStripIcon(QPainter& canvas, const QRect& place, int icon, bool centre,
                   QPainter::CompositionMode mode, const QColor& ink = kStripInk);

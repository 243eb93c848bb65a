#pragma once

class QPoint;
class QRect;
class QWidget;

// A window's place is that of its inside. The desktop puts the title bar above it, and does not
// always mind if it is off the screen there; so these leave room for one.

// Puts a window's top left corner at a point of the screen, or as near to it as leaves all of the
// window in sight.
void MoveWithinScreen(QWidget& window, const QPoint& corner);
// For a window that has just been shown where Qt put it.
void KeepTitleBarInSight(QWidget& window);
// A place that sticks out of the desktop moves back, one that is larger shrinks.
void PlaceOnDesktop(QWidget& window, const QRect& place);

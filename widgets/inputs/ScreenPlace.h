#pragma once

class QPoint;
class QWidget;

// Puts a window's top left corner at a point of the screen, or as near to it as leaves all of the window in sight.
void MoveWithinScreen(QWidget& window, const QPoint& corner);

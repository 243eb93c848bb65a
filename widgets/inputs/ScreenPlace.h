#pragma once

class QLayout;
class QPoint;
class QRect;
class QSize;
class QWidget;

// A window's place is that of its inside. The desktop puts the title bar above it, and does not
// always mind if it is off the screen there; so these leave room for one.

// Puts a window's top left corner at a point of the screen, or as near to it as leaves all of the
// window in sight.
void MoveWithinScreen(QWidget& window, const QPoint& corner);
// An area without a frame in which a layout, taken from where it was, scrolls.
QWidget* Scrolling(QLayout* contents);
bool ScrollsPage(const QWidget& input); // one of such an area, which the wheel doesn't turn
// For a dialog that is about to be shown: if its contents can't shrink to the screen, as with large
// text on a laptop, they scroll.
void ScrollWhatIsTooLarge(QWidget& dialog);
// For a window that has just been shown where Qt put it: its title bar is on the screen, and so are
// its buttons, as far as it can shrink.
void KeepInSight(QWidget& window);
// A window's least size, or all of a screen that has less: a laptop's with large text.
void SetLeastSize(QWidget& window, const QSize& size);
// A place that sticks out of the desktop moves back, one that is larger shrinks.
void PlaceOnDesktop(QWidget& window, const QRect& place);

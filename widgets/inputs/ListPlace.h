#pragma once
#include <Qt>

class QApplication;
class QMouseEvent;
class QPointF;
class QWidget;

// A list changes only by what is meant for it, in every program:
// - A click beside an open list goes where it points.
// - A blank belongs to the name of an entry that is being typed.
// - The wheel turns no list, date or number that has only come under the pointer.
void KeepListsInPlace(QApplication& application);

// Presses the mouse in a window as the desktop does: what is there now has it until the release.
void PressAt(QWidget& window, const QPointF& onScreen, Qt::MouseButton button,
             const QMouseEvent& mouse);

#pragma once
#include <Qt>

class QApplication;
class QComboBox;
class QMouseEvent;
class QPointF;
class QString;
class QWidget;

// A list changes only by what is meant for it, in every program:
// - A click beside an open list goes where it points.
// - A blank belongs to the name of an entry that is being typed, and an entry whose number or name
//   is typed in full comes before all that only begin so.
// - The wheel turns no list, date or number that has only come under the pointer, and a touch pad
//   turns them by whole notches.
void KeepListsInPlace(QApplication& application);

// Goes on with what is being typed into a list, and answers which entry it means. A mark that no
// entry has is passed over, as in "16:45" for "1645", but no letter: "C-Max" is not "Max". An empty
// list has none: -1.
int SearchList(QComboBox& list, const QString& character);
void EndSearch(); // what is typed next is another entry

// Presses the mouse in a window as the desktop does: what is there now has it until the release.
void PressAt(QWidget& window, const QPointF& onScreen, Qt::MouseButton button,
             const QMouseEvent& mouse);

#pragma once

class QApplication;
class QLineEdit;
class QObject;
class QWidget;

// What all text boxes of a program have in common, beyond what Qt's own do:
// - A cell copied from a spreadsheet leaves its line break behind, and "Paste" in a box's menu does
//   what Ctrl+V does there.
// - A letter that the program's files lack is named as soon as it is typed.
// - A box is not left when a menu or another window comes in front of it: its user goes on where he
//   was.
// - Undo and redo go to the window when nothing has been typed that the box could take back.
void WatchTextBoxes(QApplication& application);

// A box stores its text when it is left. A key, a command or the taskbar doesn't leave it, so
// whoever needs the stored value calls this first.
void StoreWhatIsTyped(QWidget& window);

// Of what has the focus: the box itself, or the one inside a date or a list. Null where there is
// none.
QLineEdit* TextBoxOf(QObject& focused);

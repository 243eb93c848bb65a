#pragma once

class QApplication;
class QWidget;

// What all text boxes of a program have in common, beyond what Qt's own do:
// - A cell copied from a spreadsheet leaves its line break behind, and "Paste" in a box's menu does
//   what Ctrl+V does there.
// - A letter that the program's files lack is named as soon as it is typed.
// - A menu or another window in front of a box is no leaving. Its user goes on where he was.
// - With nothing typed to take back, undo and redo are the window's.
void WatchTextBoxes(QApplication& application);

// A box stores its text when it is left, which a key, a command or the taskbar doesn't do.
void StoreWhatIsTyped(QWidget& window);

#pragma once

class QApplication;

// What all text boxes of a program have in common, beyond what Qt's own do: a cell copied from a
// spreadsheet leaves its line break behind, and a letter that the program's files lack is named as
// soon as it is typed.
void WatchTextBoxes(QApplication& application);

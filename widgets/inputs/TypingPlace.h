#pragma once

class QApplication;

// What is typed after a click takes the place of the number, the date or the cell that was clicked,
// in every program: as long as nothing has been typed since the user came to it, a click selects it
// as a whole. One that only brings the window back leaves the box as it was.
void KeepTypingInPlace(QApplication& application);

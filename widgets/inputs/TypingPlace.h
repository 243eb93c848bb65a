#pragma once

class QApplication;

// What is typed lands where its user looks, in the boxes and cells of every program:
// - A menu or another window in front of a box is no leaving. He goes on where he was.
// - Quick clicks select a number, a date or a cell as a whole, however many they are, and the first
//   click leaves it so where the keys have selected it: what comes next takes its place.
// - A click beside an open list goes where it points.
// - "Paste" in the menu of a box does what Ctrl+V does there.
void KeepTypingInPlace(QApplication& application);

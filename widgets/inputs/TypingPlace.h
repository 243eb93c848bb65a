#pragma once

class QApplication;

// What is typed after a click lands where its user looks, in the boxes and cells of every program:
// - Quick clicks select a number, a date or a cell as a whole, however many they are, and the first
//   click leaves it so where the keys have selected it: what comes next takes its place.
// - A click beside an open list goes where it points.
void KeepTypingInPlace(QApplication& application);

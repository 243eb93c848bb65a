#pragma once

class QApplication;
class QComboBox;
class QLineEdit;

// What is typed after a click takes the place of the number, the date or the cell that was clicked,
// in every program: as long as nothing has been typed since the user came to it, a click selects it
// as a whole. One that only brings the window back leaves the box as it was.
void KeepTypingInPlace(QApplication& application);

// Makes a text box one for a single value, such as a number or a cell, which is mostly typed anew.
// Any other holds a name or a description, in which one corrects a letter: there the cursor stays
// where the user clicks.
void KeepOneValueIn(QLineEdit& box);

// Lets the user type, as it is to stand, what he otherwise picks from a list.
void LetTypeChoice(QComboBox& list);

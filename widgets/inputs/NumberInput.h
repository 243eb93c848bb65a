#pragma once
#include <cmath>
#include <functional>
#include <optional>
#include <QString>
#include <string>

class QFocusEvent;
class QLineEdit;

QChar ShownPoint();                              // before the decimals, in this program's windows
QString ShownNumber(double value, int decimals); // with all its decimals and without groups

// What somebody typed or pasted as a number, as "-1250.5"; none for what must be refused. The rule
// is that of TypedNumbers.h, with the decimal point of the user's region beside the one shown.
std::optional<std::string> TypedNumber(const QString& typed, int decimals);

// Makes a text box one for what `read` understands: when it is left it shows the plain form that it
// gets for the text, or, for none, says so and takes back the text that it was given last.
void KeepReadable(QLineEdit& edit, std::function<std::optional<QString>(const QString&)> read);

// Whether the focus goes from one box to another. A menu or another window in front is neither a
// leaving nor an entering: the user goes on where he was.
bool ChangesBox(const QFocusEvent& event);

// For numbers, which are then shown with "." and at most so many decimals.
void KeepNumberIn(QLineEdit& edit, int decimals, double least = -HUGE_VAL, double most = HUGE_VAL);

#pragma once
#include <optional>
#include <QChar>
#include <string>

class QLineEdit;
class QString;

// What somebody typed or pasted as a number, as "-1250.5"; none for what must be refused. The rule
// is that of TypedNumbers.h, with the decimal point of the user's region beside the one shown.
std::optional<std::string> TypedNumber(const QString& typed, int decimals, QChar shownPoint = '.');

// Makes a text box one for numbers: when it is left it shows the number plainly, or beeps and takes
// back the text that it was given last.
void KeepNumberIn(QLineEdit& edit, int decimals);

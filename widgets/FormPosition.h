#pragma once
#include <string>

class QWidget;

enum class FirstSize { AsMade, Maximized }; // until its user decides otherwise

// Where a window stood when it was last closed, kept in the program's own settings under the
// section that it names.
void SaveFormPosition(const QWidget& window, const std::string& section);
void LoadFormPosition(QWidget& window, const std::string& section,
                      FirstSize first = FirstSize::AsMade); // on the desktop

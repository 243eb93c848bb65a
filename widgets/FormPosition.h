#pragma once
#include <string>

class QWidget;

// Where a window stood when it was last closed, kept in the settings under the section that it names.
void SaveFormPosition(const QWidget& window, const std::string& section);
void LoadFormPosition(QWidget& window, const std::string& section); // keeps it on the desktop

#pragma once
#include <QFont>
#include <string>

class QWidget;

// Printouts store a font as its name, its size in points and these bits.
enum FontStyleBits { fsBold = 1, fsItalic = 2, fsUnderline = 4, fsStrikeOut = 8 };

QFont StoredFont(const std::string& name, int points, int style);
int StyleBitsOf(const QFont& font);
QString FontCaption(const QFont& font);       // "Arial Bold 10"
bool ChooseFont(QWidget* owner, QFont& font); // false: cancelled

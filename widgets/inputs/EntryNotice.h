#pragma once
#include <QRect>

class QString;
class QWidget;

// Says with a beep what became of what was typed into a box, or into a cell of it. The notice stays
// long enough to be read while its user types on in the next box.
void TellOfEntry(QWidget& box, const QString& notice, const QRect& cell = {});
void TellRefused(QWidget& box, const QString& typed, const QRect& cell = {});

// Shows a notice about the text that is being typed, without a beep; the next key ends it.
void TellWhileTyping(QWidget& box, const QString& notice);

// True once where a box of the window has just told something that nobody can have read yet.
bool IsToBeRead(const QWidget& window);

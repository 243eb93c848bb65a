#pragma once
#include <QStringList>

// A block of cells as spreadsheets pass it through the clipboard: tabs between columns, a line for
// each row, and quotes around a text that has a tab or a line break itself.
using CellBlock = QList<QStringList>;
QString CellBlockToText(const CellBlock& rows);
CellBlock TextToCellBlock(const QString& text);

// What is to be pasted: the clipboard's text, with the empty cells in front that LibreOffice Calc
// leaves out of it.
QString PastedText();
bool HasTextToPaste();     // fetches none of it: large copies take seconds
bool PastesSeveralCells(); // or the text of one

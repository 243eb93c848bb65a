#pragma once
#include <QStringList>

// A block of cells as spreadsheets pass it through the clipboard: tabs between columns, a line for
// each row, and quotes around a text that has a tab or a line break itself.
using CellBlock = QList<QStringList>;
QString CellBlockToText(const CellBlock& rows);
CellBlock TextToCellBlock(const QString& text);
bool HasSeveralCells(const QString& text);

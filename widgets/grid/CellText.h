#pragma once
#include <QRect>
#include <string_view>

class QPainter;

// One line of text in a cell, cut at the cell's edge. Tables repeat their texts, so each is laid
// out once and kept.
void DrawCellText(QPainter& canvas, const QRect& place, Qt::Alignment alignment,
                  std::string_view stored);

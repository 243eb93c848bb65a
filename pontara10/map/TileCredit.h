#pragma once
#include <QPainter>

class SIM_BackObjList;

// Where map tiles are shown, their provider is named: a line of text, which is a setting, beside
// the provider's own picture, if that has been put into the program's folder.
bool IsUsingBing(const SIM_BackObjList& backgrounds);
void DrawTileLabel(QPainter& screen, QPoint bottomLeft, double pixelRatio);
void DrawTileCredit(QPainter& paper, QPoint bottomLeft, int dotsPerInch);

#pragma once
#include "HTMLItem.h"

namespace ostrel {

// Places the items from (0, 0) on, in lines of this width. At width 0 every word stands alone and
// tables are at their least.
void LayoutItems(HTMLItems& items, int width);
// at (0, 0); right: the edge of the area that it stands in
void LayoutTable(HTMLItem& table, int right);
void ShiftItem(HTMLItem& item, int dx, int dy); // with what it holds
QSize ExtentOf(const HTMLItems& items);         // blanks at the ends of lines don't count
QSize PictureSize(QSize given, QSize own);      // one given side keeps the proportions

constexpr int kLargestPage = 1 << 24; // pixels either way; what lies beyond is drawn there

} // namespace ostrel

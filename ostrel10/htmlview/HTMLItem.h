#pragma once
#include <QColor>
#include <QFont>
#include <QPointer>
#include <QRect>
#include <QWidget>
#include <vector>

namespace ostrel {

enum class HTMLAlign { Left, Right, Centre, Justify };
enum class HTMLVAlign { Top, Bottom, Middle };

// One box of a page. Lengths are pixels; after the layout, places count from the page's top left
// corner.
struct HTMLItem {
    // lists, quotes and floating pictures are tables too
    enum class Kind { Text, Image, Break, Rule, Table, Cell };
    enum class Edge { Plain, Sunken, Raised };
    enum class Float { None, Left, Right };

    Kind kind = Kind::Text;
    int x = 0, y = 0, width = 0, height = 0;
    HTMLAlign align = HTMLAlign::Left; // in its line
    bool noWrap = false;               // it never begins a new line
    bool clear = false;                // of a break: go on below the floating tables
    bool isSelected = false;
    int linkIndex = -1;
    QColor backColour{};
    int backImageIndex = -1;
    int borderWidth = 0;
    Edge edge = Edge::Plain;
    QColor borderColour = Qt::black;

    // A word or a blank
    QString text{};
    QFont font{};
    QColor textColour = Qt::black;

    // A picture; of its given size, 0 is the picture's own
    int imageIndex = -1;
    QSize givenSize{0, 0};

    // The place of an input
    QPointer<QWidget> controlWindow{};
    bool isGrid = false;
    int widthPercent = 0, maxWidth = -1;

    // A table
    int tableWidth = 0; // negative: a percentage
    int tableHeight = 0, innerPadding = 0, cellSpacing = 0;
    Float floats = Float::None;

    // A cell
    int row = 0, colSpan = 1, rowSpan = 1, cellWidth = 0, cellHeight = 0;
    HTMLVAlign valign = HTMLVAlign::Top;
    int minContentWidth = -1, naturalWidth = -1; // measured once for each layout

    std::vector<HTMLItem> children{}; // a table's cells, a cell's content

    QRect Box() const { return {x, y, width, height}; }
    bool IsSpace() const { return kind == Kind::Text && !controlWindow && text == " "; }
};
using HTMLItems = std::vector<HTMLItem>;

// Each item after what it holds.
template <typename Items, typename Visit> void ForEachItem(Items& items, const Visit& visit) {
    for (auto& item : items) {
        ForEachItem(item.children, visit);
        visit(item);
    }
}

// The font whose lines are so high.
QFont PageFont(const QString& face, int lineHeight, bool bold = false, bool italic = false);
QSize MeasureText(const QFont& font, const QString& text);

} // namespace ostrel

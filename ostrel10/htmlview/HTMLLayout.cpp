#include "HTMLLayout.h"
#include <span>

namespace ostrel {

namespace {

using Kind = HTMLItem::Kind;
using Float = HTMLItem::Float;

class LineFlow {
public:
    LineFlow(HTMLItems& items, int width) : items(items), width(width) {}

    void Run() {
        for (std::size_t i = 0; i < items.size(); ++i) {
            const Kind kind = items[i].kind;
            if (kind == Kind::Text || kind == Kind::Image) {
                Place(i);
                continue;
            }
            EndLine(i, false);
            first = i + 1;
            kind == Kind::Table ? PlaceTable(items[i]) : PlaceBreak(i);
            pen = Left();
        }
        EndLine(items.size(), false);
    }

private:
    struct Floating {
        int left, right, bottom; // the widths that it takes from either side
    };

    int Left() const {
        int left = 0;
        for (const Floating& table : floats) left = std::max(left, table.left);
        return left;
    }
    int Right() const {
        int right = 0;
        for (const Floating& table : floats) right = std::max(right, table.right);
        return width - right;
    }
    int Offset(HTMLAlign align, int taken) const {
        const int free = std::max(Right() - Left() - taken, 0);
        if (align == HTMLAlign::Centre) return free / 2;
        return align == HTMLAlign::Right ? free : 0;
    }

    void Advance(int height) {
        top = std::min(top + height, kLargestPage);
        std::erase_if(floats, [this](const Floating& table) { return table.bottom <= top; });
    }
    void ClearFloats() {
        while (!floats.empty()) Advance(std::max(floats.back().bottom - top, 0));
    }

    void Place(std::size_t index) {
        HTMLItem& item = items[index];
        if (item.widthPercent > 0)
            item.width = std::max(Right() - Left(), 0) * item.widthPercent / 100;
        if (!item.IsSpace() && !item.noWrap && pen + item.width > Right()) {
            EndLine(index, true);
            if (item.width > Right() - Left()) ClearFloats();
            pen = Left();
        }
        item.x = pen;
        pen = std::min(pen + item.width, kLargestPage);
    }

    void EndLine(std::size_t end, bool full) {
        const std::span line(items.data() + first, end - first);
        first = end;
        if (line.empty()) return;
        int height = 0;
        for (const HTMLItem& item : line) height = std::max(height, item.height);
        const int taken = pen - line.front().x - (line.back().IsSpace() ? line.back().width : 0);
        const int offset = Offset(line.front().align, taken);
        for (HTMLItem& item : line) item.x += offset, item.y = top + height - item.height;
        if (full && line.front().align == HTMLAlign::Justify)
            Justify(line, Right() - Left() - taken);
        Advance(height);
    }

    // The gaps take the free pixels in turn.
    static void Justify(std::span<HTMLItem> line, int free) {
        if (line.size() < 3 || free <= 0) return;
        const auto gaps = static_cast<int>(std::ranges::count_if(
            line.subspan(2), [](const HTMLItem& item) { return !item.IsSpace(); }));
        int gap = 0, shift = 0;
        for (HTMLItem& item : line.subspan(2)) {
            if (!item.IsSpace()) shift += free / gaps + (gap++ < free % gaps);
            item.x += shift;
        }
    }

    void PlaceBreak(std::size_t index) {
        HTMLItem& item = items[index];
        if (item.clear) ClearFloats();
        item.x = Left();
        item.y = top;
        if (item.kind != Kind::Rule) return;
        item.width = std::max(Right() - Left(), 1);
        // in the blank line that follows it
        if (index + 1 < items.size()) item.y += items[index + 1].height / 2;
    }

    void PlaceTable(HTMLItem& table) {
        LayoutTable(table, std::max(Right(), 0));
        ShiftItem(table,
                  Left() + Offset(table.floats == Float::Right ? HTMLAlign::Right : table.align,
                                  table.width),
                  top);
        const int bottom = std::min(top + table.height, kLargestPage);
        if (table.floats == Float::None)
            Advance(table.height);
        else if (table.floats == Float::Left)
            floats.push_back({std::min(Left() + table.width, kLargestPage), 0, bottom});
        else
            floats.push_back({0, std::min(width - Right() + table.width, kLargestPage), bottom});
    }

    HTMLItems& items;
    const int width;
    std::vector<Floating> floats;
    std::size_t first = 0; // of the line
    int pen = 0, top = 0;
};

} // namespace

void LayoutItems(HTMLItems& items, int width) {
    LineFlow(items, width).Run();
}

void ShiftItem(HTMLItem& item, int dx, int dy) {
    item.x = std::min(item.x + dx, kLargestPage);
    item.y = std::min(item.y + dy, kLargestPage);
    for (HTMLItem& child : item.children) ShiftItem(child, dx, dy);
}

QSize ExtentOf(const HTMLItems& items) {
    QSize extent(0, 0);
    for (const HTMLItem& item : items) {
        const bool counts =
            (!item.IsSpace() || item.noWrap) && item.kind != Kind::Break && item.kind != Kind::Rule;
        extent = extent.expandedTo({counts ? item.x + item.width : 0, item.y + item.height});
    }
    return extent.boundedTo({kLargestPage, kLargestPage});
}

QSize PictureSize(QSize given, QSize own) {
    if (!given.isEmpty() || own.isEmpty()) return given;
    if (given.isNull()) return own;
    const double scale =
        given.width() > 0 ? 1.0 * given.width() / own.width() : 1.0 * given.height() / own.height();
    return (QSizeF(own) * scale).boundedTo({kLargestPage, kLargestPage}).toSize();
}

} // namespace ostrel

#include "HTMLLayout.h"
#include <span>

namespace ostrel {

namespace {

constexpr int kUnlimitedWidth = 2000; // at which a cell's content takes its natural width
constexpr int kLeastFixedWidth = 11;
constexpr std::size_t kMostColumns = 2000;

// A column or a row, without the padding of its cells.
struct Track {
    int size = 0, minContent = 0, maximum = 0;
    bool fixed = false;
};
using Tracks = std::span<Track>;

// Hands out pixels one by one, in turn, to the tracks that take them. Answers how many are left.
template <typename Takes> int GrowInTurn(Tracks tracks, int pixels, Takes takes) {
    for (bool grown = true; grown && pixels > 0;) {
        grown = false;
        for (Track& track : tracks)
            if (pixels > 0 && takes(track)) ++track.size, --pixels, grown = true;
    }
    return pixels;
}

bool IsFree(const Track& track) {
    return !track.fixed;
}

class TableLayout {
public:
    explicit TableLayout(HTMLItem& table)
        : table(table), between(2 * table.innerPadding + table.cellSpacing) {}

    void Run(int right) {
        AssignTracks();
        MeasureColumns(right != 0);
        FitColumns(WidthWithin(right));
        MeasureRows();
        PlaceCells();
    }

private:
    struct Place {
        HTMLItem& cell;
        std::size_t column, colSpan, rowSpan;
        int contentHeight = 0;
    };

    int WidthWithin(int right) const { // a negative width is a share of the room
        if (table.tableWidth > 0) return table.tableWidth;
        return table.tableWidth < 0 ? right * -table.tableWidth / 100 : right;
    }

    Tracks ColumnsOf(const Place& place) {
        return Tracks(columns).subspan(place.column, place.colSpan);
    }
    Tracks RowsOf(const Place& place) {
        return Tracks(rows).subspan(place.cell.row, place.rowSpan);
    }

    int Taken(Tracks tracks) const { // with padding and one spacing each
        int sum = 0;
        for (const Track& track : tracks) sum = std::min(sum + track.size + between, kLargestPage);
        return sum;
    }
    int Inside(Tracks tracks) const { return Taken(tracks) - between; }
    int Whole(Tracks tracks) const {
        return Taken(tracks) + table.cellSpacing + 2 * table.borderWidth;
    }

    void AssignTracks() {
        rows.resize(table.children.empty() ? 0 : table.children.back().row + 1);
        std::vector<int> freeFromRow; // of each column: cells from above may still occupy it
        std::size_t column = 0;
        for (HTMLItem& cell : table.children) {
            if (!places.empty() && places.back().cell.row != cell.row) column = 0;
            while (column < freeFromRow.size() && freeFromRow[column] > cell.row) ++column;
            column = std::min(column, kMostColumns - 1);
            const std::size_t span = std::min<std::size_t>(cell.colSpan, kMostColumns - column);
            places.push_back(
                {cell, column, span, std::min<std::size_t>(cell.rowSpan, rows.size() - cell.row)});
            freeFromRow.resize(std::max(freeFromRow.size(), column + span));
            std::fill_n(freeFromRow.data() + column, span, cell.row + cell.rowSpan);
            column += span;
        }
        columns.resize(freeFromRow.size());
    }

    static int MinContent(HTMLItem& cell) {
        if (cell.minContentWidth >= 0) return cell.minContentWidth;
        LayoutItems(cell.children, 0);
        return cell.minContentWidth = ExtentOf(cell.children).width();
    }

    static int Natural(HTMLItem& cell) {
        if (cell.naturalWidth >= 0) return cell.naturalWidth;
        LayoutItems(cell.children, kUnlimitedWidth);
        int left = ExtentOf(cell.children).width();
        for (const HTMLItem& item : cell.children)
            if (item.width > 0 && (!item.IsSpace() || item.noWrap)) left = std::min(left, item.x);
        return cell.naturalWidth = ExtentOf(cell.children).width() - left;
    }

    void MeasureColumns(bool withNaturalWidths) {
        for (const Place& place : places) {
            if (place.colSpan > 1) continue;
            HTMLItem& cell = place.cell;
            Track& column = columns[place.column];
            column.minContent = std::max(column.minContent, MinContent(cell));
            column.size = std::max({column.size, column.minContent, cell.cellWidth});
            column.fixed |= cell.cellWidth > 0;
            column.maximum =
                std::max({column.maximum, column.size,
                          withNaturalWidths && cell.cellWidth == 0 ? Natural(cell) : 0});
        }
        for (const Place& place : places) {
            if (place.colSpan == 1) continue;
            const Tracks spanned = ColumnsOf(place);
            const int lacking =
                std::max(MinContent(place.cell), place.cell.cellWidth) - Inside(spanned);
            GrowInTurn(
                spanned,
                GrowInTurn(spanned, lacking, [](const Track& t) { return !t.fixed && t.size > 0; }),
                IsFree);
        }
    }

    void FitColumns(int target) {
        if (target == 0) return;
        int free = GrowInTurn(columns, target - Whole(columns),
                              [](const Track& t) { return !t.fixed && t.size < t.maximum; });
        if (table.tableWidth != 0) free = GrowInTurn(columns, free, IsFree);
        const auto shrinkable = [](const Track& t) {
            return t.fixed && t.size >= kLeastFixedWidth && t.size > t.minContent ? t.size : 0;
        };
        for (; free < 0 && !columns.empty(); ++free) {
            Track& widest = *std::ranges::max_element(columns, {}, shrinkable);
            if (!shrinkable(widest)) break;
            --widest.size;
        }
    }

    void MeasureRows() {
        for (Place& place : places) {
            LayoutItems(place.cell.children, Inside(ColumnsOf(place)));
            place.contentHeight = ExtentOf(place.cell.children).height();
            if (place.rowSpan > 1) continue;
            Track& row = rows[place.cell.row];
            row.size = std::max({row.size, place.contentHeight, place.cell.cellHeight});
            row.fixed |= place.cell.cellHeight > 0;
        }
        const auto sum = [this](Tracks tracks) {
            return Taken(tracks) -
                   between * static_cast<int>(std::min<std::size_t>(tracks.size(), 1000));
        };
        const auto any = [](const Track&) { return true; };
        for (const Place& place : places) {
            if (place.rowSpan == 1) continue;
            const Tracks spanned = RowsOf(place);
            GrowInTurn(spanned, place.contentHeight - Inside(spanned), any);
            if (place.cell.cellHeight == 0) continue;
            for (Track& row : spanned) row.fixed = true;
            GrowInTurn(spanned, place.cell.cellHeight - sum(spanned), any);
        }
        if (table.tableHeight > 0) GrowInTurn(rows, table.tableHeight - sum(rows), IsFree);
    }

    std::vector<int> Starts(Tracks tracks) const {
        std::vector starts{table.borderWidth + table.cellSpacing};
        for (const Track& track : tracks)
            starts.push_back(std::min(starts.back() + track.size + between, kLargestPage));
        return starts;
    }

    void PlaceCells() {
        const std::vector<int> lefts = Starts(columns), tops = Starts(rows);
        const int padding = table.innerPadding;
        table.x = table.y = 0;
        table.width = Whole(columns);
        table.height = Whole(rows);
        for (const Place& place : places) {
            HTMLItem& cell = place.cell;
            cell.x = lefts[place.column];
            cell.y = tops[cell.row];
            cell.width = Inside(ColumnsOf(place)) + 2 * padding;
            cell.height = Inside(RowsOf(place)) + 2 * padding;
            const int free = cell.height - 2 * padding - place.contentHeight;
            int offset = 0;
            if (cell.valign == HTMLVAlign::Middle) offset = free / 2;
            if (cell.valign == HTMLVAlign::Bottom) offset = free;
            for (HTMLItem& item : cell.children)
                ShiftItem(item, cell.x + padding, cell.y + padding + offset);
        }
    }

    HTMLItem& table;
    const int between; // from one track's content to the next one's
    std::vector<Place> places;
    std::vector<Track> columns, rows;
};

} // namespace

void LayoutTable(HTMLItem& table, int right) {
    TableLayout(table).Run(right);
}

} // namespace ostrel

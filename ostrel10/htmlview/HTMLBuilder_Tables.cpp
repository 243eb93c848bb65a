#include "HTMLBuilder.h"

namespace ostrel {

using Kind = HTMLItem::Kind;
using Edge = HTMLItem::Edge;
using Float = HTMLItem::Float;

HTMLItem HTMLBuilder::MakeBlockItem(std::string_view content, Start inside) const {
    HTMLItem cell{.kind = Kind::Cell};
    ++document.itemsCreated;
    ++inside.depth;
    if (!inside.preformatted)
        content.remove_prefix(std::min(content.find_first_not_of(' '), content.size()));
    HTMLBuilder(document, cell.children, std::move(inside)).Build(content);
    return cell;
}

int HTMLBuilder::Background(const HTMLTag& tag) const {
    const std::string address = tag.Text("background");
    return address.empty() ? -1 : document.imageCache.Add(ResolveUrl(address, start.baseUrl), true);
}

void HTMLBuilder::OneCell(std::string_view content, int padding, Start inside) {
    Add({.kind = Kind::Table,
         .innerPadding = padding,
         .children = {MakeBlockItem(content, std::move(inside))}});
    afterWord = false;
}

static Float FloatOf(const HTMLTag& tag) {
    const std::string side = tag.Word("align");
    if (side == "left") return Float::Left;
    return side == "right" ? Float::Right : Float::None;
}

static HTMLVAlign HeightOf(const HTMLTag& tag) {
    const std::string place = tag.Word("valign");
    if (place == "bottom") return HTMLVAlign::Bottom;
    return place == "center" || place == "middle" ? HTMLVAlign::Middle : HTMLVAlign::Top;
}

void HTMLBuilder::Table(const HTMLTag& tag) {
    const auto pixels = [&](const char* name, int missing = 0) {
        return std::max(tag.Number(name, missing), 0);
    };
    HTMLItem table{.kind = Kind::Table,
                   .align = AlignmentOf(tag, Alignment()),
                   .backColour = tag.Colour("bgcolor"),
                   .backImageIndex = Background(tag),
                   .borderWidth = pixels("border"),
                   .edge = tag.Has("bordercolor") ? Edge::Plain : Edge::Raised,
                   .borderColour = tag.Colour("bordercolor"),
                   .tableWidth =
                       tag.IsPercent("width") ? -std::min(pixels("width"), 100) : pixels("width"),
                   .tableHeight = pixels("height"),
                   .innerPadding = pixels("cellpadding") + (pixels("border") > 0),
                   .cellSpacing = pixels("cellspacing", 2),
                   .floats = FloatOf(tag)};
    HTMLTag rowTag;
    int row = 0;
    for (HTMLTag inner = TakeTag(); inner.length > 0 && inner.name != "/table"; inner = TakeTag()) {
        if (inner.name == "form" || inner.name == "/form") FormTag(inner);
        if (inner.name == "tr") {
            rowTag = inner;
            row = table.children.empty() ? 0 : table.children.back().row + 1;
        }
        if (inner.name == "td" || inner.name == "th")
            table.children.emplace_back(Cell(inner, rowTag, table)).row = row;
    }
    Add(std::move(table));
    afterWord = false;
}

HTMLItem HTMLBuilder::Cell(const HTMLTag& tag, const HTMLTag& row, const HTMLItem& table) {
    const bool heading = tag.name == "th";
    Start inside = start;
    inside.size += heading ? 4 : 0;
    inside.align =
        AlignmentOf(tag, AlignmentOf(row, heading ? HTMLAlign::Centre : HTMLAlign::Left));
    inside.noWrap = (tag.Has("nowrap") || tag.Has("nobreak")) && !tag.Has("width");
    HTMLItem cell = MakeBlockItem(
        TakeUpTo({"td", "th", "/td", "/th", "/tr", "tr", "/table"}, {"table"}), inside);

    const int width = std::max(tag.Number("width"), 0);
    cell.cellWidth =
        tag.IsPercent("width") ? std::max(table.tableWidth, 0) * std::min(width, 100) / 100 : width;
    cell.cellHeight = std::max(tag.Number("height"), 0);
    cell.colSpan = std::clamp(tag.Number("colspan"), 1, 1000);
    cell.rowSpan = std::clamp(tag.Number("rowspan"), 1, 1000);
    cell.valign = HeightOf(tag);
    cell.backColour = tag.Colour("bgcolor", row.Colour("bgcolor"));
    cell.backImageIndex = Background(tag);
    cell.borderWidth = table.borderWidth > 0;
    cell.edge = table.edge == Edge::Plain ? Edge::Plain : Edge::Sunken;
    cell.borderColour = table.borderColour;
    return cell;
}

void HTMLBuilder::List(const HTMLTag& tag) {
    const bool outer = start.listDepth % 2 == 0;
    Start label = start, inside = start;
    label.noWrap = label.preformatted = true;
    ++inside.listDepth;
    HTMLItem list{.kind = Kind::Table, .innerPadding = 2};
    TakeUpTo({"li", "/ul", "/ol"});
    for (int row = 0; TakeTag().name == "li"; ++row) {
        const std::string number =
            outer ? std::to_string(row + 1) : std::string(1, static_cast<char>('a' + row % 26));
        const std::string bullet =
            std::string("<font face=Wingdings> ") + (outer ? 'l' : 'm') + ' ';
        list.children
            .emplace_back(
                MakeBlockItem(tag.name == "ul" ? bullet : "   " + number + ".    ", label))
            .row = row;
        list.children
            .emplace_back(MakeBlockItem(TakeUpTo({"li", "/ul", "/ol"}, {"ul", "ol"}), inside))
            .row = row;
    }
    Add(std::move(list));
    afterWord = false;
}

} // namespace ostrel

#include "HTMLBuilder.h"

namespace ostrel {

using Kind = HTMLItem::Kind;

constexpr int kDeepestLevel = 40; // what lies deeper is left out

bool IsKnownTag(std::string_view name) {
    constexpr std::string_view paired[] = {
        "b",          "strong", "i",  "u",  "a",  "small", "big",    "font",    "sub", "sup",
        "strike",     "center", "h1", "h2", "h3", "p",     "div",    "pre",     "ul",  "ol",
        "blockquote", "table",  "tr", "td", "th", "form",  "select", "textarea"};
    constexpr std::string_view single[] = {"br", "hr", "li", "img", "input", "option"};
    return std::ranges::count(single, name) ||
           std::ranges::count(paired, name.substr(name.starts_with('/')));
}

HTMLAlign AlignmentOf(const HTMLTag& tag, HTMLAlign missing) {
    const std::string side = tag.Word("align");
    if (side == "center" || side == "middle") return HTMLAlign::Centre;
    if (side == "left") return HTMLAlign::Left;
    if (side == "right") return HTMLAlign::Right;
    return side == "justify" ? HTMLAlign::Justify : missing;
}

HTMLBuilder::HTMLBuilder(HTMLDocument& document, HTMLItems& items, Start from)
    : document(document), items(items), start(std::move(from)), face(start.face), size(start.size),
      colour(start.colour) {}

void HTMLBuilder::Build(std::string_view text) {
    if (start.depth > kDeepestLevel) return;
    document.deepestLevel = std::max(document.deepestLevel, start.depth);
    for (rest = text; !rest.empty();) {
        const std::string_view word = rest.substr(0, rest.find_first_of(" \t\r\n<"));
        if (!word.empty()) {
            Add(MakeTextItem(DecodeEntities(word)));
            afterWord = true;
            rest.remove_prefix(word.size());
        } else if (rest.front() == '<') {
            if (start.depth == 0)
                document.viewer.ShowParseProgress(static_cast<int>(text.size() - rest.size()),
                                                  static_cast<int>(text.size()));
            Tag(TakeTag());
        } else {
            Blank(rest.front());
            rest.remove_prefix(rest.starts_with("\r\n") ? 2 : 1);
        }
    }
}

// ---- the scan ----

HTMLTag HTMLBuilder::TakeTag() {
    rest.remove_prefix(std::min(rest.find('<'), rest.size()));
    if (rest.empty()) return {};
    HTMLTag tag = ParseAttributes(rest);
    rest.remove_prefix(tag.length);
    return tag;
}

std::string_view HTMLBuilder::TakeUpTo(Names ends, Names nesting) {
    std::size_t at = rest.find('<');
    for (int depth = 0; at != std::string_view::npos;) {
        const HTMLTag tag = ParseAttributes(rest.substr(at));
        if (depth == 0 && std::ranges::count(ends, tag.name)) break;
        const bool closing = tag.name.starts_with('/');
        if (std::ranges::count(nesting, tag.name.substr(closing)))
            depth = std::max(depth + (closing ? -1 : 1), 0);
        at = rest.find('<', at + tag.length);
    }
    const std::string_view taken = rest.substr(0, at);
    rest.remove_prefix(taken.size());
    return taken;
}

void HTMLBuilder::Tag(const HTMLTag& tag) {
    const std::string& name = tag.name;
    if (FormTag(tag)) return;
    if (name == "table") return Table(tag);
    if (name == "ul" || name == "ol") return List(tag);
    if (name == "img") return Image(tag);
    if (name == "blockquote") return OneCell(TakeUpTo({"/blockquote"}, {"blockquote"}), 15, start);
    if (name == "pre") {
        Start fixed = start;
        fixed.face = kFixedFace;
        fixed.noWrap = fixed.preformatted = true;
        return OneCell(TakeUpTo({"/pre"}, {"pre"}), 0, fixed);
    }
    if ((name == "p" || name == "div") && AlignedBlock(tag)) return;
    if (StyleTag(tag) || name == "br" || name == "p" || name == "div" || name == "/div" ||
        name == "hr")
        BreakStep(tag);
}

// Answers whether the tag ends the line too.
bool HTMLBuilder::StyleTag(const HTMLTag& tag) {
    const bool on = !tag.name.starts_with('/');
    const std::string name = tag.name.substr(!on);
    const auto resize = [&](int by) { size = on ? std::clamp(size + by, 1, 400) : start.size; };
    if (name == "b" || name == "strong")
        bold = on;
    else if (name == "i")
        italic = on;
    else if (name == "u")
        underline = on;
    else if (name == "strike")
        strike = on;
    else if (name == "sub")
        subscript = on;
    else if (name == "sup")
        superscript = on;
    else if (name == "small")
        resize(-size / 3);
    else if (name == "big")
        resize(size / 3);
    else if (name == "a")
        link = on && tag.Has("href")
                   ? document.LinkIndex(ResolveUrl(tag.Text("href"), start.baseUrl))
                   : -1;
    else if (name == "font" && !on)
        face = start.face, size = start.size, colour = start.colour;
    else if (name == "font") {
        if (tag.Has("face")) face = DecodeEntities(tag.Text("face"));
        colour = tag.Colour("color", colour);
        const int number = tag.Number("size");
        if (tag.Text("size").find_first_of("+-") == 0)
            size = start.size + number;
        else if (number != 0)
            size = number * 4 + 8;
    } else if (name == "center") {
        centred = on;
        return true;
    } else if (name == "h1" || name == "h2" || name == "h3") {
        resize(size / (name[1] - '0'));
        bold = on;
        return true;
    }
    return false;
}

// ---- items ----

HTMLItem& HTMLBuilder::Add(HTMLItem item) {
    ++document.itemsCreated;
    return items.emplace_back(std::move(item));
}

HTMLItem HTMLBuilder::MakeTextItem(QString text) const {
    QFont font = PageFont(face, subscript ? size * 2 / 3 : size, bold, italic);
    if (face.compare("Wingdings", Qt::CaseInsensitive) == 0) {
        font = PageFont(start.face, size);
        text.replace('l', QChar(0x25CF)).replace('m', QChar(0x25CB));
    }
    const QSize extent = MeasureText(font, text);
    // at the top of a box of full height
    if (superscript) font = PageFont(face, size * 2 / 3, bold, italic);
    font.setUnderline(underline || link >= 0);
    font.setStrikeOut(strike);
    return {.width = extent.width(),
            .height = extent.height(),
            .align = Alignment(),
            .noWrap = start.noWrap,
            .linkIndex = link,
            .text = std::move(text),
            .font = font,
            .textColour = link >= 0 ? QColor(0, 0, 255) : colour};
}

HTMLItem HTMLBuilder::MakeImageItem(const std::string& address, QSize given, int linkIndex) const {
    return {.kind = Kind::Image,
            .align = Alignment(),
            .noWrap = start.noWrap,
            .linkIndex = linkIndex,
            .imageIndex = document.imageCache.Add(ResolveUrl(address, start.baseUrl), false),
            .givenSize = given.expandedTo({0, 0})};
}

void HTMLBuilder::AddBreak(bool clear) {
    Add({.kind = Kind::Break, .align = Alignment(), .clear = clear});
}

void HTMLBuilder::Blank(char blank) {
    if (blank == '\t') {
        qsizetype column = 0;
        for (auto item = items.rbegin(); item != items.rend() && item->kind == Kind::Text; ++item)
            column += item->text.size();
        Add(MakeTextItem(QString(5 - column % 5, ' ')));
        return;
    }
    if (afterWord || start.noWrap) Add(MakeTextItem(" "));
    if (blank != ' ') AddBreak();
}

void HTMLBuilder::BreakStep(const HTMLTag& tag) {
    const std::string& name = tag.name;
    const auto blankLine = [this] {
        Add(MakeTextItem(" "));
        AddBreak();
    };
    if (name == "h1" || name == "h2" || name == "h3") {
        blankLine();
        Add(MakeTextItem(" "));
    }
    if (afterWord || name == "br") Add(MakeTextItem(" "));
    if (name == "hr")
        Add({.kind = Kind::Rule,
             .height = 2,
             .align = Alignment(),
             .borderWidth = 1,
             .edge = HTMLItem::Edge::Sunken});
    else
        AddBreak(name == "br" && tag.Has("clear"));
    if ((name == "p" && afterWord) || name == "hr") blankLine();
    if (!start.noWrap && (name == "br" || name == "p")) afterWord = false;
}

bool HTMLBuilder::AlignedBlock(const HTMLTag& tag) {
    Start inside = start;
    inside.align = AlignmentOf(tag, Alignment());
    if (inside.align == Alignment()) return false;
    ++inside.depth;
    AddBreak();
    if (tag.name == "p") AddBreak();
    HTMLBuilder(document, items, inside)
        .Build(tag.name == "p" ? TakeUpTo({"p", "hr", "/p"}, {"table"})
                               : TakeUpTo({"/div"}, {"div"}));
    AddBreak();
    afterWord = false;
    return true;
}

void HTMLBuilder::Image(const HTMLTag& tag) {
    const auto pixels = [&](const char* side) {
        return tag.IsPercent(side) ? -1 : tag.Number(side, -1);
    };
    if (pixels("width") == 0 || pixels("height") == 0) return;
    HTMLItem image = MakeImageItem(tag.Text("src"), {pixels("width"), pixels("height")}, link);
    image.borderWidth = tag.Number("border");
    image.borderColour = link >= 0 ? Qt::blue : Qt::black;
    const std::string side = tag.Word("align");
    if (side == "left" || side == "right") {
        HTMLItem& table =
            Add({.kind = Kind::Table,
                 .innerPadding = 4,
                 .floats = side == "left" ? HTMLItem::Float::Left : HTMLItem::Float::Right});
        table.children.push_back({.kind = Kind::Cell, .children = {image}});
    } else {
        Add(image);
        afterWord = true;
    }
}

} // namespace ostrel

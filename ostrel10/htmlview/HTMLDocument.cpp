#include "HTMLDocument.h"
#include "CodePageText.h"
#include "HTMLBuilder.h"
#include "HTMLLayout.h"
#include <QPainter>

namespace ostrel {

using Kind = HTMLItem::Kind;
using Edge = HTMLItem::Edge;

// ---- loading ----

void HTMLDocument::Load(std::string_view text, const QString& face, int size, const QColor& colour,
                        const std::string& baseUrl) {
    items.clear();
    linkTable.clear();
    pageColour = Qt::white;
    pageImage = hoverLink = currentForm = -1;
    itemsCreated = deepestLevel = 0;
    const bool plain = QString::fromStdString(baseUrl).endsWith(".txt", Qt::CaseInsensitive);
    const std::string cleaned = Prepass(text, baseUrl, plain);
    HTMLBuilder(*this, items,
                {plain ? kFixedFace : face, size, colour, baseUrl, HTMLAlign::Left, plain})
        .Build(cleaned);
    viewer.ShowParseProgress(static_cast<int>(cleaned.size()), static_cast<int>(cleaned.size()));
}

// Leaves the known tags and the text, its blanks drawn together.
std::string HTMLDocument::Prepass(std::string_view text, const std::string& baseUrl,
                                  bool preformatted) {
    std::string cleaned;
    int pre = preformatted;
    const auto copy = [&](std::size_t count) {
        for (const char c : text.substr(0, count)) {
            const bool blank = pre <= 0 && (c == ' ' || c == '\t' || c == '\r' || c == '\n');
            if (!blank || !cleaned.ends_with(' ')) cleaned += blank ? ' ' : c;
        }
        text.remove_prefix(std::min(count, text.size()));
    };
    const auto takeUpTo = [&](const char* closing) {
        const QLatin1String rest(text.data(), static_cast<qsizetype>(text.size()));
        const auto end =
            static_cast<std::size_t>(rest.indexOf(QLatin1String(closing), 0, Qt::CaseInsensitive));
        const std::string_view content = text.substr(0, end);
        text.remove_prefix(std::min(text.find('>', content.size()), text.size() - 1) + 1);
        return content;
    };
    for (copy(text.find('<')); !text.empty(); copy(text.find('<'))) {
        const HTMLTag tag = ParseAttributes(text);
        pre += (tag.name == "pre") - (tag.name == "/pre" && pre > 0);
        if (IsKnownTag(tag.name))
            copy(tag.length);
        else if (tag.name.starts_with("!--"))
            takeUpTo("-->");
        else if (tag.name == "script")
            takeUpTo("</script");
        else if (tag.name == "style")
            takeUpTo("</style");
        else if (tag.name == "title")
            viewer.SetTitle(DecodeEntities(takeUpTo("</title")).section('>', 1).trimmed());
        else
            text.remove_prefix(tag.length);
        if (tag.name != "body") continue;
        pageColour = tag.Colour("bgcolor", pageColour);
        if (!tag.Text("background").empty())
            pageImage = imageCache.Add(ResolveUrl(tag.Text("background"), baseUrl), true);
    }
    return cleaned;
}

int HTMLDocument::LinkIndex(const std::string& address) {
    auto found = std::ranges::find_if(
        linkTable, [&](const std::string& link) { return SameText(link, address); });
    if (found == linkTable.end()) found = linkTable.insert(found, address);
    return static_cast<int>(found - linkTable.begin());
}

QSize HTMLDocument::Layout(int areaWidth) {
    ForEachItem(items, [this](HTMLItem& item) {
        item.minContentWidth = item.naturalWidth = -1;
        if (item.imageIndex < 0) return;
        const QSize size = PictureSize(item.givenSize, imageCache.Decode(item.imageIndex).size());
        item.width = size.width(), item.height = size.height();
    });
    LayoutItems(items, std::max(areaWidth - 2, 0));
    return ExtentOf(items);
}

// ---- painting ----

static void Tile(QPainter& painter, const QRect& box, const QImage& image, QPoint origin) {
    if (image.isNull()) return;
    painter.setBrushOrigin(origin);
    painter.fillRect(box, QBrush(image));
}

static void PaintBorder(QPainter& painter, const HTMLItem& item, bool hovered) {
    const QColor dark(128, 128, 128), light(Qt::white);
    QColor upper = hovered ? QColor(Qt::red) : item.borderColour, lower = upper;
    if (item.edge == Edge::Sunken) upper = dark, lower = light;
    if (item.edge == Edge::Raised) upper = light, lower = dark;
    QRect box = item.Box();
    for (int ring = 0; ring < item.borderWidth && !box.isEmpty();
         ++ring, box.adjust(1, 1, -1, -1)) {
        painter.fillRect(box.left(), box.top(), box.width(), 1, upper);
        painter.fillRect(box.left(), box.top(), 1, box.height(), upper);
        painter.fillRect(box.left(), box.bottom(), box.width(), 1, lower);
        painter.fillRect(box.right(), box.top(), 1, box.height(), lower);
    }
}

static void PaintText(QPainter& painter, const HTMLItem& item, bool hovered) {
    QColor ink = hovered ? QColor(Qt::red) : item.textColour;
    if (item.isSelected) ink = Qt::white;
    painter.setPen(ink);
    QFont font = item.font;
    font.setUnderline(false); // one line runs under words and blanks alike
    painter.setFont(font);
    if (item.font.underline())
        painter.fillRect(item.x, item.y + painter.fontMetrics().ascent() + 1, item.width, 1, ink);
    painter.drawText(item.Box(),
                     Qt::AlignLeft | Qt::AlignTop | Qt::TextDontClip | Qt::TextSingleLine,
                     item.text);
}

void HTMLDocument::Paint(QPainter& painter, const QRect& part) {
    painter.fillRect(part, pageColour);
    if (pageImage >= 0) Tile(painter, part, imageCache.Decode(pageImage), {});
    PaintItems(painter, items, part);
}

void HTMLDocument::PaintItems(QPainter& painter, const HTMLItems& list, const QRect& part) {
    for (const HTMLItem& item : list) {
        if (item.controlWindow || !item.Box().intersects(part)) continue;
        const bool hovered = item.linkIndex >= 0 && item.linkIndex == hoverLink;
        if (item.isSelected || item.backColour.isValid())
            painter.fillRect(item.Box(), item.isSelected ? QColor(0, 0, 128) : item.backColour);
        if (item.backImageIndex >= 0)
            Tile(painter, item.Box(), imageCache.Decode(item.backImageIndex), {item.x, item.y});
        if (item.imageIndex >= 0) painter.drawImage(item.Box(), imageCache.Decode(item.imageIndex));
        PaintItems(painter, item.children, part);
        if (item.kind == Kind::Text) PaintText(painter, item, hovered);
        PaintBorder(painter, item, hovered);
    }
}

// ---- the mouse ----

std::optional<std::string> HTMLDocument::HoverTest(QPoint point) {
    hoverLink = -1;
    ForEachItem(items, [&](const HTMLItem& item) {
        if (hoverLink < 0 && item.Box().contains(point)) hoverLink = item.linkIndex;
    });
    return hoverLink < 0 ? std::nullopt : std::optional(linkTable[hoverLink]);
}

void HTMLDocument::Select(const QRect& box) {
    bool afterSelected = false;
    // a break has no extent: it goes with the word before it
    ForEachItem(items, [&](HTMLItem& item) {
        item.isSelected =
            item.kind == Kind::Break
                ? afterSelected
                : item.kind == Kind::Text && !item.controlWindow && item.Box().intersects(box);
        afterSelected = item.isSelected;
    });
}

static QString SelectedTextOf(const HTMLItems& items) {
    QString text;
    for (const HTMLItem& item : items) {
        if (item.isSelected) text += item.kind == Kind::Break ? "\n" : item.text;
        const QString inner = SelectedTextOf(item.children);
        if (!inner.isEmpty()) text += inner + (item.kind == Kind::Table ? '\n' : ' ');
    }
    return text;
}

QString HTMLDocument::SelectedText() const {
    return SelectedTextOf(items);
}

} // namespace ostrel

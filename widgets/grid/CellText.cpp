#include "CellText.h"
#include "StoredText.h"
#include <QCache>
#include <QPainter>
#include <QStaticText>

namespace {

constexpr int kKeptTexts = 8192;

struct TextInFont {
    QString text, font;
    bool operator==(const TextInFont&) const = default;
};
size_t qHash(const TextInFont& key, size_t seed = 0) {
    return qHashMulti(seed, key.text, key.font);
}

} // namespace

void DrawCellText(QPainter& canvas, const QRect& place, Qt::Alignment alignment,
                  std::string_view stored) {
    if (stored.empty()) return;
    // Never destroyed: fonts must not outlive the application object.
    static auto& kept = *new QCache<TextInFont, QStaticText>(kKeptTexts);
    static auto& keyedFont = *new QFont;
    static QString fontKey;
    if (fontKey.isEmpty() || keyedFont != canvas.font()) {
        keyedFont = canvas.font();
        fontKey = keyedFont.key();
    }
    const TextInFont key{ShownText(stored), fontKey};
    QStaticText* text = kept.object(key);
    if (!text) {
        text = new QStaticText(key.text);
        text->setTextFormat(Qt::PlainText);
        text->setPerformanceHint(QStaticText::AggressiveCaching);
        text->prepare(canvas.transform(), keyedFont);
        kept.insert(key, text);
    }
    const int width = qCeil(text->size().width()), height = qCeil(text->size().height());
    int left = place.left(), top = place.top();
    if (alignment & Qt::AlignHCenter) left += (place.width() - width) / 2;
    if (alignment & Qt::AlignRight) left = place.right() + 1 - width;
    if (alignment & Qt::AlignBottom) top = place.bottom() + 1 - height;
    if (alignment & Qt::AlignVCenter) top = place.top() + (place.height() - height) / 2;
    if (place.contains(QRect(left, top, width, height)))
        return canvas.drawStaticText(left, top, *text);
    canvas.save();
    canvas.setClipRect(place, Qt::IntersectClip);
    canvas.drawStaticText(left, top, *text);
    canvas.restore();
}

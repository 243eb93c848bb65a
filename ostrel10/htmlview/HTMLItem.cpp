#include "HTMLItem.h"
#include <map>
#include <QFontMetrics>

namespace ostrel {

QFont PageFont(const QString& face, int lineHeight, bool bold, bool italic) {
    // a page asks for the same few, word by word
    static std::map<std::pair<QString, int>, int> pixelSizes;
    const QString family = face.section(',', 0, 0).trimmed().left(99);
    lineHeight = std::clamp(lineHeight, 1, 400);
    QFont font;
    font.setFamilies({family, family.contains("Courier", Qt::CaseInsensitive) ? "Liberation Mono"
                                                                              : "Liberation Sans"});
    int& size = pixelSizes[{family, lineHeight}];
    if (size == 0)
        for (size = lineHeight;
             font.setPixelSize(size), size > 1 && QFontMetricsF(font).height() > lineHeight + 0.5;)
            --size;
    font.setPixelSize(size);
    font.setBold(bold);
    font.setItalic(italic);
    return font;
}

QSize MeasureText(const QFont& font, const QString& text) {
    const QFontMetricsF metrics(font);
    return {qRound(metrics.horizontalAdvance(text)), qRound(metrics.height())};
}

} // namespace ostrel

#include "StaticLegend.h"
#include "QPainterDevice.h"

namespace quillon {

void DrawStaticLegend(QPainter& canvas, int height, const StaticGraphic& graphic,
                      const IndexedArray<Colour, 1, 7>& colours, bool metric) {
    constexpr int kWidth = 161, kHeight = 158, kRow = 14, kTextsLeft = 49;
    const MapMeasure& measure = MeasureOf(graphic.display);
    const auto write = [&canvas](int x, int y, const QString& text, int size,
                                 QFont::Weight weight) {
        QFont font("Arial");
        font.setPixelSize(size);
        font.setWeight(weight);
        canvas.setFont(font);
        canvas.drawText(QRect(x, y - 1, kWidth - x, kRow + 2), Qt::TextSingleLine, text);
    };
    canvas.save();
    canvas.translate(0, height - kHeight);
    canvas.setPen(Qt::black);
    canvas.setBrush(Qt::white);
    canvas.drawRect(0, 0, kWidth - 1, kHeight - 1);
    write(4, 4, measure.title, 13, QFont::Bold);
    write(4, 20,
          graphic.interval < 0 ? "All Intervals" : "Interval #" + QString::number(graphic.interval),
          11, QFont::Bold);
    write(4, 36, "Color", 11, QFont::Bold);
    write(kTextsLeft, 36, measure.unit[metric], 11, QFont::Bold);
    canvas.drawLine(4, 51, kWidth - 5, 51);
    const MeasureScale& scale = measure.Scale(metric);
    for (int level = 1; level <= colours.last; ++level) {
        const char* label = scale[static_cast<std::size_t>(level - 1)].text;
        if (!label) continue;
        const int top = 54 + kRow * (level - 1);
        canvas.setBrush(QPainterDevice::ToColor(colours[level]));
        canvas.drawRect(12, top, 17, 10);
        write(kTextsLeft, top, label, 11, QFont::Normal);
    }
    canvas.restore();
}

} // namespace quillon

#include "StaticLegend.h"
#include "QPainterDevice.h"

namespace quillon {

namespace {

// clang-format off
constexpr IndexedArray<StaticTexts, mdNormal, mdQueueLength> kTexts{{{
    {"(none)", "", "", {}, {}},
    {"Delay / Vehicle", "Delays / Vehicle", "Delay per Vehicle", {"seconds", "seconds"},
     {{{"<= 10", "10 to 20", "20 to 35", "35 to 55", "55 to 80", "> 80"}}}},
    {"Stopped Delay / Vehicle", "Stopped Delay / Vehicle", "Stopped Delay per Vehicle", {"seconds", "seconds"},
     {{{"<= 8", "8 to 15", "15 to 27", "27 to 42", "42 to 62", "> 62"}}}},
    {"Stops / Vehicle", "Stops / Vehicle", "Stops per Vehicle", {"# Stops / Veh", "# Stops / Veh"},
     {{{"< 0.1", "0.1 to 0.2", "0.2 to 0.3", "0.3 to 0.5", "0.5 to 0.7", "0.7 to 1.0", ">= 1.0"}}}},
    {"Average Speed", "Speed", "Average Speed", {"mph", "kph"},
     {{{">= 40", "30 to 40", "20 to 30", "15 to 20", "10 to 15", "5 to 10", "< 5"},
       {">= 60", "45 to 60", "30 to 45", "20 to 30", "10 to 20", "5 to 10", "< 5"}}}},
    {"Fuel Efficiency", "Fuel Efficiency", "Fuel Efficiency", {"mpg", "km/l"},
     {{{">= 30", "25 to 30", "20 to 25", "15 to 20", "10 to 15", "5 to 10", "< 5"},
       {">= 15", "10 to 15", "8 to 10", "6 to 8", "4 to 6", "2 to 4", "< 2"}}}},
    {"% of Time Blocked", "Blocking Queues", "Blocking Time", {"% of time blocked", "% of time blocked"},
     {{{"< 1%", "1 to 5%", "5 to 10%", "10 to 20%", "20 to 30%", "30 to 50%", "> 50%"}}}},
    {"Vehicles Denied Entry", "External Backlog", "Vehicles Denied Entry", {"Vehicles", "Vehicles"},
     {{{"0", "1 to 10", "11 to 20", "21 to 50", "51 to 100", "101 to 200", "> 200"}}}},
    {"Queues", "Queue Lengths", "", {"Queue Type", "Queue Type"},
     {{{nullptr, "Average", nullptr, "95th Percentile", nullptr, "Max Observed"}}}}}}};
// clang-format on

} // namespace

const StaticTexts& TextsOf(eMapDisplay display) {
    return kTexts[display];
}

void DrawStaticLegend(QPainter& canvas, int height, const StaticGraphic& graphic,
                      const IndexedArray<Colour, 1, 7>& colours, bool metric) {
    constexpr int kWidth = 161, kHeight = 158, kRow = 14, kTextsLeft = 49;
    const StaticTexts& texts = TextsOf(graphic.display);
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
    write(4, 4, texts.title, 13, QFont::Bold);
    write(4, 20,
          graphic.interval < 0 ? "All Intervals" : "Interval #" + QString::number(graphic.interval),
          11, QFont::Bold);
    write(4, 36, "Color", 11, QFont::Bold);
    write(kTextsLeft, 36, texts.unit[metric], 11, QFont::Bold);
    canvas.drawLine(4, 51, kWidth - 5, 51);
    const auto& levels = texts.levels[metric && texts.levels[1][0]];
    for (int level = 1; level <= colours.last; ++level) {
        const char* label = levels[static_cast<std::size_t>(level - 1)];
        if (!label) continue;
        const int top = 54 + kRow * (level - 1);
        canvas.setBrush(QPainterDevice::ToColor(colours[level]));
        canvas.drawRect(12, top, 17, 10);
        write(kTextsLeft, top, label, 11, QFont::Normal);
    }
    canvas.restore();
}

} // namespace quillon

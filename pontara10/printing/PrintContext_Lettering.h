#pragma once
#include "PrintContext.h"

// A font of the report, ready to write many short texts quickly.
class TPrintContext::Lettering {
public:
    enum class Anchor { Left, Centre, Right };

    explicit Lettering(const QFont& font);

    double Width(const QString& text) const { return metrics.horizontalAdvance(text); }
    double Width(std::string_view text) { return text.empty() ? 0 : Shape(text).width; }
    void Write(QPainter& canvas, QPointF top, Anchor anchor, std::string_view text);
    // Ends at `top`. What is longer than the room is written in narrower letters, as far as those
    // can be read.
    void WriteCondensed(QPainter& canvas, QPointF top, std::string_view text, double room);
    // What is longer than the room is written smaller, and cut in its middle if that is not enough.
    void WriteWithin(QPainter& canvas, QPointF top, Anchor anchor, const QString& text,
                     double room) const;
    std::vector<std::string> LinesWithin(const QString& text, double width) const;

private:
    struct Shaped {
        QList<QGlyphRun> runs;
        double width;
    };
    const Shaped& Shape(std::string_view text);

    QFont font;
    QFontMetricsF metrics;
    double lowered; // below where the font itself has its letters
    // the same labels and figures come back on every page
    std::map<std::string, Shaped, std::less<>> shaped;
};

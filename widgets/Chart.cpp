#include "Chart.h"
#include <cmath>
#include <QContextMenuEvent>
#include <QFontDatabase>
#include <QPainter>

namespace {

using Kind = ChartSeries::Kind;
using Mark = ChartSeries::Mark;

constexpr double kGap = 8, kSwatch = 22;
constexpr int kMostTicks = 400;
const QColor kInk(0x30, 0x36, 0x3c), kGrid(0xe2, 0xe6, 0xea), kFrame(0x9a, 0xa3, 0xab);
constexpr QRgb kBarColours[] = {0x3f7fbf, 0xe0913a, 0x55a868, 0xc9555a, 0x8577b8,
                                0x937860, 0x4fb0c0, 0xc47fb5, 0x8c9399};

QColor BarColour(std::size_t bar) {
    return kBarColours[bar % std::size(kBarColours)];
}

bool Finite(const QPointF& point) {
    return std::isfinite(point.x()) && std::isfinite(point.y());
}

double RoundStep(double least) { // 1, 2 or 5 times a power of ten
    const double power = std::pow(10.0, std::floor(std::log10(least)));
    for (const double factor : {1, 2, 5})
        if (factor * power >= least) return factor * power;
    return 10 * power;
}

// An axis with its range and its ticks settled.
struct Scale {
    double low, high, step;
    int decimals;

    Scale(const ChartAxis& axis, double least, double most, double roomForTicks) {
        std::tie(low, high) =
            axis.range.value_or(least <= most ? std::pair(least, most) : std::pair(0.0, 1.0));
        if (!(high - low > 1e-9 * std::abs(high))) high = low + std::max(1.0, std::abs(low));
        const bool stepFits = axis.step > 0 && (high - low) / axis.step <= kMostTicks;
        step = stepFits ? axis.step : RoundStep((high - low) / std::clamp(roomForTicks, 2.0, 10.0));
        if (!axis.range) low = std::floor(low / step) * step, high = std::ceil(high / step) * step;
        decimals = axis.decimals.value_or(
            static_cast<int>(std::clamp(-std::floor(std::log10(step)), 0.0, 9.0)));
    }
    double Part(double value) const {
        return std::clamp((value - low) / (high - low), -100.0, 100.0);
    }
    QString Label(double value) const { return QString::number(value + 0.0, 'f', decimals); }
    std::vector<double> Ticks() const {
        std::vector<double> ticks;
        const double first = std::ceil(low / step - 1e-9);
        for (int i = 0; i <= kMostTicks && (first + i) * step <= high + step * 1e-9; ++i)
            ticks.push_back((first + i) * step);
        return ticks;
    }
};

void DrawMark(QPainter& painter, const ChartSeries& series, QPointF at) {
    const double half = series.markSize / 2;
    painter.setPen(QPen(series.colour.darker(160), 0.8));
    painter.setBrush(series.colour);
    switch (series.mark == Mark::None && series.kind == Kind::Points ? Mark::Circle : series.mark) {
    case Mark::None: break;
    case Mark::Circle: painter.drawEllipse(at, half, half); break;
    case Mark::Square:
        painter.drawRect(QRectF(at.x() - half, at.y() - half, 2 * half, 2 * half));
        break;
    case Mark::Triangle:
        painter.drawPolygon(QPolygonF(
            {at + QPointF(0, -half), at + QPointF(half, half), at + QPointF(-half, half)}));
    }
}

// Titles, legend and axes each take their strip from the room; the series get what is left.
class ChartPainting {
public:
    ChartPainting(const ChartContent& chart, QPainter& painter, const QRectF& area)
        : chart(chart), painter(painter), text(painter.font()), metrics(text),
          room(area.adjusted(kGap, kGap, -kGap, -kGap)) {
        for (const ChartSeries& series : chart.series)
            if (series.visible) shown.push_back(&series);
    }

    void Paint() {
        Titles();
        if (chart.legend) Legend();
        AxisTitles();
        const QRectF data = DataBounds();
        const Scale y(chart.vertical, data.top(), data.bottom(), room.height() / 40),
            x(chart.horizontal, data.left(), data.right(), room.width() / 70);
        if (chart.vertical.labels) room.setLeft(room.left() + WidestLabel(y) + kGap / 2);
        if (chart.horizontal.labels) room.adjust(0, 0, -WidestLabel(x) / 2, -metrics.height() - 2);
        room.setTop(room.top() + metrics.height() / 2);
        if (room.width() < 10 || room.height() < 10) return;
        Grid(x, y);
        std::ranges::stable_sort(shown, {}, &ChartSeries::z);
        for (const ChartSeries* series : shown)
            series->kind == Kind::Bars ? Bars(*series, y) : Curve(*series, x, y);
    }

private:
    void Titles() {
        QFont font = text;
        // else the system picks any
        if (QFontDatabase::hasFamily(chart.titleFont)) font.setFamily(chart.titleFont);
        painter.setPen(kInk);
        for (int line = 0; line < chart.titles.size(); ++line) {
            font.setBold(line == 0);
            painter.setFont(font);
            QRectF taken;
            painter.drawText(room, Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap,
                             chart.titles[line], &taken);
            room.setTop(taken.bottom() + 2);
        }
        painter.setFont(text);
    }

    void Legend() {
        std::vector<ChartSeries> entries;
        for (const ChartSeries* series : shown) {
            for (int bar = 0; series->kind == Kind::Bars &&
                              bar < std::min<int>(series->labels.size(), series->points.size());
                 ++bar)
                entries.push_back(
                    {Kind::Points,
                     QString::number(series->points[bar].y()) + "  " + series->labels[bar],
                     BarColour(bar), 1, Mark::Square, 10});
            if (series->kind != Kind::Bars && !series->name.isEmpty()) entries.push_back(*series);
        }
        if (entries.empty()) return;
        double width = metrics.horizontalAdvance(chart.legendTitle);
        for (const ChartSeries& entry : entries)
            width = std::max(width, kSwatch + 6 + metrics.horizontalAdvance(entry.name));
        width = std::min(width + 2, room.width() * 0.4);
        const double pitch = metrics.height() + 3,
                     lines = static_cast<double>(entries.size()) + !chart.legendTitle.isEmpty();
        QRectF line(room.right() - width,
                    std::max(room.top(), room.center().y() - (lines + 2) * pitch / 2), width,
                    pitch);
        room.setRight(line.left() - kGap);
        const auto write = [&](const QString& name, double indent) {
            painter.setPen(kInk);
            painter.drawText(line.adjusted(indent, 0, 0, 0), Qt::AlignVCenter,
                             metrics.elidedText(name, Qt::ElideRight, width - indent));
            line.translate(0, pitch);
        };
        if (!chart.legendTitle.isEmpty()) write(chart.legendTitle, 0);
        for (const ChartSeries& entry : entries) {
            const QPointF middle(line.left() + kSwatch / 2, line.center().y());
            painter.setPen(QPen(entry.colour, entry.penWidth));
            if (entry.kind == Kind::Line)
                painter.drawLine(middle - QPointF(kSwatch / 2, 0),
                                 middle + QPointF(kSwatch / 2, 0));
            DrawMark(painter, entry, middle);
            write(entry.name, kSwatch + 6);
        }
    }

    void AxisTitles() {
        constexpr int wrapped = Qt::AlignHCenter | Qt::TextWordWrap;
        QRectF taken;
        painter.setPen(kInk);
        if (!chart.horizontal.title.isEmpty()) {
            painter.drawText(room, wrapped | Qt::AlignBottom, chart.horizontal.title, &taken);
            room.setBottom(taken.top() - 3);
        }
        if (chart.vertical.title.isEmpty()) return;
        painter.save();
        painter.translate(room.bottomLeft());
        painter.rotate(-90);
        painter.drawText(QRectF(0, 0, room.height(), room.width()), wrapped | Qt::AlignTop,
                         chart.vertical.title, &taken);
        painter.restore();
        room.setLeft(room.left() + taken.height() + kGap / 2);
    }

    QRectF DataBounds() const { // top is the least y
        double left = HUGE_VAL, right = -HUGE_VAL, least = HUGE_VAL, most = -HUGE_VAL;
        for (const ChartSeries* series : shown)
            for (const QPointF& point : series->points) {
                if (!Finite(point)) continue;
                left = std::min(left, point.x()), right = std::max(right, point.x());
                least = std::min(least,
                                 series->kind == Kind::Bars ? std::min(point.y(), 0.0) : point.y());
                most = std::max(most, point.y());
            }
        return left <= right ? QRectF(QPointF(left, least), QPointF(right, most))
                             : QRectF(0, 0, 1, 1);
    }

    double WidestLabel(const Scale& scale) const {
        return std::max(metrics.horizontalAdvance(scale.Label(scale.low)),
                        metrics.horizontalAdvance(scale.Label(scale.high)));
    }
    double Across(const Scale& x, double value) const {
        return room.left() + x.Part(value) * room.width();
    }
    double Up(const Scale& y, double value) const {
        return room.bottom() - y.Part(value) * room.height();
    }

    // Every tick gets its line; only as many get a label as have room.
    void Grid(const Scale& x, const Scale& y) {
        const auto every = [](double needed, double pitch) {
            return static_cast<int>(std::clamp(std::ceil(needed / pitch), 1.0, 1e3));
        };
        const auto tick = [&](const QLineF& line, bool labelled, const QRectF& box, int alignment,
                              const QString& label) {
            painter.setPen(kGrid);
            painter.drawLine(line);
            painter.setPen(kInk);
            if (labelled) painter.drawText(box, alignment | Qt::TextDontClip, label);
        };
        int count = 0, nth = every(metrics.height(), y.step / (y.high - y.low) * room.height());
        for (const double value : y.Ticks()) {
            const double at = Up(y, value);
            tick({room.left(), at, room.right(), at}, chart.vertical.labels && count++ % nth == 0,
                 {room.left() - kGap / 2, at, 0, 0}, Qt::AlignRight | Qt::AlignVCenter,
                 y.Label(value));
        }
        count = 0, nth = every(WidestLabel(x) + 6, x.step / (x.high - x.low) * room.width());
        for (const double value : chart.horizontal.labels ? x.Ticks() : std::vector<double>()) {
            const double at = Across(x, value);
            tick({at, room.top(), at, room.bottom()}, count++ % nth == 0,
                 {at, room.bottom() + 2, 0, 0}, Qt::AlignHCenter | Qt::AlignTop, x.Label(value));
        }
        painter.setPen(kFrame);
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(room);
    }

    void Curve(const ChartSeries& series, const Scale& x, const Scale& y) {
        QPolygonF line;
        for (const QPointF& point : series.points)
            if (Finite(point)) line << QPointF(Across(x, point.x()), Up(y, point.y()));
        painter.save();
        painter.setClipRect(room, Qt::IntersectClip);
        painter.setPen(
            QPen(series.colour, series.penWidth, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        if (series.kind == Kind::Line) painter.drawPolyline(line);
        painter.restore();
        for (const QPointF& point : line)
            if (room.adjusted(-1, -1, 1, 1).contains(point)) DrawMark(painter, series, point);
    }

    void Bars(const ChartSeries& series, const Scale& y) {
        const double pitch =
            room.width() / static_cast<double>(std::max<std::size_t>(series.points.size(), 1));
        const double half = std::min(pitch * 0.35, 45.0);
        for (std::size_t bar = 0; bar < series.points.size(); ++bar) {
            if (!Finite(series.points[bar])) continue;
            const double middle = room.left() + (static_cast<double>(bar) + 0.5) * pitch;
            const QRectF box(QPointF(middle - half, Up(y, series.points[bar].y())),
                             QPointF(middle + half, Up(y, 0)));
            painter.fillRect(box.normalized() & room, BarColour(bar));
        }
    }

    const ChartContent& chart;
    QPainter& painter;
    const QFont text;
    const QFontMetricsF metrics;
    QRectF room;
    std::vector<const ChartSeries*> shown;
};

} // namespace

void ChartContent::Paint(QPainter& painter, const QRectF& area) const {
    painter.save();
    painter.fillRect(area, background);
    painter.setRenderHint(QPainter::Antialiasing);
    ChartPainting(*this, painter, area).Paint();
    painter.restore();
}

QImage ChartContent::ToImage(int width, int height, double density) const {
    QImage image(QSize(width, height) * density, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.scale(density, density);
    Paint(painter, QRectF(0, 0, width, height));
    return image;
}

void Chart::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    Paint(painter, rect());
    painter.setPen(kGrid.darker(110));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

void Chart::contextMenuEvent(QContextMenuEvent* event) {
    OnRightClick.Fire(event->globalPos());
}

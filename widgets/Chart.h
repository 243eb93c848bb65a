#pragma once
#include "Event.h"
#include <deque>
#include <optional>
#include <QWidget>

struct ChartSeries {
    // bars stand side by side, each in its own colour, and are named by the legend
    enum class Kind { Line, Points, Bars };
    enum class Mark { None, Circle, Square, Triangle };

    Kind kind = Kind::Line;
    QString name{}; // in the legend, also while there are no points; empty: not listed
    QColor colour = Qt::black;
    double penWidth = 1;
    Mark mark = Mark::None;
    double markSize = 6;
    int z = 0; // the higher lies in front; of equals, the later
    bool visible = true;
    std::vector<QPointF> points{}; // of bars only y counts
    QStringList labels{};          // of the bars
};

struct ChartAxis {
    QString title{};
    std::optional<std::pair<double, double>> range{}; // none: round figures that hold all points
    double step = 0;                                  // between ticks; 0: as suits the range
    std::optional<int> decimals{};                    // none: as the step needs
    bool labels = true;
};

// What a chart shows, and how it is drawn: plain data, which needs no window.
struct ChartContent {
    QStringList titles{}; // the first in bold
    ChartAxis horizontal{}, vertical{};
    std::deque<ChartSeries> series{}; // references to its entries outlast additions
    bool legend = true;
    QString legendTitle{};
    QColor background = Qt::white;
    QString titleFont{}; // empty: the painter's

    ChartSeries& Add(ChartSeries one) { return series.emplace_back(std::move(one)); }
    void Paint(QPainter& painter, const QRectF& area) const;
    // density: pixels for each of its points, for print
    QImage ToImage(int width, int height, double density = 1) const;
};

// A chart in a window. Change its content, then call update().
class Chart : public QWidget, public ChartContent {
public:
    explicit Chart(QWidget* parent = nullptr) : QWidget(parent) {}

    QSize sizeHint() const override { return {600, 320}; }
    Event<QPoint> OnRightClick; // on the screen

protected:
    void paintEvent(QPaintEvent*) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
};

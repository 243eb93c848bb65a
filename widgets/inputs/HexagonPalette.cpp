#include "HexagonPalette.h"
#include <cmath>
#include <numbers>
#include <QKeyEvent>
#include <QPainter>
#include <QToolTip>

namespace {

constexpr int kRings = 6;
constexpr double kRowStep = std::numbers::sqrt3 / 2, kGreyRow = (kRings + 1.6) * kRowStep;

QPolygonF Hexagon(QPointF middle) {
    QPolygonF corners;
    for (int corner = 0; corner < 6; ++corner) {
        const double angle = corner * std::numbers::pi / 3;
        corners << middle + QPointF(std::sin(angle), std::cos(angle)) / std::numbers::sqrt3;
    }
    return corners;
}

} // namespace

HexagonPalette::HexagonPalette(QWidget* parent) : QWidget(parent) {
    setFocusPolicy(Qt::StrongFocus);
    for (int row = -kRings; row <= kRings; ++row)
        for (int along = -kRings; along <= kRings; ++along) {
            const int ring = std::max({std::abs(row), std::abs(along), std::abs(row + along)});
            if (ring > kRings) continue;
            const QPointF place(along + row / 2.0, row * kRowStep);
            const int hue =
                static_cast<int>(
                    std::lround(std::atan2(-place.y(), place.x()) * 180 / std::numbers::pi) + 360) %
                360;
            cells.push_back({place, QColor::fromHsv(hue, 255 * ring / kRings, 255).toRgb(), false});
        }
    for (int step = 0; step <= 2 * kRings; ++step) {
        const int level = 255 - 255 * step / (2 * kRings);
        cells.push_back({QPointF(step - kRings, kGreyRow), QColor(level, level, level), true});
    }
    SetSelectedColor(selected);
}

QColor HexagonPalette::ColourOf(const Cell& cell) const {
    const auto dimmed = [&](int channel) {
        return cell.grey ? channel : channel * intensity / 255;
    };
    return {dimmed(cell.colour.red()), dimmed(cell.colour.green()), dimmed(cell.colour.blue())};
}

void HexagonPalette::SetSelectedColor(const QColor& colour) {
    selected = colour;
    const auto same = std::ranges::find_if(
        cells, [&](const Cell& cell) { return ColourOf(cell).rgb() == colour.rgb(); });
    current = same == cells.end() ? -1 : static_cast<int>(same - cells.begin());
    update();
}

void HexagonPalette::SetIntensity(int value) {
    intensity = value;
    Choose(current);
    update();
}

void HexagonPalette::Choose(int cell) {
    if (cell < 0) return;
    current = cell;
    selected = ColourOf(cells[static_cast<std::size_t>(cell)]);
    update();
    if (OnChange) OnChange();
}

QTransform HexagonPalette::ToPixels() const {
    constexpr double kTop = -kRings * kRowStep, kMargin = 1.5;
    const double scale =
        std::min(width() / (2 * kRings + kMargin), height() / (kGreyRow - kTop + kMargin));
    return QTransform()
        .translate(width() / 2.0, height() / 2.0)
        .scale(scale, scale)
        .translate(0, -(kTop + kGreyRow) / 2);
}

int HexagonPalette::CellAt(QPointF place) const {
    const auto found = std::ranges::find_if(cells, [&](const Cell& cell) {
        return Hexagon(cell.place).containsPoint(place, Qt::OddEvenFill);
    });
    return found == cells.end() ? -1 : static_cast<int>(found - cells.begin());
}

void HexagonPalette::paintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.setRenderHint(QPainter::Antialiasing);
    const QTransform toPixels = ToPixels();
    canvas.setPen(palette().color(QPalette::Window));
    for (const Cell& cell : cells) {
        canvas.setBrush(ColourOf(cell));
        canvas.drawPolygon(toPixels.map(Hexagon(cell.place)));
    }
    if (current < 0) return;
    canvas.setBrush(Qt::NoBrush);
    for (const QPen& pen : {QPen(Qt::white, 4), QPen(Qt::black, 2)}) {
        canvas.setPen(pen);
        canvas.drawPolygon(toPixels.map(Hexagon(cells[static_cast<std::size_t>(current)].place)));
    }
}

void HexagonPalette::mousePressEvent(QMouseEvent* event) {
    Choose(CellAt(ToPixels().inverted().map(event->position())));
}

void HexagonPalette::keyPressEvent(QKeyEvent* event) {
    const QPointF from = current < 0 ? QPointF() : cells[static_cast<std::size_t>(current)].place;
    // Rows are staggered; the greys stand further away.
    const auto vertically = [&](double direction) {
        for (const double rows : {1.0, 1.6})
            for (const double aside : {from.x() > 0 ? -0.4 : 0.4, 0.0})
                if (const int cell = CellAt(from + QPointF(aside, direction * rows * kRowStep));
                    cell >= 0)
                    return cell;
        return -1;
    };
    switch (event->key()) {
    case Qt::Key_Left: return Choose(CellAt(from - QPointF(1, 0)));
    case Qt::Key_Right: return Choose(CellAt(from + QPointF(1, 0)));
    case Qt::Key_Up: return Choose(vertically(-1));
    case Qt::Key_Down: return Choose(vertically(1));
    default: QWidget::keyPressEvent(event);
    }
}

bool HexagonPalette::event(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return QWidget::event(event);
    const auto& help = static_cast<const QHelpEvent&>(*event);
    if (const int cell = CellAt(ToPixels().inverted().map(QPointF(help.pos()))); cell >= 0) {
        const QColor colour = ColourOf(cells[static_cast<std::size_t>(cell)]);
        QToolTip::showText(help.globalPos(),
                           QString("RGB(%1, %2, %3)\nHex: ")
                                   .arg(colour.red())
                                   .arg(colour.green())
                                   .arg(colour.blue()) +
                               colour.name().toUpper(),
                           this);
    }
    return true;
}

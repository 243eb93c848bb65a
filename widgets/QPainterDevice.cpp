#include "QPainterDevice.h"
#include "StoredText.h"
#include <algorithm>
#include <cmath>
#include <QImage>
#include <QPainterPath>

static_assert(sizeof(DevicePoint) == sizeof(QPoint) && alignof(DevicePoint) == alignof(QPoint));

namespace {

// The same two numbers in the same order: no point is copied on its way to the painter.
const QPoint* AsQPoints(std::span<const DevicePoint> points) {
    return reinterpret_cast<const QPoint*>(points.data());
}

QRect AsQRect(const DeviceRect& box) {
    return QRect(QPoint(std::min(box.left, box.right), std::min(box.top, box.bottom)),
                 QSize(std::abs(box.Width()), std::abs(box.Height())));
}

QPainter::CompositionMode Mode(RasterOp operation) {
    switch (operation) {
    case RasterOp::Invert: return QPainter::RasterOp_NotDestination;
    case RasterOp::Xor: return QPainter::RasterOp_SourceXorDestination;
    case RasterOp::NotXor: return QPainter::RasterOp_NotSourceXorDestination;
    case RasterOp::Copy: break;
    }
    return QPainter::CompositionMode_SourceOver;
}

} // namespace

QPainterDevice::QPainterDevice(QPainter& painter)
    : painter(painter), antialiased(painter.testRenderHint(QPainter::Antialiasing)),
      softened(antialiased), qfont(painter.font()), metrics(qfont) {}

void QPainterDevice::UseOperation(RasterOp operation) {
    if (operation == operationInUse) return;
    operationInUse = operation;
    painter.setCompositionMode(Mode(operation));
}

// Switching costs the painter as much as a small figure, so it is left as the last one needed it.
void QPainterDevice::Soften(bool edges) {
    edges = edges && antialiased && operationInUse == RasterOp::Copy;
    if (edges == softened) return;
    softened = edges;
    painter.setRenderHint(QPainter::Antialiasing, edges);
}

void QPainterDevice::UsePenAndBrush() {
    const PaintPen& pen = Pen();
    if (penIsStale) {
        Qt::PenStyle style = Qt::SolidLine;
        if (pen.style == PenStyle::Clear) style = Qt::NoPen;
        if (pen.style == PenStyle::Dash) style = Qt::DashLine;
        QColor colour = ToColor(pen.colour);
        // stronger than true, to stay legible
        if (fading && pen.cover < 1) colour.setAlphaF(std::pow(pen.cover, 0.6f));
        painter.setPen(QPen(colour, std::max(pen.width, 1), style, Qt::RoundCap, Qt::RoundJoin));
        penIsStale = false;
    }
    if (brushIsStale) {
        painter.setBrush(Brush() == NoColour ? QBrush() : QBrush(ToColor(Brush())));
        brushIsStale = false;
    }
    UseOperation(pen.operation);
}

// Smoothed lines of odd width are sharp when they run through the middle of the pixels, not along
// their edges.
bool QPainterDevice::LinesNeedCentring() const {
    return antialiased && operationInUse == RasterOp::Copy && Pen().style != PenStyle::Clear &&
           std::max(Pen().width, 1) % 2 == 1;
}

std::span<const QPointF> QPainterDevice::Centred(std::span<const DevicePoint> points) {
    centredPoints.clear();
    for (const DevicePoint& point : points)
        centredPoints.emplace_back(point.x + 0.5, point.y + 0.5);
    return centredPoints;
}

void QPainterDevice::Polyline(std::span<const DevicePoint> points) {
    UsePenAndBrush();
    Soften(true);
    const int count = static_cast<int>(points.size());
    LinesNeedCentring() ? painter.drawPolyline(Centred(points).data(), count)
                        : painter.drawPolyline(AsQPoints(points), count);
}

void QPainterDevice::Polygon(std::span<const DevicePoint> points) {
    UsePenAndBrush();
    const int count = static_cast<int>(points.size());
    // Surfaces come as triangles. Softened edges would leave a seam between two of them.
    Soften(count != 3 || Pen().style != PenStyle::Clear);
    LinesNeedCentring() ? painter.drawPolygon(Centred(points).data(), count)
                        : painter.drawPolygon(AsQPoints(points), count);
}

void QPainterDevice::Bezier(const std::array<DevicePoint, 4>& points) {
    UsePenAndBrush();
    Soften(true);
    const QPointF middle = LinesNeedCentring() ? QPointF(0.5, 0.5) : QPointF();
    const QPoint* p = AsQPoints(points);
    QPainterPath path(p[0] + middle);
    path.cubicTo(p[1] + middle, p[2] + middle, p[3] + middle);
    painter.strokePath(path, painter.pen());
}

void QPainterDevice::Ellipse(const DeviceRect& box) {
    UsePenAndBrush();
    Soften(true);
    const QRect rect = AsQRect(box);
    LinesNeedCentring() ? painter.drawEllipse(QRectF(rect).translated(0.5, 0.5))
                        : painter.drawEllipse(rect);
}

void QPainterDevice::Pixel(DevicePoint point, Colour colour) {
    UseOperation(RasterOp::Copy);
    painter.fillRect(point.x, point.y, 1, 1, ToColor(colour));
}

const QFontMetrics& QPainterDevice::UseFont() {
    if (!fontIsStale) return metrics;
    fontIsStale = false;
    PaintFont font = Font();
    font.angle = 0; // turns the painter, not the font
    if (font == fontInUse) return metrics;
    fontInUse = font;
    qfont = font.face.empty() ? QFont() : QFont(ShownText(font.face));
    qfont.setWeight(QFont::Weight(font.weight));
    qfont.setItalic(font.italic);
    int characterHeight = std::max(font.height, 1);
    if (font.heightIsLine) {
        constexpr int sample = 1000;
        qfont.setPixelSize(sample);
        characterHeight = std::max(characterHeight * sample / QFontMetrics(qfont).height(), 1);
    }
    qfont.setPixelSize(characterHeight);
    metrics = QFontMetrics(qfont);
    painter.setFont(qfont);
    return metrics;
}

int32_t QPainterDevice::TextWidth(std::string_view text) {
    return UseFont().horizontalAdvance(ShownText(text));
}
int32_t QPainterDevice::FontAscent() {
    return UseFont().ascent();
}
int32_t QPainterDevice::FontLeading() {
    return std::max(UseFont().height() - qfont.pixelSize(), 0);
}

bool QPainterDevice::Text(DevicePoint anchor, std::string_view text) {
    UseFont();
    UseOperation(RasterOp::Copy);
    const TextLook& look = Look();
    constexpr int legible = 4; // pixels
    if (qfont.pixelSize() < legible) return TextAsLine(anchor, static_cast<int>(text.size()));
    const QString shown = ShownText(text);

    // The box in the text's own directions, its anchor at 0, 0.
    QRect box(0, 0, metrics.horizontalAdvance(shown), metrics.height());
    if (look.across == TextAcross::Centre) box.moveLeft(-box.width() / 2);
    if (look.across == TextAcross::Right) box.moveLeft(-box.width());
    if (look.up == TextUp::Baseline) box.moveTop(-metrics.ascent());
    if (look.up == TextUp::Bottom) box.moveTop(-box.height());

    const QTransform before = painter.worldTransform();
    painter.translate(anchor.x, anchor.y);
    if (Font().angle) painter.rotate(-Font().angle);
    if (look.background != NoColour) painter.fillRect(box, ToColor(look.background));
    painter.setPen(ToColor(look.colour));
    penIsStale = true;
    painter.drawText(QPoint(box.left(), box.top() + metrics.ascent()), shown);
    painter.setWorldTransform(before);
    return true;
}

// Too small to be read: a pale line shows where the text is, at a fraction of its cost.
bool QPainterDevice::TextAsLine(DevicePoint anchor, int characters) {
    QColor colour = ToColor(Look().colour);
    colour.setAlpha(90);
    painter.setPen(QPen(colour, qfont.pixelSize() > 2 ? 2 : 1));
    penIsStale = true;
    Soften(true);
    const double length = characters * qfont.pixelSize() * 0.5, angle = Font().angle * M_PI / 180;
    double before = length / 2;
    if (Look().across == TextAcross::Left) before = 0;
    if (Look().across == TextAcross::Right) before = length;
    const QPointF along(std::cos(angle), -std::sin(angle)),
        start = QPointF(anchor.x, anchor.y) - before * along;
    painter.drawLine(start, start + length * along);
    return true;
}

void QPainterDevice::StretchPicture(const DeviceRect& target, const PictureView& picture) {
    UseOperation(RasterOp::Copy);
    const QImage image(reinterpret_cast<const uchar*>(picture.pixels), picture.width,
                       picture.height, picture.bytesPerLine, QImage::Format_RGB32);
    painter.drawImage(AsQRect(target), image);
}

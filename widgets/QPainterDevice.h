#pragma once
#include "PaintDevice.h"
#include <QFont>
#include <QFontMetrics>
#include <QPainter>
#include <vector>

// Draws on whatever a QPainter paints: a picture, a printer's page, a window.
// Figures follow the painter's antialiasing, except those of a raster operation: they need plain
// pixels, on a picture of format RGB32, to restore what they drew over.
class QPainterDevice : public PaintDevice {
public:
    explicit QPainterDevice(QPainter& painter);
    // so that the markings of a distant street do not drown it
    void FadeFineLines() { fading = antialiased; }

    void Polyline(std::span<const DevicePoint> points) override;
    void Polygon(std::span<const DevicePoint> points) override;
    void Bezier(const std::array<DevicePoint, 4>& points) override;
    void Ellipse(const DeviceRect& box) override;
    void Pixel(DevicePoint point, Colour colour) override;

    bool Text(DevicePoint anchor, std::string_view text) override;
    int32_t TextWidth(std::string_view text) override;
    int32_t FontAscent() override;
    int32_t FontLeading() override;

    void StretchPicture(const DeviceRect& target, const PictureView& picture) override;

    static QColor ToColor(Colour colour) {
        return QColor(colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF);
    }

protected:
    void PenChanged() override { penIsStale = true; }
    void BrushChanged() override { brushIsStale = true; }
    void FontChanged() override { fontIsStale = true; }

private:
    void UsePenAndBrush();
    void UseOperation(RasterOp operation);
    void Soften(bool edges);
    const QFontMetrics& UseFont();
    bool TextAsLine(DevicePoint anchor, int characters);
    bool LinesNeedCentring() const;
    std::span<const QPointF> Centred(std::span<const DevicePoint> points);

    QPainter& painter;
    const bool antialiased;
    bool fading = false;
    bool softened; // the painter's state
    RasterOp operationInUse = RasterOp::Copy;
    bool penIsStale = true, brushIsStale = true, fontIsStale = true;
    PaintFont fontInUse{.height = -1};
    QFont qfont;
    QFontMetrics metrics;
    std::vector<QPointF> centredPoints;
};

#pragma once
#include "PaintDevice.h"
#include <vector>

// Keeps what is drawn, with the pen, brush and font that it was drawn with. Each character is half
// as wide as it is high.
class RecordingPaintDevice : public PaintDevice {
public:
    enum class Kind { Polyline, Polygon, Bezier, Ellipse, Pixel, Text, Picture };
    struct Figure {
        Kind kind;
        std::vector<DevicePoint> points; // of an ellipse or a picture: the corners of its box
        PaintPen pen;
        Colour brush; // of a pixel: its colour
        std::string text;
        PaintFont font;
        TextLook look;
        bool operator==(const Figure&) const = default;
    };
    std::vector<Figure> figures;
    int fontsMade = 0;

    std::size_t Count(Kind kind) const {
        std::size_t count = 0;
        for (const Figure& figure : figures) count += figure.kind == kind;
        return count;
    }

    void Polyline(std::span<const DevicePoint> points) override { Add(Kind::Polyline, points); }
    void Polygon(std::span<const DevicePoint> points) override { Add(Kind::Polygon, points); }
    void Bezier(const std::array<DevicePoint, 4>& points) override { Add(Kind::Bezier, points); }
    void Ellipse(const DeviceRect& box) override { Add(Kind::Ellipse, Corners(box)); }
    void Pixel(DevicePoint point, Colour colour) override {
        Add(Kind::Pixel, std::array{point}).brush = colour;
    }
    bool Text(DevicePoint anchor, std::string_view text) override {
        Add(Kind::Text, std::array{anchor}).text = text;
        return true;
    }
    int32_t TextWidth(std::string_view text) override {
        return static_cast<int32_t>(text.size()) * Font().height / 2;
    }
    int32_t FontAscent() override { return Font().height; }
    int32_t FontLeading() override { return Font().height / 5; }
    void StretchPicture(const DeviceRect& target, const PictureView&) override {
        Add(Kind::Picture, Corners(target));
    }

protected:
    void FontChanged() override { ++fontsMade; }

private:
    static std::array<DevicePoint, 2> Corners(const DeviceRect& box) {
        return {{{box.left, box.top}, {box.right, box.bottom}}};
    }
    Figure& Add(Kind kind, std::span<const DevicePoint> points) {
        return figures.emplace_back(
            Figure{kind, {points.begin(), points.end()}, Pen(), Brush(), {}, Font(), Look()});
    }
};

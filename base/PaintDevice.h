#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// A surface to draw on: a window's picture, a printer's page, a list of calls in a test.
// Positions are whole device units (pixels or dots), x to the right, y downward.

using Colour = int32_t; // 0x00BBGGRR
inline constexpr Colour NoColour = -1;

struct DevicePoint {
    int32_t x = 0, y = 0;
    bool operator==(const DevicePoint&) const = default;
};
struct DeviceRect {
    int32_t left = 0, top = 0, right = 0, bottom = 0; // right and bottom lie just outside
    int32_t Width() const { return right - left; }
    int32_t Height() const { return bottom - top; }
    bool operator==(const DeviceRect&) const = default;
};

enum class PenStyle : uint8_t { Clear, Solid, Dash };

// How drawn pixels join those that are there. Drawing twice with Invert, Xor or NotXor restores the
// picture.
enum class RasterOp : uint8_t { Copy, Invert, Xor, NotXor };

struct PaintPen {
    Colour colour = 0;
    int32_t width = 1; // 0 and 1 both draw the thinnest line
    PenStyle style = PenStyle::Solid;
    // holds for the brush of the same figure too, never for texts and pictures
    RasterOp operation = RasterOp::Copy;
    float cover = 1; // the share of a pixel that a line covers which is finer than the thinnest; a
                     // screen may draw it paler
    bool operator==(const PaintPen&) const = default;
};

struct PaintFont {
    std::string face; // code page 1252; empty for the device's own
    int32_t height = 13;
    // height is that of the whole line (ascent and descent), not of the characters
    bool heightIsLine = false;
    int32_t weight = 400; // 400 regular, 600 semibold, 700 bold
    bool italic = false;
    int32_t angle = 0; // whole degrees, counter-clockwise
    bool operator==(const PaintFont&) const = default;
};

enum class TextAcross : uint8_t { Left, Centre, Right };
enum class TextUp : uint8_t { Top, Baseline, Bottom };

struct TextLook {
    Colour colour = 0;
    Colour background = NoColour;
    TextAcross across = TextAcross::Left; // where the anchor lies in the text
    TextUp up = TextUp::Top;
    bool operator==(const TextLook&) const = default;
};

// Pixels that somebody else owns: 0x00RRGGBB, row by row from the top.
struct PictureView {
    const uint32_t* pixels = nullptr;
    int32_t width = 0, height = 0;
    std::ptrdiff_t bytesPerLine = 0;
};

class PaintDevice {
public:
    virtual ~PaintDevice() = default;

    void SetPen(const PaintPen& value) { Set(pen, value, &PaintDevice::PenChanged); }
    // NoColour leaves figures unfilled
    void SetBrush(Colour fill) { Set(brush, fill, &PaintDevice::BrushChanged); }
    void SetFont(const PaintFont& value) { Set(font, value, &PaintDevice::FontChanged); }
    void SetTextLook(const TextLook& value) { look = value; }
    const PaintPen& Pen() const { return pen; }
    Colour Brush() const { return brush; }
    const PaintFont& Font() const { return font; }
    const TextLook& Look() const { return look; }

    virtual void Polyline(std::span<const DevicePoint> points) = 0;
    virtual void Polygon(std::span<const DevicePoint> points) = 0;
    virtual void Bezier(const std::array<DevicePoint, 4>& points) = 0;
    virtual void Ellipse(const DeviceRect& box) = 0;
    virtual void Pixel(DevicePoint point, Colour colour) = 0;

    virtual bool Text(DevicePoint anchor, std::string_view text) = 0; // code page 1252
    virtual int32_t TextWidth(std::string_view text) = 0;
    virtual int32_t FontAscent() = 0;  // from the baseline to the top of the line
    virtual int32_t FontLeading() = 0; // the line's height beyond that of the characters

    virtual void StretchPicture(const DeviceRect& target, const PictureView& picture) = 0;

protected:
    virtual void PenChanged() {}
    virtual void BrushChanged() {}
    virtual void FontChanged() {}

private:
    template <typename Value>
    void Set(Value& current, const Value& value, void (PaintDevice::*changed)()) {
        if (current == value) return;
        current = value;
        (this->*changed)();
    }

    PaintPen pen;
    Colour brush = NoColour;
    PaintFont font;
    TextLook look;
};

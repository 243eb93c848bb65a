#pragma once
#include "IntegerGeometry.h"
#include <array>
#include <exception>
#include <span>
#include <string>
#include <string_view>

// A font in world units, with the look of the text drawn in it.
struct DFontDefn {
    bool bBold = false, bItal = false;
    std::string szFontName; // empty for the device's own face
    int32_t nHeight = 13;   // world units; SIM_Canvas::Text leaves its height on the device here
    int32_t nAngle = 0;     // whole degrees, counter-clockwise
    int32_t nAlign = 0; // low 4 bits across: 1 centre, 2 right, 4 middle; next 4 bits: 1 bottom, 2
                        // middle, 3 top, else baseline
    Colour crBkColor = NoColour;
    Colour crColor = 0;

    PaintFont DeviceFont() const;
    TextLook DeviceLook() const;
};

// The surface that scenes paint on, for one painting pass. It takes world units, leaves out every
// figure whose box misses the world window, and draws the others on a device. Each figure answers
// whether it was drawn.
class SIM_Canvas {
public:
    static constexpr int maxPolygonPoints = 1001;

    SIM_Canvas(const WorldInfo& a_wi, PaintDevice& a_canv);
    ~SIM_Canvas(); // gives the device its font back
    SIM_Canvas(const SIM_Canvas&) = delete;
    SIM_Canvas& operator=(const SIM_Canvas&) = delete;

    // A width of -1 draws no outline; no drawn line is thinner than the world's mWorldMinWidth.
    bool Line(std::span<const PointInfo, 2> pts, int width, Colour color);
    bool Circle(const PointInfo& pt1, int nRadius, int width, Colour color, Colour clFill);
    // From pts[0] to pts[1], counter-clockwise; clockwise for a negative radius.
    bool Arc(const PointInfo& pt1, int nRadius, int width, Colour color,
             std::span<const PointInfo, 2> pts);
    bool Bezier(const Bez& a_pts, int width, Colour color);
    bool Quad(std::span<const PointInfo, 4> pts, Colour color); // a strip: ends 0-1 and 2-3
    bool Polygon(std::span<const PointInfo> pts, Colour color);
    bool Polyline(std::span<const PointInfo> pts, int nWidth, Colour crFillColor);
    bool Text(const PointInfo& pt1, std::string_view szText, DFontDefn& fontd);

    // a_bk replaces the colour of every pen and brush, unless it is NoColour.
    void SetROP2(RasterOp rop2, Colour a_bk);

    bool IsVisible(std::span<const PointInfo> points) const;

    // A figure beyond the device's numbers does not keep the others from being drawn: it is noted,
    // and thrown in the end.
    void NoteFailure() { failure = std::current_exception(); }
    void ThrowFailure() const {
        if (failure) std::rethrow_exception(failure);
    }

private:
    std::exception_ptr failure;
    static constexpr int runLength = 50; // points of one device polyline

    int WorldToDevLen(int n) const {
        return MulDiv(n, mCanvasWorldInfo.mWorldToOutputMul, mCanvasWorldInfo.mWorldToOutputDiv);
    }
    DevicePoint ToDevice(const PointInfo& point) const {
        return {WorldToDeviceX(mCanvasWorldInfo, point.x),
                WorldToDeviceY(mCanvasWorldInfo, point.y)};
    }
    std::span<const DevicePoint> ToDevice(std::span<const PointInfo> points);
    bool BoxIsVisible(const PointInfo& centre, int64_t halfSide) const;
    bool DrawPixel(const PointInfo& point, Colour color);
    void SetPen(int width, Colour color);
    void SetBrush(Colour color);

    const WorldInfo mCanvasWorldInfo;
    PaintDevice& mCanvas;
    const PaintFont fontBefore;
    RasterOp rop = RasterOp::Copy;
    Colour bkErase = NoColour;
    std::array<DevicePoint, maxPolygonPoints> devicePoints;
};

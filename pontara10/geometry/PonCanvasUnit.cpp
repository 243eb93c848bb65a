#include "PonCanvasUnit.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

PaintFont DFontDefn::DeviceFont() const {
    return {.face = szFontName,
            .height = nHeight,
            .weight = bBold ? 700 : 400,
            .italic = bItal,
            .angle = nAngle};
}

TextLook DFontDefn::DeviceLook() const {
    const int across = nAlign % 16, up = nAlign / 16 % 16;
    TextLook look{.colour = crColor,
                  .background = crBkColor,
                  .across = TextAcross::Left,
                  .up = TextUp::Baseline};
    if (up == 1) look.up = TextUp::Bottom;
    if (up == 3) look.up = across == 4 ? TextUp::Bottom : TextUp::Top;
    if (across == 1 || across == 4) look.across = TextAcross::Centre;
    if (across == 2) look.across = TextAcross::Right;
    return look;
}

SIM_Canvas::SIM_Canvas(const WorldInfo& a_wi, PaintDevice& a_canv)
    : mCanvasWorldInfo(a_wi), mCanvas(a_canv), fontBefore(a_canv.Font()) {}

SIM_Canvas::~SIM_Canvas() {
    mCanvas.SetFont(fontBefore);
}

void SIM_Canvas::SetROP2(RasterOp rop2, Colour a_bk) {
    rop = rop2;
    bkErase = a_bk;
}

bool SIM_Canvas::IsVisible(std::span<const PointInfo> points) const {
    const WorldInfo& world = mCanvasWorldInfo;
    bool left = false, right = false, top = false, bottom = false;
    for (const PointInfo& p : points) {
        left |= p.x >= world.mWorldLeft;
        right |= p.x <= world.mWorldRight;
        top |= p.y <= world.mWorldTop;
        bottom |= p.y >= world.mWorldBottom;
    }
    return left && right && top && bottom;
}

bool SIM_Canvas::BoxIsVisible(const PointInfo& centre, int64_t halfSide) const {
    const WorldInfo& world = mCanvasWorldInfo;
    return centre.x + halfSide >= world.mWorldLeft && centre.x - halfSide <= world.mWorldRight &&
           centre.y - halfSide <= world.mWorldTop && centre.y + halfSide >= world.mWorldBottom;
}

std::span<const DevicePoint> SIM_Canvas::ToDevice(std::span<const PointInfo> points) {
    if (points.size() > devicePoints.size()) ThrowRangeError("polygon points");
    std::ranges::transform(points, devicePoints.begin(),
                           [this](const PointInfo& p) { return ToDevice(p); });
    return std::span(devicePoints).first(points.size());
}

bool SIM_Canvas::DrawPixel(const PointInfo& point, Colour color) {
    if (!BoxIsVisible(point, 0)) return false;
    mCanvas.Pixel(ToDevice(point), color);
    return true;
}

void SIM_Canvas::SetPen(int width, Colour color) {
    PaintPen pen{.colour = color,
                 .width = std::max(WorldToDevLen(width), mCanvasWorldInfo.mWorldMinWidth),
                 .operation = rop};
    if (width > 1 && pen.width <= 1) // widths of 0 and 1 ask for a hairline at every scale
        pen.cover = std::min(1.0f, float(width) * float(mCanvasWorldInfo.mWorldToOutputMul) /
                                       float(mCanvasWorldInfo.mWorldToOutputDiv));
    if (width == -1) pen.style = PenStyle::Clear;
    if (bkErase != NoColour) pen.colour = bkErase;
    mCanvas.SetPen(pen);
}

void SIM_Canvas::SetBrush(Colour color) {
    mCanvas.SetBrush(color != NoColour && bkErase != NoColour ? bkErase : color);
}

bool SIM_Canvas::Line(std::span<const PointInfo, 2> pts, int width, Colour color) {
    if (!IsVisible(pts)) return false;
    SetPen(width, color);
    mCanvas.Polyline(ToDevice(pts));
    return true;
}

bool SIM_Canvas::Circle(const PointInfo& pt1, int nRadius, int width, Colour color, Colour clFill) {
    if (WorldToDevLen(nRadius) == 0) return DrawPixel(pt1, color);
    if (!BoxIsVisible(pt1, nRadius)) return false;
    SetPen(width, color);
    SetBrush(clFill);
    const DevicePoint corner = ToDevice({SubChk(pt1.x, nRadius), AddChk(pt1.y, nRadius), 0});
    const DevicePoint opposite = ToDevice({AddChk(pt1.x, nRadius), SubChk(pt1.y, nRadius), 0});
    mCanvas.Ellipse({corner.x, corner.y, opposite.x, opposite.y});
    return true;
}

bool SIM_Canvas::Arc(const PointInfo& pt1, int nRadius, int width, Colour color,
                     std::span<const PointInfo, 2> pts) {
    const int64_t radius = std::abs(int64_t{WorldToDevLen(nRadius)});
    if (radius == 0) return DrawPixel(pt1, color);
    if (!BoxIsVisible(pt1, std::abs(int64_t{nRadius}))) return false;
    SetPen(width, color);

    // Curves of at most 45 degrees: chords between whole pixels would show as waves in a kerb.
    const double turn = nRadius > 0 ? -1 : 1; // bearings fall counter-clockwise
    const LineInfo toStart = LineBetween(pt1, pts[0]), toEnd = LineBetween(pt1, pts[1]);
    const double start = LineAngle(toStart);
    double sweep = (LineAngle(toEnd) - start) * turn;
    if (LineAngleDeg(toStart) == LineAngleDeg(toEnd)) // rounded ends may have passed each other
        sweep = std::max(sweep, 0.0);
    if (sweep < 0) sweep += 2 * std::numbers::pi;
    const int pieces =
        std::max(1, static_cast<int>(std::ceil(sweep * 4 / std::numbers::pi - 0.01)));
    const double step = sweep / pieces, reach = static_cast<double>(radius),
                 handle = reach * 4 / 3 * std::tan(step / 4);

    const DevicePoint centre = ToDevice(pt1);
    const auto at = [&](double bearing, double along) {
        return DevicePoint{
            AddChk(centre.x, Round(reach * std::sin(bearing) + along * std::cos(bearing))),
            AddChk(centre.y, Round(along * std::sin(bearing) - reach * std::cos(bearing)))};
    };
    DevicePoint from = ToDevice(pts[0]);
    for (int i = 1; i <= pieces; ++i) {
        const double before = start + turn * step * (i - 1), after = start + turn * step * i;
        const DevicePoint to = i == pieces ? ToDevice(pts[1]) : at(after, 0);
        mCanvas.Bezier({from, at(before, turn * handle), at(after, -turn * handle), to});
        from = to;
    }
    return true;
}

bool SIM_Canvas::Bezier(const Bez& a_pts, int width, Colour color) {
    if (!IsVisible(a_pts)) return false;
    SetPen(width, color);
    mCanvas.Bezier(
        {ToDevice(a_pts[0]), ToDevice(a_pts[1]), ToDevice(a_pts[2]), ToDevice(a_pts[3])});
    return true;
}

bool SIM_Canvas::Quad(std::span<const PointInfo, 4> pts, Colour color) {
    return Polygon(std::array{pts[0], pts[1], pts[3], pts[2]}, color);
}

bool SIM_Canvas::Polygon(std::span<const PointInfo> pts, Colour color) {
    if (!IsVisible(pts)) return false;
    SetPen(-1, color);
    SetBrush(color);
    mCanvas.Polygon(ToDevice(pts));
    return true;
}

// Stretches outside the window break the line into runs, and long runs into pieces that share their
// end points.
bool SIM_Canvas::Polyline(std::span<const PointInfo> pts, int nWidth, Colour crFillColor) {
    if (!IsVisible(pts)) return false;
    SetPen(nWidth, crFillColor);
    std::size_t run = 0;
    const auto draw = [&] {
        if (run > 1) mCanvas.Polyline(std::span(devicePoints).first(run));
        run = 0;
    };
    for (std::size_t i = 0; i + 1 < pts.size(); ++i) {
        if (!IsVisible(pts.subspan(i, 2))) {
            draw();
            continue;
        }
        if (run == 0) devicePoints[run++] = ToDevice(pts[i]);
        devicePoints[run++] = ToDevice(pts[i + 1]);
        if (run == runLength) {
            draw();
            devicePoints[0] = devicePoints[runLength - 1];
            run = 1;
        }
    }
    draw();
    return true;
}

bool SIM_Canvas::Text(const PointInfo& pt1, std::string_view szText, DFontDefn& fontd) {
    if (!BoxIsVisible(pt1, int64_t{fontd.nHeight} * static_cast<int64_t>(szText.size())))
        return false;
    fontd.nHeight = WorldToDevLen(fontd.nHeight);
    if (fontd.nHeight == 0) return DrawPixel(pt1, fontd.crColor);
    mCanvas.SetFont(fontd.DeviceFont());
    mCanvas.SetTextLook(fontd.DeviceLook());

    DevicePoint anchor = ToDevice(pt1);
    // half the height of a capital, down the text, brings its middle to the point
    if (fontd.nAlign / 16 % 16 == 2) {
        const int capital = mCanvas.FontAscent() - mCanvas.FontLeading();
        anchor.x = AddChk(anchor.x, MulDiv(capital, SinDeg(fontd.nAngle), 20000));
        anchor.y = AddChk(anchor.y, MulDiv(capital, CosDeg(fontd.nAngle), 20000));
    }
    return mCanvas.Text(anchor, szText);
}

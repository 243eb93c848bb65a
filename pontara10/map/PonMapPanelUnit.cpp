#include "PonMapPanelUnit.h"
#include "Arithmetic.h"
#include "CommonExceptionsUnit.h"
#include "WheelNotch.h"
#include <algorithm>
#include <QPaintEvent>

namespace {

constexpr double kLargestScale = 32766; // networks store it in 16 bits
constexpr int kScrollPace = 200;        // ms between the steps of a held key

// Scales above the first column's, in whole units a pixel, are multiples of the second.
constexpr int kTidySteps[][2] = {{850, 100}, {450, 50}, {180, 20}, {90, 10}, {45, 5}};

int TidyScale(int scale) {
    if (scale > 6) {
        int units = scale / 4;
        for (const auto& [from, step] : kTidySteps)
            if (units >= from) {
                units = units / step * step;
                break;
            }
        return units * 4;
    }
    return scale >= 3 ? scale / 2 * 2 : scale;
}

} // namespace

TMapPanel6::TMapPanel6(QWidget* parent) : QWidget(parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setFocusPolicy(Qt::ClickFocus);
    mMapPanelImage.fill(Qt::white);
    const auto ownersClicks = std::make_shared<MapTool>(*this);
    modes.fill({lsReady, MapPointer::Arrow, nullptr, ownersClicks});
    AddModes(ViewModes(*this));
    pace.setSingleShot(true);
    pace.setInterval(kScrollPace);
    pace.callOnTimeout([this] {
        if (const auto scroll = std::exchange(waitingScroll, {})) scroll();
    });
}

void TMapPanel6::paintEvent(QPaintEvent*) {
    // moved to another screen
    if (density != ScreenDensity()) QTimer::singleShot(0, this, [this] { FitPicture(); });
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, density != 4 * devicePixelRatioF());
    painter.drawImage(QRectF(QPointF(), QSizeF(mMapPanelImage.size()) * 4 / density),
                      mMapPanelImage);
}

void TMapPanel6::resizeEvent(QResizeEvent*) {
    FitPicture();
}

void TMapPanel6::FitPicture() {
    if (size().isEmpty() || (viewSize == size() && density == ScreenDensity())) return;
    viewSize = size();
    density = ScreenDensity();
    mMapPanelImage =
        QImage((width() * density + 3) / 4, (height() * density + 3) / 4, QImage::Format_RGB32);
    mMapPanelImage.fill(Qt::white);
    SetScroll(0, 0, -1, false, false);
}

// ---- mapping ----

void TMapPanel6::SetWorldInfoToScreen(WorldInfo& world) const {
    world.mWorldToOutputMul = density;
    world.mWorldToOutputDiv = mMapPanelScale;
    world.mWorldLeft = ptScreen.x;
    world.mWorldTop = ptScreen.y;
    world.mWorldRight = ptScreen.x + ViewWidth();
    world.mWorldBottom = ptScreen.y - ViewHeight();
    world.mWorldMinWidth = 0;
}

PointInfo TMapPanel6::DPToLogPt(QPoint pixel) const {
    return {ptScreen.x + MulDiv(pixel.x(), mMapPanelScale, 4),
            ptScreen.y - MulDiv(pixel.y(), mMapPanelScale, 4), 0};
}

// ---- view ----

void TMapPanel6::ViewChanged() {
    FInvalid = true;
    if (OnZoomMap) OnZoomMap(ptScreen, mMapPanelScale);
    if (OnShowCoords && underMouse()) OnShowCoords(DPToLogPt(mapFromGlobal(QCursor::pos())));
}

void TMapPanel6::SetRange(const RectInfo& range) {
    GridRect = range;
    SetScroll(0, 0, mMapPanelScale, false, false);
}

void TMapPanel6::SetPos(const PointInfo& topLeft, int scale) {
    CopyPointXY(ptScreen, topLeft);
    mMapPanelScale = scale;
    ViewChanged();
}

void TMapPanel6::SetScroll(int dx100, int dy100, int formerScale, bool paced, bool nearRange) {
    if (paced && pace.isActive()) {
        waitingScroll = [=, this] { SetScroll(dx100, dy100, formerScale, true, nearRange); };
        return;
    }
    if (paced) pace.start();
    const PointInfo before = ptScreen;
    ptScreen.x += MulDiv(dx100, XScrollInc(), 100);
    ptScreen.y += MulDiv(dy100, YScrollInc(), 100);
    if (nearRange) KeepNearRange();
    if (ptScreen != before || mMapPanelScale != formerScale) ViewChanged();
}

// At most 32 pixels beyond any side of the map, unless the whole of it is in view.
void TMapPanel6::KeepNearRange() {
    const int margin = mMapPanelScale * 8;
    int& x = ptScreen.x;
    int& y = ptScreen.y;
    if (!(x < GridRect.L && x > GridRect.r - XScrollInc())) {
        x = std::min(x, GridRect.r - XScrollInc() + margin);
        x = std::max(x, GridRect.L - margin);
    }
    if (!(y > GridRect.t && y < GridRect.b + YScrollInc())) {
        y = std::min(y, GridRect.t + margin);
        y = std::max(y, GridRect.b + YScrollInc() - margin);
    }
}

void TMapPanel6::SetScrollAbs(int dx, int dy) {
    if (dx == 0 && dy == 0) return;
    ptScreen.x += dx;
    ptScreen.y += dy;
    ViewChanged();
}

void TMapPanel6::StoreView() {
    PrevScale = mMapPanelScale;
    PrevPnt = ptScreen;
}

void TMapPanel6::ZoomAroundCentre(int scale) {
    const int former = mMapPanelScale;
    ptScreen.x += XScrollInc() / 2;
    ptScreen.y -= YScrollInc() / 2;
    mMapPanelScale = scale;
    SetScroll(-50, 50, former, false, false);
}

void TMapPanel6::ZoomCenter(const PointInfo& centre) {
    CopyPointXY(ptScreen, centre);
    SetScroll(-50, 50, -1, false, true);
}

void TMapPanel6::ZoomInClick() {
    if (mMapPanelScale <= 2) return;
    StoreView();
    ZoomAroundCentre(TidyScale(std::clamp(Round(mMapPanelScale / 1.4), 2, 2000)));
}

void TMapPanel6::ZoomOutClick() {
    if (mMapPanelScale >= 512) return;
    StoreView();
    ZoomAroundCentre(
        TidyScale(mMapPanelScale > 8 ? Round(mMapPanelScale * 1.42) : mMapPanelScale * 2));
}

void TMapPanel6::ZoomByWheel(const QWheelEvent& event) {
    if (const int notch = WheelNotch(event, *this))
        Guarded([&] { notch < 0 ? ZoomOutClick() : ZoomInClick(); });
}

void TMapPanel6::DoZoomScale(int scale) {
    StoreView();
    ZoomAroundCentre(scale);
}

void TMapPanel6::DoZoomWindow(const LineInfo& corners) {
    if (size().isEmpty()) return;
    StoreView();
    const int64_t across = std::abs(int64_t{corners.x1} - corners.x2) * 4 / viewSize.width();
    const int64_t up = std::abs(int64_t{corners.y1} - corners.y2) * 4 / viewSize.height();
    const int former = mMapPanelScale;
    ptScreen.x = static_cast<int>((int64_t{corners.x1} + corners.x2) / 2);
    ptScreen.y = static_cast<int>((int64_t{corners.y1} + corners.y2) / 2);
    mMapPanelScale = static_cast<int>(std::clamp<int64_t>(std::max(across, up) + 1, 1, 1024));
    SetScroll(-50, 50, former, false, false);
}

void TMapPanel6::ZoomAll() {
    if (size().isEmpty()) return;
    int smallestView = 0;
    if (OnFindExts) OnFindExts(GridRect, smallestView);
    StoreView();
    const double width = double(GridRect.r) - GridRect.L, height = double(GridRect.t) - GridRect.b;
    const int former = mMapPanelScale;
    const double perPixel = std::max(width / viewSize.width(), height / viewSize.height());
    mMapPanelScale = static_cast<int>(std::min(perPixel * 4, kLargestScale)) + 1;
    const PointInfo before = ptScreen;
    ptScreen.x = static_cast<int>((int64_t{GridRect.L} + GridRect.r) / 2) - ViewWidth() / 2;
    ptScreen.y = static_cast<int>((int64_t{GridRect.t} + GridRect.b) / 2) + ViewHeight() / 2;
    SetScroll(0, 0, ptScreen == before ? former : -1, false, true);
}

void TMapPanel6::ZoomPrevClick() {
    if (PrevScale <= 0) return;
    std::swap(PrevScale, mMapPanelScale);
    std::swap(PrevPnt, ptScreen);
    SetScroll(0, 0, -1, false, false);
}

// ---- keys ----

void TMapPanel6::CheckKeyDown(uint16_t& key, Shift shift) {
    struct Scroll {
        uint16_t key;
        int east, north;
    };
    constexpr Scroll kScrolls[] = {
        {Key::Left, -1, 0}, {Key::Right, 1, 0}, {Key::Up, 0, 1}, {Key::Down, 0, -1}};
    const bool plain = shift == Qt::NoModifier, ctrl = shift == Qt::ControlModifier;

    if (key == Key::End) return SetLineStat(lsPan);
    if (key == Key::Back && ctrl)
        ZoomPrevClick();
    else if (key == Key::PageUp && plain)
        ZoomOutClick();
    else if (key == Key::PageDown && plain)
        ZoomInClick();
    else if (key == Key::Home && plain)
        ZoomAll();
    else {
        const auto* scroll = std::find_if(std::begin(kScrolls), std::end(kScrolls),
                                          [key](const Scroll& s) { return s.key == key; });
        if (scroll == std::end(kScrolls) || (!plain && !ctrl)) return;
        const int percent = ctrl ? 75 : 25;
        SetScroll(scroll->east * percent, scroll->north * percent, mMapPanelScale, true, false);
    }
    key = Key::None;
}

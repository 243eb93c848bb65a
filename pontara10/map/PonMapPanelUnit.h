#pragma once
#include "IntegerGeometry.h"
#include "KeyCodes.h"
#include "MapModes.h"
#include "QPainterDevice.h"
#include <functional>
#include <QImage>
#include <QPainter>
#include <QTimer>
#include <QWidget>
#include <string>

// The control on which every map is shown. It keeps the view, the world point at its upper left
// corner and a scale, and has a tool for each mouse mode; its owner paints the map into the picture
// and is told through the events when to.
//
// World units are the network's; one pixel is scale / 4 of them. What moves with the mouse is drawn
// by inverting the picture, so that drawing it again restores what was there. The picture has the
// screen's own resolution, which may be finer than the window's pixels: draw through MapCanvas or
// SetWorldInfoToScreen.
class TMapPanel6 : public QWidget {
public:
    explicit TMapPanel6(QWidget* parent = nullptr);

    // View
    int GetScle() const { return mMapPanelScale; }
    int Density() const { return density; } // pixels of the picture for four of the window
    const PointInfo& GetPoint() const { return ptScreen; }
    void SetWorldInfoToScreen(WorldInfo& world) const; // all but the device, see MapCanvas
    PointInfo DPToLogPt(QPoint pixel) const;
    void SetRange(const RectInfo& range);
    void SetPos(const PointInfo& topLeft, int scale);
    void ZoomCenter(const PointInfo& centre);
    void ZoomInClick(); // through a table of tidy scales
    void ZoomOutClick();
    void ZoomByWheel(const QWheelEvent& event);
    void DoZoomScale(int scale);
    void DoZoomWindow(const LineInfo& corners);
    void ZoomAll();
    void ZoomPrevClick(); // and back again
    // In percent of the view, east and north. A held key moves the map at a steady pace.
    void SetScroll(int dx100, int dy100, int formerScale, bool paced, bool nearRange);
    void SetScrollAbs(int dx, int dy);
    void CheckKeyDown(uint16_t& key, Shift shift);
    void FinishDraw() { update(); }

    // Mouse
    eLineStat LineStat() const { return FLinestat; }
    void SetLineStat(eLineStat mode, const PointInfo& at = {});
    const MapMode& Mode() const { return modes[FLinestat]; }
    void AddModes(const MapModes& added);
    void PaintHighlights(const WorldInfo& world) const; // after the owner painted the map anew
    void DrawLineXOR2(const WorldInfo& world, const LineInfo& line, int width) const;

    std::function<void(const PointInfo& topLeft, int scale)> OnZoomMap;
    std::function<void(RectInfo& range, int& smallestView)> OnFindExts;
    std::function<void(eLineStat, Qt::MouseButton, Shift, const PointInfo&, QPoint pixel)>
        OnMouseDown;
    std::function<void(const PointInfo&)> OnShowCoords;
    std::function<void(const LineInfo&, Shift)> OnRubber, OnMove;
    std::function<void()> HotClick, OnDblClick;
    std::function<void(eLineStat, const std::string& text, Colour, bool set)> OnSetStatus;
    std::function<void(const PointInfo&, eLineStat& mode, bool off, std::string& text)>
        OnCheckHotSpot;

    RectInfo GridRect;        // of the map
    PointInfo ptDev1, ptDev2; // corners of a picked area
    bool FInvalid = false;    // the owner has to paint
    QImage mMapPanelImage{1, 1, QImage::Format_RGB32};

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    int ViewWidth() const { return viewSize.width() * mMapPanelScale / 4; }
    int ViewHeight() const { return viewSize.height() * mMapPanelScale / 4; }
    // what a scroll by 100 percent moves
    int XScrollInc() const { return std::max(ViewWidth(), 100); }
    int YScrollInc() const { return std::max(ViewHeight(), 100); }
    int ScreenDensity() const { return std::max(qRound(4 * devicePixelRatioF()), 4); }
    void FitPicture();
    void StoreView();
    void ZoomAroundCentre(int scale);
    void KeepNearRange();
    void ViewChanged();
    void ToggleHighlight(); // of the current mode
    void FollowMouse(const PointInfo& point, Shift shift);
    MapClick ClickOf(const QMouseEvent& event) const;

    QSize viewSize{1, 1}; // in the window's pixels
    int density = 4;
    int mMapPanelScale = 0;
    PointInfo ptScreen;
    int PrevScale = 0; // 0: no former view
    PointInfo PrevPnt;
    eLineStat FLinestat = lsReady;
    std::array<MapMode, lsDevBox2 + 1> modes;
    QPoint pressedAt;
    QTimer pace;
    std::function<void()> waitingScroll;
};

// Draws on a map panel's picture, with the panel's view.
class MapCanvas {
public:
    enum class Edges { Plain, Smooth };
    explicit MapCanvas(TMapPanel6& panel, Edges edges = Edges::Plain)
        : painter(&panel.mMapPanelImage), device(WithEdges(painter, edges)) {
        panel.SetWorldInfoToScreen(world);
        world.mWorldOutputHandle = &device;
    }

    QPainter painter;
    QPainterDevice device;
    WorldInfo world;

private:
    // the device asks its painter only once
    static QPainter& WithEdges(QPainter& painter, Edges edges) {
        painter.setRenderHint(QPainter::Antialiasing, edges == Edges::Smooth);
        return painter;
    }
};

#pragma once
#include "IntegerGeometry.h"
#include "PonMainWindow.h"
#include "PonPrintConUnit.h"
#include "QPainterDevice.h"
#include "WaitCursor.h"
#include <QPointer>

class TCNetwork;

// What all windows that print themselves share.

HeaderVariables HeaderVariablesOf(const TCNetwork& network);

// A map's view: its corner in the world, world units for four pixels, and the pixels.
struct MapOnScreen {
    PointInfo2D topLeft;
    int scale;
    QSize size;
};
// What the page shows of the world, without a device. The middle of the screen's view stays in the
// middle.
WorldInfo MapOnPaper(const MapOnScreen& view, const QPaintDevice& device,
                     const TPrinterObject& printer);

// Surfaces come in pieces. Whoever shows or prints the page later softens their edges, and what
// lies below would shine through between two of them: a thin outline closes the gap.
class PaperDevice : public QPainterDevice {
public:
    using QPainterDevice::QPainterDevice;
    void Polygon(std::span<const DevicePoint> points) override {
        const PaintPen pen = Pen();
        if (pen.style == PenStyle::Clear && Brush() != NoColour) SetPen({Brush()});
        QPainterDevice::Polygon(points);
        SetPen(pen);
    }
};

// While it lives, the main window is disabled, tells what is done and shows the hourglass.
class PrintingInProgress {
public:
    PrintingInProgress(IMainWindow& main, const std::string& status);
    ~PrintingInProgress();
    PrintingInProgress(const PrintingInProgress&) = delete;
    PrintingInProgress& operator=(const PrintingInProgress&) = delete;

private:
    IMainWindow& main;
    QPointer<QWidget> window, focus;
    const WaitCursor wait;
};

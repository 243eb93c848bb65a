#pragma once
#include "PonPrintConUnit.h"
#include "TimeSpaceRows.h"

class IMainWindow;

// A time-space diagram on the pages of the chosen printer. Pages overlap, so that no row is only
// seen cut. It has rows of its own: fitting them to the pages changes nothing on the screen.
class TimeSpacePrintout {
public:
    TimeSpacePrintout(const TimeSpaceRows& shown, const TPrintInfo& settings,
                      const QPaintDevice& screen);

    int Pages() const;
    // from 1; the canvas counts in the printer's dots
    void PrintDiagramPage(QPainter& canvas, int page) const;

private:
    void FitHeight();
    int PageStep() const;

    TimeSpaceRows rows;
    TPrinterObject printer;
};

std::string DiagramDescription(const TCNetwork& net);

// "Print Window": the setup, then the preview or the printer.
void PrintTimeSpaceDiagram(IMainWindow& main, QWidget& window, const TimeSpaceRows& shown);

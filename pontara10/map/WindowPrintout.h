#pragma once
#include "PonMainWindow.h"
#include "PonPrintConUnit.h"
#include "WaitCursor.h"
#include <QPointer>

class TCNetwork;

// What all windows that print themselves share.

HeaderVariables HeaderVariablesOf(const TCNetwork& network);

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

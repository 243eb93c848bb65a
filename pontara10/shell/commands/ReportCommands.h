#pragma once
#include "PonChildForm.h"
#include "ShellServices.h"

class TfrmPontaraMain;

// The main window's ways to a report.
void ConnectReportCommands(TfrmPontaraMain& main);
bool IsPrintableSheet(eChildWindow sheet); // by "Print Window": as a report, or the map beside it
void PrintSheetAsReport(
    TfrmPontaraMain& main); // the sheet that fills the window, for the current node
void PreviewCoordinatability(TfrmPontaraMain& main, LinkPlace link, bool naturalCycles);
void PreviewPedestrianReports(TfrmPontaraMain& main);

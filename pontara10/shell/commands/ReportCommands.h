#pragma once
#include "ShellServices.h"

class TfrmPontaraMain;

// The main window's ways to a report.
void ConnectReportCommands(TfrmPontaraMain& main);
void PrintSheetAsReport(TfrmPontaraMain& main); // the sheet that fills the window, for the current node
void PreviewCoordinatability(TfrmPontaraMain& main, LinkPlace link, bool naturalCycles);
void PreviewPedestrianReports(TfrmPontaraMain& main);

#pragma once
#include "PonChildForm.h"
#include "ShellServices.h"

class TfrmPontaraMain;

// The main window's ways to a report.
void ChooseReports(TfrmPontaraMain& main, const char* chosen); // in a dialog; "" for the last ones
void PrintWindow(TfrmPontaraMain& main);
bool IsPrintableSheet(eChildWindow sheet); // by "Print Window": as a report, or the map beside it
// the sheet that fills the window, for the current node
void PrintSheetAsReport(TfrmPontaraMain& main);
void PreviewCoordinatability(TfrmPontaraMain& main, LinkPlace link, bool naturalCycles);
void PreviewPedestrianReports(TfrmPontaraMain& main);

#pragma once
#include "SheetRow.h"

class TSSignal;

// The calculated rows of the timing sheet.

SheetRows SignalResultRows(TSSignal& signal); // they show the results of this moment
SheetRows StopControlRows(eUnsigType type);   // gaps and results of two-way and all-way stops

#pragma once
#include "SheetRow.h"

// The rows of a signal's settings sheet below the volumes; they read the results of the signal's
// last analysis.
template <class E> SheetRows SignalMovementRows();

// Rows that the sheets of stop signs have too
namespace rows {
SheetRow HcmPeakHourFactor(); // 1.00 over half an hour and more
SheetRow HcmAdjustedFlow();
SheetRow HcmHeavyVehicles();
} // namespace rows

#pragma once
#include "IntegerValuesList.h"
#include "ParameterGrid.h"

namespace quillon {

class SimSchedule;
class TVehicleTypes;

// The rows of the parameter pages. They work on what they are given, which outlives them.

std::vector<ParameterRow> VehicleRows(TVehicleTypes& types, bool metric);
std::vector<ParameterRow> DriverRows(TVehicleTypes& types, bool metric);

// What an interval can choose from the data files
struct DataChoices {
    bool timeDataOn = false, volDataOn = false;
    std::vector<std::string> planList;
    TIntegerValuesList timeList; // minutes after midnight
};
std::vector<ParameterRow> IntervalRows(SimSchedule& schedule, const DataChoices& data);

void RefreshIntervalTimes(SimSchedule& schedule); // each begins when the one before ends

} // namespace quillon

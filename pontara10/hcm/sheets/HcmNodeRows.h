#pragma once
#include "NodeRows.h"

// Rows that the node sheets of the Highway Capacity Manual share.

using Refuse = std::function<void(const std::string& reason)>;
Refuse ToActivityLog(const char* type);

namespace rows {

// Takes the types of signals only. `unsupported` is said to another type, unless it is empty.
SheetRow SignalControlType(const NodeSheet& sheet, Refuse refuse, std::string unsupported);
SheetRow SignalCycleLength(const NodeSheet& sheet, Refuse refuse);
SheetRow AnalysisPeriod();

// A row of one node that shows the last of several, and stores in all.
SheetRow OfLastNode(const NodeSheet& sheet, SheetRow row);

} // namespace rows

// A row that stores a setting of the network when the entry differs from what it shows.
SheetRow NetworkSetting(SheetRow row, std::function<int(const TSNetwork&)> get,
                        std::function<void(TSNetwork&, int)> set);

constexpr char kTimingsLocked[] = "Timings locked, value can't be changed";
bool IsLocked(const TCNode& node);

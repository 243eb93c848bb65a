#pragma once
#include "ReportTable.h"
#include <optional>

// A column of an intersection's table. What takes time to calculate is found when a row first asks
// for it.
struct IntersectionColumn : MovementColumn {
    using MovementColumn::MovementColumn;

    const DelayInfo& Delays();
    const DelayInfo& Ratios(); // averaged over the actuated cycles, if the table shows delays
    const TBlockingInfo& Blocking();
    const TSLaneGroup::QueueLengths& Queues();
    double Fuel() const; // negative where the delay is not known

    TReportOptions options;

private:
    std::optional<DelayInfo> delays, actuated;
    std::optional<TBlockingInfo> blocking;
    std::optional<TSLaneGroup::QueueLengths> queues;
};

// Those of all rows that the options choose, the node has and its inputs make worth printing.
std::vector<TableRow<IntersectionColumn>>
IntersectionRows(TReportOptions options, const TCNode& node, TRowSkipOptions groupsInUse);

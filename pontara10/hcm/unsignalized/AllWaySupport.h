#pragma once
#include "AllWayStopRecord.h"
#include "StopRecords.h"
#include <array>
#include <memory>
#include <string>

// Between a node of the network and the engines for all-way stops; both editions have the same
// record. StopAnalysis runs the whole sequence.
class AllWaySupport {
public:
    static bool IsCurrentIntersectionAllWayStop(const TCNode& node);

    // A new record with all but the analysis period. Answers how many movements it lists.
    static int InitializeIntersectionData(const TCNode& node,
                                          std::unique_ptr<HCM6th_AWSC_IN>& record);

    static const HCM6thApproachInformation*
    GetCurrentApproach(int approach, const HCM6th_AWSC_IN& record); // null for none

    // The lanes that stand in the left, the through and the right column of a display; null where
    // none does.
    using LaneColumns = std::array<const AWSCLaneRecord*, 3>;
    static LaneColumns ColumnsOf(const HCM6thApproachInformation& approach);
    static std::string GetDataToBeDisplayedForCurrentLane(const HCM6thApproachInformation& approach,
                                                          int column, StopDataType type);
    static std::string LaneText(const AWSCLaneRecord* lane, StopDataType type);
};

using AllWayHCM6thSupport = AllWaySupport;
using HCM2010_AllWaySupport = AllWaySupport;

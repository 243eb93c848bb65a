#pragma once
#include "PrintContext.h"

class TCLaneGroup;
class TCNode;
class TCTimePlan;

// The pictures of the sheets, as a report prints them. Each refers to what it shows until it is
// printed.
// approach 10: a phase without a movement
ReportPicture MovementPicture(const TCNode& node, int approach, int movement);
ReportPicture LanesPicture(const TCLaneGroup& group);
ReportPicture PhasePicture(TCTimePlan& plan, int phase);
ReportPicture SplitsPicture(TCTimePlan& plan, int width, eReportDisplay display);

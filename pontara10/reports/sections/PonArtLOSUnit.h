#pragma once
#include <string>

class SIM_ReportRows;
class TCNode;

// Urban streets by the Highway Capacity Manual 2000. Lengths are feet or decimetres, times tenths
// of a second.

int ArterialClass(int distance, int time, int signals, bool metric); // 1 to 4

// A segment of an arterial up to an intersection, or the total of a direction.
class TArtLOSInfo {
public:
    explicit TArtLOSInfo(bool metric) : bMetric(metric) {}

    void SetData(TCNode& node, int approach, int movement, int arterialClass);
    void Add(const TArtLOSInfo& segment);
    std::string Heading() const; // the first of the two lines above the table
    std::string SecondHeading() const;
    void outputLine(SIM_ReportRows& rows) const;

    std::string name; // of the cross street
    int aclass = 0;
    int spd = 0; // mph or km/h; 0 in a total
    int dist = 0;
    int time1 = 0;           // running
    int delay = 0;           // at the intersection
    bool lacksDelay = false; // its traffic has no capacity there
    bool bMetric;
};

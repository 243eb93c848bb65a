#pragma once
#include "IndexedArray.h"
#include "PonModelTypes.h"
#include <vector>

class QColor;
class QPainter;
class TCApproach;
class TCNetwork;
class TFlowPattern;

// The scenario of the calculation that a time-space diagram shows; for traffic, the maximum greens
// count as the middle one.
inline int ScenarioOf(eTSPercent percent) {
    return percent + 1;
}
inline int TrafficScenarioOf(eTSPercent percent) {
    return ScenarioOf(percent == tsMax ? ts50 : percent);
}

// A line between two rows of the diagram. Times are hundredths of a second from the diagram's left
// edge, positions feet or decimetres before the stop line.
//
//     dist  0                    point 0 enters the link, each pair of points after it is a stop,
//            \                   the last one crosses the stop line
//             1______2
//                     \
//        0             3
//
// While it is built, a time is that at which the vehicle would reach the stop line if it drove on
// from there.
struct TVehPath {
    static constexpr int kMostPoints = 10;

    void AddPoint(int time, int position); // an eleventh is a RangeError
    void SetPoint(int i, int time, int position);
    void AddStop(int from, int to, int position); // a full path gives up its least visible stop
    void ShiftForTravelTime(int travelTime, int linkLength);
    int LastTime() const { return Times100[numPoints - 1]; }

    int numPoints = 0;
    IndexedArray<int32_t, 0, kMostPoints - 1> Times100{}, Posits{};
    int xadj = 0; // pixels to the right
};

// Where the lines of one link and direction go, in pixels.
struct LinkExtent {
    int left, width;
    int upstreamY, stopLineY; // either may be the larger
    double pixelsPerSecond;
};

// On which rows of pixels vehicles stand, so that two kinds on one link don't hide each other.
enum class StopRows { Any, Odd, Even };

enum class BandKind { Arterial, Link };

// The lines of one link and direction: the ways of vehicles, or the edges of a green band. Where
// the cycles at both ends fit, it holds one period and draws it again and again.
class TPathList {
public:
    explicit TPathList(TCNetwork& network) : net(network) {}

    // Vehicles arrive as their platoons do, queue and leave. maxTime is the diagram's span, tenths
    // of a second.
    void CreatePaths(TCApproach& approach, int movement, int maxTime);
    // `band` is above 0 while the band passes the approach's stop line.
    void CreateBandwidthPaths(const TCApproach& approach, const TFlowPattern& band, BandKind kind);
    void Render(QPainter& canvas, LinkExtent extent, StopRows rows, const QColor& colour) const;

    std::vector<TVehPath> PathList;
    int VehsPerLine = 1;   // every so manieth is drawn,
    int FirstIn = 0;       // from this one on
    int RepeatCycle10 = 0; // 0: no repetition
    int dist = 0;

private:
    TCNetwork& net;
};

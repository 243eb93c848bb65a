#pragma once

// Sizes of the drawn streets, in world units: tenths of a foot, or centimetres in a metric network.
struct UnitDependentSizes {
    int TurnCurveSize;          // lane paths, corner chamfers, roundabouts, signs, crosswalks
    int CornerCurveHandle;      // node corners and roundabouts
    int CornerSetback;          // of a rounded corner
    int EntryWaitOffset;        // roundabout chamfers
    int CircleStepSize;         // steps of roundabout lane paths
    int LaneDashLength;         // of broken lane lines
    int LaneDashPeriod;         // from dash to dash
    int SolidLaneLineLength;    // lane dividers behind stop bars
    int PedestrianFigureOffset; // of figures on crosswalks
};

constexpr UnitDependentSizes kFeetSizes{160, 160, 120, 50, 100, 100, 400, 1000, 20};
constexpr UnitDependentSizes kMetricSizes{480, 480, 360, 150, 300, 300, 1200, 3000, 60};
constexpr const UnitDependentSizes& SizesFor(bool metric) {
    return metric ? kMetricSizes : kFeetSizes;
}

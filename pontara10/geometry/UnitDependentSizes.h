#pragma once
#include <cstdint>

// Sizes of the drawn network that depend on its unit, in tenths of it. A metric network counts in decimetres.
struct UnitDependentSizes {
    int32_t TurnCurveSize;
    int32_t CornerCurveHandle;
    int32_t CornerSetback;
    int32_t EntryWaitOffset;
    int32_t CircleStepSize;
    int32_t LaneDashLength;
    int32_t LaneDashPeriod;
    int32_t SolidLaneLineLength; // behind stop bars
    int32_t PedestrianFigureOffset;
};

constexpr UnitDependentSizes kFeetSizes = {160, 160, 120, 50, 100, 100, 400, 1000, 20};
constexpr UnitDependentSizes kMetricSizes = {480, 480, 360, 150, 300, 300, 1200, 3000, 60};

constexpr const UnitDependentSizes& SizesOfUnit(bool metric) {
    return metric ? kMetricSizes : kFeetSizes;
}

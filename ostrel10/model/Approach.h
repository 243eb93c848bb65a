#pragma once
#include "Counts.h"
#include "Directions.h"

namespace ostrel {

// One direction of an intersection with all that was counted on it. No query keeps anything: each
// walks the records.
class Approach : public DomainObject {
public:
    Approach();

    IntProperty approachID, direction{kEastbound};
    BoolProperty include{0}; // it exists, and takes part in the analyses
    IntProperty includedMovements{63};
    IntProperty leftLanes, thruLanes, rightLanes;
    IntProperty totalLanes; // derived: those of the included movements
    IntProperty sharing, leftShare, thruShare, rightShare;
    DoubleProperty pct85Speed;  // mph
    IntProperty speedLimit{30}; // mph
    BoolProperty adjCoordSignal{0};
    DoubleProperty adjIntDist; // feet
    BoolProperty major{0}, acceptablePlatooning{1}, medianRefuge{0};
    DoubleProperty lYearlyGrowthPct, tYearlyGrowthPct, rYearlyGrowthPct;
    CollectionOf<UnitVolume> vehicleVolumes, weekendVehicleVolumes, pedVolumes, bicycleVolumes,
        trainVolumes;
    CollectionOf<Gap> gaps1, gaps2;
    CollectionOf<Delay> delays;
    IntProperty crossingRailMovements, trackDistance{130}; // feet
    DoubleProperty busesPercentage{2}, trucksPercentage{10};
    BoolProperty unknownTrainArrivalTimes{0};
    int32_t railCrossingLanes = 0; // derived, and not stored

    void UpdateLaneTotals(); // after lanes were stored directly; fires `changed`
    void UpdateDerivedValues() override;

    void BeginCounts(); // what is counted for the first time takes part in the analyses
    bool IsMinor() const { return include.Get() && !major.Get(); }
    bool BringsTraffic() const; // by the exit of a one-way street vehicles only leave
    bool Includes(int32_t movement) const { return (includedMovements.value & movement) != 0; }
    std::string GetDirectionText() const; // "NB", "NEB"
    int GetDirectionIndex() const { return DirectionBitToIndex(direction.value); }

    // The first record that fits, or null.
    UnitVolume* FindVehicleVolume(Time begin, int32_t movement) const;
    UnitVolume* FindWeekendVehicleVolume(Time begin, int32_t movement) const;
    UnitVolume* FindPedVolume(Time begin, Time end) const;
    UnitVolume* FindBicycleVolume(Time begin, Time end) const;
    Delay* FindDelay(Time begin, Time end) const;
    Gap* FindGap(Time begin, Time end, bool secondList) const;

    double GetVolumeInHour(Time start) const; // of the included movements
    double GetMovementVolumeInHour(Time start, int32_t movement) const;
    double GetWeekendVolumeInHour(Time start) const;
    double GetWeekendMovementVolumeInHour(Time start, int32_t movement) const;
    double GetMovementVolumeInWindow(Time from, Time to, int32_t movement) const;
    double GetPedVolumeInHour(Time start) const;
    double GetBicycleVolumeInHour(Time start) const;
    double GetTrainVolumeInHour(Time start) const;
    int32_t GetTrainsPerDay() const;
    double GetDelayInHour(Time start) const; // vehicle-minutes
    bool HasDelayInHour(Time start) const;   // also one of 0
    // -1 when no record lies within the hour
    int32_t GetGapCountInHour(Time start, bool secondList) const;

    // The times at which counts begin, ascending.
    Times GetVehicleVolumeTimes() const; // only of volumes above 0
    Times GetWeekendVolumeTimes() const;
    Times GetPedVolumeTimes() const;
    Times GetBicycleVolumeTimes() const;
    Times GetGapTimes() const;
    Times GetDelayTimes() const;
};

} // namespace ostrel

#pragma once
#include "Approach.h"
#include "SiteInfo.h"

namespace ostrel {

enum NodeType : int32_t { kTypeUnset = -1, kSignalized = 0, kUnsignalized = 3, kRoundabout = 4 };
enum class Street { Major, Minor, Both };

// An intersection under study. Only included approaches take part in its figures; a query throws
// PropertyException where an approach's `include` or `major` is unset.
class Intersection : public DomainObject {
public:
    Intersection(); // without approaches

    IntProperty intersectionID;
    IntProperty id; // the number that the user and the network know
    IntProperty type{kTypeUnset};
    StringProperty notes;
    CollectionOf<Approach> approaches;
    SiteInfo siteInfo;
    StudentInfo studentInfo;
    GISInfo gisInfo;
    BoolProperty includeWarrant1{1}, includeWarrant2{1}, includeWarrant3{1}, includeWarrant4{1},
        includeWarrant5{1}, includeWarrant6{1}, includeWarrant7{1}, includeWarrant8{1},
        includeWarrant9{1}, includebicycleWarrant{1}, includeAWSCWarrant{1};
    // The major street's left turns count as the minor street's traffic.
    BoolProperty includeLeftVolumeWarrant1{0}, includeLeftVolumeWarrant2{0},
        includeLeftVolumeWarrant3{0}, includeLeftVolumeWarrant7{0}, includeLeftVolumeWarrant8{0};

    void CreateDefaultApproaches(); // all eight, none of them included
    Approach* FindApproach(int32_t directionBit) const;
    Approach* FindGradeCrossingApproach() const; // the first minor one with lanes across the track
    bool HasGradeCrossing() const;               // of a minor approach, even if it has no lanes yet
    void ClearGradeCrossings();                  // recorded for undo; no event
    void UpdateLaneTotals();
    // Before counts of the same traffic are added; no event. An approach that is not included keeps
    // the hour until it is `counted` itself: so BeginCounts knows that somebody has taken it out.
    void DropHourWithoutTime(const Approach& counted);
    bool HasCounts() const; // of vehicles, other than that hour
    std::vector<const Approach*> ApproachesOf(Street street) const;
    // "NB, SB"
    std::string NamesOf(const std::function<bool(const Approach&)>& chosen) const;
    std::string ApproachesWithoutPart() const;   // counted, but not included
    std::string ApproachesWithoutCounts() const; // of vehicles, which have lanes there

    double GetMajorVolumeInHour(Time start) const;
    double GetMinorVolumeInHour(Time start) const;    // the sum of the minor approaches
    double GetMaxMinorVolumeInHour(Time start) const; // the busiest of them
    double GetTotalVolumeInHour(Time start) const;
    double GetWeekendVolumeInHour(Time start) const;
    double GetMajorPedVolumeInHour(Time start) const;
    double GetBicycleVolumeInHour(Time start) const;
    double GetMinorDelayInHour(Time start) const; // vehicle-minutes

    // The federal left-turn option: the heaviest left turn against the major approach that has the
    // fewest.
    double GetMaxMajorLeftVolumeInHour(Time start) const;
    double GetLeastLeftMajorVolumeInHour(Time start) const;
    // California's: the heaviest left turn moves from the major street to the busiest minor
    // approach.
    double GetMajorVolumeLessLeftInHour(Time start) const;
    double GetMinorVolumePlusLeftInHour(Time start) const;

    int32_t GetMajorSpeedLimit() const;
    int32_t GetMinorSpeedLimit() const;
    double GetMaxMajorSpeedLimit() const { return GetMajorSpeedLimit(); }
    double GetMaxMajorPct85Speed() const;
    bool HasMajorStreet() const;      // without one no warrant has a verdict
    int GetMajorLaneCategory() const; // 1, or 2 for "two or more"
    int GetMinorLaneCategory() const;
    int GetIncludedApproachCount() const;

    // The times at which counts begin, ascending.
    Times GetMajorVehicleVolumeTimes() const;
    Times GetVehicleVolumeTimes() const;
    Times GetWeekendVolumeTimes() const;
    Times GetPedVolumeTimes() const;
    Times GetBicycleVolumeTimes() const;
    Times GetGapTimes() const;
    Times GetDelayTimes() const;
    Times GetMinorPedVolumeTimes() const;
    Times GetMinorBicycleVolumeTimes() const;
};

} // namespace ostrel

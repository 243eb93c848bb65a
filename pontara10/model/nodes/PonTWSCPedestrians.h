#pragma once
#include "HcmEdition.h"
#include <array>
#include <optional>

class TCApproach;
struct DrawnCrossing;

// Pedestrians at a two-way stop cross the major street in gaps of its traffic. Each free approach
// has a main crosswalk; where a median divides the street it covers the approach's own half, and an
// additional one the other half.
enum class TWSCCrosswalk : uint8_t { Main, Additional };

struct TWSCPedCrossing {
    float CritialHeadway = 0;  // seconds, of one pedestrian
    float ProbBlockedLane = 0; // by a vehicle
    float ProbDelayedCrossing = 0;
    float DelayForAdqGap = 0; // of those who have to wait, seconds
    float AvgPedDelay = 0;    // of all
};

struct TWSCPedResults {
    std::array<TWSCPedCrossing, 2> crossings; // by TWSCCrosswalk; the second only with a median
    float ApproachDelay = 0;
    char ApproachLOS = ' ';
};

// The pedestrians of one approach by one edition. A changed input analyses the node again.
class TWSCPedestrians {
public:
    TWSCPedestrians(TCApproach& approach, const HcmEdition& edition)
        : approach(approach), edition(edition) {}

    // From the drawn streets. When the answer is not the stored one, the crosswalks lead over other
    // parts of the street, and the user's lengths are dropped. Who walks there stays.
    bool GetMedianPresent() const;
    void SetMedianPresent(bool present) const;

    // the default is the measured one
    int GetCrossWalkLength(TWSCCrosswalk crosswalk, bool aIsDefault = false) const;
    int GetCrossWalkWidth() const;
    int GetThroughLanesCrossed(TWSCCrosswalk crosswalk) const;
    int GetVehicularVolumeCrossed(TWSCCrosswalk crosswalk) const;
    int GetPedestrianVolume(TWSCCrosswalk crosswalk) const;
    int GetYieldRate(TWSCCrosswalk crosswalk) const;
    bool GetPedestrianPlatooning(TWSCCrosswalk crosswalk) const;
    void SetCrossWalkLength(TWSCCrosswalk crosswalk, int length) const;
    void SetPedestrianVolume(TWSCCrosswalk crosswalk, int volume) const;
    void SetYieldRate(TWSCCrosswalk crosswalk, int percent) const;
    void SetPedestrianPlatooning(TWSCCrosswalk crosswalk, bool platoons) const;

    void PerformAnalysis() const;

private:
    // none without a drawing: what is stored then holds
    std::optional<DrawnCrossing> Measured() const;
    TWSCPedCrossing Cross(TWSCCrosswalk crosswalk) const;
    const CrosswalkFields& FieldsOf(TWSCCrosswalk crosswalk) const;
    template <typename T>
    void Set(T ApproachBlock::*field, uint8_t ApproachBlock::*byUser, int value) const;

    TCApproach& approach;
    const HcmEdition& edition;
};

// The procedure for one crosswalk
struct TWSCPedCrossingInput {
    bool platooning = false;
    int pedestrians = 0, vehicles = 0; // per hour
    int yieldRate = 0;                 // per cent of the motorists
    int lanes = 0;
    double walkSpeed = 0, clearanceTime = 0;
    int width = 0, length = 0;
};
TWSCPedCrossing TWSCPedCrossingDelay(const TWSCPedCrossingInput& input);
char TWSCPedLOS(double delay);

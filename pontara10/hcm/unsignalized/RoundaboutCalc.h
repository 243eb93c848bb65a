#pragma once
#include "HcmEditions.h"
#include "RoundaboutFlows.h"

// A roundabout's capacities, delays and queues.
//
//      RoundaboutCalc<E> circle(net.Drawn().Terrain());
//      const std::string refusal = circle.Analyse(id);
//
// Headways are milliseconds, marked as overridden where the user has entered them. HCM 2010 has one
// follow-up headway for a leg and stores the user's as differences from the defaults; the 6th
// edition has both for every lane and stores them as they are.
template <class E> class RoundaboutCalc : public RoundaboutFlows {
public:
    using RoundaboutFlows::RoundaboutFlows;
    using LaneType = HCM2010_SIM_RoundaboutLaneType;

    // Answers why the method doesn't fit; there are no results then.
    std::string Analyse(int node);

    // Legs that the method doesn't fit stay without results. The 6th edition throws for a bypass
    // that leads to no exit lane.
    bool CalculateLegs();
    std::string CalculateLegCapacity(int leg); // why it stopped; empty when it didn't

    std::string IsValidRoundabout(); // empty when the method fits every leg
    std::string IsValidHCM6thRoundabout() requires(E::is6th) { return IsValidRoundabout(); }

    // After CalculateLegs. The 6th edition throws for a lane that the leg can't have.
    SIM_Overridable GetRoundaboutCriticalHeadway(int leg, LaneType lane) const;
    SIM_Overridable GetRoundaboutFollowUpHeadway(int leg, LaneType lane = RB_LEFT_LANE) const;
    int DefaultCriticalHeadway(int leg, LaneType lane) const requires(!E::is6th);
    static int LookupCriticalHeadway(LaneType lane, int entryLanes,
                                     int circulatingLanes) requires(!E::is6th);
    static constexpr int kUsualCriticalHeadway = 5193, kUsualFollowUpHeadway = 3186;

    static double ControlDelay(double hours, double capacity, double ratio);
    static double Queue95(double hours, double capacity, double ratio);
    static std::string LevelOfService(double ratio, double delay);

    float mRoundaboutDelay = 0;
    std::string mRoundaboutLOS = "-";
    float mMaxVolumeToCapacityRatio = 0;

private:
    double EntryCapacity(int leg, LaneType lane, int conflictingFlow) const; // passenger cars
    double YieldingBypassCapacity(int leg, int exit) const;
    bool BypassYieldsToWideExit(int leg) const;
    void SetLaneResults(int leg, LaneType lane, std::optional<double> freeCapacity = {});
};

using HCM2010_SIM_HCM2010Roundabout = RoundaboutCalc<Hcm2010>;
using HCM6th_SIM_HCM6thRoundabout = RoundaboutCalc<Hcm6th>;

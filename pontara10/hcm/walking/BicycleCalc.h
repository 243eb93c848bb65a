#pragma once
#include "HcmEditions.h"
#include <string>

class TLink;
class TSignalized;

// Bicycles at a signal: capacity, delay and level of service of every approach. They move with its
// main movement. Units as in SidewalkInputs.h; flows are by the hour.

struct HCM2010_SIM_BicycleLane {
    std::string mBicycleCompliance;
    float mBicycleDelay = 0;          // seconds
    int32_t mBicycleEffGreenTime = 0; // tenths of a second
    int32_t mBicycleFlowRate = 0, mBicycleLaneCapacity = 0;
    int32_t mBicycleLaneWidth = 0;
    int32_t mStripedParkingWidth = 0; // of the 6th edition only
    std::string mBicycleLOS;
    float mBicycleLOSScore = 0;
    SIM_Overridable mCrossStreetWidth{}; // from curb to curb
    bool mCurbIsPresent = false, mOnStreetParking = false;
    int32_t mPavedShoulderWidth = 0;
    int32_t mThroughLanesNumber = 0, mThroughLaneWidth = 0;
    int32_t mVehTotalFlowRate = 0;
};
using HCM6th_SIM_BicycleLane = HCM2010_SIM_BicycleLane;

// A missing node or link answers false or 0.
template <class E> class BicycleCalc {
public:
    static constexpr int kUsualSaturationFlow = 2000;

    bool ReadBikeParameters(const TSignalized* signal);
    void ReadBikeLaneParameters(const TLink* link);
    // What has changed, inside the caller's transaction. RangeError for what a field can't hold.
    void WriteBikeLaneParameters(const TLink* link) const;

    // with the inputs as they stand here; false without a cycle
    bool Calculate(const TSignalized* signal);
    void ClearBikeResults(const TSignalized* signal);

    static int GetCrossStreetWidth(const TSignalized* signal, int approach); // as it is drawn
    static std::string BicycleComplianceCode(double delay);
    static std::string BicycleLOS(double score);

    IndexedArray<HCM2010_SIM_BicycleLane, 1, 9> mBicycleLanes{};
    SIM_Overridable mBicyclesSaturationFlowRate{};
};

using HCM2010_SIM_Bicycle = BicycleCalc<Hcm2010>;
using SIM_HCM6thBicycle = BicycleCalc<Hcm6th>;

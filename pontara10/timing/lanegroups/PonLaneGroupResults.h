#pragma once
#include "PonArrivalUnit.h"
#include "PonEngineTypes.h"
#include <memory>

// What the calculation keeps for a lane group, by the method that fills it. Nothing of it is stored
// in files.

template <typename T> using ByScenario = IndexedArray<T, 1, kScenarios>;
template <typename T>
using ByScenarioAndPass = IndexedArray<IndexedArray<T, 1, kFlowPasses>, 1, kScenarios>;

constexpr int kMaxLGPhases = 8;

// What leaves a lane group in every scenario after every pass. They take 3 KB, and half of all lane
// groups have no traffic: these read as empty profiles and keep none. The first one that is written
// makes room for all.
class DepartureProfiles {
public:
    using All = ByScenarioAndPass<TFlowPattern>;

    DepartureProfiles() = default;
    DepartureProfiles(const DepartureProfiles& other) { *this = other; }
    DepartureProfiles& operator=(const DepartureProfiles& other) {
        if (!other.all)
            all.reset();
        else if (all)
            *all = *other.all;
        else
            all = std::make_unique<All>(*other.all);
        return *this;
    }

    const auto& operator[](int scenario) const { return (all ? *all : None())[scenario]; }
    auto& operator[](int scenario) {
        if (!all) all = std::make_unique<All>();
        return (*all)[scenario];
    }
    void Clear() { all.reset(); }

private:
    static const All& None();
    std::unique_ptr<All> all;
};

// Greens, flows and congestion. A copy of the lane group carries it along.
struct LaneGroupFlows {
    int32_t mLGFreeSatFlowRate = 0; // what can leave at any time: turns on red, free movements
    double _gQ = 0;                 // seconds that the opposing queue takes, fixed-time method

    // The phases that serve the group, until the first 0
    IndexedArray<int32_t, 0, kMaxLGPhases - 1> mLGPhaseIds{};
    IndexedArray<uint8_t, 0, kMaxLGPhases - 1> mLGPhaseProtPerm{}; // SIM_PROTECTED or SIM_PERMITTED
    IndexedArray<int32_t, 0, kMaxLGPhases - 1> mLGPhaseSatFlowRate{};

    IndexedArray<double, 0, 1> vsRatios{}; // protected and permitted share
    IndexedArray<bool, 0, 1> critLG{};     // critical movement of the HCM method

    ByScenarioAndPass<int32_t> depFlowsVer{};  // grows with every change of a departure profile
    ByScenarioAndPass<bool> bDepartsChanged{}; // differs from the pass before
    // of the arrivals from which the departures were computed
    ByScenarioAndPass<int32_t> ArrFlowsVer{};
    ByScenario<int32_t> adjVols{};       // volume of the scenario
    ByScenario<int32_t> overFlowQueue{}; // left over from busier cycles, a profile volume
    // scenario 3, doubled, and 5
    IndexedArray<IndexedArray<int32_t, 1, kFlowPasses>, 0, 1> mDelayLG{};
    int32_t mSavedDelayValue = 0; // before an improvement run

    sCheckCong CheckCong;
    double congStoreSuck = 0;   // vehicles that a lane of the upstream link holds
    int32_t congTravelTime = 0; // from the upstream intersection
    int32_t baseCap = 0;
    ByScenario<int32_t> reducedCapStarve{};
    int32_t nUpBlockData = 0;
    IndexedArray<UpBlockRecord, 1, 6> UpBlockData{};
    ByScenario<int32_t> reducedCapStore{};
    double estLeftFactor = 0;
};

// Intersection capacity utilisation: volumes, saturation flows, seconds of the reference cycle.
struct LaneGroupICU {
    double ICUVolAdjusted = 0, ICUVolCombined = 0, ICUVolSepLeft = 0, ICUVolSepLeft2 = 0;
    double ICULaneUtFact = 0, ICUTurnFactor = 0, ICUSatFlow = 0, ICUSatFlowSep = 0,
           ICUSatFlowSep2 = 0, ICUPedIntf = 0;
    double ICUProtRefTime = 0, ICUProtAdjRef = 0;
    // A shared lanes, B a separate left lane
    double ICUAdjSatA = 0, ICUPermRefTimeA = 0, ICUAdjSatB = 0, ICUPermRefTimeB = 0;
    double ICUPermRefTime = 0, ICUPermAdjRef = 0;
    double ICUSplitRefCombined = 0, ICUSplitRefSeperate = 0;
    double ICUV90 = 0; // vehicles in a busy cycle
};

// The stop-controlled analysis. Arrays of three hold one stage, then the first and the second of
// two.
struct LaneGroupUnsignalised {
    int32_t UNSMovementNumber = 0;
    double UNSHourlyFlowRate = 0;
    bool UNSTwoStage = false;
    IndexedArray<double, 1, 4> mLGLaneVolume{};
    IndexedArray<double, 0, 2> UNS_tC{};
    double UNS_tF = 0;
    IndexedArray<double, 0, 2> UNS_px{}, UNS_Vc{}, UNS_Vcu{};
    double UNS_p0 = 0, UNS_p0I = 0, UNS_cM = 0, UNS_Delay = 0, UNS_Queue = 0, uns_volCap = 0;
    double unservedShare = 0; // of its traffic, beyond the capacity of the lanes; 0 to 1
};

// The HCM 2000 signalised method. Arrays of two hold protected and permitted; times are seconds.
struct LaneGroupHCM {
    double HCM_Delay = 0; // -1 for volume without capacity
    double HCM_fRT = 0;
    IndexedArray<double, 0, 1> HCM_fLT{};
    double HCM_fLPB = 0, HCM_fRPB = 0;
    IndexedArray<double, 0, 1> HCM_SatFlow{};
    double HCM_gQ = 0;
    double HCM_AGreen = 0; // without the clearance
    double mHCM_Green = 0; // effective
    double mHCM_RTORReduct = 0;
    double HCM_Volume = 0, HCM_Cap = 0, HCM_X = 0, HCM_Delay1 = 0, HCM_Delay2 = 0, HCM_PF = 0;
};

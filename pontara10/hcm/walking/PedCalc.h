#pragma once
#include "HcmEditions.h"
#include <array>
#include <string>

class SidewalkUnits;
class TCApproach;
class TCNode;
class TCTimePlan;
class TLink;
class TSignalized;

// Pedestrians at a signal: room at the corners and in the crosswalks, delay and level of service.
// Every leg has the crosswalk over it and the corner to the right of its arriving traffic. Units as
// in SidewalkInputs.h; flows are by the hour.
//
//      -------------+
//        leg 4      #
//        ---->      #             C is the right corner of crosswalk 4
//      -------------C # # # +     and the left corner of crosswalk 2
//                   | leg 2 |

enum eCrosswalkControl { ccNone, ccActuated, ccPretimed, ccActuatedWithRest, ccNoSignal };
constexpr std::array kCrosswalkControlNames = {"None", "Actuated", "Pretimed", "Act+Rest",
                                               "No signal"};

struct HCM2010_SIM_Corner {
    int32_t mCornerSizeA = 0, mCornerSizeB = 0; // the widths of its two sidewalks
    int32_t mCornerRadius = 0;
    SIM_Overridable mCornerArea{};
    int32_t mRightApproachId = 0;           // of the other crosswalk that ends here; 0 for none
    float mCornerCirculationAreaPerPed = 0; // ft2 or m2
    char mCornerQualityOfService = 0;
    int32_t mSidewalkPedFlow = 0; // who pass without crossing
};

struct HCM2010_SIM_Crosswalk {
    // who set out from its left and its right corner
    IndexedArray<int32_t, SIM_LEFT, SIM_RIGHT> mWaitingAreas{};
    const HCM2010_SIM_Corner* mLeftCorner = nullptr; // another crosswalk's right one
    HCM2010_SIM_Corner mRightCorner;
    bool mCrosswalkIsClosed = false;
    SIM_Overridable mCrosswalkLength{};
    int32_t mCrosswalkWidth = 0;
    SIM_Overridable mCrossVehLanesNumber{};
    int32_t mRTIslandsNumber = 0;
    int32_t mCrosswalkControlType = ccNone;
    int32_t mCrosswalkPhase = 0;
    int32_t mEffectiveWalkTime = 0; // tenths of a second
    int32_t mWalkExitPermLTurnVehFlow = 0, mWalkExitPermRTurnVehFlow = 0, mWalkEnterRTORVehFlow = 0;
    SIM_Overridable mVeh85thPercentileSpeed{};

    float mPedCirculationArea = 0; // ft2 or m2 a pedestrian
    char mPedCirculationAreaCode = 0;
    float mPedestrianDelay = 0; // seconds
    std::string mPedestrianComplianceCode;
    float mPedestrianCrosswalkScore = 0;
    char mPedestrianCrosswalkLOS = 0;
};
using HCM6th_SIM_Corner = HCM2010_SIM_Corner;
using HCM6th_SIM_Crosswalk = HCM2010_SIM_Crosswalk;

// The editions differ in nothing but the field that keeps a crosswalk's length. A missing node or
// link answers false or 0.
class PedCalcBase {
public:
    PedCalcBase(const PedCalcBase&) = delete;
    PedCalcBase& operator=(const PedCalcBase&) = delete;

    // Reads the inputs and computes. False without a cycle, and at the first closed crosswalk.
    bool Calculate(const TSignalized* signal);
    void ClearPedResults(const TSignalized* signal);

    // Reading stores the measured length of a crosswalk that has none yet, outside any transaction.
    bool ReadPedParameters(const TSignalized* signal);
    bool ReadCrosswalkParameters(const TSignalized* signal, int approach);
    SIM_Overridable ReadCrosswalkLength(const TSignalized& signal, TCApproach& approach) const;
    // What has changed, inside the caller's transaction; not the crosswalk's length. RangeError for
    // what a field can't hold.
    void WritePedParameters(TCNode* node) const;
    bool WriteCrosswalkParameters(const TSignalized* signal, int approach) const;

    // Defaults, in the units of the network that was read last
    void SetDefaultAdjustedPedSpeed();
    static int CalculateCrosswalkPhase(const TSignalized* signal, int approach);
    static int CalculateCrosswalkVehLanesNumber(const TLink* link);
    int CalculateCrosswalkRightCornerArea(int approach) const;
    int CalculateEffectiveWalkTime(const TCTimePlan* plan, int approach) const;

    static char CornerQualityOfService(double squareFeet);
    static char PedCirculationAreaCode(double squareFeet);
    static std::string PedComplianceCode(double delay);
    static char PedCrosswalkLOS(double score);

    IndexedArray<HCM2010_SIM_Crosswalk, 1, 9> mCrosswalks{};
    uint16_t mElderlyPedPercent = 0, mUpgradeSlopePercent = 0;
    SIM_Overridable mPedSpeed{}; // a length a second

protected:
    explicit PedCalcBase(const HcmEdition& fields) : edition(fields) {}

private:
    void ReadCorner(const TCApproach& approach);
    void CalculateCorner(HCM2010_SIM_Crosswalk& crosswalk, double cycle) const;
    void CalculateCirculation(HCM2010_SIM_Crosswalk& crosswalk, double cycle) const;
    void CalculateScore(HCM2010_SIM_Crosswalk& crosswalk, double cycle, const TLink& link) const;
    SidewalkUnits Units() const;

    const HcmEdition& edition;
    bool isMetric = false;
};

template <class E> class PedCalc : public PedCalcBase {
public:
    PedCalc() : PedCalcBase(E::fields) {}
    bool CalculateHCM2010Ped(const TSignalized* signal) requires(!E::is6th) {
        return Calculate(signal);
    }
    bool CalculateHCM6thPed(const TSignalized* signal) requires(E::is6th) {
        return Calculate(signal);
    }
};

using SIM_HCM2010Ped = PedCalc<Hcm2010>;
using SIM_HCM6thPed = PedCalc<Hcm6th>;

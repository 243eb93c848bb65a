#pragma once
#include "HcmEditions.h"
#include "StopRecords.h"
#include "TwoWayStopRecord.h"
#include <memory>
#include <string>

// Between a node of the network and the engine for two-way stops. StopAnalysis runs the whole
// sequence.

// Reading a computed record, in either edition.
class TwoWayResults {
public:
    static constexpr double kLongDelay = 300; // seconds, beyond which a delay gets a sign
    static std::string DelayText(double seconds);

    // The role slot that holds this approach of the node; null when it has none.
    static const HCM6thApproachInformationT* GetCorrespondingApproach(int approach,
                                                                      const HCM6th_TWSC_IN& record);
    // Where the slot keeps a lane group's results: with two left or two right turns the movements
    // move over.
    static const HCM6thMovementInformationT&
    MovementSlotOfLaneGroup(const HCM6thApproachInformationT& slot, const TCApproach& approach,
                            int movement);
    // Of the movement on a free approach, of the lane (from 0, from the left) behind a stop sign;
    // else "N/A".
    static std::string
    GetDataToBeDisplayedForCurrentLaneGroup(const HCM6thApproachInformationT& slot, int lane,
                                            const TCApproach& approach, StopDataType type,
                                            int movement);

    // Results with the signs of the report's notes: "~" flow above capacity, "$" delay above 300 s,
    // "+" not defined, "*" all conflicting traffic comes in platoons. `notes` is set where a sign
    // needs its note, and never cleared.
    static std::string PrefixSymbols_Capacity(bool& notes, bool allInPlatoons, double volume,
                                              double capacity);
    static std::string PrefixSymbols_VCRatio(bool& notes, double ratio);
    static std::string PrefixSymbols_Delay(bool& notes, double delay);
    static std::string PrefixSymbols_LOS(bool& notes, const std::string& level);
    static std::string PrefixSymbols_QueueLength(bool& notes, double queue);
};

template <class E> class TwoWaySupport : public TwoWayResults {
public:
    // why the method doesn't apply; empty when it does
    static std::string IsCurrentIntersectionTwoWayStop(const TCNode& node);

    // Fills the record, which is made when there is none. Answers the lanes of the approaches in
    // it.
    static int InitializeIntersectionData(const TCNode* node,
                                          std::unique_ptr<HCM6th_TWSC_IN>& record);

    // -1 without lanes, 0 computed, 1 refused (the record says why), 2 computed with a delay above
    // 300 s. The lane groups keep the computed headways and blocked times for the sheets, outside
    // any transaction; what the user has entered stays.
    static int CallTwoWayStopDLL(TCNode& node, HCM6th_TWSC_IN& record, int lanes);
};

using TwoWayHCM2010Support = TwoWaySupport<Hcm2010>;
using TwoWayHCM6thSupport = TwoWaySupport<Hcm6th>;

struct HCM6thTWSCPedNodeCompliance {
    // why its pedestrians can't be analysed; empty when they can
    static std::string IsCurrentNodeCompliant(const TCNode* node);
};
using HCM2010TWSCPedNodeCompliance = HCM6thTWSCPedNodeCompliance;

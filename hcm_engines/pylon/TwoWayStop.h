#pragma once
#include "TwoWayStopRecord.h"
#include <string_view>

// The two-way-stop method of the Highway Capacity Manual on one intersection, in place. Both
// editions compute alike and differ in the wording of their refusals.

namespace pylon {

// In the order of the checks; the first that fails is the one reported.
struct RefusalTexts {
    std::string_view notUnsignalized;
    std::string_view tooManyApproaches;
    std::string_view tooManyFree;
    std::string_view tooManyStop;
    std::string_view noStop;
    std::string_view noFree;
    std::string_view tooManyMinorLanes;
    std::string_view tooManyThroughLanes;
    std::string_view tooManyTurnLanes;
    std::string_view minorsOnOneSide;
    std::string_view stemIsFree;
};
extern const RefusalTexts hcm6thTexts;
extern const RefusalTexts hcm2010Texts;

// 0 computed; 1 refused, with the reason in errorMessage; 2 computed, and some delay exceeds 300 s.
int computeTwoWayStop(HCM6th_TWSC_IN& record, const RefusalTexts& texts);

} // namespace pylon

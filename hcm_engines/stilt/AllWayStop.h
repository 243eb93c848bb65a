#pragma once
#include "AllWayStopRecord.h"
#include <string_view>

// The all-way-stop method of the Highway Capacity Manual on one intersection, in place. Both
// editions compute alike and differ in the wording of their refusals.

namespace stilt {

// In the order of the checks; the first that fails is the one reported.
struct RefusalTexts {
    std::string_view notUnsignalized;
    std::string_view tooManyApproaches;
    std::string_view notAllStop;
    std::string_view tooManyLanes;
};
extern const RefusalTexts hcm6thTexts;
extern const RefusalTexts hcm2010Texts;

// 0 computed; 1 computed, and errorMessage warns of a diagonal leg; 2 refused, with the reason in
// errorMessage.
int computeAllWayStop(HCM6th_AWSC_IN& record, const RefusalTexts& texts);

} // namespace stilt

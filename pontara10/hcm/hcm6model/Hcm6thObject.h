#pragma once
#include "FieldDescription.h"
#include "SignalKeys.h"
#include <string_view>

// What is sent to the HCM 6th component and what it answers: one field for each key of the
// document. The analysed intersection is row 1 of every array that has two rows.
struct T_HCM6th_SIGNAL_IN {
    HCM_SIGNAL_KEYS(HCM_KEY_DECLARED, HCM_KEY_DECLARED, HCM_KEY_DECLARED, HCM_KEY_DECLARED)

    static const ClassDescription& Description();
};

// The same in the text form of the HCM 6th model, which puts a comma after every member.
struct THCM6thParameters : T_HCM6th_SIGNAL_IN {
    std::string ToJSON() const;
    // Reads by the rules of JSONToValue. False for a text that is not one whole object: the members
    // before the fault are taken.
    bool FromJSON(std::string_view JSonString);
};

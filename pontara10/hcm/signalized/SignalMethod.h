#pragma once
#include "HcmEditions.h"

// A signal is analysed in three ways that share all their steps: by either edition, and by the 6th
// on behalf of its settings view and the map's node labels. That one asks all its questions
// beforehand and words some refusals differently.
enum class SignalMethod { Hcm2010, Hcm6th, Hcm6thModel };

template <class E>
constexpr SignalMethod kMethodOf = E::is6th ? SignalMethod::Hcm6th : SignalMethod::Hcm2010;

// Questions are put, and answers kept with the node, only while a user is present: not for the map
// or a report.
enum class UserIs { Absent, Present };

struct SignalCaller {
    SignalMethod method;
    UserIs user;

    constexpr bool MayAsk() const { return user == UserIs::Present; }
    constexpr bool IsModel() const { return method == SignalMethod::Hcm6thModel; }
    constexpr const HcmEdition& Edition() const {
        return method == SignalMethod::Hcm2010 ? kHcm2010 : kHcm6th;
    }
};

// One message in the words of each.
struct SignalWording {
    const char* hcm2010;
    const char* hcm6th;
    const char* model = nullptr; // null: as hcm6th

    constexpr const char* For(SignalMethod method) const {
        if (method == SignalMethod::Hcm2010) return hcm2010;
        return method == SignalMethod::Hcm6thModel && model ? model : hcm6th;
    }
};

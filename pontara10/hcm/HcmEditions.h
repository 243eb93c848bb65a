#pragma once
#include "HcmEdition.h"

// The two editions of the Highway Capacity Manual as types. An analysis, a sheet or a report
// section that exists in both is one template over them; the few real differences are `if constexpr
// (E::is6th)`.

template <class E> class SignalResults;
template <class E> class TwoWaySupport;
template <class E> class PedCalc;
template <class E> class BicycleCalc;
template <class E> class RoundaboutCalc;
class AllWaySupport;

template <class E> struct HcmAnalyses {
    using Signal = SignalResults<E>;
    using AllWay = AllWaySupport;
    using TwoWay = TwoWaySupport<E>;
    using Ped = PedCalc<E>;
    using Bike = BicycleCalc<E>;
    using Circle = RoundaboutCalc<E>;
};

struct Hcm2010 : HcmAnalyses<Hcm2010> {
    // its values in the stored blocks, "HCM 2010" and "HCM2010"
    static constexpr const HcmEdition& fields = kHcm2010;
    static constexpr bool is6th = false;
    static constexpr int bit = 1;        // in masks of the editions that have a row
    static constexpr int kindOffset = 0; // of its child windows from those of HCM 2010
    static constexpr const char* shortName = "HCM 2010";
    static constexpr const char* logType = "HCM2010";
};

struct Hcm6th : HcmAnalyses<Hcm6th> {
    static constexpr const HcmEdition& fields = kHcm6th; // "HCM 6th Edition" and "HCM6th"
    static constexpr bool is6th = true;
    static constexpr int bit = 2;
    static constexpr int kindOffset = 14;
    static constexpr const char* shortName = "HCM 6th";
    static constexpr const char* logType = "HCM 6th";
};

#pragma once
#include "ResultRow.h"
#include "RoundaboutCalc.h"

// A roundabout, three columns to a leg: its left lane, its right lane and its bypass. The
// calculator has computed the legs.
template <class E> struct RoundaboutColumn {
    const RoundaboutCalc<E>& calculator;
    TCApproach& approach;
    HCM2010_SIM_RoundaboutLaneType lane;
};

// they stand in the middle column
template <class E> ResultRows<RoundaboutColumn<E>> RoundaboutLegRows();
// for the lanes that the leg has
template <class E> ResultRows<RoundaboutColumn<E>> RoundaboutLaneRows(Medium medium);

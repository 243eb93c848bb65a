#pragma once
#include "BicycleCalc.h"
#include "PedCalc.h"
#include "ResultRow.h"

class TSNetwork;

// Pedestrians and bicycles at a signal, a column to a leg. The calculator has read the signal; an
// entry changes its record and writes that back.

// null for another node; good until the next edit
const TSignalized* DrawnSignal(TSNetwork& net, int node);

struct CrosswalkColumn {
    PedCalcBase& calculator;
    const TSignalized& signal;
    int approach;
};
ResultRows<CrosswalkColumn> CrosswalkRows(const HcmEdition& edition, bool metric);

template <class E> struct BicycleColumn {
    BicycleCalc<E>& calculator;
    const TSignalized& signal;
    int approach;
};
template <class E> ResultRows<BicycleColumn<E>> BicycleRows(bool metric);

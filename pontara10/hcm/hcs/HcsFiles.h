#pragma once
#include "CompoundFile.h"
#include "DataDirections.h"

class TSigIntervals;

// An intersection as a data file of HCS 3. The layouts are in docs/hcs-files.md.

CompoundFile WriteSignalizedFile(TSSignal& signal); // .HCS
// .HCU: for "AWSC.exe" without a free approach, else for "TWSC.exe"
CompoundFile WriteUnsignalizedFile(const TCNode& node);

// Who moves in one interval of a signal: a byte for each of eastbound (lowest), westbound,
// northbound and southbound. In it two bits for each of left, through and right, the lower for a
// phase that always runs its whole length; then one for pedestrians.
struct IntervalMask {
    uint32_t bits = 0;

    bool ServesEastWest() const { return (bits & 0xCFCF) != 0; } // right turns don't count
    bool ServesNorthSouth() const { return (bits & 0xCFCF0000) != 0; }
};
// one for each of these
std::vector<IntervalMask> BuildIntervalMasks(const TSSignal& signal, TSigIntervals& intervals);
constexpr int kMostIntervalsOfStreet = 4;

#pragma once
#include "IntegerValuesList.h"
#include "PonTimePlansUnit.h"
#include <memory>
#include <string>

// A zone in the search for common cycle lengths: which neighbours it may be joined with, and the
// best that was found for it.
struct TZoneInfo {
    TZoneInfo(std::string name, int index) : mZoneInfoIndex(index), mZoneName(std::move(name)) {}

    // The strongest tie below `maximum`; 0 when there is none.
    int ZoneInfoBestNeighborCoordFactor(int maximum) const {
        int best = 0;
        for (const int factor : mNeighborZonesCoordFactorList)
            if (factor < maximum) best = std::max(best, factor);
        return best;
    }

    TIntegerValuesList mNeighborZonesOptimizeIdList;
    TIntegerValuesList mNeighborZonesCoordFactorList; // of each of these neighbours
    int32_t mZoneInfoIndex;
    std::string mZoneName;
    TIntegerValuesList mConnectedZonesIdsList; // joined with this one
    int32_t mBestOptimizeIteration = 0;
    double mBestDelayScore = 0;
};

// The timing plans of all intersections, kept while others are tried.
struct TNetNodesTimePlans {
    IndexedArray<std::unique_ptr<TSTimePlan>, 1, kMaxNodeId> mNodesTimePlans;
};

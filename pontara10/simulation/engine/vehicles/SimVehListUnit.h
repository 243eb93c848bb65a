#pragma once
#include "PonVehListUnit.h"
#include "Prefetch.h"
#include "SimNames.h"
#include <vector>

namespace quillon {

class TVehicle;

// Vehicles in the order of a key, threaded through their own mNextVeh (larger keys) and mPrevVeh. A
// vehicle is in one list at most, and the list does not own it. Of equal keys the one added last
// comes first.
class TVehSortedList {
public:
    void ClearVehList() { *this = {}; } // the vehicles keep their links
    int SortedListSize() const { return mVehSortedListSize; }
    TVehicle* FirstSortedVeh() const { return mFirstVeh; }
    TVehicle* LastSortedVeh() const { return mLastVeh; }

    void Add(TVehicle& vehicle);           // by its distance along the link
    void AddCreateTime(TVehicle& vehicle); // by the time at which it was made
    bool Remove(TVehicle& vehicle);        // false when it is not in the list
    // What Remove and Add do for a vehicle whose distance has changed, but from where it stands.
    void Resort(TVehicle& vehicle);

private:
    void InsertNear(TVehicle* before, TVehicle& vehicle);
    void LinkAfter(TVehicle* before, TVehicle& vehicle);
    void Unlink(TVehicle& vehicle);

    TVehicle *mFirstVeh = nullptr, *mLastVeh = nullptr;
    int32_t mVehSortedListSize = 0;
};

// What links and nodes note of vehicles for one tick. It keeps its room when it is cleared.
class TVehInfoList {
public:
    TVehInfo& AddListVehInfo(int vehicle, int routeStep, DirectionEnum direction) {
        return mItems.emplace_back(
            TVehInfo{.vehID = vehicle, .mVehRouteStep = routeStep, .mVehDirection = direction});
    }
    TVehInfo& GetListVehInfo(int index) { return mItems.at(static_cast<std::size_t>(index)); }
    const TVehInfo& GetListVehInfo(int index) const {
        return mItems.at(static_cast<std::size_t>(index));
    }
    void Delete(int index) {
        mItems.erase(mItems.begin() + (&GetListVehInfo(index) - mItems.data()));
    }
    void Clear() { mItems.clear(); }
    void PrefetchAll() const { Prefetch(mItems.data(), mItems.size() * sizeof(TVehInfo)); }
    void PrefetchEnd() const { Prefetch(mItems.data() + mItems.size(), 2 * kCacheLine); }
    int Count() const { return static_cast<int>(mItems.size()); }

    auto begin() { return mItems.begin(); }
    auto end() { return mItems.end(); }
    auto begin() const { return mItems.begin(); }
    auto end() const { return mItems.end(); }

private:
    std::vector<TVehInfo> mItems;
};

} // namespace quillon

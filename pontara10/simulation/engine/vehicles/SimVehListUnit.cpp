#include "SimVehListUnit.h"
#include "SimVehicleUnit.h"

namespace quillon {

void TVehSortedList::LinkAfter(TVehicle* before, TVehicle& vehicle) {
    TVehicle*& follows = before ? before->mNextVeh : mFirstVeh;
    vehicle.mPrevVeh = before;
    vehicle.mNextVeh = follows;
    (follows ? follows->mPrevVeh : mLastVeh) = &vehicle;
    follows = &vehicle;
    ++mVehSortedListSize;
}

void TVehSortedList::Unlink(TVehicle& vehicle) {
    (vehicle.mPrevVeh ? vehicle.mPrevVeh->mNextVeh : mFirstVeh) = vehicle.mNextVeh;
    (vehicle.mNextVeh ? vehicle.mNextVeh->mPrevVeh : mLastVeh) = vehicle.mPrevVeh;
    vehicle.mPrevVeh = vehicle.mNextVeh = nullptr;
    --mVehSortedListSize;
}

// From any place in the list; null is its beginning.
void TVehSortedList::InsertNear(TVehicle* before, TVehicle& vehicle) {
    const double distance = vehicle.mVehLinkDistance;
    while (before && before->mVehLinkDistance >= distance) before = before->mPrevVeh;
    for (TVehicle* next = before ? before->mNextVeh : mFirstVeh;
         next && next->mVehLinkDistance < distance; next = next->mNextVeh)
        before = next;
    LinkAfter(before, vehicle);
}

void TVehSortedList::Add(TVehicle& vehicle) {
    InsertNear(nullptr, vehicle);
}

void TVehSortedList::Resort(TVehicle& vehicle) {
    TVehicle* before = vehicle.mPrevVeh;
    Unlink(vehicle);
    InsertNear(before, vehicle);
}

void TVehSortedList::AddCreateTime(TVehicle& vehicle) {
    TVehicle* before = mLastVeh;
    while (before && before->mVehCreateTime >= vehicle.mVehCreateTime) before = before->mPrevVeh;
    LinkAfter(before, vehicle);
}

// Vehicles leave a queue at its beginning and a link near its end.
bool TVehSortedList::Remove(TVehicle& vehicle) {
    const TVehicle* member = mFirstVeh == &vehicle ? mFirstVeh : mLastVeh;
    while (member && member != &vehicle) member = member->mPrevVeh;
    if (member) Unlink(vehicle);
    return member != nullptr;
}

} // namespace quillon

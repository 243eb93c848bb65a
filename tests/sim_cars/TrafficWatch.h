#pragma once
#include "SimNetManagerUnit.h"
#include "SimVehicleUnit.h"
#include <map>
#include <set>
#include <sstream>

namespace quillon {

// Stands at the roadside and notes what must never happen. Call it after every slice.
class TrafficWatch {
public:
    explicit TrafficWatch(const SIM_NetworkTerrain& watched) : terrain(watched) {}

    void operator()() {
        const int graze = terrain.context.motion
                              .STANDSTILL_GAP; // of one who creeps into the next lane, at an angle
        for (const TLink* link : terrain.Links())
            for (const TVehicle* behind = link->FirstSortedVeh(); behind;
                 behind = behind->mNextVeh) {
                NoteStanding(*behind);
                for (const TVehicle* ahead = behind->mNextVeh;
                     ahead && ahead->mVehLinkDistance < behind->mVehLinkDistance + 2000;
                     ahead = ahead->mNextVeh)
                    if (ShareLane(*behind, *ahead) &&
                        ahead->Rear() + graze < behind->mVehLinkDistance)
                        NoteCollision(*behind, *ahead);
            }
    }

    std::string Describe(const TVehicle& vehicle) const {
        std::ostringstream text;
        text << "#" << vehicle.mVehicleId << " node " << vehicle.mCurNodeId << " link "
             << vehicle.mCurLinkId << " lane " << vehicle.Lateral() << " at "
             << vehicle.mVehLinkDistance << " length " << vehicle.mVehLength << " speed "
             << vehicle.mVehSpeed << " turn " << int{vehicle.mVehRouteDirections[1]} << " path "
             << vehicle.mVehNodePathId << " flags " << std::hex << vehicle.mVehFlags.ToBits()
             << std::dec << " time " << terrain.NetworkTime();
        return text.str();
    }

    std::vector<std::string> collisions; // once for each pair
    int longestStand = 0;                // ticks
    std::string longestStanding;

private:
    using Identity = std::pair<int, int>; // ids are used again
    static Identity Of(const TVehicle& vehicle) {
        return {vehicle.mVehicleId, vehicle.mVehCreateTime};
    }

    // Inside a node different paths to one lane lie apart.
    static bool ShareLane(const TVehicle& behind, const TVehicle& ahead) {
        const auto inNode = [](const TVehicle& vehicle) {
            return vehicle.CurNodePath() &&
                   vehicle.mVehLinkDistance < -vehicle.CurNodePath()->mNodePathExitToLaneEntry;
        };
        return std::abs(behind.Lateral() - ahead.Lateral()) < 0.375 &&
               (behind.CurNodePath() == ahead.CurNodePath() || (!inNode(behind) && !inNode(ahead)));
    }

    void NoteCollision(const TVehicle& behind, const TVehicle& ahead) {
        if (met.insert(std::minmax({Of(behind), Of(ahead)})).second)
            collisions.push_back(Describe(behind) + " in " + Describe(ahead));
    }

    void NoteStanding(const TVehicle& vehicle) {
        const int now = terrain.NetworkTime();
        int& since = lastMoved.try_emplace(Of(vehicle), now).first->second;
        if (vehicle.mCurNodeId != vehicle.mPrevNodeId ||
            vehicle.mVehLinkDistance - vehicle.mPrevDistance10 > 5)
            since = now;
        if (now - since <= longestStand) return;
        longestStand = now - since;
        longestStanding = Describe(vehicle);
    }

    const SIM_NetworkTerrain& terrain;
    std::set<std::pair<Identity, Identity>> met;
    std::map<Identity, int> lastMoved;
};

} // namespace quillon

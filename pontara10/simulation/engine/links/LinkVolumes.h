#pragma once
#include "IndexedArray.h"
#include "PonDirections.h"
#include "SimNames.h"
#include "SimUnits.h"

class TCLaneGroup;
class TCNode;

namespace quillon {

struct TInterval;

constexpr int kOwnOrigin = 5; // among the approaches upstream: vehicles made on the link itself

int IntervalLaneGroupVolume(const TCLaneGroup& group, eFleet fleet, const TInterval& interval);
// What the next intersection upstream sends into a leg.
int UpstreamIntervalVolume(const TCNode& node, int approach, eFleet fleet,
                           const TInterval& interval);

// Where the traffic of a link comes from and goes to in one interval, in vehicles an hour.
//
//      mVolUp, mVolAddTop --->=======+=======+=======>--- mVolDown, by movement in mVolDest
//                                    ^       v
//                                 mVolAdd   LN_SINK
class LinkVolumes {
public:
    void SetVol(const TCNode& node, int approach, const TInterval& interval);
    // The movement at the link's end for a draw of 0 to randomInterval - 1.
    DirectionEnum DiceLinkLaneEnum(eFleet fleet, int origin, int randomValue,
                                   int randomInterval) const;
    int BothFleets(int direction) const {
        return mVolDest[FL_CAR][direction] + mVolDest[FL_HV][direction];
    }

    template <typename T> using ByFleet = IndexedArray<T, FL_CAR, FL_HV>;
    template <typename T> using ByDirection = IndexedArray<T, LN_U_TURN, LN_SINK>;
    using ByOrigin = IndexedArray<int32_t, 1, 9>;
    using VT = ByFleet<int32_t>;
    using VTDest = ByFleet<ByDirection<int32_t>>;
    using VTDestOD = ByFleet<ByDirection<ByOrigin>>;
    using VTTotOD = ByFleet<ByOrigin>;

    VT mVolAddTop{}, mVolAdd{}, mVolUp{}, mVolDown{}, mVolTot{};
    VTDest mVolDest{};
    bool mUseOD = false; // the movement depends on where a vehicle came from
    VTDestOD mVolDestOD{};
    VTTotOD mVolTotOD{};

private:
    struct Demand {
        const TCNode& node;
        int approach;
        const TCNode* upstream;
        eFleet fleet;
        const TInterval& interval;
    };
    void SetIntersectionVolumes(const Demand& demand);
    void SetPassingVolumes(const Demand& demand);
    void BalanceOriginDestination(const Demand& demand);
};

} // namespace quillon

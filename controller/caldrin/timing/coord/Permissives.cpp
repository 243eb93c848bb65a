#include "timing/coord/Coordination.h"

// Until when in the local cycle a phase, or its walk, may still begin and be served in full before
// its force-off.
namespace caldrin {

namespace {

constexpr int kWalkAllowance = 5; // seconds
constexpr uint8_t kKeyPhasesNeverOmitted = 0x8F;

class Permissives {
public:
    Permissives(Working& work, int index)
        : work(work), coord(work.coord), p(index), times(work.plan.phaseTableNow[p]),
          flags(work.plan.patternFlagsNow()), secondWalk(work.plan.phaseWalkRecord[p].walk2Time),
          forceOff(coord.phaseForceOff[p]), cycle(std::max<int>(coord.cycleNow, 1)) {}

    void ForVehicles() {
        coord.phaseVehPermissiveEnd[p] =
            flags & kVehiclesUntilOwnStart
                ? AfterStartOfGreen(0)
                : Before(Before(forceOff, coord.minClearance - 1), times.phaseMinimumGreen);
    }

    void ForPedestrians() {
        int16_t &end = coord.phasePedPermissiveEnd[p], &secondEnd = coord.phasePedPermissiveEnd2[p];
        const int walk = std::max<int>(times.phaseWalk, secondWalk),
                  clearanceBegins = Before(forceOff, times.phasePedestrianClear);
        const bool intoYellow = work.plan.phasePrivateNow[p].options & pedClearIntoYellow;
        const int walkEnd = clearanceBegins + (intoYellow ? times.phaseYellowChange / 10 : 0);
        coord.phaseWalkEnd[p] = int16_t(intoYellow && walkEnd >= cycle ? walkEnd - cycle : walkEnd);

        if (flags & kPedsUntilOwnStart)
            end = AfterStartOfGreen(kWalkAllowance);
        else if (times.phaseOptions & kRestInWalk)
            end = Before(clearanceBegins, walk);
        else if (work.stopInWalkNow())
            return void(end = secondEnd = Before(forceOff, kWalkAllowance));
        else
            end = Before(clearanceBegins, std::max(walk - kWalkAllowance, 0));

        secondEnd = Before(end, coord.coordClearance);
        if (times.phasePedestrianClear == 0) return;
        if (++end == cycle) end = 0;
        if (secondWalk) coord.phaseVehPermissiveEnd[p] = secondEnd;
    }

private:
    int16_t Before(int time, int by) const { return int16_t(time - by + (time < by ? cycle : 0)); }
    int16_t AfterStartOfGreen(int by) const {
        return int16_t((cycle + forceOff - coord.phaseSplitGreen[p] + by) % cycle);
    }

    const Working& work;
    CoordState& coord;
    const int p;
    const PhaseRecord& times;
    const int flags, secondWalk, forceOff, cycle;
};

} // namespace

void CalculatePermissives(Controller& c) {
    CoordState& coord = c.work.coord;
    for (int p = 0; p < kPhases; ++p) Permissives(c.work, p).ForVehicles();
    if ((c.work.yieldOptionsNow() & kKeyPhasesNeverOmitted) == kKeyPhasesNeverOmitted)
        for (int ring = 0; ring < kRings; ++ring)
            if (const int key = KeyPhaseOf(coord, ring))
                coord.phaseVehPermissiveEnd[key - 1] = kNever;
    for (int p = 0; p < kPhases; ++p) Permissives(c.work, p).ForPedestrians();
    coord.coordCalcState = kPointsStand;
}

} // namespace caldrin

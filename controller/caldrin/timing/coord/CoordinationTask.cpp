#include "timing/coord/Coordination.h"

namespace caldrin {

void CoordinationTask(Controller& c) {
    CoordState& coord = c.work.coord;
    DiamondSequenceChange(c);
    for (int p = 0; p < kPhases; ++p)
        coord.phaseDisabled[p] =
            c.work.plan.phaseTableNow[p].phaseOptions & kPhaseEnabled ? 0 : kOn;
    UpdateWalkRecyclePermission(c);
    DecideFreeStatus(c);

    if (coord.coordCalcState == kForceOffsDue) {
        // it stays ready: the permissives follow in the next pass
        if (CalculateForceOffs(c)) return;
    } else if (coord.coordCalcState == kPermissivesDue) {
        CalculatePermissives(c);
    } else {
        DecideCorrection(c);
    }
    c.tasks.Finish();
}

} // namespace caldrin

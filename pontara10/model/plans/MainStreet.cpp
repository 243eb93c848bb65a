#include "MainStreet.h"
#include "PonNodeUnit.h"

void FindMainStreet(TCTimePlan& plan) {
    int matches[2]{}; // north-south, east-west
    for (const int id : plan.NodeIds()) {
        const TCNode& signal = *plan.GetTimePlanNet().NetNode(id);
        for (const auto& approach : signal.mApproachs) {
            const TCLaneGroup* through = approach ? approach->GetLaneGroup(LN_THRU) : nullptr;
            const int phase = through ? through->PhaseId(SIM_PROTECTED, 0) : 0;
            for (const int orientation : {0, 1})
                if (phase > 0 && signal.GetMovementPhaseId(orientation, approach->mApproachId,
                                                           SIM_THRU_MOVEMENT) == phase)
                    ++matches[orientation];
        }
    }
    if (matches[0] != matches[1]) plan.mTimePlanMainStreetOrientation = matches[1] > matches[0];
}

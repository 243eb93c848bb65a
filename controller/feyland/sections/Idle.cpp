#include "host/Routines.h"

// The station supervises no intersections yet.
namespace feyland {

void FMSstartupReset(Station&) {}
void FMSruntimeReset(Station&) {}
void ResetSectionStatus(Station&) {}
void ResetSensorSamples(Station&) {}
void FMSclockSeconds(Station&) {}
bool FMSdueFlags(Station&) {
    return false;
}
bool FMSminuteDue(const Station&) {
    return false;
}
uint8_t FMStimebaseAction(Station&) {
    return 0;
}
void FMSsectionsUpdate(Station&, uint8_t) {}
void FMSsensorUpdate(Station&) {}
void FMSalgorithmPeriod(Station&) {}
void FMSstatusSnapshot(Station&) {}
void FMScommand(Station&) {}
void FMSsslDown(Station&) {}
void FMShdlcInputAll(Station&) {}
void FMSudpIO(Station& s) {
    s.queues.QueueMoveAll(UDPINQUEUE, SNMPQUEUE);
}
void FMSresponseTask(Station&) {}
void FMSclearUnassigned(Station&) {}
void FMSofflineCheck(Station&) {}
void FMSadaptiveInit(Station&) {}
void FMSadaptiveStep(Station&) {}

} // namespace feyland

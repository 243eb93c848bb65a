#pragma once
#include "host/FmsInstance.h"

// What the start-up and the tasks call in the station's topics.
namespace feyland {

// The unit
void FMSstationStartup(Station& s); // after the database is loaded
void FMSapplySettings(Station& s);
void FMSminuteTimers(Station& s);
bool CheckQueuesReady(Station& s); // at least half of the buffers are free

// The agent
void StationAgentTask(Station& s);
void SetStationIdentification(Station& s);

// Sections and their time base
void FMSstartupReset(Station& s);
void FMSruntimeReset(Station& s);
void ResetSectionStatus(Station& s); // as at start-up; the full defaults do this and the next too
void ResetSensorSamples(Station& s);
void FMSclockSeconds(Station& s);
bool FMSdueFlags(Station& s); // true: a new second has begun
bool FMSminuteDue(const Station& s);
uint8_t FMStimebaseAction(Station& s);
void FMSsectionsUpdate(Station& s, uint8_t action);
void FMSsensorUpdate(Station& s);
void FMSalgorithmPeriod(Station& s);
void FMSstatusSnapshot(Station& s);

// Messages to and from the intersections
void FMScommand(Station& s);
void FMSsslDown(Station& s);
void FMShdlcInputAll(Station& s);
void FMSudpIO(Station& s);
void FMSresponseTask(Station& s);
void FMSclearUnassigned(Station& s);
void FMSofflineCheck(Station& s);

// Adaptive operation
void FMSadaptiveInit(Station& s);
void FMSadaptiveStep(Station& s); // every second; acts only with systemEnable

// The operator
int FMSfileRequest(Station& s); // every step
void PanelStartUp(Station& s);  // before the database is loaded
void PanelTask(Station& s);     // two steps of three; it stays ready unless it says otherwise

} // namespace feyland

#pragma once
#include "adaptive/Adaptive.h"
#include "sections/Sections.h"
#include "sections/TrafficResponsive.h"
#include "transport/Transport.h"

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

// The operator
int FMSfileRequest(Station& s); // every step
void PanelStartUp(Station& s);  // before the database is loaded
void PanelTask(Station& s);     // two steps of three; it stays ready unless it says otherwise

} // namespace feyland

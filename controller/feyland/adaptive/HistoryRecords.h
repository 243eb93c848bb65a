#pragma once
#include "host/FmsInstance.h"

namespace feyland {

// Puts four SQL statements about the SSL into the station's outbox: PATCMD, GRNUTIL, VOLUME and
// OCCUPANCY. They hold only numbers and the computer's time. One that finds the outbox full is
// dropped.
void WriteHistoryRecords(Station& station, const SslRecord& record);

} // namespace feyland

#pragma once
#include "data.h"

namespace harbek {

// An alternative's trips at one time: two lines for each land use, then the totals. UTF-8, lines
// ended by CR LF.
std::string TripsAsCsv(TdmData& data, Id alt, TimeSlot time);

} // namespace harbek

#pragma once
#include "host/FmsInstance.h"

// Adaptive operation as the station task sees it. Of the three section masters only the first is
// ever stepped.
namespace feyland {

void FMSadaptiveInit(Station& station); // forgets all but the masters' last errors
void FMSadaptiveStep(Station& station); // once a second

} // namespace feyland

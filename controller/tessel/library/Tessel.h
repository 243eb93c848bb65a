#pragma once
#include "ActuatedCIData.h"

// Real signal controllers in test boxes at serial ports; see docs/test-box.md.
extern "C" {

// Starts the thread that serves a port, after it has ended an earlier one. The block lives as long
// as the library. When the port is not within 1 to 254 or no thread can be had, `thread_Active` and
// `active` are 0 from the start.
TActuatedCIData* start_tessel_interface(int port, int node, int typ, int map);

// 1 when more than a tenth of a second has passed since the last 1, or a port was started; else 0.
int testbox_ready(int, int);
}

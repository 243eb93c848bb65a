#include "TwoWayStop.h"

extern "C" [[gnu::visibility("default")]] int HCM_TwoWayStopControl(HCM2010_TWSC_IN* record) {
    return pylon::computeTwoWayStop(*record, pylon::hcm2010Texts);
}

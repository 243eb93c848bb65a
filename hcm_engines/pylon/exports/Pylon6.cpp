#include "TwoWayStop.h"

extern "C" [[gnu::visibility("default")]] int HCM_TwoWayStopControl(HCM6th_TWSC_IN* record) {
    return pylon::computeTwoWayStop(*record, pylon::hcm6thTexts);
}

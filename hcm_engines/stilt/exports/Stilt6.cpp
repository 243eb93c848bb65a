#include "AllWayStop.h"

extern "C" [[gnu::visibility("default")]] int HCM_AllWayStopControl(HCM6th_AWSC_IN* record) {
    return stilt::computeAllWayStop(*record, stilt::hcm6thTexts);
}

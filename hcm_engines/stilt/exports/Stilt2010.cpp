#include "AllWayStop.h"

extern "C" [[gnu::visibility("default")]] int HCM_AllWayStopControl(HCM2010_AWSC_IN* record) {
    return stilt::computeAllWayStop(*record, stilt::hcm2010Texts);
}

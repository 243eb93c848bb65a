#pragma once
#include "SignalReading.h"

// The first reader: every movement's volume, lanes and lane utilisation. Approaches with shared and
// exclusive lanes for one turn go through AdjustLanes.h, once the user has agreed; the model does
// not wait for that.
template <class E> class LanesAndVolumes {
public:
    static std::string GetLanesAndVolumes(const SignalReading<E>& reading);
    // the peak's, less what does not wait for green; 0 for none
    static float GetCurrentVolume(const TCLaneGroup* group);

private:
    static bool MayRedistribute(const SignalReading<E>& reading);
    static void ReadApproachLanesAndVolumes(const SignalReading<E>& reading, int k);
    static bool AdjustApproachLanesAndVolumes(const SignalReading<E>& reading, int k);
    static double UseOfJoinedLanes(const TCLaneGroup& outer, int volume, int lanes);
};

using SignalHCM2010SupportLanesAndVolumes = LanesAndVolumes<Hcm2010>;
using SignalHCM6thSupportLanesAndVolumes = LanesAndVolumes<Hcm6th>;

// any may be null
template <class E>
bool HasSharedAndExclusiveLanes(const TCLaneGroup* left, const TCLaneGroup* thru,
                                const TCLaneGroup* right);

#pragma once
#include "PonArrivalUnit.h"
#include <string>

class TArtList;
class TSPhase;

// A profile of greens: its rate is a saturation flow, or an indication, while the movement may
// move.
class TGreenFlowPattern : public TFlowPattern {
public:
    // Fills gaps of exactly `lost` tenths at the base rate between two stretches of one higher
    // rate.
    void BridgeGaps(int32_t lost, int32_t base_flow_rate);

    // indications: 2 for green, 1 for the clearance; s 1 to 6
    void AddGreenTS(const TSPhase& phase, int s);
    void AddGreenMD(const TSPhase& phase); // 1 for green

    // This profile becomes 1 while a vehicle that passes node nde, coming in on `dir`, meets green
    // at every coordinated signal along the arterial; without bArterial at this signal and the next
    // one upstream.
    void CalcBandwidth(TArtList& art_list, int nde, int dir, int s, bool bArterial,
                       const std::string& nme, const std::string& zne);

    // The heaviest pulse, and another one beside it. A pulse weighs what lies under its staircase:
    // away from its beginning or end the rate may only fall.
    int32_t FindBeginPulse() const;
    int32_t FindEndPulse() const;
    // Of two equal pulses, the one before the larger platoon.
    int32_t FindEndPulse(const TFlowPattern& arrivals) const;
    int32_t Find2ndEndPulse() const; // -1 with fewer than two pulses

private:
    struct PulseEnds {
        int best, second; // intervals; second is -1 when there is none
    };
    PulseEnds FindPulseEnds() const;
    bool IsDrop(int i) const { return At(i).rate < At(PrevInterval(i)).rate; }
    bool IsRise(int i) const { return At(i).rate > At(PrevInterval(i)).rate; }
    int64_t WeightBefore(int drop) const;
    int64_t WeightAfter(int rise) const;
};

#pragma once
#include "PonCircleUnit.h"
#include "SimUnsignalUnit.h"

namespace quillon {

// A roundabout. Traffic circulates towards smaller angles. In every tick it notes where everybody
// is on the circle; who wants to enter, and who follows on the circle, go by that table.
class TCircle : public TUnsig {
public:
    TCircle(SimContext& context, ::TCircle& drawn) : TUnsig(context, drawn), circle(drawn) {}

    void ClearGapTimes() override;
    void SetupTrackingTable();
    void IncrementNodeTime() override;
    bool CircleEntryHasConflict(const TVehicle& veh, int step, int timeToStopBar) const;

    // By which lengths become angles; never 0, though there be no island
    double InnerLaneRadius() const { return std::max(circle.CircleLaneCenterRadius(0), 1); }
    double GetInsideRadius() const {
        return circle.mInsideRadius > 0 ? circle.mInsideRadius : InnerLaneRadius();
    }

    const ::TCircle& circle;
    TVehInfoList mCircleVehList;

private:
    void Track(const TVehicle& veh, const TNodePathCurve* path, double dist);
    bool IsReadyToEnter(const TVehicle& veh, int approach, int step) const;
};

// The highest speed that a path allows a vehicle at `dist` from the entry of its lane of
// destination: 9999 unless it runs through a roundabout. The search ends once the answer has fallen
// to `minSpeed`.
double GetVehPathSpeed(const TNodePathCurve& path, const TVehicle& veh, int tn, Distance dist,
                       Speed minSpeed, const SimContext& sim);

} // namespace quillon

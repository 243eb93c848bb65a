#pragma once
#include "PonUnsignalUnit.h"
#include "SimIntersectionUnit.h"

namespace quillon {

// An intersection without signals. Free approaches go first, their left turns last; those that stop
// or yield take turns, clockwise.
class TUnsig : public TIntersection {
public:
    TUnsig(SimContext& context, ::TUnsig& drawn) : TIntersection(context, drawn) {}

    void SetNodeTime(int32_t) override { mCurApproachToApprove = 1; }
    void IncrementNodeTime() override;
    void WriteNodeHistoryRecord(TTrafHistoryManager& hist, bool b3d) override;
    void ReadNodeHistoryRecord(SIM_HistoryRecordType tag, std::span<const uint8_t> ptr) override;

    SIM_UnsigAproachType Control(int approach) const {
        return static_cast<const ::TUnsig&>(road).mUnsigApproachType[approach];
    }

    int32_t mCurApproachToApprove = 1; // whose turn it is

private:
    bool ApproveMainStreetVehicles();
    bool ApproveMainStreetApproach(TLink& link, SIM_PriorityEnum pass);
    bool AnyNewPedApproved() const;
    void LetInFromSideStreets();
    // true when the turn may pass on
    bool ApproveMinorStreetVehicles(bool mainApproved, bool newPeds);
    struct Served {
        bool anyWent = false, anyHeld = false;
    };
    Served ServeMinorApproach(TLink& link, bool newPeds);
    void AdvanceApproachToApprove();
    TLink* MinorLink(int stepsFromCurrent) const;
    bool IsAtLine(const TLink& link, const TVehInfo& entry) const;
};

} // namespace quillon

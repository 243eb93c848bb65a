#include "SimUnsignalUnit.h"
#include "SimHistoryUnit.h"
#include "SimVehTypesUnit.h"

namespace quillon {

namespace {

eGapType MinorGapType(DirectionEnum turn) {
    if (turn < LN_THRU) return LEFT_GAP_TYPE;
    return turn == LN_THRU ? THRU_GAP_TYPE : RIGHT_GAP_TYPE;
}

} // namespace

void TUnsig::IncrementNodeTime() {
    mIntersectionCondApproveDirections.ClearCondApproveDirections();
    ApproveVehsOnPorkchops();
    ManageVehiclesOnRTI();
    LetInFromSideStreets();
    const bool mainApproved = ApproveMainStreetVehicles();
    if (ApproveMinorStreetVehicles(mainApproved, AnyNewPedApproved())) AdvanceApproachToApprove();
}

bool TUnsig::AnyNewPedApproved() const {
    return std::ranges::any_of(
        Links(), [](const TLink* link) { return link->mPedestrians.newPedApproved(); });
}

// ---- the main street ----

bool TUnsig::ApproveMainStreetVehicles() {
    bool any = false;
    for (const SIM_PriorityEnum pass : {MAIN_PRIORITY, MAIN_LEFT_PRIORITY})
        for (TLink* link : Links())
            if (Control(link->mLinkApproachId) == UNSIGNAL_FREE)
                any |= ApproveMainStreetApproach(*link, pass);
    return any;
}

bool TUnsig::ApproveMainStreetApproach(TLink& link, SIM_PriorityEnum pass) {
    constexpr int gapWithRightOfWay = 30;
    bool any = false;
    for (int index = 0, count = link.mPendingVehList.Count(); index < count; ++index) {
        TVehInfo& entry = link.mPendingVehList.GetListVehInfo(index);
        TVehicle& veh = Vehicle(entry);
        const int step = entry.mVehRouteStep;
        const bool turnsLeft = entry.mVehDirection < LN_THRU;
        if (veh.InDirectionToRTI(step) || turnsLeft != (pass == MAIN_LEFT_PRIORITY)) continue;
        entry.priority = pass;
        if (turnsLeft && veh.mDistToStopBar[step] > sim.motion.NEAR_STOPBAR_DIST) {
            const int opposite = Stored().FindClassicThruApproachId(link.mLinkApproachId);
            if (GetLink(opposite) && Control(opposite) == UNSIGNAL_FREE) continue;
        }
        const int gap = turnsLeft ? GetGap(veh, LEFT_MAIN_GAP_TYPE) + veh.mTimeToStopBar[step]
                                  : gapWithRightOfWay;
        if (!VehHasConflict(
                veh, {.route_step = step, .required_gap_time = gap, .required_priority = pass}))
            any |= ApprovePending(link, index);
    }
    return any;
}

// ---- the approaches that stop or yield ----

// Where streets are full, those on the main one would take every place that comes free.
void TUnsig::LetInFromSideStreets() {
    for (TLink* link : Links())
        if (Control(link->mLinkApproachId) != UNSIGNAL_FREE &&
            std::ranges::any_of(link->mPendingVehList, [this](const TVehInfo& entry) {
                return entry.mVehRouteStep == 1 && Vehicle(entry).HasWaitedLong();
            }))
            ServeMinorApproach(*link, false);
}

TLink* TUnsig::MinorLink(int stepsFromCurrent) const {
    TLink* link = GetLink(RotateApproach(mCurApproachToApprove, stepsFromCurrent));
    return link && Control(link->mLinkApproachId) != UNSIGNAL_FREE ? link : nullptr;
}

// By the end of this tick
bool TUnsig::IsAtLine(const TLink& link, const TVehInfo& entry) const {
    const TVehicle& veh = Vehicle(entry);
    if (veh.InDirectionToRTI(entry.mVehRouteStep)) return false;
    const int zone = Control(link.mLinkApproachId) == UNSIGNAL_YIELD ? sim.motion.NEAR_STOPBAR_DIST
                                                                     : sim.motion.gStopZoneDist;
    return veh.mDistToStopBar[entry.mVehRouteStep] - Nearest(veh.mVehSpeed / 10) <= zone;
}

// The approach whose turn it is; the others too, as soon as anybody has gone in this tick. Who is
// inside a crossing is always served: others may be waiting for it.
bool TUnsig::ApproveMinorStreetVehicles(bool mainApproved, bool newPeds) {
    TLink* current = MinorLink(0);
    const Served first = current ? ServeMinorApproach(*current, newPeds) : Served{};
    const bool all = mainApproved || newPeds || first.anyWent;
    for (int steps = 1; steps <= 7; ++steps)
        if (TLink* link = MinorLink(steps); link && (all || link->mIsInsideCrossing))
            ServeMinorApproach(*link, newPeds);
    return !first.anyHeld;
}

TUnsig::Served TUnsig::ServeMinorApproach(TLink& link, bool newPeds) {
    Served served;
    for (int index = 0, count = link.mPendingVehList.Count(); index < count; ++index) {
        TVehInfo& entry = link.mPendingVehList.GetListVehInfo(index);
        if (!IsAtLine(link, entry)) continue;
        TVehicle& veh = Vehicle(entry);
        const eGapType type = MinorGapType(veh.mRoute.mDirections[1]);
        entry.priority = MINOR_PRIORITY;
        if (VehHasConflict(veh, {.route_step = entry.mVehRouteStep,
                                 .required_gap_time =
                                     GetGap(veh, type) + veh.mTimeToStopBar[entry.mVehRouteStep],
                                 .required_priority = MINOR_PRIORITY,
                                 .bPedApprove = newPeds})) {
            served.anyHeld = true;
            continue;
        }
        ApprovePending(link, index);
        served.anyWent = true;
    }
    return served;
}

void TUnsig::AdvanceApproachToApprove() {
    for (int steps = 1; steps <= 7; ++steps) {
        const TLink* link = MinorLink(steps);
        if (!link || std::ranges::none_of(link->mPendingVehList, [&](const TVehInfo& entry) {
                return IsAtLine(*link, entry);
            }))
            continue;
        mCurApproachToApprove = link->mLinkApproachId;
        return;
    }
}

// ---- history ----

void TUnsig::WriteNodeHistoryRecord(TTrafHistoryManager& hist, bool b3d) {
    if (!b3d)
        hist.AddRecord(SIM_UnsigNodeRecord{.node = Narrow<int16_t>(mNodeId),
                                           .approach = Narrow<uint8_t>(mCurApproachToApprove)});
    AddToHistory2(hist, b3d);
}

void TUnsig::ReadNodeHistoryRecord(SIM_HistoryRecordType tag, std::span<const uint8_t> ptr) {
    if (SIM_UnsigNodeRecord record; tag == SIM_UNSIG_NODE_RECORD && TakeRecord(ptr, record) &&
                                    IsApproachId(record.approach) &&
                                    record.approach != kPedApproach)
        mCurApproachToApprove = record.approach;
    TNode::ReadNodeHistoryRecord(tag, ptr);
}

} // namespace quillon

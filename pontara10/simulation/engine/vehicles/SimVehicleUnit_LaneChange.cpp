#include "SimLaneGaps.h"
#include "SimNetManagerUnit.h"
#include "SimNodestUnit.h"
#include "SimVehTypesUnit.h"

// Vehicles change lanes because they must, to be placed well for their route, or to pass. Sides are
// -1 left, 0 none, 1 right.
namespace quillon {

namespace {

constexpr sVehFlags kSignals{VF_LEFT_SIG, VF_RIGHT_SIG}, kMerges{VF_MERGE_LEFT, VF_MERGE_RIGHT};
constexpr sVehFlags kDecision = kMerges + sVehFlags{VF_LC_MAND, VF_LC_ANTIC, VF_LANE_CALCED};

constexpr sVehFlags WishTo(int side) {
    return side < 0 ? sVehFlags{VF_LEFT_SIG, VF_MERGE_LEFT}
                    : sVehFlags{VF_RIGHT_SIG, VF_MERGE_RIGHT};
}

void SlowDown(double& speed, double by) {
    speed = std::max(speed - by, 0.0);
}

} // namespace

// What a vehicle that is whole on its lane wants, and whether it begins to change.
class LaneChange {
public:
    explicit LaneChange(TVehicle& vehicle)
        : v(vehicle), motion(vehicle.motion), link(vehicle.Link()), flags(vehicle.mNewVehFlags),
          lane(vehicle.mLaneId) {}

    void TryStartLaneChange() {
        const int rethink = v.mVehSpeed <= motion.STOP_SPEED ? 10 : 5; // ticks
        if (!flags.Has(VF_LANE_CALCED) || v.sim.gSimTerrain.NetworkTime() % rethink == 0)
            DecideLaneChange();
        const int side = Wish();
        if (side == 0 || !link.HasLane(lane + side) || !TargetLaneHasBegun(side)) return;
        if (!v.CanEnterLink(lane + side, motion.MAX_DECEL, TVehicle::Entering::ChangingLanes))
            return;
        v.mLaneChangeTime10 = side;
        flags -= kDecision;
    }

private:
    int Wish() const { return flags.WishedSide(); }
    LaneChangeDistances Distances(int side) const {
        return v.mRoute.mChangeLaneDistances.At(1, lane + side);
    }
    int FirstAddedLane() const { // of those that an island's way brings; none without
        const int added = link.road.mMergeRightAddedLanesNumber;
        return added > 0 ? link.mLinkLanesNumberAtExit - link.road.mRightStorageLanesNum - added
                         : -1;
    }
    double HeadwayDistance(const TVehicle& who) const {
        return v.types.HeadwayAtSpeed(who.mDriverType, v.mRoute.mHWFactor, who.mVehSpeed) *
               who.mVehSpeed;
    }
    double Accelerated(const TVehicle& who) const {
        return who.mVehSpeed + v.types.GetMaxSpeedAccel(who.mVehicleType, who.mVehSpeed);
    }

    bool TargetLaneHasBegun(int side) const {
        const TLane& target = link.Lane(lane + side);
        const double remaining = link.mInputLinkLength - v.mVehLinkDistance;
        const bool beforeBay = target.mLaneStorageLength > 0 &&
                               target.mLaneStorageLength + target.mTaper - v.mVehLength < remaining;
        if (beforeBay && remaining >= motion.MIN_LC_DIST &&
            remaining >= motion.LANE_CHANGE_TICKS * v.mVehSpeed / 10)
            return false;
        return side < 0 || lane + 1 != FirstAddedLane() ||
               link.mUpNodeToRTIDist - link.road.mNodeToLinkEntry <= v.Rear();
    }

    // ---- deciding ----

    void DecideLaneChange() {
        const double toNode =
            link.DistanceToPathCurveEntry(lane, v.InDirectionToRTI(1), v.mVehLinkDistance);
        flags = flags.Without(kSignals + kDecision) + VF_LANE_CALCED;
        v.mOLC_Requested = false;
        if (const int side =
                v.mRoute.mChangeLaneDistances.MandatoryLaneDecision(lane, Nearest(toNode))) {
            flags += WishTo(side) + sVehFlags{VF_LC_MAND, VF_LC_ANTIC};
            CooperateMandatoryChange(lane + side);
        } else
            DecideOptionalLaneChange(toNode);

        if (const DirectionEnum turn = v.RouteDirection(1);
            toNode < 10 * motion.MIN_LC_DIST && turn != LN_THRU)
            flags = flags.Without(kSignals) + (turn < LN_THRU ? VF_LEFT_SIG : VF_RIGHT_SIG);

        const int side = Wish();
        if (side == 0) return;
        const bool mandatory = flags.Has(VF_LC_MAND);
        const bool acrossIsland =
            v.mVehLinkDistance < 0 && std::max(lane, lane + side) == FirstAddedLane();
        if (acrossIsland || (!mandatory && !HasRoomToChange())) {
            flags -= kSignals + kMerges + VF_LC_ANTIC;
            return;
        }
        if (mandatory) return;
        const LaneGaps gaps = CheckLaneGaps(v, lane, lane + side);
        const bool urgent =
            flags.Has(VF_LC_ANTIC) ||
            (!gaps.Possible() && (Distances(0).first == 0 || Distances(0).first < toNode));
        AdjustSpeedsForMerge(gaps, urgent ? motion.HARD_DECEL : motion.NORMAL_DECEL);
    }

    // Its own lane stays clear for as long as the change takes, if need be braking hard.
    bool HasRoomToChange() const {
        const double speed = v.mVehSpeed, crawl = motion.CRAWL_SPEED, decel = motion.HARD_DECEL;
        const int ticks = motion.LANE_CHANGE_TICKS, longest = v.types.MAX_VEH_LENGTH10;
        if (speed == 0 && v.mDistToStopBar[1] <= longest) return false;
        if (speed <= motion.STOP_SPEED) return true;
        const int braking = Nearest((speed - crawl) / decel);
        const double needed = ticks * decel + crawl >= speed
                                  ? ((speed + crawl) / 2 * braking + crawl * (ticks - braking)) / 10
                                  : (speed + (speed - ticks * decel)) * ticks / 20;
        const double end = v.mVehLinkDistance + needed;
        return std::ranges::none_of(v.mRouteNeighborVehs[1], [=](const TVehicle* leader) {
            return leader && leader->mVehLinkDistance <= end + longest &&
                   leader->ClearDistanceAhead(1, end + 1) < end;
        });
    }

    int PositioningLaneDecision(int remaining) const {
        const LaneChangeDistances own = Distances(0);
        if (remaining >= own.first) return 0;
        for (const int side : {-1, 1})
            if (link.HasLane(lane + side) && Distances(side).first < own.first) return side;
        int side = 0;
        for (int other = 0; other < link.mLinkLanesNumberAtExit; ++other)
            if (Distances(other - lane).first == 0) side = other < lane ? -1 : 1;
        return link.HasLane(lane + side) && own.third >= Distances(side).third ? side : 0;
    }

    // There is a lane on that side, which the driver would not want to leave again at once.
    bool NeighbourLaneDistExceeded(int side, bool useFirst, double toNode) const {
        return link.HasLane(lane + side) &&
               toNode > (useFirst ? Distances(side).first : Distances(side).second);
    }

    // There one may change lanes to the end: all come into a double bay by its inner lane, and a
    // short one would never fill the other.
    bool StaysInBay(int side) const {
        return link.Lane(lane).mLaneStorageLength > 0 &&
               link.Lane(lane + side).mLaneStorageLength > 0;
    }

    void DecideOptionalLaneChange(double toNode) {
        const double speed = v.mNew.mVehSpeed;
        if ((toNode < motion.LANE_CHANGE_DIST_STEP && !StaysInBay(0)) ||
            (toNode < motion.LANE_CHANGE_TICKS * speed / 10 &&
             toNode < speed * speed / (20 * motion.HARD_DECEL)))
            return;
        const TDriverTypeInfo& driver = v.types.mDriverTypes[v.mDriverType];
        if (const int side = PositioningLaneDecision(Nearest(toNode))) {
            if (link.mInputLinkLength - Distances(0).first >= v.mVehLinkDistance ||
                (toNode < motion.LANE_CHANGE_DIST_STEP && !StaysInBay(side)))
                return;
            const LaneCounts counts = CountAhead();
            if (counts[lane] >= counts[lane + side] - driver.PositioningAdvantage)
                flags += WishTo(side) + VF_LC_ANTIC;
        } else if (v.mOptionalLaneChangeTimer < 1)
            DecideToPass(toNode, driver.DesiredAdvantage);
    }

    void DecideToPass(double toNode, int advantage) {
        constexpr int lastToKeepRight = 6; // of the driver types
        if (!NeighbourLaneDistExceeded(-1, false, toNode) &&
            !NeighbourLaneDistExceeded(1, false, toNode))
            return;
        const TLink* reverse = link.GetReverseLink();
        const bool fromEdge = !reverse || reverse->node.kind == DrawnKind::Plain;
        const double reference = motion.LC_REFERENCE_SPEED;
        const bool near = toNode < motion.LANE_CHANGE_DIST_STEP ||
                          (fromEdge && toNode <= reference * reference / (20 * motion.HARD_DECEL));
        const auto isOpen = [&](int side) {
            return (NeighbourLaneDistExceeded(side, true, toNode) ||
                    NeighbourLaneDistExceeded(side, false, toNode)) &&
                   link.Lane(lane + side).Serves(v.RouteDirection(1)) &&
                   (!near || StaysInBay(side));
        };
        const bool left = isOpen(-1), right = isOpen(1);
        if (!left && !right) return;

        const LaneCounts counts = CountAhead();
        const bool keepsRight =
            v.mDriverType <= lastToKeepRight && NeighbourLaneDistExceeded(1, true, toNode);
        if (left && counts[lane - 1] + advantage < counts[lane])
            flags += WishTo(-1);
        else if (right && counts[lane + 1] + (keepsRight ? std::min(advantage, 0) : advantage) <
                              counts[lane])
            flags += WishTo(1);
        v.mOLC_Requested = Wish() != 0;
    }

    LaneCounts CountAhead() const {
        return CountVehiclesByDestLane(v,
                                       {.step = 1,
                                        .leftLane = lane - 1,
                                        .rightLane = lane + 1,
                                        .near = v.mVehLinkDistance,
                                        .far = v.mVehLinkDistance + v.mRoute.mLinksSpeed[1] * 5});
    }

    // ---- making room: its own new speed counts for this tick's test of the gap; the others'
    // speeds change at once ----

    void CooperateMandatoryChange(int target) {
        const LaneGaps gaps = CheckLaneGaps(v, lane, target);
        if (gaps.Possible()) return;
        if (gaps.follower.acceptable)
            FallBehindLeader(gaps, target);
        else
            GetAwayFromFollower(gaps, target);
    }

    void FallBehindLeader(const LaneGaps& gaps, int target) {
        NeighbourYield yield(v,
                             v.MaxSpeedToTarget(Speed{v.mNew.mVehSpeed},
                                                Distance{motion.STANDSTILL_GAP + gaps.leader.gap}));
        yield.YieldToLaneVehicles(target, {}, false);
        const int bolder = gaps.leader.vehicle->mDriverType - v.mDriverType;
        const bool gently = !yield.slowed && bolder <= 1 && bolder != 0;
        v.mNew.mVehSpeed =
            std::max(yield.limit - (gently ? motion.NORMAL_DECEL : motion.MAX_DECEL), 0.0);
        if (gaps.follower.vehicle && !gaps.follower.onOtherLink)
            gaps.follower.vehicle->mVehSpeed -= motion.NORMAL_DECEL;
    }

    void GetAwayFromFollower(const LaneGaps& gaps, int target) {
        TVehicle& follower = *gaps.follower.vehicle;
        const bool wellAhead = v.mVehLinkDistance - v.mVehLength / 2.0 > follower.mVehLinkDistance;
        if (wellAhead || v.mVehSpeed != 0 || follower.mVehSpeed != 0) {
            const bool gently = wellAhead || HeadwayDistance(v) <= HeadwayDistance(follower);
            v.mNew.mVehSpeed =
                std::max(v.mVehSpeed - (gently ? motion.NORMAL_DECEL : motion.MAX_DECEL), 0.0);
        } else if (gaps.leader.acceptable)
            v.mNew.mVehSpeed = Accelerated(v);
        else { // they stand side by side: the other goes on if the lane beyond is free
            const DirectionEnum turn = v.mRoute.mDirections[1];
            if (turn == LN_LEFT_TURN && target > 0) --target;
            if (turn == LN_RIGHT_TURN && target < link.mLinkLanesNumberAtExit - 2) ++target;
            if (CheckLaneGaps(v, follower.mLaneId, target).leader.acceptable)
                follower.mVehSpeed = Accelerated(follower);
        }
    }

    void AdjustSpeedsForMerge(const LaneGaps& gaps, double decel) {
        const auto harder = [this](double than) {
            return than == motion.NORMAL_DECEL ? motion.HARD_DECEL : motion.MAX_DECEL;
        };
        const auto isHalfAhead = [this](const TVehicle& other) {
            return other.mVehLinkDistance - other.mVehLength / 2.0 >= v.mVehLinkDistance;
        };
        const auto giveWay = [&] { v.mNew.mVehSpeed = std::max(v.mVehSpeed - decel, 0.0); };
        if (TVehicle* leader = gaps.leader.vehicle; !gaps.leader.acceptable) {
            if (gaps.leader.gap / decel * 10 > v.mVehSpeed) decel = harder(decel);
            if (HeadwayDistance(*leader) > HeadwayDistance(v) || isHalfAhead(*leader))
                giveWay();
            else
                SlowDown(leader->mVehSpeed, decel);
        }
        if (TVehicle* follower = gaps.follower.vehicle; !gaps.follower.acceptable) {
            if (gaps.follower.gap / decel * 10 < follower->mVehSpeed) decel = harder(decel);
            if (HeadwayDistance(v) > HeadwayDistance(*follower) || isHalfAhead(*follower))
                SlowDown(follower->mVehSpeed, decel);
            else
                giveWay();
        }
    }

    TVehicle& v;
    const MotionConstants& motion;
    const TLink& link;
    sVehFlags& flags;
    const int lane;
};

// A change is never given up. To the right the vehicle belongs to its old lane until it is done, to
// the left at once to the new.
void TVehicle::AdvanceLaneChange() {
    --mOptionalLaneChangeTimer;
    double& ticks = mLaneChangeTime10;
    if (ticks == 0 && Rear() >= (mIslandPath ? -mIslandPath->mNodePathExitToLaneEntry : 0))
        LaneChange(*this).TryStartLaneChange();
    if (ticks == 0) return;

    const bool toTheRight = ticks > 0;
    const double part = ticks / motion.LANE_CHANGE_TICKS;
    if (!toTheRight && mVehLaneOffset == 0) --mNew.mLaneId;
    mNew.mVehLaneOffset = toTheRight ? std::max(part, 0.05) : std::min(part + 1, 0.99);
    if (mNew.mVehLaneOffset >= 1 || mNew.mVehLaneOffset <= 0) {
        if (toTheRight) ++mNew.mLaneId;
        mNew.mVehLaneOffset = ticks = 0;
        mNewVehFlags -= kSignals + kDecision + VF_LN_QUEUE;
        return;
    }
    if (!toTheRight && mNew.mVehSpeed == 0) mNew.mVehSpeed = mMaxVehSpeed;
    const double progress = std::clamp(mNew.mVehSpeed / motion.CRAWL_SPEED, 0.0, 1.0);
    ticks += toTheRight ? progress : -progress;
}

// It was let into the crossing from the lane that it has left. In its new one it may have to wait
// behind another's tail, so it asks again while it can still stop.
void TVehicle::AskAnewFromNewLane() {
    if (mNew.mLaneId != mLaneId && !Link().mIsInsideCrossing && Link().node.Crossing().size() > 1 &&
        RouteStepIsApproved(1) && getYellowStopDist10(mVehSpeed) < mDistToStopBar[1])
        mNewVehFlags.UnApproveFrom(1);
}

} // namespace quillon

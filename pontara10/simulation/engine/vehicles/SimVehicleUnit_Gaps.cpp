#include "SimLaneGaps.h"
#include "SimNetManagerUnit.h"
#include "SimNodestUnit.h"
#include "SimVehTypesUnit.h"

// Whether there is room in another lane, and whom a vehicle lets go first.
namespace quillon {

// ---- yielding ----

template <typename Test>
const TVehicle* NeighbourYield::FindNearest(const TLink& link, int lane, sVehFlags mask,
                                            double position, Test test) const {
    if (!link.HasLane(lane)) return nullptr;
    if (!mask.Empty() &&
        !((mask.Has(VF_MERGE_LEFT) ? link.mLanesWantingLeft : link.mLanesWantingRight) >> lane & 1))
        return nullptr;
    AheadSearch search{.lane = lane,
                       .minDistance = position - 2 * link.GetLinkSpeed(),
                       .maxDistance = position + v.LookAheadDist(),
                       .ignoredId = v.mVehicleId};
    if (&link == &v.Link() && v.IsOnLane())
        for (TVehicle* behind = v.mPrevVeh; behind; behind = behind->mPrevVeh) {
            search.first = behind;
            if (behind->mVehLinkDistance < search.minDistance) break;
        }

    const TVehicle* nearest = nullptr;
    for (bool more = true; more && search.minDistance < search.maxDistance;) {
        SIM_NeighborVehArray found;
        link.GetLinkVehicleAhead(found, search);
        more = false;
        for (TVehicle* other : found) {
            if (!other) continue;
            if (other->mVehLinkDistance >= search.minDistance) {
                search.minDistance = other->mVehLinkDistance + 1;
                search.first = other;
                more = true;
            }
            if (nearest && other->mVehLinkDistance > nearest->mVehLinkDistance) return nearest;
            const bool matches =
                mask.Empty() || (other->mLaneId == lane && mask.Without(other->mVehFlags).Empty());
            if (matches && test(*other)) nearest = other;
        }
    }
    return nearest;
}

// By the time that the faster of the two has slowed to the other's speed
bool NeighbourYield::WillBeAhead(const TVehicle& other, bool ownWish, bool toTheRight) const {
    const MotionConstants& motion = v.motion;
    const bool mustChange = ownWish && v.mNewVehFlags.Has(VF_LC_MAND);
    const double own = v.mVehSpeed, theirs = other.mVehSpeed;
    if (mustChange && own > motion.STOP_SPEED && theirs >= own &&
        IsAlongside(other, v.mVehLinkDistance) &&
        v.Rear() - motion.STANDSTILL_GAP < other.mVehLinkDistance)
        return true; // at equal speed neither would ever get past the other
    double ownPoint = v.mVehLinkDistance, otherPoint = other.mVehLinkDistance;
    if (own != theirs) {
        const double decel = own > theirs && mustChange ? motion.MAX_DECEL : motion.FIRM_DECEL;
        const int ticks = std::max(Nearest(std::abs(own - theirs) / decel), 1);
        const double slowing = (own + theirs) * ticks / 20,
                     steady = ticks * std::min(own, theirs) / 10;
        ownPoint += own > theirs ? slowing : steady;
        otherPoint += own > theirs ? steady : slowing;
    }
    if (!mustChange && !other.mVehFlags.Has(VF_LC_MAND))
        return ownPoint <= otherPoint - other.mVehLength - motion.STANDSTILL_GAP;
    otherPoint += (v.mVehLength - other.mVehLength) / 2; // centre against centre
    return toTheRight ? ownPoint < otherPoint : ownPoint <= otherPoint;
}

bool NeighbourYield::IsAlongside(const TVehicle& other, double position) const {
    return other.Rear() - v.motion.STANDSTILL_GAP < position;
}

void NeighbourYield::FallBehind(const TVehicle& other, double position) {
    const double decel = v.motion.HARD_DECEL;
    const bool alongside = IsAlongside(other, position);
    const double speed = alongside ? std::max(v.mVehSpeed - decel, other.mVehSpeed - 12 * decel)
                                   : v.FollowSpeed(other, position);
    limit = std::min(limit, speed);
    slowed |= alongside || speed < v.mVehSpeed;
}

const TVehicle* NeighbourYield::YieldToLaneVehicles(int lane, sVehFlags mask, bool toTheRight) {
    const TVehicle* other =
        FindNearest(v.Link(), lane, mask, v.mVehLinkDistance, [&](const TVehicle& candidate) {
            return WillBeAhead(candidate, mask.Empty(), toTheRight);
        });
    if (!other) return nullptr;
    const bool wantsOwnLane =
        (other->mLaneId == v.mLaneId + 1 && other->mVehFlags.Has(VF_MERGE_LEFT)) ||
        (other->mLaneId == v.mLaneId - 1 && other->mVehFlags.Has(VF_MERGE_RIGHT));
    // making way is driving on
    if (wantsOwnLane && other->mVehSpeed <= v.mVehSpeed && IsAlongside(*other, v.mVehLinkDistance))
        slowed = false;
    else
        FallBehind(*other, v.mVehLinkDistance);
    return other;
}

const TVehicle* NeighbourYield::YieldToLaneVehiclesOnLink(const TLink& link, int lane,
                                                          sVehFlags mask, double position) {
    const TVehicle* other = FindNearest(link, lane, mask, position, [](const TVehicle& candidate) {
        return candidate.Rear() >= 0 || candidate.mVehSpeed != 0;
    });
    if (other) FallBehind(*other, position);
    return other;
}

// For one whose way leads over a bend. Everybody is let through there, but the queue beyond may
// reach back over it, however many drive before it in the same lane.
static double ClearDistanceOverBend(const TVehicle& v, int depth, double limit) {
    const int ownRoom = v.mVehLength + v.motion.STANDSTILL_GAP;
    const double bend = v.mVehLinkDistance - v.GetRouteLinkPosition(2).dist;
    const auto& leaders = v.mRouteNeighborVehs;
    double clear = kFarthest;
    for (const TVehicle* leader : leaders[1]) {
        const int deeper = leader == leaders[1][kSameLaneNeighbour] ? depth : depth + 1;
        if (leader) clear = std::min(clear, leader->ClearDistanceAhead(deeper, limit + ownRoom));
    }
    for (const TVehicle* leader : leaders[2])
        if (leader)
            clear = std::min(clear,
                             bend + leader->ClearDistanceAhead(depth + 1, limit + ownRoom - bend));
    return clear - ownRoom;
}

double TVehicle::ClearDistanceAhead(int depth, double limit) const {
    constexpr int deepest = 4;
    if (Rear() >= limit) return limit;
    if (mVehSpeed < motion.STOP_SPEED || depth >= deepest)
        return Rear() + mVehSpeed * mVehSpeed / (20 * motion.HARD_DECEL);
    const double linkLength = Link().mInputLinkLength;
    const bool sinks = mRoute.mDirections[1] == LN_SINK;
    if (RouteStepIsApproved(1) && !sinks)
        return Link().node.kind == DrawnKind::Bend ? ClearDistanceOverBend(*this, depth, limit)
                                                   : linkLength;

    const int ownRoom = mVehLength + motion.STANDSTILL_GAP;
    double clear = linkLength;
    const auto queueBehind = [&](const TVehicle* leader) {
        if (leader) clear = std::min(clear, leader->ClearDistanceAhead(depth + 1, limit + ownRoom));
    };
    std::ranges::for_each(mRouteNeighborVehs[1], queueBehind);
    if (const int side = mVehLaneOffset == 0 ? mRoute.mChangeLaneDistances.MandatoryLaneDecision(
                                                   mLaneId, Nearest(linkLength - mVehLinkDistance))
                                             : 0) {
        SIM_NeighborVehArray beside;
        FindSideNeighbours(beside, mLaneId + side, InDirectionToRTI(1));
        std::ranges::for_each(beside, queueBehind);
    }
    return sinks && clear > linkLength / 2 ? clear : clear - ownRoom;
}

// ---- the gap ----

TVehicle* TVehicle::GetVehInFront(const FrontSearch& search) const {
    if (!search.LookLink) return nullptr;
    const bool fromHere =
        search.LookLink == &Link() && IsOnLane() && search.SourceLinkDist >= mVehLinkDistance;
    TVehicle* other = fromHere ? mNextVeh : search.LookLink->FirstSortedVeh();
    while (other && (other->mVehLinkDistance <= search.SourceLinkDist || other == this ||
                     (search.OnRTI && !other->IsOnIsland())))
        other = other->mNextVeh;

    const int source = search.SourceVehLaneId, target = search.TargetLaneId;
    for (; other; other = other->mNextVeh) {
        if (other == this) continue;
        const bool centred = other->mVehLaneOffset == 0;
        if (other->mLaneId == target && centred && source == target) return other;
        if (other->mLaneId == target && centred &&
            (search.InDirectionRTI ? other->IsOnIsland() : std::abs(target - source) == 1))
            return other;
        if (other->mLaneId == source && !centred && target < source) return other;
    }
    return nullptr;
}

class LaneGapSearch {
public:
    LaneGapSearch(const TVehicle& vehicle, int sourceLane, int targetLane)
        : v(vehicle), motion(vehicle.motion), link(vehicle.Link()),
          source(sourceLane < 0 ? targetLane : sourceLane), target(targetLane),
          front(vehicle.mNew.mVehLinkDistance), toIsland(vehicle.InDirectionToRTI(1)) {}

    LaneGaps::Side Leader() const {
        const bool inBay = toIsland && HasReachedTargetLane();
        TVehicle* leader = toIsland && !inBay ? InFront(source) : nullptr;
        if (!leader) leader = InFront(target);
        if (leader) return LeaderOnLink(*leader);

        const RoutePosition next = v.GetRouteLinkPosition(2, TVehicle::Moment::EndOfTick);
        const int lane = inBay ? next.lane : target;
        leader = v.GetVehInFront({.LookLink = next.link,
                                  .SourceVehLaneId = lane,
                                  .TargetLaneId = lane,
                                  .SourceLinkDist = next.dist,
                                  .InDirectionRTI = toIsland});
        return leader ? LeaderBeyondNode(*leader, next, lane) : LaneGaps::Side{};
    }

    LaneGaps::Side Follower(bool onIsland) const {
        SIM_NeighborVehArray behind;
        link.GetVehicleBehind(behind, {.distance = v.mVehLinkDistance,
                                       .lane = target,
                                       .ignoredId = v.mVehicleId,
                                       .first = v.IsOnLane() ? v.mPrevVeh : nullptr,
                                       .onRTI = onIsland,
                                       .useDetail = true});
        const double rear = front - v.mVehLength;
        if (TVehicle* follower = behind[kSameLaneNeighbour]) {
            const double gap = rear - follower->mVehLinkDistance;
            return {.vehicle = follower, .gap = gap, .acceptable = gap >= motion.STANDSTILL_GAP};
        }
        TVehicle* follower = FollowerBeforeNode();
        if (!follower) return {};
        const double gap =
            v.mDistToZero + rear + v.mPrevLink->mInputLinkLength - follower->mVehLinkDistance;
        return {.vehicle = follower, .gap = gap, .onOtherLink = true};
    }

private:
    bool HasReachedTargetLane() const {
        if (!link.HasLane(target)) return false;
        const TLane& lane = link.Lane(target);
        return lane.mTaper == 0 ||
               (lane.mTaper > 0 && front >= link.mInputLinkLength - lane.mLaneStorageLength -
                                                lane.mTaper + v.mVehLength);
    }

    TVehicle* InFront(int lane) const {
        return v.GetVehInFront({.LookLink = &link,
                                .SourceVehLaneId = source,
                                .TargetLaneId = lane,
                                .SourceLinkDist = front});
    }

    LaneGaps::Side LeaderOnLink(TVehicle& leader) const {
        const double gap = leader.Rear() - front, speed = v.mNew.mVehSpeed;
        NeighbourYield yield(
            v, std::min(speed + v.types.GetMaxSpeedAccel(v.mVehicleType, v.mVehSpeed),
                        v.MaxSpeedToTarget(Speed{speed}, Distance{motion.STANDSTILL_GAP + gap})));
        const TVehicle* yieldsTo = yield.YieldToLaneVehicles(target, {}, false);
        const bool brakes = yield.limit < speed;
        bool acceptable =
            yield.slowed ? brakes && leader.mVehSpeed > 0 : gap >= motion.STANDSTILL_GAP;
        if (!yield.slowed && yieldsTo && yieldsTo != &leader)
            acceptable &= brakes && leader.mVehSpeed >= 0;
        return {.vehicle = &leader, .gap = gap, .acceptable = acceptable};
    }

    LaneGaps::Side LeaderBeyondNode(TVehicle& leader, const RoutePosition& next, int lane) const {
        const double there = leader.mVehLinkDistance,
                     acrossNode = std::max(leader.mDistToZero, 0.0);
        const bool inNode = there < 0;
        const double reach = front + v.mVehSpeed + v.mNew.mVehSpeed / 20;
        const bool acceptable =
            toIsland ? next.curve->mSourceLaneEntryToDestLaneEntry + leader.Rear() -
                               motion.STANDSTILL_GAP >=
                           front
                     : reach <= leader.Rear() + leader.mDistToZero +
                                    link.DistanceToPathCurveEntry(OwnLane(source), false, 0);
        const double toNode = toIsland ? link.DistanceToPathCurveEntry(OwnLane(target), true, front)
                                       : link.mInputLinkLength - front;
        double gap = toNode + acrossNode + leader.Rear();
        if (!acceptable)
            gap = acrossNode + (inNode ? there + leader.mVehLength : leader.Rear()) +
                  next.link->DistanceToPathCurveEntry(lane, false, front);
        else if (inNode && acrossNode == 0)
            gap = toNode + std::abs(there + leader.mVehLength);
        else if (inNode && toIsland)
            gap = toNode - there;
        return {.vehicle = &leader, .gap = gap, .acceptable = acceptable, .onOtherLink = true};
    }

    TVehicle* FollowerBeforeNode() const {
        const TLink* before = v.mPrevLink;
        if (!before) return nullptr;
        int lane = target;
        if (link.mLinkLanesNumberAtExit < before->mLinkLanesNumberAtExit)
            lane = std::clamp(target + (v.mNewVehFlags.Has(VF_MERGE_LEFT) ? 1 : -1), 0,
                              before->mLinkLanesNumberAtExit - 1);
        TVehicle* follower = before->LastSortedVeh();
        while (follower && follower->mLaneId != lane) follower = follower->mPrevVeh;
        return follower;
    }

    // an island asks for the next link's
    int OwnLane(int lane) const { return std::clamp(lane, 0, link.mLinkLanesNumberAtExit - 1); }

    const TVehicle& v;
    const MotionConstants& motion;
    const TLink& link;
    const int source, target;
    const double front;
    const bool toIsland;
};

LaneGaps CheckLaneGaps(const TVehicle& vehicle, int sourceLane, int targetLane, bool onIsland) {
    const LaneGapSearch search(vehicle, sourceLane, targetLane);
    return {search.Leader(), search.Follower(onIsland)};
}

// ---- entering a lane ----

namespace {

bool TakesLane(const TVehicle& vehicle, int lane) {
    // in this very tick
    const bool beginsToTheLeft = vehicle.mLaneChangeTime10 < 0 && vehicle.mVehLaneOffset == 0;
    return std::abs(vehicle.Lateral() - lane) < 1 ||
           (beginsToTheLeft ? vehicle.mLaneId - 1 : vehicle.HeadedLane()) == lane;
}

// With the vehicle in that lane, it or one behind it would run into the one ahead, should both
// brake their hardest.
bool SomebodyCouldNotStop(const TVehicle& v, int lane, const MotionConstants& motion) {
    const TLink& link = v.Link();
    const auto stoppingWay = [&](double speed) { return speed * speed / (20 * motion.MAX_DECEL); };
    const auto runsInto = [&](const TVehicle& behind, const TVehicle& ahead, double gap) {
        // seconds; who changes lanes looks into the new one a little late
        const double unaware = &behind == &v ? 0.5 : 0.1;
        return gap < std::max<double>(stoppingWay(behind.mVehSpeed) + unaware * behind.mVehSpeed -
                                          stoppingWay(ahead.mVehSpeed),
                                      motion.STANDSTILL_GAP);
    };
    const auto meets = [&](const TVehicle& other) {
        return other.mVehLinkDistance >= v.mVehLinkDistance
                   ? runsInto(v, other, other.Rear() - v.mVehLinkDistance)
                   : runsInto(other, v, v.Rear() - other.mVehLinkDistance);
    };
    for (const TVehicle* entering :
         {link.mWaitingMidVehicles.FirstSortedVeh(), link.mWaitingTopVehicles.FirstSortedVeh()})
        if (entering && entering != &v && entering->mNew.mLaneId == lane && meets(*entering))
            return true;
    for (const TVehicle* other = link.FirstSortedVeh(); other; other = other->mNextVeh) {
        if (other == &v || !TakesLane(*other, lane)) continue;
        if (meets(*other)) return true;
        // it hides the others
        if (other->mVehLinkDistance > v.mVehLinkDistance && other->mLaneChangeTime10 == 0) break;
    }
    // Who has left the lane for the node is on the next link's list, while the rest of a truck
    // still stands here.
    for (auto leaving = link.GetDownLaneList(lane, -kFarthest);
         leaving.id != -1 && leaving.position < v.mVehLinkDistance;
         leaving = link.GetDownLaneList(lane, leaving.position))
        if (!leaving.onIsland) return true;
    const TLink* reverse = link.GetReverseLink();
    if (!reverse || v.Rear() > stoppingWay(2 * link.GetLinkSpeed())) return false;
    for (const TLink* feeder : reverse->node.Links())
        for (const TVehInfo& entry : feeder->mApprovedVehList) {
            const TVehicle& other = *link.sim.gSimTerrain.GetNetworkVehicle(entry.vehID);
            if (other.mRoute.mLinks[entry.mVehRouteStep + 1] != &link) continue;
            const RoutePosition at = other.GetRouteLinkPosition(entry.mVehRouteStep + 1);
            if (at.link && at.lane == lane && runsInto(other, v, v.Rear() - at.dist)) return true;
        }
    return false;
}

bool SomebodyWouldBrake(const TVehicle& v, const LaneGaps& gaps, int lane, double decel) {
    const auto brakes = [decel](const TVehicle& who, double newSpeed) {
        return newSpeed < who.mVehSpeed - decel;
    };
    const TVehicle *leader = gaps.leader.vehicle, *follower = gaps.follower.vehicle;
    if (leader && brakes(v, v.FollowSpeed(*leader, v.mVehLinkDistance + gaps.leader.gap)))
        return true;

    for (const int side : {-1, 1}) { // those who must come into the same lane
        const sVehFlags mask{side < 0 ? VF_MERGE_RIGHT : VF_MERGE_LEFT, VF_LC_MAND, VF_LC_ANTIC};
        if (!v.Link().HasLane(lane + side)) continue;
        NeighbourYield yield(v, v.mVehSpeed);
        if (gaps.leader.onOtherLink)
            yield.YieldToLaneVehiclesOnLink(*v.mRoute.mLinks[2], lane + side, mask,
                                            leader->mVehLength + gaps.leader.gap);
        else
            yield.YieldToLaneVehicles(lane + side, mask, false);
        if (brakes(v, yield.limit)) return true;
    }
    if (follower &&
        brakes(*follower, follower->FollowSpeed(v, follower->mVehLinkDistance + gaps.follower.gap)))
        return true;

    const TLink* reverse = v.Link().GetReverseLink();
    if (!reverse) return false;
    for (const TLink* feeder : reverse->node.Links())
        for (const TVehicle* other = feeder->LastSortedVeh(); other; other = other->mPrevVeh) {
            if (!other->RouteStepIsApproved(1) || other->mRoute.mLinks[2] != &v.Link()) continue;
            const RoutePosition at = other->GetRouteLinkPosition(2);
            if (at.link && at.lane == lane &&
                brakes(*other, other->MaxSpeedToTarget(Speed{v.mVehSpeed},
                                                       Distance{v.mVehLinkDistance - at.dist})))
                return true;
        }
    return false;
}

} // namespace

bool TVehicle::CanEnterLink(int lane, double max_deceleration, Entering entering) {
    const LaneGaps gaps = CheckLaneGaps(*this, mLaneId, lane, entering == Entering::OnIsland);
    if (!gaps.Possible()) return false;
    if (gaps.leader.vehicle && entering != Entering::AddingTraffic &&
        mNew.mVehSpeed - MaxSpeedToTarget(Speed{mNew.mVehSpeed}, Distance{gaps.leader.gap}) >
            motion.NORMAL_DECEL)
        return false;
    // The law of following never asks for more than the hardest braking, so it can't tell when even
    // that is too little.
    if (max_deceleration < motion.MAX_DECEL
            ? SomebodyWouldBrake(*this, gaps, lane, max_deceleration)
            : SomebodyCouldNotStop(*this, lane, motion))
        return false;
    if (mOLC_Requested) mOptionalLaneChangeTimer = NewOptionalLaneChangeTimer();
    return true;
}

} // namespace quillon

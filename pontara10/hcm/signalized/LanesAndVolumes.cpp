#include "LanesAndVolumes.h"
#include "AdjustLanes.h"
#include "HcmRounding.h"
#include "PonNodeSUnit.h"
#include "SignalQuestions.h"
#include "WorkZone.h"

namespace {

constexpr SignalWording kNotApproved{
    "HCM 2010 Computation does not support turning movement with Shared and Exclusive lanes. ",
    "HCM 6th Edition methodology does not support turning movements with shared & exclusive "
    "lanes. "};
constexpr SignalWording kUnknownGeometry{
    "HCM 2010 does not recognise the approach geometry.",
    "HCM 6th Edition does not recognize the approach geometry.",
    "HCM 6th Edition does not recognise the approach geometry."};

int Lanes(const TCLaneGroup* group) {
    return group ? group->mLaneGroupLanesNumber : 0;
}

bool Shares(const TCLaneGroup* group) {
    return group && group->mIsSharedBySettings;
}

// Only the 6th edition knows road works.
template <class E> int LanesInUse(const TCLaneGroup* group) {
    if constexpr (E::is6th) return group ? OpenLanes(*group) : 0;
    return Lanes(group);
}

// One lane that is left of several carries all that it can.
template <class E> double LaneUse(const TCLaneGroup& group) {
    const bool lastOfSeveral = LanesInUse<E>(&group) == 1 && Lanes(&group) > 1;
    return lastOfSeveral ? 1 : std::clamp(group.GetLaneUtilFactor(), 0.0, 1.0);
}

} // namespace

template <class E>
bool HasSharedAndExclusiveLanes(const TCLaneGroup* left, const TCLaneGroup* thru,
                                const TCLaneGroup* right) {
    const int lefts = LanesInUse<E>(left), rights = LanesInUse<E>(right);
    if (thru) return (Shares(left) && lefts > 0) || (Shares(right) && rights > 0);
    return Shares(right) && lefts >= (rights > 0 ? 1 : 2);
}
template bool HasSharedAndExclusiveLanes<Hcm6th>(const TCLaneGroup*, const TCLaneGroup*,
                                                 const TCLaneGroup*);

template <class E> float LanesAndVolumes<E>::GetCurrentVolume(const TCLaneGroup* group) {
    if (!group) return 0;
    if constexpr (!E::is6th) { // the 6th edition takes turns round an island out later, and counts
                               // their delay
        if (group->IsUnsigVolumeApplicable()) return 0;
        if (group->mLaneGroupDirection < LN_RIGHT_TURN) return group->mPHFAdjustedVol;
    }
    const double onRed = OverridableValue(group->*E::fields.rtorVolume);
    const int peak = group->GetPeakHourFactor();
    const double onRedInPeak = peak > 0 ? onRed * group->growthFactor / peak : onRed;
    return static_cast<float>(std::max(group->mPHFAdjustedVol - onRedInPeak, 0.0));
}

template <class E>
std::string LanesAndVolumes<E>::GetLanesAndVolumes(const SignalReading<E>& reading) {
    const ApproachSlots& slots = reading.slots;
    for (const int k : kLocalApproaches) {
        if (!slots.ColumnApproaches[k]) continue;
        const TCLaneGroup *left = slots.ColumnLeftLaneGroups[k],
                          *thru = slots.ColumnThruLaneGroups[k],
                          *right = slots.ColumnRightLaneGroups[k];
        const bool sharedAndExclusive = HasSharedAndExclusiveLanes<E>(left, thru, right);
        if (sharedAndExclusive && !slots.JoinsTurns(k) && !MayRedistribute(reading))
            return kNotApproved.For(reading.caller.method);
        const bool leftsUseRightLane = Shares(left) && LanesInUse<E>(left) == 0;
        const bool turnsShareLane = left && !thru && right && (Shares(right) || leftsUseRightLane);
        if (!sharedAndExclusive && !turnsShareLane)
            ReadApproachLanesAndVolumes(reading, k);
        else if (!AdjustApproachLanesAndVolumes(reading, k))
            return kUnknownGeometry.For(reading.caller.method);
    }
    return {};
}

template <class E> bool LanesAndVolumes<E>::MayRedistribute(const SignalReading<E>& reading) {
    uint8_t& approved = reading.node.*E::fields.approved.volumeAdjustments;
    if (!approved && reading.caller.MayAsk())
        approved = reading.caller.IsModel() || UserAgrees(kRedistributeQuestion);
    return approved || reading.caller.IsModel();
}

template <class E>
void LanesAndVolumes<E>::ReadApproachLanesAndVolumes(const SignalReading<E>& reading, int k) {
    for (const int movement : {LeftMovement(k), ThruMovement(k), RightMovement(k)}) {
        const TCLaneGroup* group = reading.slots.LaneGroupOf(movement);
        if (!group) continue;
        reading.parameters.IntVolumeN[1][movement] =
            static_cast<float>(roundHalfUp(GetCurrentVolume(group)));
        reading.parameters.IntLanesN[1][movement] = LanesInUse<E>(group);
        reading.parameters.IntLaneUseFactorN[1][movement] = static_cast<float>(LaneUse<E>(*group));
    }

    // The engine passes over an approach that only turns one way, unless an empty lane for the
    // other turn stands beside it.
    const TCLaneGroup *left = reading.slots.ColumnLeftLaneGroups[k],
                      *right = reading.slots.ColumnRightLaneGroups[k];
    if (!reading.slots.ColumnThruLaneGroups[k] && !left != !right)
        reading.parameters.IntLanesN[1][left ? RightMovement(k) : LeftMovement(k)] = 1;
}

// Of two turns to one side, only the inner one may spread over the lanes that it shares: nobody
// leaves the lanes of the outer one, and the fullest lane limits both.
template <class E>
double LanesAndVolumes<E>::UseOfJoinedLanes(const TCLaneGroup& outer, int volume, int lanes) {
    const int outerLanes = LanesInUse<E>(&outer), innerLanes = lanes - outerLanes;
    if (outerLanes == 0 || volume == 0) return 1;
    const double ofOuter = GetCurrentVolume(&outer);
    const double inOuterLane = ofOuter / outerLanes / LaneUse<E>(outer),
                 inInnerLane = innerLanes > 0 ? (volume - ofOuter) / innerLanes : 0;
    return std::min(1.0 * volume / lanes / std::max(inOuterLane, inInnerLane), 1.0);
}

template <class E>
bool LanesAndVolumes<E>::AdjustApproachLanesAndVolumes(const SignalReading<E>& reading, int k) {
    ApproachSlots& slots = reading.slots;
    const TCLaneGroup *left = slots.ColumnLeftLaneGroups[k], *thru = slots.ColumnThruLaneGroups[k],
                      *right = slots.ColumnRightLaneGroups[k];
    ByTurn<int> lanes{LanesInUse<E>(left), LanesInUse<E>(thru), LanesInUse<E>(right)};
    if (!thru && lanes.left == 0 && lanes.right > 0) { // the lane of both may belong to either
        ++lanes.left;
        --lanes.right;
    }
    const std::optional<SharedLaneCase> geometry = SelectAdjustmentCase(slots, k, lanes);
    const auto isClosed = [](const TCLaneGroup* group) {
        return Lanes(group) > 0 && LanesInUse<E>(group) == 0 && !Shares(group);
    };
    if (!geometry || isClosed(left) || isClosed(thru) || isClosed(right)) return false;

    const auto thruSharesWith = [&](auto neighbour) {
        return thru && IsCurrentMovementSharedWithNeighbor(
                           thru, neighbour(thru->LaneGroupApproach(), thru->mLaneGroupDirection));
    };
    // Who turns right round an island passes the signal, and needs no lane.
    const bool rightPassesSignal = right && right->IsUnsigVolumeApplicable();
    const SharedApproach shared{.volumes = {GetCurrentVolume(left), GetCurrentVolume(thru),
                                            rightPassesSignal ? 0 : GetCurrentVolume(right)},
                                .lanes = lanes,
                                .thruSharesLeft = thruSharesWith(GetLeftNeighbor),
                                .thruSharesRight = thruSharesWith(GetRightNeighbor)};
    const AdjustedApproach adjusted = AdjustLanesAndVolume(*geometry, shared).execute();
    if (geometry == SharedLaneCase::Case10) slots.SplitSharedLeftRightLane(k);

    const auto write = [&](int movement, int ByTurn<int>::*turn) {
        if (!slots.LaneGroupOf(movement)) return;
        reading.parameters.IntVolumeN[1][movement] = static_cast<float>(adjusted.volumes.*turn);
        reading.parameters.IntLanesN[1][movement] = adjusted.lanes.*turn;
        reading.parameters.IntLaneUseFactorN[1][movement] = 1;
    };
    write(LeftMovement(k), &ByTurn<int>::left);
    write(ThruMovement(k), &ByTurn<int>::thru);
    write(RightMovement(k), &ByTurn<int>::right);
    if (rightPassesSignal)
        reading.parameters.IntVolumeN[1][RightMovement(k)] =
            static_cast<float>(roundHalfUp(GetCurrentVolume(right)));
    const auto& [lefts, throughs, rights] = adjusted.volumes;
    const int taker = lefts - shared.volumes.left > rights - shared.volumes.right
                          ? LeftMovement(k)
                          : RightMovement(k);
    if (lefts == 0 && shared.volumes.left > 0) slots.CountedWith[LeftMovement(k)] = taker;
    if (throughs == 0 && shared.volumes.thru > 0) slots.CountedWith[ThruMovement(k)] = taker;
    if (rights == 0 && shared.volumes.right > 0) slots.CountedWith[RightMovement(k)] = taker;
    if (const TCLaneGroup* outer = slots.JoinedTurn(k))
        if (const int turn = MovementJoinedBy(outer->mLaneGroupDirection, k);
            turn != ThruMovement(k))
            reading.parameters.IntLaneUseFactorN[1][turn] = static_cast<float>(
                UseOfJoinedLanes(*outer, Round(reading.parameters.IntVolumeN[1][turn]),
                                 reading.parameters.IntLanesN[1][turn]));
    return true;
}

template class LanesAndVolumes<Hcm2010>;
template class LanesAndVolumes<Hcm6th>;

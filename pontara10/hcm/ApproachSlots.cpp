#include "ApproachSlots.h"
#include "AdjustLanes.h"
#include "PonApproachIds.h"
#include "PonTIAVolumes.h"
#include "TurnTypes.h"
#include "WorkZone.h"
#include <algorithm>

namespace {

constexpr SignalWording kNonNema{"HCM 2010 Research does not support Non-NEMA phasing.",
                                 "HCM 6th Edition methodology does not support Non-NEMA phasing."};
constexpr SignalWording kTooManyMovements{
    "HCM 2010 Research does not support the number of movements on current approach.",
    "HCM 6th Edition methodology does not support the number of movements on approach.",
    "HCM 6th Edition methodology does not support the number of movements on current approach."};

constexpr DirectionEnum kDirections[] = {LN_LEFT_TURN_2, LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN,
                                         LN_RIGHT_TURN_2};

TCLaneGroup* ActiveLaneGroup(const TCApproach& approach, int direction) {
    TCLaneGroup* group = approach.GetLaneGroup(direction);
    return group && (CarriesTraffic(*group) || group->mLaneGroupLanesNumber > 0 ||
                     group->mIsSharedBySettings)
               ? group
               : nullptr;
}

bool DoesApproachServePhase(const TCApproach& approach, int phase) {
    const auto any = [&](auto test) {
        return std::ranges::any_of(kDirections, [&](int direction) {
            const TCLaneGroup* group = approach.GetLaneGroup(direction);
            return group && test(*group);
        });
    };
    const auto isProtected = [](const TCLaneGroup& group) {
        return !group.PhaseBlockIsEmpty(SIM_PROTECTED) && !IsOverlapTurn(group);
    };
    if (any(isProtected))
        return any([&](const TCLaneGroup& group) {
            return isProtected(group) && group.HasPhase(phase, SIM_PROTECTED);
        });
    // Where nobody goes straight on, all turns may be permitted only.
    return any([&](const TCLaneGroup& group) {
        return group.HasPhase(phase, SIM_PERMITTED) &&
               ActiveLaneGroup(approach, group.mLaneGroupDirection);
    });
}

std::vector<TCApproach*> ApproachesServingPhase(const TCSignal& node, int phase) {
    std::vector<TCApproach*> serving;
    for (const auto& approach : node.mApproachs)
        if (approach && DoesApproachServePhase(*approach, phase)) serving.push_back(approach.get());
    return serving;
}

int NextLanedApproach(const TCApproach& from, ApproachSlots::Turning turning) {
    const int step = turning == ApproachSlots::Turning::Clockwise ? 1 : -1;
    for (int steps = 1; steps <= 8; ++steps) {
        const TCApproach* next =
            from.Node().GetApproach(RotateApproach(from.mApproachId, step * steps));
        if (next && TurningLanes(*next) > 0) return next->mApproachId;
    }
    return 0;
}

double VolumePerLane(const TCLaneGroup& turn) {
    return 1.0 * turn.mLGTotalVolume / std::max<int>(turn.mLaneGroupLanesNumber, 1);
}

// Adds the outer of two turns to one side to a copy of the inner one.
void AddOuterTurn(TCLaneGroup& both, const TCLaneGroup& outer) {
    using Block = LaneGroupBlock;
    const double fullestLane = std::max(VolumePerLane(both) / both.GetLaneUtilFactor(),
                                        VolumePerLane(outer) / outer.GetLaneUtilFactor());
    const double outerShare =
        outer.mPHFAdjustedVol / std::max(1.0 * both.mPHFAdjustedVol + outer.mPHFAdjustedVol, 1.0);
    const auto join = [&](auto add, auto... fields) { (add(both.*fields, outer.*fields), ...); };
    const auto sum = [](auto& to, auto from) { to += from; };
    const auto larger = [](auto& to, auto from) { to = std::max(to, from); };
    const auto mean = [=]<typename Number>(Number& to, Number from) {
        to = static_cast<Number>(Round(std::lerp(to, from, outerShare)));
    };

    both.mHCM6thNumberOfLanesOpenDuringWorkZone =
        MakeOverridden(LanesOpenDuringWorkZone(both) + LanesOpenDuringWorkZone(outer));
    join(mean, &Block::mHeavyVehicles, &Block::mIdealFlow, &Block::mLaneWidth,
         &Block::mLaneGroupConflictPeds, &Block::mLGConflictingBicycles);
    if (outer.mLaneGroupLanesNumber > 0)
        join(mean, &Block::mStartUpLostTimeDiff, &Block::mLostTimeAdjust);
    join(sum, &Block::mLaneGroupLanesNumber, &Block::mPHFAdjustedVol, &Block::mLGTotalVolume,
         &Block::mInitialQueue);
    // What stands beside one of them or lies in its lanes is met by both.
    join(larger, &Block::mIsParking, &Block::mParkingNumber, &Block::mBusStops,
         &Block::mDetectsNumber, &Block::mLeadingDetectorPositionPlusSize,
         &Block::mHCM6thUnsigDelayChooseToInclude, &Block::mHCM6thIntUnsigDelayN);

    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
        both.mAssignedSharedVolumes[movement] += outer.mAssignedSharedVolumes[movement];
    both.mHeavyVehFactor = both.CalcHeavyVehFactor();
    // Nobody changes between their lanes, so the fullest one limits both.
    if (fullestLane > 0)
        both.mLaneUtilFactorOv =
            OverridableRaw(std::max(Round(100 * VolumePerLane(both) / fullestLane), 1));

    // Who turns right on red is entered at the rightmost turn, and grows with it.
    both.growthFactor = outer.growthFactor;
    both.mPeakHourFactor = outer.mPeakHourFactor;
    for (const HcmEdition* edition : {&kHcm2010, &kHcm6th}) {
        both.*edition->rtorVolume = outer.*edition->rtorVolume;
        if (!(outer.*edition->didUserChangeValue)) continue;
        both.*edition->didUserChangeValue = true;
        both.*edition->blockageTimeOrPlatoonRatio = outer.*edition->blockageTimeOrPlatoonRatio;
    }
}

} // namespace

// ---- filling ----

ApproachSlots::ApproachSlots(const TCSignal& node, const SlotIds& ids) {
    for (const int k : kLocalApproaches) {
        const auto& [approach, left, thru, right, second] = ids[k];
        ColumnApproaches[k] = node.GetApproach(approach);
        ColumnLeftLaneGroups[k] = node.GetLG(approach, left);
        ColumnThruLaneGroups[k] = node.GetLG(approach, thru);
        ColumnRightLaneGroups[k] = node.GetLG(approach, right);
        joined[k] = node.GetLG(approach, second);
    }
}

SlotIds ApproachSlots::Ids() const {
    const auto direction = [](const TCLaneGroup* group) {
        return group ? group->mLaneGroupDirection : LN_NONE;
    };
    SlotIds ids{};
    for (const int k : kLocalApproaches)
        if (ColumnApproaches[k])
            ids[k] = {ColumnApproaches[k]->mApproachId, direction(ColumnLeftLaneGroups[k]),
                      laneIsSplit[k] ? LN_NONE : direction(ColumnThruLaneGroups[k]),
                      direction(ColumnRightLaneGroups[k]), direction(joined[k])};
    return ids;
}

std::string
ApproachSlots::IdentifyApproachesAndLaneGroupsAtCurrentIntersection(const TCSignal& node,
                                                                    SignalMethod method) {
    *this = {};
    for (const int k : kLocalApproaches) {
        std::vector<TCApproach*> serving = ApproachesServingPhase(node, ThruMovement(k));
        if (serving.empty()) serving = ApproachesServingPhase(node, LeftMovement(k));
        if (serving.size() > 1) return kNonNema.For(method);
        if (!serving.empty()) ColumnApproaches[k] = serving.front();
    }
    const auto hasLanes = [](const auto& approach) {
        return approach && approach->ApproachLanesNumber() > 0;
    };
    if (CountLocalApproaches() != std::ranges::count_if(node.mApproachs, hasLanes))
        return kNonNema.For(method);

    std::string message;
    for (const int k : kLocalApproaches)
        if (ColumnApproaches[k] && !PlaceLaneGroups(k)) message = kTooManyMovements.For(method);
    return message;
}

// The second of two left or two right turns stands in for a through movement; where there is one,
// both are analysed as one turn.
bool ApproachSlots::PlaceLaneGroups(int k) {
    const TCApproach& approach = *ColumnApproaches[k];
    TCLaneGroup *&left = ColumnLeftLaneGroups[k], *&thru = ColumnThruLaneGroups[k],
                *&right = ColumnRightLaneGroups[k];
    const auto active = [&](int direction) { return ActiveLaneGroup(approach, direction); };
    const auto count = std::ranges::count_if(kDirections, active);
    const bool joinsLefts = active(LN_LEFT_TURN_2) && active(LN_LEFT_TURN),
               joinsRights = active(LN_RIGHT_TURN) && active(LN_RIGHT_TURN_2);
    if (count == 3 && active(LN_THRU) && (joinsLefts || joinsRights)) {
        TCLaneGroup &inner = *active(joinsLefts ? LN_LEFT_TURN : LN_RIGHT_TURN),
                    &outer = *active(joinsLefts ? LN_LEFT_TURN_2 : LN_RIGHT_TURN_2),
                    *&turn = joinsLefts ? left : right;
        thru = active(LN_THRU);
        if (inner.mLaneGroupLanesNumber == 0 && outer.mLaneGroupLanesNumber > 0) {
            joined[k] = &inner; // it travels in the through lanes
            turn = &outer;
            thru = CopyLaneGroupFields(*thru);
            thru->mPHFAdjustedVol = static_cast<int16_t>(
                thru->mPHFAdjustedVol +
                Round(inner.mPHFAdjustedVol *
                      (joinsLefts ? equivalentLeftInThruLane : equivalentRightInThruLane)));
        } else {
            joined[k] = &outer;
            turn = JoinTurns(inner, outer);
        }
    } else if (count == 3) {
        TCLaneGroup** const columns[] = {&left, &thru, &right};
        auto column = std::begin(columns);
        for (const int direction : kDirections)
            if (TCLaneGroup* group = active(direction)) **column++ = group;
    } else if (count < 3) {
        left = active(LN_LEFT_TURN_2);
        thru = active(LN_THRU);
        right = active(LN_RIGHT_TURN_2);
        if (TCLaneGroup* group = active(LN_LEFT_TURN)) (left ? thru : left) = group;
        if (TCLaneGroup* group = active(LN_RIGHT_TURN)) (right ? thru : right) = group;
    }
    return count <= 3;
}

TCLaneGroup* ApproachSlots::CopyLaneGroupFields(const TCLaneGroup& source) {
    TCLaneGroup& copy = *standIns.emplace_back(std::make_unique<TCLaneGroup>());
    copy.MoveTo(source.LaneGroupApproach());
    copy.Assign(source.LaneGroupApproach(), source);
    return &copy;
}

TCLaneGroup* ApproachSlots::JoinTurns(const TCLaneGroup& besideThru, const TCLaneGroup& outer) {
    TCLaneGroup& both = *CopyLaneGroupFields(besideThru);
    AddOuterTurn(both, outer);
    return &both;
}

void ApproachSlots::SplitSharedLeftRightLane(int k) {
    const TCLaneGroup& owner = ColumnLeftLaneGroups[k]->mLaneGroupLanesNumber > 0
                                   ? *ColumnLeftLaneGroups[k]
                                   : *ColumnRightLaneGroups[k];
    TCLaneGroup& thru = *(ColumnThruLaneGroups[k] = CopyLaneGroupFields(owner));
    TCLaneGroup& left = *(ColumnLeftLaneGroups[k] = CopyLaneGroupFields(*ColumnLeftLaneGroups[k]));
    thru.mLaneGroupDirection = LN_THRU;
    thru.mLaneGroupLanesNumber = 1;
    thru.mPHFAdjustedVol = 1;
    thru.mInitialQueue = 0;
    left.mLaneGroupLanesNumber = 0;
    left.mIsSharedBySettings = true;
    // What parks and stops beside their lane is told once.
    left.mIsParking = false;
    left.mParkingNumber = left.mBusStops = 0;
    laneIsSplit[k] = true;
}

// ---- approaches ----

int ApproachSlots::GetApproachIndex(int k) const {
    const TCApproach* approach = ColumnApproaches[(k + 3) % 4 + 1];
    return approach ? approach->mApproachId : -1;
}

int ApproachSlots::CountLocalApproaches() const {
    return static_cast<int>(std::ranges::count_if(ColumnApproaches, std::identity()));
}

bool ApproachSlots::IsStem(int k) const {
    return IsCurrentApproachTerminating(k) &&
           (IsCurrentNodeThreeLegged() || !ColumnThruLaneGroups[k] || laneIsSplit[k]);
}

bool ApproachSlots::FollowsInOrder(int k, Turning turning) const {
    for (int next = k + 1; next <= k + 3; ++next)
        if (const int id = GetApproachIndex(next); id != -1)
            return id == NextLanedApproach(*ColumnApproaches[k], turning);
    return true;
}

bool ApproachSlots::AreCurrentNodeApproachesCounterClockwise() const {
    return std::ranges::any_of(kLocalApproaches, [this](int k) {
        return ColumnApproaches[k] && FollowsInOrder(k, Turning::CounterClockwise);
    });
}

// ---- movements ----

TCLaneGroup* ApproachSlots::LaneGroupOf(int movement) const {
    const int k = LookupLocalApproachIndex(movement);
    if (k < 0) return nullptr;
    if (IsRightMovement(movement)) return ColumnRightLaneGroups[k];
    if (IsLeftMovement(movement)) return ColumnLeftLaneGroups[k];
    return ColumnThruLaneGroups[k];
}

int ApproachSlots::GetCurrentLocalIndex(const TCLaneGroup* group) const {
    for (const int k : kLocalApproaches)
        for (const int movement : {LeftMovement(k), ThruMovement(k), RightMovement(k)})
            if (AreLaneGroupsEqual(group, LaneGroupOf(movement))) return movement;
    for (const int k : kLocalApproaches)
        if (AreLaneGroupsEqual(group, joined[k]))
            return MovementJoinedBy(group->mLaneGroupDirection, k);
    return -1;
}

// ---- phases ----

ApproachSlots::Phases ApproachSlots::AssignPhases(int k) const {
    const TCLaneGroup *left = ColumnLeftLaneGroups[k], *thru = ColumnThruLaneGroups[k];
    Phases phases;
    if (left) phases.LeftPerm = left->PermPhases()[0];
    if (left) phases.LeftProt = left->ProtPhases()[0];
    if (thru) phases.ThruProt = thru->ProtPhases()[0];

    // Where nobody goes straight on, turns alone run in that phase.
    const int own = ThruMovement(k);
    for (const TCLaneGroup* turn : {left, thru})
        if (phases.ThruProt == 0 && turn &&
            (turn->HasPhase(own, SIM_PROTECTED) || turn->HasPhase(own, SIM_PERMITTED)))
            phases.ThruProt = own;
    return phases;
}

bool ApproachSlots::IsApproachSplitPhased(int k) const {
    const Phases phases = AssignPhases(k);
    return phases.LeftProt == phases.ThruProt && phases.ThruProt != 0 && phases.LeftPerm == 0;
}

bool ApproachSlots::IsLocalApproachSplit(int k) const {
    if (!ColumnApproaches[k]) return false;
    if (IsCurrentApproachTerminating(k)) return true;
    const TCTimePlan& plan = *ColumnApproaches[k]->Node().Plan();
    const int own = ThruMovement(k),
              opposite = ThruMovement(GetCorrespondingOppositeLocalApproachIndex(k));
    return plan.GetCPhaseObject(own) && plan.GetCPhaseObject(opposite) &&
           plan.mTimePlanRings[own] == plan.mTimePlanRings[opposite];
}

// ---- lane groups ----

bool AreLaneGroupsEqual(const TCLaneGroup* a, const TCLaneGroup* b) {
    const auto identity = [](const TCLaneGroup& group) {
        return std::array<int, 7>{group.mLaneGroupNodeId,       group.mLaneGroupApproachId,
                                  group.mLaneGroupDirection,    group.mDestinationNodeId,
                                  group.mDestinationApproachId, group.mLaneGroupVolume,
                                  group.mLaneGroupLanesNumber};
    };
    return a && b && identity(*a) == identity(*b);
}

int TurnTypeOf(const TCLaneGroup& group) {
    return static_cast<const TCSignal&>(group.GetNode())
        .GetLaneGroupTurnType(group.mLaneGroupApproachId, group.mLaneGroupDirection);
}

bool IsOverlapTurn(const TCLaneGroup& group) {
    const int type = TurnTypeOf(group);
    return type == R_PERM_OVER_TURN_TYPE || type == R_PROT_OVER_TURN_TYPE ||
           type == R_OVER_TURN_TYPE;
}

int TurningLanes(const TCApproach& approach) {
    int lanes = 0;
    for (const int direction : kDirections)
        if (const TCLaneGroup* group = approach.GetLaneGroup(direction))
            lanes += group->mLaneGroupLanesNumber;
    return lanes;
}

TCLaneGroup* GetLeftNeighbor(const TCApproach& approach, int direction) {
    for (int next = direction - 1; next >= LN_LEFT_TURN_2; --next)
        if (TCLaneGroup* group = approach.GetLaneGroup(next)) return group;
    return nullptr;
}

TCLaneGroup* GetRightNeighbor(const TCApproach& approach, int direction) {
    for (int next = direction + 1; next <= LN_RIGHT_TURN_2; ++next)
        if (TCLaneGroup* group = approach.GetLaneGroup(next)) return group;
    return nullptr;
}

bool IsCurrentMovementSharedWithNeighbor(const TCLaneGroup* current, const TCLaneGroup* neighbour) {
    return current && neighbour &&
           current->mAssignedSharedVolumes[neighbour->mLaneGroupDirection] > 0;
}

bool IsCurrentLaneGroupRightTurningWithRTI(const TCApproach* approach, int direction) {
    return approach && approach->HasRightChannel() && direction >= LN_RIGHT_TURN &&
           approach->GetLaneGroup(direction) && !GetRightNeighbor(*approach, direction);
}

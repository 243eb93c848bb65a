#include "PonApproachIds.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeUnit.h"
#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <ranges>
#include <set>
#include <tuple>

// Which slot each leg takes, and what follows from it for the movements and for the links' other
// ends.

namespace {

// of the leg in slots 1..9, degrees from north
constexpr int kBearings[] = {0, 225, 180, 135, 270, 0, 90, 315, 0, 45};

int AzimuthDifference(int slot, int angle) {
    const int turn = ModCycle(angle - kBearings[slot], 360);
    return std::min(turn, 360 - turn);
}

struct Leg {
    int formerSlot, forcedSlot, neighbour, angle;
    int lanes;      // that it brings to a new intersection, -1 for none
    int ahead;      // the former slot of the leg where its street went on, 0 for none
    int greenIsFor; // the neighbour to which its traffic drove without waiting, 0 for none
    bool isNew, hasTraffic;
    std::set<int> drivesTo; // the former slots of the legs to which it has lanes or traffic
    int slot = formerSlot, difference = 0;
    bool pinned = false;

    auto Place() const { return std::tuple(slot, angle, neighbour); }
};
using Legs = std::vector<Leg>; // of one node, in the order of their slots

bool IsFree(const Legs& legs, int slot) {
    return slot != kPedApproach &&
           std::ranges::none_of(legs, [&](const Leg& leg) { return leg.slot == slot; });
}

class SlotAssignment {
public:
    explicit SlotAssignment(const Legs& present) : legs(present) {
        for (Leg& leg : legs) {
            leg.slot = leg.difference = 0;
            leg.pinned = false;
        }
    }

    Legs Assign() {
        PlacePinned();
        // First the main directions, then the diagonals, each for the legs that run closely their
        // way; then whatever is left.
        // the last takes even a leg that runs the opposite way
        constexpr int kThresholds[] = {35, 40, 50, 70, 181};
        for (int pass = 0; pass < 5; ++pass)
            for (int slot = 1; slot <= 9; ++slot)
                if (IsFree(legs, slot) && (pass > 1 || IsEven(slot) == (pass == 0)))
                    PlaceNearest(slot, kThresholds[pass]);
        ExchangeBadPairs();
        std::ranges::sort(legs, {}, &Leg::slot);
        return legs;
    }

private:
    void PlacePinned() {
        for (Leg& leg : legs)
            if (IsApproachId(leg.forcedSlot) && IsFree(legs, leg.forcedSlot)) {
                leg.slot = leg.forcedSlot;
                leg.pinned = true;
            }
    }

    void PlaceNearest(int slot, int threshold) {
        Leg* nearest = nullptr;
        for (Leg& leg : legs) {
            const int difference = AzimuthDifference(slot, leg.angle);
            if (leg.slot != 0 || difference >= threshold) continue;
            nearest = &leg;
            threshold = difference;
        }
        if (!nearest) return;
        nearest->slot = slot;
        nearest->difference = threshold;
    }

    void ExchangeBadPairs() {
        constexpr int kBad = 30;
        for (std::size_t j = 0; j < legs.size(); ++j)
            for (std::size_t k = j + 1; k < legs.size(); ++k) {
                Leg &a = legs[j], &b = legs[k];
                const int present = std::max(a.difference, b.difference);
                if (a.slot == 0 || b.slot == 0 || a.pinned || b.pinned || present < kBad) continue;
                const int aThere = AzimuthDifference(b.slot, a.angle),
                          bThere = AzimuthDifference(a.slot, b.angle);
                if (std::max(aThere, bThere) >= present) continue;
                std::swap(a.slot, b.slot);
                a.difference = aThere;
                b.difference = bThere;
            }
    }

    Legs legs;
};

// Crowded legs that are assigned once more may change places, and come back to the first ones some
// rounds later. Of such a circle always the same arrangement is taken, so that a network keeps its
// legs however often it is opened.
Legs Settled(const Legs& present) {
    const auto same = [](const Legs& a, const Legs& b) {
        return std::ranges::equal(a, b, {}, &Leg::Place, &Leg::Place);
    };
    const auto before = [](const Legs& a, const Legs& b) {
        return std::ranges::lexicographical_compare(a, b, {}, &Leg::Place, &Leg::Place);
    };
    std::vector<Legs> rounds{present};
    while (true) {
        Legs next = SlotAssignment(rounds.back()).Assign();
        const auto circle =
            std::ranges::find_if(rounds, [&](const Legs& round) { return same(round, next); });
        if (circle != rounds.end()) return *std::min_element(circle, rounds.end(), before);
        rounds.push_back(std::move(next));
    }
}

int Bend(const Leg& from, const Leg& to) { // of who drives there, degrees
    return std::abs(ModCycle(to.angle - from.angle, 360) - 180);
}

// A bend has no movements that tell where its street goes on, and neither has a node that was put
// into a street. When that becomes an intersection, its halves are known by the lanes that they
// bring, and by their line if streets cross there.
void FindHalvesWithoutMovements(Legs& legs) {
    for (Leg& leg : legs) {
        if (legs.size() == 2) leg.ahead = OppositeApproach(leg.formerSlot);
        const auto bend = [&leg](const Leg& other) {
            return other.lanes == -1 ? 180 : Bend(leg, other);
        };
        const auto half = std::ranges::min_element(legs, {}, bend);
        if (leg.lanes != -1 && bend(*half) < 180) leg.ahead = half->formerSlot;
    }
}

constexpr int kStraight = 35; // degrees by which a street may bend and still go straight on

// Of four legs, the one between the other two.
const Leg& Across(const Legs& legs, const Leg& leg) {
    std::vector<const Leg*> others;
    for (const Leg& other : legs)
        if (&other != &leg) others.push_back(&other);
    std::ranges::sort(others, {},
                      [&leg](const Leg* other) { return ModCycle(other->angle - leg.angle, 360); });
    return *others.at(1);
}

// With its fourth leg, an intersection becomes a crossing of two streets, in whatever order they
// were drawn. One with traffic keeps its movements when a leg is only moved.
void FindHalvesOfNewCrossing(Legs& legs) {
    const bool isNew =
        std::ranges::any_of(legs, &Leg::isNew) || std::ranges::none_of(legs, &Leg::hasTraffic);
    const auto goesOn = [&](const Leg& leg) { return Bend(leg, Across(legs, leg)) < kStraight; };
    if (legs.size() != 4 || !isNew || !std::ranges::all_of(legs, goesOn)) return;
    for (Leg& leg : legs) leg.ahead = Across(legs, leg).formerSlot;
}

// The other half of a leg's street. It went straight on, and does so until it bends too much; else
// that is the leg most nearly in line, where a street was drawn or moved. The movements of a stored
// network stay what they are.
Leg* OtherHalf(Legs& legs, const Leg& leg, bool wasDrawn) {
    constexpr int kInLine = 16;
    const auto bend = [&leg](const Leg& other) { return Bend(leg, other); };
    const auto former = std::ranges::find(legs, leg.ahead, &Leg::formerSlot);
    if (former != legs.end() && bend(*former) < kStraight) return &*former;
    const auto nearest = std::ranges::min_element(legs, {}, bend);
    return wasDrawn && bend(*nearest) < kInLine ? &*nearest : nullptr;
}

// The halves of a street that is not quite straight, or runs between two directions, may have got
// some that don't face each other, so that to go straight on would be a turn. Then they take those
// two that suit both.
Legs WithStraightStreets(Legs legs, bool wasDrawn) {
    constexpr int kTooFar = 60;
    for (Leg& leg : legs) {
        Leg* half = OtherHalf(legs, leg, wasDrawn);
        if (!half || OtherHalf(legs, *half, wasDrawn) != &leg) continue;
        if (half->slot == OppositeApproach(leg.slot)) continue;
        const auto degreesTo = [&](int slot, const Leg& one) {
            const bool isTaken = std::ranges::any_of(legs, [&](const Leg& other) {
                return other.slot == slot && &other != &leg && &other != half;
            });
            const bool isPinned = one.slot == one.forcedSlot && one.slot != slot;
            return slot == kPedApproach || isTaken || isPinned ? kTooFar
                                                               : AzimuthDifference(slot, one.angle);
        };
        const auto degrees = [&](int slot) {
            return std::max(degreesTo(slot, leg), degreesTo(OppositeApproach(slot), *half));
        };
        const int best = *std::ranges::min_element(std::views::iota(1, 10), {}, degrees);
        if (degrees(best) >= kTooFar) continue;
        leg.slot = best;
        half->slot = OppositeApproach(best);
    }
    return legs;
}

// Where three legs lie on one side of a leg, there is no movement from it to the nearest of them.
bool HaveAllMovements(const Legs& legs) {
    const auto isLost = [&legs](const Leg& from, int side) {
        const auto slot = [&](int steps) { return RotateApproach(from.slot, side * steps); };
        const auto next = std::ranges::find(legs, slot(1), &Leg::slot);
        return next != legs.end() && !IsFree(legs, slot(2)) && !IsFree(legs, slot(3)) &&
               from.drivesTo.contains(next->formerSlot);
    };
    return std::ranges::none_of(legs,
                                [&](const Leg& leg) { return isLost(leg, 1) || isLost(leg, -1); });
}

// While coordinates are typed one by one, all legs may lie on one side for a moment. Where that
// would cost a movement that is in use, they take the nearest places that cost none.
Legs WithAllMovements(Legs assigned) {
    if (HaveAllMovements(assigned) || std::ranges::any_of(assigned, &Leg::isNew)) return assigned;
    std::ranges::sort(assigned, {}, &Leg::neighbour); // or legs in one line would change places
    Legs best = assigned, legs = assigned;
    int least = std::numeric_limits<int>::max();
    std::array slots{1, 2, 3, 4, 6, 7, 8, 9};
    do {
        bool isAllowed = true;
        int squares = 0; // by which legs keep their order
        for (std::size_t i = 0; i < legs.size(); ++i) {
            legs[i].slot = slots.at(i);
            isAllowed &= !legs[i].pinned || legs[i].slot == assigned[i].slot;
            const int difference = AzimuthDifference(legs[i].slot, legs[i].angle);
            squares += difference * difference;
        }
        if (!isAllowed || squares >= least || !HaveAllMovements(legs)) continue;
        least = squares;
        best = legs;
    } while (std::ranges::next_permutation(slots).found);
    return best;
}

// The movement that waits for nobody while its approach has green: straight on, or else to the
// left. A leg that bears slightly to the right takes that away from a left turn, as traffic comes
// towards it from there, unless the approach has no lane to it.
TCLaneGroup* GreenIsFor(const TCApproach& approach) {
    constexpr int kSlightlyRight = 5; // steps
    TCLaneGroup* main = approach.GetLaneGroup(approach.FindPrimeDirection());
    const TCLaneGroup* right = approach.GetLaneGroup(LN_RIGHT_TURN);
    const bool othersComeTowards =
        main && main->mLaneGroupDirection < LN_THRU && right && right->mLaneGroupLanesNumber > 0 &&
        ApproachStepsBetween(approach.mApproachId, right->mDestinationApproachId) == kSlightlyRight;
    return othersComeTowards ? nullptr : main;
}

// A movement that is only permitted in the green of another one exchanges phases with it, and does
// so again when the street is moved back. Where others wait in other phases, each keeps its own.
// One that waits in another phase itself takes only an even one, which is no left turn's.
void TakeGreen(const TCApproach& approach, TCLaneGroup& main) {
    // A street that was just drawn straight ahead gets its lanes later.
    const bool hasLanes = approach.IsPhaseable(main.mLaneGroupDirection);
    const bool mayTake = main.mLaneGroupDirection == LN_THRU || hasLanes;
    if (!mayTake || !main.PhaseBlockIsEmpty(SIM_PROTECTED)) return;
    const auto hasIt = [&approach, &main](const auto& other) {
        return other && !other->PhaseBlockIsEmpty(SIM_PROTECTED) &&
               std::ranges::all_of(approach.lngrps, [&other, &main](const auto& group) {
                   return !group || group->PhaseBlockIsEmpty(SIM_PERMITTED) ||
                          group->PermPhases() == other->ProtPhases() ||
                          (group.get() == &main && IsEven(other->ProtPhases()[0]));
               });
    };
    const auto former = std::ranges::find_if(approach.lngrps, hasIt);
    if (former == approach.lngrps.end()) return;
    // As long as it has none, the turn waits in the phase and so keeps it for the approach, unless
    // that is a phase of left turns.
    SIM_ControlPhaseIds& phases = (*former)->mControlPhaseIds;
    if (!hasLanes && IsEven(phases[SIM_PROTECTED][0])) {
        phases[SIM_PERMITTED] = std::exchange(phases[SIM_PROTECTED], {});
        return;
    }
    std::swap(main.mControlPhaseIds, (*former)->mControlPhaseIds);
    std::swap(main.mExtendPhaseIdsBlock, (*former)->mExtendPhaseIdsBlock);
    std::swap(main.mLGSwitchPhase, (*former)->mLGSwitchPhase);
    std::swap(main.mIsFlashingYellowArrow, (*former)->mIsFlashingYellowArrow);
}

} // namespace

void TCNode::ExchangeApproachesByAzimuth() {
    for (const auto& approach : mApproachs)
        Assert(!approach || &approach->Node() == this, "orphaned approaches");

    IndexedArray<int, 1, 9> newSlots{};
    IndexedArray<std::unique_ptr<TCApproach>, 1, 9> former;
    std::swap(former, mApproachs);
    Legs present;
    for (int slot = 1; slot <= 9; ++slot)
        if (const TCApproach* approach = former[slot].get()) {
            const TCLaneGroup *through = approach->GetLaneGroup(LN_THRU),
                              *first = GreenIsFor(*approach);
            present.push_back({slot, approach->mForcedApproachId, approach->mAppSourceNodeId,
                               approach->LineAngle(), approach->mNewApproachLanesNumber,
                               through ? through->mDestinationApproachId : 0,
                               first ? first->mDestinationNodeId : 0,
                               approach->FindRightestDirection() == 0,
                               approach->ApproachExitVolume(false) > 0});
            for (const auto& group : approach->lngrps)
                if (group && (group->mLaneGroupVolume > 0 || group->mLaneGroupLanesNumber > 0))
                    present.back().drivesTo.insert(group->mDestinationApproachId);
        }
    const bool wasDrawn = mNodeCurChanges.Has(dirNewInt);
    FindHalvesWithoutMovements(present);
    if (wasDrawn) FindHalvesOfNewCrossing(present);
    // In a stored network all have their places. Crowded ones might find others, and lose
    // movements.
    const Legs legs = mNodeCurChanges.Has(dirSetLGs)
                          ? WithAllMovements(WithStraightStreets(Settled(present), wasDrawn))
                          : present;
    for (const Leg& leg : legs) {
        newSlots[leg.formerSlot] = leg.slot;
        if (leg.slot == 0) continue;
        mApproachs[leg.slot] = std::move(former[leg.formerSlot]);
        mApproachs[leg.slot]->mApproachId = leg.slot;
    }
    for (int slot = 1; slot <= 9; ++slot) {
        TCApproach* approach = GetApproach(slot);
        if (!approach) continue;
        approach->ChangeLaneGroupsAppId(newSlots);
        TCNode* upstream = mNodeNet->NetNode(approach->mAppSourceNodeId);
        if (upstream) upstream->SetReverseApproachId(mNodeId, slot);
        approach->mReverseApproachId = upstream ? upstream->FindApproachIdFromNode(mNodeId) : 0;
    }
    for (int slot = 1; slot <= 9; ++slot) RebuildApproachLaneGroups(slot);
    for (const Leg& leg : legs) {
        TCApproach* approach = GetApproach(leg.slot);
        if (!approach) continue;
        if (TCLaneGroup* main = GreenIsFor(*approach);
            main && main->mDestinationNodeId != leg.greenIsFor)
            TakeGreen(*approach, *main);
        if (leg.lanes == -1) continue;
        approach->mNewApproachLanesNumber = -1;
        const int ahead = leg.ahead == 0 ? approach->FindPrimeDirection()
                                         : approach->FindDirectionToApproach(newSlots[leg.ahead]);
        if (TCLaneGroup* group = approach->GetLaneGroup(ahead))
            group->mLaneGroupLanesNumber = Narrow<int16_t>(leg.lanes);
    }
}

void TCNode::SetReverseApproachId(int node, int value) {
    if (TCApproach* approach = GetApproach(FindApproachIdFromNode(node)))
        approach->mReverseApproachId = value;
}

TCApproach& TCNode::CreateApproach(int slot) {
    std::unique_ptr<TCApproach> created(static_cast<TCApproach*>(mNodeNet->Make(OT_APP).release()));
    created->CreateB(this, slot, *mNodeNet);
    mApproachs[slot] = std::move(created);
    return *mApproachs[slot];
}

void TCNode::AddApproachFromNode(int fromNode, int toNode, bool setLanes) {
    SaveForUndo();
    AddToNodeCurrentChanges({dirSetLGs, dirSetPhases});
    int slot = FindApproachIdFromNode(fromNode);
    if (slot == 0) {
        slot = 9;
        // slot 0 is no approach's: RangeError below
        while (slot == kPedApproach || GetApproach(slot)) --slot;
        TCApproach& created = CreateApproach(slot);
        created.mAppSourceNodeId = fromNode;
        if (GetControlType() == CIRCLE_CONTROLLER_TYPE) created.mApproachUnsigType = UNSIGNAL_YIELD;
        const TCNode* model = mNodeNet->NetNode(toNode);
        const int modelSlot = model ? model->FindApproachIdFromNode(fromNode) : 0;
        if (modelSlot != 0) {
            created.CopyApproachInfo(*model->GetApproach(modelSlot));
            if (setLanes)
                created.mNewApproachLanesNumber = model->GetLinkMainLanesNumber(modelSlot, false);
        }
    }
    mApproachs[slot]->bvolDiagMoved = false;
}

void TCNode::ChangeAdjacentNode(int oldNode, int newNode) {
    if (oldNode == 0) return AddApproachFromNode(newNode, 0, false);
    int from = 0, to = 0;
    for (int slot = 1; slot <= 9; ++slot) {
        if (slot == kPedApproach || !GetApproach(slot)) continue;
        if (GetAdjacentNodeId(slot) == oldNode) from = slot;
        if (GetAdjacentNodeId(slot) == newNode) to = slot;
    }
    if (from == 0 || from == to) return;
    SaveForUndo();
    AddToNodeCurrentChanges(dirSetLGs);
    for (const auto& approach : mApproachs)
        if (approach) approach->UpdateLGsNodes(newNode, oldNode);
    if (newNode != 0 && to == 0) {
        mApproachs[from]->mAppSourceNodeId = newNode;
        mApproachs[from]->mApproachIsCurved = false;
    } else {
        RemoveApproach(from);
    }
}

// The movements beside one that goes keep a lane of those that they shared with it: one each, or
// both the only one. What nobody drives doesn't stand between.
static void KeepSharedLanes(const TCApproach& approach, int movement) {
    int lanes = approach.GetLaneGroup(movement)->mLaneGroupLanesNumber;
    if (lanes == 0) return;
    int right = 0, left = 0;
    approach.GetShareDirections(movement, right, left);
    if (left == LN_U_TURN) left = 0; // one turns back from any lane beside the median
    std::vector<TCLaneGroup*> sharing;
    for (int turn : {left, right}) {
        const TCLaneGroup* beside = approach.GetLaneGroup(turn);
        const bool isDriven = !beside || beside->mLaneGroupLanesNumber > 0 ||
                              approach.LaneGroupIsSharedWithMain(turn);
        if (!isDriven && turn == LN_LEFT_TURN) turn = LN_LEFT_TURN_2;
        if (!isDriven && turn == LN_RIGHT_TURN) turn = LN_RIGHT_TURN_2;
        if (approach.LaneGroupIsSharedWithMain(turn))
            sharing.push_back(approach.GetLaneGroup(turn));
    }
    for (TCLaneGroup* turn : sharing) {
        turn->mIsSharedBySettings = lanes == 0;
        if (lanes == 0) continue;
        ++turn->mLaneGroupLanesNumber;
        --lanes;
    }
}

void TCNode::RemoveApproach(int slot) {
    mApproachs[slot].reset();
    AddToNodeCurrentChanges(dirSetPhases);
    // Its movements go with it: another leg may take the place before the lane groups are built
    // anew.
    for (const auto& approach : mApproachs)
        for (int movement = LN_U_TURN; approach && movement <= LN_RIGHT_TURN_2; ++movement)
            if (const TCLaneGroup* group = approach->GetLaneGroup(movement);
                group && group->mDestinationApproachId == slot) {
                KeepSharedLanes(*approach, movement);
                approach->SetLaneGroup(movement, nullptr);
                // or who goes straight on would drive round the right turn's island
                if (movement >= LN_RIGHT_TURN && approach->FindRightestDirection() < LN_RIGHT_TURN)
                    approach->mRightChannelType = 0;
            }
}

int TCNode::FindNeighborApproachId(int slot, bool forward) const {
    constexpr int kCounterClockwise[] = {1, 2, 3, 6, 9, 8, 7, 4, 5};
    const auto* place = std::ranges::find(kCounterClockwise, slot);
    if (place == std::end(kCounterClockwise)) return slot;
    const auto start = static_cast<int>(place - kCounterClockwise);
    for (int step = 1; step < 9; ++step) {
        const int neighbor = kCounterClockwise[(start + (forward ? step : 9 - step)) % 9];
        if (GetApproach(neighbor)) return neighbor;
    }
    return slot;
}

// ---- movements ----

namespace {

// The lane groups of one approach by the leg to which they lead; each leg has one, kept or new.
class MovementBuilder {
public:
    MovementBuilder(TCNode& owner, TCApproach& from) : node(owner), approach(from) {
        for (auto& group : approach.lngrps) {
            const int destination = group ? group->mDestinationApproachId : 0;
            if (node.GetApproach(destination)) groups[destination] = std::move(group);
            group.reset();
        }
        for (int slot = 1; slot <= 9; ++slot)
            if (node.GetApproach(slot) && !groups[slot]) groups[slot] = MakeGroup(slot);
    }

    void Build() {
        const int own = approach.mApproachId;
        Place(LN_THRU, OppositeApproach(own));
        Place(LN_U_TURN, own);
        PlaceTurns(LN_LEFT_TURN, LN_LEFT_TURN_2, {3, 2, 1});
        PlaceTurns(LN_RIGHT_TURN, LN_RIGHT_TURN_2, {5, 6, 7});
    }

private:
    std::unique_ptr<TCLaneGroup> MakeGroup(int slot) {
        TCNetwork& net = node.GetNodeNet();
        std::unique_ptr<TCLaneGroup> group(static_cast<TCLaneGroup*>(net.Make(OT_LG).release()));
        group->CreateB(&approach, LN_NONE, net);
        group->mDestinationNodeId = node.GetAdjacentNodeId(slot);
        group->mDestinationApproachId = slot;
        return group;
    }

    bool Place(int movement, int slot) {
        if (!groups[slot]) return false;
        groups[slot]->ChangeLaneGroupDirection(movement);
        groups[slot]->mLaneGroupNodeId = node.mNodeId;
        groups[slot]->mLaneGroupApproachId = approach.mApproachId;
        approach.SetLaneGroup(movement, std::move(groups[slot]));
        return true;
    }

    // From the slightest turn to the sharpest, in clockwise steps; a third leg on one side gets no
    // movement.
    void PlaceTurns(int first, int second, std::initializer_list<int> steps) {
        int movement = first;
        for (const int step : steps) {
            if (!Place(movement, RotateApproach(approach.mApproachId, step))) continue;
            if (movement == second) return;
            movement = second;
        }
    }

    TCNode& node;
    TCApproach& approach;
    IndexedArray<std::unique_ptr<TCLaneGroup>, 1, 9> groups;
};

} // namespace

void TCNode::RebuildApproachLaneGroups(int slot) {
    TCApproach* approach = GetApproach(slot);
    if (!approach) return;
    if (NumberOfNotNilApproaches() > 2) {
        MovementBuilder(*this, *approach).Build();
    } else {
        for (auto& group : approach->lngrps) group.reset();
        approach->bLinkWeights = false;
        approach->mStorageLength.fill(0);
        approach->mFStorageLanes.fill({});
        approach->bvolDiagMoved = false;
    }
    const TCApproach* reverse = approach->ReverseApp();
    if (approach->mApproachIsCurved && reverse && !reverse->mApproachIsCurved) {
        mNodeNet->Host().Log("Load Geometry",
                             "Approach from node " + IntToAnsiStr(reverse->mAppSourceNodeId) +
                                 " to node " + IntToAnsiStr(reverse->mAppDestinNodeId) +
                                 " is not a curve. Set the reverse approach as not curved.");
        approach->mApproachIsCurved = false;
    }
    if (!IsOverridden(approach->mInputApproachLinkDistance))
        approach->mInputApproachLinkDistance =
            OverridableRaw(approach->FindLinkDistanceBetweenNodes());
}

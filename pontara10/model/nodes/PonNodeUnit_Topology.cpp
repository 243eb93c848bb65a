#include "PonApproachIds.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeUnit.h"
#include <algorithm>
#include <cstdlib>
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

// The leg in line with this one: that which it faces already, or else the one that lies most nearly
// so.
Leg* InLine(Legs& legs, const Leg& leg) {
    constexpr int kTurn = 16; // degrees
    const auto bend = [&leg](const Leg& other) {
        const int degrees = std::abs(ModCycle(other.angle - leg.angle, 360) - 180);
        return degrees < kTurn && other.slot == OppositeApproach(leg.slot) ? -1 : degrees;
    };
    const auto nearest = std::ranges::min_element(legs, {}, bend);
    return bend(*nearest) < kTurn ? &*nearest : nullptr;
}

// The two halves of a street that runs between two directions, and is not quite straight, may have
// got some that don't face each other, so that to go straight on would be a turn. Then the one that
// has less far to go takes the direction beside its own. Where no street was drawn or moved, only
// those that went straight on do so: the movements of a stored network stay what they are.
Legs WithStraightStreets(Legs legs, bool wasDrawn) {
    constexpr int kTooFar = 45;
    const auto degreesToFace = [&legs](const Leg& leg, const Leg& ahead) {
        const int slot = OppositeApproach(ahead.slot), steps = ApproachStepsBetween(leg.slot, slot);
        const bool isBeside = steps == 1 || steps == 7, byHand = leg.slot == leg.forcedSlot;
        return isBeside && !byHand && IsFree(legs, slot) ? AzimuthDifference(slot, leg.angle)
                                                         : kTooFar;
    };
    for (Leg& leg : legs) {
        Leg* ahead = InLine(legs, leg);
        if (!ahead || InLine(legs, *ahead) != &leg) continue;
        if (!wasDrawn && leg.formerSlot != OppositeApproach(ahead->formerSlot)) continue;
        const int own = degreesToFace(leg, *ahead), others = degreesToFace(*ahead, leg);
        if (own < kTooFar && own <= others)
            leg.slot = OppositeApproach(ahead->slot);
        else if (others < kTooFar)
            ahead->slot = OppositeApproach(leg.slot);
    }
    return legs;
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
        if (const TCApproach* approach = former[slot].get())
            present.push_back({slot, approach->mForcedApproachId, approach->mAppSourceNodeId,
                               approach->LineAngle()});
    for (const Leg& leg : WithStraightStreets(Settled(present), mNodeCurChanges.Has(dirNewInt))) {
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

void TCNode::RemoveApproach(int slot) {
    mApproachs[slot].reset();
    AddToNodeCurrentChanges(dirSetPhases);
    // Its movements go with it: another leg may take the place before the lane groups are built
    // anew.
    for (const auto& approach : mApproachs)
        for (int movement = LN_U_TURN; approach && movement <= LN_RIGHT_TURN_2; ++movement)
            if (const TCLaneGroup* group = approach->GetLaneGroup(movement);
                group && group->mDestinationApproachId == slot)
                approach->SetLaneGroup(movement, nullptr);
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
        if (groups[OppositeApproach(own)] && approach.mNewApproachLanesNumber != -1) {
            groups[OppositeApproach(own)]->mLaneGroupLanesNumber =
                Narrow<int16_t>(approach.mNewApproachLanesNumber);
            approach.mNewApproachLanesNumber = -1;
        }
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

// Users think in turn types, the file in protected and permitted phases: the way there and back.
//
// A turn type is never stored. It follows from the phases of the movement, of its approach's main
// movement, and of the movements back from where the two lead: the cross street's left turn and the
// opposing through movement.
#include "HcmEdition.h"
#include "PathsMeet.h"
#include "PonApproachIds.h"
#include "PonNodeUnit.h"
#include "PonTIAVolumes.h"
#include "TurnTypes.h"

namespace {

constexpr const char* kTurnTypeNames[] = {
    "Split", "Perm",  "Prot",  "pm+pt", "D.Pm", "D.P+P", "NA",     "custom",   "Perm",
    "Prot",  "pm+ov", "pt+ov", "Over",  "Free", "NA",    "custom", "Reserved", "Reserved"};

bool Same(const SIM_PhaseIdsBlock& a, const SIM_PhaseIdsBlock& b) {
    return ComparePhaseIdsBlocks(a, b) <= 1;
}
bool Empty(const SIM_PhaseIdsBlock& block) {
    return PhaseIdsBlockIsEmpty(block);
}

bool InUse(const TCLaneGroup* group) {
    return group && (group->mLaneGroupLanesNumber > 0 || CarriesTraffic(*group));
}

bool HasThroughMovement(const TCApproach& approach) {
    const TCLaneGroup* group = approach.GetLaneGroup(LN_THRU);
    return group && (CarriesTraffic(*group) || group->mLaneGroupLanesNumber != 0);
}

int MainMovementForTurnType(const TCApproach& approach) {
    for (const int movement :
         {LN_THRU, LN_LEFT_TURN, LN_LEFT_TURN_2, LN_RIGHT_TURN, LN_RIGHT_TURN_2, LN_U_TURN})
        if (InUse(approach.GetLaneGroup(movement))) return movement;
    return 0;
}

// The movement that comes back from where a group leads, into the leg that it comes from.
TCLaneGroup* MovementBack(const TCNode& node, const TCLaneGroup& group) {
    const TCApproach* entered = node.GetApproach(group.mDestinationApproachId);
    return entered
               ? entered->GetLaneGroup(entered->FindDirectionToApproach(group.mLaneGroupApproachId))
               : nullptr;
}

bool ContainsAll(const SIM_PhaseIdsBlock& block, const SIM_PhaseIdsBlock& others) {
    return std::all_of(others.ids.begin(), others.ids.end(),
                       [&](int id) { return id == 0 || PhaseIdsBlockContains(id, block); });
}

int RightTurnType(const TCNode& node, const TCLaneGroup& group, const TCLaneGroup& main) {
    const auto &prot = group.ProtPhases(), &perm = group.PermPhases(),
               &mainProt = main.ProtPhases();
    const bool permittedWithMain = !Empty(mainProt) && Same(perm, mainProt);
    bool custom = !permittedWithMain && perm[0] > 0;
    const bool protectedWithMain = !Empty(mainProt) && ContainsAll(prot, mainProt);
    const SIM_PhaseIdsBlock extra =
        protectedWithMain ? group.PhaseBlockDifference(SIM_PROTECTED, main, SIM_PROTECTED) : prot;
    const TCLaneGroup* crossLeft = MovementBack(node, group);
    const bool overlap =
        crossLeft && !Empty(crossLeft->ProtPhases()) && Same(extra, crossLeft->ProtPhases());
    if (!overlap) custom = custom || !Empty(extra);
    if (custom) return R_CUSTOM_TURN_TYPE;

    if (permittedWithMain) {
        if (protectedWithMain) return R_CUSTOM_TURN_TYPE;
        if (overlap) return R_PERM_OVER_TURN_TYPE;
        return group.mIsFlashingYellowArrow == 1 ? R_FLASH_YELLOW_ARROW_TURN_TYPE
                                                 : R_PERM_TURN_TYPE;
    }
    if (protectedWithMain) return overlap ? R_PROT_OVER_TURN_TYPE : R_PROT_TURN_TYPE;
    if (overlap) return R_OVER_TURN_TYPE;
    if (perm[0] != 0 || prot[0] != 0)
        return perm[0] == -1 && Empty(prot) ? R_FREE_TURN_TYPE : R_CUSTOM_TURN_TYPE;
    return R_PROHIB_TURN_TYPE;
}

int LeftTurnType(const TCNode& node, const TCLaneGroup& group, const TCLaneGroup& main) {
    const auto &prot = group.ProtPhases(), &perm = group.PermPhases(),
               &mainProt = main.ProtPhases();
    if (perm[0] == 0 && Empty(prot)) return PROHIB_TURN_TYPE;
    if (perm[0] == 0) return Same(prot, mainProt) ? SPLIT_TURN_TYPE : PROT_TURN_TYPE;
    if (Same(perm, mainProt)) {
        if (Empty(prot)) return PERM_TURN_TYPE;
        if (Same(prot, mainProt)) return CUSTOM_TURN_TYPE;
        return group.mIsFlashingYellowArrow == 1 ? L_FLASH_YELLOW_ARROW_TURN_TYPE
                                                 : PERM_PROT_TURN_TYPE;
    }
    const TCLaneGroup* opposing = MovementBack(node, main);
    if (!opposing || Empty(opposing->ProtPhases()) || !Same(perm, opposing->ProtPhases()))
        return CUSTOM_TURN_TYPE;
    if (Empty(prot)) return D_PERM_TURN_TYPE;
    return Same(prot, opposing->ProtPhases()) ? CUSTOM_TURN_TYPE : D_PERM_PROT_TURN_TYPE;
}

// On an approach that ends at the cross street there is no through movement to compare with.
class StemOfT {
public:
    StemOfT(const TCNode& junction, const TCTimePlan& timing, const TCLaneGroup& turn)
        : node(junction), plan(timing), group(turn) {}

    int LeftOrThrough() const {
        const int prot = group.ProtPhases()[0];
        int perm = group.PermPhases()[0];
        if (perm == prot) perm = group.PermPhases()[1];
        if (prot != 0) {
            if (perm == 0) return PROT_TURN_TYPE;
            if (!InSameRing(prot, perm)) return PERM_PROT_TURN_TYPE;
            return UsedByOthers(perm) ? D_PERM_PROT_TURN_TYPE : CUSTOM_TURN_TYPE;
        }
        if (perm == 0) return CUSTOM_TURN_TYPE;
        return UsedByOthers(perm) ? D_PERM_TURN_TYPE : PERM_TURN_TYPE;
    }

    int Right() const {
        if (group.mLaneGroupLanesNumber < 1) return PROHIB_TURN_TYPE;
        const auto &prot = group.ProtPhases(), &permitted = group.PermPhases();
        const auto phases =
            std::count_if(prot.ids.begin(), prot.ids.end(), [](int id) { return id > 0; });
        const int crossLeft = CrossLeftProtectedPhase();
        const int first = prot[0], second = prot[1];
        int perm = permitted[0];
        if (perm == first) perm = permitted[1];
        if (perm == second) perm = permitted[1];
        if (phases == 0 && perm == -1) return R_FREE_TURN_TYPE;
        if (phases == 0) return perm > 0 ? R_PERM_TURN_TYPE : R_CUSTOM_TURN_TYPE;
        if (phases == 1) {
            if (perm == 0) return crossLeft == first ? R_OVER_TURN_TYPE : R_PROT_TURN_TYPE;
            return crossLeft == first ? R_PERM_OVER_TURN_TYPE : R_CUSTOM_TURN_TYPE;
        }
        return phases == 2 && (crossLeft == first || crossLeft == second) ? R_PROT_OVER_TURN_TYPE
                                                                          : R_CUSTOM_TURN_TYPE;
    }

private:
    bool InSameRing(int a, int b) const {
        return a > 0 && b > 0 && plan.mTimePlanRings[a] == plan.mTimePlanRings[b] &&
               plan.mTimePlanBarriers[a] == plan.mTimePlanBarriers[b];
    }
    bool UsedByOthers(int phase) const {
        for (const auto& approach : node.mApproachs)
            if (approach && approach->mApproachId != group.mLaneGroupApproachId)
                for (const auto& other : approach->lngrps)
                    if (other && other->HasPhase(phase, SIM_PROTECTED)) return true;
        return false;
    }
    int CrossLeftProtectedPhase() const {
        const TCApproach* entered = node.GetApproach(group.mDestinationApproachId);
        if (!entered) return 0;
        for (int movement = LN_LEFT_TURN_2; movement <= LN_RIGHT_TURN_2; ++movement)
            if (const TCLaneGroup* back = entered->GetLaneGroup(movement);
                back && back->mDestinationApproachId == group.mLaneGroupApproachId &&
                back->ProtPhases()[0] > 0)
                return back->ProtPhases()[0];
        return 0;
    }

    const TCNode& node;
    const TCTimePlan& plan;
    const TCLaneGroup& group;
};

// The phases in which an approach has green: those of its main movement. Where nobody drives
// straight on, a turn is permitted in them, and may have a left turn's phase besides, or alone.
SIM_PhaseIdsBlock GreenOfApproach(const TCSignal& node, const TCApproach& approach,
                                  const TCLaneGroup& main) {
    const SIM_PhaseIdsBlock& own = main.ProtPhases();
    if (main.mLaneGroupDirection == LN_THRU && !Empty(own)) return own;
    for (int movement = LN_LEFT_TURN_2; movement <= LN_RIGHT_TURN_2; ++movement)
        if (const TCLaneGroup* group = approach.GetLaneGroup(movement);
            group && group->PermPhases()[0] > 0)
            return group->PermPhases();
    const int slot = approach.mApproachId;
    if (!Empty(own) && own[0] != node.DefaultProtectedLeftPhase(slot)) return own;
    SIM_PhaseIdsBlock usual{};
    usual[0] = node.GetMovementPhaseId(node.Plan()->mTimePlanMainStreetOrientation, slot,
                                       SIM_THRU_MOVEMENT);
    return usual;
}

bool HasItsWay(const TCSignal& node, const TCLaneGroup& group, SIM_ProtPermPhaseType green,
               int phase) {
    for (const auto& approach : node.mApproachs)
        for (int movement = LN_U_TURN; approach && movement <= LN_RIGHT_TURN_2; ++movement)
            for (const SIM_ProtPermPhaseType otherGreen : {SIM_PROTECTED, SIM_PERMITTED})
                if (const TCLaneGroup* other = approach->GetLaneGroup(movement);
                    other && other->HasPhase(phase, otherGreen) &&
                    Collide(group, green, *other, otherGreen))
                    return false;
    return true;
}

SIM_PhaseIdsBlock Without(SIM_PhaseIdsBlock phases, const SIM_PhaseIdsBlock& others) {
    for (int entry = 3; entry >= 0; --entry)
        if (phases[entry] != 0 && PhaseIdsBlockContains(phases[entry], others))
            PhaseIdsBlockDelete(phases, entry);
    return phases;
}

// A right turn that has no other green than an overlap is permitted where that ends.
void SetOverlap(TCSignal& node, TCLaneGroup& right, const SIM_PhaseIdsBlock& prot) {
    right.SetPhases(prot, right.PermPhases(), right.mIsFlashingYellowArrow);
    if (Empty(prot) && Empty(right.PermPhases()))
        node.SetLaneGroupTurnType(right.mLaneGroupApproachId, right.mLaneGroupDirection, "Perm");
}

// The right turn that overlaps with a left turn follows it into its new phases. Where the left turn
// has no arrow any more, the overlap ends.
void KeepOverlap(TCSignal& node, const TCLaneGroup& left, const SIM_PhaseIdsBlock& former) {
    const SIM_PhaseIdsBlock& now = left.ProtPhases();
    TCLaneGroup* right = MovementBack(node, left);
    if (!right || right->mLaneGroupDirection < LN_RIGHT_TURN || Empty(former) ||
        Same(former, now) || !ContainsAll(right->ProtPhases(), former))
        return;
    SIM_PhaseIdsBlock prot = Without(right->ProtPhases(), former);
    for (const int phase : now.ids)
        if (phase > 0 && !HasItsWay(node, *right, SIM_PROTECTED, phase)) return;
    PhaseIdsBlockAddAll(prot, now);
    SetOverlap(node, *right, prot);
}

// Right turns that overlap with the left turns of a street have the green of its sides while these
// run one after the other: as long as somebody's turn there is split.
void EndOverlaps(TCSignal& node, const TCLaneGroup& main, const TCLaneGroup& oncoming) {
    std::vector<std::pair<TCLaneGroup*, SIM_PhaseIdsBlock>> rights; // and what remains of their own
    for (const TCLaneGroup* side : {&main, &oncoming})
        for (const int turn : {LN_U_TURN, LN_LEFT_TURN_2, LN_LEFT_TURN}) {
            const TCLaneGroup* left = side->LaneGroupApproach().GetLaneGroup(turn);
            if (!left) continue;
            if (Same(left->ProtPhases(), side->ProtPhases())) return;
            if (TCLaneGroup* right = MovementBack(node, *left);
                right && right->mLaneGroupDirection >= LN_RIGHT_TURN)
                rights.emplace_back(right, Without(right->ProtPhases(), side->ProtPhases()));
        }
    for (const auto& [right, prot] : rights) SetOverlap(node, *right, prot);
}

} // namespace

const char* TCSignal::TurnTypeName(int code) {
    return code >= 0 && code <= R_FLASH_YELLOW_ARROW_TURN_TYPE ? kTurnTypeNames[code] : "";
}

int TCSignal::GetLaneGroupTurnType(int slot, int movement) const {
    const TCApproach* approach = mApproachs[slot].get();
    const TCLaneGroup* group = approach ? approach->lngrps[movement].get() : nullptr;
    if (!group || (group->mLaneGroupLanesNumber < 1 && !CarriesTraffic(*group)))
        return PROHIB_TURN_TYPE;
    if (!HasThroughMovement(*approach)) {
        const StemOfT stem(*this, *mSignalTimePlan, *group);
        return movement <= LN_THRU ? stem.LeftOrThrough() : stem.Right();
    }
    const int mainMovement = approach->FindMainDirection();
    const TCLaneGroup* main = approach->GetLaneGroup(mainMovement);
    if (!main || movement == mainMovement || !approach->IsPhaseable(movement))
        return PROHIB_TURN_TYPE;
    return movement > mainMovement ? RightTurnType(*this, *group, *main)
                                   : LeftTurnType(*this, *group, *main);
}

void TCSignal::SetLaneGroupTurnType(int slot, int movement, const std::string& text) {
    const TCApproach* approach = mApproachs[slot].get();
    TCLaneGroup* group = approach ? approach->lngrps[movement].get() : nullptr;
    const int mainMovement = approach ? MainMovementForTurnType(*approach) : 0;
    if (!group || mainMovement == 0) return;
    const TCLaneGroup& main = *approach->GetLaneGroup(mainMovement);
    SIM_PhaseIdsBlock prot{}, perm{};
    bool flashing = false;

    const SIM_PhaseIdsBlock green = GreenOfApproach(*this, *approach, main);
    if (movement >= LN_RIGHT_TURN) {
        const TCLaneGroup* crossLeft = MovementBack(*this, *group);
        const SIM_PhaseIdsBlock cross = crossLeft ? crossLeft->ProtPhases() : SIM_PhaseIdsBlock{};
        if (text == "Perm" || text == "Reserved" || text == "pm+ov") perm = green;
        if (text == "Prot") prot = green;
        if (text == "pm+ov" || text == "Over") prot = cross;
        // Where neither has a green of its own it stays permitted, which suits pedestrians.
        if (text == "pt+ov" && !(Empty(cross) && Empty(main.ProtPhases()))) {
            prot = green;
            PhaseIdsBlockAddAll(prot, cross);
        }
    } else {
        const TCLaneGroup* opposing = MovementBack(*this, main);
        const bool hasOwnPhase =
            text == "Prot" || text == "pm+pt" || text == "Reserved" || text == "D.P+P";
        if (text == "Perm" || text == "pm+pt" || text == "Reserved") perm = green;
        if (text == "Split") prot = green;
        if (hasOwnPhase)
            prot[0] =
                UsualOrFreePhase(*mSignalTimePlan, DefaultProtectedLeftPhase(slot), [&](int phase) {
                    return !PhaseIdsBlockContains(phase, green) &&
                           HasItsWay(*this, *group, SIM_PROTECTED, phase);
                });
        if ((text == "D.P+P" || text == "D.Pm") && opposing) perm = opposing->ProtPhases();
        flashing = text == "Reserved";
    }
    // No green in which it would run into others; if none is left it stays what it is.
    const bool hadPhases = !Empty(prot) || !Empty(perm);
    for (const SIM_ProtPermPhaseType kind : {SIM_PROTECTED, SIM_PERMITTED}) {
        SIM_PhaseIdsBlock& phases = kind == SIM_PROTECTED ? prot : perm;
        for (int entry = 3; entry >= 0; --entry)
            if (phases[entry] > 0 && !HasItsWay(*this, *group, kind, phases[entry]))
                PhaseIdsBlockDelete(phases, entry);
    }
    if (hadPhases && Empty(prot) && Empty(perm)) return;
    if (text == "Free") perm[0] = -1;
    const NetTrans together(GetNodeNet());
    // The user agreed to change others before he chose this one, so the later editions ask again.
    if (movement >= LN_RIGHT_TURN && (text == "Over" || text == "Prot" || text == "pt+ov"))
        for (const HcmEdition* edition : kHcmEditions)
            this->*edition->approved.overlapModification = false;
    const SIM_PhaseIdsBlock former = group->ProtPhases();
    group->SetPhases(prot, perm, flashing);
    const bool wasSplit = movement < LN_THRU && !Empty(former) && Same(former, main.ProtPhases());
    if (!wasSplit || !Empty(prot)) KeepOverlap(*this, *group, former);
    // Who turned back in an arrow's phase goes on in the green of his street.
    if (TCLaneGroup* back = approach->GetLaneGroup(LN_U_TURN);
        back && !Empty(former) && !Same(former, prot) && Same(back->PermPhases(), former))
        back->SetPhases({}, green, false);
    if (const TCLaneGroup* oncoming = MovementBack(*this, main);
        wasSplit && !Same(former, group->ProtPhases()) && InUse(oncoming))
        EndOverlaps(*this, main, *oncoming);
}

int TCSignal::DefaultProtectedLeftPhase(int slot) const {
    const TCTimePlan& plan = *mSignalTimePlan;
    const TCApproach* approach = mApproachs[slot].get();
    const TCLaneGroup* main =
        approach ? approach->GetLaneGroup(approach->FindMainDirection()) : nullptr;
    const TCLaneGroup* opposing = main ? MovementBack(*this, *main) : nullptr;
    const int opposite = opposing ? std::max(opposing->ProtPhases()[0], 0) : 0;
    // The left turn runs before or after the opposing through movement, in the same ring ...
    if (opposite > 0)
        if (const int partner = plan.SwappedPositionPhaseId(opposite)) return partner;
    // ... or else in the other ring beside its own through movement.
    if (const int own = main && main->mLaneGroupDirection == LN_THRU ? main->ProtPhases()[0] : 0;
        own > 0 && plan.mTimePlanRings[own] > 0) {
        const auto& ring =
            plan.mTimePlaneBarRingPosPhases[plan.mTimePlanBarriers[own]]
                                           [std::max(3 - plan.mTimePlanRings[own], 1)];
        for (const int k : {1, 2})
            if (ring[k] > 0 && ring[k] != opposite) return ring[k];
    }
    return GetMovementPhaseId(plan.mTimePlanMainStreetOrientation, slot, SIM_LEFT_MOVEMENT);
}

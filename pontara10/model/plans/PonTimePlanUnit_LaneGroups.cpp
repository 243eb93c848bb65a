// Whom a phase serves: lane groups, labels and pedestrian conflicts.
#include "PonApproachIds.h"
#include "PonNodeUnit.h"
#include "PonTIAVolumes.h"

namespace {

// The group that stands in for a turn without lanes and volume of its own: the nearest one with
// lanes towards the through movement whose lanes the turn shares.
TCLaneGroup* Representative(const TCApproach& approach, int movement) {
    if (movement > LN_LEFT_TURN || !approach.LaneGroupIsSharedWithMain(movement)) return nullptr;
    for (int next = movement + 1; next <= LN_THRU; ++next)
        if (TCLaneGroup* group = approach.GetLaneGroup(next);
            group && group->mLaneGroupLanesNumber > 0)
            return group;
    return nullptr;
}

bool Serves(int phase, const TCLaneGroup& group, sPhaseType options) {
    if (options.Has(lglExtend))
        return PhaseIdsBlockHasId(group.mExtendPhaseIdsBlock, phase) ||
               group.mLGSwitchPhase == phase;
    if (options.Has(lglCall)) return PhaseIdsBlockHasId(group.mExtendPhaseIdsBlock, phase);
    return (options.Has(lglProt) && PhaseIdsBlockHasId(group.ProtPhases(), phase)) ||
           (options.Has(lglPerm) && PhaseIdsBlockHasId(group.PermPhases(), phase));
}

constexpr int kLeftAndThru = 1 << LN_LEFT_TURN | 1 << LN_THRU;
constexpr int kLefts = 1 << LN_LEFT_TURN | 1 << LN_LEFT_TURN_2;
constexpr int kRights = 1 << LN_RIGHT_TURN | 1 << LN_RIGHT_TURN_2;
constexpr int kUpToThru = 1 << LN_U_TURN | kLefts | 1 << LN_THRU;

// An approach of a label with the movements that the phase serves, bit by movement.
struct LabelPart {
    int approach = 0;
    int movements = 0;
};

std::string LabelOfOne(const LabelPart& part) {
    std::string label = std::string(kApproachNames[part.approach]);
    if (part.movements & 1 << LN_THRU) label += "T";
    if (part.movements & kLefts)
        label += "L";
    else if (part.movements & 1 << LN_U_TURN)
        label += "U";
    if (!(part.movements & kUpToThru) && part.movements & kRights) label += "R";
    return label;
}

// Nobody comes from the other side of a T, nor against a one-way street.
bool MeetsOncomingTraffic(const TCApproach& approach) {
    const TCLaneGroup* ahead = approach.GetLaneGroup(LN_THRU);
    const TCApproach* opposite =
        ahead ? approach.Node().GetApproach(ahead->mDestinationApproachId) : nullptr;
    return opposite && std::ranges::any_of(opposite->lngrps, [&](const auto& group) {
               return group && opposite->IsPhaseable(group->mLaneGroupDirection);
           });
}

} // namespace

std::vector<TCLaneGroup*> TCTimePlan::GetLGList(int phase, sPhaseType options) const {
    std::vector<TCLaneGroup*> list;
    if (phase == 0) return list;
    for (const int id : NodeIds()) {
        const TCNode* node = mTimePlanNet->NetNode(id);
        if (!node) continue;
        for (const auto& approach : node->mApproachs) {
            if (!approach || approach->mAppSourceNodeId <= 0) continue;
            for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
                TCLaneGroup* group = approach->GetLaneGroup(movement);
                if (!group) continue;
                if (options.Has(lglByLane) && group->mLGTotalVolume == 0) {
                    if (!options.Has(lglExtend) && !options.Has(lglCall)) continue;
                    group = group->mLaneGroupLanesNumber > 0 ? nullptr
                                                             : Representative(*approach, movement);
                    if (!group || std::find(list.begin(), list.end(), group) != list.end())
                        continue;
                } else if (!options.Has(lglByLane) && options.Has(lglByVol) &&
                           !CarriesTraffic(*group)) {
                    continue;
                }
                if (Serves(phase, *group, options) &&
                    std::find(list.begin(), list.end(), group) == list.end())
                    list.push_back(group);
            }
        }
    }
    return list;
}

std::string TCTimePlan::PhaseStr(int phase, int& node) const {
    LabelPart parts[2];
    for (const TCLaneGroup* group : GetLGList(phase, {lglPerm, lglProt, lglByMove})) {
        if (node == 0) node = group->mLaneGroupNodeId;
        if (group->mLaneGroupNodeId != node) continue;
        const int movement = group->mLaneGroupDirection;
        LabelPart* part = nullptr;
        for (LabelPart& candidate : parts)
            if (!part &&
                (candidate.approach == 0 || candidate.approach == group->mLaneGroupApproachId))
                part = &candidate;
        if (!part && kLeftAndThru & 1 << movement)
            for (LabelPart& candidate : parts)
                if (!part && !(candidate.movements & kLeftAndThru)) {
                    part = &candidate;
                    part->movements = 0;
                }
        if (!part) continue;
        part->approach = group->mLaneGroupApproachId;
        part->movements |= 1 << movement;
    }
    // Two approaches make a label only when both have more than right turns.
    if (parts[0].approach && parts[1].approach) {
        if (!(parts[0].movements & kUpToThru))
            parts[0] = {};
        else if (!(parts[1].movements & kUpToThru))
            parts[1] = {};
    }
    if (!parts[0].approach) parts[0] = std::exchange(parts[1], {});

    if (parts[1].approach) {
        const bool through = (parts[0].movements | parts[1].movements) & 1 << LN_THRU;
        return std::string(kApproachNames[parts[0].approach]) +
               std::string(kApproachNames[parts[1].approach]) + (through ? "" : "L");
    }
    if (parts[0].approach) return LabelOfOne(parts[0]);
    if (PhaseIdsBlockHasId(mTimePlanPedHoldPhases[0], phase)) return "Ped";
    if (PhaseIdsBlockHasId(mTimePlanPedHoldPhases[1], phase)) return "Hold";
    return {};
}

bool TCTimePlan::PedPhaseConflict(int phase, int nodeId, bool rightConflicts, int linkSlot) const {
    const TCNode* node = mTimePlanNet->NetNode(nodeId);
    if (!node) return false;
    const int ring = mTimePlanRings[phase], barrier = mTimePlanBarriers[phase];
    for (const auto& approach : node->mApproachs) {
        if (!approach || approach->mAppSourceNodeId <= 0) continue;
        for (const auto& group : approach->lngrps) {
            if (!group) continue;
            const int movement = group->mLaneGroupDirection;
            const int from = approach->mApproachId, to = group->mDestinationApproachId;
            if ((from != linkSlot && to != linkSlot) || !approach->IsPhaseable(movement)) continue;
            // Right turns that end in the link yield to those who walk across it, and so do left
            // turns that nobody comes towards: no other green is left to walk with.
            const int steps = ApproachStepsBetween(from, to);
            const bool yielding =
                from != linkSlot &&
                ((movement >= LN_RIGHT_TURN && steps >= 6) ||
                 (movement < LN_THRU && steps <= 2 && !MeetsOncomingTraffic(*approach)));
            if (rightConflicts && yielding) continue;
            for (const int served : group->ProtPhases().ids) {
                if (served == 0) break;
                if (served < 0 || !GetCPhaseObject(served)) continue;
                if (served == phase ||
                    (mTimePlanBarriers[served] == barrier && mTimePlanRings[served] != ring))
                    return true;
            }
        }
    }
    return false;
}

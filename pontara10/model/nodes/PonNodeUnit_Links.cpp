#include "PonApproachIds.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeUnit.h"
#include "PonTIAVolumes.h"
#include "UpstreamLanes.h"
#include <algorithm>

// From a node along one of its links to the next intersection. Bends only shape the road; where
// nobody has to stop, an unsignalised crossing is passed as well.

namespace {

struct LinkEnd {
    const TCNode* node = nullptr; // none: the link ends nowhere or is too long to follow
    int entrySlot = 0;
};

int SlotPassedThrough(const TCNode& node, int entry, bool unsigOK) {
    if (node.IsBend()) return node.FindClassicThruApproachId(entry);
    if (!node.IsUnsig() || unsigOK) return 0;
    const int through = node.FindClassicThruApproachId(entry);
    const TCApproach *in = node.GetApproach(entry), *out = node.GetApproach(through);
    if (!in || !out) return 0;
    const auto isFree = [](const TCApproach& leg) {
        return leg.mApproachUnsigType == UNSIGNAL_FREE;
    };
    // On a one-way street nobody comes to the sign of the other direction.
    const bool passes = (isFree(*in) || isFree(*out)) && (isFree(*in) || OnlyLeadsAway(*in)) &&
                        (isFree(*out) || OnlyLeadsAway(*out));
    return passes ? through : 0;
}

constexpr int kNodesToNeighbour = 9; // who is farther away counts as isolated
constexpr int kNodesOfStreet = 100;  // a ring would never end

// `passed` gets the approach by which the link goes on, at each node on the way.
template <typename Passed>
LinkEnd FollowLink(const TCNode& from, int slot, bool unsigOK, int mostNodes, Passed passed) {
    const TCNetwork& net = from.GetNodeNet();
    LinkEnd at{net.NetNode(from.GetAdjacentNodeId(slot)), from.GetReverseApproachId(slot)};
    for (int count = 0; count < mostNodes && at.node && at.entrySlot != 0; ++count) {
        const int through = SlotPassedThrough(*at.node, at.entrySlot, unsigOK);
        if (through == 0) return at;
        passed(*at.node->GetApproach(through));
        at = {net.NetNode(at.node->GetAdjacentNodeId(through)),
              at.node->GetReverseApproachId(through)};
    }
    return {};
}

} // namespace

bool TCNode::IsPassedFreely(int slot) const {
    return SlotPassedThrough(*this, slot, false) != 0;
}

int TCNode::FindNextIntersection(int slot, int& entrySlot, bool unsigOK) const {
    const LinkEnd end =
        FollowLink(*this, slot, unsigOK, kNodesToNeighbour, [](const TCApproach&) {});
    const bool found = end.node && end.node->IsIntersection() && (unsigOK || !end.node->IsUnsig());
    entrySlot = found ? end.entrySlot : 0;
    return found ? end.node->mNodeId : 0;
}

int TCNode::GetTimeDistEx(int slot, int& distance, bool unsigOK) const {
    int time = 0;
    distance = 0;
    const auto add = [&](const TCApproach& link) {
        distance += link.InputApproachLinkDistance();
        time += OverridableValue(link.FTravelTime);
    };
    if (const TCApproach* first = GetApproach(slot)) {
        add(*first);
        FollowLink(*this, slot, unsigOK, kNodesOfStreet, add);
    }
    return time;
}

int TCNode::GetSpeedEx(int slot, bool unsigOK) const {
    constexpr int kOtherwise = 40;
    const TCApproach* first = GetApproach(slot);
    if (!first) return kOtherwise;
    int distance = 0, time = 0;
    const auto add = [&](const TCApproach& link) {
        distance += link.InputApproachLinkDistance();
        if (link.mApproachSpeed > 0)
            time += MulDiv(link.InputApproachLinkDistance(), 100, link.mApproachSpeed);
    };
    add(*first);
    FollowLink(*this, slot, unsigOK, kNodesOfStreet, add);
    return distance <= 0 ? kOtherwise : MulDiv(distance, 100, time);
}

// ---- lanes ----

int TCNode::GetLinkMainLanesNumber(int slot, bool raw) const {
    const TCApproach* approach = GetApproach(slot);
    if (!approach) return 0;
    if (!raw && !IsIntersection() && approach->mInputApproachLanesNumberPlus1 > 0)
        return approach->mInputApproachLanesNumberPlus1 - 1;
    int entry = slot;
    const TCNode* end = mNodeNet->FindBendFirstIntersection(mNodeId, entry);
    const TCApproach* entered = end && end->IsIntersection() ? end->GetApproach(entry) : nullptr;
    return entered ? entered->ApproachLanesNumberWithoutStorage()
                   : GetFarIntersectionEntryLanes(slot).total;
}

TCNode::EntryLanes TCNode::GetFarIntersectionEntryLanes(int slot) const {
    const UpstreamLanes feed = ScanUpstreamLanes(*this, slot);
    return {feed.lanes + feed.added, feed.added};
}

// ---- arterials ----

// A street that bends may be named near its intersections alone.
static std::string NameBehindBend(const TCNode& bend, int slot) {
    std::string name = bend.GetApproachName(slot);
    FollowLink(bend, slot, true, kNodesOfStreet, [&name](const TCApproach& next) {
        if (name.empty()) name = next.mApproachName;
    });
    return name;
}

int TCNode::GetArterialThruNodeAppId(int slot, const std::string& arterial) const {
    for (int steps = 2; steps <= 6; ++steps) {
        const int next = RotateApproach(slot, steps);
        if (!GetApproach(next)) continue;
        const std::string name = IsBend() ? NameBehindBend(*this, next) : GetApproachName(next);
        if (StreetNameMatches(name, arterial)) return next;
    }
    return 0;
}

int TCNode::GetArterialDirectionWithVolume(int slot, const std::string& arterial) const {
    int matching = 0, other = 0;
    for (const int movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN}) {
        const TCLaneGroup* group = GetLG(slot, movement);
        if (!group || !CarriesTraffic(*group)) continue;
        if (StreetNameMatches(GetApproachName(group->mDestinationApproachId), arterial))
            matching = movement;
        if (movement != LN_RIGHT_TURN || other == 0) other = movement;
    }
    return matching != 0 ? matching : other;
}

// ---- the phases that movements get by default ----

int TCNode::GetTemplateMovementPhaseId(int orientation, int slot, int movement) const {
    return mNodeNet->mTemplateMovementPhaseIds[orientation][slot][movement];
}

int TCNode::GetMovementPhaseId(int orientation, int slot, int movement) const {
    // The template knows the main directions best: a diagonal leg counts as the one that it stands
    // for.
    if (!IsEven(slot))
        if (const int through = FindClassicThruApproachId(slot); through > 0)
            slot = OppositeApproach(through);
    if (!IsEven(slot)) {
        const int next = RotateApproach(slot, 1), previous = RotateApproach(slot, 7);
        if (!GetApproach(next))
            slot = next;
        else if (!GetApproach(previous))
            slot = previous;
    }
    if (movement != SIM_RIGHT_MOVEMENT)
        return GetTemplateMovementPhaseId(orientation, slot, movement);
    const int through = GetTemplateMovementPhaseId(orientation, slot, SIM_THRU_MOVEMENT);
    return through == 0 ? 0 : through + 10;
}

// Another network's data taken over: by node number into the nodes of the same number, or by place,
// where new streets join.
#include "CodePageText.h"
#include "IntegerGeometry.h"
#include "NetworkFileFormats.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "StreetEntries.h"
#include "Wrapping.h"

bool IsSamePlace(const PointInfo& a, const PointInfo& b) {
    constexpr int kNear = 30; // network units
    return std::abs(int64_t{a.x} - b.x) <= kNear && std::abs(int64_t{a.y} - b.y) <= kNear;
}

namespace {

constexpr int kMostLegs = 8;

struct LegPair {
    int own, other;
};

// The legs of two nodes in one place that run the same way. Their slots don't tell: those depend on
// the node's further legs.
std::vector<LegPair> LegsOfOneWay(const TCNode& own, const TCNode& other) {
    constexpr int kSameWay = 30; // degrees
    struct Candidate {
        int difference;
        LegPair legs;
    };
    std::vector<Candidate> candidates;
    for (const auto& a : own.mApproachs)
        for (const auto& b : other.mApproachs) {
            if (!a || !b) continue;
            const int turn = ModCycle(a->LineAngle() - b->LineAngle(), 360);
            const int difference = std::min(turn, 360 - turn);
            if (difference <= kSameWay)
                candidates.push_back({difference, {a->mApproachId, b->mApproachId}});
        }
    std::ranges::stable_sort(candidates, {}, &Candidate::difference);
    std::vector<LegPair> pairs;
    for (const Candidate& candidate : candidates) {
        const LegPair& legs = candidate.legs;
        if (std::ranges::none_of(pairs, [&](const LegPair& pair) {
                return pair.own == legs.own || pair.other == legs.other;
            }))
            pairs.push_back(legs);
    }
    return pairs;
}

bool IsRoundabout(const TCNode& node) {
    return node.GetControlType() == CIRCLE_CONTROLLER_TYPE;
}

// What becomes of one node: its new number, and whether it takes (or gives up) that place.
struct Fate {
    int id;
    bool replace;
};

class NetworkMerge {
public:
    NetworkMerge(TSNetwork& current, TCNetwork& merged, sMergeOptions what, int currentNode)
        : net(current), other(merged), options(what), selected(currentNode) {
        for (int id = 1; id <= kMaxNodeId; ++id) mine[id] = theirs[id] = {id, false};
    }

    bool ByNumber() {
        if (options.Has(moTemplate)) {
            for (int id = 1; id <= other.mMaxNodeId; ++id)
                if (const TCNode* node = other.NetNode(id);
                    node && node->IsIntersection() && id != selected) {
                    other.ChangeNetNodeId(selected, id);
                    break;
                }
        }
        for (int id = 1; id <= other.mMaxNodeId; ++id) {
            TCNode *from = other.NetNode(id), *to = net.NetNode(id);
            // The ends of a template's streets only share their numbers with nodes of this network.
            if (!from || (options.Has(moTemplate) && id != selected)) continue;
            if (to && (!from->IsIntersection() || to->IsIntersection())) {
                theirs[id] = {id, true};
                MergeData(id, *from);
            } else if (from->IsIntersection()) {
                Log("Merge", std::string(to ? "Intersection #" : "Node #") + std::to_string(id) +
                                 " Not present in current file, data not merged.");
            }
        }
        if (options.Has(moTiming)) MergePlansByNumber();
        return true;
    }

    bool ByPlace() {
        if (!FitsTogether() || !MatchNodes()) return false;
        JoinEdges();
        FollowReplaced();
        for (TCNetwork* network : {static_cast<TCNetwork*>(&net), &other})
            Renumber(*network, network == &other ? theirs : mine);
        CopyNodes();
        BuildIntoStreets();
        RepairLinks();
        CopyPlans();
        return true;
    }

private:
    using Fates = IndexedArray<Fate, 1, kMaxNodeId>;
    void Log(const char* category, const std::string& text) { net.Host().Log(category, text); }

    bool IsLocked(int id) const {
        const TCNode* node = net.NetNode(id);
        return node && node->Plan() && node->Plan()->mTimePlanIsLocked;
    }

    void MergeData(int id, const TCNode& from) {
        const sMergeOptions what = IsLocked(id) ? options.Without(moTiming) : options;
        if (net.NetNode(id)->IsMergeable(from, what))
            TakeControl(id, from, what);
        else
            refused.insert(id);
        TCNode& node = *net.NetNode(id);
        const auto former = Phaseable(node);
        node.mergeInt(from, what);
        // New ones are served in locked timings, too.
        if (IsLocked(id) && Phaseable(node) != former) node.AddToNodeCurrentChanges(dirSetPhases);
    }

    // The movements that need a green
    static std::vector<bool> Phaseable(const TCNode& node) {
        std::vector<bool> movements;
        for (const auto& approach : node.mApproachs)
            for (int movement = LN_U_TURN; approach && movement <= LN_RIGHT_TURN_2; ++movement)
                movements.push_back(approach->IsPhaseable(movement));
        return movements;
    }

    // Timings bring the kind of control, that of a signal with its plan, and lanes the sizes of a
    // roundabout. A new one needs these as well.
    void TakeControl(int id, const TCNode& from, sMergeOptions what) {
        const TCNode* to = net.NetNode(id);
        const bool wasRoundabout = IsRoundabout(*to);
        if (what.Has(moTiming) && to->IsIntersection() && from.IsIntersection() &&
            (to->IsUnsig() || from.IsUnsig()))
            net.ChangeNodeControlType(id, from.GetControlType());
        TCNode& node = *net.NetNode(id);
        if (!IsRoundabout(node) || !IsRoundabout(from)) return;
        if (wasRoundabout && !what.Has(moLane)) return;
        node.mCircleInsideRadius = from.mCircleInsideRadius;
        node.mCircleOutsideRadius = from.mCircleOutsideRadius;
        node.mCircleLanesNumber = from.mCircleLanesNumber;
        node.circspeed = from.circspeed;
    }

    // Every plan of the other network once, as a copy that lists no signal yet.
    template <typename Give> void ForPlans(Give give) {
        for (int id = 1; id <= other.mMaxNodeId; ++id) {
            const TCNode* node = other.NetNode(id);
            const TCTimePlan* plan = node ? node->Plan() : nullptr;
            if (!plan || plan->mTimePlanNodesIds[1] != id) continue;
            const auto copy = plan->Duplicate(net);
            for (const int listed : plan->NodeIds()) copy->RemoveRef(listed);
            for (const int listed : plan->NodeIds()) give(listed, copy);
        }
    }

    void TakePlan(int id, const std::shared_ptr<TCTimePlan>& plan) {
        TCNode* node = net.NetNode(id);
        if (!node || !node->IsSignal()) return;
        if (IsLocked(id)) {
            Log("Merge", "Intersection #" + std::to_string(id) +
                             " Timings are locked, they are not merged.");
            return;
        }
        if (refused.contains(id)) return;
        node->SaveForUndo();
        auto& signal = static_cast<TCSignal&>(*node);
        if (signal.Plan()) signal.Plan()->RemoveRef(id);
        plan->AddRef(id);
        signal.SetTimePlan(plan);
        node->AddToNodeCurrentChanges(dirTiming);
    }

    void MergePlansByNumber() {
        ForPlans([this](int id, const auto& plan) {
            if (theirs[id].replace) TakePlan(id, plan);
        });
        if (options.Has(moTemplate)) ChooseReferencePhases();
    }

    // A one-way street or a T lacks some of a template's phases.
    void ChooseReferencePhases() {
        TSSignal* signal = AsSignal(net.NetNode(selected));
        if (!signal) return;
        TSTimePlan& plan = *signal->SPlan();
        plan.setDynPhases();
        const auto lacks = [&plan](int phase) { return phase > 0 && !plan.GetPhaseObject(phase); };
        if (std::ranges::any_of(plan.mRingsRefPhaseIds, lacks))
            plan.SetRefPhases(std::vector<int>(plan.dynRefPhase.begin(), plan.dynRefPhase.end()));
    }

    bool FitsTogether() {
        bool any = false;
        int left = 0, right = 0, bottom = 0, top = 0;
        for (const TCNetwork* network :
             {static_cast<const TCNetwork*>(&net), static_cast<const TCNetwork*>(&other)})
            for (int id = 1; id <= network->mMaxNodeId; ++id)
                if (const TCNode* node = network->NetNode(id)) {
                    const PointInfo at = node->mCNodePoint;
                    left = any ? std::min(left, at.x) : at.x;
                    right = any ? std::max(right, at.x) : at.x;
                    bottom = any ? std::min(bottom, at.y) : at.y;
                    top = any ? std::max(top, at.y) : at.y;
                    any = true;
                }
        const int64_t most = net.mIsMetric ? 500000 : 200000;
        if (int64_t{right} - left <= most && int64_t{top} - bottom <= most) return true;
        Log("Merge File", net.mIsMetric
                              ? "Distance from merged to existing coordinates exceeds 50 km"
                              : "Distance from merged to existing coordinates exceeds 200,000 ft");
        Log("Merge File", "Operation aborted.");
        Log("Merge File", "To change Pontara coordinates, use \"Transform Map\".");
        return false;
    }

    bool IsTaken(int id) const {
        return copied[id] || (net.NetNode(id) && mine[id].id == id && !mine[id].replace);
    }
    void Copy(int id, int place) {
        theirs[id] = {place, true};
        copied[place] = true;
    }

    // The own nodes in this place: an intersection or bend first, since each of several streets may
    // have an end of its own there.
    std::vector<int> NodesAt(const PointInfo& point) const {
        std::vector<int> found;
        for (int id = 1; id <= net.mMaxNodeId; ++id) {
            const TCNode* node = net.NetNode(id);
            if (!node || mine[id].replace || !IsSamePlace(node->mCNodePoint, point)) continue;
            found.insert(node->IsIntersectionOrBend() ? found.begin() : found.end(), id);
        }
        return found;
    }

    bool MatchNodes() {
        std::vector<int> sameJunctions;
        for (int id = 1; id <= other.mMaxNodeId; ++id) {
            const TCNode* node = other.NetNode(id);
            if (!node) continue;
            const std::vector<int> ownNodes = NodesAt(node->mCNodePoint);
            const int there = counterpart[id] = ownNodes.empty() ? 0 : ownNodes.front();
            if (there == 0) {
                int free = id;
                if (IsTaken(id))
                    for (free = 1; free <= kMaxNodeId && (net.NetNode(free) || IsTaken(free));)
                        ++free;
                if (free > kMaxNodeId) {
                    Log("Merge", "No node number is left, data not merged.");
                    return false;
                }
                Copy(id, free);
            } else if (!node->IsIntersectionOrBend()) {
                theirs[id] = {there, false};
                isCommonEnd[there] = true;
            } else if (net.NetNode(there)->IsIntersectionOrBend()) {
                theirs[id] = {there, false};
                sameJunctions.push_back(id);
            } else {
                // An intersection comes in the place of the streets' ends.
                for (const int end : ownNodes) mine[end].replace = true;
                Copy(id, IsTaken(id) ? there : id);
                for (const int end : ownNodes) mine[end] = theirs[id];
            }
        }
        // once it is certain that all finds room
        for (const int id : sameJunctions) MergeData(theirs[id].id, *other.NetNode(id));
        return true;
    }

    // Where one network ends and the other goes on, the streets' ends give way.
    void JoinEdges() {
        for (int id = 1; id <= other.mMaxNodeId; ++id) {
            const TCNode *node = other.NetNode(id), *here = net.NetNode(counterpart[id]);
            if (!node || !here) continue;
            for (const auto& [ownLeg, otherLeg] : LegsOfOneWay(*here, *node)) {
                const TCNode *ownEnd = net.NetNode(here->GetAdjacentNodeId(ownLeg)),
                             *otherEnd = other.NetNode(node->GetAdjacentNodeId(otherLeg));
                if (!ownEnd || !otherEnd) continue;
                if (here->IsIntersectionOrBend() && otherEnd->IsIntersectionOrBend() &&
                    GivesWay(*ownEnd))
                    mine[ownEnd->mNodeId] = {theirs[otherEnd->mNodeId].id, true};
                if (node->IsIntersectionOrBend() && ownEnd->IsIntersectionOrBend() &&
                    !otherEnd->IsIntersectionOrBend())
                    theirs[otherEnd->mNodeId] = {ownEnd->mNodeId, false};
            }
        }
    }

    // An end at which both networks have a node stays.
    bool GivesWay(const TCNode& ownEnd) const {
        return !ownEnd.IsIntersectionOrBend() && !mine[ownEnd.mNodeId].replace &&
               !isCommonEnd[ownEnd.mNodeId];
    }

    // What stood for an own node stands for what has come in its place.
    void FollowReplaced() {
        for (int id = 1; id <= other.mMaxNodeId; ++id)
            if (other.NetNode(id) && !theirs[id].replace) theirs[id].id = mine[theirs[id].id].id;
    }

    static void Renumber(TCNetwork& network, const Fates& fates) {
        TMergeRenumInfo renumber;
        for (int id = 1; id <= kMaxNodeId; ++id)
            renumber.newNde[id] = static_cast<int16_t>(fates[id].id);
        for (int id = 1; id <= network.mMaxNodeId; ++id)
            if (TCNode* node = network.NetNode(id))
                for (const auto& approach : node->mApproachs)
                    if (approach) approach->updateAdjs(renumber);
    }

    void CopyNodes() {
        for (int id = 1; id <= net.mMaxNodeId; ++id)
            if (net.NetNode(id) && mine[id].replace) {
                net.UndoAddInt(id, false);
                net.TakeNode(id);
            }
        for (int id = 1; id <= other.mMaxNodeId; ++id) {
            const TCNode* node = other.NetNode(id);
            if (!node || !theirs[id].replace) continue;
            const int place = theirs[id].id;
            if (net.NetNode(place))
                net.SaveForUndo(place);
            else
                net.UndoAddInt(place, true);
            auto copy = node->Duplicate(net);
            copy->SetNodeId(place);
            copy->AddToNodeCurrentChanges(dirSetLGs);
            net.setNode(place, std::move(copy));
        }
    }

    // A new node that lies on a straight street of ours, and is joined to an end of it, becomes a
    // part of that street.
    void BuildIntoStreets() {
        for (int id = 1; id <= other.mMaxNodeId; ++id) {
            const TCNode* added = IsNew(id) ? net.NetNode(theirs[id].id) : nullptr;
            for (int d = 1; added && d <= 9; ++d) {
                TCNode* end = net.NetNode(added->GetAdjacentNodeId(d));
                if (!end || end->FindApproachIdFromNode(added->mNodeId) != 0) continue;
                for (const auto& street : end->mApproachs) {
                    TCNode* far = street ? net.NetNode(street->mAppSourceNodeId) : nullptr;
                    if (!far || street->mApproachIsCurved || !IsBetween(*added, *end, *far))
                        continue;
                    LeadThrough(*end, added->mNodeId, *far);
                    break;
                }
            }
        }
    }

    bool IsNew(int id) const {
        return other.NetNode(id) && theirs[id].replace && counterpart[id] == 0;
    }

    bool IsBetween(const TCNode& node, const TCNode& from, const TCNode& to) const {
        const LineInfo street = LineBetween(from.mCNodePoint, to.mCNodePoint);
        const StationInfo at = PointToStation(street, node.mCNodePoint);
        const int radius = net.mInrtersectionRadius;
        return std::abs(at.offset) < radius && at.station > radius &&
               at.station < street.length - radius;
    }

    TCNode* NextOnTheWay(const TCNode& from, const TCNode& to) const {
        for (int d = 1; d <= 9; ++d)
            if (TCNode* next = net.NetNode(from.GetAdjacentNodeId(d));
                next && IsBetween(*next, from, to))
                return next;
        return nullptr;
    }

    void LeadThrough(TCNode& end, int first, TCNode& far) {
        TCNode* last = net.NetNode(first); // the other network may have more than one on the way
        while (TCNode* next = NextOnTheWay(*last, far)) last = next;
        if (last->FindApproachIdFromNode(far.mNodeId) == 0) {
            if (last->NumberOfNotNilApproaches() >= kMostLegs) return;
            last->AddApproachFromNode(far.mNodeId, end.mNodeId, true);
        }
        end.ChangeAdjacentNode(far.mNodeId, first);
        far.ChangeAdjacentNode(end.mNodeId, last->mNodeId);
        DivideEntriesOfWay(end, far);
        DivideEntriesOfWay(far, end);
    }

    void DivideEntriesOfWay(const TCNode& from, TCNode& to) const {
        std::vector<TCApproach*> parts;
        for (const TCNode* node = &from; node != &to;) {
            TCNode* next = NextOnTheWay(*node, to);
            if (!next) next = &to;
            TCApproach* part = next->GetApproach(next->FindApproachIdFromNode(node->mNodeId));
            if (!part) return;
            parts.push_back(part);
            node = next;
        }
        DivideEntries(parts);
    }

    // Every link ends up paired in both directions.
    void RepairLinks() {
        for (int id = 1; id <= net.mMaxNodeId; ++id) {
            TCNode* node = net.NetNode(id);
            if (!node) continue;
            node->SaveForUndo();
            node->AddToNodeCurrentChanges({dirTiming, dirSetLGs});
            for (int d = 1; d <= 9; ++d) {
                const int adjacentId = node->GetAdjacentNodeId(d);
                if (adjacentId == 0) continue;
                // two streets that have become one
                if (node->FindApproachIdFromNode(adjacentId) != d) {
                    node->RemoveApproach(d);
                    continue;
                }
                TCNode* adjacent = net.NetNode(adjacentId);
                if (adjacent && adjacentId != id && adjacent->FindApproachIdFromNode(id) != 0)
                    continue;
                const bool taken = !adjacent || adjacentId == id ||
                                   adjacent->NumberOfNotNilApproaches() >= kMostLegs ||
                                   (!node->IsIntersectionOrBend() &&
                                    adjacent->GetApproach(node->GetReverseApproachId(d)));
                if (taken)
                    node->RemoveApproachFromNode(adjacentId);
                else
                    adjacent->AddApproachFromNode(id, 0, false);
            }
        }
    }

    void CopyPlans() {
        ForPlans([this](int id, const auto& plan) {
            if (theirs[id].replace || options.Has(moTiming)) TakePlan(theirs[id].id, plan);
        });
        // A copied signal whose controller the other network did not list gets one of its own.
        for (int id = 1; id <= net.mMaxNodeId; ++id)
            if (TCNode* node = net.NetNode(id); node && node->IsSignal() && !node->Plan()) {
                std::shared_ptr<TCTimePlan> plan(
                    static_cast<TCTimePlan*>(net.Make(OT_TIME_PLAN).release()));
                plan->CreateB(&net, id, net);
                static_cast<TCSignal&>(*node).SetTimePlan(plan);
                node->AddToNodeCurrentChanges(dirSetPhases);
            }
    }

    TSNetwork& net;
    TCNetwork& other;
    sMergeOptions options;
    int selected;
    Fates mine, theirs;
    std::set<int> refused;                           // own intersections that have other legs
    IndexedArray<int, 1, kMaxNodeId> counterpart{};  // own node in the place of the other's
    IndexedArray<bool, 1, kMaxNodeId> isCommonEnd{}; // own node where a street of the other ends
    IndexedArray<bool, 1, kMaxNodeId> copied{};      // numbers that the other network's nodes take
};

void MergeTexts(TCNetwork& net, const TCNetwork& other, sMergeOptions options) {
    if (options.Has(moVolume)) {
        net.dataDateDisp = other.dataDateDisp;
        net.dataTimeDisp = other.dataTimeDisp;
        net.dataDate = other.dataDate;
        net.dataTime = other.dataTime;
    }
    if (options.Has(moLane)) net.altern = other.altern;
    if (options.Has(moTiming)) net.dataTiming = other.dataTiming;
    net.FileDesc = other.FileDesc;
    net.analyst = other.analyst;
}

} // namespace

bool TSNetwork::MergeFile(const std::filesystem::path& file, sMergeOptions options) {
    IEditorHost quiet;
    TSNetwork other(quiet);
    if (other.LoadFile(file) == LoadResult::Failed) {
        Host().Warn("File '" + FromDisplay(file.string()) + "' does not exist or can't be read.");
        return false;
    }
    const auto refuse = [this](const char* category, const char* text) {
        Host().Log(category, text);
        return false;
    };
    if (options.Has(moTemplate)) other.convertUnits(mIsMetric != 0);
    if ((mIsMetric != 0) != (other.mIsMetric != 0))
        return refuse("Merge File", "Both files must use same units.");
    const int selected = Editor().CurrentNode();
    if (options.Has(moTemplate)) {
        if (selected < 1) return refuse("Merge", "No node selected, data not merged.");
        if (other.CountIntersections() > 1)
            return refuse("Merge",
                          "Template should not contain more than one node, data not merged.");
    }
    NetTrans trans(*this);
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (NetNode(id)) SaveForUndo(id);
    const BusyHost busy(Host(), "Merge File");
    bool merged = false;
    try {
        const auto merge = std::make_unique<NetworkMerge>(*this, other, options, selected);
        merged = options.Has(moByID) ? merge->ByNumber() : merge->ByPlace();
        if (merged) {
            // it stays the same network, whose map is not read from its file again
            AddToNetworkCurChanges({NET_CHANGED_DELETED_NODE, NET_CHANGED_NET_SETTINGS});
            if (options.Has(moScenario)) MergeTexts(*this, other, options);
            WriteTIAVolumeStructure(mTIALines.has_value()); // the other file's study stays there
        }
    } catch (const std::exception& problem) { // what was merged before is a step that can be undone
        Host().Log("Merge", problem.what());
        Host().Warn("File '" + FromDisplay(file.string()) + "' does not exist or can't be read.");
    }
    trans.end();
    return merged;
}

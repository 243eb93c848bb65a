#include "NodeImage.h"
#include "InParallel.h"
#include "PonNodeUnit.h"
#include <cstring>
#include <mutex>
#include <string_view>
#include <utility>

namespace {

// ---- a part as a sequence of pieces ----

template <typename Piece> void Number(Piece& piece, uint32_t number) {
    piece(std::as_bytes(std::span(&number, 1)));
}
template <typename Piece> void Text(Piece& piece, const std::string& text) {
    Number(piece, static_cast<uint32_t>(text.size()));
    piece(std::as_bytes(std::span(text)));
}

template <typename Piece> void Pieces(const TCNode& node, Piece piece) {
    Number(piece, node.objectType());
    piece(node.Bytes());
    Text(piece, node.description);
}

template <typename Piece> void Pieces(const TCApproach& approach, Piece piece) {
    piece(approach.Bytes());
    Text(piece, approach.mApproachName);
    for (const auto& group : approach.lngrps) {
        Number(piece, group != nullptr);
        if (group) piece(group->Bytes());
    }
}

template <typename Piece> void Pieces(const TCTimePlan& plan, Piece piece) {
    piece(plan.Bytes());
    for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
        const TCPhase* object = plan.GetCPhaseObject(phase);
        Number(piece, object != nullptr);
        if (object) piece(object->Bytes());
    }
}

template <typename Object> std::string BytesOf(const Object& object) {
    std::string bytes;
    Pieces(object, [&bytes](std::span<const std::byte> piece) {
        bytes.append(reinterpret_cast<const char*>(piece.data()), piece.size());
    });
    return bytes;
}

template <typename Object> bool IsEqual(const Object& object, std::string_view bytes) {
    bool equal = true;
    Pieces(object, [&](std::span<const std::byte> piece) {
        equal = equal && piece.size() <= bytes.size() &&
                std::memcmp(piece.data(), bytes.data(), piece.size()) == 0;
        if (equal) bytes.remove_prefix(piece.size());
    });
    return equal && bytes.empty();
}

class PartReader {
public:
    explicit PartReader(std::string_view part) : rest(part) {}
    void Block(TBaseClass& object) { Take(object.Block()); }
    uint32_t Number() {
        uint32_t number = 0;
        Take(std::as_writable_bytes(std::span(&number, 1)));
        return number;
    }
    std::string Text() {
        std::string text(Number(), '\0');
        Take(std::as_writable_bytes(std::span(text)));
        return text;
    }

private:
    void Take(std::span<std::byte> piece) {
        std::memcpy(piece.data(), rest.data(), piece.size());
        rest.remove_prefix(piece.size());
    }
    std::string_view rest;
};

const TCTimePlan* OwnPlan(const TCNode& node) {
    const TCTimePlan* plan = node.Plan();
    return plan && plan->mTimePlanNodesIds[1] == node.mNodeId ? plan : nullptr;
}

} // namespace

// ---- from a node ----

NodeImage::NodeImage(const TCNode* node, const NodeImage& former) {
    if (!node) return;
    const auto keep = [&](std::size_t part, const auto* object) {
        if (!object) return;
        const auto& before = former.parts[part];
        parts[part] = before && IsEqual(*object, *before)
                          ? before
                          : std::make_shared<const std::string>(BytesOf(*object));
    };
    keep(0, node);
    for (int d = 1; d <= 9; ++d) keep(static_cast<std::size_t>(d), node->GetApproach(d));
    keep(kPlan, OwnPlan(*node));
}

bool NodeImage::Shows(const TCNode* node) const {
    if (!node) return !Exists();
    const auto same = [this](std::size_t part, const auto* object) {
        return object ? parts[part] && IsEqual(*object, *parts[part]) : !parts[part];
    };
    for (int d = 1; d <= 9; ++d)
        if (!same(static_cast<std::size_t>(d), node->GetApproach(d))) return false;
    return same(0, node) && same(kPlan, OwnPlan(*node));
}

// ---- back into the network ----

namespace {

bool PutBackLaneGroups(TCApproach& approach, PartReader& part) {
    bool other = false;
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
        const bool exists = part.Number() != 0;
        if (exists != (approach.GetLaneGroup(movement) != nullptr)) {
            std::unique_ptr<TCLaneGroup> group;
            if (exists) {
                group.reset(
                    static_cast<TCLaneGroup*>(approach.ApproachNet().Make(OT_LG).release()));
                group->CreateB(&approach, movement, approach.ApproachNet());
            }
            approach.SetLaneGroup(movement, std::move(group));
            other = true;
        }
        if (exists) part.Block(*approach.GetLaneGroup(movement));
    }
    return other;
}

} // namespace

bool NodeImage::PutBack(TCNetwork& net, int id) const {
    if (!Exists()) return net.TakeNode(id) != nullptr;
    PartReader own(*parts[0]);
    const auto kind = static_cast<eObjType>(own.Number());
    TCNode* node = net.NetNode(id);
    bool other = !node || node->objectType() != kind;
    if (other) {
        net.TakeNode(id); // it leaves its plan before the new one gets its own
        node = &net.Build(kind, id);
    }
    own.Block(*node);
    node->description = own.Text();
    for (int d = 1; d <= 9; ++d) {
        const auto& stored = parts[static_cast<std::size_t>(d)];
        if (!stored) {
            other = other || node->GetApproach(d);
            node->SetApprch(d, nullptr);
            continue;
        }
        other = other || !node->GetApproach(d);
        TCApproach& approach =
            node->GetApproach(d) ? *node->GetApproach(d) : node->CreateApproach(d);
        PartReader part(*stored);
        part.Block(approach);
        approach.mApproachName = part.Text();
        approach.mNewApproachLanesNumber = -1;
        other = PutBackLaneGroups(approach, part) || other;
    }
    return other;
}

void NodeImage::PutBackPlan(TCNetwork& net, int id) const {
    if (!parts[kPlan]) return;
    TimePlanBlock stored;
    std::memcpy(&stored, parts[kPlan]->data(), sizeof stored);
    const std::vector<int> ids(stored.mTimePlanNodesIds.data(),
                               stored.mTimePlanNodesIds.data() + stored.mTimePlanNodeNumber);
    std::shared_ptr<TCTimePlan> plan = net.NetNode(id)->GetTimePlan();
    if (!plan || !std::ranges::equal(plan->NodeIds(), ids)) {
        plan.reset(static_cast<TCTimePlan*>(net.Make(OT_TIME_PLAN).release()));
        plan->CreateB(&net, id, net);
        for (const int listed : ids) {
            TCNode* node = net.NetNode(listed);
            if (!node || !node->IsSignal()) continue;
            if (node->Plan()) node->Plan()->RemoveRef(listed);
            static_cast<TCSignal&>(*node).SetTimePlan(plan);
        }
    }
    PartReader part(*parts[kPlan]);
    part.Block(*plan);
    for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
        auto& object = plan->mTimePlanPhases[phase];
        if (part.Number() == 0) {
            object.reset();
            continue;
        }
        if (!object) {
            object.reset(static_cast<TCPhase*>(net.Make(OT_PHASE).release()));
            object->CreateB(plan.get(), phase, net);
        }
        part.Block(*object);
    }
}

// ---- all nodes ----

// Every byte of a large network is read, which is mostly waiting for memory: several threads wait
// side by side.
void NetworkImage::ForDiffering(const TCNetwork& net,
                                const std::function<void(int id)>& action) const {
    const auto compare = [&](int id) {
        if (!(*this)[id].Shows(net.NetNode(id))) action(id);
    };
    ForNumbersInParallel(1, net.mMaxNodeId, compare);
    for (int id = net.mMaxNodeId + 1; id <= kMaxNodeId; ++id) compare(id);
}

void NetworkImage::Take(const TCNetwork& net) {
    nodes.resize(kMaxNodeId + 1);
    ForDiffering(net, [&](int id) { Exchange(id, NodeImage(net.NetNode(id), (*this)[id])); });
}

std::set<int> NetworkImage::DifferingNodes(const TCNetwork& net) const {
    std::set<int> ids;
    std::mutex guard;
    ForDiffering(net, [&](int id) {
        const std::lock_guard lock(guard);
        ids.insert(id);
    });
    return ids;
}

std::set<int> NetworkImage::PutBack(TCNetwork& net) const {
    const std::set<int> changed = DifferingNodes(net);
    for (const int id : changed)
        if ((*this)[id].PutBack(net, id) && (*this)[id].Exists()) net.NodeReplaced(id);
    for (const int id : DifferingNodes(net)) (*this)[id].PutBackPlan(net, id);
    return changed;
}

const NodeImage& NetworkImage::operator[](int id) const {
    return nodes[static_cast<std::size_t>(id)];
}

NodeImage NetworkImage::Exchange(int id, NodeImage image) {
    return std::exchange(nodes[static_cast<std::size_t>(id)], std::move(image));
}

#include "Moments.h"
#include "MapFigures.h"
#include "PonNodeSUnit.h"
#include <cstring>

// ---- the stored fields, by name ----

struct StoredField {
    const char* name;
    std::size_t offset, size;
    bool isOverridable;
    std::string (*text)(const std::byte* field);
};
struct StoredBlock {
    const char* name;
    std::vector<StoredField> fields;
};

namespace {

template <typename T> std::string Text(const T& value) {
    if constexpr (std::is_same_v<T, SIM_Overridable>)
        return std::to_string(OverridableValue(value)) + (IsOverridden(value) ? "*" : "");
    else if constexpr (std::is_enum_v<T>)
        return std::to_string(static_cast<int>(value));
    else if constexpr (std::is_arithmetic_v<T>)
        return std::to_string(value);
    else if constexpr (requires { value.str(); })
        return value.str();
    else if constexpr (requires { value.x; })
        return std::to_string(value.x) + '/' + std::to_string(value.y);
    else if constexpr (requires { value.blocks; })
        return Text(value.blocks);
    else if constexpr (requires { value.ids; })
        return Text(value.ids);
    else if constexpr (requires { value.items; }) {
        std::string all;
        for (const auto item : value.items) all += (all.empty() ? "" : " ") + Text(item);
        return all;
    } else
        return "...";
}

template <typename T> std::string TextOf(const std::byte* field) {
    T value;
    std::memcpy(&value, field, sizeof value);
    return Text(value);
}

template <typename T> struct IsOverridableField : std::is_same<T, SIM_Overridable> {};
template <int First, int Last>
struct IsOverridableField<IndexedArray<SIM_Overridable, First, Last>> : std::true_type {};

const StoredBlock& BlockOf(eObjType type) {
    static std::map<std::string, StoredBlock> blocks = [] {
        std::map<std::string, StoredBlock> all;
#define FIELD(block, field)                                                                        \
    all[#block].fields.push_back({#field, offsetof(block, field), sizeof(block::field),            \
                                  IsOverridableField<decltype(block::field)>::value,               \
                                  &TextOf<decltype(block::field)>});
#include "StoredFields.inc"
#undef FIELD
        return all;
    }();
    const auto block = [](const char* key, const char* name) {
        blocks[key].name = name;
        return &blocks[key];
    };
    switch (type) {
    case OT_APP: return *block("ApproachBlock", "street");
    case OT_LG: return *block("LaneGroupBlock", "movement");
    case OT_PHASE: return *block("PhaseBlock", "phase");
    case OT_TIME_PLAN: return *block("TimePlanBlock", "plan");
    default: return *block("NodeBlock", "node");
    }
}

// What stands among the stored fields without being an input; what an analysis fills in until the
// user enters it has a mark beside it that is one.
bool IsCalculated(std::string_view field) {
    constexpr std::string_view kCalculated[] = {"mPHFAdjustedVol",
                                                "mAssignedSharedVolumes",
                                                "mLaneGroupDelay",
                                                "stops",
                                                "vehsCutoff",
                                                "lostTime10",
                                                "fromVol",
                                                "SinkFromVol",
                                                "FFRT1000Perm",
                                                "mLGTotalVolume",
                                                "FRPB",
                                                "FLPB",
                                                "blockDelay",
                                                "mExtendedSplit",
                                                "mPhaseOffset",
                                                "mNaturalCycle",
                                                "mHCM2010CrosswalkWidthInFeet",
                                                "mHCM6thCrosswalkWidthInFeet"};
    return std::ranges::count(kCalculated, field) > 0 ||
           (field.find("TWSC") != field.npos && field.find("UserChanged") == field.npos);
}

// ---- taking a state ----

void AddFigures(Moment& state, TSNetwork& net) {
    net.CalcNetMOEs(0);
    net.CalcNatCycs(0);
    IMapFigures* analyses = net.Figures();
    const auto shown = net.mMapDiagramType;
    for (const auto& [diagram, name] :
         {std::pair(ttHCM2010Delay, "HCM 2010 delay"), std::pair(ttHCM2010VC, "HCM 2010 v/c"),
          std::pair(ttHCM6thDelay, "HCM 6th delay"), std::pair(ttHCM6thVC, "HCM 6th v/c")}) {
        net.mMapDiagramType = diagram;
        analyses->PrepareDiagrams(net);
        for (auto& [id, node] : state)
            ForEachLaneGroup(*net.NetNode(id), [&](const TCLaneGroup& group) {
                node.figures[name] += analyses->RowText(group) + ' ';
            });
    }
    net.mMapDiagramType = shown;
}

} // namespace

Moment MomentOf(TSNetwork& net, Analysed analysed) {
    Moment state;
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (net.NetNode(id)) state[id];
    if (analysed == Analysed::Yes) AddFigures(state, net); // first: some are stored
    for (auto& [id, found] : state) {
        const auto add = [&found = found](const std::string& key, const TBaseClass& object) {
            const auto bytes = object.Bytes();
            found.objects[key] = {&BlockOf(object.objectType()), {bytes.begin(), bytes.end()}};
        };
        const TCNode& node = *net.NetNode(id);
        add("", node);
        found.figures["description"] = node.description;
        for (const auto& leg : node.mApproachs) {
            if (!leg) continue;
            const std::string from = std::to_string(leg->mAppSourceNodeId);
            add(from, *leg);
            found.figures["street names"] += leg->mApproachName + ", ";
            for (const auto& group : leg->lngrps)
                if (group) add(from + " > " + std::to_string(group->mDestinationNodeId), *group);
        }
        const TCTimePlan* plan = node.Plan();
        if (!plan) continue;
        add("plan", *plan);
        for (int phase = 1; phase <= kMaxPhaseId; ++phase)
            if (const TCPhase* one = plan->GetCPhaseObject(phase))
                add("phase " + std::to_string(phase), *one);
    }
    return state;
}

// ---- comparing two ----

namespace {

class Comparison {
public:
    explicit Comparison(const std::set<int>& edited) : edited(edited) {}

    void Nodes(const Moment& before, const Moment& after) {
        for (const auto& [id, node] : before)
            if (const auto now = after.find(id); now != after.end())
                Node(id, node, now->second);
            else
                Note(id, "node", "a node", "", "gone", true);
        for (const auto& [id, node] : after)
            if (!before.contains(id)) Note(id, "node", "a node", "new", "", true);
    }
    Changes changes;

private:
    void Node(int id, const NodeState& before, const NodeState& after) {
        nearby = IsNear(before) || IsNear(after);
        for (const auto& [key, object] : before.objects)
            if (const auto now = after.objects.find(key); now == after.objects.end())
                Note(id, key, std::string("a ") + object.block->name, "", "gone", true);
            else if (now->second.bytes != object.bytes)
                Object(id, key, object, now->second);
        for (const auto& [key, object] : after.objects)
            if (!before.objects.contains(key))
                Note(id, key, std::string("a ") + object.block->name, "", "new", true);
        for (const auto& [name, text] : before.figures) {
            const auto now = after.figures.find(name);
            if (const std::string is = now == after.figures.end() ? "" : now->second; is != text)
                Note(id, "", name, text, is, !name.starts_with("HCM"));
        }
    }

    bool IsNear(const NodeState& node) const {
        return std::ranges::any_of(
            edited, [&](int id) { return node.objects.contains(std::to_string(id)); });
    }

    void Object(int id, const std::string& key, const StoredObject& before,
                const StoredObject& after) {
        for (const StoredField& field : before.block->fields) {
            const std::byte *was = before.bytes.data() + field.offset,
                            *is = after.bytes.data() + field.offset;
            if (std::memcmp(was, is, field.size) == 0) continue;
            const std::string from = field.text(was), to = field.text(is);
            const bool calculated = IsCalculated(field.name) ||
                                    (field.isOverridable && (from + to).find('*') == to.npos);
            Note(id, key, std::string(before.block->name) + ' ' + field.name, from, to,
                 !calculated);
        }
    }

    void Note(int id, const std::string& key, const std::string& what, const std::string& was,
              const std::string& is, bool isInput) {
        // a street belongs to both its ends
        const bool isEdited = edited.contains(id) || std::ranges::any_of(edited, [&](int other) {
                                  return key == std::to_string(other);
                              });
        const Where where = isEdited ? Where::Here : nearby ? Where::NextToIt : Where::Elsewhere;
        const std::string place = std::to_string(id) + (key.empty() ? "" : ": " + key) + ' ';
        Change& change =
            changes.try_emplace({where, id, what}, Change{isInput, place + was + " -> " + is})
                .first->second;
        change.isInput |= isInput;
        change.now = std::hash<std::string>()(std::to_string(change.now) + place + is);
    }

    const std::set<int>& edited;
    bool nearby = false; // the node at work lies next to an edited one
};

} // namespace

Changes ChangesBetween(const Moment& before, const Moment& after, const std::set<int>& edited) {
    Comparison comparison(edited);
    comparison.Nodes(before, after);
    return std::move(comparison.changes);
}

#include "AnalysisInputs.h"
#include "InParallel.h"
#include "PonNodeSUnit.h"
#include "UpstreamWalk.h"
#include <string_view>

namespace {

class Fingerprint {
public:
    void Mix(uint64_t part) {
        value = (value ^ part) * 0x9E3779B97F4A7C15;
        value ^= value >> 29;
    }
    template <typename Block> void MixBytes(const Block& block) { // of a type without gaps
        Mix(std::hash<std::string_view>()({reinterpret_cast<const char*>(&block), sizeof block}));
    }
    uint64_t Value() const { return value | 1; }

private:
    uint64_t value = 1;
};

uint64_t OfSettings(NetworkBlock settings) {
    // How the network is looked at, and how large it is, changes no result.
    settings.mMaxNodeId = settings.mNetMinX = settings.mNetMaxX = settings.mNetMinY =
        settings.mNetMaxY = 0;
    settings.mNetworkScreenPoint = {};
    settings.mFeetPer4Points = 0;
    settings.mMapNodeInfoType = settings.mMapDiagramType = 0;
    Fingerprint print;
    print.MixBytes(settings);
    return print.Value();
}

// With the greens as they run, which carry what happens further upstream.
void MixTiming(Fingerprint& print, const TSTimePlan& plan) {
    print.MixBytes<TimePlanBlock>(plan);
    for (int scenario = 1; scenario <= kScenarios; ++scenario)
        print.MixBytes(plan.actCycles[scenario]);
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        const TSPhase* phase = plan.GetPhaseObject(id);
        if (!phase) continue;
        print.MixBytes<PhaseBlock>(*phase);
        for (int scenario = 1; scenario <= kScenarios; ++scenario)
            print.MixBytes(std::array{phase->actinfo[scenario].mActInfoPhaseOffset,
                                      phase->actinfo[scenario].GetSplit()});
    }
}

uint64_t OfNode(const TCNode& node) {
    Fingerprint print;
    print.Mix(node.objectType());
    print.MixBytes<NodeBlock>(node);
    ForEachApproach(node, [&](const ApproachBlock& approach) { print.MixBytes(approach); });
    ForEachLaneGroup(node, [&](const TSLaneGroup& group) {
        LaneGroupBlock inputs = group;
        // measures, which no analysis reads
        inputs.mLaneGroupDelay = inputs.blockDelay = inputs.stops = inputs.vehsCutoff = 0;
        print.MixBytes(inputs);
        print.MixBytes(group.mLGPhaseSatFlowRate);
    });
    if (node.Plan()) MixTiming(print, static_cast<const TSTimePlan&>(*node.Plan()));
    return print.Value();
}

} // namespace

AnalysisInputs::AnalysisInputs(const TCNetwork& network)
    : net(network), settings(OfSettings(network)), nodes(kMaxNodeId + 1), streets(kMaxNodeId + 1) {}

uint64_t AnalysisInputs::OfNodeAlone(int id) {
    const TCNode* node = net.NetNode(id);
    if (!node) return 0;
    uint64_t& known = nodes[static_cast<std::size_t>(id)];
    if (known == 0) known = OfNode(*node);
    return known;
}

void AnalysisInputs::ReadAllNodes() {
    ForNumbersInParallel(1, net.mMaxNodeId, [this](int id) {
        if (OfNodeAlone(id) != 0 && net.NetNode(id)->IsIntersection()) StreetsTo(*net.NetNode(id));
    });
}

void AnalysisInputs::Reread(const TCNode& node) {
    nodes[static_cast<std::size_t>(node.mNodeId)] = 0;
}

const AnalysisInputs::Streets& AnalysisInputs::StreetsTo(const TCNode& intersection) {
    Streets& known = streets[static_cast<std::size_t>(intersection.mNodeId)];
    if (!known.nodes.empty()) return known;
    known.nodes.push_back(intersection.mNodeId);
    Fingerprint travel;
    ForEachApproach(intersection, [&](const TCApproach& approach) {
        for (const int id : NodesOnWayUpstream(intersection, approach.mApproachId))
            known.nodes.push_back(id);
        // To the next signal, all editions follow a street straight on instead of by its signs.
        int entry = 0, distance = 0;
        known.nodes.push_back(
            intersection.FindNextIntersection(approach.mApproachId, entry, false));
        travel.MixBytes(std::array{
            intersection.GetTimeDistEx(approach.mApproachId, distance, false), distance});
    });
    known.travel = travel.Value();
    return known;
}

uint64_t AnalysisInputs::Of(const TCNode& intersection) {
    const Streets& around = StreetsTo(intersection);
    Fingerprint print;
    print.Mix(settings);
    print.Mix(around.travel);
    for (const int id : around.nodes) print.Mix(OfNodeAlone(id));
    return print.Value();
}

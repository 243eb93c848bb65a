#include "NodeFigures.h"
#include "DrawnNetwork.h"
#include "HcmSignalAnalysis.h"
#include "NodeCompliance.h"
#include "NumberTexts.h"
#include "PonApproachIds.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "RoundaboutCalc.h"
#include "StopAnalysis.h"
#include "UnsigAnalysis.h"

namespace {

const std::string kError = "Err", kNotAvailable = "N/A", kNoDelay = "-";

template <typename Of> std::vector<NodeFigures::Row> RowsOf(const TCNode& node, Of figuresOf) {
    std::vector<NodeFigures::Row> rows;
    ForEachLaneGroup(node, [&](const TSLaneGroup& group) {
        rows.push_back({group.mLaneGroupApproachId, group.mLaneGroupDirection, figuresOf(group)});
    });
    return rows;
}

// ---- HCM 2000 ----

Figures Hcm2000StopRow(const TSLaneGroup& group) {
    if (group.mLaneGroupDirection == LN_U_TURN) return {}; // it is in another row
    const auto below = [](double limit, int decimals, double value) {
        return value < 0 || value >= limit ? kError : FloatToStrErr(decimals, value);
    };
    return {.delay = below(1000, 1, group.UNS_Delay),
            .ratio = below(THCMUnsigAnalysis::kNoCapacity, 2, group.uns_volCap)};
}

Figures Hcm2000RoundaboutRow(const TSLaneGroup& group) {
    constexpr double kMostCrossing = 1200; // vehicles per hour that the method covers
    const TSApproach& entry = group.SLaneGroupSApproach();
    if (group.mLaneGroupDirection != entry.FindPrimeDirection()) return {};
    return {.ratio = FloatToStrErr(2, entry.UNS_Vc[1]) +
                     (entry.UNS_VolCrossing > kMostCrossing ? "*" : "")};
}

// ---- signals ----

template <class E> Figures SignalRow(const SignalResults<E>& results, const TSLaneGroup& group) {
    constexpr float kLongestDelay = 999.9F;
    const int movement =
        results.ApproachMovementToNema(group.mLaneGroupApproachId, group.mLaneGroupDirection);
    if (movement == 0) return {kNotAvailable, kNotAvailable, kNotAvailable};
    if (const auto turn = IslandTurn::Of<E>(group))
        return {.delay = FixedToStr(Round(turn->delay.value_or(0) * 10.0), 1),
                .level = turn->delay ? turn->Level() : kNotAvailable,
                .ratio = kNotAvailable};
    const float delay = results.GetControlDelay(movement),
                ratio = results.GetVolumeToCapacity(movement);
    const bool hasLevel = delay != 0 || (E::is6th && results.IntCapacityN[1][movement] != 0);
    return {.delay = delay > kLongestDelay ? kError : FixedToStr(Round(delay * 10.0), 1),
            .level = hasLevel ? results.LevelOfMovement(movement) : kNotAvailable,
            .ratio = ratio != 0 ? FixedToStr(Round(ratio * 100.0), 2) : kNotAvailable};
}

template <class E> NodeFigures SignalFigures(const TSSignal& analysed, SignalMethod method) {
    const SignalResults<E>& results = SignalResults<E>::Of(analysed);
    const char* const remark = UTurnsLeftOut(analysed) > 0 ? " without U-turns" : "";
    NodeFigures figures{{FloatToStrErr(1, results.NodeDelay()) + remark,
                         results.LOSByDelay(results.NodeDelay()) + remark}};
    if (method != SignalMethod::Hcm6thModel)
        figures.rows =
            RowsOf(analysed, [&](const TSLaneGroup& group) { return SignalRow(results, group); });
    return figures;
}

// ---- stop signs ----

// Of the lanes that the engine has given a movement, the one with the longest delay. A lane that
// never moves has a negative one.
template <typename Uses, typename Delay>
std::optional<int> WorstLaneOf(int lanes, Uses isUsed, Delay delayOf) {
    constexpr int kLanesOfRecord = 10;
    const auto waitIn = [&](int lane) {
        const double delay = delayOf(lane);
        return delay < 0 ? std::numeric_limits<double>::infinity() : delay;
    };
    std::optional<int> worst;
    for (int lane = 0; lane < std::min(lanes, kLanesOfRecord); ++lane)
        if (isUsed(lane) && (!worst || waitIn(lane) > waitIn(*worst))) worst = lane;
    return worst;
}

template <typename Text> Figures AllThree(Text text) {
    return {text(sdtDelay), text(sdtLevelOfService), text(sdtVolumeToCapacity)};
}

Figures AllWayRow(const HCM6th_AWSC_IN& record, const TSLaneGroup& group) {
    const HCM6thApproachInformation* leg =
        AllWaySupport::GetCurrentApproach(group.mLaneGroupApproachId, record);
    if (!leg) return {};
    const std::string_view exit =
        kApproachNames[static_cast<std::size_t>(group.mDestinationApproachId)];
    const auto& ways = leg->sortedApproachesRecordNames;
    const auto way = std::ranges::find(ways, exit, &CompassName::view) - std::begin(ways);
    const auto lane = WorstLaneOf(
        way < std::ssize(ways) ? leg->numberOfLanes : 0,
        [&](int index) { return leg->table_Relationship_Movement_Lane[index][way] != 0; },
        [&](int index) { return leg->lanesAtIntersection[index].laneControlDelay; });
    return AllThree([&](StopDataType type) {
        return AllWaySupport::LaneText(lane ? &leg->lanesAtIntersection[*lane] : nullptr, type);
    });
}

Figures TwoWayRow(const HCM6th_TWSC_IN& record, const TSLaneGroup& group) {
    const HCM6thApproachInformationT* leg =
        TwoWayResults::GetCorrespondingApproach(group.mLaneGroupApproachId, record);
    if (!leg) return {kNotAvailable, kNotAvailable, kNotAvailable};
    const HCM6thMovementInformationT& movement = TwoWayResults::MovementSlotOfLaneGroup(
        *leg, group.LaneGroupApproach(), group.mLaneGroupDirection);
    const int turn = &movement == &leg->movementRight ? 2 : &movement == &leg->movementThru;
    const auto lane = WorstLaneOf(
        leg->numberOfLanes,
        [&](int index) { return leg->table_MovementsPresentInLane[index][turn] != 0; },
        [&](int index) { return leg->delayMinorApproach_Lane[index]; });
    return AllThree([&](StopDataType type) {
        return TwoWayResults::GetDataToBeDisplayedForCurrentLaneGroup(
            *leg, lane.value_or(-1), group.LaneGroupApproach(), type, group.mLaneGroupDirection);
    });
}

NodeFigures AllWayFigures(const TCNode& node, const HCM6th_AWSC_IN* record) {
    if (!record) return {};
    const HCM6thIntersectionInformation& results = record->IntersectionInformation;
    return {{FloatToStrErr(1, results.controlDelay_intersection),
             {results.levelOfService_intersection}},
            RowsOf(node, [&](const TSLaneGroup& group) { return AllWayRow(*record, group); })};
}

// The method gives the whole intersection no level of service.
NodeFigures TwoWayFigures(const TCNode& node, const HCM6th_TWSC_IN* record) {
    if (!record) return {};
    const double delay = record->IntersectionInformation.controlDelay_intersection;
    return {{delay < 0 ? kNoDelay : FloatToStrErr(1, delay)},
            RowsOf(node, [&](const TSLaneGroup& group) { return TwoWayRow(*record, group); })};
}

// ---- roundabouts ----

// A leg's figures stand once: with its left turn, or the first movement that it has instead.
bool CarriesFiguresOfLeg(const TSLaneGroup& group) {
    for (const int movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN})
        if (group.LaneGroupApproach().IsLaned(movement))
            return movement == group.mLaneGroupDirection;
    return false;
}

template <class E> NodeFigures RoundaboutFigures(TSNetwork& network, const TCNode& node) {
    RoundaboutCalc<E> circle(network.Drawn().Terrain());
    if (!circle.Analyse(node.mNodeId).empty()) return {};
    const auto row = [&](const TSLaneGroup& group) -> Figures {
        const HCM2010_SIM_RoundaboutLeg& leg = circle.mRoundaboutLegs[group.mLaneGroupApproachId];
        if (!CarriesFiguresOfLeg(group)) return {};
        return {FloatToStrErr(1, leg.mApproachDelay), leg.mApproachLOS,
                FloatToStrErr(3, leg.mRoundaboutLanes[RB_LEFT_LANE].mVolumeToCapacity)};
    };
    return {{FloatToStrErr(1, circle.mRoundaboutDelay), circle.mRoundaboutLOS}, RowsOf(node, row)};
}

} // namespace

// Only an all-way stop has a delay of the whole intersection.
NodeFigures Hcm2000Figures(TCUnsig& node) {
    PerformUnsigCalc(node);
    const Figures unsignalised{"U", "U"};
    switch (node.UNS_IntType) {
    case uAllWay:
        return {{FloatToStrErr(1, node.mNodeDelay), {UnsigLOSByDelay(node.mNodeDelay)}},
                RowsOf(node, Hcm2000StopRow)};
    case u2WayNS:
    case u2WayEW: return {unsignalised, RowsOf(node, Hcm2000StopRow)};
    case uCircle: return {unsignalised, RowsOf(node, Hcm2000RoundaboutRow)};
    default: return {unsignalised};
    }
}

template <class E>
EditionFigures<E>::EditionFigures(TSNetwork& net, TCNode& intersection, SignalMethod signalMethod,
                                  SignalParameters<E>& parameters)
    : network(net), node(intersection), method(signalMethod) {
    if (TSSignal* analysed = AsSignal(&node))
        signal.emplace(*analysed, SignalCaller{method, UserIs::Absent}, parameters);
}

template <class E> void EditionFigures<E>::Compute() {
    if (signal) signal->Compute();
}

template <class E> NodeFigures EditionFigures<E>::Finish() {
    switch (HCM6thNodeKind(node)) {
    case HcmNodeKind::Signal:
        return signal->Finish().empty() ? SignalFigures<E>(*AsSignal(&node), method)
                                        : NodeFigures();
    case HcmNodeKind::AllWayStop:
        return AllWayFigures(node, StopAnalysis<E>::RunAllWay(node).allWay.get());
    case HcmNodeKind::TwoWayStop:
        return TwoWayFigures(node, StopAnalysis<E>::RunTwoWay(node).twoWay.get());
    case HcmNodeKind::Roundabout: return RoundaboutFigures<E>(network, node);
    case HcmNodeKind::None: break;
    }
    return {};
}

template class EditionFigures<Hcm2010>;
template class EditionFigures<Hcm6th>;

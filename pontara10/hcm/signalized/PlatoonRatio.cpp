#include "PlatoonRatio.h"
#include "Coordination.h"
#include "HcmRounding.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"
#include "UpstreamWalk.h"
#include "UsUnits.h"
#include <algorithm>

namespace {

int Nearest(double value) {
    return static_cast<int>(std::clamp(roundHalfUp(value), -1e9, 1e9));
}

// ---- the platoon ----

template <typename Test> int FirstApproachThat(const TCNode& node, Test test) {
    for (const auto& leg : node.mApproachs)
        if (leg && test(*leg)) return leg->mApproachId;
    return 0;
}

int ApproachOnFreeRouteTo(const TCNode& node, const TCNode& target) {
    return FirstApproachThat(node, [&](const TCApproach& leg) {
        return ReachesNodeAlongFreeRoute(target.mNodeId, node, leg.mAppSourceNodeId);
    });
}

int ApproachWhoseWalkEndsAt(const TCNode& node, const TCNode& target) {
    return FirstApproachThat(node, [&](const TCApproach& leg) {
        return FindUpstreamNode(node, leg.mApproachId) == &target;
    });
}

const TCLaneGroup* GroupToOppositeLeg(const TCNode& node, int approach) {
    const int beyond = node.GetAdjacentNodeId(node.FindClassicThruApproachId(approach));
    for (int movement = LN_LEFT_TURN_2; movement <= LN_RIGHT_TURN_2 && beyond != 0; ++movement)
        if (const TCLaneGroup* group = node.GetLG(approach, movement);
            group && group->mDestinationNodeId == beyond)
            return group;
    return nullptr;
}

// Those who leave the signal `up` in a platoon
const TCLaneGroup* GroupThatLeavesFor(const TCNode& node, const TCNode& up) {
    return GroupToOppositeLeg(up, up.FindClassicThruApproachId(ApproachOnFreeRouteTo(up, node)));
}

// Seconds between the vehicles of a platoon, by its speed in feet a second.
double TimeGap(int speed) {
    struct Point {
        int speed;
        double gap;
    };
    constexpr Point kGaps[] = {{0, 0.5},   {9, 0.86}, {10, 0.9}, {15, 1.03},
                               {25, 1.35}, {30, 1.4}, {40, 1.5}, {50, 1.6}};
    for (std::size_t i = 1; i < std::size(kGaps); ++i) {
        const Point &from = kGaps[i - 1], &to = kGaps[i];
        if (speed <= to.speed)
            return from.gap + (to.gap - from.gap) * (speed - from.speed) / (to.speed - from.speed);
    }
    return std::end(kGaps)[-1].gap;
}

int FeetPerSecond(const TCApproach& approach) {
    const double mph =
        approach.mApproachSpeed * (approach.ApproachNet().mIsMetric ? us_units::kMphPerKmh : 1);
    return Nearest(Nearest(mph) * 1.46667);
}

// ---- the greens ----

// The last even phase that protects the lane group; 0 for none.
int CoordinatedPhase(const TCLaneGroup* through) {
    int found = 0;
    if (through)
        for (const int phase : through->ProtPhases().ids)
            if (phase > 0 && phase % 2 == 0) found = phase;
    return found;
}

int PhaseStart(const TCNode& signal, int phase) {
    const TCPhase* object = phase <= kMaxPhaseId ? signal.Plan()->GetCPhaseObject(phase) : nullptr;
    return object ? Nearest(object->mPhaseOffset / 10.0) : 0;
}

int ArrivalsOnGreen(const TCNode& node, int approach, const TCNode& up, int vehicles,
                    int distance) {
    const int phase = CoordinatedPhase(node.GetLG(approach, LN_THRU));
    const int upstreamPhase = CoordinatedPhase(GroupThatLeavesFor(node, up));
    const int speed = FeetPerSecond(*node.GetApproach(approach));
    const int duration = PlatoonDuration(vehicles, distance, speed);
    if (phase == 0 || upstreamPhase == 0 || duration == 0) return 0;
    DelayInfo through;
    SLaneGroup(node, approach, LN_THRU)->CalcVCRatioAct(through);
    const int arrival =
        PhaseStart(up, upstreamPhase) + Nearest(static_cast<double>(distance) / speed);
    return PercentArrivingOnGreen({arrival, duration},
                                  {PhaseStart(node, phase), Nearest(through.gr10 / 10)},
                                  {CycleSeconds(node), CycleSeconds(up)});
}

bool GoesMostlyStraight(const TCApproach& approach) {
    const auto flow = [&](int movement) {
        const TCLaneGroup* group = approach.GetLaneGroup(movement);
        return group ? group->mPHFAdjustedVol : 0;
    };
    return flow(LN_LEFT_TURN) + flow(LN_RIGHT_TURN) < flow(LN_THRU);
}

} // namespace

int PlatoonSize(const TCNode& node, const TCNode& up) {
    const TCLaneGroup* arriving = GroupToOppositeLeg(node, ApproachOnFreeRouteTo(node, up));
    if (!arriving || arriving->mLaneGroupLanesNumber <= 0 || !GroupThatLeavesFor(node, up) ||
        !up.Plan() || up.Plan()->mTimePlanCycle <= 0)
        return 0;
    const int volumePerLane =
        Nearest(GetTIAGrownVolume(*arriving) / arriving->mLaneGroupLanesNumber);
    const int cyclesPerHour = Nearest(36000.0 / up.Plan()->mTimePlanCycle);
    return Nearest(static_cast<double>(volumePerLane) / cyclesPerHour);
}

int PlatoonDuration(int vehicles, int distance, int speed) {
    constexpr double kAcceleration = 3.5, kVehicleLength = 25; // feet
    if (speed <= 0) return 0;
    const int reached =
        Nearest(std::min<double>(speed, std::sqrt(2 * kAcceleration * std::max(distance, 0))));
    const double spacing = reached * TimeGap(reached);
    const int length = Nearest(kVehicleLength * vehicles + spacing * std::max(vehicles - 1, 0));
    return Nearest(static_cast<double>(length) / speed);
}

int PlatoonOverlap(TimeWindow platoon, TimeWindow green, int cycle) {
    const auto tenth = [](TimeWindow window) { return Nearest(window.duration * 10 / 100.0); };
    const auto overlap = [&](int after) { // the start of a green
        int length = 0;
        for (int start = 0; start < after + platoon.duration; start += cycle)
            length += std::max(std::min(start + green.duration, after + platoon.duration) -
                                   std::max(start, after),
                               0);
        return length;
    };
    const int after = ((platoon.start - green.start) % cycle + cycle) % cycle,
              step = tenth(green) + tenth(platoon);
    const int adapted =
        after <= cycle / 2 ? std::max(after - step, 0) : std::min(after + step, cycle);
    // Late in a long green the next one is nearer, and yet no better.
    return std::max(overlap(after), overlap(adapted));
}

int PercentArrivingOnGreen(TimeWindow platoon, TimeWindow green, CyclePair cycles) {
    if (platoon.duration <= 0 || cycles.node <= 0 || cycles.upstream <= 0) return 0;
    int onGreen = 0, platoons = 0;
    for (int later = 0; later < cycles.node; later += cycles.upstream, ++platoons)
        onGreen += PlatoonOverlap({platoon.start + later, platoon.duration}, green, cycles.node);
    return std::clamp(Nearest(100.0 * onGreen / (platoons * platoon.duration)), 0, 100);
}

float Coordination::GetPlatoonRate(const TCNode& node, int approach, DirectionEnum) {
    constexpr IndexedArray<float, 1, 6> kRatioOfArrivalType{
        {0.33f, 0.67f, 1.0f, 1.33f, 1.67f, 2.0f}};
    const TCNode* up = FindCoordinatedUpstreamSignal(node, approach);
    const int vehicles = up ? PlatoonSize(node, *up) : 0;
    if (vehicles <= 1) return 1;
    const int fed = ApproachWhoseWalkEndsAt(node, *up);
    const int percent =
        ArrivalsOnGreen(node, fed, *up, vehicles, GetUpstreamDistance(node, approach));
    const int best = GoesMostlyStraight(*node.GetApproach(fed)) ? 6 : 5;
    return kRatioOfArrivalType[percent < 80 ? percent / 20 + 1 : best];
}

#include "SignalResults.h"
#include "Coordination.h"
#include "PonNodeSUnit.h"
#include <cmath>

namespace {

void CheckTimerSlot(int timer, int slot) {
    if (timer < 0 || timer > 8 || slot < 0 || slot > 3) ThrowRangeError("timer slot");
}

// Its arrivals are as regular as that signal lets them be, unless it stands more than 0.6 miles
// away. `exit` gets the leg by which they leave it.
const TSSignal* GetUpstreamSignal(const TCNode& node, int approach, int& exit) {
    if (!node.IsSignal() || node.GetControlType() != ACT_COORDINATED_CONTROLLER_TYPE)
        return nullptr;
    const TCNetwork& net = node.GetNodeNet();
    int distance = 0;
    node.GetTimeDistEx(approach, distance, false);
    if (distance > (net.mIsMetric ? 9656.06 : 3168)) return nullptr;
    return AsSignal(net.NetNode(node.FindNextIntersection(approach, exit, false)));
}

template <class E>
constexpr auto kResultsField = E::is6th ? &TSSignal::mHCM6th : &TSSignal::mHCM2010;

} // namespace

float SignalValues::NodeDelay() const {
    float delay = 0, volume = 0;
    for (int i = 1; i <= kNemaPhases; ++i) {
        delay += IntApproachDelay[1][i] * IntApproachVolume[1][i];
        volume += IntApproachVolume[1][i];
    }
    return volume == 0 ? 0 : delay / volume;
}

std::string SignalValues::LOSByDelay(float delay) {
    if (delay <= 10) return "A";
    if (delay <= 20) return "B";
    if (delay <= 35) return "C";
    if (delay <= 55) return "D";
    return delay <= 80 ? "E" : "F";
}

float SignalValues::TimerVolumeToCapacity(int timer, int slot) const {
    CheckTimerSlot(timer, slot);
    const float volume = TimerGroupVolume[1][timer][slot],
                capacity = TimerGroupCapacity[1][timer][slot];
    return volume == 0 || capacity == 0 ? 0 : static_cast<float>(volume / (capacity + 0.0001));
}

float SignalValues::TimerControlDelay(int timer, int slot) const {
    CheckTimerSlot(timer, slot);
    return TimerGroupUniformDelay[1][timer][slot] + TimerGroupIncDelay[1][timer][slot] +
           TimerGroupD3Delay[1][timer][slot];
}

std::optional<SignalValues::TimerSlot> SignalValues::FindTimerSlot(int movement) const {
    for (int timer = 1; movement != 0 && timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot)
            if (TimerPhaseAssign[1][timer][slot] == movement) return TimerSlot{timer, slot};
    return {};
}

std::optional<SignalValues::TimerSlot> SignalValues::FindLaneGroup(int movement) const {
    constexpr std::string_view kTurns = " LTR"; // by slot
    const auto own = FindTimerSlot(movement);
    if (!own || TimerGroupVolume[1][own->timer][own->slot] > 0) return own;
    if (const int turn = mCountedWith[movement]) return FindTimerSlot(turn);
    TimerSlot slowest = *own;
    for (int slot = 1; slot <= 3; ++slot) {
        const std::string_view carried = TimerGroupAssignedLanes[1][own->timer][slot];
        if (std::ranges::count(carried, kTurns[static_cast<std::size_t>(own->slot)]) > 0 &&
            TimerControlDelay(own->timer, slot) > TimerControlDelay(own->timer, slowest.slot))
            slowest.slot = slot;
    }
    return slowest;
}

float SignalValues::GetControlDelay(int movement) const {
    const auto place = FindLaneGroup(movement);
    return place ? TimerControlDelay(place->timer, place->slot) : 0;
}

float SignalValues::GetVolumeToCapacity(int movement) const {
    const auto place = FindLaneGroup(movement);
    return place ? TimerVolumeToCapacity(place->timer, place->slot) : 0;
}

std::string SignalValues::LevelOfMovement(int movement) const {
    return GetVolumeToCapacity(movement) > 1 ? "F" : LOSByDelay(GetControlDelay(movement));
}

double SignalValues::GetMovementPlatoonRatio(int movement) const {
    return LookupLocalApproachIndex(movement) > 0 ? IntPlatoonRatioN[1][movement] : 1.0;
}

int SignalValues::LocalApproachOf(int approachId) const {
    for (const int k : kLocalApproaches)
        if (approachId != 0 && mColumnApproach[k].approach == approachId) return k;
    return 0;
}

int SignalValues::ApproachMovementToNema(int approachId, DirectionEnum direction) const {
    const int k = LocalApproachOf(approachId);
    if (k == 0 || direction < LN_LEFT_TURN_2 || direction > LN_RIGHT_TURN_2) return 0;
    const auto& [approach, left, thru, right, joined] = mColumnApproach[k];
    if (joined == direction) return MovementJoinedBy(joined, k);
    const std::pair<DirectionEnum, int> places[] = {
        {left, LeftMovement(k)}, {thru, ThruMovement(k)}, {right, RightMovement(k)}};
    for (const auto& [taker, number] : places)
        if (taker == direction) return number;
    // The movement was not analysed. Its usual number may stand for others: for the second of two
    // left turns, or for all movements that share a single lane.
    const auto& [taker, usual] = places[direction < LN_THRU ? 0 : direction == LN_THRU ? 1 : 2];
    return taker == LN_NONE && IntVolumeN[1][usual] == 0 ? usual : 0;
}

float SignalValues::MovementVolumeToCapacity(int approachId, DirectionEnum direction) const {
    return GetVolumeToCapacity(ApproachMovementToNema(approachId, direction));
}

float SignalValues::MovementControlDelay(int approachId, DirectionEnum direction) const {
    return GetControlDelay(ApproachMovementToNema(approachId, direction));
}

std::string SignalValues::MovementLOS(int approachId, DirectionEnum direction) const {
    const int movement = ApproachMovementToNema(approachId, direction);
    return GetControlDelay(movement) == 0 ? "" : LevelOfMovement(movement);
}

float SignalValues::UpstreamFilteringFactor(const TCNode& node, int approach) {
    int exit = 0;
    const TSSignal* upstream = GetUpstreamSignal(node, approach, exit);
    if (!upstream) return 1;
    double weighted = 0, volume = 0;
    ForEachLaneGroup(*upstream, [&](const TSLaneGroup& group) {
        if (group.mDestinationApproachId != exit) return;
        DelayInfo actuated;
        group.CalcVCRatioAct(actuated);
        if (actuated.x < 0) return;
        weighted += actuated.x * group.mLGTotalVolume;
        volume += group.mLGTotalVolume;
    });
    return volume > 0 && weighted > 0
               ? static_cast<float>(std::max(1 - 0.91 * std::pow(weighted / volume, 2.68), 0.09))
               : 1;
}

float SignalValues::PlatoonRate(const TCNode& node, int approach, DirectionEnum direction) {
    return Coordination::GetPlatoonRate(node, approach, direction);
}

// ---- by edition ----

template <class E> std::optional<IslandTurn> IslandTurn::Of(const TCLaneGroup& group) {
    if (!E::is6th || !group.IsUnsigVolumeApplicable()) return {};
    // The inner of two right turns waits in the through lanes where it has none of its own.
    const TCLaneGroup* outer =
        GetRightNeighbor(group.LaneGroupApproach(), group.mLaneGroupDirection);
    if (outer && outer->mLaneGroupLanesNumber > 0 && group.mLaneGroupLanesNumber == 0) return {};
    if (!group.mHCM6thUnsigDelayChooseToInclude) return IslandTurn{};
    return IslandTurn{static_cast<float>(group.mHCM6thIntUnsigDelayN / 100.0)};
}
template std::optional<IslandTurn> IslandTurn::Of<Hcm2010>(const TCLaneGroup&);
template std::optional<IslandTurn> IslandTurn::Of<Hcm6th>(const TCLaneGroup&);

template <class E> const SignalResults<E>& SignalResults<E>::Of(const TSSignal& node) {
    static const SignalResults none;
    const std::unique_ptr<INodeResults>& results = node.*kResultsField<E>;
    return results ? static_cast<const SignalResults&>(*results) : none;
}

template <class E> bool SignalResults<E>::Exist(const TSSignal& node) {
    return node.*kResultsField<E> != nullptr;
}

template <class E>
void SignalResults<E>::Install(TSSignal& node, std::unique_ptr<SignalResults> results) {
    node.*kResultsField<E> = std::move(results);
}

template class SignalResults<Hcm2010>;
template class SignalResults<Hcm6th>;

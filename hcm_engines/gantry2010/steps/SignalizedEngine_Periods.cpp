#include "SignalizedEngine.h"
#include <utility>

void SignalizedEngine::SetTimerGreensAndCycle() {
    for (int phase = 1; phase <= 8; ++phase)
        PhaseIntergreenN[phase] = PhaseYellowN[phase] + PhaseRedClearN[phase];
    float ring[2] = {};
    for (int timer = 1; timer <= 8; ++timer) {
        const int phase = TimerPhaseAssign[timer][0];
        TimerMaxGreen[timer] = PhaseMaxGreenN[phase];
        ring[timer > 4] += PhaseMaxGreenN[phase] + PhaseIntergreenN[phase];
    }
    CycleLength = std::max(ring[0], ring[1]);
}

void SignalizedEngine::StartPeriod(int period) {
    for (int movement = 1; movement <= 18; ++movement) {
        if (MultiPeriod > 0)
            IntVolumeN[movement] = Ratio(IntMultiPeriodCountN[period][movement], AnalysisTime);
        IntOriginalVolumeN[movement] = IntVolumeN[movement];
        IntSaturatedCapacityN[movement] = 0;
    }
    // The last period has written its own over them.
    std::copy(std::begin(GivenParkBusFactorN), std::end(GivenParkBusFactorN),
              IntParkBusSatFlowAdjN);
    std::fill_n(&IntApproachDelay[1], 8, 0.0f), std::fill_n(&IntApproachVolume[1], 8, 0.0f);
    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot)
            for (auto* results :
                 {&TimerGroupSaturatedDelay, &TimerGroupSaturatedQueue,
                  &TimerGroupSaturatedCapacity, &TimerGroupFilterFactor, &TimerGroupIncDelay,
                  &TimerGroupIncQueue, &TimerGroupStorageRatio, &TimerGroupQueFactor,
                  &TimerGroupQ3Queue, &TimerGroupD3Delay, &TimerGroupQueClearTime,
                  &TimerGroupIncStopRate, &TimerGroupQ3StopRate})
                (*results)[timer][slot] = 0;
}

// What waits at the start in the lanes of each lane group's movement.
QueuesAtStart SignalizedEngine::QueuesBefore(int period, const TimerMovements& m) const {
    const auto of = [&](int movement, int slot) {
        return period == 1 ? IntInitialQueN[movement] : TimerGroupFinalQue[m.timer][slot];
    };
    QueuesAtStart queues{of(m.L, 1), of(m.T, 2), of(m.R, 3)};
    if (m.lanesL == 0) queues.through += std::exchange(queues.left, 0.0f);
    if (m.lanesR == 0) queues.through += std::exchange(queues.right, 0.0f);
    return queues;
}

void SignalizedEngine::SetInitialQueues(int period) {
    for (int timer = 1; timer <= 8; ++timer) {
        const TimerMovements m = MovementsOf(timer);
        if (!m.HasLanes()) continue;
        const QueuesAtStart queues = QueuesBefore(period, m);
        const auto share = [&](int slot) {
            return m.lanesT > 0
                       ? queues.through * float(TimerGroupLanes[timer][slot]) / float(m.lanesT)
                       : 0.0f;
        };
        float(&initial)[4] = TimerGroupInitialQue[timer];
        initial[1] = m.lanesL > 0 ? queues.left : share(1);
        if (m.lanesT > 0) initial[2] = share(2);
        initial[3] = m.lanesR > 0 ? queues.right : share(3);
    }
}

// A run for each queue: several at once would take from one another, and nobody could tell which of
// them holds up whom.
std::vector<LastingQueue> SignalizedEngine::LetQueuesLast(int period,
                                                          const T_HCM_SIGNAL_IN& start) const {
    std::vector<LastingQueue> queues;
    for (int timer = 1; timer <= 8; ++timer) {
        const TimerMovements m = MovementsOf(timer);
        const QueuesAtStart waiting = QueuesBefore(period, m);
        for (const auto& [slot, queue] :
             {std::pair{1, waiting.left}, {2, waiting.through}, {3, waiting.right}}) {
            if (!(queue > 0)) continue;
            auto run = std::make_unique<SignalizedEngine>(start);
            run->Saturate(m, slot);
            run->FormLaneGroups();
            run->Iterate();
            float volume = 0, spare = 0; // veh/h; a full lane leaves its vehicles to the others
            for (int s = 1; s <= 3; ++s) {
                if (m.WaitsWith(s) != slot) continue;
                const float v = TimerGroupVolume[timer][s];
                volume += v;
                spare += std::max(0.0f, run->TimerGroupCapacity[timer][s] - v);
            }
            if (volume <= 0) continue; // who passes the signal beside it holds up nobody
            const float share = spare > 0 ? std::min(1.0f, Ratio(queue / spare, AnalysisTime)) : 1;
            queues.push_back({timer, slot, share, std::move(run)});
        }
    }
    return queues;
}

// Raises the demand of those who wait in some lanes to what these discharge.
void SignalizedEngine::Saturate(const TimerMovements& m, int slot) {
    constexpr float saturation = 1800; // veh/h/ln
    if (slot == 1) IntVolumeN[m.L] = float(m.lanesL) * saturation;
    if (slot == 3) IntVolumeN[m.R] = float(m.lanesR) * saturation;
    if (slot != 2) return;
    const bool sharesL = m.lanesL == 0 && m.vL > 0, sharesR = m.lanesR == 0 && m.vR > 0;
    const float volume = m.vT + (sharesL ? m.vL : 0) + (sharesR ? m.vR : 0);
    const float sharedLanes = float(std::min(int(sharesL) + int(sharesR), m.lanesT));
    const auto inSharedLanes = [&](float v) { return Ratio(v * saturation, volume) * sharedLanes; };
    // More left turns than usual would only close their lane to those who can use another.
    if (sharesL && (m.lanesT == 1 || m.mode == LeftMode::Split))
        IntVolumeN[m.L] = inSharedLanes(m.vL);
    IntVolumeN[m.T] = inSharedLanes(m.vT) + (float(m.lanesT) - sharedLanes) * saturation;
    if (sharesR) IntVolumeN[m.R] = inSharedLanes(m.vR);
}

// Each lane group bears what its own queue costs it, and the most that another one does. Nobody
// gains by a queue.
void SignalizedEngine::AddCostOfQueues(const std::vector<LastingQueue>& queues) {
    for (int timer = 1; timer <= 8; ++timer)
        for (int slot = 1; slot <= 3; ++slot) {
            const int movement = TimerPhaseAssign[timer][slot],
                      lanes = MovementsOf(timer).WaitsWith(slot);
            // Of a capacity, less is worse. Returns what holds while the own queue lasts: others
            // take from that, too.
            enum Worse { Less = -1, More = 1 };
            const auto add = [&](Worse worse, auto result) {
                float &usual = result(*this), own = 0, others = 0, whileQueued = 0;
                for (const LastingQueue& q : queues) {
                    const bool isOwn = q.timer == timer && q.slot == lanes;
                    const float lasting = result(*q.run);
                    if (isOwn) whileQueued = lasting;
                    float& cost = isOwn ? own : others;
                    cost = std::max(cost, (lasting - usual) * float(worse) * q.share);
                }
                usual = std::max(0.0f, usual + (own + others) * float(worse));
                return whileQueued > 0 ? std::max(0.0f, whileQueued + others * float(worse)) : 0;
            };
            using Engine = SignalizedEngine;
            IntSaturatedCapacityN[movement] =
                add(Less, [=](Engine& e) -> float& { return e.IntCapacityN[movement]; });
            TimerGroupSaturatedCapacity[timer][slot] =
                add(Less, [=](Engine& e) -> float& { return e.TimerGroupCapacity[timer][slot]; });
            TimerGroupSaturatedDelay[timer][slot] = add(
                More, [=](Engine& e) -> float& { return e.TimerGroupUniformDelay[timer][slot]; });
            TimerGroupSaturatedQueue[timer][slot] = add(
                More, [=](Engine& e) -> float& { return e.TimerGroupUniformQueue[timer][slot]; });
            add(More, [=](Engine& e) -> float& { return e.TimerGroupStopRate[timer][slot]; });
        }
}

#include "SignalizedEngine.h"

QueueEnd QueuePiece(float queue, float rate, float duration) {
    const auto orNone = [](float value) { return value < 0.00001f ? 0 : value; };
    return {orNone(queue - rate * duration),
            orNone(std::min(duration, rate > 0 ? queue / rate : 999))};
}

// The area under the queue, shared among the vehicles of a cycle.
float SignalizedEngine::PolygonUniformDelay(float demand, float capacity,
                                            std::initializer_list<QueueSpan> spans) const {
    const float vehicles = std::min(demand, capacity) / 3600 * CycleLength;
    float area = 0;
    for (const QueueSpan& span : spans) area += (span.from + span.to) * span.duration;
    return Ratio(area * 0.5f, vehicles);
}

LaneArrivals SignalizedEngine::Arrivals(float demand, float portionOnGreen, float green,
                                        float red) const {
    const float perCycle = demand / 3600 * CycleLength;
    return {demand, Ratio(portionOnGreen * perCycle, green),
            Ratio((1 - portionOnGreen) * perCycle, red)};
}

// The effective green when the phase runs to its maximum.
float SignalizedEngine::LongestGreen(int timer, int movement) const {
    return std::max(TimerMaxGreen[timer], TimerDuration[timer] - TimerIntergreen[timer]) -
           IntStartUpLostTimeN[movement] + IntEndUseN[movement];
}

float SignalizedEngine::GreenExtensionLeft(int timer) const {
    return std::max(0.0f, TimerMaxGreen[timer] - (TimerDuration[timer] - TimerIntergreen[timer]));
}

void SignalizedEngine::AccumulateQueues(bool lastIteration) {
    for (int timer = 1; timer <= 8; ++timer) {
        const TimerMovements m = MovementsOf(timer);
        if (!m.HasLanes()) continue;
        DrawQueues(lastIteration, m);
        for (const int movement : {m.L, m.T, m.R})
            IntCapacityN[movement] = std::max(0.0f, IntCapacityN[movement]);
    }
}

// Picks the polygons of a timer by its left turn and by which turns have lanes of their own.
void SignalizedEngine::DrawQueues(bool last, const TimerMovements& m) {
    const int t = m.timer;
    const float permitted = TimerPermEffGreen[t];
    const float gL = GreenFor(t, m.L), gT = GreenFor(t, m.T), gR = GreenFor(t, m.R);
    const bool lefts = m.vL > 0, rights = m.vR > 0;
    int phase = m.phase;

    const auto through = [&] { SinglePhasePolygon(last, t, 2, m.T, gT); };
    const auto right = [&] { RightTurnOverlapPolygon(last, t, phase, m.R, gR); };
    const auto together = [&](int laneCase) { SharedSingleGreenPolygons(last, m, gT, laneCase); };
    // Beside a left turn with its own lanes, or none: the through movement with the right turn
    // apart or in its lanes.
    const auto throughAndRight = [&](int sharedCase) {
        if (m.lanesR > 0)
            through(), right();
        else if (rights)
            together(sharedCase);
        else
            through();
    };

    switch (m.mode) {
    case LeftMode::ProtectedPermitted: return ProtPermLeftPolygon(last, m, permitted, gL);
    case LeftMode::Protected: return SinglePhasePolygon(last, t, 1, m.L, gL);
    case LeftMode::None:
        if (m.shared == 0) {
            if (m.lanesR >= 0) throughAndRight(4);
            return;
        }
        break;
    case LeftMode::Permitted:
    case LeftMode::Split: break;
    case LeftMode::Unknown: return;
    }

    const bool split = m.mode == LeftMode::Split, protectedToo = m.mode == LeftMode::None;
    if (m.lanesL < 0 || m.lanesR < 0 || (protectedToo && (m.shared < 0 || m.lanesL > 0))) return;
    if (m.lanesT <= 0 && !(m.lanesL > 0 && m.lanesR > 0)) return;
    if (m.lanesL > 0) {
        if (split)
            SinglePhasePolygon(last, t, 1, m.L, gL);
        else
            PermittedLeftPolygon(last, t, m.L, permitted);
        return throughAndRight(split ? 10 : 6);
    }

    float protectedGreen = 0;
    if (protectedToo) {
        phase = TimerPhaseAssign[m.shared][0];
        protectedGreen = GreenFor(m.shared, m.L);
    }
    if (!lefts) return throughAndRight(split ? 10 : 6);
    const int rightsToo = rights && m.lanesR == 0;
    if (split)
        together(11 + rightsToo);
    else if (protectedToo)
        SharedLeftPolygons(last, m, phase, gT - protectedGreen, protectedGreen, 13 + rightsToo);
    else
        SharedLeftPolygons(last, m, phase, permitted, gT, 7 + rightsToo);
    if (m.lanesR > 0) right();
}

// Red, then one green: the polygon of a lane group that a single phase serves.
void SignalizedEngine::DrawSingleGreen(bool last, int timer, int slot, int movement,
                                       float portionOnGreen, float green, float red,
                                       float longestGreen) {
    const float satFlow = TimerGroupSatFlow[timer][slot],
                lanes = float(TimerGroupLanes[timer][slot]);
    const float capacity = Ratio(green, CycleLength) * satFlow;
    const LaneArrivals a = Arrivals(std::min(Ratio(TimerGroupVolume[timer][slot], lanes), capacity),
                                    portionOnGreen, green, red);
    const float queue = QueuePiece(0, -a.onRed, red).queue;
    const float served = QueuePiece(queue, satFlow / 3600 - a.onGreen, green).clears;
    TimerQueServeTime[timer][slot] = TimerQueClearTime[timer][slot] = served;
    if (!last) return;
    TimerGroupUniformDelay[timer][slot] =
        PolygonUniformDelay(a.demand, capacity, {{0, queue, red}, {queue, 0, served}});
    TimerGroupCapacity[timer][slot] = lanes * capacity;
    TimerGroupAvailCapacity[timer][slot] = Ratio(longestGreen, CycleLength) * satFlow * lanes;
    SinglePhaseStops(timer, slot, movement, a, satFlow, green);
}

void SignalizedEngine::SinglePhasePolygon(bool last, int timer, int slot, int movement,
                                          float green) {
    const int lanes = TimerGroupLanes[timer][slot];
    if (lanes <= 0) return;
    IntCapacityN[movement] =
        float(lanes) * Ratio(green, CycleLength) * TimerGroupSatFlow[timer][slot];
    DrawSingleGreen(last, timer, slot, movement, IntPortionOnGreenN[movement], green,
                    std::max(0.0f, CycleLength - green), LongestGreen(timer, movement));
}

// An exclusive left turn that waits for gaps: red, held by the opposing queue, served.
void SignalizedEngine::PermittedLeftPolygon(bool last, int timer, int left, float permittedGreen) {
    const float C = CycleLength, lanes = float(IntLanesN[left]);
    const float unblocked = std::min(permittedGreen, TimerPermServeTime[timer]),
                blocked = permittedGreen - unblocked;
    const float capacity = Ratio(blocked * TimerGdiffSatFlow[timer] +
                                     unblocked * TimerGroupSatFlow[timer][1] + 3600 * Sneakers,
                                 C);
    IntCapacityN[left] = lanes * capacity;

    const float red = std::max(0.0f, C - permittedGreen);
    const LaneArrivals a = Arrivals(std::min(TimerGroupVolume[timer][1] / lanes, capacity),
                                    IntPortionOnGreenN[left], permittedGreen, red);
    const float q1 = QueuePiece(0, -a.onRed, red).queue;
    const auto [q2, t2] = QueuePiece(q1, TimerGdiffSatFlow[timer] / 3600 - a.onGreen, blocked);
    const auto [q3, t3] = QueuePiece(q2, TimerPermSatFlow[timer] / 3600 - a.onGreen, unblocked);
    TimerPermQueServeTime[timer] = TimerQueServeTime[timer][1] = t3;
    TimerQueClearTime[timer][1] = q2 != 0 || q3 != 0 ? blocked + t3 : t2;
    if (!last) return;
    const float leftOver = std::min(q3, Sneakers); // they clear during the intergreen
    TimerGroupUniformDelay[timer][1] =
        PolygonUniformDelay(a.demand, capacity, {{0, q1, red}, {q1, q2, t2}, {q2, leftOver, t3}});
    TimerGroupAvailCapacity[timer][1] =
        (Ratio(GreenExtensionLeft(timer) * TimerPermSatFlow[timer], C) + capacity) * lanes;
    TimerGroupCapacity[timer][1] = capacity * lanes;
    PermittedLeftStops(timer, left, a, unblocked, permittedGreen);
}

// An exclusive left turn with a protected phase before ("Lead") or after ("Lag") its permitted
// period. The cycle is run twice, so that vehicles left at its end meet the next one.
void SignalizedEngine::ProtPermLeftPolygon(bool last, const TimerMovements& m, float permittedGreen,
                                           float protectedGreen) {
    const Sequence sequence = PhaseSequence[m.phase];
    if (m.lanesL <= 0 || (sequence != Sequence::Lead && sequence != Sequence::Lag)) return;
    const int t = m.timer;
    const float C = CycleLength, lanes = float(m.lanesL);
    const float red = std::max(0.0f, C - protectedGreen - permittedGreen);
    const float unblocked = std::min(permittedGreen, TimerPermServeTime[t]),
                blocked = permittedGreen - unblocked;
    const float protectedFlow = TimerGroupSatFlow[t][1], permittedFlow = TimerPermSatFlow[t],
                blockedFlow = TimerGdiffSatFlow[t];
    const float permittedCapacity =
        Ratio(blocked * blockedFlow + unblocked * permittedFlow + 3600 * Sneakers, C);
    const float capacity = Ratio(protectedGreen, C) * protectedFlow + permittedCapacity;
    IntCapacityN[m.L] = lanes * capacity;

    const LaneArrivals a = Arrivals(std::min(TimerGroupVolume[t][1] / lanes, capacity),
                                    IntPortionOnGreenN[m.L], protectedGreen, red + permittedGreen);
    const bool leads = sequence == Sequence::Lead;
    const float waiting = std::max(0.0f, a.onRed * (leads ? permittedGreen : red + permittedGreen) -
                                             C * permittedCapacity / 3600);

    float held = 0, start = 0, redEnd = 0; // vehicles
    QueueEnd atBlocked{}, atUnblocked{}, atProtected{};
    for (int sweep = 0; sweep < 2; ++sweep) {
        start = held;
        redEnd = QueuePiece(leads ? waiting : start, -a.onRed, red).queue;
        atBlocked = QueuePiece(leads ? start : redEnd, blockedFlow / 3600 - a.onRed, blocked);
        atUnblocked = QueuePiece(atBlocked.queue, permittedFlow / 3600 - a.onRed, unblocked);
        atProtected =
            QueuePiece(leads ? redEnd : waiting, protectedFlow / 3600 - a.onGreen, protectedGreen);
        if (atProtected.queue > 0) held = atProtected.queue;
    }
    TimerPermQueServeTime[t] = atUnblocked.clears;
    TimerQueServeTime[t][1] = TimerQueClearTime[t][1] = atProtected.clears;
    if (!last) return;
    TimerGroupUniformDelay[t][1] =
        leads ? PolygonUniformDelay(a.demand, capacity,
                                    {{start, atBlocked.queue, atBlocked.clears},
                                     {atBlocked.queue, atUnblocked.queue, atUnblocked.clears},
                                     {waiting, redEnd, red},
                                     {redEnd, atProtected.queue, atProtected.clears}})
              : PolygonUniformDelay(a.demand, capacity,
                                    {{start, redEnd, red},
                                     {redEnd, atBlocked.queue, atBlocked.clears},
                                     {atBlocked.queue, atUnblocked.queue, atUnblocked.clears},
                                     {waiting, atProtected.queue, atProtected.clears}});
    TimerGroupAvailCapacity[t][1] =
        (Ratio(protectedFlow * LongestGreen(t, m.L), C) + permittedCapacity) * lanes;
    TimerGroupCapacity[t][1] = lanes * capacity;
    ProtPermLeftStops(t, m.L, sequence, a, protectedFlow, unblocked, permittedGreen, protectedGreen,
                      start);
}

// A right turn with its own lanes, which may also run while the left turns of the cross street are
// protected. The order of own green, overlap and red follows from which of the two left-turn phases
// lead.
void SignalizedEngine::RightTurnOverlapPolygon(bool last, int timer, int phase, int right,
                                               float green) {
    const int lanes = TimerGroupLanes[timer][3];
    if (lanes <= 0) return;
    const float C = CycleLength, satFlow = TimerGroupSatFlow[timer][3];
    const float overlapFlow = TimerProtRTSatFlow[timer], overlap = TimerProtRTEffGreen[timer];
    const float red = std::max(0.0f, C - green - overlap);
    const float capacity = Ratio(overlapFlow * overlap + satFlow * green, C);
    IntCapacityN[right] = float(lanes) * capacity;
    const LaneArrivals a = Arrivals(std::min(capacity, TimerGroupVolume[timer][3] / float(lanes)),
                                    IntPortionOnGreenN[right], green, overlap + red);

    // Left-turn phases beside the own green and beside the overlap
    const Sequence own = phase > 0 ? PhaseSequence[phase - 1] : Sequence::None;
    const int overlapPhase = OverlapLeftPhase(right);
    const Sequence cross = PhaseSequence[overlapPhase];
    const float lost = IntStartUpLostTimeN[right] - IntEndUseN[right];
    const float crossThrough = TimerDuration[TimerOfMovement(overlapPhase + 1)] + lost;
    const float ownLeft = TimerDuration[TimerOfMovement(phase - 1)] + lost;
    enum {
        OverlapFirst = 1,
        CrossLags = 2,
        OwnLags = 3,
        OverlapLast = 4,
        OneGreen = 5
    } state = OneGreen;
    if (overlap > 0) {
        if (cross == Sequence::Lead) {
            if (own == Sequence::Lead || own == Sequence::None)
                state = OverlapFirst;
            else if (own == Sequence::Lag)
                state = OwnLags;
        } else if (cross == Sequence::Lag) {
            if (own == Sequence::Lead)
                state = CrossLags;
            else if (own == Sequence::Lag || own == Sequence::None)
                state = OverlapLast;
        }
    }
    float redBefore = 0, redAfter = red;
    if (state == CrossLags)
        redBefore = crossThrough, redAfter = ownLeft;
    else if (state == OwnLags)
        redBefore = ownLeft, redAfter = crossThrough;
    else if (state == OverlapLast)
        std::swap(redBefore, redAfter);

    float held = 0, start = 0, q1 = 0, q3 = 0;
    QueueEnd atOverlap{}, atGreen{};
    for (int sweep = 0; sweep < (state == OneGreen ? 1 : 2); ++sweep) {
        start = held;
        q1 = QueuePiece(start, -a.onRed, redBefore).queue;
        atOverlap = QueuePiece(q1, overlapFlow / 3600 - a.onRed, state == OneGreen ? 0 : overlap);
        q3 = QueuePiece(atOverlap.queue, -a.onRed, redAfter).queue;
        atGreen = QueuePiece(q3, satFlow / 3600 - a.onGreen, green);
        if (atGreen.queue > 0) held = atGreen.queue;
    }
    TimerQueServeTime[timer][3] = TimerQueClearTime[timer][3] = atGreen.clears;
    if (!last) return;
    TimerGroupUniformDelay[timer][3] = PolygonUniformDelay(a.demand, capacity,
                                                           {{start, q1, redBefore},
                                                            {q1, atOverlap.queue, atOverlap.clears},
                                                            {atOverlap.queue, q3, redAfter},
                                                            {q3, atGreen.queue, atGreen.clears}});
    TimerGroupAvailCapacity[timer][3] =
        Ratio(LongestGreen(timer, right) * satFlow + overlapFlow * overlap, C) * float(lanes);
    TimerGroupCapacity[timer][3] = float(lanes) * capacity;
    if (state == OneGreen)
        SinglePhaseStops(timer, 3, right, a, satFlow, green);
    else
        RightOverlapStops(timer, state, a, satFlow, green, redBefore, q3);
}

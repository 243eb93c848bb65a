#include "SignalizedEngine.h"

// Arrivals on green of a lane that the through movement shares with turns, weighted by volume.
float SignalizedEngine::PortionOnGreenWith(const TimerMovements& m, int slot, bool lefts,
                                           bool rights) const {
    const float volume = TimerGroupVolume[m.timer][slot], vL = lefts ? m.vL : 0,
                vR = rights ? m.vR : 0;
    const float onGreen = (volume - vL - vR) * IntPortionOnGreenN[m.T] +
                          vL * IntPortionOnGreenN[m.L] + vR * IntPortionOnGreenN[m.R];
    return onGreen / (volume + 0.001f);
}

// Lanes that one green serves, whichever movements they carry.
void SignalizedEngine::SharedSingleGreenPolygons(bool last, const TimerMovements& m, float green,
                                                 int laneCase) {
    const int t = m.timer;
    const float red = std::max(0.0f, CycleLength - green), longest = LongestGreen(t, m.T);
    const auto draw = [&](int slot, int movement, float portion) {
        DrawSingleGreen(last, t, slot, movement, portion, green, red, longest);
    };
    const auto carries = [&](int slot, std::string_view label) {
        return TimerGroupAssignedLanes[t][slot] == label;
    };
    const bool lefts = laneCase == 11 || laneCase == 12, rights = laneCase != 11;
    if (lefts && carries(1, "L+T")) draw(1, m.L, PortionOnGreenWith(m, 1, true, false));
    if (rights && carries(3, "T+R")) draw(3, m.R, PortionOnGreenWith(m, 3, false, true));
    if (carries(2, "T")) draw(2, m.T, IntPortionOnGreenN[m.T]);
    if (laneCase == 12 && carries(1, "L+T+R")) draw(1, m.L, PortionOnGreenWith(m, 1, true, true));

    // The through movement has what the turns leave of its lanes.
    const float share = Ratio(green, CycleLength);
    const float(&perLane)[4] = TimerGroupSatFlow[t];
    IntCapacityN[m.R] = TimerMvmtSatFlow[t][3] * share;
    float turns = rights ? IntCapacityN[m.R] : 0;
    if (lefts) turns += IntCapacityN[m.L] = TimerMvmtSatFlow[t][1] * share;
    float lanes = 0;
    switch (laneCase) {
    case 11: lanes = float(m.lanesT - 1) * perLane[2] + perLane[1]; break;
    case 12:
        lanes =
            m.lanesT > 1 ? float(m.lanesT - 2) * perLane[2] + perLane[1] + perLane[3] : perLane[1];
        break;
    default: lanes = float(m.lanesT - 1) * perLane[2] + perLane[3];
    }
    IntCapacityN[m.T] = lanes * share - turns;
}

void SignalizedEngine::SharedLeftPolygons(bool last, const TimerMovements& m, int phase,
                                          float permittedGreen, float otherGreen, int laneCase) {
    const int t = m.timer;
    const bool protectedToo = laneCase >= 13;
    // of the through lanes
    const float green = protectedToo ? permittedGreen + otherGreen : otherGreen;
    const float red = std::max(0.0f, CycleLength - green);
    permittedGreen = std::max(0.0f, permittedGreen);

    SharedGreen parts;
    parts.beforeBlock = std::min(permittedGreen, TimerTimeToFirstBlk[t]);
    parts.unblocked =
        std::min({permittedGreen, TimerPermServeTime[t], permittedGreen - parts.beforeBlock});
    parts.blocked = std::max(0.0f, permittedGreen - parts.unblocked - parts.beforeBlock);

    const auto carries = [&](int slot, std::string_view label) {
        return TimerGroupAssignedLanes[t][slot] == label;
    };
    const bool allTurns = carries(1, "L+T+R");
    if (allTurns || carries(1, "L+T")) {
        const float portion = PortionOnGreenWith(m, 1, true, allTurns);
        if (protectedToo)
            DrawSharedProtPermLane(last, m, PhaseSequence[phase], portion, parts, permittedGreen,
                                   otherGreen, red);
        else
            DrawSharedPermittedLane(last, m, portion, parts, permittedGreen, red);
    }
    const float longest = green + GreenExtensionLeft(t);
    if (carries(2, "T"))
        DrawSingleGreen(last, t, 2, m.T, IntPortionOnGreenN[m.T], green, red, longest);
    if (carries(3, "T+R"))
        DrawSingleGreen(last, t, 3, m.R, PortionOnGreenWith(m, 3, false, true), green, red,
                        longest);

    const float(&satFlow)[4] = TimerMvmtSatFlow[t];
    const float leftGreen = protectedToo ? green : permittedGreen,
                sneakers = TimerPortionLeftsInsideLane[t] + 1;
    IntCapacityN[m.L] = Ratio(satFlow[1] * leftGreen + sneakers * 3600, CycleLength);
    IntCapacityN[m.T] = Ratio(satFlow[2] * green, CycleLength);
    IntCapacityN[m.R] = Ratio(satFlow[3] * green, CycleLength);
}

// The cycle is run twice; vehicles that neither the green nor the intergreen served wait for the
// next one.
void SignalizedEngine::DrawSharedPermittedLane(bool last, const TimerMovements& m,
                                               float portionOnGreen, const SharedGreen& green,
                                               float permittedGreen, float red) {
    const int t = m.timer;
    const float C = CycleLength, sneakers = TimerPortionLeftsInsideLane[t] + 1;
    const bool allTurns = TimerGroupAssignedLanes[t][1] == "L+T+R";
    const float satFlow[3] = {allTurns ? TimerSharedSatFlowS_out[t] : IntSatFlowN[m.T],
                              TimerGdiffSatFlow[t], TimerSharedSatFlowS_in[t]};
    const float capacity = Ratio(TimerGroupSatFlow[t][1] * permittedGreen + sneakers * 3600, C);
    const LaneArrivals a =
        Arrivals(std::min(TimerGroupVolume[t][1], capacity), portionOnGreen, permittedGreen, red);

    float held = 0, start = 0, q1 = 0;
    QueueEnd before{}, blocked{}, unblocked{};
    for (int sweep = 0; sweep < 2; ++sweep) {
        start = held;
        q1 = QueuePiece(start, -a.onRed, red).queue;
        before = QueuePiece(q1, satFlow[0] / 3600 - a.onGreen, green.beforeBlock);
        blocked = QueuePiece(before.queue, satFlow[1] / 3600 - a.onGreen, green.blocked);
        unblocked = QueuePiece(blocked.queue, satFlow[2] / 3600 - a.onGreen, green.unblocked);
        float& clears = TimerQueClearTime[t][1];
        if (unblocked.queue != 0 || blocked.queue != 0)
            clears = green.beforeBlock + green.blocked + unblocked.clears;
        else if (before.queue != 0)
            clears = green.beforeBlock + blocked.clears;
        else
            clears = before.clears;
        if (unblocked.queue > sneakers) {
            held = unblocked.queue - sneakers;
            unblocked.queue = sneakers;
        }
    }
    TimerQueServeTimeBeforeBlk[t] = before.clears;
    TimerQueServeTime[t][1] = TimerPermQueServeTime[t] = unblocked.clears;
    if (!last) return;
    TimerGroupUniformDelay[t][1] =
        PolygonUniformDelay(a.demand, capacity,
                            {{start, q1, red},
                             {q1, before.queue, before.clears},
                             {before.queue, blocked.queue, blocked.clears},
                             {blocked.queue, unblocked.queue, unblocked.clears}});
    TimerGroupCapacity[t][1] = capacity;
    TimerGroupAvailCapacity[t][1] = Ratio(GreenExtensionLeft(t) * satFlow[2], C) + capacity;
    SharedPermittedLeftStops(t, m.L, a, satFlow, green, start);
}

void SignalizedEngine::DrawSharedProtPermLane(bool last, const TimerMovements& m, Sequence sequence,
                                              float portionOnGreen, const SharedGreen& green,
                                              float permittedGreen, float protectedGreen,
                                              float red) {
    if (sequence != Sequence::Lead && sequence != Sequence::Lag) return;
    const int t = m.timer;
    const bool leads = sequence == Sequence::Lead,
               allTurns = TimerGroupAssignedLanes[t][1] == "L+T+R";
    const float C = CycleLength, sneakers = TimerPortionLeftsInsideLane[t] + 1,
                protectedFlow = TimerSharedSatFlowS_in_prot[t];
    const float satFlow[3] = {allTurns ? TimerSharedSatFlowS_out[t] : IntSatFlowN[m.T],
                              TimerGdiffSatFlow[t], TimerSharedSatFlowS_in[t]};
    const float permittedCapacity =
        Ratio(satFlow[1] * green.blocked + IntSatFlowN[m.T] * green.beforeBlock +
                  satFlow[2] * green.unblocked + sneakers * 3600,
              C);
    const float capacity = Ratio(protectedGreen, C) * protectedFlow + permittedCapacity;
    // Arrivals on green count as those of the permitted green; the protected one takes the same
    // rate.
    const LaneArrivals a =
        Arrivals(std::min(TimerGroupVolume[t][1], capacity), portionOnGreen, permittedGreen, red);
    const float waiting = std::max(0.0f, (leads ? 0 : a.onRed * red) + a.onGreen * permittedGreen -
                                             C * permittedCapacity / 3600);

    float held = 0, start = 0, redEnd = 0;
    QueueEnd before{}, blocked{}, unblocked{}, atProtected{};
    for (int sweep = 0; sweep < 2; ++sweep) {
        start = held;
        redEnd = QueuePiece(leads ? waiting : start, -a.onRed, red).queue;
        before =
            QueuePiece(leads ? start : redEnd, satFlow[0] / 3600 - a.onGreen, green.beforeBlock);
        blocked = QueuePiece(before.queue, satFlow[1] / 3600 - a.onGreen, green.blocked);
        unblocked = QueuePiece(blocked.queue, satFlow[2] / 3600 - a.onGreen, green.unblocked);
        atProtected =
            QueuePiece(leads ? redEnd : waiting, protectedFlow / 3600 - a.onGreen, protectedGreen);
        if (atProtected.queue > 0) held = atProtected.queue;
    }
    TimerQueServeTimeBeforeBlk[t] = before.clears;
    TimerPermQueServeTime[t] = unblocked.clears;
    TimerQueServeTime[t][1] = atProtected.clears;

    const float permittedStart = leads ? protectedGreen : 0;
    float& clears = TimerQueClearTime[t][1];
    if (leads && atProtected.queue == 0)
        clears = atProtected.clears;
    else if (waiting == 0 && blocked.queue == 0)
        clears = permittedStart +
                 (before.queue == 0 ? before.clears : green.beforeBlock + blocked.clears);
    else if (leads || (waiting == 0 && before.queue > 0))
        clears = permittedStart + green.beforeBlock + green.blocked + unblocked.clears;
    else
        clears = permittedGreen + atProtected.clears;
    if (!last) return;

    const QueueSpan inPermitted[] = {{leads ? start : redEnd, before.queue, before.clears},
                                     {before.queue, blocked.queue, blocked.clears},
                                     {blocked.queue, unblocked.queue, unblocked.clears}};
    TimerGroupUniformDelay[t][1] =
        PolygonUniformDelay(a.demand, capacity,
                            {{leads ? waiting : start, redEnd, red},
                             inPermitted[0],
                             inPermitted[1],
                             inPermitted[2],
                             {leads ? redEnd : waiting, atProtected.queue, atProtected.clears}});
    TimerGroupCapacity[t][1] = capacity;
    // A longer green extends the part that ends the phase.
    TimerGroupAvailCapacity[t][1] =
        Ratio(GreenExtensionLeft(t) * (leads ? satFlow[2] : protectedFlow), C) + capacity;
    SharedProtPermLeftStops(t, m.L, sequence, a, satFlow, protectedFlow, green, protectedGreen,
                            start);
}

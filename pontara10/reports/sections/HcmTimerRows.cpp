#include "HcmTimerRows.h"
#include "SignalMovement.h"

namespace {

using Values = SignalValues;
using Row = TableRow<TimerColumn>;
using Rows = TableRows<TimerColumn>;
using Cell = std::function<std::string(const TimerColumn&)>;
enum Slot { kOwn, kLeft, kMiddle, kRight };

Cell Of(float (Values::*field)[2][9], int decimals) {
    return [=](const TimerColumn& c) {
        return FloatToStrFixed(decimals, (c.values.*field)[1][c.timer]);
    };
}

Cell Of(float (Values::*field)[2][9][4], int decimals) {
    return [=](const TimerColumn& c) { return GroupFigure(c, c.values.*field, decimals); };
}

// With a star where the engine has changed the timer's change period.
Cell Starred(float (Values::*field)[2][9]) {
    return [=](const TimerColumn& c) {
        return (ClearanceKept(c.values, c.timer) ? "" : "* ") + Of(field, 1)(c);
    };
}

int Assigned(const TimerColumn& c) { // a phase in the timer's own slot, else a movement
    return c.values.TimerPhaseAssign[1][c.timer][c.slot];
}

std::string AssignedText(const TimerColumn& c) {
    return IntToAnsiStr(Assigned(c));
}

Rows InSlot(int slot, Rows rows, bool onlyWhenAssigned) {
    for (Row& row : rows) {
        if (!row.cell) continue;
        row.cell = [=, cell = row.cell](TimerColumn& c) {
            TimerColumn inSlot{c.values, c.timer, slot};
            return !onlyWhenAssigned || Assigned(inSlot) != 0 ? cell(inSlot) : "";
        };
    }
    return rows;
}

Rows PhaseRows() {
    return {{"Assigned Phs", AssignedText},
            {"Case No", Of(&Values::caseNo, 1)},
            {"Phs Duration (G+Y+Rc), s", Of(&Values::TimerDuration, 1)},
            {"Change Period (Y+Rc), s", Starred(&Values::TimerIntergreen)},
            {"Max Green (Gmax), s", Starred(&Values::TimerMaxGreen)},
            {"Max Allow Headway (MAH), s", Of(&Values::TimerMaxAllowHdwy, 1)},
            {"Max Q Clear (g_c+l1), s", Of(&Values::TimerQueClearTime, 1)},
            {"Green Ext Time (g_e), s", Of(&Values::TimerGreenExtension, 1)},
            {"Prob of Phs Call (p_c)", Of(&Values::TimerProbOfPhaseCall, 2)},
            {"Prob of Max Out (p_x)", Of(&Values::TimerProbMaxOut, 2)}};
}

Rows MovementRows(const char* heading) {
    return {{heading, {}, {}, lfNewSection},
            {"Assigned Mvmt", AssignedText},
            {"Mvmt Sat Flow, veh/h", Of(&Values::TimerMvmtSatFlow, 0)}};
}

Rows TurnRows(int slot) {
    if (slot == kLeft)
        return {{"Perm LT Sat Flow (s_l), veh/h/ln", Of(&Values::TimerPermSatFlow, 0), {}, lfLine},
                {"Shared LT Sat Flow (s_sh), veh/h/ln", Of(&Values::TimerGdiffSatFlow, 0)},
                {"Perm LT Eff Green (g_p), s", Of(&Values::TimerPermEffGreen, 1)},
                {"Perm LT Serve Time (g_u), s", Of(&Values::TimerPermServeTime, 1)},
                {"Perm LT Q Serve Time (g_ps), s", Of(&Values::TimerPermQueServeTime, 1)},
                {"Time to First Blk (g_f), s", Of(&Values::TimerTimeToFirstBlk, 1)},
                {"Serve Time pre Blk (g_fs), s", Of(&Values::TimerQueServeTimeBeforeBlk, 1)},
                {"Prop LT Inside Lane (P_L)", Of(&Values::TimerPortionLeftsInsideLane, 2)}};
    if (slot == kRight)
        return {
            {"Prot RT Sat Flow (s_R), veh/h/ln", Of(&Values::TimerProtRTSatFlow, 1), {}, lfLine},
            {"Prot RT Eff Green (g_R), s", Of(&Values::TimerProtRTEffGreen, 1)},
            {"Prop RT Outside Lane (P_R)", Of(&Values::TimerPortionRightsOutsideLane, 2)}};
    return {};
}

Rows LaneGroupRows(const char* heading, int slot, int percentile) {
    Rows rows = {
        {heading, {}, {}, lfNewSection},
        {"Assigned Mvmt", AssignedText},
        {"Lane Assignment",
         [](TimerColumn& c) { return c.values.TimerGroupAssignedLanes[1][c.timer][c.slot]; }},
        {"Lanes in Grp",
         [](TimerColumn& c) { return IntToAnsiStr(c.values.TimerGroupLanes[1][c.timer][c.slot]); }},
        {"Grp Vol (v), veh/h", Of(&Values::TimerGroupVolume, 0)},
        {"Grp Sat Flow (s), veh/h/ln", Of(&Values::TimerGroupSatFlow, 0)},
        {"Q Serve Time (g_s), s", Of(&Values::TimerQueServeTime, 1)},
        {"Cycle Q Clear Time (g_c), s", Of(&Values::TimerQueClearTime, 1)}};
    Append(rows, TurnRows(slot));
    Append(rows, {{"Lane Grp Cap (c), veh/h",
                   Of(&Values::TimerGroupCapacity, 0),
                   {},
                   slot == kMiddle ? lfNone : lfLine},
                  {"V/C Ratio (X)",
                   [](TimerColumn& c) {
                       return FloatToStrFixed(2, c.values.TimerVolumeToCapacity(c.timer, c.slot));
                   }},
                  {"Avail Cap (c_a), veh/h", Of(&Values::TimerGroupAvailCapacity, 0)},
                  {"Upstream Filter (I)", Of(&Values::TimerGroupFilterFactor, 2)},
                  {"Uniform Delay (d1), s/veh", Of(&Values::TimerGroupUniformDelay, 1)},
                  {"Incr Delay (d2), s/veh", Of(&Values::TimerGroupIncDelay, 1)},
                  {"Initial Q Delay (d3), s/veh", Of(&Values::TimerGroupD3Delay, 1)},
                  {"Control Delay (d), s/veh",
                   [](TimerColumn& c) {
                       return FloatToStrFixed(1, c.values.TimerControlDelay(c.timer, c.slot));
                   }},
                  {"1st-Term Q (Q1), veh/ln", Of(&Values::TimerGroupUniformQueue, 1)},
                  {"2nd-Term Q (Q2), veh/ln", Of(&Values::TimerGroupIncQueue, 1)},
                  {"3rd-Term Q (Q3), veh/ln", Of(&Values::TimerGroupQ3Queue, 1)},
                  {"%ile Back of Q Factor (f_B%)", Of(&Values::TimerGroupQueFactor, 2)},
                  {"%ile Back of Q (" + IntToAnsiStr(percentile) + "%), veh/ln", BackOfQueue},
                  {"%ile Storage Ratio (RQ%)", Of(&Values::TimerGroupStorageRatio, 2)},
                  {"Initial Q (Qb), veh", Of(&Values::TimerGroupInitialQue, 1)},
                  {"Final (Residual) Q (Qe), veh", Of(&Values::TimerGroupFinalQue, 1)},
                  {"Sat Delay (ds), s/veh", Of(&Values::TimerGroupSaturatedDelay, 1)},
                  {"Sat Q (Qs), veh", Of(&Values::TimerGroupSaturatedQueue, 1)},
                  {"Sat Cap (cs), veh/h", Of(&Values::TimerGroupSaturatedCapacity, 0)},
                  {"Initial Q Clear Time (tc), h", Of(&Values::TimerGroupQueClearTime, 1)}});
    return InSlot(slot, rows, false);
}

} // namespace

std::string GroupFigure(const TimerColumn& c, const float (&figures)[2][9][4], int decimals) {
    return FloatToStrFixed(decimals, figures[1][c.timer][c.slot]);
}

std::string BackOfQueue(const TimerColumn& c) {
    const auto term = [&](const auto& figures) -> double { return figures[1][c.timer][c.slot]; };
    const Values& v = c.values;
    return FloatToStrFixed(1, (term(v.TimerGroupUniformQueue) + term(v.TimerGroupIncQueue)) *
                                      term(v.TimerGroupQueFactor) +
                                  term(v.TimerGroupQ3Queue));
}

TableRows<PhaseColumn> TimerSummaryRows(bool is6th) {
    TableRows<PhaseColumn> rows = {
        {is6th ? "Timer - Assigned Phs" : "Assigned Phs", AssignedText},
        {"Phs Duration (G+Y+Rc), s", Of(&Values::TimerDuration, 1)},
        {"Change Period (Y+Rc), s", Starred(&Values::TimerIntergreen)},
        {"Max Green Setting (Gmax), s", Starred(&Values::TimerMaxGreen)},
        {"Max Q Clear Time (g_c+I1), s", Of(&Values::TimerQueClearTime, 1)},
        {"Green Ext Time (p_c), s", Of(&Values::TimerGreenExtension, 1)}};
    rows = FilledWhen([](const PhaseColumn& c) { return c.timer != 0; }, rows);
    if (!is6th)
        rows.insert(rows.begin(), {"Timer", [](PhaseColumn& c) { return IntToAnsiStr(c.phase); }});
    return rows;
}

TableRows<TimerColumn> TimerDetailRows(int percentile) {
    Rows rows = {{"   Timer:", [](TimerColumn& c) { return IntToAnsiStr(c.timer); }}};
    for (const Rows& part : {InSlot(kOwn, PhaseRows(), true),
                             InSlot(kLeft, MovementRows("Left-Turn Movement Data"), true),
                             InSlot(kMiddle, MovementRows("Through Movement Data"), true),
                             InSlot(kRight, MovementRows("Right-Turn Movement Data"), true),
                             LaneGroupRows("Left Lane Group Data", kLeft, percentile),
                             LaneGroupRows("Middle Lane Group Data", kMiddle, percentile),
                             LaneGroupRows("Right Lane Group Data", kRight, percentile)})
        Append(rows, part);
    return WithWideLabels(rows);
}

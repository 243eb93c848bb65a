#include "panel/StatusTexts.h"
#include "PanelRig.h"

namespace caldrin {
namespace {

using Change = void (*)(TimingView&, RingView&, PhaseView&);

// Ring 1 times phase 2, past its minimum; the other rings are empty.
RingStatusRows RowsAfter(Change change, int statusView = 0) {
    TimingView view{.activeSequence = 3,
                    .sequenceKind = kStandardEightMode,
                    .localCycleTimer = 47,
                    .coordState = kFreeByPattern};
    view.ring[0] = {.ringActivePhase = 2,
                    .ringPedTimer = 4,
                    .ringPedTime = 15,
                    .ringMinTimer = 6,
                    .ringMinTime = 6,
                    .ringMaxElapsed = 9,
                    .ringMaxTime = 40,
                    .ringChangeTimer = 12,
                    .ringChangeTime = 35};
    view.phase[1].phaseGreen = true;
    change(view, view.ring[0], view.phase[1]);
    return BuildRingStatusRows(view, 0, 1, statusView);
}
#define CHANGE(...)                                                                                \
    []([[maybe_unused]] TimingView& v, [[maybe_unused]] RingView& r,                               \
       [[maybe_unused]] PhaseView& p) { __VA_ARGS__; }

TEST(RingStatusRows, NameTheIntervalAndItsTimeLeft) {
    const std::pair<Change, std::string_view> cases[] = {
        {CHANGE(), "Max1  31|P2 Ext  2.3"},
        {CHANGE(r.ringMinTimer = 2; r.ringLastCar = 1), "Min    4|P2 LCar 2.3"},
        {CHANGE(r.ringMinHold = r.ringWarning = true; r.ringMinTimer = 9; r.ringRestState = 3),
         "Warn   0|P2 Rest 2.3"},
        {CHANGE(r.ringMax2 = r.ringActuatedTime = true; r.ringGapTime = 9;
                r.ringTimeToActuate = 17),
         "Max2  31|P2 T/Ac 1.7"},
        {CHANGE(v.coordActive = v.maximumFloats = true), "MxFl  31|P2 Ext  2.3"},
        {CHANGE(p.phaseMaxExtension = true; p.phaseMaxExtensionTime = 5), "Mx1E  31|P2 Ext  2.3"},
        {CHANGE(r.ringDelayWalk = true), "DlyW  31|P2 Ext  2.3"},
        {CHANGE(p.phaseGreen = false; r.ringPedService = p.phaseWalk = p.phaseWalk2 = true),
         "Wlk2  11|P2 Red  2.3"},
        {CHANGE(p.phasePedClear = true; p.phasePedClearTime = 7), "Pclr   3|P2 Ext  2.3"},
        {CHANGE(p.phasePedClear = true; p.phasePedClearTime = 4), "Pext  11|P2 Ext  2.3"},
        {CHANGE(p.phaseGreen = false; p.phaseTerminating = true;
                r.ringTermReason = r.ringBikeClear = 7),
         "Term Adv|P2 YelB 2.3"},
        {CHANGE(p.phaseGreen = false; r.ringPedPending = true; r.ringBikeClear = 8),
         "Pclr  11|P2 RedB 2.3"},
        {CHANGE(p.phaseGreen = false; r.ringChangeTimer = 35; r.ringBikeClear = 108),
         "        |P2 Bike10.8"},
        {CHANGE(r.ringActivePhase = 0), "-ALL RED|P0 Rest 0.0"},
    };
    for (const auto& [change, expected] : cases) {
        const RingStatusRows rows = RowsAfter(change);
        EXPECT_EQ(std::string(rows.a, 8) + "|" + std::string(rows.b, 11), expected);
    }
}

TEST(RingStatusRows, EndInTheUnitsState) {
    const std::pair<Change, std::string_view> cases[] = {
        {CHANGE(), "STD8  |Free  |PATTER"},
        {CHANGE(v.coordActive = v.transShorter = v.transDwell = true; v.coordState = kNotFree),
         "STD8  |Loc047|CoShrt"},
        {CHANGE(v.coordActive = v.stopTimeInput = v.ring[3].ringStopTime = true),
         "STD8  |Stp047|STPTIM"},
        {CHANGE(v.sequenceKind = 4; v.diamondMode = 1; v.diamondNext = 0; v.manualEnable = true),
         "D3 N4 |Free  |MANENB"},
        {CHANGE(v.flashState = 3; v.flashReason = 7), "STD8  |AutoFl|DWELL "},
        {CHANGE(v.activePreempt = 10; v.preemptState = 2), "Free  |Pr10  |TRACK "},
        {CHANGE(v.activePreempt = v.preemptState = 3; v.preemptBusFlag = true;
                v.preemptDuration = 12),
         "Free  |Pr7   |Dur012"},
        {CHANGE(v.activePreempt = v.flashState = 2; v.flashReason = 7;
                v.preemptState = v.preemptMinTimer = 3),
         "Free  |Pr2 FL|Min003"},
    };
    for (const auto& [change, expected] : cases) {
        const RingStatusRows rows = RowsAfter(change);
        EXPECT_EQ(std::string(rows.b + 34) + "|" + (rows.c + 31) + "|" + (rows.d + 34), expected);
    }
}

TEST(RingStatusRows, GiveEachPhaseItsLetter) {
    const Change calls = CHANGE(
        r.ringForce2 = p.vehExtend = p.pedActive = true; r.ringNextPhase = 9;
        v.phase[0] = {.phaseOmit = true, .vehLock1 = true};
        v.phase[2] = {.vehRedState = 1, .vehInhibit = true, .pedInhibit = true, .pedCall = true};
        v.phase[3] = {.vehRedState = 2, .pedRed = true};
        v.phase[5] = {.phaseGreen = true, .vehExtend = true, .vehExtend2 = true};
        v.phase[8] = {.vehLock2 = true, .pedLock = true}; v.phase[15].vehCallView0 = true);
    const RingStatusRows rows = RowsAfter(calls), inhibits = RowsAfter(calls, 1);
    EXPECT_STREQ(rows.a, /**/ "Max1  31   P.12345678 90123456 seq 03");
    EXPECT_STREQ(rows.b, "P2 Ext  2.3 A/N .A...... N....... STD8  ");
    EXPECT_STREQ(rows.c, /**/ "-ALL RED Veh OFrR.S.. K......C Free  ");
    EXPECT_STREQ(rows.d, "P0 RRev 0.0 Ped .PCR.... K....... PATTER");
    EXPECT_STREQ(inhibits.c, "-ALL RED Veh OFIR.S.. K....... Free  ");
    EXPECT_STREQ(inhibits.d, "P0 RRev 0.0 Ped .PIR.... K....... PATTER");
}

using StatusScreens = PanelRig;

TEST_F(StatusScreens, FollowTheRunningIntersection) {
    Begin([](ControllerDatabase& stored) {
        stored.unit.sequenceModeSetting = kStandardEightMode;
        stored.overlap[8].overlapIncludedPhases[0] = 4;
        stored.coordModes.coordOperationalMode = 1;
        stored.pattern[0] = {90, 0, 1, 1};
        for (int p = 0; p < 8; ++p)
            stored.split[0].phase[p] = {uint16_t(p % 4 == 1 ? 31 : 20), 2, p % 4 == 1};
    });
    Press("71");
    EXPECT_GT(TicksUntil([&] { return Line(0).starts_with("R1 Walk   5"); }), 0) << Display();
    Settle();
    EXPECT_EQ(Line(1).substr(0, 7), "P4 Ext ") << "it has no added initial";
    EXPECT_GT(
        TicksUntil([&] { return Line(0).starts_with("R1 Walk   3   P.12345678 90123456 seq 01"); }),
        0)
        << Display();
    EXPECT_EQ(Line(1).substr(11), " A/N ...A...A ........ STD8  ");
    EXPECT_EQ(Line(3).substr(11, 22), " Ped .K.P.K.P ........");
    Press("v 3= * 791 >");
    EXPECT_EQ(Line(1), "Interval GRN --- --- --- --- --- --- ---");
    EXPECT_EQ(Row(5), "Phase      4   8   0   0");
    Press("* 285");
    EXPECT_TRUE(Shows("PlanERR") && Shows("SUM NE CYC") && Shows("SUM=  91")) << Display();
}

} // namespace
} // namespace caldrin

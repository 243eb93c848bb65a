#include "panel/StatusTexts.h"

namespace caldrin {
namespace {

// clang-format off
enum IntervalCode {
    kNoInterval, kMin, kWalkCode, kPclr, kMax1, kMax2, kTerm, kMx1E, kMx2E, kExt, kLCar, kTAc, kYel, kRed, kRRev, kRest, kWarn,
    kWlk2, kYelB, kRedB, kBike, kDlyW, kDlyG, kMxFl, kPext,
    kAllRed = kBike, // as a main interval
};
constexpr const char* kIntervalNames[] = {
    "    ", "Min ", "Walk", "Pclr", "Max1", "Max2", "Term", "Mx1E", "Mx2E", "Ext ", "LCar", "T/Ac", "Yel ", "Red ", "RRev", "Rest",
    "Warn", "Wlk2", "YelB", "RedB", "Bike", "DlyW", "DlyG", "MxFl", "Pext"};
constexpr const char* kTerminationReasons[] = {"   ", "Gap", "Max", "Fof", "Adv"};
constexpr const char* kShortFaultTexts[] = {
    "OK      ", "CYC=    ", "SUM=    ", "BAD SUM ", "PAT=    ", "BAR=    ", "PH =    ", "COOR PH ", "RNG=    ", "RNG=    ",
    "PAT=    ", "FST=    ", "        ", "        ", "        ", "        ", "DIA=    ", "PH=     "};
constexpr const char* kSequenceKinds[] = {"USER  ", "STD8  ", "QSeq  ", "8Seq  "};
constexpr const char* kDiamondModes[] = {"D4    ", "D3    ", "Sep   "};
constexpr const char* kNextDiamondSigns[] = {"N4 ", "   ", "N3 ", "NSq"};
constexpr const char* kFlashReasons[] = {
    "      ", "BEGIN ", "BEGIN ", "      ", "      ", "      ", "BEGIN ", "DWELL ", "RETURN", "RETURN", "RETURN", "RETURN", "RETURN"};
// clang-format on

constexpr int kPlainFlashState = 4;
constexpr int kPhaseColumn = 16, kTailColumn = 34; // of the display
constexpr int kRowIndent = 3; // rows A and C follow "R" and their ring's number

const char* Entry(std::span<const char* const> texts, int index) {
    return size_t(index) < texts.size() ? texts[index] : "";
}

int Left(int time, int elapsed) {
    return std::max(time - elapsed, 0);
}

struct Interval {
    IntervalCode code;
    int time;
};

Interval PedClearance(const RingView& ring, const PhaseView& phase) {
    const int left = Left(ring.ringPedTime, ring.ringPedTimer);
    if (!phase.phasePedClearTime) return {kPclr, left};
    if (ring.ringPedClearExtended) return {kPext, 0};
    if (ring.ringPedTimer < phase.phasePedClearTime)
        return {kPclr, phase.phasePedClearTime - ring.ringPedTimer};
    return {kPext, left};
}

IntervalCode RunningMaximum(const TimingView& view, const RingView& ring) {
    if (view.coordActive && view.maximumFloats) return kMxFl;
    return ring.ringMax2 ? kMax2 : kMax1;
}

Interval VehicleGreen(const TimingView& view, const RingView& ring, const PhaseView& phase) {
    if (ring.ringMinTimer < ring.ringMinTime || ring.ringMinHold)
        return {ring.ringWarning ? kWarn : kMin, Left(ring.ringMinTime, ring.ringMinTimer)};
    IntervalCode code = RunningMaximum(view, ring);
    if (phase.phaseMaxExtension && phase.phaseMaxExtensionTime)
        code = code == kMax1 ? kMx1E : kMx2E;
    return {code, Left(ring.ringMaxTime, ring.ringMaxElapsed)};
}

Interval RingMainInterval(const TimingView& view, int ringNumber) { // in seconds
    const RingView& ring = view.ring[ringNumber];
    if (!ring.ringActivePhase) return {kAllRed, 0};
    const PhaseView& phase = view.phase[ring.ringActivePhase - 1];
    if (!phase.phaseGreen && !ring.ringPedService) {
        if (phase.phaseTerminating) return {kTerm, std::min<int>(ring.ringTermReason, kAdvanced)};
        return ring.ringPedPending ? PedClearance(ring, phase) : Interval{kNoInterval, 0};
    }
    if (phase.phaseWalk && !view.walkStatusSuppress)
        return {phase.phaseWalk2 ? kWlk2 : kWalkCode, Left(ring.ringPedTime, ring.ringPedTimer)};
    if (phase.phasePedClear) return PedClearance(ring, phase);
    const Interval green = VehicleGreen(view, ring, phase);
    return {ring.ringDelayWalk ? kDlyW : green.code, green.time};
}

Interval RingChangeInterval(const TimingView& view, int ringNumber) { // in tenths
    const RingView& ring = view.ring[ringNumber];
    if (!ring.ringActivePhase) {
        const int time = ring.ringChangeTimer - ring.ringChangeTime;
        return time < 0 ? Interval{kRest, 0} : Interval{kRRev, time};
    }
    const PhaseView& phase = view.phase[ring.ringActivePhase - 1];
    const int left = Left(ring.ringChangeTime, ring.ringChangeTimer);
    if (phase.phaseGreen) {
        if (ring.ringGapTimer < ring.ringGapTime && ring.ringActuatedTime)
            return {kTAc, ring.ringTimeToActuate};
        if (ring.ringRestState == kInGreenRest) return {kRest, left};
        return {ring.ringLastCar == kGuaranteedPassageRuns ? kLCar : kExt, left};
    }
    if (phase.phaseTerminating) return {ring.ringBikeClear ? kYelB : kYel, left};
    if (!ring.ringBikeClear) return {kRed, left};
    return left ? Interval{kRedB, left} : Interval{kBike, ring.ringBikeClear};
}

PanelText MainIntervalText(Interval interval) {
    if (interval.code == kNoInterval) return {"        "};
    if (interval.code == kAllRed) return {"-ALL RED"};
    if (interval.code == kTerm) return PanelText::Of("Term %s", kTerminationReasons[interval.time]);
    return PanelText::Of("%s %3d", kIntervalNames[interval.code], interval.time);
}

PanelText ChangeIntervalText(const TimingView& view, int ring) {
    const auto [code, tenths] = RingChangeInterval(view, ring);
    return PanelText::Of("P%-2d%s%2d.%1d", view.ring[ring].ringActivePhase, kIntervalNames[code],
                         tenths / 10, tenths % 10);
}

bool IsForcedOff(const TimingView& view, int phase) {
    return std::ranges::any_of(view.ring, [&](const RingView& ring) {
        return ring.ringActivePhase == phase && (ring.ringForce1 || ring.ringForce2);
    });
}

char VehicleLetter(const TimingView& view, int number, int statusView) {
    const PhaseView& phase = view.phase[number - 1];
    if (phase.phaseOmit) return 'O';
    if (phase.phaseGreen) {
        if (IsForcedOff(view, number)) return 'F';
        if (phase.vehExtend) return phase.vehExtend2 ? 'S' : 'E';
    } else {
        if (phase.vehInhibit && statusView) return 'I';
        if (phase.vehRedState == 1) return 'r';
        if (phase.vehRedState == 2) return 'R';
    }
    if (phase.vehLock1 || phase.vehLock2) return 'K';
    const bool called = statusView ? phase.vehCallView1 : phase.vehCallView0;
    return called ? 'C' : '.';
}

char PedLetter(const PhaseView& phase, int statusView) {
    if (phase.pedInhibit && statusView) return 'I';
    if (phase.pedRed) return 'R';
    if (phase.pedActive) return 'P';
    if (phase.pedLock) return 'K';
    return phase.pedCall ? 'C' : '.';
}

PanelText CoordinationTail(const TimingView& view) {
    if (!view.coordActive) return {"Free  "};
    return PanelText::Of("%s%03d", view.stopTimeInput ? "Stp" : "Loc", view.localCycleTimer);
}

PanelText SequenceTail(const TimingView& view) {
    if (view.activePreempt) return CoordinationTail(view);
    if (view.sequenceKind != kDiamondSequenceMode)
        return PanelText::Of("%s", Entry(kSequenceKinds, view.sequenceKind));
    PanelText text = PanelText::Of("%-6s", Entry(kDiamondModes, view.diamondMode));
    if (view.diamondNext != view.diamondMode)
        text.Put(3, Entry(kNextDiamondSigns, view.diamondNext));
    return text;
}

PanelText PreemptNumberText(const TimingView& view) {
    const bool byPriorityInput =
        view.activePreempt < kFirstPriorityNumber && !view.preemptBusRemap && view.preemptBusFlag;
    const int number = view.activePreempt + (byPriorityInput ? kPriorityRequests : 0);
    const bool flashes =
        number != 10 && view.flashState == kFlashDwellKind && view.flashReason == kSeqDwell;
    return PanelText::Of("Pr%-2d%s", number, flashes ? "FL" : "  ");
}

PanelText ControlTail(const TimingView& view) {
    if (view.activePreempt) return PreemptNumberText(view);
    if (view.flashState == kAutoFlashKind) return {"AutoFl"};
    return view.flashState == kPlainFlashState ? PanelText{"Flash "} : CoordinationTail(view);
}

PanelText PreemptStateText(const TimingView& view) {
    switch (view.preemptState) {
    case 0: return {"      "};
    case kEntryStep: return {"BEGIN "};
    case kTrackStep: return {"TRACK "};
    case kExitStep: return {"RETURN"};
    }
    if (view.preemptMinTimer) return PanelText::Of("Min%03d", view.preemptMinTimer);
    return view.preemptDuration ? PanelText::Of("Dur%03d", std::min(view.preemptDuration, 999))
                                : PanelText{"DWELL "};
}

PanelText StateTail(const TimingView& view) {
    if (view.activePreempt) return PreemptStateText(view);
    if (view.flashState == kAutoFlashKind)
        return PanelText::Of("%s", Entry(kFlashReasons, view.flashReason));
    if (view.leadTrailActive) return {"LTRAIL"};
    if (view.manualEnable) return {"MANENB"};
    if (std::ranges::any_of(view.ring, &RingView::ringStopTime)) return {"STPTIM"};
    return PanelText::Of("%.6s", TransitionText(view).data());
}

// A row of the ring status screen, addressed by the display's columns.
class StatusRow {
public:
    StatusRow(std::span<char> row, int firstColumn, std::string_view rowTemplate)
        : row(row), firstColumn(firstColumn) {
        Put(firstColumn, rowTemplate);
    }
    void Put(int column, std::string_view text) {
        text.copy(&row[column - firstColumn], PanelDisplay::kColumns - column);
    }
    void PutLetter(int phase, char letter) {
        if (phase) row[kPhaseColumn - firstColumn + phase - 1 + (phase > 8)] = letter;
    }

private:
    std::span<char> row;
    int firstColumn;
};

enum ShownColour : uint8_t { kRedOrDark, kGreenShown, kYellowShown };
ShownColour Shown(bool green, bool yellow) {
    if (green) return kGreenShown;
    return yellow ? kYellowShown : kRedOrDark;
}

} // namespace

std::string_view TransitionText(const TimingView& view) {
    if (view.coordState != kNotFree)
        return Entry(kFreeStatusNames, std::max<int>(view.coordState, kFreeOther));
    if (view.transLonger) return "CoLong  ";
    if (view.transShorter) return "CoShrt  ";
    return view.transDwell ? "CoDwll  " : "CoSync  ";
}

RingStatusRows BuildRingStatusRows(const TimingView& view, int statusRingA, int statusRingB,
                                   int statusView) {
    RingStatusRows rows{};
    StatusRow a(rows.a, kRowIndent, "iiii ttt   P.12345678 90123456 seq ss");
    a.Put(kRowIndent, MainIntervalText(RingMainInterval(view, statusRingA)));
    a.Put(kRowIndent + 35, PanelText::Of("%02d", view.activeSequence));

    StatusRow b(rows.b, 0, "P##iiiitt.t A/N ........ ........       ");
    b.Put(0, ChangeIntervalText(view, statusRingA));
    for (const RingView& ring : view.ring) {
        b.PutLetter(ring.ringActivePhase, 'A');
        b.PutLetter(ring.ringNextPhase, 'N');
    }
    b.Put(kTailColumn, SequenceTail(view));

    StatusRow c(rows.c, kRowIndent, "iiii ttt Veh ........ ........       ");
    c.Put(kRowIndent, MainIntervalText(RingMainInterval(view, statusRingB)));
    for (int phase = 1; phase <= kPhases; ++phase)
        c.PutLetter(phase, VehicleLetter(view, phase, statusView));
    c.Put(kTailColumn, ControlTail(view));

    StatusRow d(rows.d, 0, "P##iiiitt.t Ped ........ ........       ");
    d.Put(0, ChangeIntervalText(view, statusRingB));
    for (int phase = 1; phase <= kPhases; ++phase)
        d.PutLetter(phase, PedLetter(view.phase[phase - 1], statusView));
    d.Put(kTailColumn, StateTail(view));
    return rows;
}

OverlapStatusCells BuildOverlapStatus(const TimingView& view, int overlapPage) {
    OverlapStatusCells cells{};
    for (int k = 0; k < 8; ++k) {
        const OverlapView& overlap = view.overlap[8 * overlapPage + k];
        const int left = Left(overlap.time, overlap.timer);
        cells.overlapState[k] = Shown(overlap.green, overlap.yellow);
        const PanelText time = overlap.green ? PanelText::Of(" %3d", left)
                                             : PanelText::Of("%2d.%1d", left / 10, left % 10);
        std::memcpy(&cells.time[4 * k], time.chars, 4);
    }
    for (int r = 0; r < kRings; ++r) {
        const int number = cells.ringPhase[r] = uint8_t(view.ring[r].ringActivePhase);
        if (!number) continue;
        const PhaseView& phase = view.phase[number - 1];
        cells.ringPhaseState[r] = Shown(phase.phaseGreen, phase.phaseTerminating);
    }
    return cells;
}

CoordDiagnosticTexts BuildCoordDiagnostic(const TimingView& view) {
    const int fault = view.coordActive ? kCoordOk : view.coordFault;
    CoordDiagnosticTexts texts{};
    std::snprintf(texts.state, sizeof texts.state, "%-8s",
                  Entry(kFreeStatusNames, view.coordState));
    std::snprintf(texts.fault, sizeof texts.fault, "%s", Entry(kCoordFaultTexts, fault));
    std::snprintf(texts.shortFault, sizeof texts.shortFault, "%-8s",
                  Entry(kShortFaultTexts, fault));
    const bool hasValue = fault != kCoordOk && (fault < 12 || fault > kClockOutOfRange);
    if (hasValue)
        FormatDecimalBlank(uint16_t(view.coordFaultValue),
                           std::span(texts.shortFault).subspan(5, 3));
    return texts;
}

} // namespace caldrin

#include "HcmSections.h"
#include "HcmSignalAnalysis.h"
#include "HcmTimerRows.h"
#include "PonNetworkSUnit.h"
#include "PonTIAVolumes.h"
#include "SignalMovement.h"
#include "WorkZone.h"

// The summary and the capacity analysis of a signal.

namespace {

using Values = SignalValues;
constexpr int kTimers = 8;

template <class E> struct SignalColumn : MovementColumn {
    SignalColumn(const TCNetwork& net, const ReportColumn& column, TFootNotes& footNotes)
        : MovementColumn(net, column, footNotes), values(SignalResults<E>::Of(*AsSignal(&node))),
          number(group ? values.ApproachMovementToNema(approachId, movement) : 0),
          island(group ? IslandTurn::Of<E>(*group) : std::nullopt) {}

    SignalMovement Results() const { return {values, number}; }
    bool IsThrough() const { return number == Results().Through(); }
    bool IsLeftTurn() const { return number % 2 == 1; }
    bool CarriesApproach() const { // true for the main movement among those that were analysed
        for (const DirectionEnum main :
             {LN_THRU, LN_LEFT_TURN, LN_LEFT_TURN_2, LN_RIGHT_TURN, LN_RIGHT_TURN_2})
            if (approach->GetLaneGroup(main) && values.ApproachMovementToNema(approachId, main) > 0)
                return movement == main;
        return false;
    }
    bool HasIncludedDelay() const { return island && island->delay; }

    TimerColumn Timer() const {
        const auto place = values.FindTimerSlot(number);
        return {values, place ? place->timer : 0, place ? place->slot : 0};
    }
    // else it travels in its neighbour's, whose ratio and delay it has
    bool HasLaneGroup() const {
        const TimerColumn place = Timer();
        return values.TimerGroupLanes[1][place.timer][place.slot] > 0;
    }

    const SignalResults<E>& values;
    int number; // 0 for a movement that took no part
    std::optional<IslandTurn> island;
};

template <class E> struct LaneGroupTable {
    using Column = SignalColumn<E>;
    using Row = TableRow<Column>;
    using Rows = TableRows<Column>;
    using Cell = std::function<std::string(Column&)>;

    // ---- cells ----

    static Cell Of(float (Values::*field)[2][19], int decimals) {
        return [=](Column& c) { return FloatToStrFixed(decimals, (c.values.*field)[1][c.number]); };
    }
    static Cell WholeOf(float (Values::*field)[2][19]) {
        return [=](Column& c) { return Rounded((c.values.*field)[1][c.number], 0); };
    }
    static Cell Of(float (Values::*field)[2][9][4], int decimals) {
        return [=](Column& c) { return GroupFigure(c.Timer(), c.values.*field, decimals); };
    }
    static Row OfGroup(const std::string& label, Cell cell, TLineFormat format = lfNone) {
        return {label, cell, &Column::HasLaneGroup, format};
    }

    static std::string Number(Column& c) { return IntToAnsiStr(c.number); }
    static std::string PlatoonRatio(Column& c) { return FixedToStr(c.Results().PlatoonRatio(), 2); }
    static std::string Delay(Column& c) {
        return FloatToStrFixed(1, c.island ? c.island->delay.value_or(0) : c.Results().Delay());
    }
    static std::string Level(Column& c) {
        return c.island ? c.island->Level() : c.values.MovementLOS(c.approachId, c.movement);
    }
    static std::string ProportionInLane(Column& c) {
        const TimerColumn place = c.Timer();
        const auto& turns = place.slot == 1 ? c.values.TimerPortionLeftsInsideLane
                                            : c.values.TimerPortionRightsOutsideLane;
        return place.slot == 2 ? "" : FloatToStrFixed(2, turns[1][place.timer]);
    }
    static std::string LanesOpen(Column& c) {
        const bool applies = !c.IsRightTurn() &&
                             c.approach->mHCM6thWorkZonePresentOnIntersectionApproach &&
                             c.group->mLaneGroupLanesNumber > 0;
        return applies ? IntToAnsiStr(LanesOpenDuringWorkZone(*c.group)) : "";
    }

    static bool IsTurn(const Column& c) { return !c.IsThrough(); }
    static bool HasCapacity(const Column& c) { return !c.island; }
    static bool HasGroupCapacity(const Column& c) { return HasCapacity(c) && c.HasLaneGroup(); }

    // ---- rows ----

    static Row If(bool shown, Row row) {
        row.shown = shown;
        return row;
    }

    static Row WorkZone() {
        return If(E::is6th,
                  {"Work Zone On Approach",
                   [](Column& c) {
                       return YesNo(c.approach->mHCM6thWorkZonePresentOnIntersectionApproach);
                   },
                   &Column::CarriesApproach});
    }
    static Row UnsignalisedDelay(const char* label) {
        return If(E::is6th, {label, Of(&Values::IntUnsigDelayN, 2), &Column::HasIncludedDelay});
    }
    static Row Capacity() {
        return {"Cap, veh/h", [](Column& c) { return IntToAnsiStr(c.Results().Capacity()); },
                HasCapacity};
    }

    static Rows Flows() {
        return {{"Adj Sat Flow, veh/h/ln", WholeOf(&Values::IntSatFlowN)},
                {"Adj Flow Rate, veh/h", Of(&Values::IntVolumeN, 0)},
                If(!E::is6th,
                   {"Adj No. of Lanes",
                    [](Column& c) { return IntToAnsiStr(c.values.IntLanesN[1][c.number]); }}),
                {"Peak Hour Factor",
                 [](Column& c) { return FixedToStr(c.group->GetPeakHourFactor(), 2); }},
                {"Percent Heavy Veh, %", Of(&Values::IntPctHeavyVehN, 0)}};
    }

    static Rows OfApproach(TLineFormat format) {
        return FilledWhen<Column>(
            [](const Column& c) { return c.CarriesApproach(); },
            {{"Approach Vol, veh/h",
              [](Column& c) { return Rounded(c.Results().ApproachVolume(), 0); },
              {},
              format},
             {"Approach Delay, s/veh",
              [](Column& c) { return FloatToStrFixed(1, c.Results().ApproachDelay()); }},
             {"Approach LOS",
              [](Column& c) { return Values::LOSByDelay(c.Results().ApproachDelay()); },
              [](const Column& c) { return c.Results().ApproachVolume() != 0; }}});
    }

    static Rows OfTimer(int percentile) {
        const auto ratio = [](Column& c) {
            return FloatToStrFixed(2, c.values.GetVolumeToCapacity(c.number));
        };
        return FilledWhen<Column>(
            [](const Column& c) { return c.Timer().timer != 0; },
            {{"Sat Flow, veh/h", Of(&Values::TimerMvmtSatFlow, 0)},
             OfGroup("Grp Volume(v), veh/h", Of(&Values::TimerGroupVolume, 0), lfLine),
             OfGroup("Grp Sat Flow(s),veh/h/ln", Of(&Values::TimerGroupSatFlow, 0)),
             OfGroup("Q Serve(g_s), s", Of(&Values::TimerQueServeTime, 1)),
             OfGroup("Cycle Q Clear(g_c), s", Of(&Values::TimerQueClearTime, 1)),
             {"Prop In Lane", ProportionInLane},
             {"Lane Grp Cap(c), veh/h", Of(&Values::TimerGroupCapacity, 0), HasGroupCapacity},
             {"V/C Ratio(X)", ratio, HasCapacity},
             {"Avail Cap(c_a), veh/h", Of(&Values::TimerGroupAvailCapacity, 0), HasGroupCapacity},
             {"HCM Platoon Ratio", PlatoonRatio},
             OfGroup("Upstream Filter(I)", Of(&Values::TimerGroupFilterFactor, 2)),
             OfGroup("Uniform Delay (d), s/veh", Of(&Values::TimerGroupUniformDelay, 1)),
             OfGroup("Incr Delay (d2), s/veh", Of(&Values::TimerGroupIncDelay, 1)),
             OfGroup("Initial Q Delay(d3),s/veh", Of(&Values::TimerGroupD3Delay, 1)),
             OfGroup("%ile BackOfQ(" + IntToAnsiStr(percentile) + "%),veh/ln",
                     [](Column& c) { return BackOfQueue(c.Timer()); }),
             UnsignalisedDelay("Unsig. Movement Delay, s/veh"),
             {"LnGrp Delay(d),s/veh", Delay},
             {"LnGrp LOS", Level}});
    }

    static Rows UnderVolumes(std::initializer_list<Rows> results) {
        Rows rows = FilledWhen<Column>(
            [](const Column& c) { return c.HasGroup(); },
            {{"Movement", &Column::Name},
             {.label = "Lane Configurations", .cell = &Column::Lanes, .lanePictures = true},
             {"Traffic Volume (veh/h)",
              [](Column& c) { return IntToAnsiStr(c.group->mLaneGroupVolume); }},
             {"Future Volume (veh/h)",
              [](Column& c) { return IntToAnsiStr(GetTIAFutureVolume(c.group)); }}});
        for (const Rows& part : results)
            Append(rows, FilledWhen<Column>([](const Column& c) { return c.number != 0; }, part));
        return rows;
    }

    static Rows Summary(int percentile) {
        return UnderVolumes(
            {{If(!E::is6th, {"Number", Number}),
              {"Initial Q (Qb), veh", WholeOf(&Values::IntInitialQueN)},
              {"Ped-Bike Adj(A_pbT)", Of(&Values::IntPedBikeSatFlowAdjN, 2), IsTurn},
              {"Parking Bus, Adj", Of(&Values::IntParkBusSatFlowAdjN, 2)},
              WorkZone()},
             Flows(),
             {Capacity(), {"Arrive On Green", Of(&Values::IntPortionOnGreenN, 2)}},
             OfTimer(percentile),
             OfApproach(lfLine)});
    }

    static Rows Detail() {
        const auto influence = [](Column& c) {
            return YesNo(c.values.IntRightLaneInfluenceN[1][c.number] == "Yes");
        };
        return UnderVolumes(
            {{{"Number", Number},
              {"Initial Q, veh", WholeOf(&Values::IntInitialQueN)},
              {"Ped-Bike Adj (A_pbT)", Of(&Values::IntPedBikeSatFlowAdjN, 2), IsTurn},
              {"Parking Bus Adj", Of(&Values::IntParkBusSatFlowAdjN, 2)},
              WorkZone(),
              If(E::is6th, {"Lanes Open During Work Zone", LanesOpen})},
             Flows(),
             {{"Opposing Right Turn Influence", influence, &Column::IsLeftTurn},
              Capacity(),
              {"HCM Platoon Ratio", PlatoonRatio},
              {"Prop Arrive On Green", Of(&Values::IntPortionOnGreenN, 2)},
              UnsignalisedDelay("Unsig. Movement Delay"),
              {"Ln Grp Delay, s/veh", Delay},
              {"Ln Grp LOS", Level}},
             OfApproach(lfNone)});
    }
};

// ---- notes ----

// "EBR, SBR": the channelised right turns without a signal whose delay is counted, or is not. Only
// the 6th edition can count it.
template <class E> std::string UnsignalisedTurns(const TCNode& node, bool included) {
    constexpr int kSignalChannel = 4;
    std::string names;
    ForEachApproach(node, [&](const TSApproach& approach) {
        const int turn = approach.FindRightestDirection();
        if (turn == LN_NONE || !approach.LaneGroupIsRightChannel(turn) ||
            approach.mRightChannelType == kSignalChannel)
            return;
        const bool counts =
            E::is6th && approach.GetLaneGroup(turn)->mHCM6thUnsigDelayChooseToInclude;
        if (counts == included)
            names += (names.empty() ? "" : ", ") + MovementName(approach.mApproachId, turn);
    });
    return names;
}

template <class E>
std::vector<std::string> NotesNeeded(const TSSignal& node, const std::string& engine) {
    const ApprovalFields& approved = E::fields.approved;
    std::vector<std::string> notes;
    const auto note = [&](bool needed, const std::string& text) {
        if (needed) notes.push_back(text);
    };
    note(node.*approved.reducedPedGreen,
         "User approved pedestrian interval to be less than phase max green.");
    note(node.*approved.volumeAdjustments,
         "User approved volume balancing among the lanes for turning movement.");
    note(node.*approved.sharedLaneProtected,
         "User approved conversion from 'Pt-Pm' to 'Perm' turn type from shared lane.");
    note(node.*approved.ignoreUTurns, "User approved ignoring U-Turning movement.");
    note(ClearanceChanged(SignalResults<E>::Of(node)),
         "* " + engine +
             " computational engine requires equal clearance times for the phases crossing the "
             "barrier.");
    note(node.*approved.overlapModification, "User approved changes to right turn type.");
    ForEachApproach(node, [&](const TSApproach& approach) {
        note(approach.*approved.thruOnSharedLR,
             E::is6th ? "Shared L-R not supported by HCM Engine. Results calculated based on "
                        "KS's interpretation of HCM 6th to continue analysis."
                      : "Shared L-R not supported by HCM Engine. Results calculated based on "
                        "Kestrova's interpretation of HCM 2010 to continue analysis.");
    });
    for (const auto& [leg, left, thru, right, joined] : SignalResults<E>::Of(node).mColumnApproach)
        if (joined != LN_NONE) {
            const DirectionEnum with = joined == LN_LEFT_TURN_2    ? left
                                       : joined == LN_RIGHT_TURN_2 ? right
                                                                   : thru;
            notes.push_back("Movements [" + MovementName(leg, with) + ", " +
                            MovementName(leg, joined) + "] are analyzed as one lane group.");
        }
    for (const bool included : {true, false}) {
        const std::string turns = UnsignalisedTurns<E>(node, included);
        note(!turns.empty(), "Unsignalized Delay for [" + turns +
                                 (included ? "] is included in" : "] is excluded from") +
                                 " calculations of the approach delay and intersection delay.");
    }
    return notes;
}

// ---- the page ----

// Analyses the signal and writes its lane groups; the image then stands at a new section. Null
// where the page has been printed with the reason why there are no results.
template <class E>
const Values* BeginPage(TReportWriter& writer, TSSignal& signal, TReportType type,
                        const char* title, const TableRows<SignalColumn<E>>& rows) {
    std::string refusal;
    HcmSignalAnalysis<E>::PerformComputation(&signal, false, refusal);
    BeginHcmSection(writer, signal, E::shortName + std::string(title));
    if (!refusal.empty()) {
        RenderRefusal(writer, refusal);
        return nullptr;
    }
    signal.CalcHCMDelay();
    TSReportImage& image = writer.FReportImage;
    image.bDoColumnPic = true;
    writer.DoSetupColumns(type, irVolumeInputs, signal);
    auto columns = writer.Columns<SignalColumn<E>>();
    AddTable(image, rows, columns);
    image.StartNewSection();
    return &SignalResults<E>::Of(signal);
}

template <class E>
void FinishPage(TReportWriter& writer, TSSignal& signal, const std::string& engine) {
    TSReportImage& image = writer.FReportImage;
    const float delay = SignalResults<E>::Of(signal).NodeDelay();
    const std::string edition = E::shortName, gap = "\t\t\t" + ColumnEnds(1);
    image.AddLine("Intersection Summary", lfNewSection);
    image.AddLine(edition + " Ctrl Delay" + gap + FloatToStrFixed(1, delay));
    image.AddLine(edition + " LOS" + gap + Values::LOSByDelay(delay));
    const std::vector<std::string> notes = NotesNeeded<E>(signal, engine);
    if (!notes.empty()) image.AddLine("Notes", lfNewSection);
    for (const std::string& note : notes) image.AddLine(note);
    writer.RenderSection(signal);
}

} // namespace

template <class E> void DoCreateReportSignalizedSummary(TReportWriter& writer, TCNode& node) {
    TSSignal* signal = AsSignal(&node);
    if (!signal) return;
    const Values* values = BeginPage<E>(
        writer, *signal, E::is6th ? rptHCM6thSignalizedSummary : rptHCM2010SignalizedSummary,
        " Signalized Intersection Summary",
        LaneGroupTable<E>::Summary(writer.Net().GetQueueLengthPercentile()));
    if (!values) return;
    std::vector<PhaseColumn> phases;
    for (int phase = 1; phase <= kTimers; ++phase) {
        int timer = kTimers;
        while (timer > 0 && values->TimerPhaseAssign[1][timer][0] != phase) --timer;
        phases.push_back({{*values, timer}, phase});
    }
    AddTable(writer.FReportImage, TimerSummaryRows(E::is6th), phases);
    FinishPage<E>(writer, *signal, E::shortName);
}

template <class E> void DoCreateReportSignalizedDetail(TReportWriter& writer, TCNode& node) {
    TSSignal* signal = AsSignal(&node);
    if (!signal) return;
    const Values* values = BeginPage<E>(
        writer, *signal, E::is6th ? rptHCM6thSignalizedDetail : rptHCM2010SignalizedDetail,
        " Signalized Intersection Capacity Analysis", LaneGroupTable<E>::Detail());
    if (!values) return;
    std::vector<TimerColumn> timers;
    for (int timer = 1; timer <= kTimers; ++timer) timers.push_back({*values, timer});
    AddTable(writer.FReportImage, TimerDetailRows(writer.Net().GetQueueLengthPercentile()), timers);
    FinishPage<E>(writer, *signal, E::is6th ? "HCM 6th Edition" : "HCM 2010");
}

template void DoCreateReportSignalizedSummary<Hcm2010>(TReportWriter&, TCNode&);
template void DoCreateReportSignalizedSummary<Hcm6th>(TReportWriter&, TCNode&);
template void DoCreateReportSignalizedDetail<Hcm2010>(TReportWriter&, TCNode&);
template void DoCreateReportSignalizedDetail<Hcm6th>(TReportWriter&, TCNode&);

#include "panel/screens/Screens.h"
#include "preempt/Preemption.h"

namespace caldrin {
namespace {

constexpr uint16_t kPreemptMenu = 65, kBusPreempt = 61;
#define MAIN(member) DB(preempt[0].member)
#define PLUS(member) DB(preemptOptions[0].member)
#define DWELL(member) DB(preemptDwell[0].member)
#define BUS(member) DB(priorityRecord[0].member)

bool OpenPreempt(PanelEngine& panel) {
    uint8_t& index = panel.state.pending.pendingValue[0];
    if (index < kPreempts) return OpenRecordScreen(panel, kPreemptMenu);
    index -= kPreempts;
    return OpenRecordScreen(panel, kBusPreempt);
}

template <class Record> Screen OfPreempt(Screen screen) {
    return std::move(screen).OfRecord(sizeof(Record)).Numbered(1).Help(kPreemptHelp);
}

Field OptionOf(Datum bits, unsigned mask, const char* choices = "OFF|ON") {
    return Bit(bits, std::countr_zero(mask), choices).Right();
}

void AddStandardTables(Screens& screens) {
    screens[69] = OfPreempt<PreemptRecord>(
        Lines("#    Times  |    Begin    |     Other",
              {Line("Delay     @ | MinGrn    @ | Track Grn  @",
                    {Number(MAIN(preemptDelay), 600), Number(MAIN(preemptMinimumGreen)),
                     Number(MAIN(preemptTrackGreen))}),
               Line("MinDur    @ | MinWlk    @ | Min Dwell  @",
                    {Number(MAIN(preemptMinimumDuration), 9999), Number(MAIN(preemptMinimumWalk)),
                     Number(MAIN(preemptDwellGreen))}),
               Line("MaxPrs    @ | PedClr    @ |", {Number(MAIN(preemptMaximumPresence), 9999),
                                                    Number(MAIN(preemptEnterPedClear))})}));
    screens[59] = OfPreempt<PreemptRecord>(
        Form("#             ---- Preempt Phases ----", 15,
             {{"Track Veh", Phase(MAIN(preemptTrackPhase[0])).Times(4)},
              {"Cycling Veh", Phase(MAIN(preemptCyclingPhase[0])).Times(8)},
              {"  (more)", Phase(MAIN(preemptCyclingPhase[8])).Times(4)},
              {"Cycling Ped", Phase(MAIN(preemptCyclingPed[0])).Times(8)},
              {"Exit", Phase(MAIN(preemptExitPhase[0])).Times(4)}}));
    screens[70] = OfPreempt<PreemptRecord>(
        Form("#         Preempt Options", 24,
             {{"Lock Input", OptionOf(MAIN(preemptControl), kNotLocked, "ON|OFF")},
              {"Override Auto Flash", OptionOf(MAIN(preemptControl), kYieldsToFlash, "ON|OFF")},
              {"Override Higher #", OptionOf(MAIN(preemptControl), kYieldsToRunning, "ON|OFF")},
              {"Flash In Dwell", OptionOf(MAIN(preemptControl), kFlashInDwell)},
              {"Link To Preempt #", Number(MAIN(preemptLink), kPreempts)}}));
    screens[291] = OfPreempt<PreemptDwellRecord>(
        Form("#   AdvTimes", 20,
             {{"All Red Before", Option(DWELL(preemptAllRedOption), 0)},
              {"Enter Yellow", Tenths(DWELL(preemptEnterYellowChange))},
              {"Enter Red", Tenths(DWELL(preemptEnterRedClear))},
              {"Track Yellow", Tenths(DWELL(preemptTrackYellowChange))},
              {"Track Red", Tenths(DWELL(preemptTrackRedClear))}}));
    screens[292] = OfPreempt<PreemptDwellRecord>(
        Form("#         --   Initial Dwell   --", 11,
             {{"Phases", Phase(DWELL(preemptDwellPhase[0])).Times(4)},
              {"Peds", Phase(DWELL(preemptDwellPed[0])).Times(4)},
              {"Overlaps", Phase(DWELL(preemptDwellOverlap[0])).Times(8)},
              {"  (more)", Phase(DWELL(preemptDwellOverlap[8])).Times(8)}}));
}

void AddPlusTables(Screens& screens) {
    screens[60] = OfPreempt<PreemptOptionsRecord>(Lines(
        "#   Preempt Times+     --- Exit --",
        {Line("Extend Call      @     Ped Clr   @",
              {Number(PLUS(preemptExtendCall)), Number(PLUS(preemptExitClearance.pedClear))}),
         Line("Return Time      @     Yellow    @",
              {Number(PLUS(preemptAfterValue)), Yellow(PLUS(preemptExitClearance.yellow))}),
         Line("                       Red       @", {Tenths(PLUS(preemptExitClearance.red))})}));
    screens[72] = OfPreempt<PreemptOptionsRecord>(
        Form("#             -- Preempt Overlaps+ --", 15,
             {{"Track", Phase(PLUS(preemptTrackOverlap[0])).Times(8)},
              {"  (more)", Phase(PLUS(preemptTrackOverlap[8])).Times(4)},
              {"Cycling", Phase(PLUS(preemptCyclingOverlap[0])).Times(8)},
              {"  (more)", Phase(PLUS(preemptCyclingOverlap[8])).Times(4)}}));
    const Datum options = PLUS(preemptOptions);
    screens[71] = OfPreempt<PreemptOptionsRecord>(
        Form("#        Preempt Options +", 29,
             {{"Enable", OptionOf(options, kPreemptEnabled)},
              {"Type", OptionOf(options, kEmergencyType, "RAIL|EMERG")},
              {"Output", Choice(PLUS(preemptOutputMode), "TS-2|DELAY|DWELL")},
              {"Pattern", Number(PLUS(preemptDwellPattern), kPatterns)},
              {"Skip Track If Override", OptionOf(options, kSkipTrackOnOverride)},
              {"Coord+Preempt", OptionOf(options, kKeepsCoordination)},
              {"Return Time Is", OptionOf(options, kAfterValueIsMinimum, "MAX|MIN")},
              {"Link At Exit", OptionOf(options, kLinkAtExit)}}));
}

Field PriorityModeField() {
    return Choice(BUS(options), "OFF|ON|EMERG|COND").Stored(FieldType::TwoBits, 0).Right();
}

Screen BusPreempt() {
    const Field phase = Phase(BUS(priorityPhases[0]));
    return OfPreempt<PriorityRecord>(Lines(
        "#   Bus Preempt    Times    Prior.Phases",
        {Line("Mode          @  Serv    @    @  @  @  @",
              {PriorityModeField(), Number(BUS(serviceTime)), phase.Times(4)}),
         Line("Coord         @  Max     @    @  @  @  @",
              {OptionOf(BUS(options), kPriorityCoordinated), Number(BUS(maximumGreen)),
               phase.Moved(4).Times(4)}),
         Line("One Ring      @  Lock    @    @  @  @  @",
              {OptionOf(BUS(options), kSingleRingService), Number(BUS(holdOffTime), 999),
               phase.Moved(8).Times(4)}),
         Line("Lock Fixed    @  Alt Set @",
              {OptionOf(BUS(options), kHoldoffByTimeOnly), Number(BUS(alternateTiming), 3)}),
         Line("Queue Jump    @", {OptionOf(BUS(furtherOptions), kPriorityStatusFlags)}),
         Line("Alt If Free   @", {OptionOf(BUS(furtherOptions), kAlternateTimingWhenFree)})}));
}

} // namespace

void AddPreemptScreens(Screens& screens) {
    screens[66] = RecordPrompt("Enter Preempt #", kPreempts + kPriorityRequests, OpenPreempt)
                      .Help(kPreemptHelp);
    screens[kPreemptMenu] = Menu("#          Preemption",
                                 {"1.Times    4.Times+     7.AdvTimes",
                                  "2.Phases   5.Overlaps+  8.Init Dwell", "3.Options  6.Options+"},
                                 {69, 59, 70, 60, 72, 71, 291, 292})
                                .Numbered(1)
                                .OnEntry(RestoreRecordIndex)
                                .Help(kPreemptHelp);
    AddStandardTables(screens);
    AddPlusTables(screens);
    screens[kBusPreempt] = BusPreempt();
    const std::string_view columns = "Preempt   Mode  Serv   Max  Lock";
    screens[290] =
        Down("Transit Light Rail Detectors", Under(columns),
             {kPriorityRequests, sizeof(PriorityRecord)},
             {RowNumber(2, kFirstPriorityNumber), PriorityModeField(), Number(BUS(serviceTime)),
              Number(BUS(maximumGreen)), Number(BUS(holdOffTime), 999)})
            .Subtitle(Line(columns))
            .Help(kPreemptHelp);
}

} // namespace caldrin

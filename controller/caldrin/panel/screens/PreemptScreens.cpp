#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

#define MAIN(member) DB(preempt[0].member)
#define PLUS(member) DB(preemptOptions[0].member)
#define DWELL(member) DB(preemptDwell[0].member)
#define BUS(member) DB(priorityRecord[0].member)

bool OpenPreempt(PanelEngine& panel) {
    const bool bus = panel.state.pending.pendingValue[0] >= kPreempts;
    OpenRecordScreen(panel, bus ? 61 : 65);
    if (bus) panel.state.savedRecordIndex = panel.state.tableIndex -= kPreempts;
    return true;
}

template <class Record> PanelScreen FormOf(const char* title, int firstColumn, std::initializer_list<Row> rows) {
    return OfRecord(1, sizeof(Record), Form(title, firstColumn, rows));
}

Field Option(Datum bits, int bit) {
    return Bit(bits, bit, "OFF|ON");
}

} // namespace

void AddPreemptScreens(Screens& screens) {
    screens[66] = Prompt("Enter Preempt #", kPreempts + kPriorityRequests, OpenPreempt);
    screens[65] = RecordMenu(
        1, Menu("#          Preemption",
                {"1.Times    4.Times+     7.AdvTimes", "2.Phases   5.Overlaps+  8.Init Dwell", "3.Options  6.Options+"},
                {69, 59, 70, 60, 72, 71, 291, 292}));
    screens[69] = OfRecord(1, sizeof(PreemptRecord),
                           Lines("#    Times  |    Begin    |     Other",
                                 {Line("Delay       | MinGrn      | Track Grn", {{10, Number(MAIN(preemptDelay), 600)},
                                                                                 {24, Number(MAIN(preemptMinimumGreen))},
                                                                                 {39, Number(MAIN(preemptTrackGreen))}}),
                                  Line("MinDur      | MinWlk      | Min Dwell", {{10, Number(MAIN(preemptMinimumDuration), 9999)},
                                                                                 {24, Number(MAIN(preemptMinimumWalk))},
                                                                                 {39, Number(MAIN(preemptDwellGreen))}}),
                                  Line("MaxPrs      | PedClr      |", {{10, Number(MAIN(preemptMaximumPresence), 9999)},
                                                                       {24, Number(MAIN(preemptEnterPedClear))}})}));
    screens[59] = FormOf<PreemptRecord>("#             ---- Preempt Phases ----", 13,
                                        {{"Track Veh", Phase(MAIN(preemptTrackPhase[0])), 4},
                                         {"Cycling Veh", Phase(MAIN(preemptCyclingPhase[0])), 8},
                                         {"  (more)", Phase(MAIN(preemptCyclingPhase[8])), 4},
                                         {"Cycling Ped", Phase(MAIN(preemptCyclingPed[0])), 8},
                                         {"Exit", Phase(MAIN(preemptExitPhase[0])), 4}});
    screens[70] = FormOf<PreemptRecord>("#         Preempt Options", 24,
                                        {{"Lock Input", Bit(MAIN(preemptControl), 0, "ON|OFF")},
                                         {"Override Auto Flash", Bit(MAIN(preemptControl), 1, "ON|OFF")},
                                         {"Override Higher #", Bit(MAIN(preemptControl), 2, "ON|OFF")},
                                         {"Flash In Dwell", Option(MAIN(preemptControl), 3)},
                                         {"Link To Preempt #", Number(MAIN(preemptLink), kPreempts)}});
    screens[60] = FormOf<PreemptOptionsRecord>("#   Preempt Times+     --- Exit --", 24,
                                               {{"Ped Clear", Number(PLUS(preemptExitClearance.pedClear))},
                                                {"Yellow", Yellow(PLUS(preemptExitClearance.yellow))},
                                                {"Red", Tenths(PLUS(preemptExitClearance.red))},
                                                {"Extend Call", Number(PLUS(preemptExtendCall))},
                                                {"Return Min/Max", Number(PLUS(preemptAfterValue))}});
    screens[72] = FormOf<PreemptOptionsRecord>("#             -- Preempt Overlaps+ --", 13,
                                               {{"Track", Phase(PLUS(preemptTrackOverlap[0])), 8},
                                                {"  (more)", Phase(PLUS(preemptTrackOverlap[8])), 4},
                                                {"Cycling", Phase(PLUS(preemptCyclingOverlap[0])), 8},
                                                {"  (more)", Phase(PLUS(preemptCyclingOverlap[8])), 4}});
    screens[71] = FormOf<PreemptOptionsRecord>("#        Preempt Options +", 24,
                                               {{"Enable", Option(PLUS(preemptOptions), 0)},
                                                {"Type", Bit(PLUS(preemptOptions), 1, "RAIL|EMERG")},
                                                {"Output", Choice(PLUS(preemptOutputMode), "TS2|DELAY|DWELL")},
                                                {"Pattern", Number(PLUS(preemptDwellPattern), kPatterns)},
                                                {"Skip Track If Override", Option(PLUS(preemptOptions), 2)},
                                                {"Coord+Preempt", Option(PLUS(preemptOptions), 4)},
                                                {"Return Min/Max", Bit(PLUS(preemptOptions), 6, "MAX|MIN")},
                                                {"Link At Exit", Option(PLUS(preemptOptions), 7)}});
    screens[291] = FormOf<PreemptDwellRecord>("#   AdvTimes", 20,
                                              {{"All Red Before", Option(DWELL(preemptAllRedOption), 0)},
                                               {"Enter Yellow", Tenths(DWELL(preemptEnterYellowChange))},
                                               {"Enter Red", Tenths(DWELL(preemptEnterRedClear))},
                                               {"Track Yellow", Tenths(DWELL(preemptTrackYellowChange))},
                                               {"Track Red", Tenths(DWELL(preemptTrackRedClear))}});
    screens[292] = FormOf<PreemptDwellRecord>("#         --   Initial Dwell   --", 10,
                                              {{"Phases", Phase(DWELL(preemptDwellPhase[0])), 4},
                                               {"Peds", Phase(DWELL(preemptDwellPed[0])), 4},
                                               {"Overlaps", Phase(DWELL(preemptDwellOverlap[0])), 8},
                                               {"  (more)", Phase(DWELL(preemptDwellOverlap[8])), 8}});
    screens[61] = FormOf<PriorityRecord>("#   Bus Preempt    Times    Prior.Phases", 16,
                                         {{"Mode", Number(BUS(options), 3).Stored(FieldType::TwoBits, 0)},
                                          {"Service Time", Number(BUS(serviceTime))},
                                          {"Max Green", Number(BUS(maximumGreen))},
                                          {"Hold-Off Time", Number(BUS(holdOffTime), 999)},
                                          {"Phases", Phase(BUS(priorityPhases[0])), 8},
                                          {"  (more)", Phase(BUS(priorityPhases[8])), 4},
                                          {"Alt Times", Number(BUS(alternateTiming), 3)},
                                          {"Options", Bits(BUS(options))},
                                          {"Options+", Bits(BUS(furtherOptions))}});
}

} // namespace caldrin

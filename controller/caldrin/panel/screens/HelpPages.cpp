#include "panel/screens/Screens.h"

// A paragraph that begins with a field's label is where HELP opens on that field.
namespace caldrin {
namespace {

void AddMenus(Screens& pages) {
    pages[kMainHelp] =
        Menu("Help Main Menu",
             {"1.Entry Rules 4.Detectors 7.Comm", "2.Controller  5.Preempts  8.Status",
              "3.Coordinate  6.Scheduler 9.Login"},
             {kEntryHelp, kControllerHelp, kCoordinationHelp, kDetectorHelp, kPreemptHelp,
              kSchedulerHelp, kCommunicationHelp, kStatusHelp, kUtilityHelp})
            .Help(kNoParentPage);
    pages[kControllerHelp] =
        Menu("Controller Help",
             {"1.Phases     4.Flash     7.Enable Run", "2.Unit,Ring  5.Overlaps  8.Clear Fault",
              "3.Chan,SDLC  6.Alarms"},
             {kPhasesHelp, kUnitHelp, kChannelHelp, kFlashHelp, kOverlapHelp, kEventsAndAlarmsHelp,
              kRunHelp, kControllerFaultHelp});
    pages[kEventsAndAlarmsHelp] =
        Menu("Event/Alarm Help", {"1.Logs", "2.Parameters"}, {kAlarmHelp, kAlarmParametersHelp})
            .Help(kControllerHelp);
    pages[kStatusHelp] = Menu(
        "Status Help",
        {"1.Timing  4.Easy Calcs  7.Coord Fault", "2.Coord   5.CIC", "3.Inputs  6.Diagnostics"},
        {kTimingStatusHelp, kCoordStatusHelp, kInputStatusHelp, kEasyCalcsHelp, kSplitsInForceHelp,
         kCoordDiagnosticHelp, kCoordFaultHelp});
    pages[kPhasesHelp] = Menu("Phases Help", {"1.Times,Options", "2.Ring,Start,Inhibit"},
                              {kPhaseTimesHelp, kRingHelp})
                             .Help(kControllerHelp);
    pages[kCoordinationHelp] = Menu("Coordination Help", {"1.Modes", "2.Patterns", "3.Splits"},
                                    {kCoordModesHelp, kPatternHelp, kSplitHelp});
}

// clang-format off
void AddPhaseHelp(Screens& pages) {
    pages[kPhaseTimesHelp] = HelpText(kPhasesHelp, {
        "Min Grn - The minimum amount of time\nthat a phase stays green, in seconds.",
        "Gap,Ext - How long each vehicle extends the green. Times with a point are typed in tenths: 35 is 3.5 s.",
        "Max 1 - The longest green while another phase waits.",
        "Max 2 - Takes the place of Max 1 when an input or the pattern asks for it.",
        "Yel Clr - The yellow after the green: 3.0 s or more, unless the unit allows less.",
        "Red Clr - The red before a conflicting green starts.",
        "Walk - The time of the walk signal.",
        "Ped Clr - The flashing don't walk.",
        "Red Revt - The shortest red before the same phase is green again.",
        "Add Init - Green added for each vehicle that came during red.",
        "Max Init - The limit of that green.",
        "Time B4 - Seconds of a conflicting call before the gap is reduced.",
        "Cars B4 - With more cars waiting, the gap is reduced at once.",
        "Time To - Seconds in which the gap falls to Min Gap.",
        "ReducBy - Kept for central systems; the steps follow from Time To.",
        "Min Gap - The shortest gap.",
        "DyMaxLim - After two max-outs in a row the maximum rises towards this.",
        "Max Step - By how much it rises, in tenths: 50 is 5 s.",
        "Walk 2 - The walk after a long push of the button.",
        "Bike Clr - Clearance that the last cyclist gets.",
        "Grn Flsh - How long the green flashes.",
        "Min Pclr - The clearance ends after this unless the crosswalk is occupied. 0 times it whole.",
        "AddStart - Seconds by which the walk leads the green, or lags it.",
        "Enable - Only enabled phases are served. Any digit switches an option.",
        "Min Recall - The phase is called in every cycle.",
        "Max Recall - It is called, and held to its maximum.",
        "Ped Recall - Its walk is called.",
        "Soft Recall - It is called when no other phase is.",
        "Non-Lock Mem - A call ends when the vehicle leaves the detector.",
        "Flash Entry - Automatic flash starts after these phases.",
        "Flash Exit - It ends with these.",
        "Dual Entry - Served without a call beside a phase of another ring.",
        "Rest In Walk - The walk stays on while nothing conflicts.",
        "Phase - Of an alternate set: the phase that takes this column while a pattern names the set."});
    pages[kRingHelp] = HelpText(kPhasesHelp, {
        "Ring- Each phase is assigned to a ring\n1-4, whose phases time one after another.",
        "StartUp- What the phase shows when the controller starts.",
        "Concurrent Ps- The phases of other rings that may time with it. They must list it too, or the unit stays in flash.",
        "Inhibit Ps- Phases that are omitted while this one is on. Digits 1-8 switch the eight under the cursor.",
        "Call Ps- Phases that its green calls.",
        "Redirect- While it times, a call of the first phase goes to the second."});
}

void AddControllerHelp(Screens& pages) {
    pages[kUnitHelp] = HelpText(kControllerHelp, {
        "Unit,Ring- Allows programming of overall\nsettings and of the order of phases in each ring.",
        "StartUp Flash - Seconds of flash after power-up.",
        "Start Red Time - The all-red after it.",
        "Red Revert - The shortest red of any phase.",
        "Auto Ped Clear - Under manual control the pedestrian clearance times itself.",
        "Backup Time - Seconds after which a central system's commands lapse.",
        "Phase Mode - USER takes rings and concurrency from the phases; the others are built in. Change it with the run timer OFF.",
        "Free Ring Seq - The sequence 1-16 of free operation.",
        "Allow <3 sec Yel - OFF refuses shorter yellows, and times 3.0 s.",
        "Cyc Fault Time - Seconds after which an unserved call is a fault. 0 works it out from the timings.",
        "Display Time - Minutes without a key until the menus are left. 255 is never.",
        "Master Menu Mode - With 0 and 3 the unit can be a system master.",
        "Use Ring Inputs - Which ring's inputs, 1 or 2, a ring obeys."});
    pages[kFlashHelp] = HelpText(kControllerHelp, {
        "Flash- Sets the parameters, phases and\noverlaps of automatic flash, which pattern 255 or an input calls.",
        "Flash Mode - CHANNEL flashes each channel in its own colour, CVM/WDOG leaves it to the cabinet, PHS/OLAP flashes the listed "
        "phases and overlaps yellow and all others red.",
        "Input Source - The input that calls it.",
        "Yellow Clearance: - The yellow and then the red that end the flash."});
    pages[kOverlapHelp] = HelpText(kControllerHelp, {
        "Overlaps- permit green during green or\nchange of their included phases.",
        "Included - The overlap is green with these phases, and from one to the next.",
        "Modifier - Phases that the type treats apart.",
        "Type - NORMAL; -GrnYel is red while a modifier is green or yellow; FYA-4 is a flashing yellow arrow; PED 1 shows walks.",
        "Trail Grn - Seconds of green after the last included phase, followed by the trailing yellow and red.",
        "Confl Phases - The overlap is not green with these, nor with the overlaps and walks listed below.",
        "Parent P Clrncs - The overlap clears with the yellow and red of its phase."});
    pages[kRunHelp] = HelpText(kControllerHelp, {
        "Enable Run - Use this screen to enable\nor stop the timing. OFF darkens the outputs; anybody may switch it off.",
        "It must be OFF to initialize, back up or restore the database, to load an image, and to change the phase mode or a sync port."});
    pages[kChannelHelp] = HelpText(kControllerHelp, {
        "Chan,SDLC - Configures I/O Channel\nsources and the cabinet's devices.",
        "P/Olp# - The phase or overlap that a channel shows.",
        "Type - Its vehicle signal, its walk signal, or an overlap.",
        "FlshRed - Its colour in flash; AltHalf lights it in the other half second.",
        "Dim Grn - Kept for central systems; this controller does not dim.",
        "C1-C11-ABC IO Mode - A built-in map of pins, or USER for the user maps. Initialize those from a built-in one first.",
        "Pin maps- Type a function's number; the IO Viewer lists them all.",
        "IO Logic- Sets an input (I) or output (O) function from up to three others. '!' inverts one."});
    pages[kAlarmHelp] = HelpText(kEventsAndAlarmsHelp, {
        "Alarms- Setup and maintenance of Event\nand alarm logs. The changes of an enabled point are logged as events. If it is enabled "
        "as an alarm too, they also wait for a central system.",
        "Digits 1-8 switch the columns of a row. A log shows its newest record first:",
        " 1 a point, its state and attribute\n 4 preempt, type and kind\n 8 detector and status, in hex\n10 pattern, command and source"});
    pages[kAlarmParametersHelp] = HelpText(kEventsAndAlarmsHelp, {
        "Event/Alrms Parameters- allows special\nevents to be logged.",
        "Pattern Events - Each new pattern.",
        "Preempt Events - Each preemption.",
        "Alarm Inputs- An input (I) or output (O) function drives the point beside it. '!' inverts it."});
    pages[kControllerFaultHelp] = HelpText(kControllerHelp, {
        "Clear Fault Help",
        "A phase that is not served in time, or rings that cannot start, are faults that hold the unit in flash. The summary names the fault.",
        "Mend its cause, then press ENTER on Clear Fault: the timers start anew."});
}

void AddCoordinationHelp(Screens& pages) {
    pages[kCoordModesHelp] = HelpText(kCoordinationHelp, {
        "COORDINATION",
        "OpMode - 0 follows the system or the schedule, 1-48 runs that pattern, 254 is free, 255 flash.",
        "Correction - To get into step cycles are shortened or lengthened, or with LONG only lengthened.",
        "Maximum - The maximum green that counts while coordinated.",
        "Force-Off - FLOAT gives unused time to the coordinated phase, FIXED to the next phase.",
        "Closed Loop - A master or central system may set the pattern.",
        "External - The offset and plan inputs choose it, by the External table.",
        "Auto Err Reset - A new pattern clears a coordination failure."});
    pages[kPatternHelp] = HelpText(kCoordinationHelp, {
        "Pattern Table Parameters",
        "A pattern has a cycle and an offset in seconds, a split table and a sequence. With cycle 0 it runs free.",
        "Short, Long- The percent by which a cycle may differ in transition.",
        "Dwell- Seconds that the coordinated phase may wait instead.",
        "No.Short.P- Phases never shortened.",
        "Offset- Measured to the beginning or the end of the coordinated green.",
        "Alt- The alternate sets in force with the pattern; 0 is none.",
        "Olp.Off- Overlaps 1-8 that stay red.",
        "MxSp- A phase's split is its maximum."});
    pages[kSplitHelp] = HelpText(kCoordinationHelp, {
        "Split Table Programming",
        "Time - A phase's share of the cycle, with its clearances. The splits of each ring add up to the cycle and agree at the barriers.",
        "Coord P - One coordinated phase in each ring; they must be concurrent.",
        "Mode - No recall, minimum, maximum, pedestrian, both, or omitted.",
        "Commit: - Split Edit changes a copy. YES writes it whole; ESC drops it."});
}

void AddStatusHelp(Screens& pages) {
    pages[kTimingStatusHelp] = HelpText(kStatusHelp, {
        "Timing Status Display Help",
        "Two rings show their interval, their phase and the time left. Type another ring's number after the R.",
        "A/N  A active, N next",
        "Veh  C call, K locked call,\n     r, R minimum, maximum recall,\n     E extending, S by switching,\n     F force-off, O not enabled",
        "Ped  C call, K locked, R recall,\n     P walking",
        "D shows inhibited phases as I. F then 1 places calls: type a phase, then Down to call it, Up to end the call."});
    pages[kCoordStatusHelp] = HelpText(kStatusHelp, {
        "Coord Status Help",
        "Source- The pattern that the schedule (Tbc) or the inputs (Ext) ask for.",
        "Pattern- The one in effect.",
        "Local Time- Seconds into its cycle. In step it trails Tbc Time by the offset.",
        "State- CoSync in step; CoLong, CoShrt or CoDwll in transition; else why the unit runs free."});
    pages[kInputStatusHelp] = HelpText(kStatusHelp, {
        "Input/Inhibit Status Screen",
        "X marks a phase that is held in green or that may not be served. The lower rows tell whether coordination or a preemption "
        "inhibits it."});
    pages[kEasyCalcsHelp] = HelpText(kStatusHelp, {
        "Easy Calcs Results Help",
        "The points of the local cycle that follow from the splits, in seconds. 999 is never.",
        "ForceOff- The phase's green ends.",
        "Yld- From here its call is served.",
        "Aply- From here there is no time left to serve it."});
    pages[kSplitsInForceHelp] = HelpText(kStatusHelp, {
        "CIC Calculations",
        "The splits in force and their greens. They are those of the split table: this controller does not adjust them to the traffic."});
    pages[kCoordDiagnosticHelp] = HelpText(kStatusHelp, {
        "Coord Status Help",
        "A pattern that fails its checks is not run. Fault tells which check, and Detail the sum, ring or phase.",
        "SUM NE CYC- A ring's splits do not add up to the cycle.",
        "BARRIER- The rings disagree there.",
        "SPLIT TIM- A split is shorter than the phase's minimum and clearances."});
    pages[kCoordFaultHelp] = HelpText(kStatusHelp, {
        "Clear Fault Help",
        "X marks the phases that coordination left unserved; the unit then runs free. ENTER forgets them and lets coordination start again."});
}

void AddMainTopics(Screens& pages) {
    pages[kEntryHelp] = HelpText(kMainHelp, {
        "GENERAL ENTRY RULES",
        "A digit chooses a menu entry. In a field, type the number and press ENTER or an arrow. Any digit steps a choice; digits 1-8 "
        "switch the places of a row.",
        "Dates are typed as month, day, year, times as hours and minutes, two digits each.",
        "ESC   back one screen\n*     to the main menu\n+ -   a page down, up\n>     Right goes on to a second page\n"
        "F ESC drop what was typed\nF 9   leave the menus and log out\nHELP  open and close the help"});
    pages[kDetectorHelp] = HelpText(kMainHelp, {
        "Detectors Menu Help",
        "Call- The phase that a detector calls and extends.",
        "Switch- The phase that it extends while its own is not green.",
        "Delay, Extend- Tenths by which its call comes later, and lasts longer.",
        "Queue- It extends only during so many seconds of green.",
        "NoAct, MaxPres- Minutes without, or with, a vehicle after which it fails.",
        "ErrCnt- It fails with more actuations in a minute.",
        "FailTime- Seconds of green for which a failed detector calls.",
        "Mode- STOP_A extends until its first gap, BIKE starts the bike clearance, Q-ALRM raises an alarm at its queue limit, VU_COM "
        "takes its state from a central system."});
    pages[kPreemptHelp] = HelpText(kMainHelp, {
        "Preempt Programming",
        "1-6 are preempts, 7-10 bus priority. A preempt ends the running phases, clears the track, dwells while it is called, and exits.",
        "Delay - Seconds before a call acts; MinGrn, MinWlk and PedClr are what the running phases still get.",
        "MinDur - The shortest preemption.",
        "MaxPrs - A longer call is ignored.",
        "Track Veh - Green for Track Grn seconds before the dwell.",
        "Cycling Veh - Phases that are served after the initial dwell.",
        "Exit - Phases that are served last.",
        "Enable - Under Options+: without it the input does nothing."});
    pages[kSchedulerHelp] = HelpText(kMainHelp, {
        "Time Based Scheduler",
        "The schedule picks a day plan, the plan's last event before now an action, and the action a pattern.",
        "Easy Schedule- Days, and ranges of months and dates, typed as 0305. 0000 is all. November to February needs the advanced "
        "schedule; stars mark what only it can show. The entry that names the fewest days wins.",
        "Link: - A second day plan whose events count too.",
        "Set To - Each field sets the clock when it is stored.",
        "Sync Reference - Minutes after midnight from which cycles count.",
        "Spring Month - 0 takes the rule of the United States."});
    pages[kCommunicationHelp] = HelpText(kMainHelp, {
        "Communication Menu Help",
        "Give each async channel a hardware port of its own, then each function its channel. The changes apply when the screen is left.",
        "Station ID - The unit's address.",
        "Master ID - Its address as a system master, which the master's logs carry.",
        "Addr - The unit's own address. Where hosts are named, only they may send it requests.",
        "Status- Counts of each channel; C clears them."});
    pages[kUtilityHelp] = HelpText(kMainHelp, {
        "Login & Utilities Help",
        "Once any user has an access code, changes need a login at level ENTRY or higher, and SetAccess needs SECUR. Give one user that "
        "level first.",
        "FlashUtils- Writes the database to a backup file, or reads it back.",
        "Init DBase- Replaces the whole database with a preset.",
        "ImageUtils- Saves all that the unit knows to a file, at once or when a trigger fires after Arm."});
}

// clang-format on

} // namespace

Screens HelpPages() {
    Screens pages(kHelpPages);
    for (const auto add : {AddMenus, AddMainTopics, AddPhaseHelp, AddControllerHelp,
                           AddCoordinationHelp, AddStatusHelp})
        add(pages);
    return pages;
}

} // namespace caldrin

#include "panel/screens/Screens.h"

namespace caldrin {

Screens HelpPages() {
    constexpr struct {
        int page, parent;
        const char *title, *first, *second;
    } kTexts[] = {
        {1, 0, "GENERAL ENTRY RULES", "Type digits, then ENTER or an arrow.", "Any digit steps a choice. ESC goes back."},
        {3, 23, "Min Grn - The minimum amount of time", "that a phase stays green. Times with a",
         "point are typed in tenths: 35 is 3.5 s."},
        {4, 23, "Ring- Each phase is assigned to a ring", "and lists the phases of other rings that",
         "may time with it, and they list it."},
        {5, 2, "Unit,Ring- Allows programming of overall", "settings and of the order of phases", "in each ring."},
        {6, 2, "Flash- Sets the parameters, phases and", "overlaps of automatic flash. What is", "not listed flashes red."},
        {7, 2, "Overlaps- permit green during green or", "change of their included phases, with", "trailing times of their own."},
        {9, 2, "Enable Run - Use this screen to enable", "or stop the timing. It must be OFF",
         "to initialize or restore the database."},
        {10, 27, "COORDINATION", "OpMode 0 follows the schedule, 1-48 runs", "that pattern, 254 is free, 255 flash."},
        {11, 0, "Detectors Menu Help", "A detector calls and extends its phase.", "Delay and Extend are typed in tenths."},
        {12, 0, "Preempt Programming", "1-6 are preempts, 7-10 bus priority.", "Enable a preempt under Options+."},
        {13, 0, "Time Based Scheduler", "The schedule picks a day plan, its", "events an action, the action a pattern."},
        {14, 0, "Communication Menu Help", "Bind each channel to a port of its own.", "Changes apply when the screen is left."},
        {16, 15, "Timing Status Display Help", "A active, N next, C call, K locked,", "E extending, F force-off, O not enabled."},
        {17, 15, "Coord Status Help", "The pattern in effect and the seconds", "into its cycle."},
        {18, 15, "Input/Inhibit Status Screen", "X marks a phase that is held, omitted", "or inhibited."},
        {19, 15, "Easy Calcs Results Help", "The points of the local cycle, in", "seconds. 999 is never."},
        {20, 15, "CIC Calculations", "This controller does not adjust", "its splits by itself."},
        {21, 15, "Coord Status Help", "Why a pattern was refused, and the", "phase, ring or sum at fault."},
        {22, 15, "Clear Fault Help", "ENTER forgets the skipped phases and", "lets coordination start again."},
        {24, 2, "Chan,SDLC - Configures I/O Channel", "sources, their flash colours, and the", "function of each cabinet pin."},
        {25, 8, "Alarms- Setup and maintenance of Event", "and alarm logs. Digits 1-8 switch", "the columns of a row."},
        {26, 8, "Event/Alrms Parameters- allows special", "events to be logged: pattern changes", "and preemptions."},
        {28, 27, "Pattern Table Parameters", "Cycle and offset in seconds, a split", "table and a sequence. Cycle 0 is free."},
        {29, 27, "Split Table Programming", "The splits of each ring add up to the", "cycle and agree at the barriers."},
        {30, 0, "Clear Fault Help", "ENTER clears a latched fault. Mend its", "cause first."},
        {31, 0, "Login & Utilities Help", "Once any user has an access code,", "entries need a login."},
    };
    Screens pages(32);
    for (const auto& text : kTexts)
        (pages[text.page] = Notice(text.title, {text.first, text.second, "", "HELP-Return  ESC-Topics"})).helpPage =
            uint8_t(text.parent);
    pages[0] =
        Menu("Help Main Menu",
             {"1.Entry Rules 4.Detectors 7.Comm", "2.Controller  5.Preempts  8.Status", "3.Coordinate  6.Scheduler 9.Login"},
             {1, 2, 27, 11, 12, 13, 14, 15, 31});
    pages[2] =
        Menu("Controller Help", {"1.Phases     4.Flash     7.Enable Run", "2.Unit,Ring  5.Overlaps", "3.Chan,SDLC  6.Alarms"},
             {23, 5, 24, 6, 7, 8, 9});
    pages[8] = Menu("Event/Alarm Help", {"1.Logs", "2.Parameters"}, {25, 26});
    pages[15] = Menu("Status Help", {"1.Timing  4.Easy Calcs  7.Clear Fault", "2.Coord   5.CIC", "3.Inputs  6.Diagnostics"},
                     {16, 17, 18, 19, 20, 21, 22});
    pages[23] = Menu("Phases Help", {"1.Times", "2.Rings"}, {3, 4});
    pages[27] = Menu("Coordination Help", {"1.Modes", "2.Patterns", "3.Splits"}, {10, 28, 29});
    pages[0].helpPage = 255;
    pages[8].helpPage = pages[23].helpPage = 2;
    return pages;
}

} // namespace caldrin

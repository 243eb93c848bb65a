#pragma once
#include "HcmSectionTables.h"
#include "SignalResults.h"

// A signal's analysis by timers. Each has a phase, and up to three lane groups in its slots: left,
// middle and right.
struct TimerColumn {
    const SignalValues& values;
    int timer;    // 0: none
    int slot = 0; // 0 is the timer itself
};

// A column of the summary is a phase, with the timer that runs it.
struct PhaseColumn : TimerColumn {
    int phase;
};

TableRows<PhaseColumn> TimerSummaryRows(bool is6th);
TableRows<TimerColumn> TimerDetailRows(int percentile);

std::string GroupFigure(const TimerColumn& column, const float (&figures)[2][9][4], int decimals);
std::string BackOfQueue(const TimerColumn& column);

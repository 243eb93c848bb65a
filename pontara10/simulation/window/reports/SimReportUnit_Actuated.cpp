// What the phases of each actuated controller did.
#include "SimActuateUnit.h"
#include "SimReportUnit.h"
#include "SimSchedulerUnit.h"
#include "SimSignalUnit.h"

namespace quillon {

namespace {

// Halves go up.
std::string Percent(double part, double whole, int decimals = 0) {
    return whole > 0 ? Fixed(std::round(part * 100 / whole), decimals) : "NA";
}

std::string Green(int32_t ticks) {
    return ticks < 0 ? "Varies" : Fixed(ticks, 1);
}

const char* RecallName(std::size_t recall) {
    constexpr const char* kNames[] = {"None", "Min", "Ped", "Max", "C-Max", "C-Min"};
    return recall < std::size(kNames) ? kNames[recall] : "Varies";
}

void AddPhaseColumn(TReportWriter& writer, const TCTimePlan& plan, int phase,
                    const SIM_ActStatisticsIntvl& record) {
    const SIM_ActPhaseStatistics& did = record.phaseStats[phase];
    const double cycles = double(did.terminations) + did.skipped;
    int node = 0;
    writer.AddColumn(
        {std::to_string(phase), plan.PhaseStr(phase, node), Green(did.maxGreen),
         Green(did.minGreen), RecallName(did.recall),
         cycles > 0 ? Fixed(did.averageGreen, 1) : "NA",
         Percent(double(did.totalGreen) * record.numCycles, cycles * record.totCycles, 2),
         Percent(did.skipped, cycles), Percent(did.atMinimum, cycles), Percent(did.maxOuts, cycles),
         Percent(did.withPedestrians, cycles)});
}

void AddControllerSummary(TReportImage& table, const SIM_ActStatisticsIntvl& record, int runs) {
    table.AddLine("Controller Summary", lfNewSection);
    table.AddLine("Average Cycle Length (s): " +
                  (record.numCycles < 1 ? "NA" : Fixed(record.avgCycles, 1)));
    table.AddLine("Number of Complete Cycles : " + Fixed(double(record.numCycles) / runs));
    if (record.numRedDwell < 1) return;
    table.AddLine("Average All-Red Dwell (s): " + Fixed(record.avgRedDwell, 1));
    table.AddLine("Cycles with All-Red Dwell (%): " +
                  Percent(record.numRedDwell, record.numCycles));
}

void WriteController(TReportWriter& writer, const TCNode& node,
                     const TActuatedController& controller) {
    for (const int interval : writer.Intervals()) {
        const SIM_ActStatisticsIntvl& record = controller.stats.GetInterval(interval);
        writer.BeginTable("Intersection: " + node.GetIntNameEx(true) +
                          writer.IntervalSuffix(interval));
        writer.AddLabels({"Phase", "Movement(s) Served", "Maximum Green (s)", "Minimum Green (s)",
                          "Recall", "Avg. Green (s)", "g/C Ratio", "Cycles Skipped (%)",
                          "Cycles @ Minimum (%)", "Cycles Maxed Out (%)", "Cycles with Peds (%)"});
        for (int phase = 1; phase <= kMaxPhaseId; ++phase)
            if (record.phaseStats[phase].present)
                AddPhaseColumn(writer, controller.Plan(), phase, record);
        AddControllerSummary(writer.sa, record, controller.stats.countedRuns);
        writer.Render();
        writer.pc->PrintLine("", eRptAlign::bottom);
    }
}

} // namespace

void DoActuatedReport(TReportWriter& writer) {
    bool begun = false; // without such a signal there is no page for them
    for (const TSignalized* signal : writer.scheduler.Signals()) {
        const TActuatedController* controller = signal->mActuatedController;
        if (!controller || controller->OwningNode() != signal->mNodeId ||
            !writer.InScope(signal->Stored()))
            continue;
        if (!std::exchange(begun, true)) writer.BeginSection("Actuated Signals, Observed Splits");
        WriteController(writer, signal->Stored(), *controller);
    }
}

} // namespace quillon

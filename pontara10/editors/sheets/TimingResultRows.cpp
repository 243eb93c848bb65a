#include "TimingResultRows.h"
#include "Arithmetic.h"
#include "PonGrapHelpUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include <map>

namespace {

constexpr double kNoValue = 9999;

TSLaneGroup& GroupOf(Cell c) {
    return static_cast<TSLaneGroup&>(*c.group);
}

// What signals and stops both show.
SheetRow VolumeToCapacity() {
    return {.label = "Volume to Capacity Ratio",
            .tip = "Volume to Capacity Ratio, using actuated green times",
            .decimals = 2};
}

SheetRow ControlDelay() {
    return {.label = "Control Delay (s)",
            .tip = "Control or Signal Delay calculated using Percentile Delay Method",
            .decimals = 1};
}

SheetRow LevelOfService() {
    return {.label = "Level of Service", .tip = "Level of Service for Lane Group (A to F)"};
}

SheetRow ApproachDelay() {
    return {.label = "Approach Delay (s)",
            .tip = "Average delay per vehicle for approach.",
            .decimals = 1};
}

SheetRow Queue95() {
    return {.label = "Queue Length 95th (ft)",
            .tip = "Queue Length 95th Percentile (ft)",
            .metric = {.label = "Queue Length 95th (m)",
                       .tip = "Queue Length 95th Percentile (m)",
                       .decimals = 1}};
}

SheetRow Showing(SheetRow row, std::function<bool(Cell)> where,
                 std::function<CellValue(Cell)> show) {
    row.where = std::move(where);
    row.show = std::move(show);
    return row;
}

// ---- signals ----

struct Figures {
    DelayInfo delays;
    TSLaneGroup::QueueLengths queues;
};

bool AtLoadedGroup(Cell c) {
    return c.group && c.group->mLGTotalVolume != 0;
}

CellValue Delay(double seconds) {
    constexpr double kTooLong = 1000;
    return seconds >= 0 && seconds < kTooLong ? CellValue(Round(seconds * 10))
                                              : CellValue("Error", csOverride);
}

// A shared lane that turning traffic fills is marked as a de facto left or right lane.
CellValue SignalVolumeToCapacity(Cell c, const Figures& figures) {
    if (figures.delays.x < 0) return "No Cap";
    bool left = false, right = false;
    const int percent = GroupOf(c).CheckForDefactoLane(left, right);
    if (left || right) return FixedToStr(percent, 2) + (left ? "dl" : "dr");
    return Round(figures.delays.x * 100);
}

CellValue GreenToCycle(Cell, const Figures& figures) {
    return figures.delays.cyc10 > 0 ? Round(figures.delays.gr10 * 100 / figures.delays.cyc10) : 0;
}

// Negative lengths are queues that their cycle does not clear.
CellValue Queue(Cell c, const Figures& figures, int percentile, std::string marks,
                const char* beyondCapacity) {
    if (figures.delays.x < 0) return {"Error", csOverride};
    const int length = figures.queues.maxQueues[percentile];
    if (length < 0) marks += beyondCapacity;
    return marks + c.net.FormatDist(std::abs(length));
}

CellValue Fuel(Cell c) {
    int distance = 0;
    c.node->GetTimeDistEx(c.approachId, distance, true);
    const double fuel = CalcFuelUsed(c.group->stops, c.group->GetLGVolSpec(VOL_ADJ_GROWTH),
                                     c.node->GetSpeedEx(c.approachId, true), c.net.mIsMetric,
                                     distance, c.group->mLaneGroupDelay / 3600.0);
    return fuel < 0 ? CellValue("Error", csOverride) : CellValue(Round(fuel));
}

double DelayOfApproach(Cell c) {
    return AtMainMovement(c) ? static_cast<TSApproach*>(c.approach)->AppDelay() : 0;
}

CellValue SignalApproachDelay(Cell c) {
    const double delay = DelayOfApproach(c);
    if (delay == 0) return Blank();
    return delay == kNoValue ? CellValue("Error", csOverride) : CellValue(Round(delay * 10));
}

CellValue SignalApproachLOS(Cell c) {
    const double delay = DelayOfApproach(c);
    return delay == 0 || delay == kNoValue ? Blank() : CellValue(std::string(1, DelayToLOS(delay)));
}

// ---- stops ----

CellValue OrError(double value, int factor) {
    return value < kNoValue ? CellValue(Round(value * factor)) : CellValue("Error");
}

CellValue StopQueue(Cell c) {
    constexpr double kTooLong = 999; // vehicles
    return GroupOf(c).UNS_Queue > kTooLong
               ? CellValue("Error")
               : CellValue(Round(GroupOf(c).UNS_Queue * c.net.mVehLength));
}

} // namespace

SheetRows SignalResultRows(TSSignal& signal) {
    const auto all = std::make_shared<std::map<const TCLaneGroup*, Figures>>();
    ForEachLaneGroup(signal, [&](TSLaneGroup& group) {
        if (group.mLGTotalVolume == 0) return;
        try {
            Figures figures{};
            group.CalcLGDelays(figures.delays);
            group.CalcVCRatioAct(figures.delays);
            figures.queues = group.CalcQueueInfo(false, false);
            (*all)[&group] = figures;
        } catch (const ArithmeticError&) {} // its cells say so
    });
    using Shown = const Figures&;
    const auto result = [&all](SheetRow row, std::function<CellValue(Cell, Shown)> show) {
        return Showing(std::move(row), AtLoadedGroup, [all, show](Cell c) {
            return all->contains(c.group) ? show(c, all->at(c.group)) : CellValue("Err");
        });
    };
    return {
        result({.label = "Actuated Effct. Green (s)",
                .tip = "Actuated Effective Green (adjusted for lost time)",
                .decimals = 1},
               [](Cell, Shown f) { return Round(f.delays.gr10); }),
        result({.label = "Actuated g/C Ratio",
                .tip = "Green to Cycle Ratio, using actuated green times",
                .decimals = 2},
               GreenToCycle),
        result(VolumeToCapacity(), SignalVolumeToCapacity),
        result(ControlDelay(), [](Cell, Shown f) { return Delay(f.delays.delayControl); }),
        result({.label = "Queue Delay (s)",
                .tip = "Queue Delay, additional delay in sec/vehicles caused by queue interactions",
                .decimals = 1},
               [](Cell, Shown f) { return Delay(f.delays.delayBlock); }),
        result(
            {.label = "Total Delay (s)", .tip = "Total of Control and Queue Delay.", .decimals = 1},
            [](Cell, Shown f) { return Delay(f.delays.mTotalDelay); }),
        result(LevelOfService(),
               [](Cell, Shown f) { return std::string(1, DelayToLOS(f.delays.mTotalDelay)); }),
        Showing(ApproachDelay(), AtMainMovement, SignalApproachDelay),
        {.label = "Approach LOS",
         .tip = "Level of Service for approach.",
         .where = AtMainMovement,
         .show = SignalApproachLOS},
        result({.label = "Queue Length 50th (ft)",
                .tip = "Queue Length 50th Percentile (ft)",
                .metric = {.label = "Queue Length 50th (m)",
                           .tip = "Queue Length 50th Percentile (m)",
                           .decimals = 1}},
               [](Cell c, Shown f) { return Queue(c, f, 0, "", "~"); }),
        result(Queue95(),
               [](Cell c, Shown f) { return Queue(c, f, 1, f.queues.metered ? "m" : "", "#"); }),
        {.label = "Stops (vph)",
         .tip = "Number of stops in vehicle/hour",
         .where = AtLoadedGroup,
         .show =
             [](Cell c) {
                 return c.group->stops < 0 ? CellValue("Err", csOverride)
                                           : CellValue(c.group->stops);
             }},
        {.label = "Fuel Used (g/hr)",
         .tip = "Fuel Used, (gallons/hour)",
         .metric = {.label = "Fuel Used (l/hr)", .tip = "Fuel Used, (liters/hour)"},
         .where = AtLoadedGroup,
         .show = Fuel},
    };
}

SheetRows StopControlRows(eUnsigType type) {
    const bool analysed = type <= uAllWay;
    const auto flowing = [analysed](Cell c) {
        return analysed && c.group && GroupOf(c).UNSHourlyFlowRate > 0;
    };
    const auto queueing = [=](Cell c) { return flowing(c) && type != uAllWay; };
    const auto yielding = [=](Cell c) {
        constexpr int kThroughAndRightOfMajorStreet[] = {2, 3, 5, 6};
        return flowing(c) &&
               std::ranges::count(kThroughAndRightOfMajorStreet, GroupOf(c).UNSMovementNumber) == 0;
    };
    return {
        {.label = "Critical Gap, tC (s)",
         .tip = "Critical Gap for Movement",
         .type = riOverDec,
         .decimals = 1,
         .limits = {1, 100},
         .where = yielding,
         .show = [](Cell c) { return c.group->FTC; },
         .store = itTC},
        {.label = "Follow Up Time, tF (s)",
         .tip = "Follow Up Time for Movement",
         .type = riOverDec,
         .decimals = 1,
         .limits = {1, 100},
         .where = yielding,
         .show = [](Cell c) { return c.group->FTF; },
         .store = itTF},
        Showing(VolumeToCapacity(), flowing,
                [](Cell c) { return OrError(GroupOf(c).uns_volCap, 100); }),
        Showing(ControlDelay(), flowing, [](Cell c) { return OrError(GroupOf(c).UNS_Delay, 10); }),
        Showing(LevelOfService(), flowing,
                [](Cell c) { return std::string(1, UnsigLOSByDelay(GroupOf(c).UNS_Delay)); }),
        Showing(Queue95(), queueing, StopQueue),
        Showing(
            ApproachDelay(), [analysed](Cell c) { return analysed && AtMainMovement(c); },
            [](Cell c) {
                return OrError(static_cast<TSApproach*>(c.approach)->mUnsigApproachDelay, 10);
            }),
    };
}

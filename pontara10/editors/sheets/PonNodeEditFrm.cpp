#include "PonNodeEditFrm.h"
#include "ActivityLog.h"
#include "CommonMetricLogging.h"
#include "NodeRows.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "ShellServices.h"
#include "TimingRules.h"
#include "UnsigAnalysis.h"
#include "WaitCursor.h"

namespace {

TSTimePlan& PlanOf(Cell c) {
    return *AsSignal(c.node)->SPlan();
}

// ---- optimising ----

bool MayOptimize(Cell c) {
    if (!c.node->IsSignal()) return false;
    if (PlanOf(c).mTimePlanIsLocked)
        AddToActivityLog("Timings", "Timings Locked, can't be changed.");
    return !PlanOf(c).mTimePlanIsLocked;
}

void OptimizeNodeCycleLength(Cell c, const Entry&) {
    if (!MayOptimize(c)) return;
    const WaitCursor wait;
    c.net.CalcNatCycs(c.node->mNodeId); // of several nodes none is known yet
    c.node->SetNodeData(PlanOf(c).mNaturalCycle, itCycle);
}

void OptimizeNodeSplits(Cell c, const Entry&) {
    if (!MayOptimize(c)) return;
    const WaitCursor wait;
    c.node->SetNodeData(0, itCycle);
}

// ---- results ----

SheetRows ActuatedCycleRows(bool percentiles) {
    if (!percentiles)
        return {{.label = "Actuated Cycle(s):",
                 .tip = "Actuated Cycle Length (s)",
                 .decimals = 1,
                 .show = [](Cell c) { return PlanOf(c).GetAvarageActCycle(); }}};
    SheetRows cycles;
    for (int scenario = kScenarios; scenario >= 1; --scenario) {
        const std::string nth = std::to_string(PercentileOf(scenario)) + "th";
        cycles.push_back({.label = "Actuated Cycle " + nth + " (s):",
                          .tip = nth + " Percentile Actuated Cycle Length (s)",
                          .decimals = 1,
                          .show = [scenario](Cell c) { return PlanOf(c).actCycles[scenario]; }});
    }
    return cycles;
}

struct NodeResults {
    double maxVC = 0;
    CellValue delay = Blank(), los = Blank();
};

NodeResults NoResults() {
    const CellValue error = ErrorFrom9999(9999, 1);
    return {9999, error, error};
}

NodeResults ResultsOf(TSSignal& signal) {
    double delay = 0;
    std::string los;
    try {
        signal.GetIntLOS(delay, los);
        return {signal.SPlan()->findMaxVC(), ErrorFrom9999(delay, 10), los};
    } catch (const ArithmeticError&) { return NoResults(); }
}

NodeResults ResultsOf(const TCUnsig& stop) {
    if (!stop.KnowsDelays()) return NoResults();
    if (stop.UNS_IntType == uCircle) return {GetUnsigMaxVC(stop)};
    // Where streets only merge or part, no method tells the capacity.
    const double maxVC = stop.UNS_IntType <= uAllWay ? GetUnsigMaxVC(stop) : 9999;
    return {maxVC, ReadOnly(FloatToStrErr(1, stop.mNodeDelay)),
            std::string(1, UnsigLOSByDelay(stop.mNodeDelay))};
}

SheetRows ResultRows(const NodeResults& results) {
    const auto showing = [](CellValue value) { return [value](Cell) { return value; }; };
    return {
        {.label = "Max v/c Ratio:",
         .tip = "Maximum volume to capacity ratio",
         .decimals = 2,
         .show = showing(ErrorFrom9999(results.maxVC, 100))},
        {.label = "Intersection Delay (s):",
         .tip = "Average delay per vehicle for intersection (s)",
         .decimals = 1,
         .show = showing(results.delay)},
        {.label = "Intersection LOS:",
         .tip = "Level of service for intersection",
         .show = showing(results.los)},
    };
}

// ---- coordination ----

bool AtCoordinatedSignal(Cell c) {
    return c.node->Plan() && !PlanOf(c).TimePlanControlTypeIsActuated();
}

bool HasCoordinationMode(Cell c) {
    return AtCoordinatedSignal(c) && PlanOf(c).GetCoordinationMode() != cmNone;
}

RowStore UnlessLocked(SIM_DataTypeEnum item) {
    return [item](Cell c, const Entry& entry) {
        if (!RefusedAsLocked(c.node)) c.node->SetNodeData(entry.value, item);
    };
}

// Each phase, and each of the first ring with those that run beside it: 206 stands for phases 2
// and 6.
SheetRow ReferencePhaseRow(const TSSignal& signal) {
    const TSTimePlan& plan = *signal.SPlan();
    SheetRow row = {.label = "Reference Phase:",
                    .tip = "The phase or phases that the offset is referenced to.",
                    .type = riCombo,
                    .where = AtCoordinatedSignal};
    std::vector<int> refPhaseArray;
    const auto offer = [&](int code, const std::string& served) {
        const std::string first = code < 100 ? "" : std::to_string(code / 100) + "+";
        row.choices.push_back(first + std::to_string(code % 100) + " - " + served);
        refPhaseArray.push_back(code);
    };
    const auto label = [&](int phase) {
        int node = signal.mNodeId;
        return plan.PhaseStr(phase, node);
    };
    for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
        if (!plan.GetPhaseObject(phase)) continue;
        offer(phase, label(phase));
        for (int position = 1; position <= 4 && plan.mTimePlanRings[phase] == 1; ++position) {
            const int beside = plan.DynamicPhaseId(plan.mTimePlanBarriers[phase], 2, position);
            if (beside == 0) break;
            offer(phase * 100 + beside, label(phase) + " " + label(beside));
        }
    }
    const auto chosen =
        std::ranges::find(refPhaseArray, plan.GetRefPhaseOld()) - refPhaseArray.begin();
    if (chosen == std::ssize(refPhaseArray)) offer(plan.GetRefPhaseOld(), "Unassigned");
    row.show = [chosen](Cell) { return chosen; };
    row.store = [refPhaseArray](Cell c, const Entry& entry) {
        UnlessLocked(itRefPhase)(c, {refPhaseArray.at(entry.value)});
    };
    return row;
}

SheetRow CoordinationModeRow(const TCTimePlan& plan) {
    SheetRow row = {
        .label = "Coordination Mode:",
        .tip = "The coordination mode of the intersection.",
        .type = riCombo,
        .choices = {"Fixed", "Float"},
        .where = HasCoordinationMode,
        .show = [](Cell c) { return static_cast<int>(PlanOf(c).GetCoordinationMode()); },
        .store = UnlessLocked(itCoordinationMode)};
    if (plan.GetCoordinationMode() == cmCustom) row.choices.push_back("Custom");
    return row;
}

void StoreReference(Cell c, const Entry& entry) {
    UnlessLocked(itRefPos)(c, entry);
    LogUsageMetric(0, "ReferencedTo", entry.text, "None");
}

void StoreYieldPoint(Cell c, const Entry& entry) {
    LogUsageMetric(0, "ChangeYieldPoint", "Yield Point Changed", "None");
    UnlessLocked(itYield)(c, entry);
}

SheetRows CoordinationRows(const TSSignal& signal) {
    return {
        {.label = "Offset (s) :",
         .tip = "Intersection Offset (s)",
         .type = riDecimal,
         .decimals = 1,
         .limits = {0, 9000},
         .where = AtCoordinatedSignal,
         .show = [](Cell c) { return PlanOf(c).GetTimePlanOffset(); },
         .store = UnlessLocked(itOffset)},
        {.label = "Referenced to:",
         .tip = "Intersection Offset Referenced to ",
         .type = riCombo,
         .choices = OffsetReferenceNames(),
         .where = AtCoordinatedSignal,
         .show = [](Cell c) { return static_cast<int>(PlanOf(c).RefPos); },
         .store = StoreReference},
        ReferencePhaseRow(signal),
        CoordinationModeRow(*signal.Plan()),
        {.label = "Master Intersection:",
         .tip = "Master Intersection keeps offset at zero",
         .type = riCheck,
         .where = AtCoordinatedSignal,
         .show = [](Cell c) { return PlanOf(c).mFirstNodeIsMaster; },
         .store = UnlessLocked(itMasterInt)},
        {.label = "Yield Point:",
         .tip = "How many yield points from coordinated phases.",
         .type = riCombo,
         .choices = YieldPointNames(),
         .where = AtCoordinatedSignal,
         .show = [](Cell c) { return static_cast<int>(PlanOf(c).YieldPoint); },
         .store = StoreYieldPoint},
        {.label = "Mandatory Stop On Yellow:",
         .tip = "Vehicles Have No Reaction Delay On Yellow",
         .type = riCheck,
         .show = [](Cell c) { return PlanOf(c).mNoReactionDelayOnYellow; },
         .store = itNoReactionDelayOnYellow},
    };
}

} // namespace

bool TNodeEditWnd::ShowsPercentiles() const {
    return (mOwnerSheet ? mOwnerSheet->PropFormType() : Main.DoGetUserFormType()) == cwPhase;
}

SheetRows TNodeEditWnd::ExchangeRows() const {
    // The wizard makes its own transactions.
    const auto opening = [this](TimingExchange way) {
        return [this, way](Cell, const Entry&) {
            AfterEdit([this, way] { Main.Services().ShowTimingExchange(way, "Node Settings"); });
        };
    };
    return {
        {.label = "Import from Tellura:",
         .tip = "Import from Tellura",
         .type = riButton,
         .show = [](Cell) { return "Import"; },
         .store = opening(TimingExchange::Import)},
        {.label = "Export to Tellura:",
         .tip = "Export to Tellura",
         .type = riButton,
         .show = [](Cell) { return "Export"; },
         .store = opening(TimingExchange::Export)},
    };
}

SheetRows TNodeEditWnd::CycleRows() const {
    return {
        rows::ControlType(*this),
        rows::CycleLength(*this),
        rows::LockTimings(*this),
        {.label = "Optimize Cycle Length:",
         .tip = "Click to optimize cycle length of selected intersection(s)",
         .type = riButton,
         .show = [](Cell) { return "Optimize"; },
         .store = OptimizeNodeCycleLength},
        {.label = "Optimize Splits:",
         .tip = "Click to optimize splits of selected intersection(s)",
         .type = riButton,
         .show = [](Cell) { return "Optimize"; },
         .store = OptimizeNodeSplits},
    };
}

static void StoreControllerId(Cell c, const Entry& entry) {
    const NodeEdit edit(*c.node, dirTrivial);
    c.node->mATMSControllerID = static_cast<uint16_t>(entry.value);
}

SheetRows TNodeEditWnd::Rows() const {
    const SheetRows number = {rows::NodeNumber(*this)};
    const SheetRows controller = {{.label = "Tellura Controller ID",
                                   .tip = "Tellura Controller ID number",
                                   .type = riNumber,
                                   .limits = {0, UINT16_MAX},
                                   .where = [](Cell c) { return AsSignal(c.node) != nullptr; },
                                   .show = [](Cell c) { return c.node->mATMSControllerID; },
                                   .store = StoreControllerId}};
    const SheetRows place =
        Joined({{rows::Zone(*this)}, rows::Coordinates(), {rows::Description()}});
    TCNode* node = Node();
    if (!node) return Joined({number, controller, place, CycleRows()});
    if (TSSignal* signal = AsSignal(node)) {
        const SheetRow natural = {.label = "Natural Cycle(s):",
                                  .tip = "Natural Cycle Length (s)",
                                  .decimals = 1,
                                  .show = [](Cell c) { return PlanOf(c).mNaturalCycle; }};
        return Joined({number,
                       controller,
                       ExchangeRows(),
                       place,
                       CycleRows(),
                       ActuatedCycleRows(ShowsPercentiles()),
                       {natural},
                       ResultRows(ResultsOf(*signal)),
                       rows::CapacityUtilization(),
                       CoordinationRows(*signal)});
    }
    if (!node->IsUnsig()) return Joined({number, place});
    const bool circle = node->GetControlType() == CIRCLE_CONTROLLER_TYPE;
    return Joined({number,
                   place,
                   {rows::ControlType(*this)},
                   ResultRows(ResultsOf(static_cast<const TCUnsig&>(*node))),
                   rows::CapacityUtilization(),
                   circle ? rows::Circle() : SheetRows()});
}

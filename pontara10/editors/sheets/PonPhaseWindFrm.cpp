#include "PonPhaseWindFrm.h"
#include "PonNetworkSUnit.h"
#include "PonNodeEditFrm.h"
#include "PonNodeSUnit.h"
#include "PonSplitPicUnit.h"
#include "SignalRows.h"
#include "TimingRules.h"

namespace {

constexpr const char* TermCodeAbbreviations[] = {"sk", "mn", "gp", "sg", "hd",
                                                 "mx", "pd", "mr", "dw", "cd"}; // by eTermCode

SheetRow GreenTime(int scenario) {
    const std::string nth = std::to_string(PercentileOf(scenario)) + "th";
    return {.label = nth + " %ile Green Time (s)",
            .tip = "Calculated amount of green time for the " + nth + " busiest cycle out of 100.",
            .where = AtPhase,
            .show = [scenario](Cell c) {
                return std::to_string((c.phase->GetActGreen(scenario) + 5) / 10) + " " +
                       TermCodeAbbreviations[c.phase->actinfo[scenario].tcTermCode];
            }};
}

bool ServesApproach(const TCTimePlan& plan, int phase, int node, int approach) {
    return std::ranges::any_of(
        plan.GetLGList(phase, {lglPerm, lglProt, lglByMove}), [&](const TCLaneGroup* group) {
            return group->mLaneGroupNodeId == node && group->mLaneGroupApproachId == approach;
        });
}

} // namespace

TPhaseWnd::TPhaseWnd(IMainWindow& main) : TPropForm(main, "TPhaseWnd", "PHASING SETTINGS") {
    setWindowTitle("Phases");
    Embed(new TNodeEditWnd(main), Place::Left);
    mPropSheet->SetDefaultColWidth(fontMetrics().horizontalAdvance("16-WBTL") + 10);
}

void TPhaseWnd::UpdateUI() {
    const bool replaced = mPropFormNetwork->mNetworkChangedFlags.HasAny(
        {NET_CHANGED_DELETED_NODE, NET_CHANGED_NEW_OR_OLD});
    if (replaced || !Node() || Node()->IsSignal()) return TPropForm::UpdateUI();
    Main.DoOpenPropertyForm(cwMap, -1, 0, false, fvUseCurrent);
}

void TPhaseWnd::UpdateData() {
    if (Node() && !Node()->Plan())
        return Main.DoOpenPropertyForm(cwTiming, -1, 0, false, fvUseCurrent);
    TPropForm::UpdateData();
}

void TPhaseWnd::Calculate() {
    mPropFormNetwork->CalcNetMOEs(mPropFormNodeId);
}

void TPhaseWnd::SetupColumns(eChildWindow) {
    const TCTimePlan& plan = *Node()->Plan();
    std::vector<TColInfo> columns;
    for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
        if (!plan.GetCPhaseObject(phase)) continue;
        if (mPropFormApproachId > 0 &&
            !ServesApproach(plan, phase, mPropFormNodeId, mPropFormApproachId))
            continue;
        int node = mPropFormNodeId;
        columns.push_back(
            {phase, 0, std::to_string(phase) + "-" + plan.PhaseStr(phase, node), phase, phase});
    }
    if (columns.empty()) columns.push_back({.mColApproachId = 1});
    SetColumns(columns);
}

SheetCell TPhaseWnd::CellOf(int col) const {
    SheetCell cell{*mPropFormNetwork, Node(), col};
    const int phase = mPropSheet->GetColParameter(col);
    if (const TSSignal* signal = AsSignal(cell.node); signal && phase > 0)
        cell.phase = signal->SPlan()->GetPhaseObject(phase);
    return cell;
}

SheetRows TPhaseWnd::Rows() const {
    return {
        rows::MinimumInitial(),
        rows::MinimumSplit(),
        rows::MaximumSplit(),
        rows::YellowTime(),
        rows::AllRedTime(),
        rows::LaggingPhase(),
        rows::AllowLeadLagOptimize(),
        rows::PhaseWeight(),
        rows::VehicleExtension(),
        rows::MinimumGap(),
        rows::TimeBeforeReduce(),
        rows::TimeToReduce(),
        rows::RecallMode(),
        {.label = "Pedestrian Phase",
         .tip = "Check on if this phase has pedestrian timing.",
         .type = riCheck,
         .where = AtPhase,
         .show = [](Cell c) { return c.phase->mIsPedestrianPhase; },
         .store = itPedPhase},
        rows::WalkTime(),
        rows::FlashDontWalk(),
        {.label = "Pedestrian Calls (#/hr)",
         .tip = "The number of pedestrian calls per hour to a push button.",
         .type = riNumber,
         .limits = {0, 500},
         .where = AtPedestrianPhase,
         .show = [](Cell c) { return c.phase->nNumPeds; },
         .store = itNumPeds},
        rows::DualEntry(),
        rows::FixedForceOff(),
        GreenTime(SIM_90_TH_PERCENTILE),
        GreenTime(SIM_70_TH_PERCENTILE),
        GreenTime(SIM_50_TH_PERCENTILE),
        GreenTime(SIM_30_TH_PERCENTILE),
        GreenTime(SIM_10_TH_PERCENTILE),
    };
}

void TPhaseWnd::Filled() {
    const PlanWarnings warnings = WarningsOfPlan(*AsSignal(Node()));
    Main.DoShowcapMin(warnings.capacity, warnings.minimum, warnings.conflict);
}

bool TPhaseWnd::AllowsEdit(int) {
    return !RefusedAsLocked(Node());
}

void TPhaseWnd::PaintPic(QPainter& canvas, const QRect& place, int phase) {
    const TCTimePlan* plan = Node() ? Node()->Plan() : nullptr;
    const PhaseIconPlace at{place.left(), place.top(), place.width()};
    if (plan && !DrawPhaseIcon(*plan, mPropFormNodeId, phase, canvas, at, PedAndHold::Draw))
        DrawPhaseIcon(*plan, 0, phase, canvas, at, PedAndHold::Draw);
}

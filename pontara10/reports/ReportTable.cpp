#include "ReportTable.h"
#include "PonGrapHelpUnit.h"

// ---- rows that are needed ----

static TRowSkipOptions UsedByPlan(const TCTimePlan& plan) {
    TRowSkipOptions used;
    if (plan.mTimePlanControlType != PRETIMED_CONTROLLER_TYPE) used += roActuated;
    for (int number = 1; number <= kMaxPhaseId; ++number) {
        const TCPhase* phase = plan.GetCPhaseObject(number);
        if (phase && phase->mIsPedestrianPhase) used += roPedPhase;
        if (phase && phase->mTimeBeforeReduce + phase->mTimeToReduce > 0) used += roVolDensity;
    }
    return used;
}

static TRowSkipOptions UsedByLaneGroup(const TCLaneGroup& group) {
    const TCNetwork& net = group.LaneGroupNet();
    const bool turns = group.mLaneGroupDirection != LN_THRU;
    const int usualSpeed =
        net.defSpeed[group.mLaneGroupDirection < LN_THRU ? SIM_LEFT_MOVEMENT : SIM_RIGHT_MOVEMENT];
    TRowSkipOptions used;
    if (group.mIsParking) used += roParking;
    if (turns && group.mLaneGroupConflictPeds > 0) used += roPed;
    if (group.mHeavyVehicles != net.DefHV) used += roTruck;
    if (group.mBusStops > 0) used += roBus;
    if (group.mLGConflictingBicycles > 0) used += roBicycle;
    if (turns && group.mTurnSpeed != usualSpeed) used += roTurnSpeed;
    if (group.growthFactor != 100) used += roGrowth;
    if (group.mLaneWidth != net.DefWidth) used += roWidth;
    return used;
}

TRowSkipOptions UsedRowOptions(const TCNode& node) {
    TRowSkipOptions used = node.Plan() ? UsedByPlan(*node.Plan()) : TRowSkipOptions();
    ForEachApproach(node, [&](const TSApproach& approach) {
        if (approach.mGrade != 0) used += roGrade;
        if (approach.mStorageLength[SIM_LEFT] > 0 || approach.mStorageLength[SIM_RIGHT] > 0)
            used += roStorage;
        if (approach.PercMidBlock > 0) used += roMidBlock;
        ForEachLaneGroup(approach, [&](const TSLaneGroup& group) {
            used += UsedByLaneGroup(group);
            if (!used.Has(roActuated) || !approach.IsPhaseable(group.mLaneGroupDirection)) return;
            for (int row = roDetect1; row <= roDetect5 && row - roDetect1 < group.mDetectsNumber;
                 ++row)
                used += static_cast<eRowSkip>(row);
        });
    });
    return used;
}

void AddLegend(TReportImage& image, TFootNotes notes) {
    constexpr const char* kTwoCycles = "     Queue shown is maximum after two cycles.";
    constexpr std::pair<eFootNote, const char*> kLegend[] = {
        {fnOverride, "*    User Entered Value"},
        {fnSuper50, "~    Volume exceeds capacity, queue is theoretically infinite."},
        {fnSuper50, kTwoCycles},
        {fnSuper95, "#    95th percentile volume exceeds capacity, queue may be longer."},
        {fnSuper95, kTwoCycles},
        {fnMetered, "m    Volume for 95th percentile queue is metered by upstream signal."},
        {fnDefactoLeft, "dl    De facto Left Lane.  Recode with 1 through lane as a left lane."},
        {fnDefactoRight, "dr    De facto Right Lane.  Recode with 1 through lane as a right lane."},
        {fnConflict, "!    Phase conflict between lane groups."}};
    if (OverrideMarkUsed()) notes += fnOverride;
    for (const auto& [note, line] : kLegend)
        if (notes.Has(note)) image.AddLine(line);
}

// ---- a column ----

MovementColumn::MovementColumn(const TCNetwork& net, const ReportColumn& column,
                               TFootNotes& footNotes)
    : node(*net.NetNode(column.mReportColumnNodeId)), approachId(column.mReportColumnAppId),
      movement(column.mReportColumnDir), approach(SApproach(node, approachId)),
      group(SLaneGroup(node, approachId, movement)), plan(static_cast<TSTimePlan*>(node.Plan())),
      notes(footNotes) {
    if (const int number = column.mReportColumnParam; plan && number >= 1 && number <= kMaxPhaseId)
        phase = plan->GetPhaseObject(number);
}

SharedSides SharedSidesOf(const TCLaneGroup& group) {
    const TCApproach& approach = group.LaneGroupApproach();
    int right = 0, left = 0;
    approach.GetShareDirections(group.mLaneGroupDirection, right, left);
    const auto shares = [&](int neighbour) {
        return neighbour > 0 && approach.GetLaneGroup(neighbour)->mIsSharedBySettings;
    };
    return {shares(left), shares(right)};
}

std::string MovementColumn::Lanes() const {
    const SharedSides shared = SharedSidesOf(*group);
    return (shared.left ? "<" : "") + IntToAnsiStr(group->mLaneGroupLanesNumber) +
           (shared.right ? ">" : "");
}

std::string MovementColumn::ConflictingPeds() const {
    return movement == LN_THRU ? "" : Positive(group->mLaneGroupConflictPeds);
}

std::string MovementColumn::ConflictingBicycles() const {
    return Positive(group->mLGConflictingBicycles);
}

std::string MovementColumn::Parking() const {
    return group->mIsParking ? IntToAnsiStr(group->mParkingNumber) : "";
}

std::string MovementColumn::TurnType() const {
    const std::string name =
        TCSignal::TurnTypeName(AsSignal(&node)->GetLaneGroupTurnType(approachId, movement));
    return name == "NA" && !HasVolume() ? "" : name;
}

std::string MovementColumn::Phases(SIM_ProtPermPhaseType use) const {
    const SIM_PhaseIdsBlock phases = group->mControlPhaseIds[use];
    const bool conflict =
        AsSignal(&node)->PhaseBlockConflicts(phases.ids, use, approachId, movement);
    if (conflict) notes += fnConflict;
    return PhaseListToStr(phases.ids, " ") + (conflict ? "!" : "");
}

std::string MovementColumn::DefactoRatio() const {
    bool left = false, right = false;
    const int hundredths = group->CheckForDefactoLane(left, right);
    if (!left && !right) return "";
    notes += left ? fnDefactoLeft : fnDefactoRight;
    return FixedToStr(hundredths, 2) + (left ? "dl" : "dr");
}

// ---- cells and lines ----

std::string Rounded(double value, int decimals) {
    const double units = value * std::pow(10.0, decimals);
    return std::abs(units) < std::numeric_limits<int32_t>::max()
               ? FixedToStr(Round(units), decimals)
               : "Err";
}

std::string ColumnEnds(int count) {
    return std::string(count, SIM_ReportRows::kColumnEnd);
}

const char* ControlTypeName(const TCNode& node) {
    constexpr std::array kNames = {"Pretimed",         "Actuated-Uncoordinated",
                                   "Semi Act-Uncoord", "Actuated-Coordinated",
                                   "Unsignalized",     "Roundabout",
                                   "Multiple",         "None"};
    const std::size_t type = node.Plan() ? node.Plan()->mTimePlanControlType : node.mUnsigNodeType;
    return type < kNames.size() ? kNames[type] : "";
}

bool RunsFree(const TCTimePlan& plan) {
    return plan.mTimePlanControlType == ACTUATED_CONTROLLER_TYPE ||
           plan.mTimePlanControlType == SEMI_CONTROLLER_TYPE;
}

std::string LeadOrLag(const TCTimePlan& plan, int phase) {
    if (plan.SwappedPositionPhaseId(phase) <= 0) return "";
    return plan.GetLagging(phase) ? "Lag" : "Lead";
}

std::string LeadLagOptimised(const TCTimePlan& plan, int phase) {
    return plan.SwappedPositionPhaseId(phase) > 0 && plan.GetCPhaseObject(phase)->bSwappable ? "Yes"
                                                                                             : "";
}

std::string RecallOf(const TCTimePlan& plan, int phase) {
    constexpr int kNamedRecalls = 6;
    const int recall = plan.GetRecall(phase);
    return recall < kNamedRecalls ? TCPhase::RecallName(recall) : "?";
}

std::string IcuLine(TCNode& node, const std::string& label, const std::string& levelLabel) {
    CalcIntersectionICU(node);
    const IntersectionICU* icu = ICUOf(node);
    const double total = icu ? icu->ICUTotal : 0;
    return label + FloatToStrErr(1, total * 100) + "%\t" + levelLabel + ICULevelOfService(total);
}

std::string AnalysisPeriodLine(const TCNetwork& net) {
    return "Analysis Period (min)\t\t\t" + ColumnEnds(1) + IntToAnsiStr(net.mAnalysisPeriodMins);
}

#include "IntersectionRows.h"
#include "CommonNameTables.h"
#include "PonGrapHelpUnit.h"
#include "PonTIAVolumes.h"

const DelayInfo& IntersectionColumn::Delays() {
    if (!delays) group->CalcLGDelays(delays.emplace());
    return *delays;
}

const DelayInfo& IntersectionColumn::Ratios() {
    if (!options.HasAny({irLOS, irVCDelay})) return Delays();
    if (!actuated) group->CalcVCRatioAct(actuated.emplace());
    return *actuated;
}

const TBlockingInfo& IntersectionColumn::Blocking() {
    if (!blocking) group->BlockingInfo(blocking.emplace());
    return *blocking;
}

const TSLaneGroup::QueueLengths& IntersectionColumn::Queues() {
    if (!queues) queues = group->CalcQueueInfo(false, false);
    return *queues;
}

double IntersectionColumn::Fuel() const {
    int distance = 0;
    node.GetTimeDistEx(approachId, distance, true);
    return CalcFuelUsed(group->stops, group->GetLGVolSpec(VOL_ADJ_GROWTH),
                        node.GetSpeedEx(approachId, true), node.GetNodeNet().mIsMetric, distance,
                        group->mLaneGroupDelay / 3600.0);
}

namespace {

using Column = IntersectionColumn;
using Text = std::string;

// Which nodes have a row, which columns a cell in it, and which unit its label ends with.
enum eRowOpt {
    roUnsig,
    roSignal,
    roVolume,
    roPhaseable,
    roPhase,
    roPrime,
    roLaneConfig,
    roLength,
    roGallon,
    roSpd,
    roNoLGOK // also in a column that is only a phase
};
using sRowOpts = EnumSet<eRowOpt>;

struct IntReportRow {
    Text label;
    TReportOptions reports;
    sRowOpts opts;
    std::function<Text(Column&)> cell;
    TRowSkipOptions groups{}; // none: always
};
using Rows = std::vector<IntReportRow>;

constexpr TReportOptions kAnyReport = TReportOptions::FromBits((1u << irSkipUnused) - 1);
constexpr TReportOptions kTiming{irTimingInputs, irActuatedInputs}, kDelays{irLOS, irVCDelay};
constexpr sRowOpts kOfPhase{roSignal, roPhase, roNoLGOK}, kOfTraffic{roSignal, roVolume},
    kOfDetectors{roSignal, roPhaseable};

// ---- cells that take more than a line ----

Text Heading(Column& c) {
    if (c.group) return c.Name();
    return c.phase ? "\xD8" + IntToAnsiStr(c.phase->mPhaseId) : "";
}

std::optional<SIM_SideEnum> BayOf(const Column& c) {
    const SIM_StorageType type = c.approach->StorageType(c.movement);
    if (type != STORAGE_LEFT && type != STORAGE_RIGHT) return {};
    return type == STORAGE_LEFT ? SIM_LEFT : SIM_RIGHT;
}

Text TurnFactor(SIM_Overridable thousandths) {
    return OverridableValue(thousandths) > 999 ? "" : OverridableFixedToStr(thousandths, 3);
}

Text PedBikeFactor(Column& c) {
    const double factor = c.group->FRPB * c.group->FLPB;
    return factor < 1 ? Rounded(factor, 2) : "";
}

Text SharedLaneTraffic(Column& c) {
    const bool shares =
        c.group->mLaneGroupLanesNumber > 0 && c.approach->LaneGroupIsSharedWithMain(c.movement);
    return shares ? Percent(OverridableValue(c.group->FPercShared)) : "";
}

template <std::size_t count>
Text NameOf(const std::array<const char*, count>& names, std::size_t number) {
    return number < count ? names[number] : "";
}

Text Channels(const DetectorRecord& detector) {
    Text list;
    for (const uint8_t channel : detector.channels)
        if (channel != 0) list += (list.empty() ? "" : ",") + IntToAnsiStr(channel);
    return list;
}

int TotalSplit(const Column& c) {
    return c.group ? c.plan->GetMaxSplit(c.group->ProtPhases(), c.group->PermPhases())
                   : c.phase->maxSplit;
}

Text SplitShare(Column& c) {
    const int cycle = c.plan->mTimePlanCycle;
    if (cycle <= 0) return "";
    return c.group ? Tenths(MulDiv(TotalSplit(c), 1000, cycle)) + "%"
                   : Percent(MulDiv(TotalSplit(c), 100, cycle));
}

bool HasLanes(const Column& c) {
    return c.group && c.group->mLaneGroupLanesNumber > 0;
}

Text VolumeToCapacity(Column& c) {
    if (c.Ratios().x < 0) return "no cap";
    const Text defacto = c.DefactoRatio();
    return defacto.empty() ? Rounded(c.Ratios().x, 2) : defacto;
}

Text Delay(Column& c, double DelayInfo::*part, const char* withoutCapacity) {
    return c.Ratios().x < 0 ? withoutCapacity : Rounded(c.Delays().*part, 1);
}

Text ApproachDelay(Column& c) {
    const Text delay = FloatToStrErr(1, c.approach->AppDelay());
    return delay == "0.0" ? "" : delay;
}

Text Emission(const Column& c, double imperial, double metric) {
    if (c.Fuel() < 0) return "";
    return Rounded(c.Fuel() * (c.node.GetNodeNet().mIsMetric ? metric : imperial), 0);
}

Text Queue(Column& c, int percentile, const char* beyondCapacity, eFootNote note) {
    if (c.Ratios().x < 0) return "Err";
    const int length = c.Queues().maxQueues[percentile];
    if (length < 0) c.notes += note;
    return (length < 0 ? beyondCapacity : "") + c.Distance(std::abs(length));
}

Text Queue95(Column& c) {
    if (c.Queues().metered) c.notes += fnMetered;
    return (c.Queues().metered ? "m" : "") + Queue(c, 1, "#", fnSuper95);
}

Text TurnBayLength(Column& c) {
    if (c.movement == LN_THRU) return "";
    const int length = c.approach->mStorageLength[c.IsRightTurn() ? SIM_RIGHT : SIM_LEFT];
    return length > 0 ? c.Distance(length) : "";
}

Text ProtectedPhases(Column& c) {
    if (c.IsPhaseable()) return c.Phases(SIM_PROTECTED);
    return c.phase ? Whole(c.phase->mPhaseId) : "";
}

// ---- the rows, in the order in which they are printed ----
// clang-format off
#define CELL(text) [=]([[maybe_unused]] Column& c) -> Text { return text; }

Rows LaneRows() {
    return {
        {"Lane Group", kAnyReport, roNoLGOK, Heading},
        {"Lane Configurations", {irLaneInputs, irLOS, irTimingInputs}, roLaneConfig, &Column::Lanes},
        {"Traffic Volume (vph)", {irVolumeInputs, irLOS, irTimingInputs}, {}, CELL(Whole(c.group->mLaneGroupVolume))},
        {"Future Volume (vph)", {irVolumeInputs, irLOS, irTimingInputs}, {}, CELL(Whole(GetTIAFutureVolume(c.group)))},
        {"Ideal Flow (vphpl)", irLaneInputs, {}, CELL(Whole(c.group->mIdealFlow))},
        {"Lane Width ", irLaneInputs, roLength, CELL(c.Distance(c.group->mLaneWidth)), roWidth},
        {"Grade (%)", irLaneInputs, roPrime, CELL(Percent(c.approach->mGrade)), roGrade},
        {"Storage Length ", irLaneInputs, roLength, CELL(BayOf(c) ? c.Distance(c.approach->mStorageLength[*BayOf(c)]) : ""), roStorage},
        {"Storage Lanes", irLaneInputs, {}, CELL(BayOf(c) ? Whole(OverridableValue(c.approach->mFStorageLanes[*BayOf(c)])) : ""), roStorage},
        {"Taper Length ", irLaneInputs, roLength, CELL(BayOf(c) == SIM_LEFT ? c.Distance(c.approach->mTaper[SIM_LEFT]) : ""), roStorage},
        {"Lane Util. Factor", irLaneOutputs, {}, CELL(OverridableFixedToStr(c.group->mLaneUtilFactorOv, 2))},
        {"Ped Bike Factor", irLaneOutputs, {}, PedBikeFactor, {roPed, roBicycle}},
        {"Frt", irLaneOutputs, {}, CELL(TurnFactor(c.group->mFfRT1000))},
        {"Flt Protected", irLaneOutputs, {}, CELL(TurnFactor(c.group->mFfLT1000[SIM_PROTECTED]))},
        {"Satd. Flow (prot)", {irLaneOutputs, irLOS}, {}, CELL(OverridableFixedToStr(c.group->mSatFlowRateProt, 0))},
        {"Flt Permitted", {irLaneOutputs, irLOS}, {}, CELL(TurnFactor(c.group->mFfLT1000[SIM_PERMITTED]))},
        {"Satd. Flow (perm)", {irLaneOutputs, irLOS}, {}, CELL(OverridableFixedToStr(c.group->mSatFlowRatePerm, 0))},
        {"Right Turn on Red", irLaneInputs, roSignal, CELL(c.movement != LN_THRU && c.group->PossibleTurnOnRed() ? YesNo(!c.group->mNoRTOR) : "")},
        {"Satd. Flow (RTOR)", {irLaneOutputs, irLOS}, roSignal, CELL(c.group->GetSatFlowRateRTOR() > 0 ? OverridableFixedToStr(c.group->mSatFlowRateRTOR, 0) : "")},
        {"Link Speed ", irLaneInputs, {roPrime, roSpd}, CELL(Whole(c.approach->mApproachSpeed))},
        {"Link Distance ", irLaneInputs, {roPrime, roLength}, CELL(c.Distance(c.approach->InputApproachLinkDistance()))},
        {"Travel Time (s)", irLaneInputs, roPrime, CELL(Tenths(OverridableValue(c.approach->FTravelTime)))},
    };
}

Rows VolumeRows() {
    return {
        {"Confl. Peds. (#/hr)", irVolumeInputs, {}, &Column::ConflictingPeds, roPed},
        {"Confl. Bikes (#/hr)", irVolumeInputs, {}, &Column::ConflictingBicycles, roBicycle},
        {"Peak Hour Factor", irVolumeInputs, {}, CELL(FixedToStr(c.group->GetPeakHourFactor(), 2))},
        {"Growth Factor", irVolumeInputs, {}, CELL(Percent(c.group->growthFactor)), roGrowth},
        {"Heavy Vehicles (%)", irVolumeInputs, {}, CELL(Percent(c.group->mHeavyVehicles)), roTruck},
        {"Bus Blockages (#/hr)", irVolumeInputs, {}, CELL(Whole(c.group->mBusStops)), roBus},
        {"Parking  (#/hr)", irVolumeInputs, {}, &Column::Parking, roParking},
        {"Mid-Block Traffic (%)", irVolumeInputs, roPrime, CELL(Percent(c.approach->PercMidBlock)), roMidBlock},
        {"Adj. Flow (vph)", irVolumeOutputs, {}, CELL(Whole(GetTIAAdjustedFlow(*c.group)))},
        {"Shared Lane Traffic (%)", irVolumeInputs, {}, SharedLaneTraffic},
        {"Lane Group Flow (vph)", {irVolumeOutputs, irLOS, irStops, irQueues}, {}, CELL(Whole(c.group->mLGTotalVolume))},
    };
}

Rows SimulationRows() {
    return {
        {"Enter Blocked Intersection", irSimulation, {}, CELL(NameOf(kStorageNames, c.group->mEnterBlockedIntersection))},
        {"Lane Alignment", irSimulation, {}, CELL(NameOf(kSideNames, c.group->mLaneGroupAlignment))},
        {"Median Width", irSimulation, {roPrime, roLength}, CELL(c.Distance(OverridableValue(c.approach->FMedianWidth)))},
        {"Link Offset", irSimulation, {roPrime, roLength}, CELL(c.Distance(c.approach->mInputLinkOffset))},
        {"Crosswalk Width", irSimulation, {roPrime, roLength}, CELL(c.Distance(c.approach->CWWidth))},
        {"Two way Left Turn Lane", irSimulation, roPrime, CELL(c.approach->TWLTL > 0 ? "Yes" : "")},
        {"Headway Factor", irSimulation, {}, CELL(OverridableFixedToStr(c.group->mFheadwayFact, 2))},
        {"Turning Speed ", irSimulation, roSpd, CELL(c.movement == LN_THRU ? "" : Whole(c.group->mTurnSpeed)), roTurnSpeed},
    };
}

Rows DetectorRows() {
    Rows rows = {
        {"Number of Detectors ", irDetectors, kOfDetectors, CELL(Whole(c.group->mDetectsNumber)), roActuated},
        {"Detector Template ", irDetectors, kOfDetectors, CELL(c.group->DetectTemplate.str()), roActuated},
        {"Leading Detector ", irDetectors, kOfDetectors + roLength, CELL(c.Distance(c.group->mLeadingDetectorPositionPlusSize)), roActuated},
        {"Trailing Detector ", irDetectors, kOfDetectors + roLength, CELL(c.Distance(c.group->mTrailingDetectorPosition)), roActuated},
    };
    for (int i = 0; i <= roDetect5 - roDetect1; ++i) {
        const auto add = [&](const char* what, sRowOpts unit, std::function<Text(Column&)> cell) {
            rows.push_back({"Detector " + IntToAnsiStr(i + 1) + " " + what, irDetectors, kOfDetectors + unit,
                            CELL(i == 0 || i < c.group->mDetectsNumber ? cell(c) : ""), static_cast<eRowSkip>(roDetect1 + i)});
        };
        const auto detector = [i](const Column& c) { return c.group->mLaneGroupDetects[i]; };
        add("Position", roLength, CELL(c.Distance(detector(c).mDetectorPosition)));
        add("Size", roLength, CELL(c.Distance(detector(c).mDetectorSize)));
        add("Type", {}, CELL(kDetectorOperationNames[detector(c).mDetectorType & 3]));
        add("Channel", {}, CELL(Channels(detector(c))));
        add("Extend (s)", {}, CELL(Tenths(detector(c).mDetectorExtendTicks)));
        if (i > 0) continue;
        add("Queue (s)", {}, CELL(Tenths(detector(c).queue)));
        add("Delay (s)", {}, CELL(Tenths(detector(c).Delay)));
    }
    return rows;
}

Rows TimingRows() {
    constexpr TReportOptions kPhasing{irLOS, irTimingInputs, irActuatedInputs, irActuatedGreens};
    return {
        {"Turn Type", {irLOS, irTimingInputs}, kOfDetectors, &Column::TurnType},
        {"Protected Phases", kPhasing, {roSignal, roNoLGOK}, ProtectedPhases},
        {"Permitted Phases", kPhasing, kOfDetectors, CELL(c.Phases(SIM_PERMITTED))},
        {"Detector Phase", irTimingInputs, kOfDetectors, CELL(PhaseListToStr(SIM_PhaseIdsBlock(c.group->mExtendPhaseIdsBlock).ids, " ")), roActuated},
        {"Switch Phase", irTimingInputs, kOfDetectors, CELL(Positive(c.group->mLGSwitchPhase)), roActuated},
        {"Minimum Initial (s)", kTiming, kOfPhase, CELL(Tenths(c.phase->mPhaseMinGreen)), roActuated},
        {"Minimum Split (s)", kTiming, kOfPhase, CELL(Tenths(c.phase->minSplit))},
        {"Total Split (s)", kTiming + irLOS, kOfPhase, CELL(Tenths(TotalSplit(c)))},
        {"Total Split (%)", kTiming, kOfPhase, SplitShare},
        {"Maximum Green (s)", irActuatedInputs, kOfPhase, CELL(Tenths(c.phase->GetGreen()))},
        {"Yellow Time (s)", kTiming, kOfPhase, CELL(Tenths(c.phase->mPhaseYellowTime))},
        {"All-Red Time (s)", kTiming, kOfPhase, CELL(Tenths(c.phase->mPhaseAllRedtime))},
        {"Lost Time Adjust (s)", irTimingInputs, kOfPhase, CELL(HasLanes(c) ? Tenths(c.group->mLostTimeAdjust) : "")},
        {"Total Lost Time (s)", {irLOS, irTimingInputs}, kOfPhase, CELL(HasLanes(c) ? Tenths(c.group->GetLostTime10()) : "")},
        {"Lead/Lag", kTiming, kOfPhase, CELL(LeadOrLag(*c.plan, c.phase->mPhaseId))},
        {"Lead-Lag Optimize?", kTiming, kOfPhase, CELL(LeadLagOptimised(*c.plan, c.phase->mPhaseId))},
        {"Vehicle Extension (s)", irActuatedInputs, kOfPhase, CELL(Tenths(c.phase->mVehicleExtension10)), roActuated},
        {"Minimum Gap (s)", irActuatedInputs, kOfPhase, CELL(Tenths(c.phase->mMinimumGap10)), roVolDensity},
        {"Time Before Reduce (s)", irActuatedInputs, kOfPhase, CELL(Tenths(c.phase->mTimeBeforeReduce)), roVolDensity},
        {"Time To Reduce (s)", irActuatedInputs, kOfPhase, CELL(Tenths(c.phase->mTimeToReduce)), roVolDensity},
        {"Recall Mode", kTiming, kOfPhase, CELL(RecallOf(*c.plan, c.phase->mPhaseId)), roActuated},
        {"Walk Time (s)", irActuatedInputs, kOfPhase, CELL(c.phase->mIsPedestrianPhase ? Tenths(c.phase->mWalkTime) : ""), roPedPhase},
        {"Flash Don't Walk (s)", irActuatedInputs, kOfPhase, CELL(c.phase->mIsPedestrianPhase ? Tenths(c.phase->mFlashDontWalkTime) : ""), roPedPhase},
        {"Pedestrian Calls (#/hr)", irActuatedInputs, kOfPhase, CELL(c.phase->mIsPedestrianPhase ? Whole(c.phase->nNumPeds) : ""), roPedPhase},
    };
}

Rows DelayRows() {
    Rows rows = {
        {"Act Effct Green (s)", kDelays, kOfTraffic, CELL(Tenths(Round(c.Ratios().gr10)))},
        {"Actuated g/C Ratio", kDelays, kOfTraffic, CELL(c.Ratios().cyc10 > 0 ? FixedToStr(Round(c.Ratios().gr10 * 100 / c.Ratios().cyc10), 2) : "")},
        {"v/c Ratio", kDelays + irQueues, kOfTraffic, VolumeToCapacity},
        {"Control Delay", kDelays + irQueues, kOfTraffic, CELL(Delay(c, &DelayInfo::delayControl, ""))},
        {"Queue Delay", kDelays + irQueues, kOfTraffic, CELL(Delay(c, &DelayInfo::delayBlock, ""))},
        {"Total Delay", kDelays + irQueues, kOfTraffic, CELL(Delay(c, &DelayInfo::mTotalDelay, "Error"))},
        {"LOS", kDelays, kOfTraffic, CELL(Text(1, c.Ratios().x < 0 ? 'F' : DelayToLOS(c.Delays().mTotalDelay)))},
        {"Approach Delay", kDelays, {roSignal, roPrime}, ApproachDelay},
        {"Approach LOS", kDelays, {roSignal, roPrime}, CELL(ApproachDelay(c).empty() ? "" : Text(1, DelayToLOS(c.approach->AppDelay())))},
    };
    for (int s = kScenarios; s >= 1; --s) {
        const Text percentile = IntToAnsiStr(PercentileOf(s)) + "th %ile ";
        rows.push_back({percentile + "Green (s)", irActuatedGreens, kOfPhase, CELL(Tenths(c.phase->GetActGreen(s))), roActuated});
        rows.push_back({percentile + "Term Code", irActuatedGreens, kOfPhase, CELL(NameOf(kShortTerminationNames, c.phase->actinfo[s].tcTermCode)), roActuated});
    }
    return rows;
}

Rows StopAndQueueRows() {
    const auto net = [](const Column& c) -> const TCNetwork& { return c.node.GetNodeNet(); };
    return {
        {"Stops (vph)", irStops, kOfTraffic, CELL(c.group->stops < 0 ? "Error" : Whole(c.group->stops))},
        {"Fuel Used", irStops, kOfTraffic + roGallon, CELL(c.Fuel() < 0 ? "Error" : Rounded(c.Fuel(), 0))},
        {"CO Emissions (g/hr)", irStops, kOfTraffic, CELL(Emission(c, net(c).mEmissionsImperialCO, net(c).mEmissionsMetricCO))},
        {"NOx Emissions (g/hr)", irStops, kOfTraffic, CELL(Emission(c, net(c).mEmissionsImperialNOX, net(c).mEmissionsMetricNOX))},
        {"VOC Emissions (g/hr)", irStops, kOfTraffic, CELL(Emission(c, net(c).mEmissionsImperialVOC, net(c).mEmissionsMetricVOC))},
        {"Dilemma Vehicles (#)", irStops, kOfTraffic, CELL(Whole(c.group->vehsCutoff))},
        {"Queue Length 50th ", irQueues, kOfTraffic + roLength, CELL(Queue(c, 0, "~", fnSuper50))},
        {"Queue Length 95th ", irQueues, kOfTraffic + roLength, Queue95},
        {"Internal Link Dist ", irQueues, {roSignal, roPrime, roLength}, CELL(c.Distance(c.approach->ApproachLengthAdj80()))},
        {"Turn Bay Length ", irQueues, kOfTraffic + roLength, TurnBayLength},
        {"Base Capacity (vph)", irQueues, kOfTraffic, CELL(Whole(c.Blocking().cap))},
        {"Starvation Cap Reductn", irQueues, kOfTraffic, CELL(Whole(c.Blocking().reducedCapStarve))},
        {"Spillback Cap Reductn", irQueues, kOfTraffic, CELL(Whole(c.Blocking().reducedCapSpill))},
        {"Storage Cap Reductn", irQueues, kOfTraffic, CELL(Whole(c.Blocking().reducedCapStore))},
        {"Reduced v/c Ratio", irQueues, kOfTraffic, CELL(c.Ratios().x < 0 ? "Err" : FloatToStrErr(2, c.Blocking().reducedVC))},
        {"Sign Control", {irLOS, irTimingInputs, irVCDelay}, {roUnsig, roPrime}, CELL(NameOf(kSignControlNames, c.approach->mApproachUnsigType))},
    };
}

#undef CELL
// clang-format on

const Rows& IntReportRows() {
    static const Rows all = [] {
        Rows rows;
        for (const auto part : {LaneRows, VolumeRows, SimulationRows, DetectorRows, TimingRows,
                                DelayRows, StopAndQueueRows})
            std::ranges::move(part(), std::back_inserter(rows));
        return rows;
    }();
    return all;
}

bool HasCell(sRowOpts opts, const Column& c) {
    return (c.group || opts.Has(roNoLGOK)) && (c.phase || !opts.Has(roPhase)) &&
           (c.HasVolume() || !opts.Has(roVolume)) && (!opts.Has(roPhaseable) || c.IsPhaseable()) &&
           (!opts.Has(roPrime) || c.IsPrime());
}

const char* UnitOf(sRowOpts opts, bool metric) {
    if (opts.Has(roLength)) return metric ? "(m)" : "(ft)";
    if (opts.Has(roSpd)) return metric ? "(k/h)" : "(mph)";
    if (opts.Has(roGallon)) return metric ? "(l)" : "(gal)";
    return "";
}

} // namespace

std::vector<TableRow<Column>> IntersectionRows(TReportOptions options, const TCNode& node,
                                               TRowSkipOptions groupsInUse) {
    std::vector<TableRow<Column>> rows;
    for (const IntReportRow& row : IntReportRows()) {
        if (!row.reports.HasAny(options) || row.opts.Has(node.IsSignal() ? roUnsig : roSignal))
            continue;
        if (!row.groups.Empty() && !row.groups.HasAny(groupsInUse)) continue;
        rows.push_back(
            {.label = row.label + UnitOf(row.opts, node.GetNodeNet().mIsMetric),
             .cell = row.cell,
             .filledWhen = [opts = row.opts](const Column& c) { return HasCell(opts, c); },
             .lanePictures = row.opts.Has(roLaneConfig)});
    }
    return rows;
}

#include "SignalMovementRows.h"
#include "CommonRows.h"
#include "controllerHCM6th.h"
#include "GeneralNumber.h"
#include "HcmSignalFields.h"
#include "NumberTexts.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"
#include "SignalMovement.h"
#include "SignalRows.h"
#include "TableRows.h"
#include "UsUnits.h"
#include "WorkZone.h"

namespace {

// F12 brings back the network's default, as in the other screen of the 6th edition.
template <typename Value>
std::function<void(Cell)> ToDefault(hcm6th::Refusal (*set)(TCLaneGroup&, std::optional<Value>)) {
    return [set](Cell c) { set(*c.group, std::nullopt); };
}

SheetRow Reverting(std::function<void(Cell)> revert, SheetRow row) {
    row.revert = std::move(revert);
    return row;
}

} // namespace

namespace rows {

SheetRow HcmPeakHourFactor() {
    return {
        .label = "Peak Hour Factor",
        .tip =
            "Peak Hour Factor (0.25 to 1.0)  PHF is fixed at 1 when Analysis Period >= 30 minutes.",
        .type = riDecimal,
        .decimals = 2,
        .limits = {25, 100},
        .where = AtMovement,
        .show = [](Cell c) { return Scaled(*hcm6th::GetPeakHourFactor(*c.group), 2); },
        .store = itPhf,
        .revert = ToDefault(hcm6th::SetPeakHourFactor)};
}

SheetRow HcmAdjustedFlow() {
    return {.label = "Adjusted Flow (vph)",
            .tip = "Adjusted Traffic Flow, vehicles per hour",
            .where = AtMovement,
            .show = [](Cell c) { return GetTIAAdjustedFlow(*c.group); }};
}

SheetRow HcmHeavyVehicles() {
    return {.label = "Heavy Vehicles (%)",
            .tip = "Percentage truck, busses, etc (0% to 100%)",
            .type = riNumber,
            .limits = {0, 100},
            .where = AtMovement,
            .show = [](Cell c) { return c.group->mHeavyVehicles; },
            .store = itHeavyVehicles,
            .revert = ToDefault(hcm6th::SetPercHeavyVeh)};
}

} // namespace rows

namespace {

// F12 takes all phases from the list.
SheetRow EmptiedByRevert(const SheetRow& row) {
    return Reverting([store = row.store](Cell c) { store(c, {}); }, row);
}

SheetRow Only(std::function<bool(Cell)> where, SheetRow row) {
    row.where = std::move(where);
    return row;
}

bool AtRightTurn(Cell c) {
    return c.movement >= LN_RIGHT_TURN;
}

bool AtWorkZone(Cell c) {
    return c.approach->mHCM6thWorkZonePresentOnIntersectionApproach;
}

// The rows of a movement are blank where it took no part in the analysis. After a refusal there is
// none, and its inputs are there to be mended.
template <class E> struct MovementRows {
    static bool TookPart(Cell c) { return c.group && SignalMovement::Of<E>(*c.group); }
    static SignalMovement Of(Cell c) { return *SignalMovement::Of<E>(*c.group); }

    static bool MayBeMended(Cell c) {
        return c.group && !SignalResults<E>::Exist(*AsSignal(c.node));
    }

    static SheetRows WhereAnalysed(SheetRows rows, bool (*tookPart)(Cell) = TookPart) {
        for (SheetRow& row : rows)
            row.where = [=, where = row.where, isInput = row.type != riOutput](Cell c) {
                return (tookPart(c) || (isInput && MayBeMended(c))) && (!where || where(c));
            };
        return rows;
    }

    // What holds for a whole approach stands at its main movement, also where nobody drives that
    // way.
    static auto Through(Cell c) { return SignalMovement::ThroughOf<E>(*c.approach); }
    static SheetRows OfApproach(SheetRows rows) {
        return WhereAnalysed(std::move(rows), [](Cell c) { return c.group && Through(c); });
    }

    // ---- phases ----

    static CellValue WalkAndClearance(Cell c) {
        const int entered = c.phase->mWalkTime + c.phase->mFlashDontWalkTime,
                  analysed = Of(c).PedestrianGreen();
        return RedIf(analysed != entered, analysed);
    }

    static void AskAboutWalkAgain(Cell c) {
        if (!(c.node->*E::fields.approved.reducedPedGreen)) return;
        const NodeEdit edit(*c.node, dirTrivial);
        c.node->*E::fields.approved.reducedPedGreen = false;
    }

    static SheetRows Phases() {
        return {
            rows::LaggingPhase(),
            rows::TurnType(),
            EmptiedByRevert(rows::ProtectedPhases()),
            EmptiedByRevert(rows::PermittedPhases()),
            Labelled("Passage Time (s)", Tipped("Passage time (s) equals Vehicle Extension or "
                                                "Maximum Gap (Time Detector extends green.)",
                                                Reverting(ToDefault(hcm6th::SetPassageTime),
                                                          rows::VehicleExtension()))),
            Labelled("Minimum Green (s)",
                     Tipped("Minimum Green Time also called Minimum Initial Green Time,  ",
                            Reverting(ToDefault(hcm6th::SetMinimumGreen), rows::MinimumInitial()))),
            rows::MaximumSplit(),
            Reverting(ToDefault(hcm6th::SetYellowTime), rows::YellowTime()),
            Reverting(ToDefault(hcm6th::SetAllRedTime), rows::AllRedTime()),
            {.label = "Maximum Green (s)",
             .tip = "Maximum Green (s) equals (\"Maximum Split\" - \"Yellow Time\" - \"All-Red "
                    "Time\")",
             .decimals = 1,
             .where = AtPhase,
             .show = [](Cell c) { return c.phase->maxSplit - c.phase->PhaseYelPlusRedTime(); }},
            Reverting(ToDefault(hcm6th::SetWalkTime), rows::WalkTime()),
            Reverting(ToDefault(hcm6th::SetFlashDontWalk), rows::FlashDontWalk()),
            {.label = "Walk+ ped. clear (s)",
             .tip = "Sum of \"Walk Time\" plus \"Flash Don't Walk\".",
             .type = riOverride,
             .decimals = 1,
             .limits = {0, 1800},
             .where = [](Cell c) { return AtPedestrianPhase(c) && TookPart(c); },
             .show = WalkAndClearance,
             .revert = AskAboutWalkAgain},
            rows::RecallMode(),
            rows::DualEntry()};
    }

    // ---- traffic ----

    static int AdjustedFlow(Cell c) {
        const SignalMovement movement = Of(c);
        return std::min(movement.FlowRate() +
                            Scaled(movement.values.IntUnsigVolumeN[1][movement.number], 0),
                        9999);
    }

    static SheetRows Flows() {
        return {{.label = "Adjusted Flow Rate (veh/h)",
                 .tip = "Movement vehicle volume minus RTOR volume, vehicles per hour",
                 .show = AdjustedFlow},
                {.label = "Adjusted No of Lanes",
                 .tip = "Number of lanes used to perform computation.",
                 .show = [](Cell c) { return Of(c).Lanes(); }},
                {.label = "Right Turn on Red Volume (vph)",
                 .tip = "Right Turn on Red Volume (vph)",
                 .type = riDecimal,
                 .limits = {0, 10000},
                 .where =
                     [](Cell c) {
                         return THCM6thController::IsLaneGroupRightMost(*c.approach, c.group);
                     },
                 .show = [](Cell c) { return OverridableValue(c.group->*E::fields.rtorVolume); },
                 .store = RowStore::TakingReverts([](Cell c, const Entry& entry) {
                     c.group->SetData(std::min<int>(entry.value, GetTIAFutureVolume(c.group)),
                                      E::fields.rtorVolumeItem);
                 })},
                {.label = "Ideal Satd. Flow (vphpl)",
                 .tip = "Ideal Saturated Flow,  unadjusted (1000 to 2500 vphpl)",
                 .type = riOverDec,
                 .limits = {1000, 2500},
                 .where = [](Cell c) { return !c.net.mUseBaseSatFlowRate; },
                 .show = [](Cell c) { return c.group->mIdealFlow; },
                 .store = itIdealFlow},
                Only(AtLanes, Labelled("Percent Heavy Vehicles (%)", rows::HcmHeavyVehicles())),
                {.label = "Lane Utilization Adj.Factor",
                 .tip = "Lane Utilization Factor for multi-lane approaches (0.20 to 1.00)",
                 .type = riOverDec,
                 .decimals = 2,
                 .limits = {20, 100},
                 .where = [](Cell c) { return c.group->mLaneGroupLanesNumber > 1; },
                 .show = [](Cell c) { return c.group->mLaneUtilFactorOv; },
                 .store = itLaneUtil},
                rows::HcmPeakHourFactor(),
                rows::GrowthFactor()};
    }

    static CellValue PlatoonRatio(Cell c) {
        const int ratio = Of(c).PlatoonRatio();
        return c.group->*E::fields.didUserChangeValue ? CellValue(ratio, csOverride)
                                                      : CellValue(General(ratio / 100.0));
    }

    static void StorePlatoonRatio(Cell c, const Entry& entry) {
        const bool entered = entry.value != kBackToComputed;
        if (!entered && !(c.group->*E::fields.didUserChangeValue)) return;
        const NodeEdit edit(*c.node, dirTiming);
        c.group->*E::fields.didUserChangeValue = entered;
        c.group->SetData(entry.value, E::fields.platoonRatioItem);
    }

    static SheetRows Arrivals() {
        return {
            Only(AtLanes, Reverting(ToDefault(hcm6th::SetLostTimeAdjust), rows::LostTimeAdjust())),
            {.label = "Startup Lost Time (s)",
             .tip = "Startup Lost Time (s)",
             .type = riDecimal,
             .decimals = 1,
             .limits = {0, 100},
             .where = AtLanes,
             .show =
                 [](Cell c) { return c.group->mStartUpLostTimeDiff + hcm6th::kUsualStartUpLoss; },
             .store = itStartUpLostTime,
             .revert =
                 [](Cell c) { c.group->SetData(hcm6th::kUsualStartUpLoss, itStartUpLostTime); }},
            {.label = "Extension of Effect.Green Time (s)",
             .tip = "Extension of Effective Green Time (s)",
             .decimals = 1,
             .where = AtLanes,
             .show = [](Cell c) { return c.group->GetExtEffGreenTimes(); }},
            {.label = "HCM Platoon Ratio",
             .tip = "HCM Platoon Ratio, 0 (poor progression) to 2 (exceptional progression)",
             .type = riOverride,
             .decimals = 2,
             .limits = {0, 300},
             .where = TookPart,
             .show = PlatoonRatio,
             .store = RowStore::TakingReverts(StorePlatoonRatio)},
            {.label = "HCM Upstream Filtering Factor",
             .tip = "HCM Upstream Filtering Factor",
             .decimals = 2,
             .show =
                 [](Cell c) {
                     return Scaled(SignalValues::UpstreamFilteringFactor(*c.node, c.approachId), 2);
                 }},
            {.label = "Pedestrian volume (p/h)",
             .tip = "Conflicting peds for right turn, peds per hour",
             .type = riNumber,
             .limits = {0, 3000},
             .where = AtRightTurn,
             .show = [](Cell c) { return c.group->mLaneGroupConflictPeds; },
             .store = itPeds,
             .revert = ToDefault(hcm6th::SetPedestrianVolume)},
            {.label = "Bicycle volume (bicycles/h)",
             .tip = "Conflicting Bicycles for right turn, bicycles per hour",
             .type = riNumber,
             .limits = {0, 1700},
             .where = AtRightTurn,
             .show = [](Cell c) { return c.group->mLGConflictingBicycles; },
             .store = itBikes,
             .revert = ToDefault(hcm6th::SetBicycleVolume)},
            {.label = "Opposing right-turn lane influence",
             .tip = "Opposing right-turn lane influence",
             .type = riCombo,
             .choices = {"Yes", "No"},
             .where = [](Cell c) { return c.movement < LN_THRU; },
             .show = [](Cell c) { return c.group->*E::fields.rightTurnInfluence ? 0 : 1; },
             .store = E::fields.rightTurnInfluenceItem},
            {.label = "Initial Queue (veh)",
             .tip = "Initial number of vehicles in the queue",
             .type = riNumber,
             .limits = {0, 1000},
             .where = AtLanes,
             .show = [](Cell c) { return c.group->mInitialQueue; },
             .store = [](Cell c,
                         const Entry& entry) { hcm6th::SetInitialQueue(*c.group, entry.value); },
             .revert = ToDefault(hcm6th::SetInitialQueue)}};
    }

    // ---- the street ----

    static CellValue BayLength(Cell c) {
        const double feet = Of(c).values.IntBayLengthN[1][Of(c).number];
        if (feet < 1) return Blank();
        return c.net.FormatDist(
            Scaled(c.net.mIsMetric ? feet / us_units::kFeetPerDecimetre : feet, 0));
    }

    static CellValue DetectorLength(Cell c) {
        constexpr int kCalls = 1, kExtends = 2;
        const DetectorRecord& first = c.group->mLaneGroupDetects[0];
        if (first.mDetectorSize == 0) return "No det.";
        if ((first.mDetectorType & (kCalls | kExtends)) == kExtends) return "Pulse";
        return c.net.FormatDist(c.group->mLeadingDetectorPositionPlusSize);
    }

    static SheetRows Street() {
        return {
            Reverting(ToDefault(hcm6th::SetLaneWidth), rows::LaneWidth()),
            {.label = "Receiving Lanes",
             .tip = "Receiving Lanes Number",
             .show = [](Cell c) { return c.group->mReceivingLanes; }},
            {.label = "Turn Bay or Segment Length (ft)",
             .tip = "Storage length for turning bay or segment length for through lane, in feet",
             .metric =
                 {"Turn Bay or Segment Length (m)",
                  "Storage length for turning bay or segment length for through lane, in meters"},
             .show = BayLength},
            {.label = "Parking present?",
             .tip = "Is there an adjacent parking lane?",
             .type = riCheck,
             .show = [](Cell c) { return c.group->mIsParking; },
             .store = itIsParking},
            {.label = "Parking Maneuvers (#/hr)",
             .tip = "Number of on street parking maneuvers per hour",
             .type = riNumber,
             .limits = {0, 100},
             .show = [](Cell c) { return c.group->mIsParking ? c.group->mParkingNumber : 0; },
             .store = itNumParking,
             .revert = ToDefault(hcm6th::SetParkingManeuvers)},
            {.label = "Bus Stopping Rate, (#/hr)",
             .tip = "Bus Blockages - Number of busses stopping per hour (0 to 100)",
             .type = riNumber,
             .limits = {0, 100},
             .show = [](Cell c) { return c.group->mBusStops; },
             .store = itBusStops,
             .revert = ToDefault(hcm6th::SetBusStoppingRate)},
            {.label = "Stop Line Detector Length (ft)",
             .tip = "Size of leading detector or 'Pulse' for Extended detector type, in feet",
             .metric =
                 {"Stop Line Detector Length (m)",
                  "Size of leading detector or 'Pulse' for Extended detector type, in meters"},
             .where = AtLanes,
             .show = DetectorLength}};
    }

    // ---- results ----

    static int ApproachDelay(Cell c) {
        return std::min(Scaled(Through(c)->ApproachDelay(), 1), E::is6th ? 9999 : 99999);
    }

    static SheetRows Capacity() {
        return {{.label = E::shortName + std::string(" Capacity (veh/h)"),
                 .tip = E::shortName + std::string(" capacity, vehicles per hour"),
                 .show = [](Cell c) { return Of(c).Capacity(); }},
                {.label = "HCM Volume/Capacity",
                 .tip = "HCM volume to capacity ratio",
                 .decimals = 3,
                 .show = [](Cell c) { return Of(c).VolumeToCapacity(); }}};
    }

    static int Delay(Cell c) {
        const auto turn = IslandTurn::Of<E>(*c.group);
        return Scaled(turn ? turn->delay.value_or(0) : Of(c).Delay(), 1);
    }
    static CellValue Level(Cell c) {
        const auto turn = IslandTurn::Of<E>(*c.group);
        const bool passesBy =
            turn ? !turn->delay : c.group->IsUnsigVolumeApplicable() && Of(c).Delay() == 0;
        if (passesBy) return Blank();
        return turn ? turn->Level() : Of(c).Level();
    }

    static SheetRows Delays() {
        return {{.label = "HCM Lane Group Delay(s/veh)",
                 .tip = "HCM average delay per vehicle for movement.",
                 .decimals = 1,
                 .show = Delay},
                {.label = "HCM Lane Group LOS",
                 .tip = "HCM Level Of Service for movement.",
                 .show = Level}};
    }

    static SheetRows ApproachDelays() {
        return {
            {.label = "HCM Approach Delay (s/veh)",
             .tip = "HCM average delay per vehicle for approach.",
             .decimals = 1,
             .where = AtMainMovement,
             .show = ApproachDelay},
            {.label = "HCM Approach LOS",
             .tip = "HCM Level Of Service for approach.",
             .where = AtMainMovement,
             .show = [](Cell c) { return SignalValues::LOSByDelay(Through(c)->ApproachDelay()); }}};
    }
};

// ---- what the 6th edition adds ----

void StoreWorkZoneWidth(Cell c, const Entry& entry) {
    if (entry.value <= PresentApproachWidth(*c.approach))
        SetWorkZoneWidth(*c.approach, entry.value);
}

void RestoreWorkZoneWidth(Cell c) {
    if (c.approach->mHCM6thWorkZoneTotalApproachWidthChangedByUser)
        SetWorkZoneWidth(*c.approach, std::nullopt);
}

void RestoreOpenLanes(Cell c) {
    if (IsOverridden(c.group->mHCM6thNumberOfLanesOpenDuringWorkZone))
        hcm6th::SetLanesOpenDuringWorkZone(*c.group, std::nullopt);
}

SheetRows WorkZoneRows() {
    return {{.label = "Work zone on approach?",
             .tip = "Description undefined.",
             .type = riCheck,
             .where = AtMainMovement,
             .show = AtWorkZone,
             .store =
                 [](Cell c, const Entry& entry) {
                     hcm6th::SetWorkZoneOnApproach(*c.group, entry.value != 0);
                 }},
            {.label = "Total Approach Width",
             .tip = "Description undefined",
             .type = riOverride,
             .limits = {0, 100},
             .where = [](Cell c) { return AtMainMovement(c) && AtWorkZone(c); },
             .show =
                 [](Cell c) {
                     return RedIf(c.approach->mHCM6thWorkZoneTotalApproachWidthChangedByUser,
                                  Scaled(WorkZoneWidth(*c.approach), 0));
                 },
             .store = StoreWorkZoneWidth,
             .revert = RestoreWorkZoneWidth}};
}

SheetRow OpenLanesRow() {
    return {.label = "Lanes open during work zone",
            .tip = "Description undefined",
            .type = riOverride,
            .limits = {0, 4},
            .where = [](Cell c) { return AtLanes(c) && AtWorkZone(c); },
            .show = [](Cell c) { return c.group->mHCM6thNumberOfLanesOpenDuringWorkZone; },
            .store =
                [](Cell c, const Entry& entry) {
                    hcm6th::SetLanesOpenDuringWorkZone(*c.group, entry.value);
                },
            .revert = RestoreOpenLanes};
}

SheetRow UnsignalisedDelayRow() {
    const auto store = [](Cell c, const Entry& entry) {
        const int delay = std::max(entry.value, 0);
        if (delay != c.group->mHCM6thIntUnsigDelayN) c.group->SetData(delay, itHCM6thUnSigDelay);
    };
    return {.label = "Unsig. Movement Delay (s/veh)",
            .tip = "Delay of the movement where no signal controls it, in seconds per vehicle.",
            .type = riDecimal,
            .decimals = 2,
            .limits = {0, 6000},
            .where = [](Cell c) { return c.group->IsUnsigVolumeApplicable(); },
            .show = [](Cell c) { return c.group->mHCM6thIntUnsigDelayN; },
            .store = RowStore::TakingReverts(store)};
}

} // namespace

template <class E> SheetRows SignalMovementRows() {
    using Of = MovementRows<E>;
    const auto in6th = [](SheetRows rows) { return E::is6th ? std::move(rows) : SheetRows(); };
    return Joined({Of::Phases(), Of::WhereAnalysed(Joined({Of::Flows(), Of::Arrivals()})),
                   Of::OfApproach({rows::SpeedLimit()}), Of::WhereAnalysed(Of::Street()),
                   Of::OfApproach(in6th(WorkZoneRows())),
                   Of::WhereAnalysed(Joined({in6th({OpenLanesRow()}), Of::Capacity(),
                                             in6th({UnsignalisedDelayRow()}), Of::Delays()})),
                   Of::OfApproach(Of::ApproachDelays())});
}

template SheetRows SignalMovementRows<Hcm2010>();
template SheetRows SignalMovementRows<Hcm6th>();

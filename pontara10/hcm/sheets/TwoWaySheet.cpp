#include "TwoWaySheet.h"
#include "CommonNameTables.h"
#include "CommonRows.h"
#include "GeneralNumber.h"
#include "HcmRounding.h"
#include "LanesAndSharing.h"
#include "PonNodeUnit.h"
#include "Prompts.h"
#include "SignalMovementRows.h"
#include "TableRows.h"
#include "TwoWayTables.h"

namespace {

using Record = std::shared_ptr<const HCM6th_TWSC_IN>;
using Movement = HCM6thMovementInformationT;

// ---- inputs ----

template <class E> const char* WhyNotTheseLanes(Cell c, int lanes) {
    constexpr int kMostLanes = 3;
    if (c.approach->mApproachUnsigType != UNSIGNAL_FREE) {
        if (lanes - c.group->mLaneGroupLanesNumber + c.approach->ApproachLanesNumber() <=
            kMostLanes)
            return nullptr;
        return E::is6th ? "Research does not support more than 3 lanes at a minor street approach"
                        : "Research does not support more than 3 lanes at a minor-street approach";
    }
    if (c.movement != LN_THRU || lanes <= kMostLanes) return nullptr;
    return E::is6th
               ? "Research does not support more than 3 through lanes at a major street approach"
               : "Research does not support more than 3 through lanes at a major-street approach";
}

template <class E> SheetRow LanesWithinResearch() {
    SheetRow row = rows::Lanes();
    row.store = [store = row.store](Cell c, const Entry& entry) {
        const int lanes =
            DecodeLanesAndSharing(ShareDirectionsOf(c.approach, c.movement), entry.value).lanes;
        if (const char* reason = WhyNotTheseLanes<E>(c, lanes))
            return AddToActivityLog(E::shortName, reason);
        store(c, entry);
    };
    return row;
}

// It is entered in another sheet.
SheetRow Shown(SheetRow row) {
    row.type = riOutput;
    row.store = {};
    return row;
}

SheetRow StorageLength() {
    SheetRow row = Shown(rows::StorageLength());
    row.where = [where = row.where](Cell c) {
        return where(c) && OverridableValue(c.approach->mFStorageLanes[StorageSideOf(c)]) >= 1;
    };
    return row;
}

SheetRows InputRows(const HcmEdition& edition) {
    return {
        rows::TrafficVolume(),
        rows::FutureVolume(),
        {.label = "Conflicting Peds. (#/hr)",
         .tip = "# of Pedestrians per hour conflicting with turns",
         .where = [](Cell c) { return c.group && c.movement != LN_THRU; },
         .show = [](Cell c) { return c.group->mLaneGroupConflictPeds; }},
        {.label = "Sign Control",
         .tip = "Sign Control for unsignalized intersection approach.",
         .where = AtApproach,
         .show = [](Cell c) { return kSignControlNames.at(c.approach->mApproachUnsigType); }},
        StorageLength(),
        {.label = "Vehicles in median storage (#)",
         .tip = "Median Storage",
         .type = riCombo,
         .choices = {"0", "1", "2"},
         .where =
             [](Cell c) {
                 return AtMainMovement(c) && c.approach->mApproachUnsigType == UNSIGNAL_STOP;
             },
         .show =
             [&edition](Cell c) { return OverridableValue(c.approach->*edition.vehiclesInMedian); },
         .store =
             [&edition](Cell c, const Entry& entry) {
                 c.approach->SetData(entry.value, edition.vehiclesInMedianItem);
             }},
        {.label = "Grade (%)",
         .tip = "Grade is slope percentage (-15% to 15%).",
         .where = AtMainMovement,
         .show = [](Cell c) { return c.approach->mGrade; }},
        Tipped("Adjustment for Growth (0.5 to 3.0)", rows::HcmPeakHourFactor()),
        Tipped("Growth Rate (Percentage). With 100 meaning there is no change.",
               Shown(rows::GrowthFactor())),
        rows::HcmAdjustedFlow(),
        Shown(rows::HcmHeavyVehicles()),
        rows::RightTurnChannelized(),
        rows::CurbRadius()};
}

// ---- results of a movement ----

class MovementRows {
public:
    MovementRows(Record computed, const HcmEdition& fields)
        : record(std::move(computed)), edition(fields) {}

    SheetRows All() const {
        return {
            Result("Conflicting Flow Rate - All", &Movement::_conflictingFlowRate,
                   [](Cell, const Movement& movement) {
                       return General(movement._conflictingFlowRate);
                   }),
            Headway("Critical Headway", &Movement::_criticalHeadway, edition.criticalHeadway),
            Headway("Critical Headway Stage 1", &Movement::_criticalHeadway_stage1,
                    edition.criticalHeadwayStage1),
            Headway("Critical Headway Stage 2", &Movement::_criticalHeadway_stage2,
                    edition.criticalHeadwayStage2),
            Headway("Follow-up Headway", &Movement::_followUpHeadway, edition.followUpHeadway),
            Capacity("Potential Capacity-1 Maneuver", &Movement::_potentialCapacity, "~ "),
            TimeBlocked(),
            Capacity("Movement Capacity-1 Maneuver", &Movement::_movementCapacity, "~"),
            Capacity("Movement Capacity-2 Maneuver", &Movement::_movementCapacity_TwoStage, "~ ")};
    }

private:
    // Blank where the engine has not computed the field.
    SheetRow Result(const char* label, double Movement::*field,
                    std::function<CellValue(Cell, const Movement&)> show) const {
        const auto of = [record = record](Cell c) {
            return record && c.group ? TwscMovementOf(*record, *c.approach, c.movement).results
                                     : nullptr;
        };
        return {.label = label,
                .tip = label,
                .where = [=](Cell c) { return of(c) && of(c)->*field >= 0; },
                .show = [=](Cell c) { return show(c, *of(c)); }};
    }

    SheetRow Headway(const char* label, double Movement::*field,
                     const HeadwayFields& stored) const {
        SheetRow row = Result(label, field, [&stored](Cell c, const Movement&) {
            return RedIf(c.group->*stored.byUser, Scaled(stored.seconds.get(*c.group), 1));
        });
        row.type = riOverDec;
        row.decimals = 1;
        row.limits = {1, 100};
        row.store = stored.item;
        row.revert = [&stored](Cell c) {
            if (c.group->*stored.byUser) c.group->SetData(kBackToComputed, stored.item);
        };
        return row;
    }

    SheetRow Capacity(const char* label, double Movement::*field, const char* belowFlow) const {
        return Result(label, field, [=](Cell, const Movement& movement) {
            const double computed = movement.*field;
            const double capacity =
                field == &Movement::_potentialCapacity ? roundHalfUp(computed) : computed;
            if (capacity < movement._flowRate) return belowFlow + General(capacity);
            return (movement.isAllConflictingVolumeInPlatoon ? "*" : "") + General(capacity);
        });
    }

    SheetRow TimeBlocked() const {
        SheetRow row =
            Result("Time blocked by platoon(%)", &Movement::proportionTimeBlockedByPlatoon,
                   [](Cell, const Movement& movement) {
                       const int percent = PercentBlocked(movement);
                       if (movement.hasPropTimeBlockedBeenOverWritten)
                           return CellValue(percent, csOverride);
                       return percent != 0 ? CellValue(percent) : CellValue("");
                   });
        row.tip = "Proportion of time blocked by upstream platoon crossing intersection";
        row.type = riOverride;
        row.limits = {0, 100};
        row.where = [where = row.where](Cell c) {
            return c.node->mHCMUseUpstreamSignal && where(c);
        };
        row.store = RowStore::TakingReverts([&edition = edition](Cell c, const Entry& entry) {
            const bool entered = entry.value != kBackToComputed;
            if (!entered && !(c.group->*edition.didUserChangeValue)) return;
            const NodeEdit edit(*c.node, dirVol);
            c.group->*edition.didUserChangeValue = entered;
            if (entered) c.group->*edition.blockageTimeOrPlatoonRatio = MakeOverridden(entry.value);
        });
        return row;
    }

    const Record record;
    const HcmEdition& edition;
};

// ---- results of an approach ----

using Role = const TwscMovement&;

std::string ApproachDelay(Role c) {
    using namespace twsc;
    const double delay = c.approach->controlDelay_approach;
    if (delay == kOverCapacity) return "~";
    if (delay == kNotComputed) return "+";
    return TwoWayResults::DelayText(delay);
}

ResultRows<TwscMovement> RoleRows() {
    return {{{"Approach Data"}, [](Role c) { return std::string(c.approach->recordName.view()); }},
            {{"Major/Minor"}, [](Role c) {
                 return c.Role() + std::string{' ', c.number};
             }}};
}

ResultRows<TwscMovement> ApproachRows() {
    return {{{"HCM Approach Control Delay (s)"}, ApproachDelay},
            {{"HCM Approach LOS", "", "HCM Approach Level of Service (LOS)"},
             [](Role c) { return c.major ? '\0' : c.approach->levelOfService_approach; }}};
}

} // namespace

template <class E>
TwoWaySheet<E>::TwoWaySheet(IMainWindow& main)
    : StopSheet<E>(main, "TWSCForm", "MOVEMENT SETTINGS", StopRole::TwoWay),
      lanes(new LaneSheet(main, KindIn<E>(cwHCM2010TWSCLaneForm), ClassIn<E>("TWSCLaneForm"),
                          TitleIn<E>("LANE"))) {
    this->EmbedLanes(lanes);
    this->AddModeTabs(TwoWayModes(E::is6th), KindIn<E>(cwHCM2010TWSCForm));
    this->modeTabs->MayLeave = [this] { return PedestriansCanBeAnalysed(); };
}

template <class E> bool TwoWaySheet<E>::PedestriansCanBeAnalysed() const {
    const TCNode* node = this->Node();
    const std::string reason = node ? HCM6thTWSCPedNodeCompliance::IsCurrentNodeCompliant(node)
                                    : "Debug message: Not a valid intersection.";
    this->mPropFormNetwork->mNetworkIsChanged = true; // their analysis stores what it measures
    if (!reason.empty()) Prompts().Message({reason, mtError, mbOK | mbCancel});
    return reason.empty();
}

// The second column of its approach, or its only one.
template <class E> bool TwoWaySheet<E>::CarriesApproachResults(Cell c) const {
    const TPropSheet& grid = *this->mPropSheet;
    const auto same = [&](int col) {
        return col >= 1 && col < grid.ColCount() && grid.GetColApproachId(col) == c.approachId;
    };
    return same(c.col - 1) ? !same(c.col - 2) : !same(c.col + 1);
}

template <class E> SheetRows TwoWaySheet<E>::Rows() const {
    const Record record = this->Analysis().twoWay;
    const auto roleOf = [this, record](Cell c) -> std::optional<TwscMovement> {
        if (!record || !c.approach || !CarriesApproachResults(c)) return std::nullopt;
        const TwscMovement movement = TwscMovementOf(*record, *c.approach, c.movement);
        return movement.approach ? std::optional(movement) : std::nullopt;
    };
    return Joined({{LanesWithinResearch<E>()},
                   InputRows(E::fields),
                   {EmptyRow()},
                   SheetRowsOf(RoleRows(), roleOf),
                   MovementRows(record, E::fields).All(),
                   {EmptyRow()},
                   SheetRowsOf(ApproachRows(), roleOf)});
}

template <class E> void TwoWaySheet<E>::Filled() {
    const Record record = this->Analysis().twoWay;
    bool notes = false;
    lanes->SetLanes(record ? TwscLaneColumns(*record, notes) : std::vector<TwscLane>(),
                    TwscLaneRows(), record);
}

// ---- pedestrians ----

namespace {
enum CrosswalkPlace { kMainColumn, kApproachColumn, kAdditionalColumn };
}

template <class E>
TwoWayPedSheet<E>::TwoWayPedSheet(IMainWindow& main)
    : StopSheet<E>(main, "TWSCPed", TitleIn<E>("CROSSWALK"), StopRole::TwoWayPeds) {
    this->mPropSheet->OnCopyPic = nullptr;
    this->AddModeTabs(TwoWayModes(E::is6th), KindIn<E>(cwHCM2010TWSCPedForm));
}

template <class E> std::string TwoWayPedSheet<E>::Analyse(TCNode& node) {
    const std::string refusal = StopSheet<E>::Analyse(node);
    if (refusal.empty()) node.PerformTWSCPedestrianAnalysis(E::fields);
    return refusal;
}

template <class E> void TwoWayPedSheet<E>::SetupColumns(eChildWindow) {
    std::vector<TCApproach*> free = FreeApproaches(*this->Node());
    free.resize(2);
    std::vector<TColInfo> columns;
    for (const TCApproach* approach : free) {
        const int id = approach ? approach->mApproachId : 0;
        for (const int place : {kMainColumn, kApproachColumn, kAdditionalColumn})
            columns.push_back({.mColApproachId = id,
                               .mColLabel = place == kApproachColumn ? kApproachNames[id] : "",
                               .mColParameter = place});
    }
    this->SetColumns(columns);
}

template <class E> SheetRows TwoWayPedSheet<E>::Rows() const {
    using Walk = const TwscCrosswalk&;
    const auto approachOf = [](Cell c) -> std::optional<TwscCrosswalk> {
        if (!c.approach || c.parameter != kApproachColumn) return std::nullopt;
        return TwscCrosswalk{*c.approach, E::fields, TWSCCrosswalk::Main};
    };
    const auto crosswalkOf = [](Cell c) -> std::optional<TwscCrosswalk> {
        if (!c.approach || c.parameter == kApproachColumn) return std::nullopt;
        const TwscCrosswalk crosswalk{*c.approach, E::fields,
                                      c.parameter == kMainColumn ? TWSCCrosswalk::Main
                                                                 : TWSCCrosswalk::Additional};
        return c.parameter == kMainColumn || crosswalk.HasMedian() ? std::optional(crosswalk)
                                                                   : std::nullopt;
    };
    const ResultRows<TwscCrosswalk> median = {
        {{"Median Present"}, [](Walk c) { return c.HasMedian() ? "Yes" : "No"; }}};
    const ResultRows<TwscCrosswalk> totals = {
        {{"Approach Delay"}, [](Walk c) { return WalkersDelay(c.Results().ApproachDelay, 2); }},
        {{"Approach Level of Service"}, [](Walk c) { return c.Results().ApproachLOS; }}};
    return Joined({SheetRowsOf(median, approachOf),
                   {EmptyRow("")},
                   SheetRowsOf(TwscCrosswalkRows(Medium::Sheet, this->mPropFormNetwork->mIsMetric),
                               crosswalkOf),
                   {EmptyRow()},
                   SheetRowsOf(totals, approachOf)});
}

template class TwoWaySheet<Hcm2010>;
template class TwoWaySheet<Hcm6th>;
template class TwoWayPedSheet<Hcm2010>;
template class TwoWayPedSheet<Hcm6th>;

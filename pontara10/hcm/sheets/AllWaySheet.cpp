#include "AllWaySheet.h"
#include "AllWayTables.h"
#include "CommonRows.h"
#include "PonNodeUnit.h"
#include "SignalMovementRows.h"
#include "TableRows.h"

namespace {

template <class E> SheetRow LanesOfFourLegs() {
    constexpr int kMostLegs = 4;
    SheetRow row = rows::Lanes();
    row.store = [store = row.store](Cell c, const Entry& entry) {
        if (std::ssize(LegColumns(*c.node)) <= kMostLegs) return store(c, entry);
        AddToActivityLog(
            E::shortName,
            E::is6th ? "HCM 6th Edition methodology does not support more than four approaches"
                     : "Non-Compliant Intersection: Maximum four approaches permitted");
    };
    return row;
}

} // namespace

template <class E>
AllWaySheet<E>::AllWaySheet(IMainWindow& main)
    : StopSheet<E>(main, "AWSCForm", "MOVEMENT SETTINGS", StopRole::AllWay),
      lanes(new LaneSheet(main, KindIn<E>(cwHCM2010AWSCLaneForm), ClassIn<E>("AWSCLaneForm"),
                          TitleIn<E>("LANE"))) {
    this->EmbedLanes(lanes);
}

template <class E> SheetRows AllWaySheet<E>::Rows() const {
    const auto approachOf = [record = this->Analysis().allWay](Cell c) {
        return record ? AwscApproachUnder(*record, c.approachId, c.movement) : nullptr;
    };
    return Joined({{LanesOfFourLegs<E>(),
                    rows::TrafficVolume(),
                    rows::FutureVolume(),
                    rows::HcmPeakHourFactor(),
                    rows::GrowthFactor(),
                    rows::HcmAdjustedFlow(),
                    rows::HcmHeavyVehicles(),
                    {.label = "Number of Lanes",
                     .tip = "Number of Lanes",
                     .where = AtMovement,
                     .show = [](Cell c) { return c.group->mLaneGroupLanesNumber; }},
                    EmptyRow()},
                   SheetRowsOf(AwscApproachRows(), approachOf)});
}

template <class E> void AllWaySheet<E>::Filled() {
    const auto record = this->Analysis().allWay; // the columns point into it
    lanes->SetLanes(record ? AwscLaneColumns(*record) : std::vector<AwscLane>(), AwscLaneCells(),
                    record);
}

template class AllWaySheet<Hcm2010>;
template class AllWaySheet<Hcm6th>;

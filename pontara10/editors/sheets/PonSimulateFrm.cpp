#include "PonSimulateFrm.h"
#include "CommonRows.h"
#include "PonNodeUnit.h"

namespace {

// At a bend the street as a whole has what a movement has at an intersection.

CellValue ShowAlignment(Cell c) {
    if (c.group) return static_cast<int>(c.group->mLaneGroupAlignment);
    return c.node->IsBend() ? CellValue(c.approach->bDropLeft != 0) : Blank();
}

void StoreAlignment(Cell c, const Entry& entry) {
    c.group ? c.group->SetData(entry.value, itAlignment)
            : c.approach->SetData(entry.value & 1, itDropSide);
}

CellValue ShowHeadway(Cell c) {
    return c.group ? CellValue(c.group->mFheadwayFact) : CellValue(c.approach->appHeadway);
}

void StoreHeadway(Cell c, const Entry& entry) {
    c.group ? c.group->SetData(entry.value, itHeadwayFact)
            : c.approach->SetData(entry.value, itAppHeadway);
}

SheetRow LaneChangeDistance(int type, eAprItem item, SheetRow row) {
    row.where = AtMainMovement;
    row.show = [type](Cell c) { return c.approach->mLaneChangeDists[type]; };
    row.store = item;
    return row;
}

} // namespace

void TSimulateWnd::UpdateData() {
    SaveData();
    TPropForm::UpdateData();
}

SheetRows TSimulateWnd::Rows() const {
    return {
        rows::Lanes(),
        rows::TrafficVolume(),
        rows::FutureVolume(),
        rows::StorageLength(),
        rows::StorageLanes(),
        {.label = "Taper Length (ft)",
         .tip = "Taper Length for entry to storage (ft)",
         .type = riNumber,
         .limits = {0, 300},
         .metric = {.label = "Taper Length (m)",
                    .tip = "Taper Length for entry to storage (m)",
                    .decimals = 1,
                    .limits = {0, 1000}},
         .where = AtStorageBay,
         .show = [](Cell c) { return c.approach->mTaper[StorageSideOf(c)]; },
         .store = StoreBySide(itTaper, itTaperRt)},
        {.label = "Lane Alignment",
         .tip = "Intersection Add Lane Alignment",
         .type = riCombo,
         .choices = {"Left", "Right", "L-NA", "R-NA"},
         .show = ShowAlignment,
         .store = StoreAlignment},
        rows::LaneWidth(),
        {.label = "Enter Blocked Intersection",
         .tip = "Vehicle enters intersection when there is no space on next link.",
         .type = riCombo,
         .choices = {"No", "Yes", "1 veh", "2 veh"},
         .where = AtMovement,
         .show = [](Cell c) { return c.group->mEnterBlockedIntersection; },
         .store = itGridlock},
        rows::MedianWidth(),
        {.label = "Link Offset (ft)",
         .tip = "Link Offset to right of center line (-100 to 100 ft)",
         .type = riNumber,
         .limits = {-100, 100},
         .metric = {.label = "Link Offset (m)",
                    .tip = "Link Offset to right of center line (-30.0 to 30.0 m)",
                    .decimals = 1,
                    .limits = {-300, 300}},
         .where = AtMainMovement,
         .show = [](Cell c) { return c.approach->mInputLinkOffset; },
         .store = itCLOffset},
        {.label = "Crosswalk Width (ft)",
         .tip = "Width of crosswalk and stop bar pullback, also the curb radius (0 to 100 ft)",
         .type = riNumber,
         .limits = {0, 100},
         .metric =
             {.label = "Crosswalk Width (m)",
              .tip =
                  "Width of crosswalk and stop bar pullback, also the curb radius (0.0 to 30.0 m)",
              .decimals = 1,
              .limits = {0, 300}},
         .where = AtMainMovement,
         .show = [](Cell c) { return c.approach->CWWidth; },
         .store = itCWWidth},
        rows::TwoWayLeftTurnLane(),
        {.label = "Headway Factor",
         .tip = "Headway factor for Quillon.",
         .type = riOverDec,
         .decimals = 2,
         .limits = {10, 200},
         .show = ShowHeadway,
         .store = RowStore::TakingReverts(StoreHeadway)},
        {.label = "Turning Speed (mph)",
         .tip = "Turning Speed for Quillon.",
         .type = riDecimal,
         .limits = {3, 80},
         .metric = {.label = "Turning Speed (km/h)", .limits = {4, 100}},
         .where = [](Cell c) { return c.group && c.movement != LN_THRU; },
         .show = [](Cell c) { return c.group->mTurnSpeed; },
         .store = itTurnSpeed},
        LaneChangeDistance(
            0, itLaneChange0,
            {.label = "Mandatory Distance (ft)",
             .tip = "Distance ahead vehicle is forced to make lane change.",
             .type = riOverride,
             .limits = {20, 2000},
             .metric = {.label = "Mandatory Distance (m)", .decimals = 1, .limits = {60, 6000}}}),
        LaneChangeDistance(1, itLaneChange1,
                           {.label = "Positioning Distance (ft)",
                            .tip = "Distance ahead vehicle starts to attempt lane change.",
                            .type = riOverride,
                            .limits = {40, 10000},
                            .metric = {.label = "Positioning Distance (m)",
                                       .decimals = 1,
                                       .limits = {120, 30000}}}),
        LaneChangeDistance(2, itLaneChange2,
                           {.label = "Mandatory Distance 2 (ft)",
                            .tip = "Additional mandatory distance to make 2 lane changes.",
                            .type = riOverride,
                            .limits = {40, 4000},
                            .metric = {.label = "Mandatory Distance 2 (m)",
                                       .decimals = 1,
                                       .limits = {120, 12000}}}),
        LaneChangeDistance(3, itLaneChange3,
                           {.label = "Positioning Distance 2 (ft)",
                            .tip = "Additional positioning distance to make 2 lane changes.",
                            .type = riOverride,
                            .limits = {80, 10000},
                            .metric = {.label = "Positioning Distance 2 (m)",
                                       .decimals = 1,
                                       .limits = {240, 30000}}}),
    };
}

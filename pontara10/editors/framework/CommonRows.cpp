#include "CommonRows.h"
#include "LanesAndSharing.h"
#include "PonNodeUnit.h"
#include "PonTIAVolumes.h"

namespace {

bool MayHaveBay(Cell c) {
    if (!c.group) return false;
    const SIM_StorageType bay = c.approach->StorageType(c.movement);
    return bay == STORAGE_LEFT || bay == STORAGE_RIGHT;
}

} // namespace

int StorageSideOf(Cell c) {
    return c.approach->StorageType(c.movement) == STORAGE_RIGHT ? SIM_RIGHT : SIM_LEFT;
}

bool AtStorageBay(Cell c) {
    return MayHaveBay(c) && c.approach->mStorageLength[StorageSideOf(c)] > 0;
}

RowStore StoreBySide(eAprItem left, eAprItem right) {
    return RowStore::TakingReverts([=](Cell c, const Entry& entry) {
        c.approach->SetData(entry.value, StorageSideOf(c) == SIM_RIGHT ? right : left);
    });
}

namespace rows {

SheetRow Lanes() {
    return {.label = "Lanes and Sharing (#RL)",
            .tip = "Number of lanes and sharing (0 to 8, L, R)",
            .type = riComboEx,
            .where = AtApproach,
            .show = [](Cell c) { return LanesAndSharingOf(*c.approach, c.movement); },
            .store =
                [](Cell c, const Entry& entry) {
                    SetLanesAndSharing(*c.approach, c.movement, entry.value);
                }};
}

SheetRow TrafficVolume() {
    return {.label = "Traffic Volume (vph)",
            .tip = "Movement Volume, in vehicles per hour",
            .type = riNumber,
            .limits = {0, 20000},
            .where = AtMovement,
            .show = [](Cell c) { return c.group->mLaneGroupVolume; },
            .store = itVolume};
}

SheetRow FutureVolume() {
    return {.label = "Future Volume (vph)",
            .tip = "Combined volume projected for future year",
            .where = AtMovement,
            .show = [](Cell c) { return GetTIAFutureVolume(c.group); }};
}

SheetRow GrowthFactor() {
    return {
        .label = "Growth Factor",
        .tip = "Adjustment for Growth (0.5 to 3.0)",
        .type = riDecimal,
        .decimals = 2,
        .limits = {50, 300},
        .where = AtMovement,
        .show = [](Cell c) { return c.group->growthFactor; },
        .store = itGrowth,
        .revert = [](Cell c) { c.group->SetData(c.group->LaneGroupNet().defgrowth, itGrowth); }};
}

SheetRow SpeedLimit() {
    return {.label = "Speed limit (mph)",
            .tip = "Free flow travel speed for link.",
            .type = riDecimal,
            .limits = {10, 75},
            .metric = {.label = "Speed limit (km/h)", .limits = {20, 120}},
            .where = AtMainMovement,
            .show = [](Cell c) { return c.approach->mApproachSpeed; },
            .store = itSpeed};
}

SheetRow LaneWidth() {
    return {.label = "Lane Width (ft)",
            .tip = "Average lane width (8 ft to 16 ft)",
            .type = riNumber,
            .limits = {8, 16},
            .metric = {.label = "Lane Width (m)",
                       .tip = "Average lane width (2.4 m to 4.8 m)",
                       .decimals = 1,
                       .limits = {24, 48}},
            .where = AtMovement,
            .show = [](Cell c) { return c.group->mLaneWidth; },
            .store = itLaneWidth};
}

SheetRow StorageLength() {
    return {.label = "Storage Length (ft)",
            .tip = "Storage length for turning bay, in feet",
            .type = riNumber,
            .limits = {0, 1000},
            .metric = {.label = "Storage Length (m)",
                       .tip = "Storage length for turning bay, in meters",
                       .decimals = 1,
                       .limits = {0, 3000}},
            .where = MayHaveBay,
            .show = [](Cell c) { return c.approach->mStorageLength[StorageSideOf(c)]; },
            .store = StoreBySide(itStorageLength, itStorageLengthRt)};
}

SheetRow StorageLanes() {
    return {.label = "Storage Lanes (#)",
            .tip = "Number of lanes in Storage Bay",
            .type = riOverride,
            .limits = {0, 4},
            .where = AtStorageBay,
            .show = [](Cell c) { return c.approach->mFStorageLanes[StorageSideOf(c)]; },
            .store = StoreBySide(itStorageLanes, itStorageLanesRt)};
}

SheetRow RightTurnChannelized() {
    return {.label = "Right Turn Channelized",
            .tip = "Type of right turn channelization.",
            .type = riCombo,
            .choices = {"None", "Yield", "Free", "Stop", "Signal"},
            .where = AtRightmostMovement,
            .show =
                [](Cell c) {
                    constexpr int kFree = 2; // a roundabout knows no stronger control than this
                    const int channel = c.approach->mRightChannelType;
                    return c.node->GetControlType() == CIRCLE_CONTROLLER_TYPE
                               ? std::min(channel, kFree)
                               : channel;
                },
            .store = itChannel};
}

SheetRow CurbRadius() {
    return {.label = "Curb Radius (ft)",
            .tip = "Curb Radius for channelized right turns at intersection.",
            .type = riDecimal,
            .limits = {14, 250},
            .metric = {.label = "Curb Radius (m)", .decimals = 1, .limits = {45, 750}},
            .where = [](Cell c) { return AtRightmostMovement(c) && c.approach->HasRightChannel(); },
            .show = [](Cell c) { return c.approach->RightRadius; },
            .store = itCurbRadius};
}

SheetRow MedianWidth() {
    return {.label = "Median Width (ft)",
            .tip = "Width of median (left lanes are in median) (0 to 300 ft)",
            .type = riOverride,
            .limits = {0, 300},
            .metric = {.label = "Median Width (m)",
                       .tip = "Width of median (left lanes are in median) (0.0 to 100.0 m)",
                       .decimals = 1,
                       .limits = {0, 900}},
            .where = AtMainMovement,
            .show = [](Cell c) { return c.approach->FMedianWidth; },
            .store = itMedian};
}

SheetRow TwoWayLeftTurnLane() {
    return {.label = "TWLTL Median",
            .tip = "Two Way Left Turn Lane in median",
            .type = riCheck,
            .where = AtMainMovement,
            .show = [](Cell c) { return c.approach->TWLTL; },
            .store = itTWLTL};
}

} // namespace rows

#include "NodeRows.h"
#include "Arithmetic.h"
#include "NodeSheet.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "TimingRules.h"

bool AtNode(Cell c) {
    return c.node != nullptr;
}

CellValue ErrorFrom9999(double value, int factor) {
    return value < 9999 ? CellValue(Round(value * factor)) : CellValue("Error", csOverride);
}

namespace {

constexpr char kMultiple[] = "multiple";
constexpr int kFarthest = 2'000'000'000;
constexpr int kTransparent = 0xFFFFFE, kLawn = 0x008000;

// What the nodes that have a value have in common; blank where none has one.
template <typename Read>
CellValue Common(const NodeSheet& sheet, bool (TCNode::*has)() const, Read read,
                 CellValue differing) {
    std::optional<decltype(read(std::declval<const TCNode&>()))> common;
    for (const TCNode* node : sheet.Nodes()) {
        if (has && !(node->*has)()) continue;
        if (common && *common != read(*node)) return differing;
        common = read(*node);
    }
    return common ? CellValue(*common) : Blank();
}

void StoreZone(Cell c, const Entry& entry) {
    if (entry.text == kMultiple || entry.text == std::string(c.node->mNodeZone)) return;
    const NodeEdit edit(*c.node, dirMapView);
    c.node->mNodeZone = entry.text;
}

void StoreDescription(Cell c, const Entry& entry) {
    if (entry.text == c.node->description) return;
    const NodeEdit edit(*c.node, dirTrivial);
    c.node->description = entry.text;
}

RowStore MoveAlong(int32_t PointInfo::*axis) {
    return [axis](Cell c, const Entry& entry) {
        PointInfo to = c.node->mCNodePoint;
        to.*axis = entry.value;
        LimitToWorld(to);
        c.net.MoveNetworkNode(c.node->mNodeId, to);
    };
}

void StoreControlType(Cell c, const Entry& entry) {
    const SIM_ControlTypeEnum type = ListIndexToControlType(entry.value);
    if (type == MULTIPLE_CONTROLLER_TYPE || RefusedAsLocked(c.node)) return;
    if (c.node->IsSignal() || c.node->IsUnsig()) c.net.ChangeNodeControlType(c.node->mNodeId, type);
}

CellValue ShowUtilization(Cell c) {
    constexpr double kCannotBeMet = 99.99;
    const double ratio = ICUOf(*c.node)->ICUTotal;
    return ratio < kCannotBeMet ? CellValue(Round(ratio * 100)) : CellValue("Error", csOverride);
}

constexpr int kNoCycle = 3; // what an emptied cell is limited to

void StoreCycle(Cell c, const Entry& entry) {
    const TCTimePlan* plan = c.node->Plan();
    if (entry.value > kNoCycle && plan && plan->mTimePlanCycle != entry.value &&
        !RefusedAsLocked(c.node))
        c.node->SetNodeData(entry.value, itCycle);
}

} // namespace

namespace rows {

SheetRow NodeNumber(const NodeSheet& sheet) {
    return {
        .label = "Node #",
        .tip = "Intersection Node ID number",
        .type = riNumber,
        .limits = {0, kMaxNodeId},
        .where = AtNode,
        .show = [](Cell c) { return c.node->mNodeId; },
        .store = [&sheet](Cell c, const Entry& entry) { sheet.Renumber(*c.node, entry.value); }};
}

SheetRow Zone(const NodeSheet& sheet) {
    return {.label = "Zone:",
            .tip = "Intersection Zone",
            .type = riString,
            .limits = {0, 8},
            .show =
                [&sheet](Cell) {
                    return Common(
                        sheet, nullptr,
                        [](const TCNode& node) { return std::string(node.mNodeZone); }, kMultiple);
                },
            .store = StoreZone};
}

SheetRows Coordinates() {
    return {
        {.label = "X East (ft):",
         .tip = "X Coordinate or East, feet",
         .type = riNumber,
         .limits = {-kFarthest, kFarthest},
         .metric = {.label = "X East (m):", .tip = "X Coordinate or East, meters", .decimals = 1},
         .where = AtNode,
         .show = [](Cell c) { return c.node->mCNodePoint.x; },
         .store = MoveAlong(&PointInfo::x)},
        {.label = "Y North (ft):",
         .tip = "Y Coordinate or North, feet",
         .type = riNumber,
         .limits = {-kFarthest, kFarthest},
         .metric = {.label = "Y North (m):", .tip = "Y Coordinate or North, meters", .decimals = 1},
         .where = AtNode,
         .show = [](Cell c) { return c.node->mCNodePoint.y; },
         .store = MoveAlong(&PointInfo::y)},
        {.label = "Z Elevation (ft):",
         .tip = "Z Coordinate or elevation, feet",
         .type = riNumber,
         .limits = {-kFarthest, kFarthest},
         .metric = {.label = "Z Elevation (m):",
                    .tip = "Z Coordinate or elevation, meters",
                    .decimals = 1},
         .where = AtNode,
         .show = [](Cell c) { return c.node->mCNodePoint.z; },
         .store = MoveAlong(&PointInfo::z)},
    };
}

SheetRow Description() {
    return {.label = "Description",
            .tip = "Notes for intersection",
            .type = riMemo,
            .limits = {0, 4095},
            .where = AtNode,
            .show = [](Cell c) { return c.node->description; },
            .store = StoreDescription};
}

SheetRow ControlType(const NodeSheet& sheet) {
    const auto place = [](const TCNode& node) {
        return ControlTypeToListIndex(node.GetControlType());
    };
    SheetRow row = {.label = "Control Type",
                    .tip = "Type of signal control, roundabout, or unsignalized.",
                    .type = riCombo,
                    .choices = {"Reserved", "Pretimed", "Actd-Uncrd", "Semi Act-Uncrd",
                                "Actd-Coord", "Unsig", "Roundabout"},
                    .show =
                        [&sheet, place](Cell) {
                            return Common(sheet, &TCNode::IsIntersection, place,
                                          ControlTypeToListIndex(MULTIPLE_CONTROLLER_TYPE));
                        },
                    .store = StoreControlType};
    if (sheet.IsMulti()) row.choices.push_back("Multiple");
    return row;
}

SheetRow CycleLength(const NodeSheet& sheet) {
    const auto cycle = [](const TCNode& node) { return node.Plan()->mTimePlanCycle; };
    return {.label = "Cycle Length (s):",
            .tip = "Intersection Cycle Length (s)",
            .type = riDecimal,
            .decimals = 1,
            .limits = {kNoCycle, 32767},
            .show = [&sheet,
                     cycle](Cell) { return Common(sheet, &TCNode::IsSignal, cycle, kMultiple); },
            .store = StoreCycle};
}

SheetRow LockTimings(const NodeSheet& sheet) {
    constexpr int kGreyed = 2;
    const auto locked = [](const TCNode& node) { return node.Plan()->mTimePlanIsLocked != 0; };
    return {.label = "Lock Timings:",
            .tip = "Lock timings, prevents edits",
            .type = riCheck,
            .show = [&sheet,
                     locked](Cell) { return Common(sheet, &TCNode::IsSignal, locked, kGreyed); },
            .store = itFixed};
}

SheetRows CapacityUtilization() {
    const auto known = [](Cell c) { return c.node && ICUOf(*c.node); };
    return {
        {.label = "ICU:",
         .tip = "Intersection Capacity Utilization",
         .decimals = 2,
         .where = known,
         .show = ShowUtilization},
        {.label = "ICU LOS:",
         .tip = "Intersection Capacity Utilization, Level of Service",
         .where = known,
         .show =
             [](Cell c) { return std::string(1, ICULevelOfService(ICUOf(*c.node)->ICUTotal)); }},
    };
}

SheetRows Circle() {
    return {
        {.label = "Inside Radius (ft):",
         .tip = "Inside Radius of roundabout, feet",
         .type = riNumber,
         .limits = {6, 300},
         .metric = {.label = "Inside Radius (m):",
                    .tip = "Inside Radius of roundabout, meters",
                    .decimals = 1,
                    .limits = {20, 900}},
         .where = AtNode,
         .show = [](Cell c) { return c.node->mCircleInsideRadius; },
         .store = itInRad},
        {.label = "Outside Radius (ft):",
         .tip = "Outside Radius of roundabout, feet",
         .type = riNumber,
         .limits = {6, 300},
         .metric = {.label = "Outside Radius (m):",
                    .tip = "Outside Radius of roundabout, meters",
                    .decimals = 1,
                    .limits = {20, 900}},
         .where = AtNode,
         .show = [](Cell c) { return c.node->mCircleOutsideRadius; },
         .store = itOutRad},
        {.label = "Roundabout Lanes (#):",
         .tip = "Number of lanes in Roundabout",
         .type = riNumber,
         .limits = {1, 3},
         .where = AtNode,
         .show = [](Cell c) { return c.node->mCircleLanesNumber; },
         .store = itNLanes},
        {.label = "Circle Speed (mph):",
         .tip = "Traffic Speed in Circle (mph)",
         .type = riDecimal,
         .limits = {5, 50},
         .metric = {.label = "Circle Speed (km/h):",
                    .tip = "Traffic Speed in Circle (km/h)",
                    .limits = {10, 90}},
         .where = AtNode,
         .show = [](Cell c) { return c.node->circspeed; },
         .store = itCircSpeed},
        {.label = "Inside Color:",
         .tip = "Color for inside of roundabout",
         .type = riColor,
         .where = AtNode,
         .show = [](Cell c) { return c.node->inColor; },
         .store = itColor},
        {.label = "Transparent Circle:",
         .tip = "Don't draw center of circle",
         .type = riCheck,
         .where = AtNode,
         .show = [](Cell c) { return c.node->inColor == kTransparent; },
         .store =
             [](Cell c, const Entry& entry) {
                 c.node->SetNodeData(entry.value ? kTransparent : kLawn, itColor);
             }},
    };
}

} // namespace rows
